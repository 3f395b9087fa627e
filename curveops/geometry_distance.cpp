#include "curveops/geometry_distance.h"

#include "curveops/curve_windows.h"
#include "host/curve_meetings.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircle.h"
#include "model/QEBQZConic.h"
#include "model/QEBQZLine.h"
#include "model/QEBQZNewtonFunction.h"
#include "model/QEBQZTolerance.h"
#include "model/analytic_intersections.h"
#include "model/curve_arithmetic.h"
#include "model/curve_overlaps.h"
#include "model/curve_samples.h"
#include "model/search_range.h"

#include <algorithm>
#include <array>
#include <optional>
#include <vector>

using namespace sketch_solver;

namespace {

/// In this order the workers take their operands.
enum class shape { point, line, circle, ellipse, other_curve };

/// One of the two geometries that are measured.
struct operand {
    shape kind = shape::point;
    QEBQZMathPoint position; ///< Of a point; the centre of a circle.
    QEBQZCurveH curve;
    QEBQZCurveH support;
    std::optional<double> help;

    QEBQZMathPoint point_at(double param) const {
        return kind == shape::point ? position : support->PointAt(param);
    }
};

struct measure {
    HRESULT status = S_OK;
    double distance = 0;
    param_pair params{};
};

std::optional<operand> operand_of(const QEBQZGeometryH &geometry, const double *help) {
    if (geometry.Erased())
        return std::nullopt;
    operand result;
    if (geometry->IsA(QEBQZCartesianPoint_Type)) {
        result.position = QEBQZCartesianPointH(geometry)->GetPoint();
        return result;
    }
    if (!geometry->IsKindOf(QEBQZCurve_Type))
        return std::nullopt;

    result.curve = geometry;
    result.support = result.curve->GetSupport();
    if (result.support.Erased() || (help && !std::isfinite(*help)))
        return std::nullopt;
    if (help)
        result.help = *help;
    if (result.support->IsKindOf(QEBQZLine_Type)) {
        result.kind = shape::line;
    } else if (result.support->IsKindOf(QEBQZEllipse_Type)) {
        result.kind = result.support->IsKindOf(QEBQZCircle_Type) ? shape::circle : shape::ellipse;
        result.position = QEBQZEllipseH(result.support)->GetCenter();
    } else {
        result.kind = shape::other_curve;
    }
    return result;
}

// ==== Along a direction ====

/// The two parameters at which an ellipse reaches farthest along `direction` and against it.
std::vector<double> ellipse_extremes(const QEBQZEllipseH &ellipse, const QEBQZMathDirection &direction) {
    const QEBQZMathDirection &axis = ellipse->GetDirection();
    const double ahead = std::atan2(ellipse->GetMinorRadius() * (axis ^ direction),
                                    ellipse->GetMajorRadius() * (axis * direction));
    return {own_parameter(*ellipse.Get(), within_turn(ahead)),
            own_parameter(*ellipse.Get(), within_turn(ahead + QEBPI))};
}

/// The samples at which a curve turns back along `direction`; its two ends if it never does.
std::vector<double> turning_samples(const QEBQZCurve &curve, const QEBQZMathDirection &direction) {
    curve_samples samples;
    if (FAILED(samples.take_coarse(curve)))
        return {};
    const int last = samples.size() - 1;
    const auto rises_to = [&](int index) {
        return (samples.point(index) - samples.point(index - 1)) * direction > 0;
    };
    std::vector<double> params;
    if (curve.IsClosed() && rises_to(last) != rises_to(1)) {
        // A search may be unable to pass the seam, so it starts on the side where the turn is.
        double tangent[2];
        curve.ParametricEvaluator(samples.param(0), nullptr, tangent, nullptr, nullptr);
        const bool has_turned = (QEBQZMathVector(tangent) * direction > 0) == rises_to(1);
        params.push_back(samples.param(has_turned ? last : 0));
    }
    for (int i = 1; i < last; ++i)
        if (rises_to(i) != rises_to(i + 1))
            params.push_back(samples.param(i));
    return params.empty() ? std::vector{samples.param(0), samples.param(last)} : params;
}

/// A parabola and a hyperbola run on for thousands. Nobody measures so far from a drawn arc, or from its
/// apex, that neither the arc is as long nor a drawing as large.
bool is_far_beyond_arc(const operand &curve, double param) {
    double low = 0, high = 0;
    if (!curve.support->IsKindOf(QEBQZConic_Type) || FAILED(curve.curve->GetParamExtents(&low, &high)))
        return false;
    const double size_of_drawing = 0.01 * QEBQZTolerance::GetModelSize();
    const double length = curve.point_at(low).DistanceTo(curve.point_at(high));
    const double nearest = std::clamp(param, std::min(low, 0.0), std::max(high, 0.0));
    return curve.point_at(param).DistanceTo(curve.point_at(nearest)) > std::max(length, size_of_drawing);
}

std::vector<double> searched_extremes(const operand &curve, const QEBQZMathDirection &direction) {
    const auto range = search_range::of(*curve.support.Get());
    if (!range)
        return {};
    const double low = range->low(), high = range->high();
    QEBQZLineDistanceFunction height(QEBQZMathO, curve.support, direction, STOP_WHEN_SETTLED);
    std::vector<double> extremes;
    for (const double start :
         curve.help ? std::vector{*curve.help} : turning_samples(*curve.support.Get(), direction))
        if (double found = start; SUCCEEDED(height.Solve(&start, &low, &high, &found)) &&
                                  (curve.help || !is_far_beyond_arc(curve, found)))
            extremes.push_back(range->brought_back(found));
    return extremes;
}

/// Where an operand may be touched by a measure along `direction`. Help leaves one place.
std::vector<double> extremes_along(const operand &geometry, const QEBQZMathDirection &direction) {
    if (geometry.kind == shape::point)
        return {0};
    if (geometry.kind == shape::other_curve)
        return searched_extremes(geometry, direction);

    const std::vector<double> extremes = ellipse_extremes(geometry.support, direction);
    if (!geometry.help)
        return extremes;
    const QEBQZMathPoint wanted = geometry.point_at(*geometry.help);
    const double nearer = std::ranges::min(
        extremes, {}, [&](double param) { return wanted.SquareDistanceTo(geometry.point_at(param)); });
    // Help that is right already comes back as it was given, on whichever turn.
    const bool is_help =
        std::abs(nearest_repeat(nearer, *geometry.help, QEB2PI) - *geometry.help) <= QEBEpsilon;
    return {is_help ? *geometry.help : nearer};
}

/// The least gap along `direction` between a place on the first operand and an extreme of the second.
measure nearest_pair_along(const operand &first, const std::vector<double> &places, const operand &second,
                           const QEBQZMathDirection &direction) {
    measure best{E_FAIL, QEBdoubleMax};
    const std::vector<double> extremes = extremes_along(second, direction);
    for (const double param1 : places) {
        for (const double param2 : extremes) {
            const double gap = std::abs((second.point_at(param2) - first.point_at(param1)) * direction);
            // Rounding must not decide between pairs that are equally near.
            if (gap < best.distance - QEBEpsg)
                best = {S_OK, gap, {param1, param2}};
        }
    }
    if (SUCCEEDED(best.status))
        best.distance = distance_from_square(best.distance * best.distance);
    return best;
}

measure along_direction(const operand &first, const operand &second, const QEBQZMathDirection &direction) {
    if (first.kind == shape::line || second.kind == shape::line)
        return {E_INVALIDARG};
    return nearest_pair_along(first, extremes_along(first, direction), second, direction);
}

// ==== Closed forms ====

/// A point or a circle against a circle is measured along the line of centres.
measure EvalDistanceCircleCircle(const operand &first, const operand &circle) {
    QEBQZMathVector ray = circle.position - first.position;
    const bool first_is_circle = first.kind == shape::circle;
    if (first_is_circle &&
        QEBQZCircleH(circle.support)->GetRadius() > QEBQZCircleH(first.support)->GetRadius())
        ray = -ray;

    // About a common centre every ray serves: take the one that is asked for.
    if (ray.SquareNorm() < QEBQZTolerance::GetResolution2()) {
        const operand &helped = first.help ? first : circle;
        if (helped.help)
            ray = helped.point_at(*helped.help) - helped.position;
    }
    return along_direction(first, circle, ray);
}

measure EvalDistancePointCurve(const operand &point, const operand &curve) {
    if (curve.kind == shape::circle && curve.help)
        return EvalDistanceCircleCircle(point, curve);
    double coordinates[2];
    point.position.GetCoord(coordinates);
    const double *initial = curve.help && curve.kind != shape::line ? &*curve.help : nullptr;
    measure result;
    // The support of an arc counts only within its limits.
    if (!initial && curve.support->IsKindOf(QEBQZCurveBd_Type))
        result.distance = curve.support->EvalDistance(point.position, result.params[1]);
    else
        result.status = curve.support->GetParamAtPoint(1, coordinates, initial, &result.distance,
                                                       &result.params[1], nullptr);
    return result;
}

QEBQZMathPoint middle_of(const operand &line) {
    double low = 0, high = 0;
    line.curve->GetParamExtents(&low, &high);
    return line.point_at((low + high) / 2);
}

measure EvalDistanceLineLine(const operand &first, const operand &second) {
    const QEBQZLineH line1 = first.support, line2 = second.support;
    measure result;
    if (SpecialAngle(line1, line2, QEBQZTolerance::GetAngle(0)) == RELATION_PARALLEL) {
        const QEBQZMathPoint between = midpoint(middle_of(first), middle_of(second));
        result.distance =
            line1->EvalDistance(between, result.params[0]) + line2->EvalDistance(between, result.params[1]);
    } else {
        int count = 0;
        result.status = IntersectionLineLine(line1, line2, count, result.params[0], result.params[1]);
        result.params = {own_parameter(*line1.Get(), result.params[0]),
                         own_parameter(*line2.Get(), result.params[1])};
    }
    return result;
}

/// Along the normal of the line; but without help a line that cuts the circle is at distance 0.
measure EvalDistanceLineCircle(const operand &line, const operand &circle) {
    if (!line.help && !circle.help) {
        const double touching = QEBQZTolerance::GetSolverResolution();
        int count = 0;
        double on_circle[2], on_line[2];
        IntersectionCirLine(circle.support, line.support, count, on_circle, on_line, &touching);
        if (count == 2)
            return {S_OK, 0, {own_parameter(*line.support.Get(), on_line[0]), on_circle[0]}};
    }
    double foot = 0;
    line.support->EvalDistance(circle.position, foot);
    return nearest_pair_along(line, {foot}, circle, QEBQZLineH(line.support)->GetDirection().Normal());
}

// ==== Searches ====

measure EvalDistanceCurveCurve(const operand &first, const operand &second, const param_pair &start,
                               newton_stop stop) {
    const auto range1 = search_range::of(*first.support.Get()),
               range2 = search_range::of(*second.support.Get());
    if (!range1 || !range2)
        return {E_FAIL};
    const param_pair low{range1->low(), range2->low()}, high{range1->high(), range2->high()};
    param_pair found{};
    QEBQZIntersectionFunction gap(first.support, second.support, stop);
    if (const HRESULT status = gap.Solve(start.data(), low.data(), high.data(), found.data()); FAILED(status))
        return {status};
    found = {range1->brought_back(found[0]), range2->brought_back(found[1])};
    return {S_OK, first.point_at(found[0]).DistanceTo(second.point_at(found[1])), found};
}

/// The operand without help starts at its point nearest to the help point of the other.
measure search_from_help(const operand &first, const operand &second) {
    const auto start_on = [](const operand &curve, const operand &other) {
        double param = curve.help.value_or(0);
        if (!curve.help)
            curve.support->EvalDistance(other.point_at(*other.help), param);
        return param;
    };
    return EvalDistanceCurveCurve(first, second, {start_on(first, second), start_on(second, first)},
                                  STOP_WHEN_SETTLED);
}

/// Starts for a line and a curve: where the samples come nearest to the line, and where they cross it.
std::vector<param_pair> InitDistanceLineCurve(const QEBQZLine &line, const curve_samples &samples) {
    const auto along = [&](int index) {
        return (samples.point(index) - line.GetOrigin()) * line.GetDirection();
    };
    const auto aside = [&](int index) {
        return (samples.point(index) - line.GetOrigin()) ^ line.GetDirection();
    };
    const int last = samples.size() - 1;
    std::vector<param_pair> starts;
    for (int i = 0; i <= last; ++i) {
        const double here = aside(i), before = aside(std::max(i - 1, 0)),
                     after = aside(std::min(i + 1, last));
        if (std::abs(here) <= std::abs(before) && std::abs(here) <= std::abs(after))
            starts.push_back({along(i), samples.param(i)});
        if (here * after < 0) {
            const double ratio = here / (here - after);
            starts.push_back({std::lerp(along(i), along(i + 1), ratio),
                              std::lerp(samples.param(i), samples.param(i + 1), ratio)});
        }
    }
    return starts;
}

/// Whether no neighbouring pair of samples is nearer together than the pair (i, j).
bool is_local_minimum(const curve_samples &first, int i, const curve_samples &second, int j) {
    // By more than rounding: with extra digits in its registers, a processor finds a pair nearer than itself.
    const double here = (1 - QEBEpsg) * first.point(i).SquareDistanceTo(second.point(j));
    for (int k = std::max(i - 1, 0); k <= std::min(i + 1, first.size() - 1); ++k)
        for (int l = std::max(j - 1, 0); l <= std::min(j + 1, second.size() - 1); ++l)
            if (first.point(k).SquareDistanceTo(second.point(l)) < here)
                return false;
    return true;
}

curve_chord chord_before(const QEBQZCurve &curve, const curve_samples &samples, int index) {
    return {curve,
            samples.point(index - 1),
            samples.point(index),
            {samples.param(index - 1), samples.param(index)}};
}

/// Starts for two curves: where their samples come nearest, and where their chords cross.
std::vector<param_pair> InitDistanceCurveCurve(const QEBQZCurve &curve1, const curve_samples &samples1,
                                               const QEBQZCurve &curve2, const curve_samples &samples2) {
    std::vector<param_pair> starts;
    for (int i = 0; i < samples1.size(); ++i) {
        for (int j = 0; j < samples2.size(); ++j) {
            if (is_local_minimum(samples1, i, samples2, j))
                starts.push_back({samples1.param(i), samples2.param(j)});
            param_pair crossing{};
            if (i > 0 && j > 0 &&
                IntersectionSegmentSegment(chord_before(curve1, samples1, i),
                                           chord_before(curve2, samples2, j), 0,
                                           crossing.data()) == CHORDS_CROSS)
                starts.push_back(crossing);
        }
    }
    return starts;
}

/// The least distance: the best of the searches from every promising start.
measure search_everywhere(const operand &first, const operand &second) {
    curve_samples samples1, samples2;
    if (const HRESULT status = samples2.take_coarse(*second.support.Get()); FAILED(status))
        return {status};
    std::vector<param_pair> starts;
    if (first.kind == shape::line)
        starts = InitDistanceLineCurve(*QEBQZLineH(first.support).Get(), samples2);
    else if (SUCCEEDED(samples1.take_coarse(*first.support.Get())))
        starts = InitDistanceCurveCurve(*first.support.Get(), samples1, *second.support.Get(), samples2);

    measure best{E_FAIL, QEBdoubleMax};
    for (const param_pair &start : starts) {
        const measure found = EvalDistanceCurveCurve(first, second, start, STOP_WHEN_NO_BETTER);
        if (SUCCEEDED(found.status) && found.distance < best.distance)
            best = found;
    }
    return best;
}

/// The least distance by the host's own measure, which minds corners and the smallest waves.
measure EvalDistanceBodies(const operand &first, const operand &second) {
    if (first.kind == shape::point)
        return EvalDistancePointCurve(
            first, {second.kind, second.position, second.curve, second.support, std::nullopt});
    const auto window1 = window_of(*first.support.Get()), window2 = window_of(*second.support.Get());
    place_pair nearest;
    const auto search = [&] {
        const host_view view1(window1->curve, window1->limits), view2(window2->curve, window2->limits);
        nearest = nearest_places({&view1.range(), 1}, {&view2.range(), 1});
    };
    if (!window1 || !window2 || !in_host_context(search))
        return {E_FAIL};
    return {S_OK,
            distance_from_square(nearest.gap() * nearest.gap()),
            {nearest.first.param, nearest.second.param}};
}

// ==== Dispatch ====

bool is_chain(const operand &geometry) {
    return !geometry.curve.IsNull() &&
           (geometry.curve->IsKindOf(QEBQZCCVBd_Type) || geometry.curve->IsKindOf(QEBQZPolylineBd_Type));
}

/// The shape of `first` does not come after that of `second`.
measure measure_ordered(const operand &first, const operand &second, const double *direction) {
    const bool has_line = first.kind == shape::line || second.kind == shape::line;
    if ((is_chain(first) || is_chain(second)) && (!direction || has_line))
        return EvalDistanceBodies(first, second);
    if (first.kind == shape::line && second.kind == shape::line)
        return EvalDistanceLineLine(first, second);
    if (direction)
        return along_direction(first, second, QEBQZMathDirection(direction));
    if (second.kind == shape::point)
        return {S_OK, first.position.DistanceTo(second.position)};
    if (first.kind == shape::point)
        return EvalDistancePointCurve(first, second);
    if (second.kind == shape::circle)
        return first.kind == shape::line ? EvalDistanceLineCircle(first, second)
                                         : EvalDistanceCircleCircle(first, second);
    if (first.help || second.help)
        return search_from_help(first, second);
    return second.kind == shape::other_curve ? EvalDistanceBodies(first, second)
                                             : search_everywhere(first, second);
}

} // namespace

HRESULT EvalDistance(const QEBQZGeometryH &first, const QEBQZGeometryH &second, const double *direction,
                     const double *help1, const double *help2, double &distance, double &param1,
                     double &param2) {
    const auto operand1 = operand_of(first, help1), operand2 = operand_of(second, help2);
    param1 = param2 = 0;
    if (!operand1 || !operand2)
        return E_INVALIDARG;
    if (std::ranges::any_of(std::array{operand1->curve, operand2->curve}, [](const QEBQZCurveH &curve) {
            return !curve.IsNull() && !support_window_of(*curve.Get());
        }))
        return E_FAIL;

    const bool is_exchanged = operand2->kind < operand1->kind;
    const measure result = is_exchanged ? measure_ordered(*operand2, *operand1, direction)
                                        : measure_ordered(*operand1, *operand2, direction);
    if (SUCCEEDED(result.status)) {
        distance = result.distance;
        param1 = result.params[is_exchanged ? 1 : 0];
        param2 = result.params[is_exchanged ? 0 : 1];
    }
    return result.status;
}
