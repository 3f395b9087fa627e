#pragma once

#include "engine/curves/point_pair_list.h"
#include "engine/evaluation/trial_dimensions.h"
#include "engine/graph/values/dimension_item.h"

#include <array>
#include <memory>
#include <vector>

namespace sketch_solver {

/// One to four geometries in the order in which the application is to give them, and null behind the last.
using candidate_ends = std::array<g_node *, 4>;

/// A dimension or constraint that may be proposed to the application.
struct candidate {
    dimension_item item;
    candidate_ends ends{};
    double weight = 0.0;
    int serial = 0; ///< order of finding

    trial_request request() const { return {item.type, nullptr, &item}; }
};

/// `item` between two geometries, with help from `places` on each end that is curved.
candidate candidate_at(dimension_item item, g_node &first, g_node &second, const point_pair &places);

// Whether `a` ranks below `b`.
bool autodim_candidate_order(const candidate &a, const candidate &b);
bool constraint_candidate_order(const candidate &a, const candidate &b);

/// Hands out candidates, the best first.
class candidate_heap {
public:
    using order = bool (*)(const candidate &, const candidate &);
    explicit candidate_heap(order ranks_below) : ranks_below_(ranks_below) {}

    bool empty() const { return entries_.empty(); }
    void push(candidate entry);
    candidate pop_candidate();

private:
    order ranks_below_;
    std::vector<std::unique_ptr<candidate>> entries_; ///< a candidate is large, and often changes its place
    int pushed_ = 0;
};

} // namespace sketch_solver
