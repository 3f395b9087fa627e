/*
 * Evaluates a curve at a bound of its domain and answers tangent and foot questions at a corner.
 * The `curve_ref` constructor reads the curve from below and from above, and the tests after it
 * use just the two points and two unit tangents kept then. Where a corner fails a test, the side
 * functions tell on which piece to look instead.
 */
#include "engine/curves/parameter_bound.h"

namespace sketch_solver {

bool parameter_bound::matches(const solve_geometry &curve, double t) const {
    // On a closed curve the difference is folded to the nearest whole period: with period 10,
    // value 0 and `t` 9.99 it is -0.01.
    const double gap = curve.is_bounded() ? t - value : std::remainder(t - value, curve.period());
    return std::abs(gap) < angular_resolution();
}

curve_point parameter_bound::point_record(const solve_geometry &curve, discontinuity_side side) const {
    // A curve that was regenerated since may have lost the break.
    if (is_break() && index <= curve.discontinuity_count())
        return {value, curve.discontinuity_data(index, side).values};
    return {curve, value};
}

namespace {

/// The unit tangent on one side of a corner. A piece that lingers there still has a direction. One that has
/// shrunk to a point has none, and nothing touches it.
vector2 tangent_at_corner(const curve_point &at, const solve_geometry &curve, discontinuity_side side) {
    constexpr double nearby_share = 0.01;
    const double sense = side == GRX_DS_UPPER ? 1.0 : -1.0;
    if (at.has_tangent())
        return unit_vector(at.first);
    const parameter_range range = curve.parameter_limits();
    const double nearby = at.parameter + sense * nearby_share * (range.upper - range.lower);
    // The factor `sense` makes the chord point along the rising parameter on both sides, as the
    // derivative does.
    const vector2 chord = sense * (curve.evaluate(nearby).point - at.point);
    return unit_vector(chord.length() < zero_tolerance() ? vector2{NAN, NAN} : chord);
}

} // namespace

curve_ref::curve_ref(const parameter_bound &corner, const solve_geometry &curve) {
    const curve_point from_below = corner.point_record(curve, GRX_DS_LOWER);
    const curve_point from_above = corner.point_record(curve, GRX_DS_UPPER);
    point_ = from_below.point;
    point_above_ = from_above.point;
    before_ = tangent_at_corner(from_below, curve, GRX_DS_LOWER);
    after_ = tangent_at_corner(from_above, curve, GRX_DS_UPPER);
}

bool curve_ref::is_torn() const { return (point_above_ - point_).length() >= linear_resolution(); }

bool curve_ref::is_sharp() const {
    // The cross product is the sine of the angle between the tangents, which vanishes for a full
    // reversal too; the negative dot product catches that.
    return std::abs(cross(before_, after_)) > angular_resolution() || dot(before_, after_) < 0.0;
}

bool curve_ref::direction_inside(vector2 heading) const {
    const double tolerance = zero_tolerance();
    // A heading in the wedge gives cross products of opposite sign, and reversing it flips both,
    // hence the two cases. With tangents (1,0) and (0,1), heading (1,1) gives 1 and -1 and passes;
    // (1,-1) gives -1 twice and fails.
    const double before = cross(before_, heading);
    const double after = cross(after_, heading);
    return (before > -tolerance && after < tolerance) || (before < tolerance && after > -tolerance);
}

bool curve_ref::point_at_corner(vector2 place) const {
    const double tolerance = zero_tolerance();
    // At a foot the distance to `place` falls up to the corner and rises after it. Each tangent is
    // tested from the end of its own piece.
    const vector2 away = place - point_;
    return away.length() < tolerance ||
           (dot(away, before_) > -tolerance && dot(place - point_above_, after_) < tolerance);
}

discontinuity_side curve_ref::side_of_direction(vector2 heading) const {
    return std::abs(cross(heading, after_)) <= std::abs(cross(heading, before_)) ? GRX_DS_UPPER
                                                                                 : GRX_DS_LOWER;
}

discontinuity_side curve_ref::side_of_point(vector2 place) const {
    return dot(place - point_, direction()) >= zero_tolerance() ? GRX_DS_UPPER : GRX_DS_LOWER;
}

} // namespace sketch_solver
