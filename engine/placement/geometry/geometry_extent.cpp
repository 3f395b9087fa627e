/*
 * Estimates how much room shapes take up: each supported kind is reduced to a few points that
 * enlarge the caller's box, and the size of the drawing's own box then gives the length over which
 * a line counts as seen. Radii become squares about a centre, while curves are sampled. The
 * lengths for lines read the box of the current mode record, so they depend on the mode in force.
 */
#include "engine/placement/geometry/geometry_extent.h"

#include "engine/base/bounding_box.h"
#include "engine/base/resolution_context.h"
#include "engine/nodes/shapes/solve_scalar.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

// Two opposite corners are enough for a box. The sign of `half_side` does not matter, since a
// negative value only swaps the corners.
void add_square(bounding_box &box, vector2 centre, double half_side) {
    box.extend(centre + vector2{half_side, half_side});
    box.extend(centre - vector2{half_side, half_side});
}

void add_curve_samples(bounding_box &box, const solve_geometry &curve) {
    constexpr int pieces = 4;
    const parameter_range range = curve.seen_range();
    // Both ends are included: a range from 0 to 2 is sampled at 0, 0.5, 1, 1.5 and 2.
    for (int sample = 0; sample <= pieces; ++sample) {
        const vector2 place =
            curve.evaluate(range.lower + (range.upper - range.lower) * sample / pieces).point;
        // The offset of a line runs on far beyond the drawing.
        if (place.length() <= model_size())
            box.extend(place);
    }
}

} // namespace

void add_to_bounding_box(const solve_geometry &shape, bounding_box &box) {
    switch (shape.kind) {
    case GRX_POINT:
    case GRX_LINE:
    case GRX_CIRCULAR_PATTERN:
        box.extend(shape.position());
        break;
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        add_square(box, shape.circle_centre(), shape.circle_radius());
        break;
    case GRX_ELLIPSE:
        // The larger radius on every side covers the ellipse however it is turned.
        add_square(box, shape.ellipse_centre(),
                   std::max(shape.ellipse_major_radius(), shape.ellipse_minor_radius()));
        break;
    case GRX_VALUE:
        if (const auto *scalar = dynamic_cast<const solve_scalar *>(&shape))
            add_square(box, {}, scalar->value());
        break;
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        add_curve_samples(box, shape);
        break;
    default:
        break;
    }
}

double seen_reach_of_lines() {
    constexpr double share_of_drawing = 0.03;
    return share_of_drawing * current_mode_record().box.largest_side();
}

double least_reach_of_lines() {
    // A drawing of lines through one place has no size; this lies halfway between the smallest and the
    // largest length.
    const double middling_length = std::sqrt(linear_resolution() * model_size());
    return std::max(seen_reach_of_lines(), middling_length);
}

} // namespace sketch_solver
