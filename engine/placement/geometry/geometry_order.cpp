/*
 * Decides which of two geometries comes first, by criteria that are tried in turn until one
 * separates them: rank of kind, then place, size and direction, and finally the serial number.
 * Values closer than the resolution count as equal, so that rounding noise does not settle the
 * order. The serial number makes sure that the answer is 1 or -1 and never 0.
 */
#include "engine/placement/geometry/geometry_order.h"

#include "engine/base/resolution_context.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <cmath>

namespace sketch_solver {

namespace {

int kind_rank(geometry_type_code kind) {
    switch (kind) {
    case GRX_POINT:
        return 0;
    case GRX_CIRCLE:
    // Kinds that share a rank are not separated here; they go on to the comparison by values or
    // serial number.
    case GRX_CIRCLE_IN_SET:
        return 1;
    case GRX_LINE:
        return 2;
    case GRX_SCALABLE_SET:
    case GRX_SET:
        return 3;
    case GRX_LINEAR_PATTERN:
        return 4;
    case GRX_CIRCULAR_PATTERN:
        return 5;
    case GRX_ELLIPSE:
        return 6;
    case GRX_PARAMETRIC:
        return 7;
    case GRX_SPLINE:
        return 8;
    case GRX_OFFSET_OF_ELLIPSE:
        return 9;
    case GRX_OFFSET_OF_CURVE:
        return 10;
    default:
        return -1;
    }
}

/// 1 or -1 as `first` is clearly larger or clearly smaller; else 0.
int compare_within(double first, double second, double band) {
    // With a band of 0.1, the values 5.05 and 5 count as equal, while 5.2 and 5 give 1.
    if (first > second + band)
        return 1;
    return first < second - band ? -1 : 0;
}

/// For two shapes of one rank: position, then sizes, then direction.
int compare_values(const solve_geometry &first, const solve_geometry &second) {
    const double band = linear_resolution();
    const vector2 first_place = first.position();
    const vector2 second_place = second.position();
    if (const int order = compare_within(first_place.x, second_place.x, band))
        return order;
    if (const int order = compare_within(first_place.y, second_place.y, band))
        return order;

    if (first.kind == GRX_POINT)
        return 0;
    if (first.kind == GRX_CIRCLE)
        return compare_within(first.circle_radius(), second.circle_radius(), band);
    if (first.kind == GRX_ELLIPSE) {
        if (const int order =
                compare_within(first.ellipse_major_radius(), second.ellipse_major_radius(), band))
            return order;
        if (const int order =
                compare_within(first.ellipse_minor_radius(), second.ellipse_minor_radius(), band))
            return order;
    }
    // The absolute value makes a direction and its reverse compare as equal.
    return compare_within(std::abs(first.direction().x), std::abs(second.direction().x),
                          angular_resolution());
}

} // namespace

int geometry_order(const solve_geometry &first, const solve_geometry &second) {
    if (first.kind != second.kind && kind_rank(first.kind) != kind_rank(second.kind))
        return kind_rank(first.kind) < kind_rank(second.kind) ? 1 : -1;
    // This test relies on the numeric order of the kind codes. Kinds beyond the ellipse skip the
    // values and are told apart by serial number.
    if (first.kind <= GRX_ELLIPSE) {
        if (const int order = compare_values(first, second))
            return order;
    }
    return first.serial < second.serial ? 1 : -1;
}

} // namespace sketch_solver
