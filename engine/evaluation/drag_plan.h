#pragma once

#include <cstddef>

namespace sketch_solver {

/// What the plan of a drag does with the dragged geometry. `node_graph_drag_plans.cpp` tells which plans a
/// step goes through.
enum class drag_plan {
    carried,      ///< moves it by its motion, as all that is free does, and solves nothing
    least_change, ///< holds it at its targets, and of the solutions takes the one that changes the least
    held,         ///< holds it at its targets, and loosens it as far as the count of freedoms demands
    held_nearby,  ///< the same, but what a construction would throw far is left to an iteration
    held_as_one_system, ///< as held, with all that hangs on it solved together
    pulled,             ///< pulls it towards them, in one system with all that hangs on it
    pulled_gently       ///< the same, and changes the least that brings it as near to them
};

constexpr bool changes_least(drag_plan plan) {
    return plan == drag_plan::least_change || plan == drag_plan::pulled_gently;
}

constexpr bool pulls(drag_plan plan) { return plan == drag_plan::pulled || plan == drag_plan::pulled_gently; }

/// Whether it places nothing in closed form that an iteration can take.
constexpr bool solves_as_one_system(drag_plan plan) {
    return plan == drag_plan::held_as_one_system || pulls(plan);
}

/// Whether it constructs all that it can.
constexpr bool constructs(drag_plan plan) {
    return plan == drag_plan::held || plan == drag_plan::held_nearby;
}

/// Of a selection with more, half gives way together.
constexpr std::size_t most_held_geometries = 16;
/// In a small figure the least change can be found at every step.
constexpr int most_geometries_of_small_figure = 150;

/// A figure leaves a choice if it has more freedoms than the drag takes.
/// A point that reaches its target takes both of its freedoms. One that falls short can often move along one
/// way only.
constexpr int freedoms_of_a_point = 2;
constexpr int freedoms_of_a_pull = 1;

/// How a step of a drag has ended, the best first.
enum class drag_ending {
    reached,    ///< the dragged geometry is at its targets
    missed,     ///< it is not
    thrown,     ///< a construction has moved something much farther
    spoilt,     ///< a tangency has turned over
    impossible, ///< nothing dragged was solved, or something that held is broken
    aborted
};

/// What one plan has made of a step.
struct drag_attempt {
    drag_plan plan;
    drag_ending ending;
    double miss = 0.0; ///< how far the dragged geometry is from its targets, in all

    bool is_worse_than(const drag_attempt &other) const;
};

} // namespace sketch_solver
