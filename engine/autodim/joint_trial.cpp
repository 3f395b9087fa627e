#include "engine/autodim/joint_trial.h"

namespace sketch_solver {

bool joint_trial::admit(const candidate &entry) {
    // What measures along a given direction also ties the ends to that.
    const bool is_directed = entry.item.direction().is_directed();
    if (is_full_ || (is_directed && !is_empty_))
        return false;
    is_full_ = is_directed;
    is_empty_ = false;

    const int first = parts_.part_of(*entry.ends[0]);
    const int second = entry.ends[1] ? parts_.part_of(*entry.ends[1]) : first;
    if (first == second)
        return narrowed_.insert(first).second;
    const int from = leader_of(first), to = leader_of(second);
    return from != to && joined_to_.emplace(from, to).second;
}

int joint_trial::leader_of(int part) {
    int leader = part;
    for (auto next = joined_to_.find(part); next != joined_to_.end(); next = joined_to_.find(leader))
        leader = next->second;
    // A long row of parts is walked only once.
    if (leader != part)
        joined_to_[part] = leader;
    return leader;
}

} // namespace sketch_solver
