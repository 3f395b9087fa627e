#include "engine/graph/spline_part_d_node.h"

#include "engine/nodes/g_node/g_node.h"

#include <cmath>

namespace sketch_solver {

vector2 spline_part_d_node::miss() const {
    const curve_values at = first_end_node()->shape->evaluate(parameter);
    const double speed = at.first.length();
    switch (type) {
    case GRX_SPLINE_DERIV1:
        return at.first - target;
    case GRX_SPLINE_DERIV2:
        return at.second - target;
    case GRX_SPLINE_DERIV1_DIR:
        return {speed > 0.0 ? std::atan2(cross(target, at.first), dot(target, at.first)) : NAN, 0.0};
    case GRX_SPLINE_DERIV1_LEN:
        return {speed - target.x, 0.0};
    default:
        return {cross(at.first, at.second) / (speed * speed * speed) - target.x, 0.0};
    }
}

bool spline_part_d_node::is_met() const {
    return miss().length() < (type == GRX_SPLINE_DERIV1_DIR ? angular_resolution() : linear_resolution());
}

} // namespace sketch_solver
