#include "engine/placement/geometry/move_to_transforms.h"

#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_moves.h"

namespace sketch_solver {

namespace {

void turn_to(const solve_geometry &moving, vector2 target, bool reversed, transform &motion) {
    turn_onto(moving.direction(), reversed ? -target : target, moving.position(), motion);
}

} // namespace

void move_to_parallel(const solve_geometry &moving, const solve_geometry &known, side_code code,
                      transform &motion) {
    turn_to(moving, known.direction(), says_opposed(code), motion);
}

void move_to_parallel_nearest(const solve_geometry &moving, const solve_geometry &known, transform &motion) {
    move_to_parallel(moving, known, direction_pair_code(moving, known), motion);
}

void move_to_perpendicular(const solve_geometry &moving, const solve_geometry &known, side_code code,
                           bool moving_is_first, transform &motion) {
    turn_to(moving, known.direction().perpendicular(), says_right_turn(code) == moving_is_first, motion);
}

void move_to_perpendicular_nearest(const solve_geometry &moving, const solve_geometry &known,
                                   transform &motion) {
    move_to_perpendicular(moving, known, direction_pair_code(moving, known), true, motion);
}

void move_to_identical(const solve_geometry &moving, const solve_geometry &known, side_code code,
                       transform &motion) {
    // Every turn is about the position, so the translations can be measured before it.
    switch (moving.kind) {
    case GRX_POINT:
    case GRX_CIRCLE_IN_SET:
        move_to_position(moving, known, motion);
        break;
    case GRX_LINE: {
        move_to_parallel(moving, known, code, motion);
        const vector2 anchor = moving.line_point();
        motion.translate(closest_point(anchor, known).value_or(anchor) - anchor);
        break;
    }
    case GRX_CIRCLE:
        move_to_position(moving, known, motion);
        move_to_equal_radius(moving, known, motion);
        break;
    case GRX_ELLIPSE:
        move_to_parallel(moving, known, code, motion);
        move_to_position(moving, known, motion);
        move_to_equal_major_radius(moving, known, motion);
        move_to_equal_minor_radius(moving, known, motion);
        break;
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        move_to_parallel(moving, known, SAME_LEFT, motion);
        move_to_position(moving, known, motion);
        break;
    case GRX_SCALABLE_SET:
    case GRX_SET:
        move_set_to_identical(motion, moving, known, nullptr, nullptr, true);
        break;
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        motion.add_offset_1(known.offset_distance() - moving.offset_distance());
        break;
    default:
        break;
    }
}

void move_to_identical_nearest(const solve_geometry &moving, const solve_geometry &known, transform &motion) {
    move_to_identical(moving, known, direction_pair_code(moving, known), motion);
}

void move_to_position(const solve_geometry &moving, const solve_geometry &known, transform &motion) {
    motion.translate(known.position() - moving.position());
}

void move_to_equal_radius(const solve_geometry &moving, const solve_geometry &known, transform &motion) {
    motion.add_offset_1(known.circle_radius() - moving.circle_radius());
}

void move_to_equal_major_radius(const solve_geometry &moving, const solve_geometry &known,
                                transform &motion) {
    motion.add_offset_1(known.ellipse_major_radius() - moving.ellipse_major_radius());
}

void move_to_equal_minor_radius(const solve_geometry &moving, const solve_geometry &known,
                                transform &motion) {
    motion.add_offset_2(known.ellipse_minor_radius() - moving.ellipse_minor_radius());
}

} // namespace sketch_solver
