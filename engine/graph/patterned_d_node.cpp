/*
 * Relates two instances of a pattern through a hub with three spokes, which stand in for the
 * direct constraint during one evaluation. `prepare` fixes the multiplier and builds the hub, and
 * the spoke functions read that multiplier back through the hub's owner. `restore_ends` drops the
 * hub, so the next `prepare` builds a new one.
 */
#include "engine/graph/patterned_d_node.h"

#include "engine/base/callback_dispatch.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cassert>
#include <limits>

namespace sketch_solver {

patterned_d_node::patterned_d_node(void *application, g_node &first, g_node &second, g_node &pattern,
                                   node_list &owner)
    : image_d_node(nullptr, first, second, pattern, &owner, GRX_PATTERNED, application) {}

patterned_d_node::patterned_d_node(g_node &first, g_node &second, g_node &pattern, int steps,
                                   node_list &owner)
    : image_d_node(nullptr, first, second, pattern, &owner, GRX_PATTERNED, nullptr), multiplier_(steps) {}

int patterned_d_node::stated_multiplier() const {
    // Without an application the stored number is the answer, so `premise_holds` compares it with
    // itself and cannot fail.
    if (!access->application)
        return multiplier_;
    const int answered = frustum::pattern_multiplier(access->application, end_node_1->application_geometry(),
                                                     end_node_2->application_geometry());
    // The lowest int has no positive counterpart, and `spoke_multiplier` negates the number for
    // one direction. It becomes 0, with which the constraint never holds.
    return answered == std::numeric_limits<int>::min() ? 0 : answered;
}

bool patterned_d_node::holds_by_known_step() const {
    const pattern_node &pattern = *third_geometry()->as_pattern();
    const solve_geometry &defining = *pattern.defining_node->shape;
    linear_pattern_geometry row(nullptr, defining.direction());
    circular_pattern_geometry ring(nullptr, defining.position());
    // The cast gives both branches the base type as an lvalue, so `known` refers to `row` or
    // `ring` itself and the step is set on that object, not on a sliced copy.
    pattern_geometry &known =
        pattern.kind() == GRX_LINEAR_PATTERN ? static_cast<pattern_geometry &>(row) : ring;
    known.set_raw_step(pattern.known_step());
    return pattern_instance_matches(*end_node_1->shape, *end_node_2->shape, known, stated_multiplier());
}

void patterned_d_node::prepare() {
    d_node::prepare();
    if (hub) {
        step_aside();
        return;
    }
    // Stored before the spokes exist, since they read it; `premise_holds` later compares it with a
    // fresh answer.
    multiplier_ = stated_multiplier();
    graph_contents *graph = owner_node();
    assert(graph && "the hub and the spokes need a partition");
    hub = new d3_hub_node(*this, graph->unknown_list);
    hand_over_to<pattern_spoke_d_node>(*hub, GRX_PATTERN_SPOKE, GRX_PATTERN_SPOKE, graph->internal_d_list);
    equate_radii(graph->internal_d_list);
}

void patterned_d_node::restore_ends() {
    hub = nullptr;
    image_d_node::restore_ends();
}

d_status_code patterned_d_node::merge_d_status(d_status_code status) { return merge_with_parts(status, hub); }

pattern_node &pattern_of(const d_node &spoke) { return *spoke.hub_third_geometry()->as_pattern(); }

int spoke_multiplier(const d_node &spoke) {
    assert(spoke.type == GRX_PATTERN_SPOKE);
    return static_cast<const patterned_d_node *>(spoke.hub_of()->owner_d_node())->multiplier();
}

int spoke_multiplier(const d_node &spoke, const g_node &instance) {
    // With a multiplier of 3 this gives 3 from the first geometry and -3 from the second.
    return &instance == spoke.hub_first_geometry() ? spoke_multiplier(spoke) : -spoke_multiplier(spoke);
}

bool state_parallel_instances(d_node &spoke, node_list &internal_connections) {
    g_node &first = *spoke.hub_first_geometry();
    g_node &second = *spoke.hub_second_geometry();
    // The order matters: directions are released only for a linear pattern whose two instances
    // pass the direction test, but before the labels are compared. Equal labels therefore give
    // false with the directions already released.
    if (!spoke.first_end_node()->as_linear_pattern() || !first.has_direction_kind(true) ||
        !second.has_direction_kind(true) || !spoke.release_directions() || first.same_direction_label(second))
        return false;
    first.add_internal_constraint(GRX_PARALLEL, second, internal_connections);
    return true;
}

d_node *add_pattern_instance(g_node &first, g_node &second, pattern_node &pattern, int steps,
                             node_list &internal_connections) {
    auto *relation = new patterned_d_node(first, second, pattern, steps, internal_connections);
    relation->begin_evaluation();
    return relation->hub->spokes.back();
}

} // namespace sketch_solver
