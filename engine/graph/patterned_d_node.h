#pragma once

#include "engine/graph/image_d_node.h"

#include <cstdint>

namespace sketch_solver {

class d3_hub_node;
class pattern_node;

/// A signed number of pattern steps; wide enough for any sum of multipliers.
using step_count = std::int64_t;

/// PATTERNED: the second end is the first, moved by a whole number of steps of a pattern.
class patterned_d_node final : public image_d_node {
public:
    /// Of the application, which is asked for the multiplier whenever a plan is made.
    patterned_d_node(void *application, g_node &first, g_node &second, g_node &pattern, node_list &owner);
    /// Of the engine.
    patterned_d_node(g_node &first, g_node &second, g_node &pattern, int steps, node_list &owner);

    /// Made by `prepare` and owned by the partition; null between evaluations.
    d3_hub_node *hub = nullptr;

    /// As the plan has it. Can be negated; with 0 the constraint never holds.
    int multiplier() const { return multiplier_; }
    /// As the application answers now; 0 for the one number that has no negative.
    int stated_multiplier() const;
    /// Whether it holds for the application, whose instances may follow each other by another step than the
    /// plan has found: after an undo, by the one before.
    bool holds_by_known_step() const;

    /// Makes the hub, and for round geometry the connections that keep the radii equal.
    void prepare() override;
    bool premise_holds() const override { return stated_multiplier() == multiplier_; }
    void restore_ends() override;
    d_status_code merge_d_status(d_status_code status) override;

private:
    int multiplier_ = 0;
};

/// From an instance, or from the pattern.
class pattern_spoke_d_node final : public three_end_d_node {
public:
    pattern_spoke_d_node(dimension_type_code spoke_type, g_node &geometry, hub_node &hub, node_list &owner)
        : three_end_d_node(spoke_type, geometry, hub, owner) {}

    std::optional<placement_target> placement_value() const override { return placement_target{type, 0.0}; }
};

// Each of these takes any of the three spokes of a relation.

pattern_node &pattern_of(const d_node &spoke);
/// The steps from the hub's first geometry to its second.
int spoke_multiplier(const d_node &spoke);
/// The steps from `instance`, which is one of those two, to the other.
int spoke_multiplier(const d_node &spoke, const g_node &instance);

/// Instances of a linear pattern are parallel: an internal PARALLEL says so in the relation's place, unless
/// their labels do. Answers whether it has added one.
bool state_parallel_instances(d_node &spoke, node_list &internal_connections);

/// States that `second` is `first` moved by `steps`, and answers the spoke that leaves the pattern.
d_node *add_pattern_instance(g_node &first, g_node &second, pattern_node &pattern, int steps,
                             node_list &internal_connections);

} // namespace sketch_solver
