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

/// Whether `geometry` is the mirror image of `image` in `axis`, be it by a retired spoke or by lying on the
/// axis.
bool internal_link_joins(g_node &geometry, const g_node &image, const g_node &axis);

/// The mirror image of `geometry` in `axis`, possibly itself; null when none is known. Retired spokes count
/// only with `include_retired`. `spoke`, unless null, receives the spoke that says so, or null.
g_node *internal_link_between(g_node &geometry, const g_node &axis, bool include_retired,
                              d_node **spoke = nullptr);

} // namespace sketch_solver
