#pragma once

#include "engine/nodes/g_node/g_node.h"

#include <memory>
#include <optional>

// Placeholders that stand in the solving order for nodes that are solved together. The members name them in
// `g_node::group`. All are temporary and put themselves at the front of `owner`.

namespace sketch_solver {

enum class solution_use;

struct scaling_about_point;

/// The nodes that enabled connections, angular ones aside, join to a start node. They are solved at any size,
/// and then scaled so that the one dimension that was left out holds.
class group_node : public g_node {
public:
    group_node(g_node &start_node, node_list &owner);

    group_kind group_query() const override { return GROUP_PLAIN; }
    bool finish_solution(const finish_options &options) override;
    void mark_under_defined() override;

    g_node *const start_node;

protected:
    /// The scaling that makes the dimension hold; nothing when there is none.
    virtual std::optional<scaling_about_point> compute_scale() const;
    /// How the members came out; with `report` a failure is passed on to the dimension.
    virtual node_status start_status(bool report);
    /// The dimension that was left out; null for this class.
    virtual connector *scale_anchor_connection() const { return nullptr; }

private:
    bool scale_members(bool refresh);
};

/// A group that is scaled to one distance.
class connection_group_node final : public group_node {
public:
    connection_group_node(node_list &owner, d_node &connection, g_node &start_node);

    void mark_not_changed(bool move_back) override;
    void walk_not_changed(const not_changed_options &options) override;
    void walk_clear_mask(const visit_mark &mask) override;
    void spread_status_to_links(node_status failure) override;
    void notify_connections() override;
    void disable_links() override;
    void enable_links() override;

    d_node *const connection;

private:
    std::optional<scaling_about_point> compute_scale() const override;
    node_status start_status(bool report) override;
    connector *scale_anchor_connection() const override;
};

/// A group that is scaled to one radius.
class radius_group_node final : public group_node {
public:
    radius_group_node(node_list &owner, r_node &radius, g_node &start_node);

    void mark_not_changed(bool move_back) override;
    void walk_not_changed(const not_changed_options &options) override;
    void walk_clear_mask(const visit_mark &mask) override;
    void spread_status_to_links(node_status failure) override;

    r_node *const radius;

private:
    g_node &geometry() const;
    std::optional<scaling_about_point> compute_scale() const override;
    node_status start_status(bool report) override;
    connector *scale_anchor_connection() const override;
};

/// The members of a numeric cluster that can be solved; finishing it runs the iteration.
class solved_group_node final : public g_node {
public:
    solved_group_node(std::unique_ptr<numeric_cluster> cluster, node_list &owner);
    ~solved_group_node() override;

    /// After both stages: whether they have left the members further apart than their freedoms explain, as
    /// where a circle barely crosses the line on which a point lies.
    bool stages_disagree() const;
    /// Only the trial has found no solution. All that hangs on the members then seems to be free.
    bool lacks_trial_solution() const { return has_trial_failed_ && status_is_resolved(status); }
    /// The members whose freedoms the cluster shows by itself when it is solved from its own solution: there
    /// they need no nudge, which might lead to another solution close by, or to none. Of those that it solves
    /// in part only the rest does.
    std::vector<const member_record *> isolated_members() const;

    group_kind group_query() const override { return GROUP_SOLVED_CLUSTER; }
    /// The members are nudged themselves. This tells how far the next trial takes them along their freedoms.
    bool nudge(cyclic_counter &counter, double scale) override;
    bool finish_solution(const finish_options &options) override;
    void mark_under_defined() override;
    void walk_not_changed(const not_changed_options &options) override;
    void walk_clear_mask(const visit_mark &mask) override;
    void spread_status_to_links(node_status failure) override;
    void notify_connections() override;
    void discard_solution() override;
    bool collect_fixed_frontier_marked(ptr_stack<g_node> &frontier, ptr_stack<link_end> *path) override;

    const std::unique_ptr<numeric_cluster> cluster;
    /// The members and constraints as an analysis has refused them, because some say something twice. Null
    /// where none does.
    std::unique_ptr<numeric_cluster> repetition;

private:
    bool is_moved_as_one() const;
    g_node *first_geometry_member() const;

    solution_use use_of_solution(bool is_result);

    bool has_trial_failed_ = false;
    double reach_ = 1.0; ///< of a trial, as a share of how far it usually goes
    /// A trial has been solved, and the result has not yet.
    bool is_compared_ = false;
};

/// Null for any other node, members included.
inline const solved_group_node *as_solved_group(const g_node &geometry) {
    return geometry.is_kind(GRX_AUXILIARY) ? dynamic_cast<const solved_group_node *>(&geometry) : nullptr;
}

/// The members of a numeric cluster with dependent dimensions. It solves nothing; it marks them in every
/// stage.
class partial_group_node final : public g_node {
public:
    /// The members move to `member_destination`.
    partial_group_node(std::unique_ptr<numeric_cluster> cluster, node_list &owner,
                       node_list &member_destination);
    ~partial_group_node() override;

    group_kind group_query() const override { return GROUP_PARTIAL_CLUSTER; }
    bool finish_solution(const finish_options &options) override;
    void mark_under_defined() override;

    const std::unique_ptr<numeric_cluster> cluster;
};

} // namespace sketch_solver
