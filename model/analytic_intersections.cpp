/*
 * Computes where lines, circles and hyperbolas meet from closed formulas, and finds a point just
 * inside the corner of two joined curves. The intersections report parameters on each curve rather
 * than points. They set `count` to 0 first, then give E_INVALIDARG for missing arguments, S_FALSE
 * when nothing meets and S_OK otherwise. `count` can also be the marker `SAME_LINE` or
 * `SAME_CIRCLE`, so a caller must check for it before using `count` as a number of points.
 */
#include "model/analytic_intersections.h"

#include "host/math_values.h"
#include "model/QEBQZCircle.h"
#include "model/QEBQZCurveBd.h"
#include "model/QEBQZExternalCircle.h"
#include "model/QEBQZHyperbola.h"
#include "model/QEBQZLine.h"
#include "model/QEBQZMathEquation.h"
#include "model/QEBQZTolerance.h"
#include "model/curve_arithmetic.h"

#include <optional>

using namespace sketch_solver;

namespace {

double tolerance_or_default(const double *tolerance) {
    return tolerance ? *tolerance : QEBQZTolerance::GetResolution();
}

// Only the direction of `ray` matters, so callers may pass a vector of any length from the centre.
double param_towards(const QEBQZCircleH &circle, const QEBQZMathVector &ray) {
    return circle->GetDirection().AngleTo(ray);
}

// Turns parameters of the plain circle into those of the external one and drops the points that
// are not on it. `count` must be at least 1 on entry.
void keep_on_external_circle(const QEBQZExternalCircle &circle, int &count, double *circle_params,
                             double *line_params) {
    const auto plain_point = [&](int index) {
        double point[2];
        circle.QEBQZCircle::ParametricEvaluator(circle_params[index], point, nullptr, nullptr, nullptr);
        return QEBQZMathPoint(point);
    };
    // A host may answer with the nearest point of its arc for one beyond it.
    const QEBQZMathPoint crossings[] = {plain_point(0), plain_point(count - 1)};
    // Overwrites the parameters in place, which is why the plain points had to be computed before.
    circle.GetExternalParam(static_cast<unsigned long>(count), circle_params);
    double low = 0, high = 0;
    if (FAILED(circle.GetParamExtents(&low, &high)))
        return;
    // The survivors move to the front of the same arrays: if the first of two is dropped, the
    // second lands at index 0.
    const int found = std::exchange(count, 0);
    for (int i = 0; i < found; ++i) {
        if (low <= circle_params[i] && circle_params[i] <= high &&
            circle.PointAt(circle_params[i]).DistanceTo(crossings[i]) <= QEBQZTolerance::GetResolution()) {
            circle_params[count] = circle_params[i];
            line_params[count++] = line_params[i];
        }
    }
}

/// The point a short way into `curve` from its begin or its end; none on a curve without extent.
std::optional<QEBQZMathPoint> point_near_end(const QEBQZCurveBdH &curve, bool at_end, const double *length) {
    double low = 0, high = 0;
    if (curve->GetParamExtents(&low, &high) < 0 || !(low < high))
        return std::nullopt;
    // With a negative sense the curve begins at its high parameter. For 0 to 8 and sense -1, the
    // begin is at 8 and the eighth at 7.
    const bool from_low = (curve->GetSense() > 0) != at_end;
    const double joint = from_low ? low : high;
    const double inwards = from_low ? 1 : -1;
    const double eighth = joint + inwards * (high - low) / 8;

    double eighth_length = 0, at_length = 0;
    const bool length_is_less = length && *length > 0 &&
                                curve->GetLengthAtParam(joint, eighth, &eighth_length) >= 0 &&
                                *length < std::abs(eighth_length);
    // The length is signed, as it has to lead into the curve. If this fails, the eighth serves
    // instead.
    if (length_is_less && curve->GetParamAtLength(joint, inwards * *length, &at_length) >= 0)
        return curve->PointAt(at_length);
    return curve->PointAt(eighth);
}

} // namespace

int ProjectPointOnLine(const QEBQZMathPoint &origin1, const QEBQZMathDirection &direction1,
                       const QEBQZMathPoint &origin2, const QEBQZMathDirection &direction2, double &param1,
                       double &param2) {
    const QEBQZMathVector between = origin2 - origin1;
    // Crossing both line equations with one direction removes the other unknown. From (0, 0) along
    // (1, 0) and from (3, -2) along (0, 1), the sine is 1 and the parameters are 3 and 2, both at
    // (3, 0).
    if (const double sine = direction1 ^ direction2; std::abs(sine) > QEBEpsg) {
        param1 = (between ^ direction2) / sine;
        param2 = (between ^ direction1) / sine;
        return 1;
    }
    // Parallel lines have no single crossing, so each parameter marks the point of its line
    // nearest to (0, 0). They are written even when the result is 0.
    param1 = -(direction1 * origin1);
    param2 = -(direction2 * origin2);
    // The offset is judged by its angle to the line: with origins 10 apart, the lines count as one
    // below a gap of 1e-7.
    const bool are_distinct = between.SquareNorm() >= QEBEpsg &&
                              std::abs(between ^ direction1) >= QEBQZTolerance::GetAngle(0) * between.Norm();
    return are_distinct ? 0 : SAME_LINE;
}

HRESULT IntersectionLineLine(const QEBQZLineH &first, const QEBQZLineH &second, int &count, double &param1,
                             double &param2) {
    count = 0;
    if (first.IsNull() || second.IsNull())
        return E_INVALIDARG;
    count = ProjectPointOnLine(first->GetOrigin(), first->GetDirection(), second->GetOrigin(),
                               second->GetDirection(), param1, param2);
    return count == 0 ? S_FALSE : S_OK;
}

HRESULT IntersectionCirLine(const QEBQZCircleH &circle, const QEBQZLineH &line, int &count,
                            double *circle_params, double *line_params, const double *tolerance) {
    count = 0;
    if (circle.IsNull() || line.IsNull() || !circle_params || !line_params)
        return E_INVALIDARG;
    const double radius = circle->GetRadius();
    const QEBQZMathDirection &direction = line->GetDirection();
    const QEBQZMathVector to_origin = line->GetOrigin() - circle->GetCenter();
    // The line's parameter nearest to the centre.
    const double foot = -(to_origin * direction);
    const double clearance = std::abs(to_origin ^ direction) - radius;
    const double touching = tolerance_or_default(tolerance);
    if (clearance > touching)
        return S_FALSE;

    // Within the tolerance on either side the line touches, and gives one point instead of two
    // that nearly coincide.
    if (clearance >= -touching) {
        line_params[count++] = foot;
    } else {
        // The point farther from the line's origin comes first.
        const double half_chord = std::sqrt(-(2 * radius + clearance) * clearance);
        const double outwards = foot <= 0 ? -half_chord : half_chord;
        line_params[count++] = foot + outwards;
        line_params[count++] = foot - outwards;
    }
    for (int i = 0; i < count; ++i)
        circle_params[i] = param_towards(circle, to_origin + line_params[i] * direction);
    if (circle->IsA(QEBQZExternalCircle_Type))
        keep_on_external_circle(*QEBQZExternalCircleH(circle).Get(), count, circle_params, line_params);
    return count == 0 ? S_FALSE : S_OK;
}

HRESULT IntersectionCirCir(const QEBQZCircleH &first, const QEBQZCircleH &second, int &count, double *params1,
                           double *params2, const double *tolerance) {
    count = 0;
    if (first.IsNull() || second.IsNull() || !params1 || !params2)
        return E_INVALIDARG;
    const double radius1 = first->GetRadius(), radius2 = second->GetRadius();
    const QEBQZMathVector between = second->GetCenter() - first->GetCenter();
    const double spacing = between.Norm();
    const double touching = tolerance_or_default(tolerance);
    // Tested first, because equal circles would also pass as touching from inside. No parameters
    // are written.
    if (spacing < touching && std::abs(radius1 - radius2) < touching) {
        count = SAME_CIRCLE;
        return S_OK;
    }

    const auto add_point = [&](const QEBQZMathVector &ray1, const QEBQZMathVector &ray2) {
        params1[count] = param_towards(first, ray1);
        params2[count] = param_towards(second, ray2);
        ++count;
    };
    // Touching from outside: the point lies between the centres, so the rays are opposite.
    if (std::abs(spacing - (radius1 + radius2)) <= touching) {
        add_point(between, -between);
    } else if (std::abs(spacing - std::abs(radius1 - radius2)) <= touching) {
        // Touching from inside: seen from both centres, the point lies in the direction from the
        // larger circle's centre to the smaller's.
        const QEBQZMathVector towards_smaller = radius1 > radius2 ? between : -between;
        add_point(towards_smaller, towards_smaller);
    } else if (spacing < radius1 + radius2 && spacing > std::abs(radius1 - radius2)) {
        double angles[2];
        // Points at `radius1` from the first centre and `radius2` from the second satisfy an
        // equation in cosine and sine. With both radii 5 and centres 6 apart along x, it reads -60
        // cos + 36 = 0, so the points are (3, 4) and (3, -4) from the first centre.
        const double power = (spacing - radius2) * (spacing + radius2) + radius1 * radius1;
        if (QEBQZMathCosSin(-2 * radius1 * between.GetX(), -2 * radius1 * between.GetY(), power, angles[0],
                            angles[1]) == TWO_ANGLES) {
            for (const double angle : angles) {
                const QEBQZMathVector ray = radius1 * QEBQZMathVector(std::cos(angle), std::sin(angle));
                add_point(ray, ray - between);
            }
        }
    }
    return count == 0 ? S_FALSE : S_OK;
}

HRESULT IntersectionHyperbolaLine(const QEBQZHyperbolaH &hyperbola, const double *point1,
                                  const double *point2, int &count, double *params) {
    count = 0;
    if (hyperbola.IsNull() || !point1 || !point2 || !params)
        return E_INVALIDARG;
    // A quadratic in the exponential of the parameter.
    const QEBQZMathVector along = QEBQZMathPoint(point2) - QEBQZMathPoint(point1);
    // With w the exponential of the parameter, twice the offset from the centre is (real +
    // imaginary) * w + (real - imaginary) / w. Setting its cross product with the line to zero and
    // multiplying by w gives the quadratic. For unit radii and the line x = 2 it is w² - 4w + 1 =
    // 0.
    const QEBQZMathVector real = hyperbola->GetRadius() * hyperbola->GetDirection();
    const QEBQZMathVector imaginary = hyperbola->GetImagRadius() * hyperbola->GetDirection().Normal();
    double roots[2];
    const int found = QEBQZMathEquation2(roots, (real + imaginary) ^ along,
                                         2 * ((hyperbola->GetCenter() - QEBQZMathPoint(point1)) ^ along),
                                         (real - imaginary) ^ along);
    // An exponential is positive; other roots belong to no point of this branch.
    for (int i = 0; i < found; ++i)
        if (roots[i] > 0)
            params[count++] = std::log(roots[i]);
    return count == 0 ? S_FALSE : S_OK;
}

HRESULT IntersectionHyperbolaLine(const QEBQZHyperbolaH &hyperbola, const QEBQZLineH &line, int &count,
                                  double *hyperbola_params, double *line_params) {
    count = 0;
    if (line.IsNull() || !line_params)
        return E_INVALIDARG;
    double origin[2], ahead[2];
    line->GetOrigin().GetCoord(origin);
    (line->GetOrigin() + line->GetDirection()).GetCoord(ahead);
    // The two points only fix the direction, so the line is not cut off at them. This call also
    // checks the remaining arguments.
    const HRESULT status = IntersectionHyperbolaLine(hyperbola, origin, ahead, count, hyperbola_params);
    for (int i = 0; i < count; ++i)
        line->EvalDistance(hyperbola->PointAt(hyperbola_params[i]), line_params[i]);
    return status;
}

HRESULT EvalCommonPoint(const QEBQZCurveBdH &first, const QEBQZCurveBdH &second, double *point,
                        const double *length) {
    if (first.IsNull() || second.IsNull() || !point)
        return E_INVALIDARG;
    const auto end_of = [](const QEBQZCurveBdH &curve, bool at_end) {
        return at_end ? curve->GetEnd() : curve->GetBegin();
    };
    // The first pair of ends that coincides decides, begins before ends. If a point near it cannot
    // be found, no other pair is tried.
    for (const bool at_end1 : {false, true}) {
        for (const bool at_end2 : {false, true}) {
            if (end_of(first, at_end1).SquareDistanceTo(end_of(second, at_end2)) >=
                QEBQZTolerance::GetResolution2())
                continue;
            const auto on_first = point_near_end(first, at_end1, length);
            const auto on_second = point_near_end(second, at_end2, length);
            if (!on_first || !on_second)
                return E_FAIL;
            // Not the joint itself: two lines of length 8 from (0, 0) along x and y, without a
            // `length`, give (1, 0) and (0, 1), and so (0.5, 0.5).
            midpoint(*on_first, *on_second).GetCoord(point);
            return S_OK;
        }
    }
    return E_FAIL;
}
