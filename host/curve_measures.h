#pragma once

// Measures of any host curve, from its evaluator alone. A number that is not finite raises a `QEBError`.

#include "host/plane_curves.h"

/// Arc lengths, signed like the parameter. They take no notice of the curve's limits.
class SKETCH_SOLVER_EXPORT QEBMassProperties1D {
public:
    /// The curve must outlive this object.
    explicit QEBMassProperties1D(const QEBPCurve &curve) : _curve(curve) {}

    double GetLengthFromParams(double from, double to) const;
    /// The parameter that lies `length` along the curve from `from`. Raises a `QEBError` when that is far
    /// beyond the ends of an open curve.
    double GetParamFromLength(double from, double length) const;

private:
    const QEBPCurve &_curve;
};

struct QEBPointCurveDistance {
    double distance = 0.0;
    double parameter = 0.0;
};

/// The place nearest to `point`, within the curve's limits.
SKETCH_SOLVER_EXPORT QEBPointCurveDistance QEBNearestOnCurve(const QEBPCurve &curve, QEBSurParam point);
SKETCH_SOLVER_EXPORT QEBPointCurveDistance QEBNearestOnCurve(const QEBCurveRange &range, QEBSurParam point);

/// The smallest box around the curve over `range`.
SKETCH_SOLVER_EXPORT QEBSurLimits QEBBoxOfCurve(const QEBPCurve &curve, QEBCrvLimits range);
