/*
 * Finds fillets through a point by solving a quadratic, for lines and circles. Each pair of
 * supports first yields the centre of the fillet, or its contact with the line, and the ends
 * follow from that. Where supports cross at an angle or differ in kind, the root for the larger
 * circle is taken; between parallels and concentric circles both candidates are equally large, and
 * the former fillet decides. Contacts with circles are verified before they are returned, so a
 * root that does not fit ends as an empty result.
 */
#include "curveops/fillets.h"

#include "model/QEBQZCircle.h"
#include "model/QEBQZLine.h"
#include "model/analytic_intersections.h"

#include <algorithm>

namespace sketch_solver {
namespace {

// Relies on a direction of unit length. On the x axis the foot of (3, 4) is (3, 0).
QEBQZMathPoint foot_on_line(const QEBQZLine &line, const QEBQZMathPoint &point) {
    return line.GetOrigin() + ((point - line.GetOrigin()) * line.GetDirection()) * line.GetDirection();
}

// The fillet is as wide as the strip, so its centre runs on the middle line, and the point fixes
// it up to a sign. For the lines y = 0 and y = 2 and the point (0, 1.6), the radius is 1, `aside`
// 0.6 and `reach` 0.8, so the centre is (0.8, 1) or (-0.8, 1).
std::optional<QEBQZMathPoint> centre_between_parallels(const QEBQZLine &first, const QEBQZLine &second,
                                                       const QEBQZMathPoint &point,
                                                       const former_fillet &former) {
    const QEBQZMathPoint on_first = foot_on_line(first, point), on_second = foot_on_line(second, point);
    const QEBQZMathPoint middle = midpoint(on_first, on_second);
    const double radius = on_first.DistanceTo(on_second) / 2, aside = point.DistanceTo(middle);
    if (!is_usual_radius(radius) || aside > radius + QEBQZTolerance::GetResolution() / 2)
        return std::nullopt;
    // A point a hair outside the strip passes the test above; the clamp then keeps the root real
    // and puts the centre level with the point.
    const double reach = std::sqrt(std::max(0.0, (radius - aside) * (radius + aside)));
    const double ahead = (point - former.centre) * first.GetDirection();
    const bool has_entered = std::abs(ahead) < reach;
    // With a `reach` of 0.8, a former centre 2 behind the point gives -0.8, on the same side as
    // before. One only 0.5 behind means that the point is inside the old circle, and gives 0.8.
    return middle + ((ahead < 0) == has_entered ? -reach : reach) * first.GetDirection();
}

/// Of quadratic x^2 + 2 half_linear x + constant = 0; none for a double root.
std::optional<double> larger_root(double quadratic, double half_linear, double constant) {
    const double discriminant = half_linear * half_linear - quadratic * constant;
    if (std::abs(quadratic) <= QEBEpsilon || !(discriminant > QEBEpsilon))
        return std::nullopt;
    // Giving the root the sign of `quadratic` makes the quotient the larger one for either sign.
    // For x^2 - 6x + 5 the discriminant is 4 and the result (2 + 3) / 1 = 5, not 1.
    return (std::copysign(std::sqrt(discriminant), quadratic) - half_linear) / quadratic;
}

/// A radius is negative when the fillet lies inside its circle.
double signed_radius(const QEBQZCircle &circle, const QEBQZMathPoint &point) {
    return point.DistanceTo(circle.GetCenter()) < circle.GetRadius() ? -circle.GetRadius()
                                                                     : circle.GetRadius();
}

// The radius may be a negative root until `contact_with` rejects it.
struct fillet_circle {
    QEBQZMathPoint centre;
    double radius;
};

// The centre lies on the orbit midway between the circles, and the law of cosines gives its part
// along the ray to the point. For radii 2 and 8 and a point at distance 4, `orbit` is 5, `along` 4
// and `across` 3, and the fillet has radius 3.
std::optional<fillet_circle> between_concentric(const QEBQZCircle &first, const QEBQZCircle &second,
                                                const QEBQZMathPoint &point, const former_fillet &former) {
    const double inner = std::min(first.GetRadius(), second.GetRadius()),
                 outer = std::max(first.GetRadius(), second.GetRadius());
    const double reach = point.DistanceTo(first.GetCenter());
    // At the common centre the ray has no direction, and outside the ring no fillet between the
    // circles can reach the point.
    if (reach <= QEBEpsilon || reach > outer || reach < inner)
        return std::nullopt;
    const QEBQZMathDirection ray = point - first.GetCenter();
    const double orbit = (inner + outer) / 2, along = (outer * inner / reach + reach) / 2;
    const double across = std::sqrt(std::max(0.0, (orbit - along) * (orbit + along)));
    const bool was_left = (ray ^ (former.centre - first.GetCenter())) >= 0;
    const bool has_entered = point.DistanceTo(former.centre) <= former.radius;
    return fillet_circle{first.GetCenter() + along * ray +
                             (was_left != has_entered ? across : -across) * ray.Normal(),
                         (outer - inner) / 2};
}

/// In a frame on the line of centres, the centre of the fillet is linear in its radius.
std::optional<fillet_circle> between_circles(const QEBQZCircle &first, const QEBQZCircle &second,
                                             const QEBQZMathPoint &point) {
    const double radius1 = signed_radius(first, point), radius2 = signed_radius(second, point);
    const double spacing = first.GetCenter().DistanceTo(second.GetCenter());
    const QEBQZMathDirection axis = second.GetCenter() - first.GetCenter();
    const double x = axis * (point - first.GetCenter()), y = axis ^ (point - first.GetCenter());
    // The equations below divide by y, so a point on the line of centres has no answer here.
    if (std::abs(y) <= QEBEpsilon)
        return std::nullopt;
    // The distances of the centre from the two circles' centres are the fillet's radius plus each
    // signed radius. Subtracting their squares leaves x linear in the radius; the condition that
    // the circle passes through the point does the same for y.
    const double x_rate = (radius1 - radius2) / spacing;
    const double x_start = ((radius1 - radius2) * (radius1 + radius2) + spacing * spacing) / (2 * spacing);
    const double y_rate = (radius1 - x * x_rate) / y;
    const double y_start = (radius1 * radius1 + x * x + y * y - 2 * x * x_start) / (2 * y);

    const QEBQZMathVector rate(x_rate, y_rate), to_point(x - x_start, y - y_start);
    // Says that the centre is as far from the point as the radius, with the linear forms put in
    // for the centre.
    const std::optional<double> radius =
        larger_root(1 - rate.SquareNorm(), rate * to_point, -to_point.SquareNorm());
    if (!radius)
        return std::nullopt;
    return fillet_circle{first.GetCenter() + (x_start + x_rate * *radius) * axis +
                             (y_start + y_rate * *radius) * axis.Normal(),
                         *radius};
}

/// Where a fillet touches a circle, if it does.
std::optional<QEBQZMathPoint> contact_with(const QEBQZCircle &circle, double signed_radius,
                                           const fillet_circle &fillet) {
    const QEBQZMathVector between = fillet.centre - circle.GetCenter();
    // For a circle of radius 5 and a fillet of 2, the centres are 7 apart outside, and inside,
    // with -5, they are 3 apart. The quotient below then scales by 5/7 or 5/3, and both end on the
    // circle. Near zero the two circles coincide and have no single contact.
    const double spacing = fillet.radius + signed_radius;
    if (!is_usual_radius(fillet.radius) || std::abs(spacing) <= QEBEpsilon ||
        !(std::abs(between.Norm() - std::abs(spacing)) <= QEBQZTolerance::GetResolution()))
        return std::nullopt;
    return circle.GetCenter() + (signed_radius / spacing) * between;
}

} // namespace

std::optional<fillet_ends> fillet_through(const QEBQZLine &first, const QEBQZLine &second,
                                          const QEBQZMathPoint &point, const former_fillet &former) {
    std::optional<QEBQZMathPoint> centre;
    double on_first = 0, on_second = 0;
    if (ProjectPointOnLine(first.GetOrigin(), first.GetDirection(), second.GetOrigin(), second.GetDirection(),
                           on_first, on_second) != 1) {
        centre = centre_between_parallels(first, second, point, former);
    } else {
        const QEBQZMathPoint corner = first.GetOrigin() + on_first * first.GetDirection();
        const auto [leg1, leg2] = legs_towards(first.GetDirection(), second.GetDirection(), point - corner);
        const QEBQZMathDirection bisector = leg1 + leg2;
        const double cosine = bisector * leg1;
        // At a distance w along the bisector the radius is w times the sine of the half angle,
        // which gives this quadratic in w. Through (1, 2), between the two axes, pass circles of
        // radius 1 and 5; the larger root gives the centre (5, 5). A point on one of the lines
        // gives a double root and so no fillet.
        if (const auto way =
                larger_root(cosine * cosine, -(bisector * (point - corner)), corner.SquareDistanceTo(point)))
            centre = corner + *way * bisector;
    }
    if (!centre)
        return std::nullopt;
    return fillet_ends{foot_on_line(first, *centre), foot_on_line(second, *centre)};
}

// Seen from the foot of the point, a circle through it that touches the line at x has the radius
// (x^2 / height + height) / 2.
std::optional<fillet_ends> fillet_through(const QEBQZCircle &circle, const QEBQZLine &line,
                                          const QEBQZMathPoint &point) {
    const QEBQZMathPoint foot = foot_on_line(line, point);
    const double height = point.DistanceTo(foot);
    // On the line itself there is no upward direction, and the height is a divisor below.
    if (height <= QEBEpsilon)
        return std::nullopt;
    const QEBQZMathDirection up = point - foot;
    const double centre_x = (circle.GetCenter() - foot) * line.GetDirection(),
                 centre_y = (circle.GetCenter() - foot) * up;

    const double radius = signed_radius(circle, point);
    // Puts the radius as a function of x into the condition that the fillet touches the circle;
    // half the linear term is `centre_x`.
    const double quadratic = (radius + centre_y - height) / height;
    const double constant = (radius + height - centre_y) * (radius + centre_y) - centre_x * centre_x;
    const double discriminant = centre_x * centre_x - quadratic * constant;
    if (std::abs(quadratic) <= QEBEpsilon || !(discriminant > QEBEpsilon))
        return std::nullopt;
    // The root takes the sign opposite to `centre_x`, so the two terms add up and x is the larger
    // in size, which means the larger circle. For height 1 and a circle of radius 8 around (-9,
    // 10), it is (42 + 9) / 17 = 3, and the fillet has radius 5.
    const double x = ((centre_x < 0 ? 1 : -1) * std::sqrt(discriminant) - centre_x) / quadratic;

    const QEBQZMathPoint on_line = foot + x * line.GetDirection();
    const double fillet_radius = (x * x / height + height) / 2;
    const auto on_circle = contact_with(circle, radius, {on_line + fillet_radius * up, fillet_radius});
    return on_circle ? std::optional(fillet_ends{*on_circle, on_line}) : std::nullopt;
}

std::optional<fillet_ends> fillet_through(const QEBQZCircle &first, const QEBQZCircle &second,
                                          const QEBQZMathPoint &point, const former_fillet &former) {
    // A solve leaves concentric circles a little apart, and the general formula cannot bear that.
    const bool are_concentric =
        first.GetCenter().DistanceTo(second.GetCenter()) <= QEBQZTolerance::GetSolverResolution();
    const auto fillet = are_concentric ? between_concentric(first, second, point, former)
                                       : between_circles(first, second, point);
    if (!fillet)
        return std::nullopt;
    // The signed radii follow from the point again, so they agree with those that the centre was
    // computed from.
    const auto start = contact_with(first, signed_radius(first, point), *fillet),
               end = contact_with(second, signed_radius(second, point), *fillet);
    return start && end ? std::optional(fillet_ends{*start, *end}) : std::nullopt;
}

} // namespace sketch_solver
