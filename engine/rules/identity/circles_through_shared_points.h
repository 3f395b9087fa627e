#pragma once

namespace sketch_solver {

class diamond_evidence;
class graph_contents;

/// Two circles through three common points are one circle; two common points of two circles, on one side of
/// the line of centres, are one point.
bool circles_through_shared_points(graph_contents &graph, diamond_evidence &evidence);

} // namespace sketch_solver
