#include "engine/numeric/iteration/free_motion.h"

#include "engine/base/resolution_context.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/newton_driver.h"
#include "engine/numeric/iteration/start_values.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>
#include <vector>

namespace sketch_solver {
namespace {

/// With less, what is free would follow the rounding errors. Its square must also stand clear of them, or the
/// linear solver takes the system for singular.
constexpr double least_damping = 1e-6;

double length_of(const dense_vector &way) { return std::sqrt(way.squared_norm()); }

/// The step in the unknowns alone, without the room that the solvers need behind them.
dense_vector last_step(const cluster_stepper &stepper) {
    return {stepper.step.data(), stepper.cluster.unknowns};
}

/// Takes a way from a solution, and goes on to the nearest other one. Answers how far that is, in all
/// unknowns, or nothing when there is none near.
///
/// Next to a place where equations depend on each other, Newton's steps lead straight to that place, even
/// past a freedom that goes through it. Steps that are damped by about as much as the rows still say there
/// come to the freedom first, and to the place itself only where there is none.
std::optional<dense_vector> follow(cluster_stepper &stepper, const dense_vector &way, bool is_regular) {
    const int most_steps = is_regular ? 4 : 60;
    constexpr double longest_return = 1.5;
    constexpr double damping_factor = 0.6;
    std::ranges::copy(way, stepper.step.begin());
    if (stepper.take_whole_step({.holds_radii = false}) != step_outcome::taken)
        return std::nullopt;
    dense_vector gone = last_step(stepper);
    double damping = is_regular ? 0.0 : length_of(way) / stepper.cluster.scale;
    constexpr double slowest_approach = 0.8;
    bool comes_nearer = true;
    for (int steps = 0; steps < most_steps && comes_nearer && !stepper.converged(accuracy::rounding);
         ++steps) {
        const double merit_before = stepper.last_merit;
        stepper.linearise();
        if (!stepper.find_damped_step(damping) ||
            length_of(last_step(stepper)) > longest_return * length_of(way) ||
            stepper.take_whole_step({.holds_radii = false}) != step_outcome::taken)
            return std::nullopt;
        gone.add(last_step(stepper));
        // The rounding errors of a curve may be larger than what counts as converged.
        comes_nearer = damping > least_damping || stepper.last_merit < slowest_approach * merit_before;
        if (!is_regular)
            damping = std::max(damping_factor * damping, least_damping);
    }
    if (is_regular)
        return stepper.converged(accuracy::rounding) ? std::optional(gone) : std::nullopt;
    // Around a double root, residuals pass for a solution as far away as their root.
    constexpr double most_doubt = 0.1;
    const double doubt = std::sqrt(std::sqrt(stepper.last_merit) * stepper.cluster.scale);
    return stepper.converged(accuracy::resolution) && doubt < most_doubt * length_of(way)
               ? std::optional(gone)
               : std::nullopt;
}

bool agree(const dense_vector &way, const dense_vector &gone) {
    constexpr double most_difference = 0.2;
    return length_of(way.minus(gone)) < most_difference * length_of(way);
}

/// The other solve starts from the drawing, and could end just where a way back to it leads. What follows an
/// arm at its dead centre, with the square of its turn, would then not seem to move at all.
void turn_away_from_drawing(cluster_stepper &stepper, dense_vector &way) {
    std::ranges::copy(way, stepper.step.begin());
    if (stepper.leads_towards_drawing())
        way.scale(-1.0);
}

/// Where equations depend on each other, part of a way leads nowhere. What is left of it is a freedom if it
/// leads on at another distance too, and not to the same place again.
dense_vector next_way(const dense_vector &way, const std::optional<dense_vector> &gone) {
    constexpr double shorter = 0.25;
    if (!gone)
        return way.scaled(shorter);
    const double length_gone = length_of(*gone);
    double length = shorter * length_of(way);
    if (length > 0.5 * length_gone && length < 2.0 * length_gone)
        length *= shorter;
    return gone->scaled(length / length_gone);
}

bool holds_any(const numeric_cluster &cluster, component_fix reason) {
    return std::ranges::any_of(cluster.members, [reason](const member_record &record) {
        return std::ranges::count(record.fixed, reason) > 0;
    });
}

/// A freedom that no constraint of the cluster settles is held, or has a row of its own.
bool is_anchored(const numeric_cluster &cluster) {
    for (const equation *member : cluster.equations.members<equation>())
        if (member->kind() == equation_kind::gauge)
            return true;
    return holds_any(cluster, component_fix::anchored);
}

/// False when others have a say in where the geometry goes.
bool solves_wholly(const member_record &record) {
    return std::all_of(record.fixed.begin(), record.fixed.begin() + record.roles.count,
                       [](component_fix fix) { return fix <= component_fix::referred; });
}

/// A way along what the equations seem to leave at the solution, across all those that have `led_back` to it,
/// each of length 1. Nothing when there is no other.
std::optional<dense_vector> find_way(cluster_stepper &stepper, bool is_regular, double reach,
                                     const std::vector<dense_vector> &led_back) {
    stepper.linearise();
    if (!stepper.find_free_step(is_regular, static_cast<int>(led_back.size())))
        return std::nullopt;
    dense_vector way = last_step(stepper);
    for (const dense_vector &other : led_back)
        way.subtract(other.scaled(other.dot(way)));
    const double longest_part =
        std::ranges::max(way | std::views::transform([](double part) { return std::abs(part); }));
    if (longest_part < stepper.rounding_of_free_step())
        return std::nullopt;
    // What follows only with the square of a freedom shows after a long way. Close to another solution only
    // a short one stays on the branch.
    return way.scaled(2.0 * reach * stepper.slight_length() / longest_part);
}

enum class way_end { other_solution, start, nowhere };

/// Moves the members along a way to another solution. Where none is found, they are where they were.
way_end go_along(cluster_stepper &stepper, dense_vector way, bool is_regular) {
    constexpr int most_tries = 6;
    // Less than this of a way is the error of a double root, which the damping leaves.
    constexpr double least_share = 100.0 * least_damping;
    numeric_cluster &cluster = stepper.cluster;
    start_values solution;
    solution.save(cluster);
    start_values farther;
    std::optional<dense_vector> longer;
    for (int tries = 0; tries < most_tries; ++tries) {
        turn_away_from_drawing(stepper, way);
        const std::optional<dense_vector> gone = follow(stepper, way, is_regular);
        if (gone && agree(way, *gone)) {
            // So the longer way, of which this is a part, has led along a freedom too, and shows it better.
            if (longer && longer->dot(*gone) > gone->squared_norm()) {
                farther.restore(cluster);
                stepper.begin_iteration();
            }
            if (!is_regular) {
                refine_singular_solution(stepper);
                for (const member_record &record : cluster.members)
                    record.node->lower_mode_word(LEVEL_APPROXIMATE);
            }
            return way_end::other_solution;
        }
        if (gone)
            farther.save(cluster);
        longer = gone;
        solution.restore(cluster);
        stepper.begin_iteration();
        if (gone && length_of(*gone) < least_share * length_of(way))
            return way_end::start;
        way = next_way(way, gone);
    }
    return way_end::nowhere;
}

/// Where a way leads back to the solution, that has a double root along it, and rounding errors leave their
/// root there.
void note_double_root(cluster_stepper &stepper, const dense_vector &way) {
    std::ranges::copy(way, stepper.step.begin());
    for (const member_record &record : stepper.cluster.members)
        if (stepper.longest_part_of_step(record) > stepper.rounding_of_free_step())
            record.node->lower_mode_word(LEVEL_APPROXIMATE);
}

/// Answers whether it has found a freedom, and moved the members along it. If not, they are where they were.
bool leave_solution(cluster_stepper &stepper, bool is_regular, double reach) {
    // A way along a freedom and a double root at once may lead back from both, as from a wheel with points
    // where it touches the floor and the ceiling, and a third that is as far from both. A large cluster can
    // have many double roots, and no time to leave them out one by one.
    constexpr std::size_t most_ways = 4;
    std::vector<dense_vector> led_back;
    while (led_back.size() < most_ways) {
        const std::optional<dense_vector> way = find_way(stepper, is_regular, reach, led_back);
        const way_end end = way ? go_along(stepper, *way, is_regular) : way_end::nowhere;
        if (end != way_end::start)
            return end == way_end::other_solution;
        note_double_root(stepper, *way);
        led_back.push_back(way->scaled(1.0 / length_of(*way)));
    }
    return false;
}

} // namespace

void note_freedoms(cluster_stepper &stepper) {
    numeric_cluster &cluster = stepper.cluster;
    for (member_record &record : cluster.members)
        record.freedom = member_freedom::not_theirs;
    // A lone curve is let go only when it cannot be held, which may differ from one solve to the next.
    if (is_anchored(cluster) || is_lone_curve(cluster) || cluster.is_bounded())
        return;
    // What moves only with a radius that has to grow for that would look determined.
    if (holds_any(cluster, component_fix::at_lower_bound))
        return;
    // Hardly any part of a step along all freedoms is as short as this by chance.
    const double least_motion = 1e-4 * stepper.slight_length();
    const auto stays = [&stepper](const member_record &record) {
        return stepper.longest_part_of_step(record) < stepper.rounding_of_free_step();
    };
    const bool is_regular = stepper.has_independent_rows();
    const bool is_known = stepper.find_free_step(is_regular);
    // Equations that depend on each other may seem to leave more than there is. That they leave nothing is
    // sure.
    const bool shows_all = is_known && (is_regular || std::ranges::all_of(cluster.members, stays));
    for (member_record &record : cluster.members) {
        if (!solves_wholly(record))
            continue;
        record.freedom = !shows_all                                            ? member_freedom::unclear
                         : stays(record)                                       ? member_freedom::none
                         : stepper.longest_part_of_step(record) > least_motion ? member_freedom::some
                                                                               : member_freedom::unclear;
    }
}

void go_back_along_freedoms(cluster_stepper &stepper) {
    // Each step costs as much as a solve, and a drag has no time for many of them in a large cluster.
    constexpr int most_unknowns = 40;
    constexpr int most_steps = 20;
    constexpr double shortest_step = 1e-6;
    numeric_cluster &cluster = stepper.cluster;
    if (cluster.rows >= cluster.unknowns || cluster.unknowns > most_unknowns || !cluster.inequalities.empty())
        return;

    const transform motion = motion_of_referred_geometry(cluster);
    start_values nearest;
    stepper.begin_iteration();
    dense_vector way = stepper.way_to_start(motion);
    for (int steps = 0; steps < most_steps; ++steps) {
        nearest.save(cluster);
        stepper.linearise();
        if (!stepper.find_step_along(way, true) ||
            length_of(last_step(stepper)) < shortest_step * cluster.scale)
            return;
        const double way_left = length_of(way);
        const bool is_solved =
            stepper.take_whole_step({.holds_radii = false}) == step_outcome::taken &&
            newton_driver(stepper, {.only_if_near = true}).run() == iteration_result::converged;
        way = stepper.way_to_start(motion);
        if (!is_solved || length_of(way) >= way_left) {
            nearest.restore(cluster);
            return;
        }
    }
}

bool move_along_freedoms(cluster_stepper &stepper, double reach) {
    const numeric_cluster &cluster = stepper.cluster;
    if (cluster.unknowns == 0 || cluster.is_bounded())
        return false;
    if (stepper.has_independent_rows()) {
        if (cluster.rows == cluster.unknowns)
            return false;
        // These always leave a way that can be followed. Where there is none, they only just pass for
        // independent.
        if (leave_solution(stepper, true, reach))
            return true;
    }
    return leave_solution(stepper, false, reach);
}

} // namespace sketch_solver
