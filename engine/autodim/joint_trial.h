#pragma once

#include "engine/autodim/candidate.h"
#include "engine/autodim/sketch_parts.h"

#include <unordered_map>
#include <unordered_set>

namespace sketch_solver {

/// Gathers candidates that take nothing from each other, so that one solve can judge them all.
///
/// The first dimension between two parts of the sketch only moves them as they are: what is loose within each
/// stays so. And what is loose within one part has nothing to do with the others.
class joint_trial {
public:
    /// False when the candidate has to wait for the solution with those that have been admitted.
    bool admit(const candidate &entry);

private:
    /// The part that stands for all that candidates have joined to this one.
    int leader_of(int part);

    sketch_parts parts_;
    std::unordered_map<int, int> joined_to_;
    std::unordered_set<int> narrowed_; ///< the parts within which a candidate takes a freedom
    bool is_empty_ = true;
    bool is_full_ = false;
};

} // namespace sketch_solver
