#pragma once

#include "engine/nodes/g_node/g_node.h"

#include <vector>

namespace sketch_solver {

/// Geometries that move as one rigid body. No connection ends on the set itself: they all reach it through
/// its members, each of which receives every motion of the set.
///
/// A set is rarely placed by its constraints. Where these act on one or two members, the *anchors*, those
/// leave the set and are solved like any other geometry. Images take their place, and an owner group node
/// finally moves the set so that the images lie on the anchors.
///
/// So there are two kinds of membership. Who has *joined* (`g_node::owning_set`) is the application's view;
/// `members` (`g_node::containing_set`) is what the set moves at present. They agree while there is no plan.
class set_node : public g_node {
public:
    set_node(void *application, node_list &owner) : set_node(application, owner, GRX_SET) {}
    /// For a set of the engine's own, which goes with the plan.
    set_node(std::unique_ptr<solve_geometry> own_shape, node_list &owner);

    /// Owns the nodes.
    node_list members{this};

    auto joined() const { return references.dependants.entries(); }

    /// Of the present members.
    int fixed_member_count() const;
    /// Null unless there is exactly one.
    g_node *single_fixed_member() const { return fixed_member_count() == 1 ? last_fixed_member_ : nullptr; }
    /// To be called when a member has come or gone, or has been fixed or freed.
    void note_changed_members() { fixed_member_count_.reset(); }

    /// The enabled ends on the members whose connections take freedoms, each connection once.
    ptr_stack<link_end> constraining_links() const;

    /// Whether all that have joined lie where the motion of the set puts them.
    bool is_intact() const;
    /// Gives the set `selected` as its selected transform, and lets all that have joined follow, but for
    /// fixed ones.
    void place_with_anchors(const transform &selected);
    /// Takes back by how little an iteration has moved the set off its fixed member.
    void settle_on_fixed_member();
    /// Makes `target` the current transform of the set and its members.
    void place_at(const transform &target);

    /// Takes back the members that a plan has taken out. Their images stay until `reset`.
    void restore_member_sources();
    /// Hands a failure of the set on to all that have joined.
    void report_member_statuses();
    /// For a set that has no local solution. A member that leaves it joins its list.
    void prepare_for_clusters() {
        take_back_displaced_anchors();
        proxy_for_fixed_member();
    }
    /// Undoes a split that only a closed form can use, since it keeps a displacement; answers whether there
    /// was one.
    bool take_back_displaced_anchors();
    /// False before that, and with a member that cannot be solved.
    bool can_join_cluster() const;
    /// A frozen member is free while it stands outside a free set.
    void thaw(g_node &anchor);

    // ---- Life cycle ----

    void remove() override;
    void reset() override;
    void add_dependant(g_node &member) override;
    void remove_dependant(g_node &member) override;
    node_list *member_list() override { return &members; }

    // ---- Freedoms and statuses ----

    bool is_fixed() const override { return fixed_member_count() > 0; }
    bool is_held() const override;
    freedom_counts freedoms_of() const override;
    void set_members_status(node_status new_status) override;
    void mark_under_defined() override;
    void spread_status_to_links(node_status failure) override;
    bool prune_between_members() override;
    int count_constrained_members() const override;

    // ---- Planning ----

    local_solve_code classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                          bool allow_centre_split) override;
    local_readiness local_solve(g_node **out_node, bool allow_centre_split) override;
    bool place_locally(node_list &resolved, node_list &candidates, node_list &internal_connections) override;
    void offer_neighbours(node_list &candidates) override;
    void settle_local_links(node_status state) override;

    // ---- Moving ----

    void transform_by_current(const transform &motion, bool record = false) override;
    void reset_current_transform(bool to_raw_values) override;
    void set_shape_flag(bool starts_fresh) override;
    bool nudge(cyclic_counter &counter, double scale) override;
    void shift_freedom(std::span<const double> increments) override;
    bool finish_solution(const finish_options &options) override;
    void apply_drag(::sketch_solver::drag_type type, const transform &motion, std::optional<double> radius,
                    bool is_listed) override;

    /// The mean of the members' positions.
    vector2 centre() const;

protected:
    set_node(void *application, node_list &owner, geometry_type_code set_kind);

    /// Plans the set to be placed from its `constraining_links`.
    virtual void place_as_it_stands(node_list &resolved, node_list &candidates, node_list &connections);
    /// Moves the set so that they hold.
    virtual placement_level solve_from_links(const finish_options &options);
    placement_level turn_to_satisfy(link_end &angular);
    virtual transform nudge_motion(double step, double scale) const;

    /// The ends on the members, of radii too, from which the plan places the set.
    std::vector<link_end *> placing_links_;

private:
    /// An iteration cannot keep a member in its place, except by equations.
    void proxy_for_fixed_member();

    mutable std::optional<int> fixed_member_count_;
    mutable g_node *last_fixed_member_ = nullptr;
    std::vector<g_node *> thawed_;
};

/// Null for every other kind.
inline set_node *as_set(g_node *geometry) {
    return geometry && geometry->is_set_node() ? static_cast<set_node *>(geometry) : nullptr;
}

/// The geometry itself if it is a set, else the set that it has joined; null when there is none.
inline set_node *set_of(g_node &geometry) {
    return as_set(geometry.is_set_node() ? &geometry : geometry.owning_set());
}

/// Takes back the motion of this stage from the geometry, and from all that shares a set with it.
void take_back_motion(g_node &geometry);

/// Retires the connections inside the sets of the list; answers whether there were any.
bool prune_set_member_connections(const node_list &geometries);

} // namespace sketch_solver
