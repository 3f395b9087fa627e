#pragma once

// The figures of `prune_coincidence_chains`, by the geometry from which each is entered.

namespace sketch_solver {

class g_node;

void prune_line_figures_at(g_node &point);
void prune_circle_figures_at(g_node &circle);

} // namespace sketch_solver
