/*
 * Gives the first and second derivatives of a member's own components by the shift, turn and
 * growth of its set, so that derivatives taken for the member can be passed on to the set's
 * unknowns. Both functions start from the same two arms, which lead from the set's reference point
 * to the member. Lines are handled apart, because they have an offset and an angle in place of x
 * and y.
 */
#include "engine/numeric/equations/set_transfer.h"

#include "engine/curves/geometry_vars.h"
#include "engine/nodes/shapes/solve_geometry.h"
#include "engine/placement/geometry/kind_freedoms.h"

namespace sketch_solver {
namespace {

/// From the reference point of the set to the places of a member that the set's turn and its growth carry
/// along. What has a direction turns about its own reference point.
struct transfer_arms {
    transfer_arms(const geometry_vars &member, const geometry_vars &set) {
        const solve_geometry &shape = *member.geometry;
        const bool turns_itself = !shape.is_point_or_circle();
        turned = (turns_itself ? member.reference_point : shape.position()) - set.reference_point;
        // The arms differ only for a member that turns about its own reference point but does not
        // grow with the set: its growth is then counted at its position.
        grown = member.grows_with_set ? turned : shape.position() - set.reference_point;
    }

    vector2 turned;
    vector2 grown;
};

} // namespace

// Each entry names the member's component, the set's component and the derivative. An ellipse
// fills the most, 8 for its shift, 1 for its turn and 2 for its radii, which is 11 of the 12
// places.
small_array<transfer_entry, 12> transfer_to_set(const geometry_vars &member, const geometry_vars &set) {
    const solve_geometry &shape = *member.geometry;
    const transfer_arms arms(member, set);

    small_array<transfer_entry, 12> entries;
    // The scale counts relative growth: with `grown` at (3, 4), a change of 0.01 shifts the member
    // by (0.03, 0.04).
    const auto add_shift_along = [&](int component, vector2 axis) {
        entries.push_back({component, COMPONENT_X, axis.x});
        entries.push_back({component, COMPONENT_Y, axis.y});
        entries.push_back({component, COMPONENT_ROTATION, dot(axis, arms.turned.perpendicular())});
        entries.push_back({component, COMPONENT_SET_SCALE, dot(axis, arms.grown)});
    };
    if (shape.kind == GRX_LINE) {
        add_shift_along(COMPONENT_LINE_OFFSET, -shape.line_direction().perpendicular());
        // A line's angle counts the opposite way to the set's rotation.
        entries.push_back({COMPONENT_LINE_ANGLE, COMPONENT_ROTATION, -1.0});
        return entries;
    }

    add_shift_along(COMPONENT_X, {1.0, 0.0});
    add_shift_along(COMPONENT_Y, {0.0, 1.0});
    if (!shape.is_point_or_circle())
        entries.push_back({COMPONENT_ROTATION, COMPONENT_ROTATION, 1.0});
    if (is_circular_kind(shape)) {
        // Relative growth again: a radius of 5 gains 0.05 for a change of 0.01.
        entries.push_back({COMPONENT_RADIUS, COMPONENT_SET_SCALE, shape.circle_radius()});
    } else if (shape.kind == GRX_ELLIPSE) {
        entries.push_back({COMPONENT_MAJOR_RADIUS, COMPONENT_SET_SCALE, shape.ellipse_major_radius()});
        entries.push_back({COMPONENT_MINOR_RADIUS, COMPONENT_SET_SCALE, shape.ellipse_minor_radius()});
    } else if (member.grows_with_set) {
        entries.push_back({COMPONENT_SET_SCALE, COMPONENT_SET_SCALE, 1.0});
    }
    return entries;
}

// Each mixed pair is listed once. Nothing is curved in the scale alone, since places and radii are
// linear in it.
small_array<transfer_curvature, 4> transfer_curvatures(const geometry_vars &member,
                                                       const geometry_vars &set) {
    const transfer_arms arms(member, set);
    small_array<transfer_curvature, 4> entries;
    if (member.geometry->kind == GRX_LINE) {
        // Its offset counts along a normal that turns as well.
        const vector2 direction = member.geometry->line_direction();
        entries.push_back({COMPONENT_LINE_OFFSET, COMPONENT_X, COMPONENT_ROTATION, direction.x});
        entries.push_back({COMPONENT_LINE_OFFSET, COMPONENT_Y, COMPONENT_ROTATION, direction.y});
        // Rotation and scale have no mixed entry here: normal and arm turn together, so growth
        // moves the offset equally at any angle.
        entries.push_back(
            {COMPONENT_LINE_OFFSET, COMPONENT_ROTATION, COMPONENT_ROTATION, cross(direction, arms.turned)});
        return entries;
    }
    const vector2 turned_growth = arms.grown.perpendicular();
    // A point on a circle is curved towards its centre by the length of the arm: (3, 4) gives -3
    // and -4.
    entries.push_back({COMPONENT_X, COMPONENT_ROTATION, COMPONENT_ROTATION, -arms.turned.x});
    entries.push_back({COMPONENT_Y, COMPONENT_ROTATION, COMPONENT_ROTATION, -arms.turned.y});
    entries.push_back({COMPONENT_X, COMPONENT_ROTATION, COMPONENT_SET_SCALE, turned_growth.x});
    entries.push_back({COMPONENT_Y, COMPONENT_ROTATION, COMPONENT_SET_SCALE, turned_growth.y});
    return entries;
}

} // namespace sketch_solver
