#pragma once

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

/// Stands for one aspect of a geometry, its subject, during one evaluation, and carries the connections that
/// concern that aspect. It starts as a copy of the subject, shares the label of the aspect and no other.
class proxy_node : public g_node {
public:
    g_node &subject;

    g_node *source_node() final { return subject.source_node(); }
    void record_status(g_status_code new_status) final { subject.record_status(new_status); }

protected:
    proxy_node(g_node &geometry, node_list &list);

    /// The proxy is as near to a dragged geometry as its subject.
    void take_rank_of_subject();
};

/// The direction of a line or curve.
class symmetry_proxy_node final : public proxy_node {
public:
    symmetry_proxy_node(g_node &geometry, node_list &list);

    /// The connection that gives the subject its position; null when there is none.
    link_end *first_link = nullptr;
    /// The PARALLEL between subject and proxy.
    d_node *parallel_link = nullptr;

    bool is_symmetry_proxy() const override { return true; }
    g_node *proxy_target() override { return &subject; }
    /// Stores nothing. When the subject is at a distance from a line to which the proxy has not come out
    /// parallel, the subject and that distance get the status.
    void set_status(node_status new_status) override;

private:
    bool is_parallel_by_link(g_node &line) const;
};

/// The radius of a circle, or the radii of an ellipse.
class radius_proxy_node final : public proxy_node {
public:
    radius_proxy_node(g_node &geometry, node_list &list);

    g_node *proxy_target() override { return &subject; }
};

/// The centre of a circle.
class centre_proxy_node final : public proxy_node {
public:
    centre_proxy_node(g_node &geometry, node_list &list);
};

/// Takes the place of a fixed member in its set, so that the set can be moved and is held by connections.
class rigid_proxy_node final : public proxy_node {
public:
    /// The member leaves its set for `list`.
    rigid_proxy_node(g_node &member, node_list &list);

    /// Makes the proxy the same point, line or circle as its subject.
    void tie_to_subject(node_list &connections);

    rigid_proxy_node *as_rigid_proxy() override { return this; }
};

inline rigid_proxy_node &make_rigid_proxy(g_node &member, node_list &list) {
    return *new rigid_proxy_node(member, list);
}

} // namespace sketch_solver
