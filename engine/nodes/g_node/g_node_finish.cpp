// Moving a planned node to where its connections hold.

#include "engine/nodes/g_node/g_node.h"

#include "engine/graph/computed_d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/numeric/cluster/placement_by_connections.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/drivers/lines_at_circular_patterns.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <cmath>
#include <utility>

namespace sketch_solver {

namespace {

/// Why a geometry cannot have the radius that is asked for.
node_status diagnose_radius(g_node &geometry) {
    if (writes_trial(current_evaluation_mode()) || !(geometry.state_flags & G_DIAGNOSE))
        return NOT_CONSISTENT_UNKNOWN;
    ptr_stack<g_node> frontier;
    if (!geometry.collect_fixed_frontier_marked(frontier) || frontier.empty())
        return NOT_CONSISTENT_UNKNOWN;
    return is_rigid_motion(frontier) ? NOT_CONSISTENT_DIMENSIONS : NOT_CONSISTENT_OTHER;
}

placement_level apply_circle_radius(g_node &circle) {
    if (circle.radius_links.active() != 1)
        return LEVEL_EXACT;
    r_node &radius = *circle.radius_links.first()->connection()->as_r_node();
    if (radius.state != RESOLVED)
        return LEVEL_EXACT;

    const double value = radius.value();
    if (!std::isfinite(value) || !at_least_resolution(value)) {
        radius.set_state(diagnose_radius(circle));
        return LEVEL_NOT_PLACED;
    }
    circle.shape->set_circle_radius(value);
    return radius.solve_level();
}

placement_level apply_ellipse_radii(g_node &ellipse) {
    const link_list &radii = ellipse.radius_links;
    const bool is_given_twice =
        radii.active() == 2 && radii.first()->type() == radii.first()->next_end()->type();
    if (radii.active() > 2 || is_given_twice)
        return LEVEL_NOT_PLACED;

    placement_level level = LEVEL_EXACT;
    for (const link_end *end : radii.enabled()) {
        r_node &radius = *end->connection()->as_r_node();
        const double value = radius.value();
        if (!std::isfinite(value) || value < linear_resolution()) {
            radius.set_state(diagnose_radius(ellipse));
            level = LEVEL_NOT_PLACED;
            continue;
        }
        if (radius.type == GRX_MAJOR_RADIUS)
            ellipse.shape->set_ellipse_major_radius(value);
        else
            ellipse.shape->set_ellipse_minor_radius(value);
        level = std::min(level, radius.solve_level());
    }
    return level;
}

/// Whether the line of `end` has the direction that the connection there needs, if it is given that of
/// `line`.
bool fits_direction(const link_end &end, const solve_geometry &line) {
    return !end.dimension()->is_line_pair_distance() || !end.far_node()->is_line() ||
           are_parallel(*end.far_node()->shape, line);
}

/// A line may take its direction from its own proxy, and keep a distance from another line or be the instance
/// of one. Marks the contradiction when the direction does not allow that.
bool check_parallel_distance_pair(g_node &line) {
    if (!line.is_line() || line.links.active() != 2)
        return true;
    link_end *parallel = line.links.first();
    link_end *other = parallel->next_end();
    if (parallel->type() != GRX_PARALLEL)
        std::swap(parallel, other);

    g_node &proxy = *parallel->far_node();
    if (parallel->type() != GRX_PARALLEL || !proxy.is_line() || proxy.proxy_target() != &line ||
        fits_direction(*other, *proxy.shape))
        return true;

    line.lower_status(OVER_DEF);
    proxy.lower_status(OVER_DEF);
    if (const hub_node *relation = other->dimension()->hub_of())
        for (d_node *spoke : relation->spokes)
            spoke->cap_state(OVER_DEF);
    else
        other->connection()->cap_state(OVER_DEF);
    parallel->connection()->cap_state(OVER_DEF);
    return false;
}

/// A geometry of which the direction, the radius or the centre cannot be solved is not moved in the rest
/// either.
bool check_proxy(g_node &geometry) {
    for (const link_end *end : geometry.links.enabled()) {
        if (g_node &far = *end->far_node(); far.status <= OVER_DEF && far.source_node() == &geometry) {
            geometry.lower_status(far.status);
            return false;
        }
    }
    return true;
}

bool is_placed_from_links(g_node &geometry) {
    return geometry.status == RESOLVED && geometry.orientation != PLACED_BY_GROUP &&
           (!geometry.is_plainly_fixed_or_frozen() || geometry.curve_has_dependence()) &&
           check_proxy(geometry) && check_parallel_distance_pair(geometry);
}

bool depends_on_moved_geometry(const g_node &curve) {
    if (!curve.is_parametric_or_spline())
        return false;
    for (const link_end *end : curve.links.enabled())
        if (end->type() == GRX_DEPENDENCE && end->connection()->first_end == end &&
            end->far_node()->is_scale_dependent())
            return true;
    return false;
}

/// Notes that later steps of the same drag or change have to solve the node again.
void note_motion(g_node &geometry, const transform &before) {
    if (geometry.is_parametric_or_spline())
        geometry.top_owner()->set_step_again();
    if (!before.is_full_identity() || !geometry.current_transform().is_full_identity() ||
        geometry.is_temporary() || depends_on_moved_geometry(geometry))
        geometry.mark_scale_dependent();
}

/// Does the work of a connection that needs no construction; false for any other.
bool apply_directly(const link_end &end) {
    solve_geometry &own = *end.owner_node()->shape;
    const solve_geometry &far = *end.far_node()->shape;
    switch (end.type()) {
    case GRX_EQUAL_RADIUS:
        make_equal_radius(own, far);
        return true;
    case GRX_EQUAL_MAJOR_RADIUS:
        make_equal_major_radius(own, far);
        return true;
    case GRX_EQUAL_MINOR_RADIUS:
        make_equal_minor_radius(own, far);
        return true;
    case GRX_DEPENDENCE:
    case GRX_PARAMETER_LINK:
        return true;
    default:
        return false;
    }
}

/// The point about which the line can still turn, if nothing but that and one more geometry is tied to it.
const g_node *pivot_of(const g_node &line) {
    if (!line.is_line() || line.is_held() || line.containing_set() || line.links.count() != 2 ||
        line.links.active() != 1 || !has_type(*line.links.first(), GRX_COINCIDENT))
        return nullptr;
    const g_node *pivot = line.links.first()->far_node();
    return pivot->is_point() ? pivot : nullptr;
}

/// A loose line keeps its direction, and so may pass an open curve beyond its end. A point that lies on both
/// then stays on the curve, and the line turns to it.
placement_level turn_line_to_curve(link_end *to_line, link_end *to_curve, bool follow) {
    if (to_curve->far_node()->is_line())
        std::swap(to_line, to_curve);
    const g_node &point = *to_line->owner_node(), &curve = *to_curve->far_node();
    const g_node *pivot = pivot_of(*to_line->far_node());
    if (!pivot || !point.is_point() || !curve.is_ellipse_like() || !curve.shape->is_bounded() ||
        !has_type(*to_line, GRX_COINCIDENT) || !has_type(*to_curve, GRX_COINCIDENT))
        return LEVEL_NOT_PLACED;

    // The line has moved along with its pivot, and tells which part of the curve is meant.
    place_by_one_connection(*to_line, follow);
    const placement_level level = place_by_one_connection(*to_curve, false);
    const vector2 arm = point.shape->position() - pivot->shape->position();
    if (level != LEVEL_NOT_PLACED && at_least_resolution(arm.length())) {
        solve_geometry &line = *to_line->far_node()->shape;
        const vector2 along = line.line_direction(), wanted = unit_vector(arm);
        transform turn;
        turn_onto(along, dot(wanted, along) < 0.0 ? -wanted : wanted, pivot->shape->position(), turn);
        line.transform_by_current(turn);
    }
    return level;
}

placement_level place_by(const g_node &geometry, const ptr_stack<link_end> &ends, bool follow) {
    switch (ends.size()) {
    case 0:
        return LEVEL_EXACT;
    case 1:
        return place_by_one_connection(*ends[0], follow);
    case 2: {
        const placement_level level =
            place_by_two_connections(*ends[0], *ends[1], follow, !geometry.is_free_circle());
        return level != LEVEL_NOT_PLACED ? level : turn_line_to_curve(ends[0], ends[1], follow);
    }
    case 3:
        return place_by_three_connections(*ends[0], *ends[1], *ends[2], follow);
    case 4:
        return place_by_four_connections({ends[0], ends[1], ends[2], ends[3]});
    default:
        return LEVEL_NOT_PLACED;
    }
}

/// Only shared distances take notice of what happens to a geometry.
bool has_listeners(const g_node &geometry) {
    const graph_contents *graph = geometry.top_owner();
    return graph && graph->has_shared_values();
}

/// The anchor of a scalable set cannot be placed at the size that the set has. Where a drag moves it, the
/// size gives way as little as it must; elsewhere it is let go.
bool relax_scale_distance(g_node &anchor, computed_d_node &size, const finish_options &options) {
    if (!anchor.is_scale_dependent()) {
        size.release();
        return anchor.finish_solution(options);
    }

    const transform start = anchor.shape->selected_transform();
    const auto can_be_placed = [&] {
        return anchor.finish_solution({.follow = options.follow, .test_only = true});
    };
    link_end &own_end = size.first_end_node() == &anchor ? *size.first_end : *size.second_end();
    // The order of the links is that in which their sides were recorded.
    const link_stack in_order = copy_of_links(anchor);
    double unreachable = size.value();
    own_end.disable_link();
    const std::optional<double> without = can_be_placed() ? size.measure(false) : std::nullopt;
    anchor.shape->set_current_transform(start);
    for (link_end *end : in_order.top_down()) {
        end->disable_link();
        end->enable_link();
    }
    if (!without)
        return false;

    constexpr int most_halvings = 30;
    const double close_enough = 1e-5 * unreachable;
    double reachable = std::abs(*without);
    for (int halving = 0; halving < most_halvings && std::abs(unreachable - reachable) > close_enough;
         ++halving) {
        size.stored_value = 0.5 * (reachable + unreachable);
        (can_be_placed() ? reachable : unreachable) = *size.stored_value;
        anchor.shape->set_current_transform(start);
    }
    size.stored_value = reachable;
    const bool placed = anchor.finish_solution(options);
    size.stored_value.reset();
    return placed;
}

} // namespace

bool g_node::finish_solution(const finish_options &options) {
    if (!options.test_only)
        notify_connections();
    if (!is_placed_from_links(*this))
        return true;

    const transform before = options.refresh ? current_transform() : transform();
    const transform start = shape->selected_transform();
    const placement_level radius_level = apply_radius_values();
    placement_level level = place_from_connections(options.follow);
    // A NaN passes every test that asks for a difference, so it must neither count as placed nor spread.
    if (!shape->selected_transform().is_finite()) {
        shape->set_current_transform(start);
        level = LEVEL_NOT_PLACED;
    }
    if (options.test_only)
        return level != LEVEL_NOT_PLACED;

    if (computed_d_node *size = level == LEVEL_NOT_PLACED ? find_scale_distance(*this) : nullptr;
        size && !size->stored_value) {
        shape->set_current_transform(start);
        return relax_scale_distance(*this, *size, options);
    }
    lower_mode_word(level);
    if (level == LEVEL_NOT_PLACED)
        return false;

    mark_under_defined();
    if (radius_level == LEVEL_NOT_PLACED)
        set_solve_state(*this, diagnose_radius(*this));
    else if (options.refresh)
        note_motion(*this, before);
    return true;
}

void g_node::mark_under_defined() {
    if (status == RESOLVED)
        set_solve_state(*this, UNDER_DEF);
}

void g_node::notify_connections() {
    if (!has_listeners(*this))
        return;
    // They reorder the list.
    ptr_stack<connector> sharing;
    for (const link_end *end : links.all())
        if (end->dimension()->value_node_link())
            sharing.push(end->connection());
    for (connector *connection : sharing)
        connection->reenable_links();
}

placement_level g_node::apply_radius_values() {
    if (kind() == GRX_CIRCLE)
        return apply_circle_radius(*this);
    return kind() == GRX_ELLIPSE ? apply_ellipse_radii(*this) : LEVEL_EXACT;
}

placement_level g_node::place_from_connections(bool follow) {
    placement_level neighbour_level = LEVEL_EXACT;
    ptr_stack<link_end> placing;
    for (link_end *end : links.enabled()) {
        const d_node &connection = *end->dimension();
        if (connection.is_out_of_play() || gives_shared_value(connection))
            continue;
        neighbour_level = std::min(neighbour_level, end->far_node()->mode_word());
        if (!apply_directly(*end))
            placing.push(end);
    }
    if (placing.empty() && curve_has_dependence()) {
        propagate_dependence_change();
        reload_curve_help(*this);
    }
    const placement_level level = place_by(*this, placing, follow);
    if (level != LEVEL_NOT_PLACED && is_line())
        restore_line_at_pattern(*this);
    return limited_to(level, neighbour_level);
}

namespace {

/// A hook may enable and disable ends, which reorders the list.
void run_hook(const link_list &links, void (d_node::*hook)()) {
    if (!has_listeners(*links.owner()))
        return;
    ptr_stack<d_node> connections;
    for (const link_end *end : links.enabled())
        connections.push(end->dimension());
    for (d_node *connection : connections)
        (connection->*hook)();
}

} // namespace

void g_node::disable_links() { run_hook(links, &d_node::disable_hook); }

void g_node::enable_links() { run_hook(links, &d_node::enable_hook); }

d_node *g_node::find_computed_distance() const {
    for (const link_end *end : links.all()) {
        d_node *connection = end->dimension();
        if (connection->computes_value() &&
            (connection->type == GRX_DISTANCE || connection->type == GRX_DISPLACEMENT))
            return connection;
    }
    return nullptr;
}

void g_node::propagate_dependence_change() {
    // While the application regenerates the curve, it asks where these nodes are.
    graph_contents &graph = *top_owner();
    for (const link_end *end : links.enabled())
        if (end->type() == GRX_DEPENDENCE)
            graph.push_extra(*end->far_node());
    refresh_after_solve();
    graph.free_extra();

    // The raw values are now the solved ones, for the curve and for all its images.
    visited_set<g_node> images;
    images.insert(this);
    for (int next = 0; next < images.size(); ++next) {
        g_node &image = *images[next];
        image.shape->reset_transforms();
        if (g_node *source = image.companion_node())
            images.insert(source);
        for (g_node *owned : image.owned_nodes)
            images.insert(owned);
    }
}

} // namespace sketch_solver
