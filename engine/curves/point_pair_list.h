#pragma once

#include "engine/curves/curve_handle.h"

#include <vector>

namespace sketch_solver {

/// A point on each of two shapes, which must outlive it.
struct point_pair {
    curve_handle on_first;
    curve_handle on_second;

    double gap() const { return (on_second.point() - on_first.point()).length(); }
};

/// Candidates for where two shapes meet or face each other.
using point_pair_list = std::vector<point_pair>;

} // namespace sketch_solver
