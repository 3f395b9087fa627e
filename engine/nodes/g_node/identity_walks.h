#pragma once

// The walks over the identity group of a node, and over the cluster of an aspect around it.

#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

// Links that leave the identity group
// Each pushes the link ends of the whole group whose far node is outside its rigid group.

// Enabled ends.
void collect_outside_links(g_node &start, ptr_stack<link_end> &found);
void collect_links_of_type(g_node &start, dimension_type_code type, ptr_stack<link_end> &found);
/// Stops when `found` holds `limit` ends; 0 is no limit.
void collect_links_of_two_types(g_node &start, dimension_type_code first, dimension_type_code second,
                                ptr_stack<link_end> &found, int limit = 0);
/// Only connections with both ends enabled.
void collect_links_of_type_skipping_disabled(g_node &start, dimension_type_code type,
                                             ptr_stack<link_end> &found);

// Enabled and disabled ends of connections that are not settled.
void collect_active_outside_links(g_node &start, ptr_stack<link_end> &found);
void collect_active_links_of_type(g_node &start, dimension_type_code type, ptr_stack<link_end> &found);
void collect_active_links_of_two_types(g_node &start, dimension_type_code first, dimension_type_code second,
                                       ptr_stack<link_end> &found);
/// The group also extends over the PARALLEL between a line and its symmetry proxy.
void collect_links_through_equal_groups(g_node &start, dimension_type_code type, ptr_stack<link_end> &found);

/// Disabled ends toward unmarked nodes. The nodes entered keep `mark` and are pushed on `entered`.
void collect_disabled_outside_links(g_node &start, ptr_stack<link_end> &found, const visit_mark &mark,
                                    ptr_stack<g_node> &entered);

// Links that leave the cluster of an aspect
// The cluster is what enabled connections with that aspect reach.

void collect_cluster_boundary(g_node &start, connection_aspect aspect, ptr_stack<link_end> &found);
void collect_cluster_boundary_of_type(g_node &start, connection_aspect aspect, dimension_type_code type,
                                      ptr_stack<link_end> &found);
void collect_cluster_boundary_by(g_node &start, connection_aspect aspect, bool (*accepts)(const d_node &),
                                 ptr_stack<link_end> &found);
/// These two leave out settled connections.
void collect_active_cluster_boundary(g_node &start, connection_aspect aspect, ptr_stack<link_end> &found);
void collect_active_cluster_boundary_of_type(g_node &start, connection_aspect aspect,
                                             dimension_type_code type, ptr_stack<link_end> &found);

// Members of the identity group

/// Pushes `start` and, depth first, the rest of its group; on `passed` the link ends that led to them.
void collect_identity_group(g_node &start, ptr_stack<g_node> &members, ptr_stack<link_end> *passed = nullptr,
                            const link_end *skip = nullptr, bool skip_internal = false);
/// The marking walks leave `mark` set, enter no marked node, and push what they mark on `members`.
void mark_identity_group_once(g_node &start, const visit_mark &mark, ptr_stack<g_node> *members = nullptr,
                              const link_end *skip = nullptr);
void unmark_identity_group(g_node &start, const visit_mark &mark, const link_end *skip = nullptr);
/// Crosses only the identity links of `start` that hold at present.
void mark_group_filtered(g_node &start, const visit_mark &mark, ptr_stack<g_node> *members = nullptr,
                         const link_end *skip = nullptr);
/// Also crosses CONCENTRIC connections between points and circles. Without `members` it clears the mark.
void mark_identity_group(g_node &start, const visit_mark &mark, ptr_stack<g_node> *members);
/// Writes `number` throughout the group.
void set_group_stamp(g_node &start, int stamp);
inline void clear_group_stamp(g_node &start) { set_group_stamp(start, 0); }

} // namespace sketch_solver
