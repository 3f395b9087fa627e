/*
 * Evaluates a curve that lives in the application and moves the result by the shape's transforms.
 * `evaluate` wraps the parameter, takes raw values directly or through a small cache, replaces a
 * vanishing tangent, and maps last. `read_from_application` loads the direction, range and breaks;
 * the tolerance, the cached samples and the domain depend on these and are renewed or dropped
 * after them.
 */
#include "engine/nodes/shapes/solve_parametric.h"

#include "engine/base/angles.h"
#include "engine/base/callback_dispatch.h"

#include <algorithm>

namespace sketch_solver {

/// Where the curve comes to rest, as at a doubled control point, the first derivative is the difference of
/// nearly equal numbers, and its direction only rounding. It is really that of the second, in which the curve
/// leaves and against which it arrives.
void solve_parametric::steady_tangent(curve_values &at, bool arrives) const {
    constexpr double nearest_share = 1e-10;
    const double nearest = nearest_share * period();
    const double bend = at.second.length_squared();
    // The negated test also returns for values that are no number. A zero second derivative
    // returns too, because no squared length is below zero, so `bend` can be divided by
    // afterwards.
    if (!(at.first.length_squared() < nearest * nearest * bend))
        return;
    // Near a rest the first derivative is about the second times the parameter distance past it,
    // and this recovers that distance. Within the tolerance its sign means nothing, and `arrives`
    // decides.
    const double way_past_rest = dot(at.first, at.second) / bend;
    const bool is_before = std::abs(way_past_rest) > tolerance ? way_past_rest < 0.0 : arrives;
    // With a period of 2, `nearest` is 2e-10: a zero first derivative and a second of (4, 0) give
    // (-8e-10, 0) on arrival and (8e-10, 0) on leaving.
    at.first = (is_before ? -nearest : nearest) * at.second;
}

solve_parametric::solve_parametric(void *application, geometry_type_code shape_kind)
    : solve_geometry(application, shape_kind, false) {}

bool solve_parametric::is_within(double limit) const {
    return curve_function()->is_valid() && solve_geometry::is_within(limit);
}

curve_values solve_parametric::evaluate(double parameter, bool current) const {
    if (!limits.bounded && (parameter < limits.lower || parameter > limits.upper))
        parameter = wrap_periodic(parameter, limits.upper, limits.lower);
    // The application is never asked for a parameter that is no number.
    if (!std::isfinite(parameter)) {
        const vector2 nowhere{frustum::missing_answer<double>(), frustum::missing_answer<double>()};
        return {nowhere, nowhere, nowhere};
    }
    // The cache holds raw values, so moving the shape does not make its samples stale. The tangent
    // is steadied on the copy, for the side that this parameter lies on.
    curve_values at = cache.enabled ? cached_values(parameter) : raw_values(parameter);
    steady_tangent(at, is_from_below(parameter));
    return mapped_values(at, current);
}

curve_values solve_parametric::cached_values(double parameter) const {
    for (const std::optional<curve_point> &sample : cache.samples)
        if (sample && std::abs(parameter - sample->parameter) < tolerance) {
            // The sample may lie up to a tolerance away, so it is carried over the small step to
            // first order.
            const double step = parameter - sample->parameter;
            return {sample->point + step * sample->first, sample->first + step * sample->second,
                    sample->second};
        }

    // The ends have slots of their own, so other parameters cannot push them out. Those take slots
    // 2, 3, 4 and then 2 again.
    int slot = evaluation_cache::first_ring_slot + cache.next_in_ring;
    if (std::abs(parameter - limits.lower) < tolerance)
        slot = evaluation_cache::start_slot;
    else if (std::abs(parameter - limits.upper) < tolerance)
        slot = evaluation_cache::end_slot;
    else
        cache.next_in_ring = (cache.next_in_ring + 1) % evaluation_cache::ring_size;
    return cache.samples[slot].emplace(parameter, raw_values(parameter));
}

vector2 solve_parametric::curve_direction(bool current) const {
    return mapped_direction(raw_direction, current);
}

curve_discontinuity solve_parametric::discontinuity_data(int index, discontinuity_side side,
                                                         bool current) const {
    curve_discontinuity raw = application_discontinuity_data(index, side);
    steady_tangent(raw.values, side == GRX_DS_LOWER);
    return {raw.parameter, mapped_values(raw.values, current)};
}

void solve_parametric::enable_evaluation_cache() const {
    // Turning the cache off leaves its samples in place, so they have to go before it is used
    // again.
    reset_evaluation_cache();
    cache.enabled = true;
}

void solve_parametric::reset_evaluation_cache() const {
    cache.samples.fill(std::nullopt);
    cache.next_in_ring = 0;
}

void solve_parametric::refresh_parameter_tolerance() const {
    // Rounding grows with the size of a parameter, not only with the range: limits of 1000 and
    // 1001 give 1001 times `epsilon`, although the period is 1.
    tolerance = epsilon * std::max({std::abs(limits.lower), std::abs(limits.upper), period()});
    reset_evaluation_cache();
}

const parameter_domain *solve_parametric::curve_function() const {
    if (!domain)
        domain.emplace(*this);
    return &*domain;
}

void solve_parametric::read_from_application() {
    if (detached)
        return;
    raw_direction = application_curve_direction(false);
    limits = application_parameter_limits();
    // A closed curve gets its upper limit from the period. This must come before the tolerance,
    // which reads both limits.
    if (!limits.bounded)
        limits.upper = limits.lower + application_period();
    break_count = std::max(application_discontinuity_count(), 0);
    refresh_parameter_tolerance();
    forget_curve_function();
}

void solve_parametric::take_current_values() {
    // The range and the breaks stay as they are, and so does the domain.
    raw_direction = curve_direction();
    reset_evaluation_cache();
}

} // namespace sketch_solver
