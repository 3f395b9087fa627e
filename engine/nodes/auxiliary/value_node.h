#pragma once

#include "engine/graph/link_end.h"
#include "engine/nodes/g_node/g_node.h"

#include <optional>
#include <vector>

namespace sketch_solver {

class numeric_cluster;

/// One unknown number that several connections share, for one evaluation. Each of them has a third link
/// end on `value_links`, so that the solver sees the number as one more node with one freedom.
class value_node : public g_node {
public:
    link_list value_links;
    const int serial;
    /// Set by a connection that was settled after the node had been resolved: it then has no free link.
    bool settled = false;
    double value = 0.0;
    /// The equalities whose value node this is. `absorb` hands them on, so they need not be searched for.
    std::vector<d_node *> equalities;

    /// Takes over the connections and equalities of `other`, which is removed.
    void absorb(value_node *other);
    void disable_link(d_node *connection);

    /// Reacts to one of the connections having been placed. The last connection left is the one that gives
    /// the value: it is retired, and the node resolved with it.
    void resolve(node_list &candidates);
    /// The value, once the node is resolved.
    std::optional<double> solved_value() const;
    /// The link of the connection from whose geometry the value is measured; null when there is none.
    link_end *single_free_link() const;

    /// A connection that can give the value to the cluster; null when the cluster has them all.
    d_node *outside_connection(const numeric_cluster &cluster) const;
    /// The connection, enabled or not, that joins the two nodes in either order; null when none does.
    d_node *link_between(const g_node *first, const g_node *second) const;

    /// The value as the geometry has it now.
    virtual std::optional<double> measure_value() const { return std::nullopt; }
    /// Diagnoses a value that more than one pair of fixed geometries prescribes.
    virtual void finish_setup();

    value_node *as_value_node() override { return this; }
    bool is_temporary() const override { return true; }
    void remove() override;
    freedom_counts freedoms_of() const override;
    local_readiness local_solve(g_node **out_node, bool allow_centre_split) override;
    bool place_locally(node_list &resolved, node_list &candidates, node_list &internal_connections) override;
    void set_resolved(node_list &list) override;
    bool finish_solution(const finish_options &options) override;
    void shift_freedom(std::span<const double> increments) override;

protected:
    value_node(node_list &list, int serial_number);
};

/// The distance that the pairs of a family of EQUAL_DISTANCE constraints share.
class d4_value_node final : public value_node {
public:
    d4_value_node(node_list &list, int serial_number) : value_node(list, serial_number) {}

    /// Makes `value` the required value of the connections that are being solved numerically.
    void publish_value();

    /// Records anew the sides of the connections that now lie on the other side.
    void follow_sides();

    std::optional<double> measure_value() const override;

    d4_value_node *as_d4_value_node() override { return this; }
    bool size_unchanged() override;
    /// Starts `value` at the mean of the distances that are being solved numerically.
    void value_hook() override;
};

/// Whether the links hold every enabled connection of a value node. Nothing outside them then gives that
/// value, so they cannot place a geometry in closed form.
bool links_cover_a_value_node(const ptr_stack<link_end> &links);

} // namespace sketch_solver
