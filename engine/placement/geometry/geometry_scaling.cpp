/*
 * Scales a geometry about a fixed centre by translating its position to the mapped place and
 * multiplying its lengths by the factor. Angles are left out, such as the value of a circular
 * pattern.
 */
#include "engine/placement/geometry/geometry_moves.h"

namespace sketch_solver {

void scale_geometry_about(const scaling_about_point &scaling, solve_geometry &shape, bool record) {
    const auto scale_position = [&] {
        const vector2 place = shape.position();
        // Only the difference is applied: factor 2 about (1, 1) maps (3, 2) to (5, 3), a shift of
        // (2, 1).
        shape.translate_current(scaling.map_point(place) - place, record);
    };
    switch (shape.kind) {
    case GRX_POINT:
    case GRX_LINE:
    case GRX_CIRCULAR_PATTERN:
        scale_position();
        break;
    case GRX_CIRCLE:
        scale_position();
        shape.set_circle_radius(scaling.factor * shape.circle_radius(), record);
        break;
    case GRX_ELLIPSE:
    case GRX_OFFSET_OF_ELLIPSE:
        scale_position();
        shape.set_ellipse_major_radius(scaling.factor * shape.ellipse_major_radius(), record);
        shape.set_ellipse_minor_radius(scaling.factor * shape.ellipse_minor_radius(), record);
        break;
    case GRX_LINEAR_PATTERN:
        // A linear pattern has a length to scale but gets no shift.
        shape.set_pattern_value(scaling.factor * shape.pattern_value(), record);
        break;
    default:
        break;
    }
}

} // namespace sketch_solver
