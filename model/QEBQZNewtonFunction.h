#pragma once

#include "model/QEBQZCurve.h"

/// When `QEBQZNewtonFunction::Solve` ends.
enum newton_stop : int {
    /// When the value no longer changes. Reaches the nearest stationary point, be it a maximum.
    STOP_WHEN_SETTLED = 0,
    /// When no step lowers the value. Never ends above the start.
    STOP_WHEN_NO_BETTER = 1
};

/// A smooth problem in one or two unknowns, with the bounded Newton iteration that solves it.
/// The curves of the problems below must not be null; C, C1 and C2 stand for their points.
class SKETCH_SOLVER_EXPORT QEBQZNewtonFunction {
public:
    virtual ~QEBQZNewtonFunction();

    /// The value at `x`, the vector to be brought to zero (as a rule the gradient), and the derivatives of
    /// that vector, column by column.
    virtual HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) = 0;

    /// Iterates from `start` within the box `low`..`high`, for at most 100 steps. `result` is the last point
    /// accepted, converged or not. E_INVALIDARG for a start outside the box, E_FAIL when `Evaluate` fails.
    HRESULT Solve(const double *start, const double *low, const double *high, double *result);

    /// One Newton step in place; E_UNEXPECTED when `hessian` is singular.
    HRESULT Step(double *x, const double *value, const double *gradient, const double *hessian) const;

protected:
    /// `seeks_minimum`: the solution is where the value is least.
    QEBQZNewtonFunction(int unknowns, int stop, bool seeks_minimum = true);

    /// Whether every step must lead downhill. `Evaluate` then answers a positive `hessian` where the true one
    /// is not, and `Solve` shortens a step that overshoots.
    bool _Descends() const { return _seeks_minimum && _stop == STOP_WHEN_NO_BETTER; }

private:
    int _unknowns;
    int _stop;
    bool _seeks_minimum;
};

/// The point of a curve nearest to a point Q: |C - Q|^2 / 2.
class SKETCH_SOLVER_EXPORT QEBQZPointDistanceFunction : public QEBQZNewtonFunction {
public:
    QEBQZPointDistanceFunction(const QEBQZMathPoint &point, const QEBQZCurveH &curve, int stop);
    ~QEBQZPointDistanceFunction() override;
    HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) override;

private:
    QEBQZMathPoint _point;
    QEBQZCurveH _curve;
};

/// Any foot of a perpendicular from a point Q: ((C - Q) . C')^2 / 2.
class SKETCH_SOLVER_EXPORT QEBQZProjectionFunction : public QEBQZNewtonFunction {
public:
    QEBQZProjectionFunction(const QEBQZMathPoint &point, const QEBQZCurveH &curve, int stop);
    ~QEBQZProjectionFunction() override;
    HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) override;

private:
    QEBQZMathPoint _point;
    QEBQZCurveH _curve;
};

/// A point of a curve that is extreme along a direction n: (C - O) . n.
class SKETCH_SOLVER_EXPORT QEBQZLineDistanceFunction : public QEBQZNewtonFunction {
public:
    QEBQZLineDistanceFunction(const QEBQZMathPoint &origin, const QEBQZCurveH &curve,
                              const QEBQZMathDirection &direction, int stop);
    ~QEBQZLineDistanceFunction() override;
    HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) override;

private:
    QEBQZMathPoint _origin;
    QEBQZMathDirection _direction;
    QEBQZCurveH _curve;
};

/// Where two curves meet or come nearest: |C2 - C1|^2 / 2.
class SKETCH_SOLVER_EXPORT QEBQZIntersectionFunction : public QEBQZNewtonFunction {
public:
    QEBQZIntersectionFunction(const QEBQZCurveH &first, const QEBQZCurveH &second, int stop);
    ~QEBQZIntersectionFunction() override;
    HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) override;

private:
    QEBQZCurveH _first;
    QEBQZCurveH _second;
};

/// The ends of a chord of given direction d and length L from one curve to another: |C2 - C1 - L d|^2 / 2.
class SKETCH_SOLVER_EXPORT QEBQZChamferFunction : public QEBQZNewtonFunction {
public:
    QEBQZChamferFunction(const QEBQZCurveH &first, const QEBQZCurveH &second,
                         const QEBQZMathDirection &direction, double length, int stop);
    ~QEBQZChamferFunction() override;
    HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) override;

private:
    QEBQZCurveH _first;
    QEBQZCurveH _second;
    QEBQZMathVector _chord;
};

/// Where the line O + s D meets a curve: |C - O - s D|^2 / 2. The unknowns are s, then the curve's parameter.
class SKETCH_SOLVER_EXPORT QEBQZOrientedProjectionFunction : public QEBQZNewtonFunction {
public:
    QEBQZOrientedProjectionFunction(const QEBQZMathPoint &origin, const QEBQZMathDirection &direction,
                                    const QEBQZCurveH &curve, int stop);
    ~QEBQZOrientedProjectionFunction() override;
    HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) override;

    void SetOrigin(const QEBQZMathPoint &origin) { _origin = origin; }

private:
    QEBQZMathPoint _origin;
    QEBQZMathDirection _direction;
    QEBQZCurveH _curve;
};

/// The centre of a fillet: where the curves meet once each is offset to its left. The vector to be brought to
/// zero is the gap between the two offset points, the value its square. Fails where a curve has no tangent.
class SKETCH_SOLVER_EXPORT QEBQZCornerFunction : public QEBQZNewtonFunction {
public:
    QEBQZCornerFunction(const QEBQZCurveH &first, double first_offset, const QEBQZCurveH &second,
                        double second_offset, int stop);
    ~QEBQZCornerFunction() override;
    HRESULT Evaluate(const double *x, double *value, double *gradient, double *hessian) override;

private:
    QEBQZCurveH _first;
    QEBQZCurveH _second;
    double _first_offset;
    double _second_offset;
};
