/*
 * Keeps the common step of a pattern in tune with its defining geometry and its spokes from one
 * evaluation to the next. prepare_evaluation ties the pattern to the defining geometry, then
 * solve_pattern finds a step and places the spokes by it. Between evaluations the step is carried
 * by known_step_, which refresh_identity_group writes and reset reads back into the shape. While
 * collapsed is set, the step is zero whatever the spokes show.
 */
#include "engine/nodes/patterns/pattern_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/placement/drivers/pattern_spokes.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace sketch_solver {

namespace {

/// The line that defines a row may have come to lie the other way round.
double step_along_defining_node(const pattern_node &pattern) {
    const solve_geometry &shape = *pattern.shape;
    const double step = shape.pattern_value() * shape.pattern_orientation();
    const bool runs_backwards = pattern.kind() == GRX_LINEAR_PATTERN &&
                                dot(shape.direction(), pattern.defining_node->shape->direction()) < 0.0;
    // The step is told relative to the defining line, because start_from_defining_node aims the
    // pattern along that line again. With orientation 1, a step of 5 against the line is told as
    // -5.
    return runs_backwards ? -step : step;
}

} // namespace

pattern_node *make_pattern_node(void *application, g_node &defining, node_list &owner) {
    pattern_node *pattern = nullptr;
    if (defining.is_point() || defining.is_circle_kind())
        pattern = new circular_pattern_node(application, defining, owner);
    else if (defining.is_line() || defining.is_parametric_or_spline())
        pattern = new linear_pattern_node(application, defining, owner);
    // The defining geometry has to know of the pattern, so that erasing it reaches forget();
    // remove() takes the entry back.
    if (pattern)
        defining.add_dependant(*pattern);
    return pattern;
}

// A count of 0 or 1 gives 1, where std::gcd(0, 6) would give 6. Otherwise 8 and 12 give 4.
step_count common_divisor(step_count first, step_count second) {
    return std::min(first, second) < 2 ? 1 : std::gcd(first, second);
}

// ---- Both kinds ----

pattern_node::pattern_node(std::unique_ptr<pattern_geometry> own_shape, g_node &defining, node_list &owner)
    : g_node(std::move(own_shape), owner), defining_node(&defining) {}

// The answer is a list of its own, so callers can retire or move spokes while they walk through
// it. The type test leaves out the internal link to the defining geometry.
std::vector<d_node *> pattern_node::spokes() const {
    std::vector<d_node *> found;
    for (const link_end *end : links.enabled())
        if (end->type() == GRX_PATTERN_SPOKE)
            found.push_back(end->dimension());
    return found;
}

void pattern_node::transfer_spokes(pattern_node &heir) {
    assert(same_kind(heir) && &heir != this);
    for (d_node *spoke : spokes())
        spoke->move_first_end(heir);
    // With a reference geometry the step counts as determined, so this pattern follows the heir
    // until reset() lets go of it.
    pattern_shape().set_reference_geometry(&heir.pattern_shape());
}

void pattern_node::collapse_pattern_spokes(node_list &internal_connections) {
    for (d_node *spoke : spokes()) {
        g_node &first = *spoke->hub_first_geometry();
        g_node &second = *spoke->hub_second_geometry();
        // Instances that already belong to one set need no further link, but their spoke is
        // retired all the same.
        if (!first.same_set(second))
            first.add_identity_link(second, internal_connections);
        spoke->retire(PRUNED);
    }
    // This must be set before solve_pattern, which reads it to choose zero instead of a step from
    // the drawing.
    collapsed = true;
    solve_pattern();
}

void pattern_node::remove() {
    // Its relations have no link end on it, by which they would go.
    for (connector *relation : references.connections.snapshot())
        relation->remove();
    defining_node->remove_dependant(*this);
    g_node::remove();
}

void pattern_node::forget(g_node &erased) {
    if (&erased == defining_node)
        remove();
    else
        g_node::forget(erased);
}

void pattern_node::replace_defining_node(g_node &old_node, g_node &new_node) {
    if (defining_node == &old_node)
        defining_node = &new_node;
}

std::vector<g_node *> pattern_node::enquire_dependants() {
    std::vector<g_node *> found = g_node::enquire_dependants();
    // Erasing before inserting names the defining geometry once and in front, even if the base
    // class has found it too.
    std::erase(found, defining_node->representative());
    found.insert(found.begin(), defining_node->representative());
    return found;
}

void pattern_node::reset() {
    // The pattern whose step it has followed may be erased from here on.
    pattern_shape().set_reference_geometry(nullptr);
    pattern_shape().set_raw_step(known_step());
    g_node::reset();
}

void pattern_node::refresh_identity_group(hand_over occasion) {
    if (is_undo(occasion))
        known_step_.undo(occasion);
    else
        known_step_.tell(occasion, step_along_defining_node(*this));
}

void pattern_node::prepare_evaluation() {
    // The order matters: the tie clears collapsed and, for a linear pattern, renews the direction.
    // Solving first would work with what the last evaluation left behind.
    known_step_.begin_plan();
    start_from_defining_node();
    solve_pattern();
}

void pattern_node::start_from_defining_node() {
    collapsed = false;
    add_internal_d(*defining_node, as_linear_pattern() ? GRX_PARALLEL : GRX_CONCENTRIC,
                   top_owner()->internal_d_list);
}

void pattern_node::solve_pattern() {
    // Also while a move is planned: an undo leads back to the raw step.
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    pattern_shape().value = collapsed ? 0.0 : find_step();
    // Only now is it clear in which sense the instances run.
    for (d_node *spoke : spokes())
        spoke->place();
}

bool pattern_node::agrees_with_defining_node() const {
    return kind() == GRX_LINEAR_PATTERN ? are_parallel(*shape, *defining_node->shape)
                                        : same_position(*shape, *defining_node->shape);
}

bool pattern_node::nudge(cyclic_counter &counter, double scale) {
    const double step = shape->pattern_value();
    // The base class may disturb the whole shape, so a determined step is put back afterwards. An
    // undetermined one keeps its nudge.
    const bool is_nudged = g_node::nudge(counter, scale);
    if (is_nudged && pattern_determined())
        shape->set_pattern_value(step);
    return is_nudged;
}

local_solve_code pattern_node::classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                                    bool allow_centre_split) {
    if (is_held())
        return g_node::classify_local_solve(out_node, links_out, allow_centre_split);
    // The count is tested first, since links_leave_it_placeable expects two links at most.
    if (links.active() > 2 || !links_leave_it_placeable())
        return LOCAL_NONE;
    if (out_node)
        *out_node = this;
    return LOCAL_DIRECT;
}

local_readiness pattern_node::local_solve(g_node **out_node, bool allow_centre_split) {
    if (is_held())
        return g_node::local_solve(out_node, allow_centre_split);
    local_code = classify_local_solve(out_node, nullptr, allow_centre_split);
    // A direct classification is not enough: recording the sides must succeed as well, which a
    // negative answer denies.
    return local_code == LOCAL_DIRECT && record_local_sides(nullptr) >= 0 ? READINESS_READY
                                                                          : READINESS_NOT_LOCAL;
}

// ---- Along a line ----

linear_pattern_node::linear_pattern_node(void *application, g_node &defining, node_list &owner)
    : pattern_node(std::make_unique<linear_pattern_geometry>(application, defining.shape->direction(false)),
                   defining, owner) {}

void linear_pattern_node::start_from_defining_node() {
    // The direction is copied before the base class adds the PARALLEL, so the pattern already
    // agrees with the line when it is tied to it.
    static_cast<linear_pattern_geometry &>(*shape).step_vector = defining_node->shape->direction(false);
    pattern_node::start_from_defining_node();
}

// Two links that both bear on the direction are refused, even if the freedoms they take would fit.
bool linear_pattern_node::links_leave_it_placeable() const {
    int angular = 0;
    int taken = 0;
    for (const link_end *end : links.enabled()) {
        const d_node &connection = *end->dimension();
        angular += connection.is_angular_type() || connection.needs_direction_test();
        taken += connection.freedoms_taken;
    }
    return angular <= 1 && taken <= freedoms;
}

/// The nearest instances show the step best.
double linear_pattern_node::find_step() {
    const std::vector<d_node *> relations = spokes();
    // Pairs compare their first part first, and false comes before true. Spokes that span no steps
    // or whose first instance is drawn along the pattern therefore come last, and fewer steps win
    // among the rest. Of usable spokes over 3 and 2 steps and one over 1 step drawn along the
    // pattern, the one over 2 is taken.
    const auto shown_worse = [this](const d_node *spoke) {
        const int steps = std::abs(spoke_multiplier(*spoke));
        return std::pair(steps == 0 || is_drawn_along(*spoke->hub_first_geometry()->shape, *shape), steps);
    };
    if (relations.empty())
        return shape->pattern_value();
    // Even the best spoke may show no step; then the present value stays, as it does without
    // relations.
    return linear_step_from_pair(instances_of(*std::ranges::min(relations, {}, shown_worse)), *shape)
        .value_or(shape->pattern_value());
}

} // namespace sketch_solver
