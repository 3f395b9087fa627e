#pragma once

// Rules that restate or drop single connections.

namespace sketch_solver {

class node_graph;

/// Restates every directed distance that is in play for the solvers, which know only plain ones: as the
/// distance between two internal lines that touch its ends and lie across its direction. What this adds lasts
/// as long as the plan.
void prepare_directed_distances(node_graph &graph);

} // namespace sketch_solver
