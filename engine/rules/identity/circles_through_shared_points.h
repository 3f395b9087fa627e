#pragma once

namespace sketch_solver {

class diamond_evidence;
class graph_contents;
struct identity_choices;

/// Two circles through three common points are one circle; two common points of two circles, on one side of
/// the line of centres, are one point. Notes the latter in `choices`.
bool circles_through_shared_points(graph_contents &graph, diamond_evidence &evidence,
                                   identity_choices &choices);

} // namespace sketch_solver
