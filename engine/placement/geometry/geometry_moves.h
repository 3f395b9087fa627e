#pragma once

// Everything that moves or resizes one geometry. All of it goes into the shape's selected transform, and
// is recorded in its step transform only where an argument says so.

#include "engine/base/transform.h"
#include "engine/base/vector2.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <span>

namespace sketch_solver {

/// Applies `motion` after what the shape has received already.
inline void apply_current_transform(const transform &motion, solve_geometry &shape) {
    shape.transform_by_current(motion, false);
}

// Nudges

/// A small displacement of no special direction or size.
struct nudge_amounts {
    transform motion;
    double radius = 0.0;
    double minor_radius = 0.0;
    double turns = 0.0; ///< a fraction of a curve's period; does not grow with the factor
};

/// Different `step` numbers up to 1 give displacements that are neither equal nor parallel; those from 1 to 2
/// give displacements across them.
nudge_amounts nudge_transform(double step, double factor, bool rotate = true, bool translate = true);

/// Displaces the shape and changes its sizes, to show which of its freedoms a solve leaves open.
void nudge_geometry(solve_geometry &shape, double step, double factor);

/// Changes the leading freedoms of the shape, one increment each. Rotations go about `pivot`, which
/// travels with curves and sets; `length_scale` is the increment that turns the shape by one radian.
void shift_freedom(solve_geometry &shape, vector2 &pivot, double length_scale,
                   std::span<const double> increments);

// Applied moves: `shape` moves, the others stay. The side codes are those of the `move_to_*` operations;
// the `_nearest` forms take the side that needs the smaller turn.

void make_parallel(solve_geometry &shape, const solve_geometry &target, int side_code);
void make_parallel_nearest(solve_geometry &shape, const solve_geometry &target);
void make_perpendicular(solve_geometry &shape, const solve_geometry &target, int side_code,
                        bool shape_is_first); ///< Nothing here calls it.
void make_perpendicular_nearest(solve_geometry &shape, const solve_geometry &target);
void make_identical(solve_geometry &shape, const solve_geometry &target, int side_code);
void make_identical_nearest(solve_geometry &shape, const solve_geometry &target);
void make_same_position(solve_geometry &shape, const solve_geometry &target);
void make_equal_radius(solve_geometry &shape, const solve_geometry &target);
void make_equal_major_radius(solve_geometry &shape, const solve_geometry &target);
void make_equal_minor_radius(solve_geometry &shape, const solve_geometry &target);
void make_mirror_image(solve_geometry &shape, const solve_geometry &original, const solve_geometry &axis,
                       int side_code);
void reflect_in_line(solve_geometry &shape, const solve_geometry &axis);

/// Composes onto `motion`, which must be the identity, the rigid move that brings `from` onto `to`. A second
/// pair (both or neither given) settles what the first leaves open. Without `rotate` the move is a
/// translation. Answers whether everything fits afterwards; the move is composed either way.
bool move_set_to_identical(transform &motion, const solve_geometry &from, const solve_geometry &to,
                           const solve_geometry *second_from, const solve_geometry *second_to, bool rotate);

// Scaling

struct scaling_about_point {
    double factor = 1.0;
    vector2 centre;

    vector2 map_point(vector2 point) const { return centre + (point - centre) * factor; }
};

/// Scales position and sizes; directions stay. Rigid shapes (curves, sets and their circles) are left alone.
void scale_geometry_about(const scaling_about_point &scaling, solve_geometry &shape, bool record);

} // namespace sketch_solver
