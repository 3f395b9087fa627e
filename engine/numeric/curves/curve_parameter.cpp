/*
 * Moves one unknown, the place of a point along an ellipse or a curve, through the steps of an
 * iteration. The limit on a step is worked out first and records which way the point is heading;
 * the step is then added, and wrapping uses that heading to let the point rest in a corner, stop
 * at an end of the range or go round a closed curve. A point that rests or is held no longer
 * counts as free, so later steps pass it by until it leaves the corner or is released.
 */
#include "engine/numeric/curves/curve_parameter.h"

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"
#include "engine/curves/curve_frame.h"
#include "engine/curves/parameter_domain.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/linear/dense_matrix.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

const solve_geometry &curve_parameter::geometry() const { return *curve->shape; }

double curve_parameter::present() const {
    if (carried_end == END_NONE)
        return value;
    const parameter_range range = geometry().parameter_limits();
    return carried_end == END_LOWER ? range.lower : range.upper;
}

double curve_parameter::scale() const { return numeric_cluster::vars_of(curve)->parameter_scale; }

double curve_parameter::step_bound() const {
    // Along a flat stretch the derivatives say nothing of the bend that follows.
    constexpr double most_of_a_round = 0.125;
    const double turning = curve_frame_at(geometry(), value).tangent_rate.length();
    const double span = numeric_cluster::vars_of(curve)->parameter_period();
    const double longest = (geometry().is_bounded() ? 0.5 : most_of_a_round) * span;
    return scale() * (turning * longest > 0.5 ? 0.5 / turning : longest);
}

// ---- Steps ----

double curve_parameter::step_limit(const dense_vector &step) {
    // Cleared before the early returns, because `next_corner` and `stop_at_range_end` would
    // otherwise act on the direction of an older step.
    heading = 0.0;
    if (!is_free() || pinned)
        return equation::no_step_limit;
    // A solution right at an end or a corner is approached with steps that may point either way.
    const double change = step[column] / scale();
    // Written as a negation so that a NaN change also ends here, with no heading.
    if (!(std::abs(change) > angular_resolution()))
        return equation::no_step_limit;
    heading = change > 0.0 ? 1.0 : -1.0;

    // Room is counted in parameter units and the result is a share of the step. At 0.9 in a range
    // up to 1.0, a change of 0.4 leaves room of 0.1, so a quarter of the step is allowed.
    double room = equation::no_step_limit * std::abs(change);
    if (const parameter_range range = geometry().parameter_limits(); range.bounded)
        room = std::min(room, change > 0.0 ? range.upper - value : value - range.lower);
    // Stopping just short keeps the rows those of this side.
    if (const std::optional<corner_ahead> ahead = next_corner())
        room = std::min(room, ahead->distance - 0.5 * corner_reach());
    // Zero means that the point is already there. The heading stays set, so `wrap` can still stop
    // it although no step was taken.
    return room < 0.5 * corner_reach() ? 0.0 : room / std::abs(change);
}

void curve_parameter::apply_step(const dense_vector &step) {
    if (is_free())
        value += step[column] / scale();
    // Done for a fixed or resting point as well, which brings its value back into a range whose
    // limits have moved.
    if (const parameter_range range = geometry().parameter_limits(); range.bounded)
        value = std::max(range.lower, std::min(value, range.upper));
}

bool curve_parameter::wrap(bool step_taken) {
    if (!is_free() || pinned)
        return false;
    if (enter_corner())
        return true;
    const parameter_range range = geometry().parameter_limits();
    if (range.bounded)
        return stop_at_range_end(step_taken);
    // Going round changes the number but not the place, so it isn't reported.
    value = wrap_periodic(value, range.upper, range.lower);
    return false;
}

// Without a step only the end that the point was heading for can catch it; after a step, nearness
// to either end is enough.
bool curve_parameter::stop_at_range_end(bool step_taken) {
    const parameter_range range = geometry().parameter_limits();
    const double reach = std::max(zero_tolerance() / scale(), corner_reach());
    if (value > range.upper - reach && (step_taken || heading > 0.0))
        value = range.upper;
    else if (value < range.lower + reach && (step_taken || heading < 0.0))
        value = range.lower;
    else
        return false;
    // Where `may_hold` is false, the value still moves onto the end but the unknown stays free and
    // the result is false.
    fixed = held = may_hold;
    return held;
}

void curve_parameter::perturb(dense_vector &offsets) const {
    if (column < 0)
        return;
    // An offset that would leave the range is turned round: in a range from 0 to 1 at scale 1,
    // 0.98 with an offset of 0.05 moves to 0.93 instead.
    const parameter_range range = geometry().parameter_limits();
    const double target = value + offsets[column] / scale();
    if (pinned)
        offsets[column] = 0.0;
    else if (range.bounded && (target < range.lower || target > range.upper))
        offsets[column] = -offsets[column];
}

// A parameter that is `fixed` without being `held` stays fixed.
bool curve_parameter::release_held() {
    if (!held)
        return false;
    fixed = held = false;
    return true;
}

// ---- Corners ----

double curve_parameter::corner_reach() const { return 8.0 * geometry().parameter_tolerance(); }

std::optional<curve_parameter::corner_ahead> curve_parameter::next_corner() const {
    const parameter_domain *domain = may_rest_in_corner ? geometry().curve_function() : nullptr;
    std::optional<corner_ahead> nearest;
    // Corners are taken from the lower bounds of the segments after the first, so the start of the
    // range isn't among them.
    for (int index = 1; domain && heading != 0.0 && index < domain->segment_count(); ++index) {
        const parameter_bound bound = domain->segment(index).lower;
        if (!bound.is_corner())
            continue;
        // Positive means ahead. On a closed curve of period 1, going up from 0.9 to a corner at
        // 0.2 gives -0.7, which wraps to 0.3.
        double distance = heading * (bound.value - value);
        if (!geometry().is_bounded())
            distance = wrap_periodic(distance, geometry().period(), 0.0);
        if (distance >= 0.0 && (!nearest || distance < nearest->distance))
            nearest = {bound, distance};
    }
    return nearest;
}

bool curve_parameter::enter_corner() {
    const std::optional<corner_ahead> ahead = next_corner();
    if (!ahead || ahead->distance > corner_reach())
        return false;
    corner = ahead->bound;
    // The step stopped half a reach short, so the value is moved onto the corner itself.
    value = corner->value;
    failure_count = 0;
    changed = true;
    return true;
}

void curve_parameter::snap_to_corner() {
    const parameter_domain *domain = geometry().curve_function();
    if (!domain || !is_free() || pinned || !may_rest_in_corner)
        return;
    corner = domain->corner_at(value);
    failure_count = 0;
}

// The first doubt after arriving is only counted; the second makes the point leave.
void curve_parameter::doubt_corner(discontinuity_side side) {
    constexpr int failure_limit = 2;
    if (++failure_count >= failure_limit)
        leave_corner(side);
}

// Needs a corner to be set. The point lands half a reach beyond it, and the cleared heading keeps
// `next_corner` from finding that corner again before another step is offered.
void curve_parameter::leave_corner(discontinuity_side side) {
    value = corner->value + (side == GRX_DS_UPPER ? 0.5 : -0.5) * corner_reach();
    corner.reset();
    heading = 0.0;
    changed = true;
}

} // namespace sketch_solver
