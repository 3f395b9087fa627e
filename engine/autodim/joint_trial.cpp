#include "engine/autodim/joint_trial.h"

#include "engine/evaluation/component_collector.h"
#include "engine/graph/connector.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>
#include <utility>

namespace sketch_solver {

bool joint_trial::admit(const candidate &entry) {
    // What measures along a given direction also ties the ends to that.
    if (is_full_ || (entry.item.direction().is_directed() && !part_numbers_.empty()))
        return false;
    is_full_ = entry.item.direction().is_directed();

    const int first = part_of(*entry.ends[0]), second = entry.ends[1] ? part_of(*entry.ends[1]) : first;
    if (first == second)
        return !std::exchange(parts_[first].is_narrowed, true);
    const int from = leader_of(first), to = leader_of(second);
    parts_[from].joined_to = to;
    return from != to;
}

int joint_trial::part_of(g_node &geometry) {
    g_node *body = geometry.rigid_body();
    if (const auto known = part_numbers_.find(body); known != part_numbers_.end())
        return known->second;

    const visit_mark mark;
    component_collector collector(mark, component_collector::CROSS_FREE_STANDING_LINES);
    collector.collect(*body);
    const bool is_fixed = std::ranges::any_of(collector.geometries(), &g_node::is_plainly_fixed_or_frozen);
    const int number = is_fixed ? 0 : static_cast<int>(parts_.size());
    if (!is_fixed)
        parts_.push_back({number});
    for (g_node *member : collector.geometries()) {
        part_numbers_[member] = number;
        mark.clear(*member);
    }
    for (connector *connection : collector.connections())
        mark.clear(*connection);
    return number;
}

int joint_trial::leader_of(int part) const {
    while (parts_[part].joined_to != part)
        part = parts_[part].joined_to;
    return part;
}

} // namespace sketch_solver
