#pragma once

// The relations that fixed geometry, or the members of one set, happen to satisfy, recorded as internal
// connections that take no freedoms. They let the rules treat two fixed lines that lie on each other as one,
// for example. Equal radii need no connection: the labels find them.
//
// Geometry that stays and geometry that a drag moves by one matrix are related each among themselves; what is
// dragged in any other way is related to nothing. No pass tests every pair, and none changes the order of
// `geometries`.

namespace sketch_solver {

class graph_contents;
class node_list;
enum class rule_mode;

/// COINCIDENT, and for lines PARALLEL too, from one of some identical geometries to each of the others.
void relate_coincident_fixed_geometry(const node_list &geometries, node_list &relations);

/// CONCENTRIC, PARALLEL and PERPENDICULAR in the same way. Of identical geometries only one takes part.
/// Members without a connection do so only with `include_unlinked`.
void relate_fixed_directions_and_centres(const node_list &geometries, node_list &relations,
                                         bool include_unlinked);

/// COINCIDENT for points on curves, and TANGENT, where one of the two has a dimension to solve.
void relate_fixed_incidences(const node_list &geometries, node_list &relations);

// What fixed geometry and rigid sets decide of the rest.

/// A line that has its direction and its place from fixed geometry is put on the other fixed points there.
/// `prune_rigid_relations` takes the surplus away.
bool rule_line_dimension_transfer(graph_contents &graph);
/// Mirrored points on two lines that fixed points make one: the second point is on the first line instead.
bool rule_coincident_lines_at_point(graph_contents &graph, rule_mode mode);

/// A point's image lies on the image of its line, where fixed geometry makes two lines images.
void prune_fixed_coincidences(graph_contents &graph);
/// The same for fixed parallels on either side of the fixed point in which the pair's line crosses the axis.
void prune_symmetric_points_on_parallels(graph_contents &graph);
/// A point of the set that holds a circle's centre keeps its distance from it.
void prune_set_concentric_circles(graph_contents &graph);
/// Places, for a moment, all that logical constraints tie to fixed geometry or to one set, and prunes the
/// connections that were not needed for it and hold.
void prune_rigid_relations(graph_contents &graph);

} // namespace sketch_solver
