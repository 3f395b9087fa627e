#pragma once

// A mirrored figure says most things twice: what holds on one half follows for the other. The rules find out
// which geometries are images of each other and say all that follows, which is surplus. The passes after the
// loop then leave each fact in the graph once, so that the second half hangs on its symmetries alone.

namespace sketch_solver {

class graph_contents;
class node_list;

/// A geometry that is mirrored onto its own place lies on the axis or crosses it at right angles; that
/// replaces the symmetry.
bool rule_symmetry_axis_degenerate(graph_contents &graph);
/// Two images of one geometry are one. A circle that touches its image touches the axis. An axis between
/// fixed geometry lies where they put it.
bool rule_symmetric_spoke_identity(graph_contents &graph);
/// What follows where a symmetry meets other symmetries, incidences and parallels. Also finds the symmetry of
/// a chord across a fixed diameter, so it needs none to begin with.
bool rule_symmetry_combinations(graph_contents &graph);
/// Points, lines and circles that mirrored connections determine are images too, or at least of one radius.
bool rule_symmetric_circles(graph_contents &graph);

/// Retires the incidence that a classic figure implies: midlines, parallelograms, mirrored contacts.
void prune_mirrored_figures(graph_contents &graph);
/// Retires the connections and the symmetries that are images of others.
void prune_mirror_images(graph_contents &graph, node_list &fixed_incidences);
/// Opens the rings of symmetries that imply one of their members, or a part of one.
void prune_symmetry_rings(graph_contents &graph);
/// Lines that are mirrored in each other are evenly spaced, which implies further symmetries among them.
void prune_lattice_symmetries(graph_contents &graph);
/// Takes from each symmetry the angle part or the position part that other symmetries and the labels imply.
void prune_symmetry_parts(graph_contents &graph);
/// The angle parts that right angles among evenly spaced lines imply.
void prune_lattice_angles(graph_contents &graph);

} // namespace sketch_solver
