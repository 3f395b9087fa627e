#pragma once

#include "engine/base/placement_level.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"

// A point that is equally far from two points or from two lines lies on their bisector. From there on that is
// an `incidence` like any other, and the ordinary cases place it.

namespace sketch_solver {

/// Which of the two bisectors of crossing lines is meant.
enum side_relation : int {
    SAME_SIDES = 1, ///< its points lie to the right of both lines, or to the left of both
    OPPOSITE_SIDES = 2,
};

constexpr side_relation side_code_relation(int first_side, int second_side) {
    return first_side == second_side ? SAME_SIDES : OPPOSITE_SIDES;
}

/// The relations of two bisectors, which a point at their crossing keeps as its orientation.
struct bisector_pair {
    int first;
    int second;

    static constexpr int radix = 16;
    static constexpr bisector_pair of(int orientation) { return {orientation % radix, orientation / radix}; }
    constexpr int orientation() const { return first + radix * second; }
};

/// By how much directions may differ that were taken from places known to the resolution only.
double derived_direction_error();

/// The bisector of two points or two lines; `relation` is a `side_relation`.
solve_line bisector_of(const solve_geometry &first, const solve_geometry &second, int relation);

/// Of the two bisectors of crossing lines, the one that runs nearer to `place`.
solve_line bisector_near(vector2 place, const solve_geometry &first, const solve_geometry &second);

/// Translates `point` to where two bisectors cross, or by the shortest way onto them when they are one line;
/// fails when they are parallel.
placement_level place_at_axes_intersection(const solve_geometry &point, const solve_geometry &first,
                                           const solve_geometry &second, transform &motion);

} // namespace sketch_solver
