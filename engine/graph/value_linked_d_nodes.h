#pragma once

// An EQUAL_DISTANCE is not solved as such. Each evaluation gives each of its two pairs a shared distance,
// whose value is an unknown held by a value node. Pairs that meet in several equalities share one value node,
// so a chain of equalities is one unknown.

#include "engine/graph/d_node.h"

namespace sketch_solver {

/// A DISTANCE whose value is that of a value node, on which it has a third link end.
class shared_distance_d_node final : public d_node {
public:
    shared_distance_d_node(g_node &first, g_node &second, sketch_solver::value_node &shared,
                           node_list &owner);
    void remove() override;

    link_end *value_node_link() const override { return value_link_; }

    /// None until the value node is solved.
    std::optional<placement_target> placement_value() const override;

    /// The ends lie in one set, and so do those of another pair that shares the value.
    bool both_in_one_set() const override;
    fixedness fixedness_class() const override { return FIXEDNESS_FREE; }

    void prepare() override;

    /// Also retires the last connection that is then left on the value node.
    bool retire(node_status final_state) override;

    void settle_value_link() override;
    void refile_value_node(node_list &waiting) override;
    void refile_value_node_if_free(node_list &waiting) override;
    void reenable_links() override { enable_hook(); }
    void disable_hook() override;
    void enable_hook() override;

    /// The shared value is measured on this pair, so this connection places nothing.
    bool gives_value() const;

private:
    link_end *value_link_;
};

/// EQUAL_DISTANCE between its two ends and a second pair, on which it has no link ends.
class equal_distance_d_node final : public d_node {
public:
    equal_distance_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second,
                          g_node &third, g_node &fourth, node_list *owner, void *application = nullptr);

    g_node *pair_2_first() const override { return pair_2_first_; }
    g_node *pair_2_second() const override { return pair_2_second_; }

    /// The two nodes, in either order, are one of its pairs.
    bool has_pair(const g_node *one, const g_node *other) const;

    /// Null until `prepare_links`.
    sketch_solver::value_node *value_node() const override { return shared_; }
    void set_value_node(sketch_solver::value_node *shared) { shared_ = shared; }

    /// Joins both pairs to one value node by shared distances, which take over from this constraint.
    void prepare_links(graph_contents &graph);

    fixedness fixedness_class() const override;
    void refresh_after_change(const g_node *old_node, g_node *new_node) override;
    void restore_ends() override;
    d_status_code merge_d_status(d_status_code status) override;

private:
    g_node *pair_2_first_;
    g_node *pair_2_second_;
    sketch_solver::value_node *shared_ = nullptr;
};

/// A shared distance on `internal_connections`, ready to be solved, with the PARALLEL that it implies for
/// lines.
d_node *make_shared_distance(g_node &first, g_node &second, value_node &shared,
                             node_list &internal_connections);

/// It is a shared distance on which the value is measured: it follows its geometry instead of placing it.
bool gives_shared_value(const d_node &connection);

/// Makes one value node of two, which may be the same, and answers it. The other is erased.
value_node &merge_value_nodes(value_node &one, value_node &other);

/// Replaces each EQUAL_DISTANCE that takes part in the evaluation by shared distances.
void set_up_equal_distances(graph_contents &graph);

} // namespace sketch_solver
