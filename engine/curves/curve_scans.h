#pragma once

// Finding all solutions of a condition along whole curves, where no start is known. The curves are sampled in
// steps over which they turn little, and whatever looks like a root between two samples is refined.

#include "engine/curves/curve_functor.h"

#include <vector>

namespace sketch_solver {

/// The step from `from` over which the tangent turns by about ten degrees at most, within the two limits.
double turn_limited_step(const solve_geometry &curve, const curve_frame &from, double shortest,
                         double longest);

/// The roots in rising order, corners and touching ones among them; on a closed curve one at the seam may
/// come twice. Of a stretch over which the condition holds throughout, the two ends.
std::vector<double> scan_curve(curve_functor &condition);

struct parameter_pair {
    double first;
    double second;
};

/// The same over two curves. A root may come several times.
std::vector<parameter_pair> grid_scan(curve_pair_functor &condition);

} // namespace sketch_solver
