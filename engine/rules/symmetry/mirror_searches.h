#pragma once

// The steps from which the searches for mirrored figures are made.

#include "engine/rules/connections/figure.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <span>

namespace sketch_solver {

class fixed_directions;

/// A point on both curves; none also when both are crowded.
std::optional<common_neighbour> uncrowded_common_point(g_node &first, g_node &second);

/// The enabled links that leave the identity group.
ptr_stack<link_end> outside_links(g_node &geometry);

/// Their directions differ by more than 45 degrees.
bool are_nearer_perpendicular(const g_node &first, const g_node &second);

/// Whether two mirrored lines are one that stands across the axis, so that any other line across it mirrors
/// that one too, and what touches it twice may lie anywhere. They are when it takes less of a move to turn
/// both across than to bring `place` onto the axis, where it belongs if they are two. So a low roof whose
/// ridge is drawn beside its axis, or twice, stays a roof, and level lines leave the uprights between columns
/// of holes apart.
bool are_one_across(const symmetry &lines, vector2 place, fixed_directions &fixed);

/// For each rigid group a member that is fixed, and that no drag or move takes along.
class fixed_members {
public:
    explicit fixed_members(const graph_contents &graph);

    /// Null when it has none.
    g_node *of(const g_node &geometry) const;
    const std::vector<g_node *> &all() const { return members_; }

private:
    std::vector<g_node *> members_;
    std::unordered_map<int, g_node *> by_label_;
};

/// Two mirrored points, the line across the axis on which they lie, and the point in which it meets the axis.
/// A MIDPOINT on a line ends up as this.
struct bisected_chord {
    symmetry ends;
    g_node &line;
    link_end &end_on_line;
    common_neighbour middle; ///< of the line and the axis

    bisected_chord reversed() const { return {ends.reversed(), line, end_on_line, middle}; }
};

class bisected_chords {
public:
    explicit bisected_chords(const mirror_map &mirrors);

    const std::vector<bisected_chord> &all() const { return chords_; }
    // Both are empty at a point that has too many.
    /// Each with the point as its first end.
    std::span<const bisected_chord> from(const g_node &point) const { return select(by_end_, point); }
    std::span<const bisected_chord> about(const g_node &middle) const { return select(by_middle_, middle); }

private:
    using chords_by_label = std::unordered_map<int, std::vector<bisected_chord>>;

    static std::span<const bisected_chord> select(const chords_by_label &chords, const g_node &point);

    std::vector<bisected_chord> chords_;
    chords_by_label by_end_;
    chords_by_label by_middle_;
};

/// The connections from which another one follows.
class reasons {
public:
    template <class... Parts>
    reasons(const Parts &...parts) {
        (add(parts), ...);
    }

    /// All are in force, and none is `implied` itself.
    bool stand_without(const d_node &implied) const;
    std::span<d_node *const> connections() const { return {connections_.begin(), connections_.end()}; }

private:
    void add(d_node *connection);
    void add(const link_end &link) { add(link.dimension()); }
    void add(const symmetry &mirrored) { add(mirrored.hub.spokes[0]); }
    void add(const mirror_image &image) { add(image.reason); }
    void add(const common_neighbour &common);
    void add(const bisected_chord &chord);
    void add(const reasons &more);

    small_array<d_node *, 16> connections_;
};

/// Retires the connection and its images, provided that the reasons stand without it.
bool retire_if_implied(link_end &implied, const reasons &because);

/// Of a figure in which any one of `links` follows from the others and `because`, retires the first that
/// can be.
bool retire_one_of(std::initializer_list<link_end *> links, const reasons &because);

} // namespace sketch_solver
