#pragma once

namespace sketch_solver {

class g_node;
class link_end;

/// Whether the free circle `circle` must be refused a closed-form placement from its three links: their
/// types do not fit the kinds at the far ends, they repeat what the far geometries already carry, or no
/// construction reproduces the present configuration. True means refuse.
bool triangle_case(g_node &circle, link_end &first, link_end &second, link_end &third);

} // namespace sketch_solver
