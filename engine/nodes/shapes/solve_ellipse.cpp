/*
 * Stores an ellipse as centre, unit heading and two radii, and converts between its parameter and
 * places in the plane. The member functions map the raw values through the transform, the major
 * radius with the first offset and the minor one with the second. The free functions build on the
 * virtual queries alone, so they also serve shapes that keep no values. Going from an offset back
 * to a parameter needs a separate path for very flat ellipses.
 */
#include "engine/nodes/shapes/solve_ellipse.h"

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

solve_ellipse::solve_ellipse(void *application) : solve_geometry(application, GRX_ELLIPSE, false) {}

solve_ellipse::solve_ellipse(vector2 centre, vector2 heading, double major_radius, double minor_radius)
    : solve_geometry(GRX_ELLIPSE), raw_centre(centre), raw_direction(unit_vector(heading)),
      raw_major_radius(major_radius), raw_minor_radius(minor_radius) {}

// The constructor from values leaves a detached shape with a null handle, so both fields are set
// afterwards. From then on read_from_application replaces the given values.
solve_ellipse solve_ellipse::from_values(void *application, vector2 centre, vector2 heading,
                                         double major_radius, double minor_radius) {
    solve_ellipse ellipse(centre, heading, major_radius, minor_radius);
    ellipse.application_geometry = application;
    ellipse.detached = false;
    return ellipse;
}

vector2 solve_ellipse::ellipse_centre(bool current) const { return mapped_point(raw_centre, current); }

vector2 solve_ellipse::ellipse_direction(bool current) const {
    return mapped_direction(raw_direction, current);
}

double solve_ellipse::ellipse_major_radius(bool current) const {
    return mapped_radius_1(raw_major_radius, current);
}

double solve_ellipse::ellipse_minor_radius(bool current) const {
    return mapped_radius_2(raw_minor_radius, current);
}

// The parameter is an angle, so the tolerance grows with the length of its range, a full turn.
double solve_ellipse::parameter_tolerance() const { return epsilon * full_turn; }

void solve_ellipse::read_from_application() {
    if (detached)
        return;
    raw_centre = application_ellipse_centre(false);
    raw_direction = application_ellipse_direction(false);
    raw_major_radius = application_ellipse_major_radius(false);
    raw_minor_radius = application_ellipse_minor_radius(false);
}

void solve_ellipse::take_current_values() {
    raw_centre = ellipse_centre();
    raw_direction = ellipse_direction();
    raw_major_radius = ellipse_major_radius();
    raw_minor_radius = ellipse_minor_radius();
}

vector2 ellipse_major_axis(const solve_geometry &ellipse) {
    return ellipse.ellipse_major_radius() * ellipse.ellipse_direction();
}

// perpendicular() turns clockwise, hence the minus sign: heading (1, 0) with minor radius 2 gives
// (0, 2).
vector2 ellipse_minor_axis(const solve_geometry &ellipse) {
    return -ellipse.ellipse_minor_radius() * ellipse.ellipse_direction().perpendicular();
}

ellipse_half_axes ellipse_axes(const solve_geometry &ellipse) {
    return {ellipse_major_axis(ellipse), ellipse_minor_axis(ellipse)};
}

vector2 ellipse_point_at(const solve_geometry &ellipse, double angle) {
    const auto [major_axis, minor_axis] = ellipse_axes(ellipse);
    return ellipse.ellipse_centre() + std::cos(angle) * major_axis + std::sin(angle) * minor_axis;
}

/// The nearest place on an ellipse that is so flat that the way across it drowns in rounding.
static double angle_along_needle(const solve_geometry &ellipse, vector2 offset) {
    const double along = dot(ellipse.ellipse_direction(), offset);
    const double across = cross(ellipse.ellipse_direction(), offset);
    const double major = ellipse.ellipse_major_radius(), minor = ellipse.ellipse_minor_radius();
    // The major axis is the long one, so the cosine is reliable and `across` only gives the side.
    // The clamp keeps acos in its domain for offsets beyond the ends. With major 10, along 5 and a
    // slightly negative across, -60 degrees becomes 300.
    if (major > minor)
        return reduce_to_full_turn(std::copysign(std::acos(std::clamp(along / major, -1.0, 1.0)), across));
    // Here the minor axis is the long one. asin covers only the half with positive `along`, so the
    // other half is mirrored: a sine of 0.5 gives 30 or 150 degrees.
    const double angle = std::asin(std::clamp(across / minor, -1.0, 1.0));
    return reduce_to_full_turn(along < 0.0 ? half_turn - angle : angle);
}

double ellipse_angle_of(const solve_geometry &ellipse, vector2 offset) {
    constexpr double width_of_needle = 1e-4; // as a share of the length
    const auto [thin, thick] =
        std::minmax({std::abs(ellipse.ellipse_major_radius()), std::abs(ellipse.ellipse_minor_radius())});
    if (thin < width_of_needle * thick)
        return angle_along_needle(ellipse, offset);
    if (offset.length() < linear_resolution())
        return 0.0;
    // Each product is the sine, or the cosine, times the product of the radii.
    const auto [major_axis, minor_axis] = ellipse_axes(ellipse);
    // The parameter differs from the geometric angle: for half axes (4, 0) and (0, 2) and offset
    // (4, 2) both products are 8, so the parameter is 45 degrees, although the ray rises at about
    // 27.
    return angle_of(cross(major_axis, offset), cross(offset, minor_axis));
}

} // namespace sketch_solver
