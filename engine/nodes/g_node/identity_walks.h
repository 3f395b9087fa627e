#pragma once

// The walks over the identity group of a node, and over the cluster of an aspect around it.

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

// Links that leave the identity group
// Each pushes the link ends of the whole group whose far node is outside its rigid group.

// Enabled ends.
void collect_outside_links(g_node &start, ptr_stack<link_end> &found);
void collect_links_of_type(g_node &start, dimension_type_code type, ptr_stack<link_end> &found);

// Enabled and disabled ends of connections that are not settled.
void collect_active_links_of_type(g_node &start, dimension_type_code type, ptr_stack<link_end> &found);
void collect_active_links_of_two_types(g_node &start, dimension_type_code first, dimension_type_code second,
                                       ptr_stack<link_end> &found);

// Links that leave the cluster of an aspect
// The cluster is what enabled connections with that aspect reach. Nothing here calls this.

void collect_cluster_boundary(g_node &start, connection_aspect aspect, ptr_stack<link_end> &found);
void collect_cluster_boundary_of_type(g_node &start, connection_aspect aspect, dimension_type_code type,
                                      ptr_stack<link_end> &found);

// Members of the identity group

/// Pushes `start` and, depth first, the rest of its group; with `skip_internal` only what the application's
/// connections lead to.
void collect_identity_group(g_node &start, ptr_stack<g_node> &members, bool skip_internal = false);
/// Sets `mark` throughout the group, enters no marked node, and pushes what it marks on `marked`.
void mark_identity_group(g_node &start, const visit_mark &mark, ptr_stack<g_node> &marked);

} // namespace sketch_solver
