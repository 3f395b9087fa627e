/*
 * Solves small geometric problems on curves, such as nearest points, intersections and fillet
 * centres, by a Newton iteration kept inside a box. `Solve` runs the loop: it asks the problem's
 * `Evaluate` for value, gradient and matrix, lets `Step` propose the next point, clamps that to
 * the box and evaluates again. Problems about the gap between two moving points share
 * `evaluate_gap`. When a descent is wanted, both sides take part: `Evaluate` replaces a matrix
 * that could lead uphill, and `Solve` halves steps that fail to lower the value. The iteration
 * state is local to `Solve`.
 */
#include "model/QEBQZNewtonFunction.h"

#include "host/math_values.h"

#include <algorithm>
#include <cmath>
#include <optional>

using namespace sketch_solver;

namespace {

constexpr int max_unknowns = 2;
constexpr int max_steps = 100;
constexpr int max_halvings = 40;
constexpr double singular_pivot = 1e-72;

/// A point of a curve with its first two derivatives.
struct curve_jet {
    QEBQZMathPoint point;
    QEBQZMathVector first;
    QEBQZMathVector second;
};

curve_jet jet_at(const QEBQZCurveH &curve, double param, double *third = nullptr) {
    double point[2] = {}, first[2] = {}, second[2] = {};
    curve->ParametricEvaluator(param, point, first, second, third);
    return {QEBQZMathPoint(point), QEBQZMathVector(first), QEBQZMathVector(second)};
}

/// Half the squared gap from a point of one curve to a point of another, as a function of both parameters.
void evaluate_gap(const curve_jet &from, const curve_jet &to, bool descends, double *value, double *gradient,
                  double *hessian) {
    const QEBQZMathVector gap = to.point - from.point;
    *value = gap.SquareNorm() / 2;
    gradient[0] = -(from.first * gap);
    gradient[1] = to.first * gap;
    // The second derivatives enter only multiplied by the gap, so they fade as the points meet.
    // The sign differs from that of hessian[3] because the gap runs away from this curve.
    hessian[0] = from.first.SquareNorm() - from.second * gap;
    hessian[1] = hessian[2] = -(from.first * to.first);
    hessian[3] = to.first.SquareNorm() + to.second * gap;

    // Without the curvature terms the step is that of Gauss and Newton, which leads downhill.
    const bool is_positive = hessian[0] > 0 && hessian[0] * hessian[3] > hessian[1] * hessian[2];
    // A positive first entry and determinant prove a symmetric matrix positive definite. The mixed
    // terms stay as they are; with parallel tangents the replacement has determinant zero, and
    // `Step` then refuses it.
    if (descends && !is_positive) {
        hessian[0] = from.first.SquareNorm();
        hessian[3] = to.first.SquareNorm();
    }
}

/// A point of the curve that runs at a distance to the left of another, with its first derivative.
struct offset_point {
    QEBQZMathPoint point;
    QEBQZMathVector first;
};

std::optional<offset_point> offset_at(const QEBQZCurveH &curve, double param, double offset) {
    const curve_jet jet = jet_at(curve, param);
    const double speed = jet.first.Norm();
    if (speed < QEBEpsilon)
        return std::nullopt;
    // Signed: positive where the curve bends to the left. A counter-clockwise circle of radius 5
    // has 0.2, so an offset of 2 scales the derivative by 1 - 0.4 = 0.6, which fits the inner
    // circle of radius 3.
    const double curvature = (jet.first ^ jet.second) / (speed * speed * speed);
    return offset_point{jet.point + (offset / speed) * jet.first.Normal(),
                        (1 - offset * curvature) * jet.first};
}

} // namespace

QEBQZNewtonFunction::QEBQZNewtonFunction(int unknowns, int stop, bool seeks_minimum)
    : _unknowns(unknowns), _stop(stop), _seeks_minimum(seeks_minimum) {}

QEBQZNewtonFunction::~QEBQZNewtonFunction() = default;

HRESULT QEBQZNewtonFunction::Step(double *x, const double *, const double *gradient,
                                  const double *hessian) const {
    if (_unknowns != 1 && _unknowns != 2)
        return E_NOTIMPL;
    const double determinant =
        _unknowns == 1 ? hessian[0] : hessian[3] * hessian[0] - hessian[1] * hessian[2];
    // Written as a negation so that a NaN determinant is refused as well; `x` is then still
    // untouched.
    if (!(std::abs(determinant) > singular_pivot))
        return E_UNEXPECTED;
    if (_unknowns == 1) {
        x[0] -= gradient[0] / determinant;
    } else {
        // Cramer's rule on a matrix stored by columns: hessian[1] belongs to the second equation,
        // hessian[2] to the second unknown. The order matters for `QEBQZCornerFunction`, whose
        // matrix is not symmetric. With {2, 1, 0, 4} and gradient (2, 5) the determinant is 8 and
        // both unknowns drop by 1.
        x[0] -= (hessian[3] * gradient[0] - hessian[2] * gradient[1]) / determinant;
        x[1] -= (hessian[0] * gradient[1] - hessian[1] * gradient[0]) / determinant;
    }
    return S_OK;
}

HRESULT QEBQZNewtonFunction::Solve(const double *start, const double *low, const double *high,
                                   double *result) {
    if (_unknowns != 1 && _unknowns != 2)
        return E_NOTIMPL;
    if (!start || !low || !high || !result)
        return E_INVALIDARG;
    double x[max_unknowns] = {};
    for (int i = 0; i < _unknowns; ++i) {
        x[i] = result[i] = start[i];
        // The negated form also refuses NaN and an empty box, which `std::clamp` below must not be
        // given. `result` has already been written by then.
        if (!(low[i] <= x[i] && x[i] <= high[i]))
            return E_INVALIDARG;
    }

    double value = 0, gradient[max_unknowns] = {}, hessian[max_unknowns * max_unknowns] = {};
    if (Evaluate(x, &value, gradient, hessian) != S_OK)
        return E_FAIL;

    // `result` is the point that `value` belongs to; `x` is the next candidate.
    for (int step = 0; step < max_steps && Step(x, &value, gradient, hessian) == S_OK; ++step) {
        const double previous = value;
        double trial[max_unknowns] = {};
        for (int halvings = 0;; ++halvings) {
            for (int i = 0; i < _unknowns; ++i)
                trial[i] = std::clamp(x[i], low[i], high[i]);
            if (Evaluate(trial, &value, gradient, hessian) != S_OK)
                return E_FAIL;
            // The step itself is halved, not what the box leaves of it: that may point elsewhere.
            const bool overshot = value >= previous && !std::equal(trial, trial + _unknowns, result);
            if (!_Descends() || !overshot || halvings == max_halvings)
                break;
            // Halves towards the accepted point from the unclamped candidate, so a trial can
            // repeat. From 1 with a candidate of 5 and an upper bound of 3, the trials are 3, 3
            // and 2.
            for (int i = 0; i < _unknowns; ++i)
                x[i] = (x[i] + result[i]) / 2;
        }
        // Leaves before the copy below, so `result` keeps the lower point; a NaN value ends here
        // too.
        if (_stop == STOP_WHEN_NO_BETTER && !(value < previous))
            break;
        // `x` restarts from the clamped trial, the point at which the gradient and matrix were
        // just evaluated.
        for (int i = 0; i < _unknowns; ++i)
            x[i] = result[i] = trial[i];
        if (_stop == STOP_WHEN_SETTLED && std::abs(value - previous) < QEBSquareEpsilon)
            break;
    }
    return S_OK;
}

QEBQZPointDistanceFunction::QEBQZPointDistanceFunction(const QEBQZMathPoint &point, const QEBQZCurveH &curve,
                                                       int stop)
    : QEBQZNewtonFunction(1, stop), _point(point), _curve(curve) {}

QEBQZPointDistanceFunction::~QEBQZPointDistanceFunction() = default;

HRESULT QEBQZPointDistanceFunction::Evaluate(const double *x, double *value, double *gradient,
                                             double *hessian) {
    const curve_jet jet = jet_at(_curve, *x);
    const QEBQZMathVector gap = jet.point - _point;
    *value = gap.SquareNorm() / 2;
    *gradient = jet.first * gap;
    *hessian = jet.first.SquareNorm() + jet.second * gap;
    // Keeps the step from climbing to a farthest point. On a unit circle about the origin,
    // opposite the point (3, 0), the true value is 1 - 4 = -3; the squared speed 1 takes its
    // place.
    if (_Descends() && *hessian <= 0)
        *hessian = jet.first.SquareNorm();
    return S_OK;
}

QEBQZProjectionFunction::QEBQZProjectionFunction(const QEBQZMathPoint &point, const QEBQZCurveH &curve,
                                                 int stop)
    : QEBQZNewtonFunction(1, stop), _point(point), _curve(curve) {}

QEBQZProjectionFunction::~QEBQZProjectionFunction() = default;

HRESULT QEBQZProjectionFunction::Evaluate(const double *x, double *value, double *gradient, double *hessian) {
    double third[2];
    const curve_jet jet = jet_at(_curve, *x, third);
    const QEBQZMathVector gap = jet.point - _point;
    const double residual = gap * jet.first;
    const double slope = jet.first.SquareNorm() + jet.second * gap;
    // The derivative of `slope`: two of the three products come from the squared speed, the third
    // from differentiating the gap.
    const double bend = 3 * (jet.first * jet.second) + QEBQZMathVector(third) * gap;
    *value = residual * residual / 2;
    *gradient = slope * residual;
    *hessian = slope * slope + bend * residual;
    // If `slope` is zero as well, the replacement is zero and `Step` ends the iteration.
    if (_Descends() && *hessian <= 0)
        *hessian = slope * slope;
    return S_OK;
}

// No minimum is sought, as the extreme may be a maximum, so steps are not halved. The origin
// shifts the value but neither derivative.
QEBQZLineDistanceFunction::QEBQZLineDistanceFunction(const QEBQZMathPoint &origin, const QEBQZCurveH &curve,
                                                     const QEBQZMathDirection &direction, int stop)
    : QEBQZNewtonFunction(1, stop, false), _origin(origin), _direction(direction), _curve(curve) {}

QEBQZLineDistanceFunction::~QEBQZLineDistanceFunction() = default;

HRESULT QEBQZLineDistanceFunction::Evaluate(const double *x, double *value, double *gradient,
                                            double *hessian) {
    const curve_jet jet = jet_at(_curve, *x);
    *value = (jet.point - _origin) * _direction;
    *gradient = jet.first * _direction;
    *hessian = jet.second * _direction;
    return S_OK;
}

QEBQZIntersectionFunction::QEBQZIntersectionFunction(const QEBQZCurveH &first, const QEBQZCurveH &second,
                                                     int stop)
    : QEBQZNewtonFunction(2, stop), _first(first), _second(second) {}

QEBQZIntersectionFunction::~QEBQZIntersectionFunction() = default;

HRESULT QEBQZIntersectionFunction::Evaluate(const double *x, double *value, double *gradient,
                                            double *hessian) {
    evaluate_gap(jet_at(_first, x[0]), jet_at(_second, x[1]), _Descends(), value, gradient, hessian);
    return S_OK;
}

QEBQZChamferFunction::QEBQZChamferFunction(const QEBQZCurveH &first, const QEBQZCurveH &second,
                                           const QEBQZMathDirection &direction, double length, int stop)
    : QEBQZNewtonFunction(2, stop), _first(first), _second(second), _chord(length * direction) {}

QEBQZChamferFunction::~QEBQZChamferFunction() = default;

HRESULT QEBQZChamferFunction::Evaluate(const double *x, double *value, double *gradient, double *hessian) {
    curve_jet chord_end = jet_at(_first, x[0]);
    // The chord is constant, so shifting the point leaves the derivatives valid and turns the task
    // into a meeting of two curves.
    chord_end.point += _chord;
    evaluate_gap(chord_end, jet_at(_second, x[1]), _Descends(), value, gradient, hessian);
    return S_OK;
}

QEBQZOrientedProjectionFunction::QEBQZOrientedProjectionFunction(const QEBQZMathPoint &origin,
                                                                 const QEBQZMathDirection &direction,
                                                                 const QEBQZCurveH &curve, int stop)
    : QEBQZNewtonFunction(2, stop), _origin(origin), _direction(direction), _curve(curve) {}

QEBQZOrientedProjectionFunction::~QEBQZOrientedProjectionFunction() = default;

HRESULT QEBQZOrientedProjectionFunction::Evaluate(const double *x, double *value, double *gradient,
                                                  double *hessian) {
    // The line is posed as a curve of unit speed, so x[0] is a signed length from the origin. The
    // zero second derivative must be spelled out, because a default vector is (1, 0).
    const curve_jet on_line{_origin + x[0] * _direction, _direction, {0, 0}};
    evaluate_gap(on_line, jet_at(_curve, x[1]), _Descends(), value, gradient, hessian);
    return S_OK;
}

// Passes false because this is root finding: the matrix holds the derivatives of the gap itself,
// not of the value, and the descent rules do not apply.
QEBQZCornerFunction::QEBQZCornerFunction(const QEBQZCurveH &first, double first_offset,
                                         const QEBQZCurveH &second, double second_offset, int stop)
    : QEBQZNewtonFunction(2, stop, false), _first(first), _second(second), _first_offset(first_offset),
      _second_offset(second_offset) {}

QEBQZCornerFunction::~QEBQZCornerFunction() = default;

HRESULT QEBQZCornerFunction::Evaluate(const double *x, double *value, double *gradient, double *hessian) {
    const auto on_first = offset_at(_first, x[0], _first_offset);
    const auto on_second = offset_at(_second, x[1], _second_offset);
    // One undefined offset point makes `Solve` fail as a whole, even after accepted steps.
    if (!on_first || !on_second)
        return E_FAIL;
    const QEBQZMathVector gap = on_first->point - on_second->point;
    *value = gap.SquareNorm();
    gap.GetCoord(gradient);
    // First column: how the gap changes with x[0]. The second is negated because the gap subtracts
    // that point.
    on_first->first.GetCoord(hessian);
    (-on_second->first).GetCoord(hessian + 2);
    return S_OK;
}
