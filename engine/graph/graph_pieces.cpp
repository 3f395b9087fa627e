/*
 * Takes a connected graph apart at single vertices and, on request, at pairs of them. A
 * depth-first search from vertex 0 closes a block of edges when a subtree cannot reach above the
 * vertex it hangs on, and hands larger blocks to pair_search under local indices. That search
 * walks three times: to orient the arcs, to renumber the vertices, and to cut off pieces, each
 * walk relying on the order that the one before left. Pieces are appended as they close, so a
 * parent has a higher index than what hangs on it.
 */
#include "engine/graph/graph_pieces.h"

#include "engine/base/small_array.h"

#include <algorithm>
#include <utility>

namespace sketch_solver {
namespace {

/// Those of one vertex, which mostly has few.
using edge_indices = small_array<int, 6>;

// The edges that are kept stay in their order.
template <class Test>
void erase_edges_that(edge_indices &edges, Test test) {
    edges.resize(static_cast<int>(std::ranges::remove_if(edges, test).begin() - edges.begin()));
}

/// Finds the separation pairs of a graph that no single vertex cuts, by the path search for triconnected
/// components. A piece that is found is replaced by one virtual arc between its pair; arcs side by side
/// become one. The first edge is never part of a piece.
class pair_search {
public:
    struct found_piece {
        // Vertex indices, not the numbers that the search gives.
        graph_edge cut;
        int arc; ///< the virtual one
    };

    // Does all the work, and the steps cannot change places: order_arcs sorts by the low points of
    // the palm tree, number_paths numbers along the sorted arcs, and search_paths reads those
    // numbers, the path starts and the fronds.
    pair_search(int vertex_count, std::span<const graph_edge> edges)
        : vertices_(static_cast<std::size_t>(vertex_count)) {
        for (const auto &[first, second] : edges)
            arcs_.push_back({.source = first, .target = second});
        join_parallel_edges();
        build_palm_tree();
        order_arcs();
        number_paths();
        search_paths();
    }

    /// Each comes before the piece that holds its arc.
    index_table<found_piece> pieces;

    /// The piece that holds an edge or a virtual arc; NO_INDEX for the remainder.
    int piece_of(int edge) {
        // Heirs can be joined in turn, which makes chains. The second loop shortens them: with 7
        // joined to 4 and 4 to 2, both lead straight to 2 afterwards.
        int last = edge;
        while (arcs_[last].joined_to != NO_INDEX)
            last = arcs_[last].joined_to;
        while (edge != last)
            edge = std::exchange(arcs_[edge].joined_to, last);
        return arcs_[last].piece;
    }

private:
    // A tree arc leads from parent to child, a frond from a vertex back to an ancestor. In the
    // final numbers the first goes up and the second down.
    enum class arc_kind { unseen, tree, frond };

    struct arc {
        int source, target;
        arc_kind kind = arc_kind::unseen;
        bool starts_path = false;
        int joined_to = NO_INDEX;
        int piece = NO_INDEX;

        // A gone arc stays in the table, so that indices remain valid and piece_of can still
        // follow it.
        bool is_gone() const { return joined_to != NO_INDEX || piece != NO_INDEX; }
        bool joins(int one, int other) const {
            return std::minmax(source, target) == std::minmax(one, other);
        }
    };

    struct vertex {
        /// All that touch it at first, then those that leave it.
        edge_indices arcs;
        // Cursor of the walk that is running; the arc followed last is the one before it.
        int next_arc = 0;
        int first_left = 0; ///< the arcs before this one are gone
        int number = 0;
        /// The two lowest numbers that its subtree has fronds to.
        int low_1 = 0, low_2 = 0;
        // Counts the vertex itself, so its subtree has the numbers from `number` to `number +
        // descendants - 1`.
        int descendants = 1;
        // Arcs at this vertex that are not gone, entering or leaving, virtual ones included.
        int degree = 0;
        int parent = NO_INDEX, parent_arc = NO_INDEX;
        edge_indices fronds; ///< that enter it, the first on top
    };

    /// A pair of vertex numbers that may cut off the vertices from `first` up to `highest`.
    struct candidate {
        int highest, first, second;
    };
    // Vertex numbers start at 1, so a `first` of -1 is below them all and stops open_candidate.
    static constexpr candidate end_of_path{0, NO_INDEX, 0};

    // ---- Preparation ----

    void join_parallel_edges() {
        for (int edge = 0; edge < arcs_.count(); ++edge)
            for (int end : {arcs_[edge].source, arcs_[edge].target})
                vertices_[end].arcs.push_back(edge);
        // Holds, for each neighbour, the edge that stands for the connection to it. It is not
        // cleared between vertices; joins() rejects entries that an earlier vertex left. Edges
        // come in rising order, so of edges 0 and 3 between the same two vertices, 3 is joined to
        // 0.
        index_table<int> edge_to(vertices_.size(), NO_INDEX);
        for (int here = 0; here < vertices_.count(); ++here) {
            vertex &v = vertices_[here];
            for (int edge : v.arcs) {
                // The sum of both ends less this one is the other: 2 + 5 - 2 = 5.
                const int there = arcs_[edge].source + arcs_[edge].target - here;
                if (int &known = edge_to[there];
                    known != NO_INDEX && known != edge && arcs_[known].joins(here, there))
                    arcs_[edge].joined_to = known;
                else
                    known = edge;
            }
            erase_edges_that(v.arcs, [this](int edge) { return arcs_[edge].is_gone(); });
            v.degree = v.arcs.size();
        }
    }

    /// Depth first from vertex 0. `follow` answers whether to go down an arc.
    template <class Follow, class Return>
    void walk(Follow follow, Return come_back) {
        for (vertex &v : vertices_)
            v.next_arc = 0;
        index_table<graph_edge> path; // vertex and arc
        for (int here = 0;;) {
            if (vertex &v = vertices_[here]; v.next_arc < v.arcs.size()) {
                // The cursor moves on before `follow` is called, so the arc stays at next_arc - 1
                // until its subtree is done. close_piece relies on this to replace it.
                if (const int edge = v.arcs[v.next_arc++]; follow(here, edge)) {
                    path.push_back({here, edge});
                    // Read only now, because `follow` may have turned the arc round.
                    here = arcs_[edge].target;
                }
            } else if (path.empty()) {
                return;
            } else {
                const auto [parent, edge] = path.pop();
                come_back(parent, here, edge);
                here = parent;
            }
        }
    }

    // Keeps the two numbers distinct where it can: a repeat of low_1 changes nothing. From 5 and
    // 5, noting 2 gives 2 and 5, then 3 gives 2 and 3, and another 2 leaves them so.
    static void note_low_point(vertex &v, int number) {
        if (number < v.low_1)
            v.low_2 = std::exchange(v.low_1, number);
        else if (number > v.low_1)
            v.low_2 = std::min(v.low_2, number);
    }

    void build_palm_tree() {
        // Counting from 1 leaves 0 to mean a vertex not yet reached.
        int count = 0;
        const auto reach = [&](vertex &v) { v.number = v.low_1 = v.low_2 = ++count; };
        reach(vertices_[0]);
        walk(
            [&](int here, int edge) {
                arc &a = arcs_[edge];
                // Each arc is listed at both ends. The end that meets it first decides its
                // direction, and the other end skips it here.
                if (a.kind != arc_kind::unseen)
                    return false;
                if (a.source != here)
                    std::swap(a.source, a.target);
                vertex &there = vertices_[a.target];
                a.kind = there.number == 0 ? arc_kind::tree : arc_kind::frond;
                if (a.kind == arc_kind::frond) {
                    note_low_point(vertices_[here], there.number);
                    return false;
                }
                reach(there);
                there.parent = here;
                there.parent_arc = edge;
                return true;
            },
            [&](int parent, int child, int) {
                // The child is finished, so its low points and its count are final.
                note_low_point(vertices_[parent], vertices_[child].low_1);
                note_low_point(vertices_[parent], vertices_[child].low_2);
                vertices_[parent].descendants += vertices_[child].descendants;
            });
    }

    /// The arcs that reach furthest back come first.
    void order_arcs() {
        // Among arcs that reach equally far back, a subtree that also reaches a second vertex
        // above the source goes first, then the frond, then a subtree that reaches no second one.
        // For a reach of 1 the ranks are 3, 4 and 5, and a reach of 2 begins at 6.
        const auto rank = [this](int edge) {
            const vertex &target = vertices_[arcs_[edge].target];
            if (arcs_[edge].kind == arc_kind::frond)
                return 3 * target.number + 1;
            return 3 * target.low_1 + (target.low_2 < vertices_[arcs_[edge].source].number ? 0 : 2);
        };
        for (int here = 0; here < vertices_.count(); ++here) {
            edge_indices &leaving = vertices_[here].arcs;
            // Arcs that enter are dropped, since the later walks and is_passed_through expect only
            // leaving ones.
            erase_edges_that(leaving, [&](int edge) { return arcs_[edge].source != here; });
            // The edge index breaks ties, so that equal ranks have a definite order.
            std::ranges::sort(leaving, {}, [&](int edge) { return std::pair(rank(edge), edge); });
        }
    }

    /// Numbers the vertices anew, so that the first child of each has the highest numbers.
    void number_paths() {
        // No tree arc leads to vertex 0, so it keeps the 1 that fills the table.
        index_table<int> renumbered(vertices_.size() + 1, 1);
        int highest = vertices_.count();
        bool at_path_start = true;
        walk(
            [&](int, int edge) {
                arc &a = arcs_[edge];
                vertex &there = vertices_[a.target];
                // A frond ends its path, so the arc walked after it starts the next one.
                a.starts_path = std::exchange(at_path_start, a.kind == arc_kind::frond);
                // A subtree takes the top of the numbers still free. With five vertices, a first
                // child whose subtree has three gets 5 - 3 + 1 = 3; when those three have been
                // left, `highest` is 2 for the next child.
                if (a.kind == arc_kind::frond)
                    there.fronds.push_back(edge);
                else
                    renumbered[there.number] = highest - there.descendants + 1;
                return a.kind == arc_kind::tree;
            },
            [&](int, int, int) { --highest; });

        vertex_at_.resize(renumbered.size());
        for (int here = 0; here < vertices_.count(); ++here) {
            vertex &v = vertices_[here];
            // Low points are numbers of the vertex itself or of ancestors. Their order survives
            // the renumbering, so low_1 is still not above low_2.
            for (int *number : {&v.number, &v.low_1, &v.low_2})
                *number = renumbered[*number];
            vertex_at_[v.number] = here;
            std::ranges::reverse(v.fronds);
        }
    }

    // ---- The graph as it is left ----

    int number(int index) { return vertices_[index].number; }

    /// The number of the source of the first frond that still enters the vertex; 0 when none does.
    int high_point(int index) {
        // Gone fronds are dropped for good, so later calls do not meet them again. One whose heir
        // is a tree arc goes as well, because the heir no longer enters here from below.
        edge_indices &fronds = vertices_[index].fronds;
        while (!fronds.empty()) {
            // A frond that has been joined to another keeps its turn.
            if (const int heir = arcs_[fronds.back()].joined_to;
                heir != NO_INDEX && arcs_[heir].kind == arc_kind::frond)
                fronds.back() = heir;
            else if (arcs_[fronds.back()].is_gone())
                fronds.pop_back();
            else
                return number(arcs_[fronds.back()].source);
        }
        return 0;
    }

    /// It has just the arc from its parent and one to a child.
    bool is_passed_through(int index) {
        vertex &v = vertices_[index];
        if (v.degree != 2)
            return false;
        // Gone arcs do not return, so this cursor never has to go back.
        while (v.first_left < v.arcs.size() && arcs_[v.arcs[v.first_left]].is_gone())
            ++v.first_left;
        // A higher number at the far end tells a tree arc from a frond.
        return v.first_left < v.arcs.size() && number(arcs_[v.arcs[v.first_left]].target) > v.number;
    }

    void add_to_degrees(int edge, int change) {
        vertices_[arcs_[edge].source].degree += change;
        vertices_[arcs_[edge].target].degree += change;
    }

    // The piece does not exist yet: its index is the one that close_piece will give it. All its
    // arcs must therefore be taken before that call.
    void take_into_piece(int edge) {
        arcs_[edge].piece = pieces.count();
        add_to_degrees(edge, -1);
    }

    // Arcs side by side count once in the degrees, which lets is_passed_through see a degree of 2.
    void join(int edge, int heir) {
        arcs_[edge].joined_to = heir;
        add_to_degrees(edge, -1);
    }

    /// Closes the piece. Its arc takes the place of the one that the search has last followed from `source`.
    int close_piece(int source, int target, arc_kind kind) {
        vertex &v = vertices_[source];
        const int edge = arcs_.count();
        // The table may move in memory here, so callers must hold arc indices, not references,
        // across this call.
        arcs_.push_back({.source = source, .target = target, .kind = kind});
        v.arcs[v.next_arc - 1] = edge;
        add_to_degrees(edge, 1);
        pieces.push_back({{source, target}, edge});
        return edge;
    }

    // ---- The search ----

    void open_candidate(candidate opened) {
        // Candidates that begin below the new one are merged into it. With {8, 3, 5} and {9, 4, 6}
        // on the stack, opening {6, 2, 6} leaves {9, 2, 5}.
        while (candidates_.back().first > opened.first) {
            const candidate enclosed = candidates_.pop();
            opened.highest = std::max(opened.highest, enclosed.highest);
            opened.second = enclosed.second;
        }
        candidates_.push_back(opened);
    }

    // Candidates are opened on the way down and tested on the way up. open_arcs_ holds the arcs
    // not yet in a piece, those of the latest subtree on top.
    void search_paths() {
        candidates_.push_back(end_of_path);
        walk(
            [this](int here, int edge) {
                const arc &a = arcs_[edge];
                const vertex &there = vertices_[a.target];
                if (a.kind == arc_kind::frond) {
                    if (a.starts_path)
                        open_candidate({number(here), there.number, number(here)});
                    open_arcs_.push_back(edge);
                } else if (a.starts_path) {
                    // The whole subtree is the candidate: a child numbered 5 with 3 descendants
                    // gives a `highest` of 7. The sentinel pushed next shields older candidates
                    // until this path is done.
                    open_candidate({there.number + there.descendants - 1, there.low_1, number(here)});
                    candidates_.push_back(end_of_path);
                }
                return a.kind == arc_kind::tree;
            },
            [this](int here, int child, int edge) {
                // Pushed only after the subtree, so that the tree arc lies above the arcs of its
                // child.
                open_arcs_.push_back(vertices_[child].parent_arc);
                cut_off_subtree(here, cut_off_stretches(here, child));
                // Candidates of the finished path go, together with the sentinel that was pushed
                // for it.
                if (arcs_[edge].starts_path)
                    while (candidates_.pop().first != end_of_path.first) {
                    }
                // A frond that enters `here` from beyond `highest` ties the inside of the
                // candidate to the outside, so that pair cuts nothing off.
                while (candidates_.back().first != end_of_path.first &&
                       candidates_.back().second != number(here) &&
                       high_point(here) > candidates_.back().highest)
                    candidates_.pop_back();
            });
    }

    /// Cuts off what lies between `here` and descendants of it, and answers the child that is left.
    int cut_off_stretches(int here, int child) {
        // A closed piece can make another possible, as its virtual arc brings a deeper vertex
        // directly below `here`. The loop goes on until neither kind of cut applies.
        while (here != 0 && (candidates_.back().first == number(here) || is_passed_through(child))) {
            // Between `here` and its own child lies no vertex to cut off.
            if (const candidate &top = candidates_.back();
                top.first == number(here) && vertices_[vertex_at_[top.second]].parent == here) {
                candidates_.pop_back();
                continue;
            }

            // An arc between the two vertices of the cut stays out of the piece. It is joined to
            // the virtual arc and so falls to the parent's side.
            int beside = NO_INDEX;
            if (is_passed_through(child)) {
                // The arc to the child is on top and the one that leaves the child is next. For 1
                // to 2 to 3, both go into the piece, 3 becomes the child, and the virtual arc runs
                // from 1 to 3.
                take_into_piece(open_arcs_.pop());
                child = arcs_[open_arcs_.back()].target;
                take_into_piece(open_arcs_.pop());
                if (!open_arcs_.empty() && arcs_[open_arcs_.back()].joins(here, child))
                    beside = open_arcs_.pop();
            } else {
                const candidate found = candidates_.pop();
                child = vertex_at_[found.second];
                const auto is_inside = [&](int end) {
                    return number(end) >= found.first && number(end) <= found.highest;
                };
                // The arcs of the piece lie together on top, so the first one with an end outside
                // the range finishes it.
                while (!open_arcs_.empty() && is_inside(arcs_[open_arcs_.back()].source) &&
                       is_inside(arcs_[open_arcs_.back()].target)) {
                    if (const int edge = open_arcs_.pop(); arcs_[edge].joins(here, child))
                        beside = edge;
                    else
                        take_into_piece(edge);
                }
            }

            const int stand_in = close_piece(here, child, arc_kind::tree);
            if (beside != NO_INDEX)
                join(beside, stand_in);
            open_arcs_.push_back(stand_in);
            // Keeps the tree true for the next turn, which tests the parent of a candidate's
            // second vertex.
            vertices_[child].parent = here;
            vertices_[child].parent_arc = stand_in;
        }
        return child;
    }

    /// Cuts off the subtree of `child` when its fronds reach only one vertex above `here`.
    void cut_off_subtree(int here, int child) {
        const vertex &v = vertices_[here], &below = vertices_[child];
        // Below the root, with no arc of `here` left to follow, only the arc from the root would
        // remain beyond the cut. The subtree is then kept as the remainder.
        const bool is_all_that_is_left = v.parent == 0 && v.next_arc == v.arcs.size();
        // With `here` numbered 4, low points 2 and 4 give a cut at 2 and 4. Low points 1 and 2
        // give none, because the subtree reaches two vertices above.
        if (below.low_2 < v.number || below.low_1 >= v.number || is_all_that_is_left)
            return;

        const auto is_inside = [&](int end) {
            return number(end) >= below.number && number(end) < below.number + below.descendants;
        };
        // One end inside is enough, so that the arcs from the subtree to the two cut vertices are
        // taken too.
        while (!open_arcs_.empty() &&
               (is_inside(arcs_[open_arcs_.back()].source) || is_inside(arcs_[open_arcs_.back()].target)))
            take_into_piece(open_arcs_.pop());

        const int above = vertex_at_[below.low_1];
        const int stand_in = close_piece(here, above, arc_kind::frond);
        if (!open_arcs_.empty() && arcs_[open_arcs_.back()].joins(here, above))
            join(open_arcs_.pop(), stand_in);
        // The arc from the parent is pushed only when `here` is left, so it is not on the stack
        // yet. The virtual arc beside it is joined to it at once and must not stay open.
        if (above == v.parent) {
            join(stand_in, v.parent_arc);
            return;
        }
        open_arcs_.push_back(stand_in);
        // It goes on top only if its source is higher than that of the present first frond. When
        // it has just inherited a frond's turn, high_point already answers v.number and it is not
        // entered twice.
        if (high_point(above) < v.number)
            vertices_[above].fronds.push_back(stand_in);
    }

    index_table<vertex> vertices_;
    index_table<arc> arcs_;
    index_table<int> vertex_at_;
    index_table<int> open_arcs_;
    index_table<candidate> candidates_;
};

/// Finds the blocks, by the classical search with low points, and has each taken apart.
class block_search {
public:
    block_search(int vertex_count, std::span<const graph_edge> edges, cut_size cuts)
        : edges_(edges.begin(), edges.end()), cuts_(cuts), vertices_(static_cast<std::size_t>(vertex_count)),
          piece_of_edge_(edges.size(), NO_INDEX) {
        for (int edge = 0; edge < edges_.count(); ++edge)
            for (int end : edges_[edge])
                vertices_[end].edges.push_back(edge);
    }

    // Needs at least vertex 0, and can run only once because the result takes the tables.
    piece_tree run() && {
        vertices_[0].depth = vertices_[0].low = 1;
        path_.push_back(0);
        while (!path_.empty()) {
            if (vertex &here = vertices_[path_.back()]; here.next_edge < here.edges.size())
                follow(here.edges[here.next_edge++]);
            else
                leave();
        }

        // A block hangs on the piece that holds the way to its vertex.
        for (int piece = 0; piece + 1 < pieces_.count(); ++piece)
            if (graph_piece &block = pieces_[piece]; block.cut[1] == NO_INDEX)
                block.parent =
                    block.cut[0] == 0 ? pieces_.count() - 1 : piece_of_edge_[vertices_[block.cut[0]].arrival];
        // The block closed last is the root of the tree, and the others at vertex 0 hang on it. A
        // lone vertex has no piece.
        if (!pieces_.empty())
            pieces_.back() = {};
        return {std::move(pieces_), std::move(piece_of_edge_)};
    }

private:
    struct vertex {
        edge_indices edges;
        int next_edge = 0;
        int depth = 0; ///< 0 until it is reached
        int low = 0;   ///< the least depth that its subtree has an edge to
        int arrival = NO_INDEX;
        std::size_t edges_before = 0; ///< open edges when `arrival` was taken
        int index_in_block = NO_INDEX;
    };

    void follow(int edge) {
        const int far = edges_[edge][0] + edges_[edge][1] - path_.back();
        vertex &here = vertices_[path_.back()], &there = vertices_[far];
        if (there.depth == 0) {
            there.depth = there.low = here.depth + 1;
            there.arrival = edge;
            // Noted before the push, so that the arrival edge belongs to the block it opens.
            there.edges_before = open_edges_.size();
            open_edges_.push_back(edge);
            path_.push_back(far);
        } else if (there.depth < here.depth && edge != here.arrival) {
            // Only the deeper end gets here, so the edge is opened once. A second edge to the
            // parent has an index other than `arrival` and counts as well.
            here.low = std::min(here.low, there.depth);
            open_edges_.push_back(edge);
        }
    }

    void leave() {
        const vertex &here = vertices_[path_.pop()];
        if (path_.empty())
            return;
        vertex &parent = vertices_[path_.back()];
        parent.low = std::min(parent.low, here.low);
        // Nothing below gets past the parent. With the parent at depth 2, a low of 2 closes a
        // block and a low of 1 does not.
        if (here.low >= parent.depth) {
            add_block(path_.back(), std::span(open_edges_).subspan(here.edges_before));
            open_edges_.resize(here.edges_before);
        }
    }

    void add_block(int root, std::span<const int> block) {
        // Up to three edges make at most a triangle, in which no pair parts the remaining
        // vertices.
        if (cuts_ == cut_size::up_to_two_vertices && block.size() > 3)
            add_pairs(root, block);
        // Edges that add_pairs has placed are skipped; those of its remainder already have the
        // index that the push below gives.
        for (int edge : block)
            if (piece_of_edge_[edge] == NO_INDEX)
                piece_of_edge_[edge] = pieces_.count();
        pieces_.push_back({.cut = {root, NO_INDEX}});
    }

    void add_pairs(int root, std::span<const int> block) {
        index_table<int> members;
        const auto index_in_block = [&](int index) {
            int &known = vertices_[index].index_in_block;
            if (known == NO_INDEX) {
                known = members.count();
                members.push_back(index);
            }
            return known;
        };
        // Makes the root local vertex 0, where pair_search begins.
        index_in_block(root);
        index_table<graph_edge> local;
        for (int edge : block)
            local.push_back({index_in_block(edges_[edge][0]), index_in_block(edges_[edge][1])});
        // A cut vertex belongs to several blocks, and each must number it afresh.
        for (int member : members)
            vertices_[member].index_in_block = NO_INDEX;

        pair_search search(members.count(), local);
        const int first = pieces_.count();
        // With 4 pieces so far and 2 found, these become 4 and 5, and the remainder is 6, which
        // add_block pushes afterwards.
        const auto holder = [&](int arc) {
            const int piece = search.piece_of(arc);
            return first + (piece == NO_INDEX ? search.pieces.count() : piece);
        };
        for (const auto &[cut, arc] : search.pieces)
            pieces_.push_back({{members[cut[0]], members[cut[1]]}, holder(arc)});
        // Arcs begin with the block's edges in the same order; the virtual ones come after them.
        for (int arc = 0; int edge : block)
            piece_of_edge_[edge] = holder(arc++);
    }

    index_table<graph_edge> edges_;
    const cut_size cuts_;
    index_table<vertex> vertices_;
    index_table<int> path_;
    index_table<int> open_edges_;
    index_table<graph_piece> pieces_;
    index_table<int> piece_of_edge_;
};

} // namespace

piece_tree find_pieces(int vertex_count, std::span<const graph_edge> edges, cut_size cuts) {
    return block_search(vertex_count, edges, cuts).run();
}

} // namespace sketch_solver
