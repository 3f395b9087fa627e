#pragma once

// What two instances show of their pattern.

#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/cases/pair_move.h"

#include <optional>

namespace sketch_solver {

/// `second` is to be `first` moved by `steps`.
struct instance_pair {
    const solve_geometry &first;
    const solve_geometry &second;
    int steps;
    /// `second` runs against the image of `first`.
    bool opposed;
};

/// Whether the side code of a relation says so.
bool are_recorded_opposed(const dimension_value_access *relation);
/// Of a spoke that leaves the pattern.
instance_pair instances_of(const pair_move &spoke);

/// The anticlockwise angle between the positions, seen from `centre`; none for lines, and at the centre.
std::optional<double> bearing_change(const instance_pair &pair, vector2 centre);
/// The anticlockwise angle between the directions.
double direction_change(const instance_pair &pair);
/// Whether two lines that miss the centre have it on different sides; none if that may be by chance.
std::optional<bool> opposed_by_sides(const instance_pair &pair, vector2 centre);

/// Whether an instance is a line that is drawn along its row, if roughly. How far the row leads then shows in
/// points alone.
bool is_drawn_along(const solve_geometry &instance, const solve_geometry &row);
/// Each answers none for no steps.
std::optional<double> linear_step_from_pair(const instance_pair &pair, const solve_geometry &pattern);
std::optional<double> step_angle_from_directions(const instance_pair &pair, const solve_geometry &pattern);
/// By the bearings, else by the directions; points at the centre leave the step as it is.
std::optional<double> circular_step_from_pair(const instance_pair &pair, const solve_geometry &pattern);

/// The centres of all turns that take one line into the other.
solve_line centre_locus_line(const instance_pair &lines);

} // namespace sketch_solver
