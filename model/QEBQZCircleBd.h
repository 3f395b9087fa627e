#pragma once

#include "model/QEBQZCircle.h"
#include "model/QEBQZEllipseBd.h"

/// A circular arc, or the whole circle when its limits coincide. A creation that fails changes nothing.
class SKETCH_SOLVER_EXPORT QEBQZCircleBd : public QEBQZEllipseBd {
public:
    explicit QEBQZCircleBd(const QEBQZObjectH &work_set);
    ~QEBQZCircleBd() override;
    const QEBQZType &Type() const override;

    /// The counter-clockwise arc between two angles, which are counted from `direction`.
    HRESULT Create(const QEBQZMathPoint &center, double radius, double start, double end,
                   const QEBQZMathDirection &direction);
    HRESULT Create(const QEBQZMathPoint &center, double radius);
    /// The arc from `begin` through `middle` to `end`; unless `arc` is 1, the whole circle that carries it.
    /// E_FAIL when the points lie on a line.
    HRESULT Set3PointsArc(const QEBQZMathPoint &begin, const QEBQZMathPoint &middle,
                          const QEBQZMathPoint &end, int arc);
    /// The arc that leaves `begin` along `tangent` and runs to `end`; unless `arc` is 1, its whole circle.
    /// E_FAIL when `end` lies on the tangent.
    HRESULT SetTangentArc(const QEBQZMathPoint &begin, const QEBQZMathDirection &tangent,
                          const QEBQZMathPoint &end, int arc);

    double GetRadius() const;
    HRESULT SetRadius(double radius, int strict);
    HRESULT GetCircleData(double center[2], double *radius) const;
    /// A limit given as null keeps its parameter.
    HRESULT SetCircleData(const double center[2], double radius, const double *start, const double *end);

    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;

private:
    SKETCH_SOLVER_INTERNAL void _LimitTo(const QEBQZMathPoint &begin, const QEBQZMathPoint &end,
                                         bool counter_clockwise, int arc);

    QEBQZCircle &_Circle() const { return static_cast<QEBQZCircle &>(*_support.Get()); }
};
