#pragma once

// How much of the drawing moves when two lines become one.

#include "engine/base/vector2.h"

#include <optional>
#include <unordered_set>

namespace sketch_solver {

class g_node;
class node_list;

/// The directions that fixed lines have, read when they are first asked for: most plans have no use for them.
class fixed_directions {
public:
    explicit fixed_directions(const node_list &geometries) : geometries_(geometries) {}

    bool hold(const g_node &line);

private:
    const node_list &geometries_;
    std::optional<std::unordered_set<int>> labels_;
};

/// How far the turn takes what moves farthest, when the two become one and `corner` stays in place. The line
/// with less on it turns, unless its direction is fixed.
double way_of_turn(g_node &first, g_node &second, vector2 corner, fixed_directions &fixed);
/// The same when `line` comes to stand across `axis`, which turns only if the direction of the line is fixed.
double way_of_turn_across(g_node &line, g_node &axis, vector2 corner, fixed_directions &fixed);

} // namespace sketch_solver
