/*
 * Finds pairs of points, one on each of two shapes, that are nearest or joined by a normal, with
 * or without start points. Points, lines and circles have closed forms, each worked out in one
 * order of kinds and exchanged back for the caller. Ellipses and curves go to searches that work
 * through handles. `nearest_points` and `nearest_points_alt` take the same arguments and differ in
 * the pair they seek, through `nearest_pair` and `normal_pair` for the simple kinds.
 */
#include "engine/placement/geometry/closest_points.h"

#include "engine/base/resolution_context.h"
#include "engine/curves/curve_handle.h"
#include "engine/curves/curve_nearest_points.h"
#include "engine/curves/ellipse_nearest_points.h"
#include "engine/curves/ellipse_points.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/geometry/point_pairs.h"

#include <cmath>

namespace sketch_solver {

namespace {

using optional_pair = std::optional<closest_pair>;

/// The kinds that have closed forms. Each pair is worked out with the later kind first.
enum class family { point, line, circle, other };

// The functions below compare these values with `<` and `>`, so the order of the enumerators
// decides which shape is handled first.
family family_of(const solve_geometry &shape) {
    if (shape.kind == GRX_POINT)
        return family::point;
    if (shape.kind == GRX_LINE)
        return family::line;
    return is_circular_kind(shape) ? family::circle : family::other;
}

optional_pair exchanged(const optional_pair &points) {
    if (!points)
        return std::nullopt;
    return closest_pair{points->on_second, points->on_first};
}

// On an empty pair both handles keep what they held.
bool write_pair(const optional_pair &points, curve_handle &on_first, curve_handle &on_second) {
    if (!points)
        return false;
    on_first.set_point(points->on_first);
    on_second.set_point(points->on_second);
    return true;
}

/// `on_rim`, or the point opposite to it if that is strictly nearer to `start`.
vector2 side_nearer(vector2 start, vector2 on_rim, const solve_geometry &circle) {
    const vector2 centre = circle.circle_centre();
    // With centre (0, 0) and `on_rim` (3, 0), a start at (-1, 5) gives -3 and so (-3, 0). A start
    // at (0, 5) gives 0 and keeps (3, 0).
    return dot(start - centre, on_rim - centre) < 0.0 ? 2.0 * centre - on_rim : on_rim;
}

closest_pair circle_and_line(const solve_geometry &circle, const solve_geometry &line) {
    const vector2 centre = circle.circle_centre();
    const vector2 foot = project_point_on_line(centre, line);
    // A line through the centre puts the foot there, which gives no direction to the rim, so the
    // line's normal supplies one. Otherwise, for radius 2 about the origin and the line y = 1, the
    // pair is (0, 2) and (0, 1), not a crossing.
    if ((foot - centre).length() < linear_resolution())
        return {centre + circle.circle_radius() * line.line_direction().perpendicular(), foot};
    return {closest_point_on_circle(foot, circle), foot};
}

closest_pair two_circles(const solve_geometry &first, const solve_geometry &second) {
    const vector2 first_centre = first.circle_centre();
    const vector2 second_centre = second.circle_centre();
    const bool first_centre_on_rim = distance_to_geometry(first_centre, second) < linear_resolution();
    const bool second_centre_on_rim = distance_to_geometry(second_centre, first) < linear_resolution();
    // Each centre then lies on the other circle and serves as the point there: for radius 2 about
    // (0, 0) and (2, 0) the pair is (2, 0) and (0, 0).
    if (first_centre_on_rim && second_centre_on_rim)
        return {second_centre, first_centre};

    // Start on the larger circle, unless its point is the centre of the other, from which no side is nearer.
    if (!first_centre_on_rim && (second_centre_on_rim || first.circle_radius() <= second.circle_radius())) {
        // Take radius 1 about (0, 0) and radius 5 about (3, 0). Starting on the larger gives (-2,
        // 0), then (-1, 0), a gap of 1. Starting on the smaller would give (1, 0), then (-2, 0), a
        // gap of 3.
        const vector2 on_second = closest_point_on_circle(first_centre, second);
        return {closest_point_on_circle(on_second, first), on_second};
    }
    const vector2 on_first = closest_point_on_circle(second_centre, first);
    return {on_first, closest_point_on_circle(on_first, second)};
}

/// Every radius is a common normal; the start point on the larger circle chooses one.
closest_pair concentric_circles(const solve_geometry &first, vector2 first_start,
                                const solve_geometry &second, vector2 second_start) {
    const vector2 guide = first.circle_radius() > second.circle_radius() ? first_start : second_start;
    return {closest_point_on_circle(guide, first), closest_point_on_circle(guide, second)};
}

optional_pair nearest_pair(const solve_geometry &first, vector2 first_start, const solve_geometry &second,
                           vector2 second_start) {
    // The exchanged call has its kinds in the right order, so this recurses at most once.
    if (family_of(first) < family_of(second))
        return exchanged(nearest_pair(second, second_start, first, first_start));

    const bool both_circles = is_circular_kind(first) && is_circular_kind(second);
    optional_pair points;
    if (both_circles && (first.position() - second.position()).length() < linear_resolution())
        points = concentric_circles(first, first_start, second, second_start);
    else
        points = exchanged(closest_points(second, first));

    // If just one shape is a circle, the order of kinds has made it `first`. The closed form
    // ignores the start points, so the side is chosen afterwards.
    if (points && is_circular_kind(first))
        points->on_first = side_nearer(first_start, points->on_first, first);
    if (points && both_circles)
        points->on_second = side_nearer(second_start, points->on_second, second);
    return points;
}

/// The radius of the second circle that, prolonged, touches the first: of the two, the one on the side of
/// `first_start`.
optional_pair normal_pair_of_circles(const solve_geometry &first, std::optional<vector2> first_start,
                                     const solve_geometry &second) {
    const vector2 apart = second.circle_centre() - first.circle_centre();
    const double cosine = first.circle_radius() / apart.length();
    // No tangent reaches the first circle from a centre inside it or on its rim. The negated form
    // also catches the NaN of 0 / 0.
    if (!(cosine < 1.0))
        return std::nullopt;
    const vector2 along = unit_vector(apart);
    const bool on_the_left = first_start && cross(along, *first_start - first.circle_centre()) > 0.0;
    // The product form keeps its accuracy when the cosine is near 1. For radius 3 and centres (0,
    // 0) and (5, 0), cosine 0.6 and sine 0.8 put the touch at (1.8, 2.4) or (1.8, -2.4), where the
    // radius is square to the line from (5, 0).
    const double sine = (on_the_left ? -1.0 : 1.0) * std::sqrt((1.0 - cosine) * (1.0 + cosine));
    const vector2 touch =
        first.circle_centre() + first.circle_radius() * (cosine * along + sine * along.perpendicular());
    return closest_pair{touch, closest_point_on_circle(touch, second)};
}

using curve_search = param_result(const solve_geometry &, curve_handle &, const solve_geometry &,
                                  curve_handle &);

/// One of the two is an ellipse or a curve. The handles are written also when the search fails.
bool search_along_curve(curve_search &search, const solve_geometry &first, const curve_handle &first_start,
                        const solve_geometry &second, const curve_handle &second_start,
                        curve_handle &on_first, curve_handle &on_second) {
    // After the exchange the first shape is ellipse-like. If neither were, the exchange would go
    // on without end, so callers check this beforehand.
    if (!first.is_ellipse_like())
        return search_along_curve(search, second, second_start, first, first_start, on_second, on_first);
    // A start may be a help handle, with displacements and on another copy of the shape.
    point_pair touch{curve_handle(first), curve_handle(second)};
    // The starts are copied into local handles on the shapes given here, `held` included. The
    // results are written after the search, so an output handle may be the same object as a start.
    touch.on_first.set_from_adaptor(first_start);
    touch.on_first.held = first_start.held;
    touch.on_second.set_from_adaptor(second_start);
    touch.on_second.held = second_start.held;
    const bool found = search(first, touch.on_first, second, touch.on_second).found();
    on_first.set_from_adaptor(touch.on_first);
    on_second.set_from_adaptor(touch.on_second);
    return found;
}

/// Without a start point a circle is met on its nearer side, or ahead along a line.
optional_pair normal_pair(const solve_geometry &first, std::optional<vector2> first_start,
                          const solve_geometry &second, std::optional<vector2> second_start) {
    if (family_of(first) < family_of(second))
        return exchanged(normal_pair(second, second_start, first, first_start));
    if (!is_circular_kind(first))
        return exchanged(closest_points(second, first));
    if (is_circular_kind(second))
        return normal_pair_of_circles(first, first_start, second);

    // For a line, the joining segment is square to the line and touches the circle: centre (0, 3),
    // radius 2 and the line y = 0 running towards +x give (2, 3) and (2, 0). A start at (-1, 3)
    // turns this into (-2, 3) and (-2, 0).
    const vector2 on_rim = second.kind == GRX_LINE
                               ? first.circle_centre() + first.circle_radius() * second.line_direction()
                               : closest_point_on_circle(second.point(), first);
    const vector2 chosen = first_start ? side_nearer(*first_start, on_rim, first) : on_rim;
    // The dereference holds because `second` can only be a point or a line here, and
    // `closest_point` has an answer for both.
    return closest_pair{chosen, *closest_point(chosen, second)};
}

} // namespace

// The sign tells the side of the line and flips when its direction is reversed. It is a true
// distance only if the direction has unit length.
double offset_from_line(vector2 point, const solve_geometry &line) {
    return cross(point - line.line_point(), line.line_direction());
}

vector2 project_point_on_line(vector2 point, const solve_geometry &line) {
    const vector2 normal = line.line_direction().perpendicular();
    // The normal enters twice, so it does not matter to which side it points.
    return point - dot(point - line.line_point(), normal) * normal;
}

vector2 closest_point_on_circle(vector2 point, const solve_geometry &circle) {
    const vector2 centre = circle.circle_centre();
    // A point at the centre has no direction to the rim, so callers must deal with that case
    // first, as `circle_and_line` does.
    return centre + circle.circle_radius() * unit_vector(point - centre);
}

/// To the nearest foot, or to an end if that is nearer.
static double free_curve_distance(vector2 point, const solve_geometry &curve) {
    const parameter_range range = curve.parameter_limits();
    const double to_end = std::min((curve.evaluate(range.lower).point - point).length(),
                                   (curve.evaluate(range.upper).point - point).length());
    // A curve may have no foot for this point, and then the nearer end gives the distance.
    const optional_pair nearest = closest_points_by_handles(solve_point(point), curve);
    return nearest ? std::min(to_end, nearest->gap()) : to_end;
}

double distance_to_geometry(vector2 point, const solve_geometry &shape) {
    switch (shape.kind) {
    case GRX_POINT:
        return (shape.point() - point).length();
    case GRX_LINE:
        return std::abs(offset_from_line(point, shape));
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        // Points inside count as positive too: with radius 5, a point 3 from the centre is at
        // distance 2.
        return std::abs((point - shape.circle_centre()).length() - shape.circle_radius());
    case GRX_ELLIPSE:
    case GRX_OFFSET_OF_ELLIPSE:
        return ellipse_distance(point, shape);
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_OFFSET_OF_CURVE:
        return free_curve_distance(point, shape);
    default:
        return 0.0;
    }
}

std::optional<vector2> closest_point(vector2 point, const solve_geometry &shape) {
    switch (family_of(shape)) {
    case family::point:
        return shape.point();
    case family::line:
        return project_point_on_line(point, shape);
    case family::circle:
        return closest_point_on_circle(point, shape);
    default:
        // A curve without an angle parameter gives no point, so callers must test the result
        // unless they know the kind.
        return has_angle_parameter(shape) ? std::optional(ellipse_foot_point(point, shape)) : std::nullopt;
    }
}

optional_pair closest_points(const solve_geometry &first, const solve_geometry &second) {
    // The order is the reverse of that in `nearest_pair`: here the earlier kind comes first, so an
    // ellipse or curve ends up as `second`.
    if (family_of(first) > family_of(second))
        return exchanged(closest_points(second, first));
    if (family_of(second) == family::other) {
        curve_handle on_first(first), on_second(second);
        if (!ellipse_pair_points(second, first, on_second, on_first))
            return std::nullopt;
        return closest_pair{on_first.point(), on_second.point()};
    }
    if (is_circular_kind(first))
        return two_circles(first, second);
    if (first.kind == GRX_LINE && is_circular_kind(second))
        return exchanged(circle_and_line(second, first));
    // What remains is a point with a point, line or circle, or two lines. For two lines the first
    // one's own position is projected onto the second.
    const vector2 place = first.position();
    return closest_pair{place, *closest_point(place, second)};
}

optional_pair closest_points_by_handles(const solve_geometry &first, const solve_geometry &second) {
    curve_handle on_first(first), on_second(second);
    // Shapes and handles are passed in swapped order together, so each handle still belongs to its
    // own shape.
    if (!closest_points_into(second, first, on_second, on_first))
        return std::nullopt;
    return closest_pair{on_first.point(), on_second.point()};
}

bool closest_points_into(const solve_geometry &first, const solve_geometry &second, curve_handle &on_first,
                         curve_handle &on_second) {
    if (first.is_ellipse_like() || second.is_ellipse_like())
        return closest_extremal_pair(first, second, curve_relation::normal, on_first, on_second);
    // No start points are given, so a circle gets its default side.
    return write_pair(normal_pair(first, std::nullopt, second, std::nullopt), on_first, on_second);
}

bool nearest_points(const solve_geometry &first, const curve_handle &first_start,
                    const solve_geometry &second, const curve_handle &second_start, curve_handle &on_first,
                    curve_handle &on_second) {
    if (first.is_ellipse_like() || second.is_ellipse_like())
        return search_along_curve(curve_nearest_points, first, first_start, second, second_start, on_first,
                                  on_second);
    return write_pair(nearest_pair(first, first_start.point(), second, second_start.point()), on_first,
                      on_second);
}

bool nearest_points_alt(const solve_geometry &first, const curve_handle &first_start,
                        const solve_geometry &second, const curve_handle &second_start,
                        curve_handle &on_first, curve_handle &on_second) {
    if (first.is_ellipse_like() || second.is_ellipse_like())
        return search_along_curve(curve_nearest_points_alt, first, first_start, second, second_start,
                                  on_first, on_second);
    // Unlike `nearest_points`, this can fail for two circles: it returns false when one circle's
    // centre is not outside the other, in the order `normal_pair` uses.
    return write_pair(normal_pair(first, first_start.point(), second, second_start.point()), on_first,
                      on_second);
}

} // namespace sketch_solver
