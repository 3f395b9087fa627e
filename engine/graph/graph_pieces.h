#pragma once

// Where a graph can be cut at one or two vertices. Vertices and edges are plain indices here.

#include <array>
#include <span>
#include <vector>

namespace sketch_solver {

inline constexpr int NO_INDEX = -1;

/// A vector that is indexed by what the graph is made of.
template <class T>
struct index_table : std::vector<T> {
    using std::vector<T>::vector;
    T &operator[](int index) { return std::vector<T>::operator[](static_cast<std::size_t>(index)); }
    const T &operator[](int index) const {
        return std::vector<T>::operator[](static_cast<std::size_t>(index));
    }
    int count() const { return static_cast<int>(this->size()); }
    T pop() {
        const T top = this->back();
        this->pop_back();
        return top;
    }
};

using graph_edge = std::array<int, 2>;

/// Edges that, together with those of the pieces below it, touch the rest of the graph only at `cut`.
struct graph_piece {
    /// The second is NO_INDEX for a piece that hangs at one vertex, and both are for the last piece.
    std::array<int, 2> cut{NO_INDEX, NO_INDEX};
    /// Comes later than this piece; NO_INDEX for the last one.
    int parent = NO_INDEX;
};

struct piece_tree {
    index_table<graph_piece> pieces;
    /// An edge between the two vertices of a cut belongs to the side of the parent.
    index_table<int> piece_of_edge;
};

enum class cut_size { one_vertex, up_to_two_vertices };

/// Takes a connected graph without loops apart, in linear time and without recursion. Unless a cut at vertex
/// 0 parts them, the last piece holds the first edge of that vertex.
piece_tree find_pieces(int vertex_count, std::span<const graph_edge> edges, cut_size cuts);

} // namespace sketch_solver
