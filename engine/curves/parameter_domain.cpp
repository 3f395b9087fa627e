/*
 * Cuts a curve's parameter range into smooth segments and finds the segment for a parameter. The
 * constructor lays down the bounds in rising order, then moves the seam of a closed curve, and
 * empties the list if two bounds come too close. A search calls `locate` first, which also
 * normalizes its parameter, and then walks on with `next_segment` and `previous_segment`, which
 * rely on a bound's index being its place in the list.
 */
#include "engine/curves/parameter_domain.h"

#include "engine/base/angles.h"

#include <algorithm>
#include <cassert>

namespace sketch_solver {

parameter_domain::parameter_domain(const solve_geometry &curve) : tolerance_(curve.parameter_tolerance()) {
    const parameter_range range = curve.parameter_limits();
    const bound_kind outer = range.bounded ? bound_kind::curve_limit : bound_kind::seam;
    // The lower end takes index 0, so that break number 1 of the curve gets index 1;
    // `point_record` uses that index to ask the curve for the break.
    add(outer, range.lower);
    add_breaks(curve);
    add(outer, range.upper);
    if (!range.bounded)
        place_seam(range.upper - range.lower);
    if (!rises_strictly())
        bounds_.clear();
}

void parameter_domain::add_breaks(const solve_geometry &curve) {
    for (int index = 1, count = curve.discontinuity_count(); index <= count; ++index) {
        add(bound_kind::smooth_break, curve.discontinuity_data(index, GRX_DS_LOWER, false).parameter);
        // The bound must already be marked as a break here, or `point_record` would evaluate the
        // curve plainly and both sides would look alike.
        if (curve_ref(bounds_.back(), curve).is_sharp())
            bounds_.back().kind = bound_kind::corner_break;
    }
}

/// Keeps the seam clear of the breaks, of which one often lies at the curve's own start.
void parameter_domain::place_seam(double period) {
    parameter_bound &lower = bounds_.front();
    parameter_bound &upper = bounds_.back();
    // The seam goes half-way between the first break and the last one a period earlier. With
    // period 10 and breaks at 0 and 6 the domain becomes -2 to 8, and the reaches are -4 and 10.
    if (segment_count() > 1) {
        const double first_break = bounds_[1].value;
        const double last_break = bounds_[bounds_.size() - 2].value;
        lower.value = 0.5 * (first_break + last_break - period);
        upper.value = lower.value + period;
    }
    lower.reach = bounds_[bounds_.size() - 2].value - period;
    upper.reach = bounds_[1].value + period;
}

bool parameter_domain::rises_strictly() const {
    const auto too_near = [this](const parameter_bound &below, const parameter_bound &above) {
        // Written as a negation so that a NaN bound also counts as too near and invalidates the
        // domain.
        return !(above.value - below.value > tolerance_);
    };
    return std::adjacent_find(bounds_.begin(), bounds_.end(), too_near) == bounds_.end();
}

// The order is not checked here: `lower` must not exceed `upper`, since `locate` passes both to
// `std::clamp`.
parameter_domain parameter_domain::value_interval_domain(double lower, double upper) {
    parameter_domain domain;
    domain.add(bound_kind::plain_limit, lower);
    domain.add(bound_kind::plain_limit, upper);
    return domain;
}

const parameter_domain &parameter_domain::angle_domain() {
    static const parameter_domain angles = [] {
        constexpr double farthest = 5.0 * full_turn;
        parameter_domain domain;
        domain.add(bound_kind::free_angle, -farthest);
        domain.add(bound_kind::free_angle, farthest);
        return domain;
    }();
    return angles;
}

parameter_range parameter_domain::bounds() const {
    assert(is_valid());
    return {bounds_.front().value, bounds_.back().value, bounds_.front().kind != bound_kind::seam};
}

std::optional<parameter_segment> parameter_domain::locate(double &t) const {
    if (!is_valid() || !std::isfinite(t))
        return std::nullopt;
    const parameter_range range = bounds();
    // An angle is brought back to a single turn although the bounds lie five turns out, which
    // leaves a search at least four turns of room either way.
    if (bounds_.front().kind == bound_kind::free_angle)
        t = t > full_turn || t < 0.0 ? wrap_periodic(t, full_turn, 0.0) : t;
    else if (!range.bounded && (t > range.upper || t < range.lower))
        t = wrap_periodic(t, range.upper, range.lower);
    t = std::clamp(t, range.lower, range.upper);

    // Just the inner bounds are searched, so the result has a segment below it even at the outer
    // ends. With bounds 0, 2 and 5, `t` = 2 passes the bound at 2, stops at 5 with index 2, and
    // yields segment 1.
    const parameter_bound *above =
        std::partition_point(bounds_.begin() + 1, bounds_.end() - 1,
                             [&](const parameter_bound &bound) { return bound.value - tolerance_ < t; });
    return segment(above->index - 1);
}

small_array<parameter_bound, 2> parameter_domain::corners_beside(double &t) const {
    small_array<parameter_bound, 2> corners;
    if (const std::optional<parameter_segment> around = locate(t))
        for (const parameter_bound &end : {around->lower, around->upper})
            if (end.is_corner())
                corners.push_back(end);
    return corners;
}

std::optional<parameter_bound> parameter_domain::corner_at(double t) const {
    // `corners_beside` has normalized `t` by the time the loop body runs, so it is comparable with
    // the corner's value.
    for (const parameter_bound &corner : corners_beside(t))
        if (std::abs(corner.value - t) < tolerance_)
            return corner;
    return std::nullopt;
}

std::optional<parameter_bound> whole_corner_at(const solve_geometry &curve, double t) {
    const std::optional<parameter_bound> corner = domain_of(curve).corner_at(t);
    return corner && !curve_ref(*corner, curve).is_torn() ? corner : std::nullopt;
}

bool parameter_domain::has_corners() const {
    for (int index = 1; index < segment_count(); ++index)
        if (segment(index).lower.is_corner())
            return true;
    return false;
}

std::optional<parameter_segment> parameter_domain::next_segment(const parameter_bound &end) const {
    // A bound's index is also that of the segment above it; the last bound has none there, and a
    // closed curve goes on with segment 0.
    if (end.index < segment_count())
        return segment(end.index);
    return is_valid() && !bounds().bounded ? std::optional(segment(0)) : std::nullopt;
}

std::optional<parameter_segment> parameter_domain::previous_segment(const parameter_bound &end) const {
    if (end.index > 0 && end.index <= segment_count())
        return segment(end.index - 1);
    return is_valid() && !bounds().bounded ? std::optional(segment(segment_count() - 1)) : std::nullopt;
}

} // namespace sketch_solver
