#pragma once

#include "engine/autodim/candidate.h"

#include <unordered_map>

namespace sketch_solver {

/// Gathers candidates that take nothing from each other, so that one solve can judge them all.
///
/// A part of the sketch is what constraints hold together. The first dimension between two parts only moves
/// them as they are: what is loose within each stays so. And what is loose within one part has nothing to do
/// with the others.
class joint_trial {
public:
    /// False when the candidate has to wait for the solution with those that have been admitted.
    bool admit(const candidate &entry);

private:
    struct part {
        int joined_to;            ///< by a candidate; a part that is joined to none names itself
        bool is_narrowed = false; ///< by a candidate that takes a freedom within it
    };

    int part_of(g_node &geometry);
    /// The part that stands for all that candidates have joined to this one.
    int leader_of(int part) const;

    std::unordered_map<const g_node *, int> part_numbers_;
    std::vector<part> parts_{{0}}; ///< all that is fixed counts as one part, the first
    bool is_full_ = false;
};

} // namespace sketch_solver
