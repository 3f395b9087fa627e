#pragma once

namespace sketch_solver {

class g_node;

/// The `underdefined_bits` in which trial and final solve differ by more than their errors. `loosely`: by
/// more than the resolutions.
unsigned difference_of_solves(const g_node &geometry, bool loosely);

} // namespace sketch_solver
