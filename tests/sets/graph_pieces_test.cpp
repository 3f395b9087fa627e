// The cuts of random graphs, against trying every pair of vertices.

#include "engine/graph/graph_pieces.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <set>

namespace sketch_solver {
namespace {

using edge_list = index_table<graph_edge>;

// The first loop ties each vertex to an earlier one, which makes the graph connected. The extra
// edges may double existing ones, but an edge from a vertex to itself is dropped.
edge_list random_graph(int vertex_count, std::mt19937 &random) {
    const auto below = [&](int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); };
    edge_list edges;
    for (int vertex = 1; vertex < vertex_count; ++vertex)
        edges.push_back({below(vertex), vertex});
    for (int more = below(2 * vertex_count); more > 0; --more)
        if (const graph_edge edge{below(vertex_count), below(vertex_count)}; edge[0] != edge[1])
            edges.push_back(edge);
    return edges;
}

// A piece counts as within itself. The climb goes from parent to parent and ends at outer or, past
// the root, at NO_INDEX.
bool is_within(const piece_tree &tree, int piece, int outer) {
    while (piece != NO_INDEX && piece != outer)
        piece = tree.pieces[piece].parent;
    return piece == outer;
}

/// Whether the graph falls apart without two of its vertices.
bool has_separation_pair(const edge_list &edges, int vertex_count) {
    for (int first = 0; first < vertex_count; ++first) {
        for (int second = 0; second < first; ++second) {
            index_table<int> part(static_cast<std::size_t>(vertex_count));
            std::iota(part.begin(), part.end(), 0);
            std::set<int> present, parts;
            for (const auto &[one, other] : edges) {
                present.insert({one, other});
                // Joining two parts gives one label to all vertices of both. The labels are copied
                // first, because replace takes references and would otherwise overwrite the very
                // value it is looking for.
                if (one != first && one != second && other != first && other != second)
                    std::ranges::replace(part, int{part[one]}, int{part[other]});
            }
            // Vertices without an edge in this list are left out, or each would pass for a part of
            // its own. In a ring of four, taking out two opposite vertices leaves two parts, while
            // a triangle never leaves more than one.
            for (int vertex : present)
                if (vertex != first && vertex != second)
                    parts.insert(part[vertex]);
            if (parts.size() > 1)
                return true;
        }
    }
    return false;
}

TEST(graph_pieces, touch_the_rest_only_at_their_cuts_and_cannot_be_cut_further) {
    for (unsigned seed = 0; seed < 3000; ++seed) {
        std::mt19937 random(seed);
        const int vertex_count = 2 + static_cast<int>(seed % 12);
        const edge_list edges = random_graph(vertex_count, random);
        const piece_tree tree = find_pieces(vertex_count, edges, cut_size::up_to_two_vertices);

        for (int piece = 0; piece < tree.pieces.count(); ++piece) {
            const auto &[cut, parent] = tree.pieces[piece];
            // Children come before their parents, and the last piece is the one that may have no
            // parent.
            ASSERT_TRUE(parent > piece || piece + 1 == tree.pieces.count()) << seed;
            std::set<int> inside, outside;
            edge_list skeleton;
            // The edges are split into those of the piece with all its descendants and the others.
            // A vertex met on both sides must belong to the cut.
            for (int edge = 0; edge < edges.count(); ++edge) {
                (is_within(tree, tree.piece_of_edge[edge], piece) ? inside : outside)
                    .insert(edges[edge].begin(), edges[edge].end());
                if (tree.piece_of_edge[edge] == piece)
                    skeleton.push_back(edges[edge]);
            }
            for (int vertex : inside)
                ASSERT_TRUE(!outside.contains(vertex) || vertex == cut[0] || vertex == cut[1]) << seed;

            // The cuts towards the parent and the children join the skeleton as edges that stand
            // for what lies beyond them. Without them a piece could seem to fall apart although
            // the rest of the graph holds it together. Children have lower indices, so the search
            // can stop at the piece itself.
            for (int other = 0; other <= piece; ++other)
                if (const graph_piece &below = tree.pieces[other];
                    (other == piece || below.parent == piece) && below.cut[1] != NO_INDEX)
                    skeleton.push_back(below.cut);
            ASSERT_FALSE(has_separation_pair(skeleton, vertex_count)) << seed;
        }
    }
}

TEST(graph_pieces, are_found_in_a_ring_too_long_for_recursion) {
    constexpr int length = 200'000;
    edge_list ring;
    for (int vertex = 0; vertex < length; ++vertex)
        ring.push_back({vertex, (vertex + 1) % length});
    // A ring falls into triangles, two fewer than it has vertices: a ring of five gives three.
    // Here the pieces may form a chain so deep that a call for each level would exhaust the stack.
    EXPECT_EQ(find_pieces(length, ring, cut_size::up_to_two_vertices).pieces.count(), length - 2);
}

} // namespace
} // namespace sketch_solver
