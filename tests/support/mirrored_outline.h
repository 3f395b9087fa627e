#pragma once

// Closed outlines that are symmetric about an axis, drawn as a user would: every incidence, tangency and
// right angle stands on both halves, and only the dimensions with a value are given once.

#include "tests/support/random_construction.h"

namespace sketch_solver::test {

enum class axis_hold {
    fixed,
    dimensioned, ///< by an angle and two distances from a fixed frame
    free,        ///< the whole figure floats
};

/// The geometries between which SYMMETRIC is stated; the others follow from them.
enum class mirrored_parts { everything, points, curves };

enum class dimensioned_half { first, second, either };

struct outline_options {
    int edges = 4; ///< of one half
    axis_hold axis = axis_hold::fixed;
    mirrored_parts mirrored = mirrored_parts::everything;
    dimensioned_half half = dimensioned_half::either;
    bool fillets = false;
    /// Edges along and across the axis, held by PARALLEL and PERPENDICULAR instead of an angle.
    bool square_edges = false;
    /// Each curve has end points of its own, which coincide with the corners.
    bool own_end_points = false;
    /// Half of the dimensions are left out.
    bool under_defined = false;
};

struct mirrored_outline {
    geometry *axis = nullptr;
    /// Each geometry of the first half with its image; what crosses the axis is its own.
    std::vector<std::array<geometry *, 2>> pairs;
    /// Those with a value, but for the ones that hold the axis.
    std::vector<dimension *> dimensions;
};

/// Draws the outline at its solution. Edges are about ten long.
mirrored_outline draw_mirrored_outline(sketch &drawing, const outline_options &options, dice &random);

} // namespace sketch_solver::test
