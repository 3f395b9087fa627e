#pragma once

// Where several symmetries or pattern relations say the same of directions or of positions, one of them keeps
// that part.

namespace sketch_solver {

class link_end;

/// The higher, the better the relation serves placement: best between geometries that are also joined
/// directly, then at one that is dragged, then between simple kinds. No two pairs of one kind tie by chance.
/// `spoke` is the end at the geometry.
double relation_keep_score(const link_end &spoke);

} // namespace sketch_solver
