#pragma once

#include "host/math_values.h"
#include "model/QEBQZCurve.h"

#include <optional>

namespace sketch_solver {

/// Where a Newton search on a curve may go: anywhere on a line, else within the curve's extents. A periodic
/// curve gets one more period on each side, so that a search can pass its seam.
class search_range {
public:
    /// Empty when the curve does not tell its extents.
    static std::optional<search_range> of(const QEBQZCurve &curve) {
        search_range range;
        if (!curve.IsKindOf(QEBQZLine_Type) &&
            curve.GetParamExtents(&range.extent_low, &range.extent_high) < 0)
            return std::nullopt;
        if (curve.IsPeriodic())
            range.period = curve.GetPeriod();
        return range;
    }

    double low() const { return extent_low - period; }
    double high() const { return extent_high + period; }

    /// The result of a search, moved by a period when it has left the extents.
    double brought_back(double param) const {
        if (param > extent_high)
            return param - period;
        return param < extent_low ? param + period : param;
    }

private:
    double extent_low = -QEBdoubleMax;
    double extent_high = QEBdoubleMax;
    double period = 0;
};

} // namespace sketch_solver
