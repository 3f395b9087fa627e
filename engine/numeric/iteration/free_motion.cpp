#include "engine/numeric/iteration/free_motion.h"

#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/start_values.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

namespace sketch_solver {
namespace {

double length_of(const dense_vector &way) { return std::sqrt(way.squared_norm()); }

/// The step in the unknowns alone, without the room that the solvers need behind them.
dense_vector last_step(const cluster_stepper &stepper) {
    return {stepper.step.data(), stepper.cluster.unknowns};
}

/// From a place where equations depend on each other without leaving a freedom the way leads back. It need
/// not be followed farther than to this share of it.
constexpr double return_share = 1e-3;

/// Goes on to the nearest solution after the first step of a way. Answers how far that has led, in all
/// unknowns, or nothing when there is none near.
///
/// Next to a place where equations depend on each other, Newton's steps lead straight to that place, even
/// past a freedom that goes through it. Steps that are damped by about as much as the rows still say there
/// come to the freedom first, and to the place itself only where there is none.
std::optional<dense_vector> settle_nearby(cluster_stepper &stepper, bool is_regular) {
    const int most_steps = is_regular ? 4 : 20;
    constexpr double longest_return = 1.5;
    constexpr double damping_factor = 0.6;
    dense_vector gone = last_step(stepper);
    const double length = length_of(gone);
    double damping = is_regular ? 0.0 : length / stepper.cluster.scale;
    for (int steps = 0; steps < most_steps && !stepper.converged(accuracy::rounding); ++steps) {
        stepper.linearise();
        if (!stepper.find_damped_step(damping) || length_of(last_step(stepper)) > longest_return * length ||
            stepper.take_whole_step({.holds_radii = false}) != step_outcome::taken)
            return std::nullopt;
        gone.add(last_step(stepper));
        damping *= damping_factor;
        if (length_of(gone) < return_share * length)
            return gone;
    }
    return stepper.converged(is_regular ? accuracy::rounding : accuracy::resolution) ? std::optional(gone)
                                                                                     : std::nullopt;
}

/// Whether two ways are about the same.
bool agree(const dense_vector &way, const dense_vector &other) {
    constexpr double most_difference = 0.2;
    return length_of(way.minus(other)) < most_difference * length_of(way);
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

/// What a step along all freedoms may have in unknowns that are not free.
double rounding_of_step(const cluster_stepper &stepper) { return 1e-6 * stepper.slight_length(); }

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
    // What has been dropped as implied at one place may take freedoms all the same.
    const bool has_independent_rows = stepper.has_independent_rows();
    const bool is_regular = has_independent_rows && cluster.redundant_freedoms() == 0;
    const bool is_known = stepper.find_free_step(has_independent_rows);
    for (member_record &record : cluster.members) {
        if (!solves_wholly(record))
            continue;
        const double motion = longest_part_of_step(stepper, record);
        record.freedom = is_known && motion < rounding_of_step(stepper)    ? member_freedom::none
                         : is_known && is_regular && motion > least_motion ? member_freedom::some
                                                                           : member_freedom::unclear;
    }
}

std::optional<excursion> move_along_freedoms(cluster_stepper &stepper) {
    constexpr int most_tries = 6;
    constexpr double shorter = 0.25;
    numeric_cluster &cluster = stepper.cluster;
    if (cluster.unknowns == 0 || !cluster.inequalities.empty())
        return std::nullopt;
    const bool is_regular = stepper.has_independent_rows();
    if (is_regular && cluster.rows == cluster.unknowns)
        return std::nullopt;
    stepper.linearise();
    if (!stepper.find_free_step(is_regular))
        return std::nullopt;
    // The other solve starts from the drawing, and could end just where a way back to it leads.
    if (stepper.leads_towards_drawing())
        stepper.step.scale(-1.0);
    dense_vector way = last_step(stepper);
    const double longest_part =
        std::ranges::max(way | std::views::transform([](double part) { return std::abs(part); }));
    if (longest_part < rounding_of_step(stepper))
        return std::nullopt;

    // What follows only with the square of a freedom shows after a long way. Close to another solution only
    // a short one stays on the branch.
    way.scale(2.0 * stepper.slight_length() / longest_part);
    excursion taken;
    taken.solution.save(cluster);
    // Where equations depend on each other, part of the way may lead nowhere. The rest is a freedom if a
    // shorter way leads less far in proportion, and not to the same place.
    dense_vector expected = way;
    for (int tries = 0; tries < most_tries; ++tries) {
        std::ranges::copy(way, stepper.step.begin());
        std::optional<dense_vector> gone;
        if (stepper.take_whole_step({.holds_radii = false}) == step_outcome::taken) {
            taken.farthest.save(cluster);
            gone = settle_nearby(stepper, is_regular);
        }
        const bool has_returned = gone && length_of(*gone) < return_share * length_of(way);
        if (gone && !has_returned && (agree(way, *gone) || agree(expected, *gone)))
            return is_regular && cluster.redundant_freedoms() == 0 ? std::nullopt
                                                                   : std::optional(std::move(taken));
        taken.solution.restore(cluster);
        stepper.begin_iteration();
        if (has_returned)
            break;
        expected = gone.value_or(way);
        expected.scale(shorter);
        way.scale(shorter);
    }
    return std::nullopt;
}

} // namespace sketch_solver
