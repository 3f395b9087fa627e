/*
 * Keeps a curve parameter at one end of a dimension: makes and removes it, holds it while fixed,
 * and turns the results of the solver into a public status. The value is read from and written to
 * the help point of the dimension, so much of the code steers that point. In an evaluation
 * `make_parameter_unknown` holds a fixed help point and adds a link, `well_defined_status`
 * compares two solves, and `update_status` derives the public code; `reset_links` drops the ties
 * and frees the help point. Curves are compared by source node, so an image of a curve finds the
 * same parameter.
 */
#include "engine/graph/p_node.h"

#include "engine/base/callback_dispatch.h"
#include "engine/curves/curve_handle.h"
#include "engine/curves/curve_point.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/solution_reports.h"
#include "engine/placement/sides/dimension_end_parameters.h"
#include "engine/placement/sides/help_points.h"

#include <algorithm>
#include <cassert>
#include <cmath>

namespace sketch_solver {
namespace {

const g_node *source_of(const g_node &geometry) { return const_cast<g_node &>(geometry).source_node(); }

bool is_end_of(const d_node &dimension, const g_node &curve) {
    return source_of(*dimension.end_node_1) == source_of(curve) ||
           source_of(*dimension.end_node_2) == source_of(curve);
}

// With `only_end` given, both passes of the loop set the same handle, which does no harm. An end
// without a help handle is skipped.
void mark_help(const d_node &dimension, const g_node *only_end, bool used) {
    for (const g_node *end : {dimension.end_node_1, dimension.end_node_2})
        if (curve_handle *handle = dimension.access->help_handle(*(only_end ? only_end : end)->shape))
            handle->parameter_is_fixed = used;
}

// Expects unit vectors, whose cross product is the sine of the angle between them. Opposite
// directions therefore count as parallel too.
bool are_parallel(vector2 first, vector2 second) {
    return std::abs(cross(first, second)) < angular_resolution();
}

} // namespace

// Takes slot 0 if it is empty, else slot 1, so the slot does not tell which end the curve is. A
// third parameter would fail the assertion.
p_node::p_node(g_node &on_curve, d_node &of_dimension) : curve(on_curve), dimension(of_dimension) {
    p_node *&slot = dimension.parameter_nodes[dimension.parameter_nodes[0] ? 1 : 0];
    assert(!slot);
    slot = this;
    dimension.flags |= D_HELP_PARAMETER;
    curve.p_nodes.push_back(this);
}

void p_node::remove() {
    // Each call must take its user off `users`, or the loop would not end. Working from the back
    // lets the list shrink meanwhile.
    while (!users.empty()) {
        if (e_node *equation = users.back()->as_e_node())
            equation->remove_parameter(*this);
        else
            users.back()->remove();
    }
    clear_help_used(dimension, &curve);
    // The link is not deleted here; it only loses its pointer to this node, which would soon
    // dangle.
    if (fixed_link)
        fixed_link->parameter_nodes = {};
    std::ranges::replace(dimension.parameter_nodes, this, nullptr);
    std::erase(curve.p_nodes, this);
    if (is_of_application())
        frustum::erased_node(GRX_P_NODE, this, application);
    // The destructor is private, so deletion has to come through here. Neither a member nor a
    // caller's pointer may be used afterwards.
    delete this;
}

g_node &p_node::other_geometry() const {
    const bool curve_is_first = source_of(*dimension.end_node_1) == source_of(curve);
    return *(curve_is_first ? dimension.second_end_node() : dimension.first_end_node());
}

// Relies on a tie having the geometry opposite the curve as its first end.
g_node &p_node::acting_geometry() const { return tie ? *tie->end_node_1 : other_geometry(); }

// Dereferenced unchecked: the dimension must have help on this curve, which `make_p_node` tests
// before it makes a node.
curve_handle &p_node::help_handle() const { return *dimension.access->help_handle(*curve.shape); }

double p_node::parameter() const { return help_handle().parameter(); }

// The chain must have no cycle. If a follows b and b follows c, the result for a is c.
p_node &p_node::representative() {
    p_node *last = this;
    while (last->follows)
        last = last->follows;
    return *last;
}

std::optional<double> p_node::measured_parameter() const {
    if (!tie && (dimension.type == GRX_NORMAL || dimension.distance_direction().is_directed()))
        return std::nullopt;
    return solved_parameter();
}

void p_node::fix() {
    const g_status_code before = public_status;
    fix_state = is_fixed() ? FIX_FREE : FIX_FIXED;
    if (!is_of_application())
        return;
    // Cleared first, so that `g_status` gives G_FIXED or G_UNKNOWN and no earlier result. With all
    // three copies equal, a later swap cannot bring an old status back.
    status = UNKNOWN;
    public_status = saved_public_status = reported_public_status = g_status();
    notify_p_status(before, public_status, application);
}

// ---- One evaluation ----

void p_node::make_parameter_unknown() {
    dimension.flags |= D_HELP_PARAMETER;
    if (!is_fixed())
        return;
    set_help_used(dimension, &curve);
    // A directed distance gets no link, only the held help point. A link that exists already is
    // kept, not doubled.
    if (dimension.distance_direction().is_directed() || fixed_link)
        return;

    fixed_link = new d_node(curve, other_geometry(), &curve.top_owner()->internal_d_list, GRX_PARAMETER_LINK);
    fixed_link->parameter_nodes[0] = this;
    fixed_link->begin_evaluation();
    dimension.flags |= D_PARAMETER_NODES;
}

void p_node::reset_links() {
    dimension.flags &= ~(D_PARAMETER_NODES | D_PARAMETER_LINKS | D_HELP_UNKNOWN);
    clear_help_used(dimension, &curve);
    tie = nullptr;
    follows = nullptr;
}

// The test depends on the other geometry: a line needs only the direction of the tangent, a point
// or circle only its position, and another curve a nearest point of its own.
bool p_node::is_met_at(double place) const {
    const curve_point here(*curve.shape, place);
    const solve_geometry &other = *acting_geometry().shape;
    // The way to `place` must have no part along the tangent. With tangent (1, 0), a way of (0, 5)
    // passes whatever its length, while (2, 5) fails because its dot product is 2.
    const auto has_foot_here = [&here](vector2 place) {
        const vector2 away = place - here.point;
        return away.length() < linear_resolution() ||
               std::abs(dot(away, here.unit_tangent())) < linear_resolution();
    };
    if (other.kind == GRX_LINE)
        return are_parallel(here.unit_tangent(), other.line_direction());
    if (!other.is_ellipse_like())
        return has_foot_here(other.position());

    const solve_point meeting(here.point);
    // The search on the other curve starts from its own help point if that can be resolved, else
    // from the point on this curve.
    curve_handle on_other(other);
    if (!resolve_help_point(other, *dimension.access, on_other))
        on_other.set_point(here.point);
    curve_handle at_meeting(meeting);
    at_meeting.set_point(here.point);
    // Beyond the end of the other curve there is no foot, and its help point has stopped at that end.
    if (!on_other.is_fixed())
        nearest_points(other, on_other, meeting, at_meeting, on_other, at_meeting);
    const curve_point there(other, on_other.parameter());
    // Both are needed: the nearest point may lie square to this tangent although the curves run in
    // different directions there.
    return has_foot_here(there.point) && are_parallel(here.unit_tangent(), there.unit_tangent());
}

void p_node::catch_up() {
    if (users.empty())
        return;
    // The value comes from the parameter followed in the end, but it is this one's own help point
    // that moves. Without a measured value the point stays.
    if (const std::optional<double> solved = representative().measured_parameter())
        dimension.access->move_help_parameter(*curve.shape, *solved);
}

/// Not every placement moves the help point along. But a dependent curve has kept only its last shape.
std::optional<double> p_node::solved_parameter() const {
    if (curve.curve_has_dependence())
        return parameter();
    const end_parameter place =
        dimension_end_parameter(*curve.shape, acting_dimension().access.get(), *acting_geometry().shape);
    return place.found ? std::optional(place.value) : std::nullopt;
}

// The two calls of `solved_parameter` look alike, but the scope object between them switches to a
// trial mode, so the second measures the trial solve. The order of these lines matters.
void p_node::well_defined_status() {
    const double final_parameter = solved_parameter().value_or(parameter());
    // Turns a difference in parameter into a length along the curve: 0.001 at speed 50 is 0.05,
    // which is then held against the linear resolution.
    const double speed = curve.shape->evaluate(final_parameter).first.length();
    const evaluation_mode_scope trial(counts_from_start(current_evaluation_mode()) ? MODE_TRIAL_FROM_START
                                                                                   : MODE_TRIAL);
    double difference = solved_parameter().value_or(parameter()) - final_parameter;
    // On a closed curve, values on both sides of the seam are close. With period 1, 0.98 against
    // 0.01 differs by 0.97, which becomes -0.03.
    if (!curve.shape->is_bounded())
        difference = std::remainder(difference, curve.shape->period());
    status = std::abs(difference) * speed < linear_resolution() ? WELL_DEF : UNDER_DEF;
}

g_status_code p_node::g_status() const {
    if (is_fixed())
        return G_FIXED;
    if (status == UNKNOWN)
        return G_UNKNOWN;
    return status == WELL_DEF ? G_WELL_DEFINED : G_UNDER_DEFINED;
}

void p_node::update_status() {
    // A fixed parameter stays G_FIXED even when its dimension fails. A free one that is WELL_DEF
    // still shows G_OVER_DEFINED if the dimension is OVER_DEF.
    if (is_fixed() || status_is_resolved(dimension.state)) {
        public_status = g_status();
        return;
    }
    switch (dimension.state) {
    case NON_ALGEBRAIC:
        public_status = G_NON_ALGEBRAIC;
        break;
    case UNRESOLVED:
    case NOT_RESOLVABLE:
    case OVER_DEF:
        public_status = G_OVER_DEFINED;
        break;
    case BETWEEN_FIXED:
    case BETWEEN_SET_MEMBERS:
    case NOT_CHANGED:
        public_status = G_NOT_CHANGED;
        break;
    case NOT_CONSISTENT_DIMENSIONS:
        public_status = G_NOT_CONSISTENT_DIMENSIONS;
        break;
    case NOT_CONSISTENT_OTHER:
        public_status = G_NOT_CONSISTENT_OTHER;
        break;
    case NOT_CONSISTENT_UNKNOWN:
        public_status = G_NOT_CONSISTENT_UNKNOWN;
        break;
    default:
        public_status = G_UNKNOWN;
        break;
    }
}

// ---- The copies of the status ----

void p_node::report_status(bool against_saved) const {
    if (is_of_application())
        notify_p_status(against_saved ? saved_public_status : reported_public_status, public_status,
                        application);
}

// Both copies take the current status, so a report made right after this compares equal values.
void p_node::reset_solution() {
    flags &= ~unsigned{P_INCREMENTAL};
    saved_public_status = reported_public_status = public_status;
}

void p_node::swap_saved_state() { std::swap(public_status, saved_public_status); }

void p_node::swap_reported_state() { std::swap(public_status, reported_public_status); }

bool p_node::has_no_public_status() const {
    return public_status == G_UNKNOWN && saved_public_status == G_UNKNOWN &&
           reported_public_status == G_UNKNOWN;
}

// ---- Finding and making ----

p_node *find_p_node(const g_node &curve, const d_node &dimension) {
    // Searches both slots, since their order is that of creation and not that of the ends.
    for (p_node *parameter : dimension.parameter_nodes)
        if (parameter && source_of(parameter->curve) == source_of(curve))
            return parameter;
    return nullptr;
}

// An existing node is returned before any condition is tested. A new one enters itself in the
// dimension and the curve, so the caller must not delete it.
p_node *make_p_node(g_node &curve, d_node &dimension) {
    if (p_node *existing = find_p_node(curve, dimension))
        return existing;
    const bool qualifies = curve.is_ellipse_like() && dimension.measure_type() == GRX_DISTANCE &&
                           is_end_of(dimension, curve) && dimension.access->has_help(*curve.shape);
    return qualifies ? new p_node(curve, dimension) : nullptr;
}

std::vector<p_node *> p_nodes_of(const d_node &dimension) {
    std::vector<p_node *> found;
    for (const g_node *end : {dimension.end_node_1, dimension.end_node_2})
        if (p_node *parameter = find_p_node(*end, dimension))
            found.push_back(parameter);
    return found;
}

void set_help_used(const d_node &dimension, const g_node *end) { mark_help(dimension, end, true); }

void clear_help_used(const d_node &dimension, const g_node *end) { mark_help(dimension, end, false); }

} // namespace sketch_solver
