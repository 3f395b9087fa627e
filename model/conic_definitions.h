#pragma once

#include "host/curve_constructions.h"
#include "model/QEBQZMathVector.h"

namespace sketch_solver {

/// Where two lines meet, each through a point along a tangent; empty for parallels.
std::optional<QEBQZMathPoint> apex_of(const QEBQZMathPoint &start, const QEBQZMathVector &start_tangent,
                                      const QEBQZMathPoint &end, const QEBQZMathVector &end_tangent);

/// The arc of `QEBQZConicCurve::CreateConic`; `tangent_at` counts from 0. Raises a `QEBError` where that
/// fails.
conic_arc conic_defined_by(std::span<const QEBQZMathPoint> points, std::span<const QEBQZMathVector> tangents,
                           std::size_t tangent_at, std::optional<QEBQZMathPoint> apex, double shape);

} // namespace sketch_solver
