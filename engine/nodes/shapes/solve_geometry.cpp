/*
 * Answers geometric queries for any kind of shape in two layers. The application_ functions ask
 * the application through callbacks and map the answer through the current transform; the virtual
 * queries call them only where the kind fits. Derived classes replace the virtual queries with
 * stored values, and general functions such as position, tangent_at and frame_record build on
 * those queries, so they work for both. Sizes are changed through the radius offsets of the
 * transform, not through raw values.
 */
#include "engine/nodes/shapes/solve_geometry.h"

#include "engine/base/angles.h"
#include "engine/base/callback_dispatch.h"
#include "engine/base/resolution_context.h"
#include "engine/curves/curve_handle.h"
#include "engine/curves/curve_point.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace sketch_solver {

namespace {

/// No transform can turn a vector of no length, so it is as little use as one that is not finite.
vector2 direction_of(vector2 given) {
    constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();
    // unit_vector would turn (0, 0) into a valid-looking direction. NaN instead makes the
    // finiteness test in is_within reject the shape.
    return given == vector2{} ? vector2{not_a_number, not_a_number} : unit_vector(given);
}

// Wraps the callbacks that write their vector through the first argument, so that the answer can
// be used inside an expression.
template <class Callback>
vector2 ask_vector(const Callback &callback, void *application_geometry) {
    vector2 answer;
    callback(&answer, application_geometry);
    return answer;
}

// Point and two derivatives of centre + cos * major axis + sin * minor axis. The second derivative
// is simply the way back to the centre. A radius below epsilon, negative ones included, gives a
// zero axis, so the ellipse collapses to a segment or a point. With heading (1, 0), radii 4 and 2
// and a quarter turn, the point is centre + (0, 2), the first derivative (-4, 0) and the second
// (0, -2).
curve_values ellipse_values(vector2 centre, vector2 heading, double major_radius, double minor_radius,
                            double angle) {
    const vector2 major_axis = major_radius < epsilon ? vector2{} : major_radius * heading;
    const vector2 minor_axis = minor_radius < epsilon ? vector2{} : -minor_radius * heading.perpendicular();
    const double sine = std::sin(angle);
    const double cosine = std::cos(angle);
    const vector2 from_centre = cosine * major_axis + sine * minor_axis;
    return {centre + from_centre, cosine * minor_axis - sine * major_axis, -from_centre};
}

} // namespace

// The application pointer is only kept, not owned: the destructor does not free it.
solve_geometry::solve_geometry(void *application, geometry_type_code shape_kind, bool is_own)
    : kind(shape_kind), application_geometry(application), detached(is_own) {}

solve_geometry::solve_geometry(geometry_type_code shape_kind) : solve_geometry(nullptr, shape_kind, true) {}

// The serial number is not copied, so the copy has 0 until a node owns it. For an offset curve the
// transforms come from the curve at its bottom, since that is where the motion is kept.
solve_geometry::solve_geometry(const solve_geometry &other)
    : kind(other.kind), application_geometry(other.application_geometry), detached(other.detached),
      starts_fresh(other.starts_fresh), transforms(other.underlying_geometry().transforms) {}

solve_geometry::~solve_geometry() = default;

// Unlike the copy constructor this works on a shape already in use: its serial number stays, while
// the motions recorded for its former transforms are dropped.
void solve_geometry::assign_from(const solve_geometry &other) {
    kind = other.kind;
    application_geometry = other.application_geometry;
    detached = other.detached;
    starts_fresh = other.starts_fresh;
    transforms = other.underlying_geometry().transforms;
    free_saved_transforms();
}

// The comparisons are written so that NaN fails them. Radii are tested by size, because a circle's
// radius may be negative. Kinds without a direction answer (0, 0), which is finite and passes.
bool solve_geometry::is_within(double limit) const {
    const auto fits = [limit](vector2 numbers) {
        return std::abs(numbers.x) <= limit && std::abs(numbers.y) <= limit;
    };
    switch (kind) {
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return fits(circle_centre()) && std::abs(circle_radius()) <= limit;
    case GRX_ELLIPSE:
        return fits(ellipse_centre()) && ellipse_direction().is_finite() &&
               fits({ellipse_major_radius(), ellipse_minor_radius()});
    default:
        return fits(position()) && direction().is_finite();
    }
}

// An infinity exceeds the largest double and NaN fails the comparison, so the range test also
// serves as a test for finite numbers.
bool solve_geometry::is_finite() const { return is_within(std::numeric_limits<double>::max()); }

bool solve_geometry::is_in_range() const { return is_within(current_context().largest_length); }

// ---- What the application answers ----

vector2 solve_geometry::application_point(bool current) const {
    // A shape made from values has a null handle, so each application_ query tests `detached`
    // before it calls back.
    if (detached)
        return {};
    return mapped_point(ask_vector(frustum::point_point, application_geometry), current);
}

vector2 solve_geometry::application_line_point(bool current) const {
    if (detached)
        return {};
    return mapped_point(ask_vector(frustum::line_point, application_geometry), current);
}

vector2 solve_geometry::application_line_direction(bool current) const {
    if (detached)
        return {};
    // The answer is normalized first, because mapped_direction takes a unit vector and returns it
    // untouched when `current` is false.
    return mapped_direction(direction_of(ask_vector(frustum::line_direction, application_geometry)), current);
}

vector2 solve_geometry::application_circle_centre(bool current) const {
    if (detached)
        return {};
    return mapped_point(ask_vector(frustum::circle_center, application_geometry), current);
}

double solve_geometry::application_circle_radius(bool current) const {
    return detached ? 0.0 : mapped_radius_1(frustum::circle_radius(application_geometry), current);
}

vector2 solve_geometry::application_ellipse_centre(bool current) const {
    if (detached)
        return {};
    return mapped_point(ask_vector(frustum::ellipse_center, application_geometry), current);
}

vector2 solve_geometry::application_ellipse_direction(bool current) const {
    if (detached)
        return {};
    return mapped_direction(direction_of(ask_vector(frustum::ellipse_direction, application_geometry)),
                            current);
}

double solve_geometry::application_ellipse_major_radius(bool current) const {
    return detached ? 0.0 : mapped_radius_1(frustum::ellipse_major_radius(application_geometry), current);
}

// The minor radius has an offset of its own; circles and major radii share the first one.
double solve_geometry::application_ellipse_minor_radius(bool current) const {
    return detached ? 0.0 : mapped_radius_2(frustum::ellipse_minor_radius(application_geometry), current);
}

// An ellipse has no evaluator callback here: its values are computed from its centre, direction
// and radii. For other kinds than ellipses and bound parametric curves the values stay at zero.
curve_values solve_geometry::application_evaluate(double parameter, bool current) const {
    curve_values values;
    if (kind == GRX_ELLIPSE)
        values = ellipse_values(application_ellipse_centre(current), application_ellipse_direction(current),
                                application_ellipse_major_radius(current),
                                application_ellipse_minor_radius(current), parameter);
    else if (kind == GRX_PARAMETRIC && !detached)
        frustum::parametric_evaluator(&values.point, &values.first, &values.second, application_geometry,
                                      parameter);
    return values;
}

vector2 solve_geometry::application_curve_direction(bool current) const {
    if (detached)
        return {};
    // Uses unit_vector and not direction_of, so a zero answer does not become NaN and does not
    // make is_within reject the curve.
    return mapped_direction(unit_vector(ask_vector(frustum::parametric_direction, application_geometry)),
                            current);
}

// An ellipse runs from 0 to a full turn but stays unbounded, because its parameter wraps round.
// The callback takes the upper end before the lower one, and a result other than 0 means bounded.
parameter_range solve_geometry::application_parameter_limits() const {
    parameter_range range;
    if (kind == GRX_ELLIPSE)
        range.upper = full_turn;
    else if (kind == GRX_PARAMETRIC && !detached)
        range.bounded = frustum::parametric_limits(&range.upper, &range.lower, application_geometry) != 0;
    return range;
}

double solve_geometry::application_period() const {
    if (kind == GRX_ELLIPSE)
        return full_turn;
    const double answer =
        kind == GRX_PARAMETRIC && !detached ? frustum::parametric_period(application_geometry) : 0.0;
    // Zero, negative, tiny and NaN answers all become 1.0, so a caller never gets a period of
    // zero.
    return answer >= epsilon ? answer : 1.0;
}

int solve_geometry::application_discontinuity_count() const {
    return kind == GRX_PARAMETRIC && !detached ? frustum::parametric_n_discons(application_geometry) : 0;
}

curve_discontinuity solve_geometry::application_discontinuity_data(int index, discontinuity_side side) const {
    curve_discontinuity found;
    if (kind == GRX_PARAMETRIC && !detached)
        frustum::parametric_discon_data(&found.parameter, &found.values.point, &found.values.first,
                                        &found.values.second, application_geometry, index, side);
    return found;
}

// ---- A shape without values of its own asks the application, but only what fits its kind ----

vector2 solve_geometry::point(bool current) const {
    return kind == GRX_POINT ? application_point(current) : vector2{};
}

vector2 solve_geometry::line_point(bool current) const {
    return kind == GRX_LINE ? application_line_point(current) : vector2{};
}

vector2 solve_geometry::line_direction(bool current) const {
    return kind == GRX_LINE ? application_line_direction(current) : vector2{};
}

vector2 solve_geometry::circle_centre(bool current) const {
    return kind == GRX_CIRCLE || kind == GRX_CIRCLE_IN_SET ? application_circle_centre(current) : vector2{};
}

double solve_geometry::circle_radius(bool current) const {
    return kind == GRX_CIRCLE || kind == GRX_CIRCLE_IN_SET ? application_circle_radius(current) : 0.0;
}

vector2 solve_geometry::ellipse_centre(bool current) const {
    return kind == GRX_ELLIPSE ? application_ellipse_centre(current) : vector2{};
}

vector2 solve_geometry::ellipse_direction(bool current) const {
    return kind == GRX_ELLIPSE ? application_ellipse_direction(current) : vector2{};
}

double solve_geometry::ellipse_major_radius(bool current) const {
    return kind == GRX_ELLIPSE ? application_ellipse_major_radius(current) : 0.0;
}

double solve_geometry::ellipse_minor_radius(bool current) const {
    return kind == GRX_ELLIPSE ? application_ellipse_minor_radius(current) : 0.0;
}

// An ellipse is evaluated from the virtual queries, so a class that keeps raw values gets its own
// values here without overriding this. application_evaluate would ask the application instead.
curve_values solve_geometry::evaluate(double parameter, bool current) const {
    if (kind != GRX_ELLIPSE)
        return application_evaluate(parameter, current);
    return ellipse_values(ellipse_centre(current), ellipse_direction(current), ellipse_major_radius(current),
                          ellipse_minor_radius(current), parameter);
}

vector2 solve_geometry::curve_direction(bool current) const {
    return kind == GRX_PARAMETRIC ? application_curve_direction(current) : vector2{};
}

parameter_range solve_geometry::parameter_limits() const { return application_parameter_limits(); }

// Asks the application and not the virtual parameter_limits, so a class with limits of its own has
// to override both.
bool solve_geometry::is_bounded() const { return application_parameter_limits().bounded; }

// Works on raw values, so motions do not change the answer. The range must reach beyond -1 and 1,
// which also ensures that the apex at 0 lies inside it.
bool solve_geometry::runs_on() const {
    const parameter_range range = parameter_limits();
    if (!range.bounded || range.lower >= -1.0 || range.upper <= 1.0)
        return false;
    // Other curves may have such a range as well, but their ends are nearer, or they do not get ever faster.
    const double beyond_drawings = 0.01 * model_size();
    const vector2 apex = evaluate(0.0, false).point;
    const auto way_to = [&](double parameter) { return (evaluate(parameter, false).point - apex).length(); };
    // Doubling the parameter doubles the distance on a straight run but nearly quadruples it on a
    // parabola; the factor 2.5 lies between. For points (t * t, 2t) and end 10 the distance is
    // about 102, against 2.5 * 26.9, or about 67, so the end counts as far if it also lies beyond
    // the drawings.
    const auto is_far = [&](double end) {
        return way_to(end) > std::max(beyond_drawings, 2.5 * way_to(0.5 * end));
    };
    return is_far(range.lower) && is_far(range.upper);
}

parameter_range solve_geometry::seen_range() const {
    return runs_on() ? parameter_range{-1.0, 1.0, true} : parameter_limits();
}

double solve_geometry::period() const { return application_period(); }

int solve_geometry::discontinuity_count() const { return application_discontinuity_count(); }

curve_discontinuity solve_geometry::discontinuity_data(int index, discontinuity_side side, bool) const {
    return application_discontinuity_data(index, side);
}

// Equal parameters need no evaluation. The distance test catches the seam of a closed curve, where
// 0 and a full turn are the same place, and also places where a curve crosses itself.
bool solve_geometry::same_point_at(double first_parameter, double second_parameter) const {
    return is_ellipse_like() &&
           (std::abs(first_parameter - second_parameter) < epsilon ||
            (evaluate(first_parameter).point - evaluate(second_parameter).point).length() <
                linear_resolution());
}

double solve_geometry::parameter_tolerance() const { return epsilon; }

// Derivatives are turned and scaled but not shifted. They are not normalized, since their length
// is part of the value: under scale 2 a first derivative of length 1 gets length 2.
curve_values solve_geometry::mapped_values(const curve_values &raw, bool current) const {
    if (!maps(current))
        return raw;
    const transform motion = current_transform();
    return {motion.apply_to_point(raw.point), motion.scale * motion.rotate_direction(raw.first),
            motion.scale * motion.rotate_direction(raw.second)};
}

// ---- Sizes ----

void solve_geometry::set_circle_radius(double value, bool record) {
    // Only the difference goes into the offset: to get from a current radius of 5 to 7, 2 is added
    // and the raw radius stays.
    offset_current_1(value - circle_radius(), record);
}

void solve_geometry::set_ellipse_major_radius(double value, bool record) {
    const double present = ellipse_major_radius();
    // The comparisons also turn away NaN. The minor radius has the same guard but changes the
    // second offset.
    if (value > 0.0 && present > 0.0)
        offset_current_1(value - present, record);
}

void solve_geometry::set_ellipse_minor_radius(double value, bool record) {
    const double present = ellipse_minor_radius();
    if (value > 0.0 && present > 0.0)
        offset_current_2(value - present, record);
}

bool solve_geometry::radii_unchanged() const {
    const transform &first = transforms[RESULT_MOTION];
    const transform &third = transforms[TRIAL_MOTION];
    // Result and trial share one raw radius, so comparing their offsets is enough. Kinds not
    // listed below count as changed.
    const bool same_first_radius = std::abs(first.offset_1 - third.offset_1) < linear_resolution();
    switch (kind) {
    case GRX_POINT:
    case GRX_LINE:
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SET:
    case GRX_CIRCLE_IN_SET:
        return true;
    case GRX_CIRCLE:
        return same_first_radius;
    case GRX_ELLIPSE:
        return same_first_radius && std::abs(first.offset_2 - third.offset_2) < linear_resolution();
    default:
        return false;
    }
}

// ---- Queries for any kind ----

vector2 solve_geometry::position(bool current) const {
    switch (kind) {
    case GRX_POINT:
        return point(current);
    case GRX_LINE:
        return line_point(current);
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return circle_centre(current);
    case GRX_ELLIPSE:
        return ellipse_centre(current);
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_OFFSET_OF_CURVE:
        // For a curve that runs on this is the point at parameter -1, near the apex. Its distant
        // end could push the shape over the limit in is_within.
        return evaluate(seen_range().lower, current).point;
    case GRX_CIRCULAR_PATTERN:
        return pattern_centre(current);
    case GRX_OFFSET_OF_ELLIPSE:
        // An offset has no centre of its own and uses that of the ellipse underneath.
        return underlying_geometry().ellipse_centre(current);
    default:
        return {};
    }
}

vector2 solve_geometry::direction(bool current) const {
    switch (kind) {
    case GRX_LINE:
        return line_direction(current);
    case GRX_ELLIPSE:
        return ellipse_direction(current);
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        return curve_direction(current);
    case GRX_LINEAR_PATTERN:
        return pattern_step_direction(current);
    default:
        return {};
    }
}

vector2 solve_geometry::tangent_at(const curve_handle &handle) const {
    if (kind == GRX_LINE)
        return line_direction();
    // A circle uses the place of the handle and not its parameter: with centre (0, 0) and a handle
    // at (1, 0) the tangent is (0, -1).
    if (kind == GRX_CIRCLE || kind == GRX_CIRCLE_IN_SET)
        return unit_vector(handle.point() - circle_centre()).perpendicular();
    if (is_ellipse_like())
        return curve_point(*this, handle.parameter()).unit_tangent();
    return {};
}

// Reads raw values and applies the transform of `slot` itself, because ordinary queries would use
// whichever transform the mode selects. In a product the right-hand factor acts first, so the way
// back comes before the motion.
rigid_frame solve_geometry::frame_record(transform_slot slot) const {
    // In a repeated solve both count from the drawing, to which the way back leads.
    const transform motion =
        counts_from_start(current_evaluation_mode()) ? transforms[slot] * way_back() : transforms[slot];
    const vector2 heading = motion.rotate_direction(direction(false));
    switch (kind) {
    case GRX_POINT:
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return {motion.apply_to_point(raw_position()), {}, FRAME_POINT};
    case GRX_LINE:
        return {motion.apply_to_point(raw_position()), heading, FRAME_LINE};
    case GRX_ELLIPSE: {
        // The direction of a round ellipse means nothing.
        const double excess =
            (ellipse_major_radius(false) + motion.offset_1) - (ellipse_minor_radius(false) + motion.offset_2);
        // Raw radii 5 and 3 with a first offset of -2 leave an excess of 0, so only the centre is
        // compared as a point; without the offset the excess is 2 and the heading counts too.
        return {motion.apply_to_point(raw_position()), heading,
                std::abs(excess) < linear_resolution() ? FRAME_POINT : FRAME_POINT_AND_DIRECTION};
    }
    case GRX_PARAMETRIC:
    case GRX_SPLINE: {
        // A spline also moves through its control points, which only its own evaluation knows.
        const evaluation_mode_scope scope(slot == TRIAL_MOTION ? MODE_TRIAL : MODE_RESULT);
        // position() is evaluated in the mode that matches the slot. The frame is built before the
        // scope ends and the former mode returns.
        return {position(), heading, FRAME_POINT_AND_DIRECTION};
    }
    // Other kinds get an all-zero frame, which no motion changes.
    default:
        return {};
    }
}

} // namespace sketch_solver
