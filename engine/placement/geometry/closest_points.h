#pragma once

// Feet, distances and nearest points of geometries as their current transforms place them.

#include "engine/base/vector2.h"

#include <optional>

namespace sketch_solver {

class curve_handle;
class solve_geometry;

/// One point on each of two geometries, in the order in which the geometries were given.
struct closest_pair {
    vector2 on_first;
    vector2 on_second;

    double gap() const { return (on_second - on_first).length(); }
    double gap_along(vector2 direction) const { return std::abs(dot(on_second - on_first, direction)); }
};

/// The signed distance of `point` from `line`, positive on the right of the line's direction.
double offset_from_line(vector2 point, const solve_geometry &line);

vector2 project_point_on_line(vector2 point, const solve_geometry &line);

/// The point of the circle on the ray from its centre through `point`; for the centre itself, the ray
/// along the x axis.
vector2 closest_point_on_circle(vector2 point, const solve_geometry &circle);

/// Unsigned. Zero for kinds that have no closest point.
double distance_to_geometry(vector2 point, const solve_geometry &shape);

/// Nothing for kinds that have no closest point, among them the curves that can only be searched from a
/// start.
std::optional<vector2> closest_point(vector2 point, const solve_geometry &shape);

/// The nearest pair of points on a common normal. Geometries that cross do not answer their crossing:
/// of two lines, the first gives its line point and the second the foot of that.
std::optional<closest_pair> closest_points(const solve_geometry &first, const solve_geometry &second);

/// The pair of `closest_points_into`, for callers that hold no handles.
std::optional<closest_pair> closest_points_by_handles(const solve_geometry &first,
                                                      const solve_geometry &second);

/// `nearest_points_alt` without start points. False, with the handles untouched, when there is no pair.
bool closest_points_into(const solve_geometry &first, const solve_geometry &second, curve_handle &on_first,
                         curve_handle &on_second);

/// The pair of points on a common normal that lies nearest the start points: a circle is met on its near
/// or its far side, whichever its start point is on. A start handle may also be the result handle.
bool nearest_points(const solve_geometry &first, const curve_handle &first_start,
                    const solve_geometry &second, const curve_handle &second_start, curve_handle &on_first,
                    curve_handle &on_second);

/// The same for NORMAL dimensions, where a circle meets the other geometry at right angles.
bool nearest_points_alt(const solve_geometry &first, const curve_handle &first_start,
                        const solve_geometry &second, const curve_handle &second_start,
                        curve_handle &on_first, curve_handle &on_second);

} // namespace sketch_solver
