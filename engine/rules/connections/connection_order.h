#pragma once

// Which connections are carried over to the images of their geometries, and in which order. Of a connection
// and its images the first in this order stays, so it favours the part of the sketch that is dimensioned.

#include <functional>
#include <vector>

namespace sketch_solver {

class d_node;
class graph_contents;

/// A connection with its separation from the nearest dimension; 0 when no dimension leads to it.
struct connection_level {
    d_node *connection;
    int level;
};

/// The enabled connections that are `wanted`, the application's first. Without any dimension the levels count
/// from what is being dragged or moved.
std::vector<connection_level> seed_connection_levels(graph_contents &graph,
                                                     const std::function<bool(const d_node &)> &wanted);
/// Whether `first` comes after `second`.
bool propagation_order_compare(const connection_level &first, const connection_level &second);
std::vector<d_node *> connections_in_propagation_order(graph_contents &graph,
                                                       const std::function<bool(const d_node &)> &wanted);

/// The help points choose no more than a near or a far side, so the connection speaks for its images.
bool help_sides_settled(const d_node &connection);
/// They choose another side than the closest points would.
bool help_side_pending(const d_node &connection);
/// An image without help points would mean the same place.
bool help_allows_propagation(const d_node &connection);

} // namespace sketch_solver
