#pragma once

// What says the same as a connection elsewhere in the sketch: its images under symmetries and patterns, and
// its copies between geometries at one shared distance from its ends.

#include <span>
#include <unordered_set>

namespace sketch_solver {

class d_node;
class g_node;
class visit_mark;

/// An enabled connection between the groups of the two geometries with the type and the shared value of
/// `original`; null when there is none.
d_node *find_duplicate(const d_node &original, g_node &first, g_node &second);

/// Whether help points cannot make `candidate` mean another place than the image of `original`.
bool same_help_choice(const d_node &original, const d_node &candidate);

/// Whether each holds one fixed parameter of an ellipse, and these name mirror images in `axis`.
bool ellipse_parameters_agree(const d_node &original, const d_node &candidate, const g_node &axis);

/// The pairs of rigid groups that a walk over images has been at, in either order.
class visited_pairs {
public:
    /// False when the pair is there already.
    bool insert(const g_node &first, const g_node &second);

private:
    std::unordered_set<long long> pairs_;
};

// `implied` has just been retired because other connections imply it. These retire its duplicates as PRUNED,
// but none of the `reasons`, of which any may be null. A reason that is not named may be lost.

void mark_duplicate_d_nodes(d_node &implied, std::span<d_node *const> reasons = {});
void mark_direct_duplicate_d_nodes(d_node &implied, std::span<d_node *const> reasons = {});
/// Both walks, for a pass whose reasons are too many to list: they carry the mark.
void mark_all_duplicate_d_nodes(d_node &implied, const visit_mark &reasons);

} // namespace sketch_solver
