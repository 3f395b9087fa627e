/*
 * Evaluates a curve displaced sideways by a signed distance, positive to the right of the rising
 * parameter, and exchanges that distance with the application. Offsets may be stacked: a shape
 * sums the raw gaps down to the base curve and evaluates from that base directly, not through its
 * parents. The application, however, deals in the gap to the immediate parent, so a solved change
 * is reported as this shape's change less the parent's. read_from_application fills the gap and
 * side on which the evaluation and the reports rest.
 */
#include "engine/curves/offset_shape.h"

#include "engine/base/callback_dispatch.h"
#include "engine/base/resolution_context.h"
#include "engine/curves/curve_frame.h"

#include <cmath>

namespace sketch_solver {
namespace {

// Gives the point and the first two derivatives of the offset; the second needs the base curve's
// third derivative, because the normal depends on the first.
curve_values displaced(const curve_point &at, vector2 third, double distance) {
    // Where the curve lingers, as at a tripled control point, an offset has no place.
    if (!at.has_tangent())
        return {at.point + distance * at.unit_tangent().perpendicular(), at.first, at.second};
    const curve_frame frame(at);
    // It does not turn, or comes to rest, where nothing can be told from the third derivative.
    if (frame.tangent_rate == vector2{})
        return {frame.offset_point(distance), at.first, at.second};
    const double acceleration = dot(frame.tangent, at.second);
    const double its_rate = dot(frame.tangent_rate, at.second) + dot(frame.tangent, third);
    // The second derivative of the unit tangent, from differentiating first = speed * tangent
    // twice and solving for it. A circle of radius 2 run counter-clockwise by its angle, at
    // distance 1, ends with a second derivative of length 2 + 1 = 3, as a circle of radius 3 has.
    const vector2 tangent_bend =
        (third - its_rate * frame.tangent - 2.0 * acceleration * frame.tangent_rate) / frame.speed;
    return {frame.offset_point(distance), frame.offset_rate(distance),
            at.second + distance * tangent_bend.perpendicular()};
}

double with_sign_of(offset_side side, double distance) {
    // A distance of 3 on the left or inside becomes -3.
    return side == GRX_OFFSET_LEFT || side == GRX_OFFSET_INSIDE ? -distance : distance;
}

} // namespace

curve_values offset_point_and_derivatives(const solve_geometry &base, double t, double distance,
                                          bool current) {
    return displaced({base, t, current}, third_derivative(base, t, current), distance);
}

offset_shape::offset_shape(void *application, const solve_geometry &parent_shape)
    : solve_geometry(application,
                     parent_shape.underlying_geometry().kind == GRX_ELLIPSE ? GRX_OFFSET_OF_ELLIPSE
                                                                            : GRX_OFFSET_OF_CURVE,
                     false),
      parent(parent_shape), base(parent_shape.underlying_geometry()) {}

const offset_shape *offset_shape::parent_offset() const {
    // The cast is unchecked: it relies on a parent that differs from its underlying geometry being
    // an offset itself.
    return &parent == &base ? nullptr : static_cast<const offset_shape *>(&parent);
}

bool offset_shape::is_within(double limit) const {
    // An ellipse that is flat, or inside out, has no outside.
    const bool has_sides =
        base.kind != GRX_ELLIPSE || std::min(base.ellipse_major_radius(), base.ellipse_minor_radius()) > 0.0;
    return has_sides && std::abs(offset_distance()) <= limit && base.is_within(limit);
}

bool offset_shape::radii_unchanged() const {
    // offset_1 holds the change of the whole distance from the base, so this covers the parents'
    // share too.
    const double change = transforms[RESULT_MOTION].offset_1 - transforms[TRIAL_MOTION].offset_1;
    return base.radii_unchanged() && std::abs(change) < linear_resolution();
}

curve_values offset_shape::evaluate(double parameter, bool current) const {
    return offset_point_and_derivatives(base, parameter, offset_distance(current), current);
}

curve_discontinuity offset_shape::discontinuity_data(int index, discontinuity_side from, bool current) const {
    const auto [t, values] = base.discontinuity_data(index, from, current);
    // For the lower side the third derivative is taken two tolerances before the break, so that it
    // belongs to the same stretch as the values. The parameter returned is still t.
    const double inside = from == GRX_DS_LOWER ? t - 2.0 * parameter_tolerance() : t;
    return {t, displaced({t, values}, third_derivative(base, inside, current), offset_distance(current))};
}

double offset_shape::offset_distance(bool current) const {
    double raw = 0.0;
    // A gap of 2 on a parent with a gap of 3 gives 5 from the base; this shape's own motion is
    // then applied once to the sum.
    for (const offset_shape *step = this; step; step = step->parent_offset())
        raw += step->raw_gap;
    return mapped_radius_1(raw, current);
}

vector2 offset_shape::offset_vector(double parameter, bool current) const {
    return offset_distance(current) * curve_point(base, parameter, current).unit_tangent().perpendicular();
}

// ---- Exchange with the application ----

double offset_shape::application_distance_from_parent() const {
    const offset_side answer = frustum::offset_orientation(application_geometry, parent.application_geometry);
    return with_sign_of(answer, frustum::offset_distance(application_geometry, parent.application_geometry));
}

void offset_shape::read_from_application() {
    side = frustum::offset_orientation(application_geometry, parent.application_geometry);
    // The side is kept next to the signed gap because a gap near zero cannot tell it, and
    // report_offset needs it again.
    raw_gap = with_sign_of(side, frustum::offset_distance(application_geometry, parent.application_geometry));
}

double offset_shape::parent_change() const {
    return parent_offset() ? parent.current_transform().offset_1 : 0.0;
}

/// Without the sums over the chain, whose rounding would change a distance that has stayed.
double offset_shape::distance_from_parent() const {
    // The two changes are subtracted before the gap is added: when both are 1 the bracket is
    // exactly 0 and raw_gap comes back bit for bit, which the comparison in report_offset relies
    // on.
    return maps(true) ? raw_gap + (current_transform().offset_1 - parent_change()) : raw_gap;
}

int offset_shape::changes_to_report(bool base_moved) const {
    const bool parent_changed = base_moved || std::abs(parent_change()) >= epsilon;
    // If parent and offset both moved out by 1, the parent is flagged as changed and the distance
    // is not.
    const bool distance_changed = std::abs(current_transform().offset_1 - parent_change()) >= epsilon;
    return (parent_changed ? OFFSET_PARENT_CHANGED : 0) | (distance_changed ? OFFSET_CHANGED_DISTANCE : 0);
}

void offset_shape::offset_change(bool parent_moved) const {
    if (const int changes = changes_to_report(parent_moved))
        report_offset(distance_from_parent(), changes);
}

void offset_shape::report_offset(double gap, int changes) const {
    const bool is_left = gap < -linear_resolution();
    // Gaps within the resolution of zero count as right or outside, so a change of side needs a
    // clear crossing: from 2 to -1 sets the flag and reports the distance 1 on the left or inside.
    if (is_left != (raw_gap < -linear_resolution()))
        changes |= OFFSET_CHANGED_SIDE;
    offset_side solved = kind == GRX_OFFSET_OF_ELLIPSE ? (is_left ? GRX_OFFSET_INSIDE : GRX_OFFSET_OUTSIDE)
                                                       : (is_left ? GRX_OFFSET_LEFT : GRX_OFFSET_RIGHT);
    // Below the resolution that would turn a distance round which has not changed.
    if (gap == raw_gap)
        solved = side;
    frustum::update_offset_data(application_geometry, parent.application_geometry, solved, std::abs(gap),
                                changes);
}

} // namespace sketch_solver
