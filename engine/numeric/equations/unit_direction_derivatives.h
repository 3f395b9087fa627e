#pragma once

#include "engine/base/vector2.h"

#include <array>
#include <cstddef>

namespace sketch_solver {

/// The unit vector from one point to another, with its derivatives by the coordinates (0: x, 1: y) of the
/// point that it leads to. Each differentiation by the other point changes the sign.
///
/// Between points that coincide within the linear resolution the direction is mere noise. The difference
/// itself then takes its place, so that a row made from it stays regular and holds where the points meet.
class unit_direction {
public:
    unit_direction(vector2 to, vector2 from);

    vector2 value() const { return direction; }
    vector2 derivative(std::size_t coordinate) const;
    vector2 second_derivative(std::size_t first_coordinate, std::size_t second_coordinate) const;

private:
    vector2 direction;
    double length;
    bool degenerate;
};

/// The unit vectors along the two coordinates.
inline constexpr std::array<vector2, 2> coordinate_axes{{{1.0, 0.0}, {0.0, 1.0}}};

} // namespace sketch_solver
