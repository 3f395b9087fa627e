/*
 * Collects candidate point pairs for two shapes, up to a fixed capacity beyond which further pairs
 * are dropped without notice.
 */
#include "engine/curves/point_pair_list.h"

#include "engine/nodes/shapes/solve_geometry.h"

#include <cassert>

namespace sketch_solver {

void point_pair_list::add_curve_pair(double parameter, const solve_geometry &curve) {
    // The shape is recognized by its address, so an equal copy does not do.
    assert(&curve == &first_shape_ || &curve == &second_shape_);
    if (count() == capacity)
        return;

    point_pair pair{curve_handle(first_shape_), curve_handle(second_shape_)};
    // The curve's own handle gets the parameter, the other shape's handle the plain point found
    // there.
    const bool curve_is_first = &curve == &first_shape_;
    (curve_is_first ? pair.on_first : pair.on_second).set_parameter(parameter);
    (curve_is_first ? pair.on_second : pair.on_first).set_point(curve.evaluate(parameter).point);
    pairs_.push_back(pair);
}

void point_pair_list::add_common_point(vector2 point) {
    if (count() == capacity)
        return;

    curve_handle plane_point;
    plane_point.set_point(point);
    pairs_.push_back({plane_point, plane_point});
}

} // namespace sketch_solver
