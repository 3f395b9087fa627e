#pragma once

#include "engine/base/solving_context.h"
#include "engine/rules/patterns/pattern_map.h"

#include <optional>

namespace sketch_solver {

class graph_contents;
class node_list;

/// The reduction rules and the pruning passes of one partition in their order; `engine/rules/README.md` says
/// what they have in common. In a move, those that compare positions must see the geometry moved and those
/// that record sides must see it as drawn, which is why each list comes in two parts.
class rule_sequence {
public:
    /// `fixed_incidences`: the incidences and tangencies that the fixed geometry happens to have.
    rule_sequence(graph_contents &graph, node_list &fixed_incidences);

    // Each stops at the first rule that changes the graph, and answers whether one did.
    bool reduce_before_labels();
    bool reduce_moved_geometry();
    bool reduce_drawn_geometry();

    // Once, when no rule changes anything.
    void prune_moved_geometry();
    void prune_drawn_geometry();

private:
    /// Whether the rule changes the graph. It is not even tried when the partition lacks its kinds.
    template <class Rule, class... Arguments>
    void attempt(bool has_its_kinds, Rule rule, Arguments &&...arguments);
    /// Hands the rule the patterns as well.
    template <class Rule>
    void attempt_on_patterns(bool has_its_kinds, Rule rule);
    template <class Pass, class... Arguments>
    void prune(bool has_its_kinds, Pass pass, Arguments &&...arguments);
    template <class Pass, class... Arguments>
    void prune_on_patterns(bool has_its_kinds, Pass pass, Arguments &&...arguments);
    const pattern_map &patterns();

    graph_contents &graph_;
    node_list &fixed_incidences_;
    const partition_census &census_;
    /// Of this cycle, which ends when a rule changes the graph; made for the first rule that asks.
    std::optional<pattern_map> patterns_;
    int row_count_ = 0;  ///< linear patterns
    int ring_count_ = 0; ///< circular patterns
    bool has_changed_ = false;
    bool has_resolved_rings_ = false;
};

} // namespace sketch_solver
