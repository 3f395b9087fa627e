/*
 * Finds out which freedoms of a shape are still open by comparing its values in a trial solution
 * with those in the current evaluation mode. Both sets are read by the same function into one
 * common record, and each difference beyond its tolerance sets the bits of the freedom concerned.
 * Which differences count depends on the kind, since a line may slide along itself unnoticed while
 * a point may not. Offsets add the bits of the geometry beneath them.
 */
#include "engine/placement/geometry/geometry_changes.h"

#include "engine/base/angles.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/status_codes.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// The values by which two solutions of one shape are compared; those that a kind lacks stay zero.
struct shape_values {
    vector2 place;
    vector2 direction;
    double size = 0.0;
    double minor_size = 0.0;
};

shape_values read_values(const solve_geometry &shape) {
    switch (shape.kind) {
    case GRX_POINT:
        return {shape.point(), {}};
    case GRX_LINE:
        return {shape.line_point(), shape.line_direction()};
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return {shape.circle_centre(), {}, shape.circle_radius()};
    case GRX_ELLIPSE:
        return {shape.ellipse_centre(), shape.ellipse_direction(), shape.ellipse_major_radius(),
                shape.ellipse_minor_radius()};
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SCALABLE_SET:
    case GRX_SET: {
        // Far from the drawing, the slightest turn would count as a shift.
        const transform motion = shape.current_transform();
        // The middle of the drawing stands in for a position, so the shift tells how far the
        // motion carries the region in which the shape is seen.
        const vector2 middle = current_mode_record().box.centre();
        return {motion.apply_to_point(middle), {motion.cosine, motion.sine}, motion.scale};
    }
    case GRX_LINEAR_PATTERN:
        return {{}, shape.pattern_step_direction(), shape.pattern_value()};
    case GRX_CIRCULAR_PATTERN:
        return {shape.pattern_centre(), {}, shape.pattern_value()};
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        return {{}, {}, shape.offset_distance()};
    default:
        return {};
    }
}

shape_values read_trial_values(const solve_geometry &shape) {
    // The trial has to match the current mode: one that counts from the start is compared with a
    // trial that does so too.
    const bool from_start = counts_from_start(current_evaluation_mode());
    const evaluation_mode_scope trial(from_start ? MODE_TRIAL_FROM_START : MODE_TRIAL);
    return read_values(shape);
}

unsigned bits_if(double difference, double tolerance, unsigned bits) {
    // A difference equal to the tolerance still counts as unchanged, and the sign of the
    // difference plays no part.
    return std::abs(difference) > tolerance ? bits : 0u;
}

} // namespace

unsigned change_mask(const solve_geometry &shape, double linear_tolerance, double angular_tolerance) {
    // What turns about an unknown centre has no determined position either.
    constexpr unsigned turned = GRX_ANGLE_UNDERDEFINED | GRX_POSITION_UNDERDEFINED;

    const shape_values trial = read_trial_values(shape);
    const shape_values now = read_values(shape);
    const vector2 shift = now.place - trial.place;
    // For unit directions this is the sine of the turn, close to the angle itself when small. A
    // half turn gives zero, so a reversed line or ellipse axis counts as unturned.
    const double sine = cross(trial.direction, now.direction);
    const double growth = now.size - trial.size;
    const unsigned moved = bits_if(shift.length(), linear_tolerance, GRX_POSITION_UNDERDEFINED);

    switch (shape.kind) {
    case GRX_POINT:
        return moved;
    case GRX_LINE:
        // Only the shift across the line counts: for direction (1, 0) a shift of (5, 0) gives 0
        // and (5, 0.1) gives -0.1.
        return bits_if(sine, angular_tolerance, turned) |
               bits_if(cross(shift, now.direction), linear_tolerance, GRX_POSITION_UNDERDEFINED);
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        return moved | bits_if(growth, linear_tolerance, GRX_RADIUS_UNDERDEFINED);
    case GRX_ELLIPSE:
        return moved | bits_if(sine, angular_tolerance, GRX_ANGLE_UNDERDEFINED) |
               bits_if(growth, linear_tolerance, GRX_MAJOR_RADIUS_UNDERDEFINED) |
               bits_if(now.minor_size - trial.minor_size, linear_tolerance, GRX_MINOR_RADIUS_UNDERDEFINED);
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_SCALABLE_SET:
    case GRX_SET: {
        // A set turned by half a turn is not the same set. The sine alone would be 0 there, while
        // the arc tangent with the cosine of -1 gives pi.
        const double angle = std::atan2(sine, dot(trial.direction, now.direction));
        const bool scales = shape.kind == GRX_SCALABLE_SET;
        return moved | bits_if(angle, angular_tolerance, turned) |
               bits_if(scales ? growth : 0.0, angular_tolerance, GRX_SCALE_UNDERDEFINED);
    }
    case GRX_LINEAR_PATTERN:
        // The resolution is a floor for the step's tolerance, so that a caller passing zero
        // doesn't see rounding as an open step. The step of a circular pattern is compared as an
        // angle.
        return bits_if(sine, angular_tolerance, GRX_ANGLE_UNDERDEFINED) |
               bits_if(growth, std::max(linear_tolerance, linear_resolution()), GRX_STEP_UNDERDEFINED);
    case GRX_CIRCULAR_PATTERN:
        return moved |
               bits_if(growth, std::max(angular_tolerance, angular_resolution()), GRX_STEP_UNDERDEFINED);
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        // An offset moves with its base, so the base's open freedoms are reported as its own;
        // offsets of offsets are followed down to the first other kind.
        return bits_if(growth, linear_tolerance, GRX_STEP_UNDERDEFINED) |
               change_mask(shape.underlying_geometry(), linear_tolerance, angular_tolerance);
    default:
        return 0;
    }
}

} // namespace sketch_solver
