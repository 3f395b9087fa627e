#pragma once

#include "engine/numeric/analysis/trial_solver.h"

#include <optional>
#include <vector>

namespace sketch_solver {

class g_node;
class start_values;

enum class redundancy_verdict {
    conflicting,             ///< a row is a surplus that could contradict the others
    refused,                 ///< neither shown to be sound nor to be over-defined
    consistent,              ///< the rows in force are independent where the logical constraints hold
    consistent_without_ratio ///< the same, but the conditioning is not known
};

/// Finds out what it means that the rows of a cluster depend on each other.
///
/// A dimension that others determine is a surplus, whatever its value, unless a construction would let it
/// pass too. A logical constraint that others imply, as the third altitude through the crossing of two, is
/// harmless. Trial solves tell the two apart; the thorough pass also takes the implied constraints out of
/// force. Moves the members.
class redundancy_analysis {
public:
    explicit redundancy_analysis(cluster_stepper &cluster_steps);

    /// The quick proof that most clusters get by with; it needs no singular values. After a no, which proves
    /// nothing, the members stand where they stood.
    bool finds_nothing_redundant();
    /// Afterwards exactly the equations that are in force have rows.
    redundancy_verdict classify_redundancy();
    /// The same without the help of singular values, which a large system cannot afford. `drawn` is the place
    /// before the perturbation. No answer leaves all as it was.
    std::optional<redundancy_verdict> classify_by_elimination(const start_values &drawn);
    /// Whether the implied constraints can all go at once, and the rest is independent. After a no all is as
    /// it was.
    bool is_sound_without_implied_constraints(const start_values &drawn);
    /// Takes out of force all that is said twice and holds, values included, and answers whether the rest is
    /// independent. A cluster for which it is not is of no more use.
    bool drops_repetition();
    /// Whether no value follows from the other constraints where the members stand.
    bool has_independent_values();
    /// Whether the other constraints already give a place, direction or radius that a drag holds and is to
    /// move. Where they hold, such a row looks implied, and others with it.
    bool implies_drag_hold();
    /// Finds the shifted geometries that the sketch itself keeps from turning. A hold on their direction only
    /// takes a freedom from the place. For a cluster that has been refused.
    std::vector<g_node *> held_in_vain();

private:
    bool solve_logical_constraints();
    bool all_rows_independent();
    bool independent_at_another_place();
    bool independent_where_all_hold();
    bool drop_surplus_rows(bool with_values);
    bool drop_all_implied_constraints();
    void restore_dropped();
    redundancy_verdict classify_thoroughly();
    bool drop_implied_constraints();
    bool over_determined() const;

    cluster_stepper &stepper;
    numeric_cluster &cluster;
    trial_solver trials;
};

} // namespace sketch_solver
