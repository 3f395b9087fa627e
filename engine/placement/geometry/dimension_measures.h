#pragma once

// The values that dimensions have on the geometry as it stands. Angles run counter-clockwise from the
// first geometry's direction to the second's and lie in [0, 2 pi).

#include "engine/base/evaluation_state.h"
#include "engine/base/type_codes.h"
#include "engine/base/vector2.h"

#include <optional>

namespace sketch_solver {

class dimension_value_access;
class solve_geometry;

/// GRX_ANGLE or GRX_DISTANCE for the types that are one of these with a fixed value; else the type itself.
constexpr dimension_type_code measure_type(dimension_type_code type) {
    switch (type) {
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return GRX_ANGLE;
    case GRX_COINCIDENT:
    case GRX_TANGENT:
    case GRX_NORMAL:
        return GRX_DISTANCE;
    default:
        return type;
    }
}

/// The radius that a radius dimension of the type measures; nothing for other types.
std::optional<double> radius_value_of(dimension_type_code type, const solve_geometry &shape);

/// The number of freedoms that a connection of the type takes.
int connection_equation_count(const solve_geometry &first, const solve_geometry &second,
                              dimension_type_code type);

/// From the first position to the second; nothing unless both shapes are point-like.
std::optional<vector2> vector_between_points(const solve_geometry &first, const solve_geometry &second);

/// The unsigned distance or the angle, as `measure` (GRX_DISTANCE or GRX_ANGLE) says. Circles count as their
/// centres. Nothing for the distance of crossing lines, for sets and for patterns.
std::optional<double> measure_separation(dimension_type_code measure, const solve_geometry &first,
                                         const solve_geometry &second);

bool can_measure_dimension(const solve_geometry &first, const solve_geometry &second,
                           dimension_type_code type);

/// The value that a new dimension of the type would have; distances run between the closest points, along
/// `direction` when one is given, and are infinite where those cannot be found. Differences of radii are
/// signed.
double measure_dimension(const solve_geometry &first, const solve_geometry &second, dimension_type_code type,
                         std::optional<vector2> direction = std::nullopt);

double direction_angle(const solve_geometry &first, const solve_geometry &second);

/// Whether the touch points lie the required value of `access` apart.
bool tangency_satisfied(const solve_geometry &near_shape, const solve_geometry &far_shape,
                        const dimension_value_access &access, side_code code, bool near_is_first);

/// The distance between the touch points that help and code select, negative when they stand against the
/// code. Touch points that give the `required` value are preferred. Nothing when there are none.
std::optional<double> measure_with_help(const solve_geometry &first, const solve_geometry &second,
                                        const dimension_value_access &access, side_code code,
                                        std::optional<double> required);

} // namespace sketch_solver
