/*
 * Builds the fixed handles that stand for the target of a dragged geometry, and the internal
 * connections that make the geometry follow them. A drag_ties object is a short-lived view: what
 * it makes is noted in the drag record of the geometry, so a later object for the same geometry
 * finds it again. Each tie starts from a source, which is the geometry itself or, for a set, a
 * member chosen or made for the purpose. Labels are shared between source and handle only as far
 * as the tie makes them agree. The last methods follow existing connections to see whether a tie
 * is needed at all.
 */
#include "engine/nodes/drag/drag_ties.h"

#include "engine/curves/curve_handle.h"
#include "engine/curves/parameter_domain.h"
#include "engine/graph/drag_constraint_d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/help_ties.h"
#include "engine/graph/r_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/link_walk.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"

#include <algorithm>

namespace sketch_solver {
namespace {

// A null handle gives a null answer, so callers may ask before any handle has been made.
d_node *enabled_link_of_type(const g_node *handle, dimension_type_code type) {
    if (handle)
        for (const link_end *end : handle->links.enabled())
            if (end->type() == type)
                return end->dimension();
    return nullptr;
}

bool is_fixed_application_geometry(const g_node &geometry) {
    return geometry.is_plainly_fixed() && !geometry.is_temporary();
}

/// A place of the curve that is on no break, and at no round parameter where other points may lie.
double handle_parameter(const solve_geometry &curve) {
    constexpr double unremarkable_share = 0.43265345;
    const parameter_domain &domain = domain_of(curve);
    const parameter_range range = curve.parameter_limits();
    // With fewer than two segments the place is a share of the whole range: limits 0 and 10 give
    // 4.3265345. Otherwise it is the middle of one segment, so a segment from 2 to 3 gives 2.5,
    // clear of the breaks at both ends.
    if (domain.segment_count() < 2)
        return std::lerp(range.lower, range.upper, unremarkable_share);
    const parameter_segment segment = domain.segment(1);
    return 0.5 * (segment.lower.value + segment.upper.value);
}

/// Where a set is taken hold of: at a line of its own that is dragged with it.
vector2 place_of_hold(const set_node &set) {
    for (const g_node *member : set.joined())
        if (member->is_line() && moves_by_transform(member->drag_type()))
            return member->shape->position(false);
    return {};
}

} // namespace

vector2 point_handle_place(const solve_geometry &dragged, drag_type type) {
    if (dragged.kind == GRX_PARAMETRIC || dragged.kind == GRX_SPLINE)
        return dragged.evaluate(handle_parameter(dragged)).point;
    // A line at (2, 1) with direction (1, 0) gives (3, 1) for a translation, but its own position
    // (2, 1) for a general drag.
    const bool is_ahead = dragged.kind == GRX_LINE && type != GRX_DT_GENERAL;
    return is_ahead ? dragged.position() + dragged.direction() : dragged.position();
}

void set_fix_state_for_drag(g_node &dragged, fix_state_code state) {
    dragged.fix_state = state;
    if (set_node *set = as_set(dragged.containing_set()))
        set->note_changed_members();
}

// The record is made only if there is none yet, so handles from an earlier call survive. The
// geometry must have a top owner, as the graph is taken from it without a test.
drag_ties::drag_ties(g_node &dragged)
    : geometry(dragged), record(dragged.make_drag_record()), graph(*dragged.top_owner()) {}

g_node &drag_ties::make_handle(std::unique_ptr<solve_geometry> shape) {
    g_node &handle = *new g_node(std::move(shape), graph.unknown_list);
    handle.reset_solution();
    handle.fix_state = FIX_FIXED;
    handle.drag_level = geometry.drag_level;
    // The callers write the role through the drag pointer of the handle without testing it, so the
    // record has to exist from the start.
    handle.make_drag_record();
    return handle;
}

// Only valid for a set, since the new node goes into the member list of the geometry. It takes
// over the set's current transform and status, so it lies and counts like a member that was there
// before. Its labels are new: nothing else is yet known to share its place or direction.
g_node &drag_ties::make_member(std::unique_ptr<solve_geometry> shape) {
    g_node &member = *new g_node(std::move(shape), *geometry.member_list());
    member.reset_solution();
    member.store_current_transform(geometry.current_transform());
    member.status = geometry.status;
    member.drag_level = geometry.drag_level;
    member.rigid_label = graph.new_rigid_label();
    (member.is_line() ? member.direction_label : member.centre_label) = graph.new_class_label();
    return member;
}

g_node &drag_ties::position_source() {
    // The point is made once and kept in the record. Later ties and pulls must get the same one,
    // or the handle would be tied to one point and placed by another.
    if (const set_node *set = as_set(&geometry); set && !record.origin_point)
        record.origin_point = &make_member(std::make_unique<solve_point>(place_of_hold(*set)));
    return record.origin_point ? *record.origin_point : geometry;
}

g_node &drag_ties::direction_source() {
    if (!geometry.is_set_node())
        return geometry;
    // The first free line that already has a direction label wins. If there is none, a line is
    // made for the set, again only once.
    for (g_node *member : geometry.member_list()->members<g_node>())
        if (!record.direction_source && member->is_line() && !member->is_plainly_fixed() &&
            member->direction_label != 0)
            record.direction_source = member;
    if (!record.direction_source)
        record.direction_source = &make_member(std::make_unique<solve_line>(vector2{}, vector2{1.0, 0.0}));
    return *record.direction_source;
}

g_node &drag_ties::make_line_handle() {
    const solve_geometry &directed = *direction_source().shape;
    g_node &handle = make_handle(std::make_unique<solve_line>(directed.position(), directed.direction()));
    handle.drag->role = DRAG_TIE_JOINED;
    return handle;
}

g_node &drag_ties::make_point_handle() {
    const vector2 place = point_handle_place(*position_source().shape, record.type);
    record.position_handle = &make_handle(std::make_unique<solve_point>(place));
    return *record.position_handle;
}

// A parallel relates directions and all other types relate places, so the type alone decides which
// source is tied.
d_node &drag_ties::tie(g_node &handle, dimension_type_code type) {
    g_node &tied = type == GRX_PARALLEL ? direction_source() : position_source();
    return *tied.add_internal_d(handle, type, graph.internal_d_list, nullptr, false);
}

void drag_ties::tie_at_handle_parameter(g_node &handle) {
    auto help = std::make_unique<curve_handle>(*geometry.shape);
    // This is the same parameter from which the handle got its place, so the connection is
    // satisfied at the start. A different one would pull the curve along itself.
    help->set_parameter(handle_parameter(*geometry.shape));
    auto item = std::make_unique<dimension_item>(GRX_COINCIDENT);
    item->set_first_help(std::move(help), *geometry.shape);
    d_node &incidence =
        *new d_node(std::move(item), geometry, handle, &graph.internal_d_list, GRX_COINCIDENT);
    incidence.begin_evaluation();
    fix_tie_parameter(incidence, geometry);
}

// How much the handle shares with its source depends on the kind. A line or free-form curve gets a
// handle with labels of its own, a point or set shares both centre and rigid label, and a circle
// or ellipse shares only the centre.
void drag_ties::tie_to_point_handle() {
    g_node &handle = make_point_handle();
    handle.rigid_label = graph.new_rigid_label();
    if (geometry.is_line()) {
        handle.centre_label = graph.new_class_label();
        tie(handle, GRX_COINCIDENT);
        return;
    }
    if (geometry.is_parametric_or_spline()) {
        handle.centre_label = graph.new_class_label();
        handle.drag->role = DRAG_TIE_JOINED;
        tie_at_handle_parameter(handle);
        return;
    }
    handle.centre_label = position_source().centre_label;
    if (position_source().is_point()) {
        handle.rigid_label = position_source().rigid_label;
        handle.drag->role = DRAG_TIE_JOINED;
        tie(handle, GRX_COINCIDENT);
        return;
    }
    // The handle stays in the record, but no concentric tie is added: the centre is already
    // decided elsewhere, and a second hold would compete with it.
    if (centre_fixed_by_links())
        return;
    if (geometry.is_circle_kind())
        handle.drag->role = DRAG_TIE_JOINED;
    tie(handle, GRX_CONCENTRIC);
}

void drag_ties::tie_to_line_handle() {
    g_node &handle = make_line_handle();
    record.position_handle = &handle;
    // The coincidence puts one line on the other, and the added parallel carries the direction.
    // One handle thus does the work of two, which is why no direction handle is recorded.
    tie(handle, GRX_COINCIDENT).add_parallel_for_lines(graph.internal_d_list, true);
    // A member that nothing else constrains has no labels yet, and without them the two would not be related.
    if (geometry.rigid_label == 0)
        geometry.rigid_label = graph.new_rigid_label();
    if (geometry.direction_label == 0)
        geometry.direction_label = graph.new_class_label();
    handle.rigid_label = geometry.rigid_label;
    handle.direction_label = geometry.direction_label;
}

void drag_ties::tie_to_direction_handle(bool with_labels) {
    g_node &handle = make_line_handle();
    record.direction_handle = &handle;
    tie(handle, GRX_PARALLEL);
    if (with_labels) {
        // Only the direction is common to both. A shared rigid label would claim that the place is
        // fixed to the handle as well.
        handle.rigid_label = graph.new_rigid_label();
        handle.direction_label = direction_source().direction_label;
    }
}

void drag_ties::make_drag_radius() {
    // Empty when the drag changes no radius or the shape has none of that kind. The value is read
    // before the dimension exists and becomes its first recorded value, so the radius does not
    // jump when the drag starts.
    const std::optional<double> present = geometry.dragged_radius(record.type);
    if (!present || geometry.in_rigid_set())
        return;
    const dimension_type_code type = drag_radius_type(record.type);
    record.radius =
        new r_node(std::make_unique<dimension_item>(type), geometry, &graph.internal_r_list, type);
    record.radius->begin_evaluation();
    record.radius->set_recorded_value(*present);
}

// A line or free-form curve matches neither branch and gets no handle. The caller looks for the
// missing handle afterwards and marks such geometry as pulled.
void drag_ties::pull() {
    if (geometry.is_circle_kind() || geometry.kind() == GRX_ELLIPSE) {
        // It has been nudged for the rules, and its new centre has to lie where the solving starts.
        take_back_motion(geometry);
        add_drag_constraint(*geometry.new_centre_point_node(graph));
    } else if (geometry.is_point() || geometry.is_set_node())
        add_drag_constraint(position_source());
}

void drag_ties::add_drag_constraint(g_node &pulled) {
    g_node &handle = record.position_handle ? *record.position_handle : make_point_handle();
    d_node *constraint = new drag_constraint_d_node(pulled, handle, &graph.internal_d_list);
    constraint->begin_evaluation();
    // Both labels are new, unlike those of a coincident tie, because the pulled point may end up
    // apart from the handle.
    handle.rigid_label = graph.new_rigid_label();
    handle.centre_label = graph.new_class_label();
    handle.drag->role = pulled.make_drag_record().role = DRAG_TIE_JOINED;
}

d_node *drag_ties::handle_link_of_type(dimension_type_code type) const {
    return enabled_link_of_type(record.position_handle, type);
}

d_node *drag_ties::direction_handle_link() const {
    return enabled_link_of_type(record.direction_handle, GRX_PARALLEL);
}

bool drag_ties::centre_fixed_by_links() const {
    visited_set<g_node> reached;
    spread_over_links(geometry, link_scope::enabled, reached,
                      [](const link_end &end) { return end.dimension()->has_aspect(ASPECT_POSITION); });
    // Geometry with a drag record code does not count, since the drag itself may have fixed it.
    // Only what was fixed and takes no part in the drag can decide the centre.
    return std::ranges::any_of(reached, [](const g_node *found) {
        return is_fixed_application_geometry(*found) && found->record_code() == DRAG_RECORD_NONE;
    });
}

bool drag_ties::direction_fixed_by_links(direction_links kind) const {
    visited_set<g_node> reached;
    reached.insert(&geometry);
    // The list grows while it is walked, so directions are followed through chains: a line
    // parallel to a second one that is parallel to a fixed third is found in three rounds.
    for (int next = 0; next < reached.size(); ++next) {
        g_node &turned = *reached[next];
        if (is_fixed_application_geometry(turned))
            return true;
        for (const link_end *end : turned.links.enabled()) {
            const d_node &connection = *end->dimension();
            // For a certain answer, an angular connection with a value end or a hub is passed
            // over, as its angle may itself change.
            const bool turns_along =
                connection.is_angular_type() &&
                (kind == direction_links::any || (!connection.value_end && !connection.hub_of()));
            if (turns_along || connection.is_identity_link())
                reached.insert(end->far_node());
        }
        // All members of a set turn alike.
        if (turned.owning_set() && turned.has_direction())
            reached.insert(turned.owning_set());
        if (const set_node *set = as_set(&turned))
            for (g_node *member : set->joined())
                if (member->has_direction())
                    reached.insert(member);
    }
    return false;
}

} // namespace sketch_solver
