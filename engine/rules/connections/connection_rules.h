#pragma once

// Rules that restate or drop single connections.

namespace sketch_solver {

class graph_contents;

/// Restates every directed distance that is in play for the solvers, which know only plain ones: as the
/// distance between two internal lines that touch its ends and lie across its direction. What this adds lasts
/// as long as the plan.
void prepare_directed_distances(graph_contents &graph);

// These two run at the head of every cycle, on fresh rigid labels.

/// Retires what relates a geometry to itself. A point or circle that is its own image is put on the axis.
void retire_self_related_connections(graph_contents &graph);

/// Of the incidences, tangencies, symmetries and shared distances that say the same of the same geometries,
/// leaves one.
void prune_repeated_statements(graph_contents &graph);

/// A directed distance between points that fixed geometry holds on lines across its direction is
/// over-defined.
void refuse_held_directed_distances(graph_contents &graph);

} // namespace sketch_solver
