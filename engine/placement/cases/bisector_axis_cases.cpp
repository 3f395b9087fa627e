/*
 * Finds bisectors of two geometries, either by a given relation or by nearness to a place, and
 * moves a point to where two lines cross. The crossing test treats nearly identical lines as one,
 * using an angular error derived from the size of the model.
 */
#include "engine/placement/cases/bisector_axis_cases.h"

#include "engine/base/evaluation_mode.h"
#include "engine/placement/cases/pair_measures.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {

solve_line bisector_of(const solve_geometry &first, const solve_geometry &second, int relation) {
    const axis_line axis = bisector_axis(first, second, relation == SAME_SIDES);
    return {axis.point, axis.direction};
}

solve_line bisector_near(vector2 place, const solve_geometry &first, const solve_geometry &second) {
    // For a unit direction this is the distance from the axis: direction (1, 0) through the origin
    // and place (3, -2) give 2. Equal gaps choose the first candidate.
    const auto gap = [place](const axis_line &axis) {
        return std::abs(cross(axis.direction, place - axis.point));
    };
    const axis_line axis =
        std::ranges::min(bisector_axis(first, second, false), bisector_axis(first, second, true), {}, gap);
    return {axis.point, axis.direction};
}

double derived_direction_error() {
    constexpr double most = 1e-6;
    // The places that give a direction may lie much nearer to each other than the drawing is wide.
    constexpr double least_share = 1.0 / 16.0;
    const double length = least_share * current_mode_record().box.largest_side();
    // A side of 160 gives a length of 10, and a resolution of 1e-8 then an error of 1e-9, raised
    // to the angular resolution if that is larger.
    return length > linear_resolution()
               ? std::max(std::min(linear_resolution() / length, most), angular_resolution())
               : angular_resolution();
}

placement_level place_at_axes_intersection(const solve_geometry &point, const solve_geometry &first,
                                           const solve_geometry &second, transform &motion) {
    // As far as can be told from places that are known to the resolution only.
    const bool are_one_line = are_identical(first, second, linear_resolution(), derived_direction_error());
    const solve_line shortest_way{point.position(), first.direction().perpendicular()};
    // For lines that are one, the point takes the perpendicular to the first: from (3, 2) it
    // reaches (3, 0) on the x axis. Without a crossing the motion stays unchanged.
    const std::optional<vector2> crossing = line_intersection(first, are_one_line ? shortest_way : second);
    if (!crossing)
        return LEVEL_NOT_PLACED;
    motion.translate(*crossing - point.position());
    return LEVEL_EXACT;
}

} // namespace sketch_solver
