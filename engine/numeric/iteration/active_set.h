#pragma once

#include <optional>

namespace sketch_solver {

class cluster_stepper;
class equation;
class inequality_entry;
class numeric_cluster;

enum class active_set_change { none, changed, too_many_rows, oscillating };

enum class prepass_result { failed, undecided, no_bound_active };

/// Decides from step to step which inequalities of a cluster count as equations. Their rows, each after
/// those of the equation that it bounds, follow the regular rows.
class active_set {
public:
    explicit active_set(cluster_stepper &cluster_steps);

    /// Activates what is violated and deactivates the rest. The equation of a satisfied inequality leaves
    /// the system once it holds, or with `initial` at once. After a change the residuals are out of date.
    active_set_change update_active_set(bool initial);
    /// Forces the oscillating inequalities to stay active, unless the system then loses rank, which is
    /// answered as by `rank_deficient`.
    bool activate_oscillating(bool allow_partial);
    /// Whether the rows are dependent; with `allow_partial` they are then marked over-defined.
    bool rank_deficient(bool allow_partial);
    /// Iterates on the equations that have no value of their own first: an inequality that the start
    /// violates may well hold once those do.
    prepass_result prepass();

    bool any_active() const;

private:
    void activate(inequality_entry &entry, equation *bounded);
    bool deactivate(inequality_entry &entry, equation *bounded, bool initial);
    void append_rows(equation &bounded);
    std::optional<prepass_result> prepass_step();
    void iterate_without_bounds();

    cluster_stepper &stepper;
    numeric_cluster &cluster;
};

} // namespace sketch_solver
