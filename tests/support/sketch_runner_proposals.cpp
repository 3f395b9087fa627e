// The statements that have the engine propose dimensions.

#include "tests/support/sketch_runner.h"

#include "tests/support/sketch_arguments.h"
#include "tests/support/sketch_words.h"

#include <cmath>
#include <ostream>

namespace sketch_solver::test {

namespace {

// The engine is asked here to find dimensions by itself, and the file can then check what it
// proposed. Each request ends in declare_proposals, which gives names to the proposals added since
// the previous one. The two expectations look through the whole list of proposals instead, so
// earlier requests count as well. Words for types are looked up in dimension_words, and an unknown
// one throws before the engine is called.
dimension_type_code take_type(statement &next) {
    const std::string word = next.word();
    const dimension_word *type = find_word(dimension_words, word);
    if (!type)
        throw sketch_error("unknown dimension " + word);
    return type->code;
}

// The bit is the type's place in the list, so the order is part of what the engine is told:
// GRX_IDENTICAL gives 1, GRX_COINCIDENT 4 and GRX_EQUAL_DISTANCE 512. Moving an entry would ask
// for other types.
int mask_bit_of(dimension_type_code type) {
    constexpr std::array in_order{GRX_IDENTICAL, GRX_SYMMETRIC,     GRX_COINCIDENT, GRX_CONCENTRIC,
                                  GRX_PARALLEL,  GRX_PERPENDICULAR, GRX_TANGENT,    GRX_EQUAL_RADIUS,
                                  GRX_NORMAL,    GRX_EQUAL_DISTANCE};
    const auto place = std::ranges::find(in_order, type);
    if (place == in_order.end())
        throw sketch_error("autoconstrain does not look for this type");
    return 1 << (place - in_order.begin());
}

} // namespace

bool sketch_runner::autodimension(statement &) {
    last_answer_ = drawing().engine().autodimension();
    return declare_proposals();
}

bool sketch_runner::deduce(statement &next) {
    const dimension_type_code type = take_type(next);
    // The linear number is read before the angular one, which the file gives in degrees.
    const double linear = next.number(), angular = next.number() * degree;
    const std::vector<g_node *> g = take_handles(next);
    dimension_system &engine = drawing().engine();
    if (g.size() > 4)
        throw sketch_error("deduce takes at most four geometries");
    // The engine has a separate function for each number of geometries from 0 to 4, and the answer
    // is kept for expect_result whichever is used.
    last_answer_ = g.empty()       ? engine.deduce_constraints0(linear, angular, type)
                   : g.size() == 1 ? engine.deduce_constraints1(linear, angular, type, g[0])
                   : g.size() == 2 ? engine.deduce_constraints2(linear, angular, type, g[0], g[1])
                   : g.size() == 3
                       ? engine.deduce_constraints3(linear, angular, type, g[0], g[1], g[2])
                       : engine.deduce_constraints4(linear, angular, type, g[0], g[1], g[2], g[3]);
    return declare_proposals();
}

bool sketch_runner::autoconstrain(statement &next) {
    const double linear = next.number(), angular = next.number() * degree;
    int types = 0;
    std::vector<g_node *> axes, pairs;
    while (next.has_more()) {
        const dimension_type_code type = take_type(next);
        // Naming a type twice does no harm, since its bit is merely set again.
        types |= mask_bit_of(type);
        // Only these two types take geometries, and they take them for as long as known names
        // follow. An object named like a type would therefore be read as a geometry here.
        while ((type == GRX_SYMMETRIC || type == GRX_EQUAL_DISTANCE) && names_.contains(next.peek()))
            (type == GRX_SYMMETRIC ? axes : pairs).push_back(take_geometry(next).handle);
    }
    // The lists that the statement cannot fill are passed as null with a count of 0. last_answer_
    // is left alone, so expect_result still sees the answer of an earlier operation.
    drawing().engine().autoconstrain(linear, angular, types, nullptr, 0, nullptr, 0, nullptr, 0, axes.data(),
                                     static_cast<int>(axes.size()), nullptr, 0, pairs.data(),
                                     static_cast<int>(pairs.size()));
    return declare_proposals();
}

bool sketch_runner::declare_proposals() {
    const std::vector<dimension *> &added = drawing().proposals.added;
    // The index is kept between requests, so nothing is declared twice: with 3 declared and 5 in
    // the list, only those at 3 and 4 are new.
    for (; declared_proposals_ < added.size(); ++declared_proposals_) {
        dimension &proposal = *added[declared_proposals_];
        declare(proposal.name, &proposal);
        if (print_)
            *print_ << dimension_text(proposal, printed_digits);
    }
    return true;
}

/// The geometries may come in any order, but for an angle.
bool sketch_runner::expect_proposal(statement &next) {
    // Going from word to code and back finds the table entry, which tells how many geometries to
    // read. An unknown word has already thrown in take_type.
    const dimension_word &word = *find_word(dimension_words, word_for(dimension_words, take_type(next)));
    std::vector<geometry *> ends;
    for (int i = 0; i < word.geometry_count; ++i)
        ends.push_back(&take_geometry(next));
    // The value may be left out, and then any value matches. If given, it is in the file's units,
    // so the proposal's value is divided by unit_of before the two are compared.
    const bool has_value = next.has_more();
    const double value = has_value ? next.number() : 0.0;
    for (const dimension *proposal : drawing().proposals.added)
        if (proposal->type == word.code &&
            (word.code == GRX_ANGLE ? proposal->ends == ends
                                    : std::ranges::is_permutation(proposal->ends, ends)) &&
            (!has_value || std::abs(proposal->value / unit_of(*proposal) - value) < 1e-6))
            return true;
    throw sketch_error("no such dimension was proposed");
}

bool sketch_runner::expect_proposal_count(statement &next) {
    // std::ssize gives a signed count, so the comparison with the file's integer involves no
    // conversion to unsigned.
    const auto count = std::ssize(drawing().proposals.added);
    if (count != next.integer())
        throw sketch_error(std::to_string(count) + " dimensions were proposed");
    return true;
}

} // namespace sketch_solver::test
