#pragma once

#include "engine/base/vector2.h"
#include "engine/curves/curve_handle.h"

#include <span>
#include <vector>

namespace sketch_solver {

class solve_geometry;

/// Candidates for where two shapes meet or face each other. Pairs beyond the capacity are dropped.
class point_pair_list {
public:
    static constexpr int capacity = 20;

    struct point_pair {
        curve_handle on_first;
        curve_handle on_second;
    };

    /// Both shapes must outlive the list.
    point_pair_list(const solve_geometry &first, const solve_geometry &second)
        : first_shape_(first), second_shape_(second) {}

    /// Adds the point of `curve`, one of the two shapes, at `parameter`, and the same point on the other.
    void add_curve_pair(double parameter, const solve_geometry &curve);
    void add_common_point(vector2 point);

    int count() const { return static_cast<int>(pairs_.size()); }
    std::span<const point_pair> pairs() const { return pairs_; }

private:
    const solve_geometry &first_shape_;
    const solve_geometry &second_shape_;
    std::vector<point_pair> pairs_;
};

} // namespace sketch_solver
