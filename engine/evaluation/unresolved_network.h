#pragma once

#include "engine/graph/graph_pieces.h"
#include "engine/graph/visit_mark.h"

namespace sketch_solver {

class d_node;
class g_node;

/// Which motions of a piece of the graph are of interest, and so which connections can hinder them.
enum class piece_motion {
    rigid,
    keeping_directions, ///< angular connections do not count
};

/// The geometry that is still to be planned around one free node, as a graph of indices. A set is one vertex.
/// The network ends at held geometry, so that it is small even where that has many connections.
struct unresolved_network {
    struct vertex {
        g_node *body;
        /// It is held, or has a tie that the edges do not show: no piece that has it inside may be moved.
        bool is_grounded;
        /// All its edges are plain connections, whose ends an image can take, and its radii are given.
        bool can_be_imaged;
        /// The value of one of its edges or radii is left to an iteration.
        bool has_bounded_value;
    };

    /// Adds its free nodes to `seen`. Uses the nodes' numbers, which must be 0, and clears them again.
    unresolved_network(g_node &start, piece_motion motion, visited_set<g_node> &seen);

    /// The same with one vertex for all free-standing lines of one direction, along which a piece that hangs
    /// on several of them can still slide. Connections among these lines are left out.
    unresolved_network with_joined_lines(int direction_label) const;

    /// By count, in how many ways its geometries can move against each other; negative when it has too many
    /// connections.
    int inner_freedoms = 0;
    int held_count = 0;

    index_table<vertex> vertices;
    index_table<graph_edge> edges; ///< from the first end of the connection to the second
    index_table<d_node *> connections;
    /// The vertex that stands for several lines; its body is one of them, a held one if there is any.
    int joined_lines = NO_INDEX;
    /// Some of the connections relate directions, so that it is smaller for motions that keep these.
    bool has_angular_connections = false;

private:
    int index_of(g_node &body);
    void follow_links(int index, const g_node &geometry, piece_motion motion);
};

} // namespace sketch_solver
