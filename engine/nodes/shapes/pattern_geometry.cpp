/*
 * Turns the step of a pattern, a length along a line or an angle about a centre, into motions, and
 * tests whether one geometry is an instance of another. The step is read through `pattern_value`,
 * which passes on to a reference pattern where there is one and settles the sign. For geometries
 * other than lines the two tests complete each other: `pattern_lies_on_path` leaves the distance
 * along the path or from the centre open, and `pattern_is_image` checks just that.
 */
#include "engine/nodes/shapes/pattern_geometry.h"

#include "engine/base/angles.h"
#include "engine/placement/geometry/closest_points.h"

#include <cmath>

namespace sketch_solver {

namespace {

bool has_direction(const solve_geometry &shape) { return !shape.is_point_or_circle(); }

/// Where a geometry is nearest to `place`; of anything but a line its position.
vector2 place_facing(const solve_geometry &shape, vector2 place) {
    return shape.kind == GRX_LINE ? project_point_on_line(place, shape) : shape.position();
}

bool line_passes_through(const solve_geometry &line, vector2 place, double tolerance) {
    return std::abs(offset_from_line(place, line)) < tolerance;
}

} // namespace

double turn_of_steps(const solve_geometry &pattern, int steps) {
    if (pattern.kind != GRX_CIRCULAR_PATTERN)
        return 0.0;
    // Whole turns are taken off exactly, however many there are.
    if (const int count = pattern.pattern_count(); count > 0)
        return pattern.pattern_orientation() * (steps % count) * (full_turn / count);
    return pattern.pattern_orientation() * pattern.pattern_value() * steps;
}

transform motion_of_steps(const solve_geometry &pattern, int steps) {
    if (pattern.kind == GRX_LINEAR_PATTERN)
        return transform().set_translation(steps * pattern.pattern_value() *
                                           pattern.pattern_step_direction());
    const double angle = turn_of_steps(pattern, steps);
    return transform().set_rotation_about(pattern.pattern_centre(), -std::sin(angle), std::cos(angle));
}

double pattern_geometry::pattern_value(bool current) const {
    if (!reference_)
        return mapped_radius_1(value, current);
    // With a reference the pattern's own raw step plays no part: a reference step of 5 reads as -5
    // once reversed.
    return (runs_backwards_ ? -1.0 : 1.0) * reference_->pattern_value(current);
}

void pattern_geometry::set_pattern_value(double step, bool record) {
    // Only the difference is added to the offset. If the step now stands at 5 and 7 is wanted, the
    // offset grows by 2.
    offset_current_1(step - mapped_radius_1(value, true), record);
}

// ---- Along a line ----

double linear_pattern_geometry::pattern_value(bool current) const {
    // The sign depends on how the two directions lie now. Against a reference step of 5 an
    // opposite direction gives -5, and a reversed reference turns that into 5 again.
    const bool runs_against_reference =
        reference_ && dot(reference_->pattern_step_direction(current), pattern_step_direction(current)) < 0.0;
    return (runs_against_reference ? -1.0 : 1.0) * pattern_geometry::pattern_value(current);
}

vector2 linear_pattern_geometry::pattern_step_direction(bool current) const {
    return mapped_direction(unit_vector(step_vector), current);
}

void linear_pattern_geometry::take_current_values() {
    // The step comes first: with a reference its sign is found from `step_vector`, which the next
    // line overwrites.
    value = pattern_value();
    step_vector = pattern_step_direction();
}

bool linear_pattern_geometry::pattern_lies_on_path(const solve_geometry &original,
                                                   const solve_geometry &instance, int,
                                                   double linear_tolerance, double angular_tolerance) const {
    // The absolute value lets opposite directions pass as parallel. The comparison is negated as a
    // whole so that an undefined result is refused as well.
    if (has_direction(original) &&
        !(std::abs(cross(original.direction(), instance.direction())) < angular_tolerance))
        return false;
    // The cross product with the unit direction is the distance sideways: a displacement of (10,
    // 0.2) along (1, 0) is off by 0.2.
    return original.kind == GRX_LINE || std::abs(cross(instance.position() - original.position(),
                                                       pattern_step_direction())) < linear_tolerance;
}

bool linear_pattern_geometry::pattern_is_image(const solve_geometry &original, const solve_geometry &instance,
                                               int multiplier, double tolerance) const {
    const vector2 image = motion_of_steps(*this, multiplier).apply_to_point(original.position());
    if (original.kind == GRX_LINE)
        return line_passes_through(instance, image, tolerance);
    return std::abs(dot(instance.position() - image, pattern_step_direction())) < tolerance;
}

// ---- About a centre ----

double circular_pattern_geometry::pattern_step_angle(double angle, int multiplier, bool) const {
    const double steps = std::abs(multiplier);
    // The angle changes sign when just one of multiplier and orientation is negative, so it is
    // measured the way the steps run: -2 anticlockwise steps that make -60 degrees give a step of
    // 30. The multiplier must not be 0, as it divides the result.
    const double turn = reduce_to_full_turn((multiplier < 0) != (pattern_orientation() < 0) ? -angle : angle);
    // From near a full turn on, the angle alone no longer tells how far the steps lead.
    const double present = steps * value;
    constexpr double nearly_a_turn = 0.875 * full_turn;
    // Eight steps of 50 degrees make 400, beyond the limit of 315. If the angle is now 42, the
    // nearest total is 402, and the step becomes 50.25 instead of 5.25.
    return (present < nearly_a_turn ? turn : present + normalise_angle(turn - present)) / steps;
}

void circular_pattern_geometry::take_current_values() {
    value = pattern_value();
    centre = pattern_centre();
}

bool circular_pattern_geometry::pattern_lies_on_path(const solve_geometry &original,
                                                     const solve_geometry &instance, int multiplier,
                                                     double linear_tolerance,
                                                     double angular_tolerance) const {
    const transform turn = motion_of_steps(*this, multiplier);
    if (has_direction(original) && !(std::abs(cross(turn.rotate_direction(original.direction()),
                                                    instance.direction())) < angular_tolerance))
        return false;
    if (original.kind == GRX_LINE)
        return true;
    // Measured as an arc, which also serves at the centre, where there is no bearing.
    const vector2 wanted = turn.rotate_direction(original.position() - pattern_centre());
    const vector2 found = instance.position() - pattern_centre();
    // The found bearing is stretched to the wanted radius, so a wrong distance from the centre
    // does not count here.
    return (wanted.length() * unit_vector(found) - wanted).length() < linear_tolerance;
}

bool circular_pattern_geometry::pattern_is_image(const solve_geometry &original,
                                                 const solve_geometry &instance, int multiplier,
                                                 double tolerance) const {
    const vector2 about = pattern_centre();
    // For a line this is the foot of the perpendicular from the centre. Turned by the steps, it
    // has to lie on the instance.
    const vector2 nearest = place_facing(original, about);
    // A line on the far side of the centre is as far from it, and no image.
    if (original.kind == GRX_LINE)
        return line_passes_through(instance, motion_of_steps(*this, multiplier).apply_to_point(nearest),
                                   tolerance);
    return std::abs((nearest - about).length() - (instance.position() - about).length()) < tolerance;
}

} // namespace sketch_solver
