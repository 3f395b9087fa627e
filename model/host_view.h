#pragma once

// Any curve of the sketch as a curve of the host with the same parameter, so that the host's measures serve
// it. Nothing is made in the host's factory.

#include "host/errors.h"
#include "host/plane_curves.h"
#include "model/QEBQZCurve.h"

namespace sketch_solver {

/// The unbounded curve under `curve`. The support of an arc is itself a bounded curve.
const QEBQZCurve &carrier_of(const QEBQZCurve &curve);

/// Empty for a curve that does not tell them, or tells nonsense.
std::optional<QEBCrvLimits> extents_of(const QEBQZCurve &curve);

/// Good until the curve changes. Evaluating it raises a `QEBError` where the curve gives no answer.
class host_view {
public:
    host_view(const QEBQZCurve &curve, QEBCrvLimits window);

    const QEBCurveRange &range() const { return range_; }

private:
    std::unique_ptr<QEBPCurve> adapter_;
    QEBCurveRange range_;
};

} // namespace sketch_solver
