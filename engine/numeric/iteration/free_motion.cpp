#include "engine/numeric/iteration/free_motion.h"

#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/start_values.h"

#include <algorithm>
#include <cmath>
#include <ranges>

namespace sketch_solver {
namespace {

/// Along a freedom the way back to the solutions is far shorter than the way gone. From a double root it
/// leads back to the start.
bool settle_nearby(cluster_stepper &stepper, double way_gone) {
    constexpr int most_steps = 4;
    constexpr double longest_share = 0.2;
    for (int steps = 0; steps < most_steps && !stepper.converged(accuracy::rounding); ++steps) {
        stepper.linearise();
        if (!stepper.find_newton_step() ||
            std::sqrt(stepper.step.squared_norm()) > longest_share * way_gone ||
            stepper.take_whole_step({.holds_radii = false}) != step_outcome::taken)
            return false;
    }
    return stepper.converged(accuracy::rounding);
}

/// A freedom that no constraint of the cluster settles is held, or has a row of its own.
bool is_anchored(const numeric_cluster &cluster) {
    for (const equation *member : cluster.equations.members<equation>())
        if (member->kind() == equation_kind::gauge)
            return true;
    return std::ranges::any_of(cluster.members, [](const member_record &record) {
        return std::ranges::count(record.fixed, component_fix::anchored) > 0;
    });
}

/// False when others have a say in where the geometry goes.
bool solves_wholly(const member_record &record) {
    return std::all_of(record.fixed.begin(), record.fixed.begin() + record.roles.count,
                       [](component_fix fix) { return fix <= component_fix::referred; });
}

double longest_part_of_step(const cluster_stepper &stepper, const member_record &record) {
    double longest = 0.0;
    for (int component = 0; component < record.roles.count; ++component)
        if (!var_fixed(record, component))
            longest = std::max(longest, std::abs(stepper.step[record.columns[component]]));
    return longest;
}

} // namespace

void note_freedoms(cluster_stepper &stepper) {
    numeric_cluster &cluster = stepper.cluster;
    for (member_record &record : cluster.members)
        record.freedom = member_freedom::not_theirs;
    // A lone curve is let go only when it cannot be held, which may differ from one solve to the next.
    if (is_anchored(cluster) || is_offset_family(cluster) || !cluster.inequalities.empty())
        return;
    // Hardly any part of a step along all freedoms is as short as this by chance.
    const double least_motion = 1e-3 * stepper.slight_length();
    const double rounding = 1e-6 * stepper.slight_length();
    const bool is_regular = stepper.has_independent_rows() && stepper.find_free_step();
    for (member_record &record : cluster.members) {
        if (!solves_wholly(record))
            continue;
        const double motion = longest_part_of_step(stepper, record);
        record.freedom = is_regular && motion > least_motion ? member_freedom::some
                         : is_regular && motion < rounding   ? member_freedom::none
                                                             : member_freedom::unclear;
    }
}

bool move_along_freedoms(cluster_stepper &stepper) {
    constexpr int most_tries = 6;
    constexpr double shorter = 0.25;
    numeric_cluster &cluster = stepper.cluster;
    if (cluster.rows >= cluster.unknowns || !cluster.inequalities.empty())
        return true;
    stepper.linearise();
    if (!stepper.find_free_step())
        return false;
    // The other solve starts from the drawing, and could end just where a way back to it leads.
    if (stepper.leads_towards_drawing())
        stepper.step.scale(-1.0);
    // What follows only with the square of a freedom shows after a long way. Close to another solution only
    // a short one stays on the branch.
    const double longest_part =
        std::ranges::max(stepper.step | std::views::transform([](double part) { return std::abs(part); }));
    dense_vector way = stepper.step.scaled(2.0 * stepper.slight_length() / longest_part);
    start_values solution;
    solution.save(cluster);
    for (int tries = 0; tries < most_tries; ++tries) {
        stepper.step = way;
        if (stepper.take_whole_step({.holds_radii = false}) == step_outcome::taken &&
            settle_nearby(stepper, std::sqrt(way.squared_norm())))
            return true;
        solution.restore(cluster);
        stepper.begin_iteration();
        way.scale(shorter);
    }
    return false;
}

} // namespace sketch_solver
