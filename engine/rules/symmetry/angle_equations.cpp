/*
 * Finds which directions the symmetries already settle, with the angles of direction classes as
 * unknowns of linear equations. Each symmetry gives the row first + second - 2 axis = constant,
 * whose constant is rounded from the drawing. A row is reduced by the solved ones before it is
 * stored, so the answer of implies_or_adds depends on the order of calls, and implied_relations
 * speaks only for what was added before it.
 */
#include "engine/rules/symmetry/angle_equations.h"

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <map>
#include <numeric>
#include <utility>

namespace sketch_solver {

// Keeps a direction in one term at most and drops a term that cancels, since an empty list must
// mean that no unknown is left.
void angle_equations::equation::add(int direction, std::int64_t factor) {
    const auto known = std::ranges::find(terms, direction, &term::direction);
    if (known == terms.end())
        terms.push_back({direction, factor});
    else if ((known->factor += factor) == 0)
        terms.erase(known);
}

void angle_equations::equation::add(std::int64_t factor, const equation &other) {
    for (const term &each : other.terms)
        add(each.direction, factor * each.factor);
    constant += static_cast<double>(factor) * other.constant;
}

// Divides by the common factor: 2a + 2b - 4c = 2 becomes a + b - 2c = 1. The constant need not
// stay whole, as 2a - 2c = 1 leaves half a right angle. Without terms the common factor is 0 and
// the constant stays.
bool angle_equations::equation::reduce_factors() {
    constexpr int most_terms = 16;
    constexpr std::int64_t largest_factor = 1 << 20;
    std::int64_t common = 0, largest = 0;
    for (const term &each : terms) {
        common = std::gcd(common, each.factor);
        largest = std::max(largest, std::abs(each.factor));
    }
    if (common > 1) {
        for (term &each : terms)
            each.factor /= common;
        constant /= static_cast<double>(common);
    }
    return terms.size() <= most_terms && largest <= largest_factor;
}

/// Of the class that the geometry belongs to.
double angle_equations::drawn_angle(g_node &geometry) {
    // The first member seen sets the angle for its whole class. If it is drawn at 1 right angle
    // and its label is negative, the class has angle 0.
    const auto [entry, is_new] = classes_.try_emplace(std::abs(geometry.direction_label));
    if (is_new) {
        const vector2 along = geometry.shape->direction();
        const bool is_turned = geometry.direction_label < 0;
        entry->second = {&geometry, is_turned, std::atan2(along.y, along.x) / quarter_turn - is_turned};
    }
    return entry->second.drawn_angle;
}

/// False when that leads too far.
bool angle_equations::eliminate_known(equation &row) const {
    constexpr int most_steps = 32;
    const auto is_solved_for = [this](const term &each) { return solved_for_.contains(each.direction); };
    // Multiplying crosswise cancels the known direction without fractions. Stored rows are free of
    // directions solved before them, so a solution can bring in only ones solved later.
    for (int step = 0; step < most_steps; ++step) {
        const auto known = std::ranges::find_if(row.terms, is_solved_for);
        if (known == row.terms.end())
            return true;
        const equation &solution = solved_for_.at(known->direction);
        const std::int64_t own = known->factor,
                           its =
                               std::ranges::find(solution.terms, known->direction, &term::direction)->factor;
        equation sum;
        sum.add(its, row);
        sum.add(-own, solution);
        row = std::move(sum);
        if (!row.reduce_factors())
            return false;
    }
    return false;
}

bool angle_equations::implies_or_adds(const symmetry &pair) {
    const auto &[first, second, axis, hub] = pair;
    const int turned = (first.direction_label < 0) != (second.direction_label < 0);
    const double drawn = drawn_angle(first) + drawn_angle(second) - 2.0 * drawn_angle(axis);
    equation row;
    // The constant must be odd if just one member is turned against its class, and even otherwise;
    // the drawing picks the nearest such number. With one turned, a drawn 0.97 gives 1 and -1.02
    // gives -1. A turned axis counts twice and so drops out.
    row.constant = turned + 2.0 * std::round(0.5 * (drawn - turned));
    row.add(std::abs(first.direction_label), 1);
    row.add(std::abs(second.direction_label), 1);
    row.add(std::abs(axis.direction_label), -2);
    if (!row.reduce_factors() || !eliminate_known(row))
        return false;
    // With every unknown gone, a constant of about zero means implied; any other contradicts the
    // earlier rows, and the row is not stored.
    if (row.terms.empty())
        return std::abs(row.constant) < angular_resolution();

    // A direction that no other equation contains keeps these short.
    const auto fresh =
        std::ranges::find_if(row.terms, [this](const term &each) { return !seen_.contains(each.direction); });
    const int direction = (fresh != row.terms.end() ? fresh : row.terms.begin())->direction;
    for (const term &each : row.terms)
        seen_.insert(each.direction);
    solved_for_.emplace(direction, std::move(row));
    return false;
}

/// Two classes are tied where the equations leave both the same multiple of the same unknowns.
std::vector<angle_equations::relation> angle_equations::implied_relations() const {
    constexpr int own_angle = 0; // no class has this label
    struct solved_class {
        direction_class known;
        double constant;
    };
    std::map<std::vector<std::pair<int, std::int64_t>>, solved_class> first_with;
    std::vector<relation> implied;
    // The sorted copy makes the results independent of hash order.
    for (const auto &[direction, known] : std::map(classes_.begin(), classes_.end())) {
        equation angle;
        angle.add(direction, -1);
        angle.add(own_angle, 1);
        if (!eliminate_known(angle))
            continue;
        std::map<int, std::int64_t> sorted;
        for (const term &each : angle.terms)
            sorted.emplace(each.direction, each.factor);
        const std::int64_t multiple = sorted.at(own_angle);
        // Rows that differ only in sign must get the same key. The constant is divided by the
        // signed multiple below, so it needs no flip.
        if (multiple < 0)
            for (auto &[unknown, factor] : sorted)
                factor = -factor;

        const double constant = angle.constant / static_cast<double>(multiple);
        const auto [first, is_new] =
            first_with.try_emplace({sorted.begin(), sorted.end()}, solved_class{known, constant});
        const auto &[other, other_constant] = first->second;
        // Compares the members, not their classes. If a = d + 1 and neither member is turned, both
        // classes leave the key own - d with constants 1 and 0, so they are perpendicular.
        const double between = constant + known.is_member_turned - other_constant - other.is_member_turned;
        if (!is_new && std::abs(between - std::round(between)) < angular_resolution())
            implied.push_back(
                {other.member,
                 std::remainder(std::round(between), 2.0) == 0.0 ? GRX_PARALLEL : GRX_PERPENDICULAR,
                 known.member});
    }
    return implied;
}

} // namespace sketch_solver
