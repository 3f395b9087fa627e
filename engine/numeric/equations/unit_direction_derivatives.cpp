/*
 * Normalises the difference of two points once and computes both derivatives from the stored
 * direction and length, or from the plain difference where the points coincide.
 */
#include "engine/numeric/equations/unit_direction_derivatives.h"

#include "engine/base/resolution_context.h"

namespace sketch_solver {

// The members are initialised in the order of their declaration, each from the one before. The
// length stays that of the undivided difference.
unit_direction::unit_direction(vector2 to, vector2 from)
    : direction(to - from), length(direction.length()), degenerate(length < linear_resolution()) {
    if (!degenerate)
        direction /= length;
}

vector2 unit_direction::derivative(std::size_t coordinate) const {
    const vector2 shift = coordinate_axes[coordinate];
    // A shift along the direction changes only the length, so that part is removed: for direction
    // (1, 0) and length 5, x gives (0, 0) and y gives (0, 0.2).
    return degenerate ? shift : (shift - direction * dot(direction, shift)) / length;
}

vector2 unit_direction::second_derivative(std::size_t first_coordinate, std::size_t second_coordinate) const {
    // The plain difference is linear in the coordinates.
    if (degenerate)
        return {};
    const vector2 first = coordinate_axes[first_coordinate];
    const vector2 second = coordinate_axes[second_coordinate];
    const double first_along = dot(direction, first);
    const double second_along = dot(direction, second);
    // For direction (1, 0), length 2 and y taken twice this is (1, 0) * (0 - 1) / 4 = (-0.25, 0).
    return (direction * (3.0 * first_along * second_along - dot(first, second)) - first * second_along -
            second * first_along) /
           (length * length);
}

} // namespace sketch_solver
