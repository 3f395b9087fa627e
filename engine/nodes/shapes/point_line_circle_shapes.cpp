/*
 * Keeps the raw coordinates of points, lines and circles and answers queries by mapping them
 * through the shape's transform. A shape bound to application geometry must go through
 * read_from_application before its answers mean anything, while a detached one ignores that call.
 * take_current_values bakes the mapped values into the raw ones, so the transforms have to be
 * reset afterwards, or the same motion counts twice.
 */
#include "engine/nodes/shapes/point_line_circle_shapes.h"

#include "engine/placement/geometry/geometry_tests.h"

namespace sketch_solver {

// ---- Point ----

solve_point::solve_point(vector2 place) : solve_geometry(GRX_POINT), raw_point(place) {}

solve_point::solve_point(void *application) : solve_geometry(application, GRX_POINT, false) {}

vector2 solve_point::point(bool current) const { return mapped_point(raw_point, current); }

void solve_point::read_from_application() {
    if (!detached)
        raw_point = application_point(false);
}

void solve_point::take_current_values() { raw_point = point(); }

void solve_point::take_values_from(const solve_geometry &other) { raw_point = other.point(false); }

// ---- Line ----

solve_line::solve_line(vector2 place, vector2 heading)
    : solve_geometry(GRX_LINE), raw_point(place), raw_direction(unit_vector(heading)) {}

solve_line::solve_line(void *application) : solve_geometry(application, GRX_LINE, false) {}

// Delegates to the constructor from values, so the image is detached and does not follow later
// motions of either line.
solve_line::solve_line(const solve_geometry &line, const solve_geometry &mirror)
    : solve_line(mirror_point_in_line(line.line_point(), mirror),
                 mirror_in_line(line.line_direction(), mirror)) {}

vector2 solve_line::line_point(bool current) const { return mapped_point(raw_point, current); }

vector2 solve_line::line_direction(bool current) const { return mapped_direction(raw_direction, current); }

void solve_line::read_from_application() {
    if (detached)
        return;
    // Unmapped answers are stored, because each later query applies the transform itself.
    raw_point = application_line_point(false);
    raw_direction = application_line_direction(false);
}

void solve_line::take_current_values() {
    raw_point = line_point();
    raw_direction = line_direction();
}

void solve_line::take_values_from(const solve_geometry &other) {
    raw_point = other.line_point(false);
    raw_direction = other.line_direction(false);
}

// Clears only the radius offset, for which a line has no use, and leaves the scale in `motion`.
void solve_line_variant::absorb_scale(transform &motion, bool) const { motion.offset_1 = 0.0; }

// ---- Circle ----

solve_circle::solve_circle(vector2 centre, double radius)
    : solve_geometry(GRX_CIRCLE), raw_centre(centre), raw_radius(radius) {}

solve_circle::solve_circle(void *application) : solve_geometry(application, GRX_CIRCLE, false) {}

vector2 solve_circle::circle_centre(bool current) const { return mapped_point(raw_centre, current); }

double solve_circle::circle_radius(bool current) const { return mapped_radius_1(raw_radius, current); }

void solve_circle::read_from_application() {
    if (detached)
        return;
    raw_centre = application_circle_centre(false);
    raw_radius = application_circle_radius(false);
}

// With raw radius 5 and a first offset of 2 the raw radius becomes 7; until the offset is reset,
// queries then answer 9.
void solve_circle::take_current_values() {
    raw_centre = circle_centre();
    raw_radius = circle_radius();
}

} // namespace sketch_solver
