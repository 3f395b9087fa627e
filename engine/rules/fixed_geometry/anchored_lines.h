#pragma once

// What fixed geometry says about where a line must lie, without solving anything.

#include "engine/base/small_array.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/rules/fixed_geometry/disc_tree.h"

#include <optional>
#include <unordered_map>
#include <vector>

namespace sketch_solver {

class d_node;
class g_node;
class graph_contents;
class hub_node;

/// Fixed, and not being dragged.
bool stays_put(const g_node &geometry);
/// Such a geometry that is identical to this one; null when there is none.
g_node *staying_member(g_node &geometry);

/// The fixed geometries from whose places something has been concluded.
using premises = small_array<const g_node *, 6>;

/// Adds an internal COINCIDENT. When the application redraws one of `given`, the plan is made anew.
void add_incidence_given(graph_contents &graph, g_node &point, g_node &line, const premises &given);

/// The symmetries between two different geometries of that kind that have given up no part.
std::vector<hub_node *> whole_symmetries_of(const graph_contents &graph, bool (g_node::*is_wanted)() const);

struct anchored_line {
    vector2 point;
    vector2 direction;
    premises given;

    solve_line shape() const { return {point, direction}; }
};

/// Reads the labels when it is made, and remembers its answers.
class line_anchors {
public:
    explicit line_anchors(const graph_contents &graph);

    /// A geometry that stays put and is identical to this one; null when there is none.
    const g_node *fixed_twin(const g_node &geometry) const;
    /// Whether one is concentric with it.
    bool has_fixed_place(const g_node &geometry) const;
    /// As a fixed line gives it.
    std::optional<vector2> direction_of(const g_node &line) const;

    // Where a line must lie; null when that is not known in this way.

    const anchored_line *through_fixed_points(g_node &line);
    /// From the direction of a fixed line, and a fixed point on it or a fixed circle or ellipse that it
    /// touches.
    const anchored_line *place_from_anchors(g_node &line);
    /// In either way, or because it is fixed.
    const anchored_line *in_any_way(g_node &line);

private:
    using answers = std::unordered_map<int, std::optional<anchored_line>>;
    using line_search = std::optional<anchored_line> (line_anchors::*)(g_node &) const;

    const anchored_line *remembered(answers &known, line_search search, g_node &line) const;
    std::optional<anchored_line> search_fixed_points(g_node &line) const;
    std::optional<anchored_line> search_anchors(g_node &line) const;
    std::optional<anchored_line> search_twin(g_node &line) const;

    // Geometry that stays put, by its labels.
    std::unordered_map<int, const g_node *> by_identity_, by_centre_, by_direction_;
    answers through_points_, from_anchors_, as_twin_;
};

/// Finds the line that stays put in a given place.
class fixed_line_index {
public:
    explicit fixed_line_index(const graph_contents &graph);
    /// Null when there is none.
    g_node *find(const solve_line &place) const;

private:
    std::vector<g_node *> lines_;
    disc_tree tree_;
    double tolerance_;
};

} // namespace sketch_solver
