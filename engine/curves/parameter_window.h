#pragma once

#include "engine/curves/curve_handle.h"

#include <optional>

namespace sketch_solver {

/// On a closed curve it may reach beyond the curve's own limits.
struct parameter_interval {
    double low = 0.0;
    double high = 0.0;

    double middle() const { return 0.5 * (low + high); }
    double width() const { return high - low; }
};

/// The parameters around `on_curve` within which `other` has no second foot on `curve` (a line: no second
/// parallel tangent), so that a search for it stays on its branch. For a held handle, just its own parameter.
/// Empty for kinds that have no foot, and where there is no room between two turns.
std::optional<parameter_interval> parameter_window(const solve_geometry &curve, const curve_handle &on_curve,
                                                   const solve_geometry &other, const curve_handle &on_other);

} // namespace sketch_solver
