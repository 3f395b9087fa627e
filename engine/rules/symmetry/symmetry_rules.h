#pragma once

// A mirrored figure says most things twice: what holds on one half follows for the other. These rules find
// out which geometries are images of each other and leave each fact in the graph once, so that the second
// half hangs on its symmetries alone. All need fresh labels, and take time in proportion to the connections.

namespace sketch_solver {

class graph_contents;

/// A geometry that is mirrored onto its own place lies on the axis or crosses it at right angles; that
/// replaces the symmetry. Answers whether the graph has changed.
bool rule_symmetry_axis_degenerate(graph_contents &graph);

/// Geometries that mirrored incidences determine are images too: they get a SYMMETRIC, or when they are one
/// and the same, what makes it its own image. Answers whether the graph has changed. What it adds is surplus
/// until `prune_mirrored_relations` has run.
bool rule_derived_images(graph_contents &graph);

/// Retires the relations without a value that are mirror images of others.
void prune_mirrored_relations(graph_contents &graph);

/// Takes from each symmetry what other symmetries, and the relations that are left, say already.
void prune_repeated_symmetries(graph_contents &graph);

} // namespace sketch_solver
