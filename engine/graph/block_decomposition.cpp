/*
 * Sorts connections into biconnected blocks by a depth-first search. The constructor does all the
 * work: it files each connection under both its ends, then searches from each vertex not yet
 * reached. On the way down `follow` stacks connections as open; on the way back `leave` cuts
 * finished blocks off the top. The map is filled before the search and its elements never move, so
 * `path_` may hold pointers to them.
 */
#include "engine/graph/block_decomposition.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>
#include <unordered_map>

namespace sketch_solver {
namespace {

/// The classical depth-first search with low points, on a stack of its own.
class block_search {
public:
    explicit block_search(std::span<d_node *const> connections) {
        for (d_node *connection : connections) {
            vertices_[connection->end_node_1].edges.push_back(connection);
            vertices_[connection->end_node_2].edges.push_back(connection);
        }
        for (const d_node *connection : connections)
            if (vertex &root = vertices_[connection->end_node_1]; root.depth == 0)
                search_from(root);
    }

    std::vector<std::vector<d_node *>> blocks;

private:
    struct vertex {
        std::vector<d_node *> edges;
        std::size_t next_edge = 0;
        int depth = 0; ///< 0 until it is reached
        int low = 0;   ///< the least depth that its subtree has an edge to
        const d_node *arrival = nullptr;
        std::size_t edges_before = 0; ///< open edges when `arrival` was taken
    };

    vertex &across(const d_node &edge, const vertex &from) {
        vertex &first = vertices_[edge.end_node_1];
        return &first == &from ? vertices_[edge.end_node_2] : first;
    }

    void search_from(vertex &root) {
        root.depth = root.low = 1;
        path_.push_back(&root);
        while (!path_.empty()) {
            vertex &here = *path_.back();
            if (here.next_edge < here.edges.size())
                follow(*here.edges[here.next_edge++], here);
            else
                leave(here);
        }
    }

    // A connection is filed at both ends and so comes up twice; one that closes a cycle is taken
    // only from its deeper end. Comparing with `arrival` by connection, not by vertex, lets a
    // second connection between the same two vertices close a cycle.
    void follow(d_node &edge, vertex &here) {
        vertex &there = across(edge, here);
        if (there.depth == 0) {
            there.depth = there.low = here.depth + 1;
            there.arrival = &edge;
            there.edges_before = open_edges_.size();
            open_edges_.push_back(&edge);
            path_.push_back(&there);
        } else if (there.depth < here.depth && &edge != here.arrival) {
            here.low = std::min(here.low, there.depth);
            open_edges_.push_back(&edge);
        }
    }

    void leave(const vertex &here) {
        path_.pop_back();
        if (path_.empty())
            return;
        vertex &parent = *path_.back();
        parent.low = std::min(parent.low, here.low);
        // Nothing below `here` reaches above `parent`, so what was opened since is one block. With
        // ab, bc, ca, cd searched from a, d has low 4 against depth 3 of c, and cd is cut off
        // alone; later b has low 1 against depth 1 of a, and ab, bc, ca follow.
        if (here.low >= parent.depth) {
            blocks.emplace_back(open_edges_.begin() + static_cast<std::ptrdiff_t>(here.edges_before),
                                open_edges_.end());
            open_edges_.resize(here.edges_before);
        }
    }

    std::unordered_map<const g_node *, vertex> vertices_;
    std::vector<vertex *> path_;
    std::vector<d_node *> open_edges_;
};

} // namespace

std::vector<std::vector<d_node *>> find_blocks(std::span<d_node *const> connections) {
    return block_search(connections).blocks;
}

} // namespace sketch_solver
