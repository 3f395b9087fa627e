#pragma once

// Rules that restate or drop single connections.

namespace sketch_solver {

class graph_contents;

/// Restates every directed distance that is in play for the solvers, which know only plain ones: as the
/// distance between two internal lines that touch its ends and lie across its direction. What this adds lasts
/// as long as the plan.
void prepare_directed_distances(graph_contents &graph);

} // namespace sketch_solver
