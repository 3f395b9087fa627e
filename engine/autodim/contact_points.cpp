/*
 * Filters the point pairs computed between two shapes down to those where the shapes touch, or
 * where they cross at a right angle.
 */
#include "engine/autodim/contact_points.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/point_pairs.h"

namespace sketch_solver {

point_pair_list touching_points(const g_node &first, const g_node &second, double tolerance) {
    point_pair_list pairs = extremal_point_pairs(*first.shape, *second.shape);
    // Written as a negation so that a gap of NaN is dropped as well.
    std::erase_if(pairs, [tolerance](const point_pair &pair) { return !(pair.gap() < tolerance); });
    return pairs;
}

point_pair_list right_angle_crossings(const g_node &first, const g_node &second, double tolerance) {
    point_pair_list crossings = intersection_point_pairs(*first.shape, *second.shape);
    std::erase_if(crossings, [&](const point_pair &crossing) {
        const double cosine =
            dot(first.shape->tangent_at(crossing.on_first), second.shape->tangent_at(crossing.on_second));
        // The sign depends only on the directions of the tangents, so the magnitude decides: with
        // a tolerance of 0.01, -0.005 stays and -0.02 goes.
        return !(std::abs(cosine) < tolerance);
    });
    return crossings;
}

} // namespace sketch_solver
