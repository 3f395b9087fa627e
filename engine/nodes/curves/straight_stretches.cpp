/*
 * Recognises a point that a line and a free-form curve hold where the two run parallel. The
 * point's active links, which must be two, are sorted into a line side and a curve side, and the
 * curve's tangent around the contact then decides. A link that is no distance or is out of play
 * leaves its side empty, and the answer is no.
 */
#include "engine/nodes/curves/straight_stretches.h"

#include "engine/curves/curve_frame.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/sides/dimension_end_parameters.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sketch_solver {

bool curve_straight_along_line(const g_node &line, const g_node &curve, const d_node &contact) {
    if (!line.is_line() || !curve.is_parametric_or_spline() || !contact.access ||
        !contact.access->has_help(*curve.shape))
        return false;
    const double place = *curve_end_parameter(*curve.shape, contact.access.get(), *line.shape);
    // Turns a length into a parameter step: a derivative of length 4 gives a quarter of the
    // resolution. A zero derivative gives an infinite step, which the finiteness test rejects.
    const double step = linear_resolution() / curve.shape->evaluate(place).first.length();
    return std::isfinite(step) &&
           std::ranges::all_of(std::array{place, place - step, place + step}, [&](double t) {
               return std::abs(cross(curve_frame_at(*curve.shape, t).tangent,
                                     line.shape->line_direction())) <= angular_resolution();
           });
}

bool slides_on_straight_stretch(const g_node &geometry) {
    if (!geometry.is_point() || geometry.is_held() || geometry.links.active() != 2)
        return false;
    const link_end *to_line = nullptr, *to_curve = nullptr;
    for (const link_end *end : geometry.links.enabled())
        if (end->dimension()->measure_type() == GRX_DISTANCE && !end->dimension()->is_out_of_play())
            (end->far_node()->is_line() ? to_line : to_curve) = end;
    return to_line && to_curve &&
           curve_straight_along_line(*to_line->far_node(), *to_curve->far_node(), *to_curve->dimension());
}

} // namespace sketch_solver
