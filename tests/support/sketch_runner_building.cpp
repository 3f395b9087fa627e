// The statements that draw and edit.

#include "tests/support/sketch_runner.h"

#include "engine/base/enumeration_names.h"
#include "tests/support/sketch_arguments.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/sketch_words.h"

#include <algorithm>

namespace sketch_solver::test {

// These handlers build and edit the sketch: each takes its arguments from the statement in written
// order, passes them to the sketch, and mostly reports whether the object concerned is still
// unerased. New objects are entered under a name with declare, which is how later statements find
// them. A dimension also needs descriptions that the file gives further down, so add_dimension
// reads ahead through read_ahead_for, and describe serves both that early reading and the
// statement's own turn. Setting the resolution is refused once a sketch exists.
bool sketch_runner::set_resolution(statement &next) {
    if (drawing_)
        throw sketch_error("resolution must be the first statement");
    // Read in a statement of its own, because C++ leaves the order of evaluating function
    // arguments open and two reads inside one call could change places.
    const double linear_resolution = next.number();
    adopt(std::make_unique<sketch>(linear_resolution, next.has_more() ? next.number() : 1e4));
    return true;
}

bool sketch_runner::set_option(statement &next) {
    const std::string name = next.word();
    // The codes are tried from 0 upwards until option_name gives null, so they must run without
    // gaps: an option behind a gap would never be found.
    for (int code = 0; const char *known = option_name(static_cast<option_code>(code)); ++code) {
        if (name == known) {
            drawing().engine().set_option(static_cast<option_code>(code));
            return true;
        }
    }
    throw sketch_error("unknown option " + name);
}

// The value assigned is also the result, so this succeeds every time.
bool sketch_runner::allow_refusals(statement &) { return refusals_allowed_ = true; }

bool sketch_runner::add_geometry(statement &next) {
    // Nothing is read until the lambda is called, after the name has been taken. With "offset B A
    // 5" the name is B, the parent A and the distance 5.
    const auto take_drawn_figure = [&] {
        if (next.keyword != "offset")
            return take_figure(next, find_word(geometry_words, next.keyword)->code);
        const geometry &parent = take_geometry(next);
        return offset_of(parent, next.number());
    };
    const std::string name = next.word();
    return declare_geometry(drawing().add(take_drawn_figure(), name), next);
}

// The name is declared even if the sketch has erased the geometry at once. At most one of the two
// words is taken, and "fixed" is tried first.
bool sketch_runner::declare_geometry(geometry &added, statement &next) {
    declare(added.name, &added);
    if (next.take("fixed"))
        drawing().fix(added);
    else if (next.take("frozen"))
        drawing().freeze(added);
    return !added.erased;
}

bool sketch_runner::add_set(statement &next) {
    const std::string name = next.word();
    // The set starts empty and is declared before its members are read; they are then moved in one
    // at a time.
    geometry &set = drawing().add_set(next.keyword == "set" ? GRX_SET : GRX_SCALABLE_SET, {}, name);
    declare(name, &set);
    bool all_joined = true;
    // The &= does not short-circuit, so one refused member makes the result false but the rest are
    // still moved.
    while (next.has_more())
        all_joined &= drawing().move_to_set(take_geometry(next), &set);
    return all_joined;
}

bool sketch_runner::add_pattern(statement &next) {
    const std::string name = next.word();
    geometry &pattern = drawing().add_pattern(take_geometry(next), name);
    declare(name, &pattern);
    return !pattern.erased;
}

bool sketch_runner::move_to_set(statement &next) {
    geometry &member = take_geometry(next);
    // Only "join" reads a set after the member. Any other keyword that comes here passes null,
    // which stands for no set.
    return drawing().move_to_set(member, next.keyword == "join" ? &take_geometry(next) : nullptr);
}

bool sketch_runner::add_dimension(statement &next) {
    // The result is used unchecked, so the keyword must be one that dimension_words holds.
    const dimension_word &word = *find_word(dimension_words, next.keyword);
    dimension described;
    // Unnamed statements get d1, d2 and so on. Equations and equal-parameter statements draw on
    // the same counter, so a dimension followed by an equation gives d1 and d2.
    described.name = next.label.empty() ? "d" + std::to_string(++unnamed_dimensions_) : next.label;
    described.type = word.code;
    for (int i = 0; i < word.geometry_count; ++i) {
        // The second operand of a dependence may be a variable. It goes into height, and the first
        // geometry is repeated as the second end: A and a variable give the ends A, A.
        if (described.type == GRX_DEPENDENCE && i == 1 && names_a_variable(next))
            described.height = &take_variable(next);
        described.ends.push_back(described.height ? described.ends[0] : &take_geometry(next));
    }
    // The file's number is multiplied by unit_of here and divided by it again in print_all, so
    // both places must use the same unit.
    if (described.has_value())
        described.value = next.number() * unit_of(described);
    if (described.type == GRX_DEPENDENCE)
        described.control_point = next.integer();
    if (described.type == GRX_PATTERNED)
        described.multiplier = next.integer();
    // This needs the final name, by which the descriptions are looked up, and must precede the
    // add, which moves the description away.
    read_ahead_for(described);

    dimension &added = drawing().add(std::move(described));
    // A name of the file's own choosing goes before one that the runner has made up.
    if (next.label.empty() && names_.contains(added.name))
        in_file_order_.emplace_back(&added);
    else
        declare(added.name, &added);
    return !added.erased;
}

/// The engine asks for help points and directions while a dimension is added, and the file gives them later.
void sketch_runner::read_ahead_for(dimension &described) {
    // Only descriptions between this statement and the next solve count, and solves_ must be
    // sorted for the search. At position 4 with solves at 2 and 9, a description at 6 is used,
    // while those at 3 and 12 are passed over.
    const auto next_solve = std::ranges::upper_bound(solves_, position_);
    for (const std::size_t at : descriptions_[described.name]) {
        if (at < position_ || (next_solve != solves_.end() && at > *next_solve))
            continue;
        // A later description may name something not declared yet. Since describe reads its
        // arguments before it changes the dimension, a failure leaves the dimension as it was.
        try {
            // A copy is read, so the original is still unread when its own turn comes.
            statement later = statements_[at];
            // Skips the dimension's name, which describe expects to have been taken already.
            later.word();
            describe(described, later);
        } catch (const sketch_error &) {
            // Reported with its own line when its turn comes.
        }
    }
}

// There are three forms: a help point on a geometry, a direction given by a line, and a direction
// given by a vector. "across" needs a line; other keywords mean a line only if a known name
// follows.
void sketch_runner::describe(dimension &described, statement &next) {
    if (next.keyword == "help") {
        const geometry *on = &take_geometry(next);
        help_point given{on, {}};
        if (takes_help_parameter(*on))
            given.parameter = next.number();
        else
            given.point = take_vector(next);
        given.fixed = next.take("fixed");
        // A geometry has one help point at most, and the latest wins. Without this, a statement
        // applied first by reading ahead and again in its turn would leave two.
        std::erase_if(described.help, [on](const help_point &help) { return help.on == on; });
        described.help.push_back(given);
    } else if (next.keyword == "across" || names_.contains(next.peek())) {
        described.direction_line = &take_geometry(next);
        described.direction_kind = next.keyword == "along" ? GRX_PARALLEL_TO_LINE : GRX_PERPENDICULAR_TO_LINE;
    } else {
        described.direction = take_vector(next);
        described.direction_kind = GRX_FIXED_DIRECTION;
    }
}

bool sketch_runner::describe_dimension(statement &next) {
    dimension &described = take_dimension(next);
    describe(described, next);
    return !described.erased;
}

// Editing

bool sketch_runner::set_value(statement &next) {
    // Equations share this statement. Peeking leaves the name unread, so it is skipped before the
    // new numbers are taken.
    if (sketch_equation *stated = peek_as<sketch_equation>(next)) {
        next.word();
        return change_equation(*stated, next);
    }
    dimension &changed = take_dimension(next);
    const double value = next.number() * unit_of(changed);
    drawing().set_value(changed, value,
                        next.take("lasting") ? CHANGED_UNTIL_EVALUATE : CHANGED_UNTIL_RE_EVALUATE);
    return !changed.erased;
}

bool sketch_runner::redraw(statement &next) {
    geometry &changed = take_geometry(next);
    // The new figure is read as the kind the geometry already has, so redrawing cannot change the
    // kind.
    const figure drawn = take_figure(next, changed.kind);
    drawing().redraw(changed, drawn,
                     next.take("lasting") ? CHANGED_UNTIL_EVALUATE : CHANGED_UNTIL_RE_EVALUATE);
    return !changed.erased;
}

bool sketch_runner::erase(statement &next) {
    // One generic lambda serves all types of object. Erasing something already erased gives false,
    // as does an erasure that did not take place.
    const auto erase_one = [this](auto *object) {
        const bool was_live = !object->erased;
        drawing().erase(*object);
        return was_live && object->erased;
    };
    return std::visit(erase_one, take_object(next));
}

bool sketch_runner::toggle(statement &next) {
    geometry &toggled = take_geometry(next);
    return !(next.keyword == "fix" ? drawing().fix(toggled) : drawing().freeze(toggled)).erased;
}

bool sketch_runner::change_chirality(statement &next) {
    dimension &changed = take_dimension(next);
    const std::vector<g_node *> sides = take_handles(next, 2);
    // The flag is set before the engine is asked and stays set whatever it answers. The answer
    // itself is kept for expect_result and does not decide the return value.
    changed.may_be_mirrored = true;
    last_answer_ = drawing().engine().change_chirality(changed.handle, sides[0], sides[1]);
    return !changed.erased;
}

} // namespace sketch_solver::test
