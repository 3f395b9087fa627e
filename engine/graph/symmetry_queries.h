#pragma once

// What the labels and the spokes of SYMMETRIC constraints say about mirror images. "Identical" means: with
// the same rigid label. The spokes meant here are those from a mirrored geometry, not from the axis.

#include "engine/base/ptr_stack.h"

namespace sketch_solver {

class d_node;
class g_node;
class link_end;

/// Whether `geometry` is its own mirror image in `axis`. A centre may lie on the axis through a retired
/// COINCIDENT only with `include_retired`; `on_axis`, unless null, receives that connection, or null.
bool coincident_with(g_node &geometry, const g_node &axis, bool include_retired, d_node **on_axis = nullptr);

/// The enabled spoke, at `geometry` or at what identity links join to it, that mirrors it onto `image` in
/// `axis`. Null when there is none, or when `geometry` is identical to either.
d_node *find_internal_link_between(g_node &geometry, const g_node &image, const g_node &axis);

inline bool has_internal_link_between(g_node &geometry, const g_node &image, const g_node &axis) {
    return find_internal_link_between(geometry, image, axis) != nullptr;
}

/// Whether `geometry` is the mirror image of `image` in `axis`, be it by a retired spoke or by lying on the
/// axis.
bool internal_link_joins(g_node &geometry, const g_node &image, const g_node &axis);

/// The mirror image of `geometry` in `axis`, possibly itself; null when none is known. Retired spokes count
/// only with `include_retired`. `spoke`, unless null, receives the spoke that says so, or null.
g_node *internal_link_between(g_node &geometry, const g_node &axis, bool include_retired,
                              d_node **spoke = nullptr);

/// Whether a SYMMETRIC that has not been replaced by spokes mirrors `geometry` onto `image` in `axis`.
bool has_symmetric_to(g_node &geometry, const g_node &image, const g_node &axis);

/// Push the enabled, respectively disabled, spoke ends of all geometry that has the position of `geometry`.
void collect_internal_links(g_node &geometry, ptr_stack<link_end> &spokes);
void collect_disabled_internal_links(g_node &geometry, ptr_stack<link_end> &spokes);

/// Pushes the enabled spoke ends, at `geometry` and what is identical to it, whose axis is parallel to
/// `parallel_to`; with null, all of them.
void collect_axis_spokes(g_node &geometry, ptr_stack<link_end> &spokes, const g_node *parallel_to);

/// For a line: the lines whose direction is the mirror image of its own, in axes parallel to `parallel_to`
/// (null for any). Each is pushed on `lines`, and the spoke that relates it on `spokes`.
void gather_symmetry_pairs(g_node &line, ptr_stack<g_node> &lines, ptr_stack<d_node> &spokes,
                           const g_node *parallel_to);

/// Gives `number` to `geometry` and to all that identity links and symmetries lead to from there.
void number_mirror_group(g_node &geometry, int number);

} // namespace sketch_solver
