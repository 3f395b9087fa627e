#pragma once

// Retiring a connection that others imply.

#include <initializer_list>
#include <span>

namespace sketch_solver {

class d_node;
class g_node;
class link_end;

/// Retires the connection as PRUNED, and with it its images and copies other than the `reasons`, of which any
/// may be null. False, and nothing changes, when it is retired already or refuses.
bool prune_with_duplicates(d_node &implied, std::span<d_node *const> reasons);
bool prune_with_duplicates(d_node &implied, std::initializer_list<d_node *> reasons = {});
bool prune_with_duplicates(link_end &implied, std::initializer_list<const link_end *> reasons);

/// The same without reasons; a shared distance goes alone.
bool prune_d_node(d_node &implied);
bool prune_link_connection(link_end &implied);

/// Of shared distances that are known to be equal, prunes each that shares its value with an earlier one.
bool prune_repeated_shared_distances(std::span<d_node *const> equal_distances);

/// Two shared distances from the geometry to one other are one distance: joins their classes and prunes one.
/// Answers how many it has pruned. May erase value nodes.
int merge_duplicate_shared_distances(g_node &geometry);

} // namespace sketch_solver
