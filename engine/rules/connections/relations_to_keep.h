#pragma once

// Where several symmetries or pattern relations say the same of directions or of positions, one of them keeps
// that part. All link ends here are those of spokes, at the geometry.

#include "engine/base/ptr_stack.h"

namespace sketch_solver {

class link_end;

/// Leave, in their order, the enabled ends whose relation still has that part.
void keep_angle_part_links(ptr_stack<link_end> &spokes);
void keep_position_part_links(ptr_stack<link_end> &spokes);

/// The higher, the better the relation serves placement: best between geometries that are also joined
/// directly, then at one that is dragged, then between simple kinds. No two pairs of one kind tie by chance.
double relation_keep_score(const link_end &spoke);

} // namespace sketch_solver
