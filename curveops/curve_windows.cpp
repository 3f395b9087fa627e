/*
 * Measures curves for the operations on corners and runs their two-parameter search. A window is
 * made once a curve and its carrier have extents and lie near enough; it refers to both and must
 * not outlive them. Feet and velocities turn a point into a parameter and a side, from which the
 * search starts.
 */
#include "curveops/curve_windows.h"

#include "model/QEBQZExternalCircle.h"
#include "model/QEBQZExternalLine.h"
#include "model/QEBQZNewtonFunction.h"
#include "model/search_range.h"

#include <limits>
#include <numeric>

namespace sketch_solver {

// The order matters: the curve is dereferenced once it is known to be alive, and cast once it is
// known to be a curve.
bool is_live_curve(const QEBQZObjectH &curve) {
    return !curve.Erased() && curve->IsKindOf(QEBQZCurve_Type) && !QEBQZCurveH(curve)->GetSupport().Erased();
}

std::optional<curve_window> window_of(const QEBQZCurve &curve) {
    const QEBQZCurve &carrier = carrier_of(curve);
    const std::optional<QEBCrvLimits> limits = extents_of(curve);
    if (!limits || !extents_of(carrier))
        return std::nullopt;
    // Further out rounding alone exceeds the resolution, and any answer would be chance.
    const double farthest = QEBQZTolerance::GetResolution() / std::numeric_limits<double>::epsilon();
    const QEBQZMathPoint middle = carrier.PointAt(std::midpoint(limits->low, limits->high));
    // Compares squares, which saves a root, and is negated so that a NaN counts as too far out.
    if (!(middle.SquareNorm() <= farthest * farthest))
        return std::nullopt;
    return curve_window{curve, carrier, *limits};
}

std::optional<curve_window> support_window_of(const QEBQZCurve &curve) {
    return window_of(*curve.GetSupport().Get());
}

curve_foot foot_on(const QEBQZCurve &curve, const QEBQZMathPoint &point) {
    double coordinates[2], param = 0;
    point.GetCoord(coordinates);
    // A bounded support counts only within its limits.
    if (curve.IsKindOf(QEBQZCurveBd_Type))
        curve.EvalDistance(point, param);
    else
        curve.GetParamAtPoint(1, coordinates, nullptr, nullptr, &param, nullptr);
    // The point is evaluated from the parameter, so the two agree even where the foot was held at
    // a limit.
    return {param, curve.PointAt(param)};
}

// Not of unit length; callers that need a mere direction normalise it.
QEBQZMathVector velocity_at(const QEBQZCurve &curve, double param) {
    double velocity[2] = {};
    curve.ParametricEvaluator(param, nullptr, velocity, nullptr, nullptr);
    return QEBQZMathVector(velocity);
}

bool solve_on(const QEBQZCurve &first, const QEBQZCurve &second, QEBQZNewtonFunction &&function,
              double allowed, param_pair &params) {
    const auto range1 = search_range::of(first), range2 = search_range::of(second);
    if (!range1 || !range2)
        return false;
    const param_pair low{range1->low(), range2->low()}, high{range1->high(), range2->high()};
    param_pair found{};
    double value = 0, gradient[2], hessian[4];
    // The function is evaluated again at the result, because a search that ends without an error
    // may still have settled away from zero.
    if (FAILED(function.Solve(params.data(), low.data(), high.data(), found.data())) ||
        FAILED(function.Evaluate(found.data(), &value, gradient, hessian)) || !(value <= allowed))
        return false;
    // Written after the last test, so a failure leaves the caller's starting values in place.
    params = {range1->brought_back(found[0]), range2->brought_back(found[1])};
    return true;
}

double own_parameter(const QEBQZCurve &carrier, double plain) {
    if (carrier.IsA(QEBQZExternalLine_Type))
        static_cast<const QEBQZExternalLine &>(carrier).GetExternalParam(1, &plain);
    else if (carrier.IsA(QEBQZExternalCircle_Type))
        static_cast<const QEBQZExternalCircle &>(carrier).GetExternalParam(1, &plain);
    return plain;
}

} // namespace sketch_solver
