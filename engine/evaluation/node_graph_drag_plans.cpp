// Which plans a step of a drag goes through. The first step begins with `first_drag_plan`, and every further
// one with the plan that the last step has ended with. `next_drag_plan` tells what follows within the step. A
// selection that was to turn, and cannot, then makes the step once more without the turn, and tries its plans
// anew.

#include "engine/base/resolution_context.h"
#include "engine/evaluation/drag_targets.h"
#include "engine/evaluation/node_graph.h"
#include "engine/nodes/drag/drag_ties.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Whether it comes back if the plan after it does worse.
bool gives_way_on_trial(drag_plan plan) { return plan != drag_plan::carried && !changes_least(plan); }

} // namespace

bool drag_attempt::is_worse_than(const drag_attempt &other) const {
    return ending != other.ending ? ending > other.ending : miss > other.miss + linear_resolution();
}

/// What serves a step next, after what `drag_attempts_` tell. Nothing when the last attempt stands.
std::optional<drag_plan> node_graph::next_drag_plan(listed_geometries listed) {
    const drag_attempt &last = drag_attempts_.back();
    if (last.ending == drag_ending::aborted || keeps_drag_plan_)
        return std::nullopt;
    // The last plan was on trial. Where it does worse, the one before it serves for the rest of the drag.
    if (drag_attempts_.size() > 1)
        if (const drag_attempt &before = drag_attempts_.end()[-2]; gives_way_on_trial(before.plan)) {
            keeps_drag_plan_ = last.is_worse_than(before);
            return keeps_drag_plan_ ? std::optional(before.plan) : std::nullopt;
        }

    const bool has_reached = last.ending == drag_ending::reached;
    switch (last.plan) {
    case drag_plan::carried:
        if (!has_reached)
            return holding_plan(listed);
        break;
    case drag_plan::least_change:
        // A construction may find its way where the least change leads nowhere.
        if (!has_reached)
            return drag_plan::held;
        break;
    case drag_plan::held:
        // An iteration keeps near what a construction throws far. It also finds a place where an arch is
        // dragged away from the lamp that hangs on it: no pull could, for a curve has no point to pull.
        if (last.ending == drag_ending::thrown ||
            (last.ending == drag_ending::impossible && std::ranges::none_of(listed, has_place_to_pull) &&
             current_options().solve_non_algebraic))
            return drag_plan::held_nearby;
        [[fallthrough]];
    case drag_plan::held_nearby:
        if (!has_reached && one_system_could_do_better(listed, last.ending))
            return one_system_plan(listed);
        break;
    case drag_plan::held_as_one_system:
    case drag_plan::pulled:
        // What is within reach again need only be held.
        if (has_reached)
            return holding_plan(listed);
        break;
    case drag_plan::pulled_gently: // does as well within reach
        break;
    }
    return std::nullopt;
}

drag_plan node_graph::first_drag_plan(listed_geometries listed) {
    return can_be_carried(listed) ? drag_plan::carried : holding_plan(listed);
}

/// What is held keeps the rest as it is drawn, and costs least.
drag_plan node_graph::holding_plan(listed_geometries listed) {
    return can_change_least(listed, freedoms_of_a_point) ? drag_plan::least_change : drag_plan::held;
}

/// For what is out of reach of a plan that holds. No point of a line can be pulled, and what the sketch keeps
/// from turning need only be held by its place.
drag_plan node_graph::one_system_plan(listed_geometries listed) {
    const g_node &first = *listed.front().geometry;
    if (listed.size() == 1 && (first.is_line() || is_held_in_vain(first)))
        return drag_plan::held_as_one_system;
    return can_change_least(listed, freedoms_of_a_pull) ? drag_plan::pulled_gently : drag_plan::pulled;
}

} // namespace sketch_solver
