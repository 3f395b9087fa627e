#pragma once

// What the sources of local solving share.
//
// Local solving makes the plan of an evaluation. A node that could be placed if all its neighbours stood is
// taken out of the graph, its links are hidden from those neighbours, and they are asked in turn. Nothing
// moves meanwhile; the plan is carried out later, in the opposite order. "The links" of a node are always its
// enabled ones.

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <span>

namespace sketch_solver {

using link_stack = ptr_stack<link_end>;

/// The links of the node in list order, for a loop during which connections are retired.
link_stack copy_of_links(const g_node &geometry);

inline bool has_type(const link_end &end, dimension_type_code type) { return end.type() == type; }

/// The far node, or the set that holds it.
inline g_node *far_body(const link_end &end) { return end.partner_end()->node_or_set(); }

/// The connection's value is an unknown, of its own or shared with others.
inline bool has_unknown_value(const d_node &connection) {
    return connection.value_end != nullptr || connection.value_node_link() != nullptr;
}

// ---- Classification ----

/// Whether the node has a local solution that has not been taken yet.
inline bool is_waiting(g_node &geometry) {
    return geometry.classify_local_solve(nullptr, nullptr, true) != LOCAL_NONE;
}

/// Whether `links` are two that say the same thing twice, such as distances to two parallel lines, and so
/// cannot place `geometry` or its group of `variant` (VARIANT_NONE for the node alone).
bool is_like_pair(g_node &geometry, const link_stack &links, group_variant variant);

/// LOCAL_GROUP or LOCAL_NONE. `links_out` receives the links that leave the group, and `value_linked` how
/// many links of the group carry an unknown value.
local_solve_code classify_as_group(g_node &geometry, g_node **out_node, link_stack *links_out,
                                   int &value_linked);

/// Adds to `members`, depth first, the node and all that connections of `variant` glue to it.
void collect_local_group(g_node &geometry, group_variant variant, visited_set<g_node> &members);
/// Whether that group is small enough to be looked at now; if not, the node's search is postponed.
bool local_group_within_budget(g_node &geometry, group_variant variant);

/// LOCAL_SYMMETRIC_PAIR, LOCAL_SPOKE_CHAIN or LOCAL_NONE.
local_solve_code classify_by_spokes(g_node &geometry, g_node **out_node);

/// Geometries that are each the mirror image of the one before, seen from the first of them. Both stacks
/// have what is nearest to that geometry at the bottom.
struct spoke_chain {
    link_stack leaving_links;
    link_stack spokes; ///< each at the geometry that is nearer to the start
};
spoke_chain collect_chain_boundary(g_node &start, group_variant variant);
/// Carries the shape back over all `spokes`, from the last geometry of their chain to the first.
void carry_to_chain_start(std::span<link_end *const> spokes, solve_geometry &shape);

/// Whether the local solution in the node's `local_code` is to place it as such an end.
inline bool is_end_of_spoke_chain(const g_node &geometry) {
    return geometry.local_code == LOCAL_SPOKE_CHAIN || geometry.local_code == LOCAL_SPOKE_CHAIN_NO_CIRCLE;
}

/// The links of a geometry and of its mirror image, those between the two only once.
struct mirror_pair {
    link_stack links;
    link_end *spoke = nullptr; ///< at the geometry; null when it has no image, and then `links` are its own
};
mirror_pair pair_links(const g_node &geometry, bool with_equal_radius);

// ---- Readiness ----

local_readiness pair_readiness(g_node &geometry);
local_readiness chain_readiness(g_node &geometry);

/// For a node between two far geometries whose relative position is not known yet.
local_readiness unsettled_readiness(const g_node &geometry, const link_end &first, const link_end &second,
                                    const g_node &first_far, const g_node &second_far);

// ---- Taking nodes out of the graph ----

/// Resolves the value nodes all of whose connections are among `links`.
void complete_shared_values(const link_stack &links, node_list &resolved, node_list &candidates);
/// Gives a placing connection its final state and hides it from the far node and from its value.
void retire_placing_link(link_end &end, node_status state);
/// Moves the node to `candidates` unless it is on its partition's list of resolved nodes.
void return_to_candidates(g_node &geometry, node_list &candidates);

// Each of these hands one aspect of a node, with the connections that concern it, to a new node on
// `candidates`, and ties the two by relations on `connections`. The node is then left with few enough links.

g_node *make_symmetry_proxy(g_node &geometry, node_list &candidates, node_list &connections);
g_node *make_radius_proxy(g_node &circle, node_list &candidates, node_list &connections);
g_node *make_centre_proxy(g_node &circle, node_list &candidates, node_list &connections);
g_node *make_ellipse_radius_proxy(g_node &ellipse, node_list &candidates, node_list &connections);

// Each of these puts a node on `resolved` that will place the geometry together with others. After a refusal
// no such node is left.

bool place_as_group(g_node &geometry, const link_stack &links, node_list &resolved, node_list &candidates);
bool bundle_pair(g_node &geometry, node_list &resolved, node_list &candidates);
bool cluster_chain(g_node &geometry, node_list &resolved, node_list &candidates);
bool cluster_locally(g_node &geometry, node_list &resolved, node_list &candidates);

// ---- What the local solution in a node's `local_code` involves ----

/// Whether its mirror image is drawn on the same side of their axis, nearer to that. The nearer one has to
/// cross the axis: if the other one did, they would change places, and what lies between them be inside out.
bool has_nearer_image(const g_node &geometry);

/// How firmly the solution would hold the node: 0 for not at all, above 1 when that is no question.
double local_measure_of(g_node &geometry);
/// Whether the two points of a line do not tell where it runs, see `are_drawn_on_one_another`.
bool is_drawn_beside_its_points(g_node &line);
/// The nodes that it moves.
ptr_stack<g_node> involved_nodes(g_node &geometry);
/// The links that it uses.
link_stack involved_links(g_node &geometry);

} // namespace sketch_solver
