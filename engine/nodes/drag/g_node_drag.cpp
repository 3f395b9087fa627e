/*
 * Takes a geometry through a drag, from the choice of its ties to the motion of each step. Set-up
 * records whether the geometry was held already, then fixes it, ties it to handles or lets it be
 * pulled. In a step the codes are first set to finished, then apply_drag moves the geometry or
 * only its handles and marks it as applied, and radius_chain_unsolved tells whether solving has
 * settled it and its images. All stages meet in the drag record, which the handle placement and
 * the motion of glued geometry read. Apart from this, a search spreads levels of nearness from the
 * dragged geometry.
 */
#include "engine/nodes/g_node/g_node.h"

#include "engine/base/abort_check.h"
#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/drag/drag_ties.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <deque>

namespace sketch_solver {
namespace {

/// No hold could move it, since it has no freedom of its own.
bool is_reshaped_spline(const g_node &geometry) {
    return geometry.is_spline() && geometry.curve_has_dependence();
}

/// Whether its set is listed as well. A hold of its own would only be in the way.
bool is_dragged_by_its_set(const g_node &geometry) {
    return geometry.owning_set() && moves_by_transform(geometry.owning_set()->drag_type());
}

// A translated set is tied at a point and keeps its direction as a separate matter. A set that is
// free otherwise is simply fixed where the drag puts it.
void hold_set(drag_ties &ties) {
    if (ties.record.type == GRX_DT_TRANSLATION) {
        ties.tie_to_point_handle();
    } else if (ties.geometry.is_fixed()) {
        // Fixed as a whole, it could not even turn about its fixed member.
        if (!ties.direction_fixed_by_links())
            ties.tie_to_direction_handle(true);
        // The place is pulled and not tied, so the set can turn about its fixed member and come
        // only as near to the target as that allows.
        ties.add_drag_constraint(ties.position_source());
    } else {
        set_fix_state_for_drag(ties.geometry, FIX_FIXED);
    }
}

/// The strictest hold on a geometry that moves by a transform. The relaxation loosens it as far as it must,
/// the place before the direction. So a direction that is known is not held a second time: that would be in
/// the way, and the place would be let go for it.
void hold_for_motion(drag_ties &ties) {
    g_node &geometry = ties.geometry;
    const drag_type type = ties.record.type;
    const auto can_turn = [&ties] { return !ties.has_given_direction(); };
    switch (geometry.kind()) {
    case GRX_SET:
    case GRX_SCALABLE_SET:
        hold_set(ties);
        break;
    // A member of a set is put back after each motion, so only a handle can keep its target. A
    // point outside any set can be fixed at the target itself.
    case GRX_POINT:
        if (geometry.containing_set())
            ties.tie_to_point_handle();
        else
            set_fix_state_for_drag(geometry, FIX_FIXED);
        break;
    case GRX_LINE:
        // The point handle leaves the line free to turn and to slide along itself. The other drags
        // hold its direction too, unless that is given already.
        if (type == GRX_DT_TRANSLATION) {
            ties.tie_to_point_handle();
            ties.record.role = DRAG_TIE_JOINED;
        } else if (geometry.containing_set()) {
            can_turn() ? ties.tie_to_line_handle() : ties.tie_to_point_handle();
        } else {
            set_fix_state_for_drag(geometry, FIX_FIXED);
        }
        break;
    // Only a drag that sets place and radius together fixes the whole circle. In the other cases
    // the handle holds the centre and leaves the radius to solving.
    case GRX_CIRCLE:
        if (type == GRX_DT_GENERAL_AND_RADIUS && !geometry.containing_set())
            set_fix_state_for_drag(geometry, FIX_FIXED);
        else
            ties.tie_to_point_handle();
        break;
    case GRX_ELLIPSE:
        if (type == GRX_DT_GENERAL_AND_RADIUS && !geometry.containing_set()) {
            set_fix_state_for_drag(geometry, FIX_FIXED);
            break;
        }
        ties.tie_to_point_handle();
        // The concentric tie says nothing of the axes, so a general drag adds a direction handle.
        // A translation leaves them out here.
        if (type == GRX_DT_TRANSLATION)
            ties.record.role = DRAG_TIE_JOINED;
        else if (can_turn())
            ties.tie_to_direction_handle(true);
        break;
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        if (type == GRX_DT_TRANSLATION || !can_turn())
            ties.tie_to_point_handle();
        else
            set_fix_state_for_drag(geometry, FIX_FIXED);
        break;
    default:
        break;
    }
}

void place_position_handle(solve_geometry &handle, const solve_geometry &dragged, drag_type type) {
    if (dragged.kind == GRX_PARAMETRIC || dragged.kind == GRX_SPLINE) {
        handle.translate_current(point_handle_place(dragged, type) - handle.point());
    } else if (dragged.kind != GRX_LINE) {
        make_same_position(handle, dragged);
    } else if (handle.kind == GRX_LINE) {
        make_identical(handle, dragged, SAME_LEFT);
    } else {
        const vector2 direction = dragged.line_direction();
        vector2 shift = point_handle_place(dragged, type) - handle.point();
        // A line looks the same after sliding along itself, so only the part across it counts: a
        // shift of (3, 4) for a line along (1, 0) becomes (0, 4). The formula needs a direction of
        // unit length.
        if (type == GRX_DT_TRANSLATION)
            shift -= dot(shift, direction) * direction;
        handle.translate_current(shift);
    }
}

/// Brings the handles to the geometry as it now lies.
void place_drag_handles(const g_node &geometry, drag_type type) {
    if (g_node *handle = geometry.position_handle())
        place_position_handle(*handle->shape, *geometry.shape, type);
    if (g_node *handle = geometry.direction_handle())
        make_parallel(*handle->shape, *geometry.shape, SAME_LEFT);
}

// Held geometry goes along only if it waits for the motion of this stage, which also keeps it from
// being moved again once the motion is applied. Free geometry must be resolved and outside any
// set.
bool moves_with_its_twin(const g_node &geometry, bool twin_is_listed) {
    if (geometry.is_held())
        return geometry.record_code() == DRAG_RECORD_FINISHED;
    return geometry.status == RESOLVED && !geometry.containing_set() &&
           (twin_is_listed || geometry.orientation != PLACED_BY_GROUP);
}

/// What the geometry is placed on top of would pull it back, unless it is moved along.
void move_glued_geometry(g_node &geometry, const transform &motion, bool is_listed) {
    // The search passes through chains of identities and concentric links, so a circle concentric
    // with a second one that is concentric with a third brings both along. The starting geometry
    // is in the list and has to pass the same test.
    visited_set<g_node> glued;
    glued.insert(&geometry);
    for (int next = 0; next < glued.size(); ++next)
        for (const link_end *end : glued[next]->links.enabled())
            if (end->dimension()->simple_identity_or_concentric())
                glued.insert(end->far_node());

    for (g_node *twin : glued) {
        if (!moves_with_its_twin(*twin, is_listed))
            continue;
        if (const group_kind group = twin->group_query(); group != GROUP_PLAIN && group != GROUP_SPLIT)
            twin->set_transform_for_mode(motion);
        twin->mark_scale_dependent();
    }
}

void apply_motion(g_node &geometry, drag_type type, const transform &motion, bool is_listed) {
    // A member never moves alone. In a set that is held the drag moves all, as it would a fixed point.
    g_node *set = geometry.containing_set();
    // The set gets the motion as not listed, so the call cannot be handed on to a containing set a
    // second time.
    if (set && is_listed && set->is_plainly_fixed_or_frozen())
        return set->apply_drag(type, motion, std::nullopt, false);

    // Kept because the geometry may be moved only for a moment, to place its handles, and is then
    // put back.
    transform before = geometry.shape->selected_transform();
    const bool is_left_to_solving =
        !geometry.position_handle() && !geometry.is_held() &&
        (geometry.drag_tie() == DRAG_TIE_PULLED || geometry.drag_tie() == DRAG_TIE_IN_VAIN);
    if (!set && !geometry.position_handle() && !geometry.direction_handle() && !is_left_to_solving)
        move_glued_geometry(geometry, motion, is_listed);
    geometry.set_transform_for_mode(motion);
    // Has to come after the motion and before the geometry is put back, since the handles copy the
    // place where it lies now.
    place_drag_handles(geometry, type);
    // With a position handle only the handles move; solving lets the geometry follow as far as it can. But
    // nothing keeps a line from sliding along itself, and it takes along what lies on it.
    if (geometry.is_line() && geometry.position_handle() && !set) {
        // Suppose the line moves from (0, 0) to (3, 4) and runs along (1, 0). The old transform is
        // restored, the part along the line is 3, and the saved transform is shifted by (3, 0).
        // The remaining 4 across the line is left for the handle to bring about.
        const vector2 moved = geometry.shape->line_point();
        geometry.set_transform_for_mode(before);
        const vector2 along = geometry.shape->line_direction();
        before.translate(dot(moved - geometry.shape->line_point(), along) * along);
    }
    // Puts back what solving has to move. For a line with a handle, the saved transform now
    // includes the slide along itself.
    if (geometry.position_handle() || set || is_left_to_solving)
        geometry.set_transform_for_mode(before);
    geometry.mark_scale_dependent();
}

void apply_radius(g_node &geometry, drag_type type, double value) {
    r_node *radius = geometry.drag ? geometry.drag->radius : nullptr;
    // The value is recorded even if the end turns out to be disabled, because it is set first. If
    // the dimension does not drive the radius, the shape is changed directly, except for a node
    // with a companion.
    const bool is_driven = radius && radius->set_recorded_value(value) && radius->first_end->is_enabled();
    if (!is_driven && !geometry.companion_node())
        geometry.set_dragged_radius(type, value);
    geometry.mark_scale_dependent();
}

} // namespace

void prepare_pull(g_node &dragged) {
    if (dragged.is_auxiliary_node())
        return;
    drag_ties ties(dragged);
    // The code is set before the early return, so held geometry is still known as part of the
    // drag.
    ties.record.code = dragged.is_held() ? DRAG_RECORD_HELD : DRAG_RECORD_DRAGGED;
    if (dragged.is_held() || is_reshaped_spline(dragged))
        return;
    if (moves_by_transform(ties.record.type))
        ties.pull();
    // Asked only after the pull, which makes a handle for points, sets, circles and ellipses. What
    // has none by now is moved by solving alone.
    if (!ties.record.position_handle)
        ties.record.role = DRAG_TIE_PULLED;
    if (changes_radius(ties.record.type))
        ties.make_drag_radius();
}

bool is_pulled(const g_node &dragged) {
    // A pull shows as a link on the handle that is always satisfied. All links are searched, not
    // just the enabled ones, so the answer does not depend on what has been placed already.
    // Geometry without a position handle is not pulled in this sense, whatever its role.
    if (const g_node *handle = dragged.position_handle())
        for (const link_end *end : handle->links.all())
            if (end->dimension()->always_satisfied())
                return true;
    return false;
}

bool is_held_in_vain(const g_node &dragged) { return dragged.drag_tie() == DRAG_TIE_IN_VAIN; }

// The record

drag_record &g_node::make_drag_record() {
    if (!drag)
        drag = std::make_unique<drag_record>();
    return *drag;
}

std::optional<double> g_node::dragged_radius(::sketch_solver::drag_type type) const {
    // A drag of position and radius together asks for the plain radius, so it has a value for
    // circles and none for ellipses. Ellipses answer only to the major and minor types.
    const bool is_circle_radius = drag_radius_type(type) == GRX_RADIUS;
    if (!changes_radius(type) || !(is_circle_radius ? is_circle_kind() : kind() == GRX_ELLIPSE))
        return std::nullopt;
    return radius_value_of(drag_radius_type(type), *shape);
}

void g_node::set_dragged_radius(::sketch_solver::drag_type type, double value) {
    // A value below the resolution is dropped and the old radius stays. So does the radius of
    // geometry whose source belongs to a set.
    if (!dragged_radius(type) || !at_least_resolution(value) || source_node()->owning_set())
        return;
    if (type == GRX_DT_MAJOR_RADIUS)
        shape->set_ellipse_major_radius(value);
    else if (type == GRX_DT_MINOR_RADIUS)
        shape->set_ellipse_minor_radius(value);
    else
        shape->set_circle_radius(value);
}

// Set-up

void g_node::prepare_direction_handle(drag_record_code code) {
    drag_ties ties(*this);
    ties.record.code = code;
    // A second hold on the direction would be in the way, and the place would be given up before it.
    if (ties.record.type == GRX_DT_TRANSLATION &&
        (is_kind(GRX_LINE, GRX_ELLIPSE, GRX_PARAMETRIC, GRX_SPLINE) || is_set_node()) && !is_held() &&
        !is_reshaped_spline(*this) && !ties.has_given_direction() && !ties.direction_fixed_by_links())
        ties.tie_to_direction_handle(false);
}

void g_node::prepare_drag() {
    if (is_auxiliary_node())
        return;
    drag_ties ties(*this);
    ties.record.code = is_held() ? DRAG_RECORD_HELD : DRAG_RECORD_DRAGGED;
    if (is_held() || is_reshaped_spline(*this))
        return;
    // A drag that also moves the geometry gets no radius dimension here, so its radius is written
    // to the shape in each step. A pull, by contrast, makes the dimension in both cases.
    if (!moves_by_transform(ties.record.type))
        ties.make_drag_radius();
    else if (!is_dragged_by_its_set(*this))
        hold_for_motion(ties);
}

void g_node::seat_drag_handles() {
    place_drag_handles(*this, drag_type());
    for (g_node *handle : {position_handle(), direction_handle()}) {
        if (handle) {
            handle->refresh_shape();
            handle->reset_transforms();
        }
    }
}

void g_node::end_drag() {
    // Geometry that was held before the drag has another code and keeps its fixed state.
    if (record_code() == DRAG_RECORD_DRAGGED)
        set_fix_state_for_drag(*this, FIX_FREE);
}

void g_node::spread_drag_level(int level, g_node &origin) {
    // Steps cost one or nothing, so a queue with two ends meets every node at its lowest level first.
    std::deque<std::pair<g_node *, int>> waiting{{this, level}};
    while (!waiting.empty() && !check_abort()) {
        const auto [geometry, reached] = waiting.front();
        waiting.pop_front();
        // A node may wait in the queue several times. Only a first visit or a lower level goes on,
        // which also ends the search in loops. Plainly fixed geometry stops the spread unless it
        // is the origin.
        const bool is_lower = geometry->drag_level == NO_DRAG_LEVEL || reached < geometry->drag_level;
        if (!is_lower || (geometry->is_plainly_fixed() && geometry != &origin))
            continue;

        geometry->drag_level = reached;
        geometry->drag_distance =
            geometry == &origin || geometry->is_auxiliary_node()
                ? 0.0
                : measure_separation(GRX_DISTANCE, *origin.shape, *geometry->shape).value_or(0.0);
        for (const link_end *end : geometry->links.all()) {
            const d_node &connection = *end->dimension();
            if (connection.is_equal_radius_like() || !end->partner_end())
                continue;
            g_node *next = connection.type == GRX_MIDPOINT ? connection.third_geometry() : end->far_node();
            // From a node at level 1, a parallel partner gets level 1 and goes to the front, while
            // one linked by a distance gets 2 and goes to the back. Swapping the ends would break
            // the order that the search relies on.
            if (connection.is_parallel_like())
                waiting.emplace_front(next, reached);
            else
                waiting.emplace_back(next, reached + 1);
        }
        for (g_node *next : neighbours_through_variables(*geometry))
            waiting.emplace_back(next, reached + 1);
        // A set and its members share one level, so nearness passes through a set at no cost.
        if (g_node *set = geometry->containing_set())
            waiting.emplace_front(set, reached);
        if (const node_list *members = geometry->member_list())
            for (g_node *member : members->members<g_node>())
                waiting.emplace_front(member, reached);
    }
}

// The steps

void g_node::clear_radius_chain_codes() {
    // Must run before the motion of a stage, since held geometry that is glued to another moves
    // along only with this code.
    if (drag)
        drag->code = DRAG_RECORD_FINISHED;
    for (g_node *image : owned_nodes)
        image->clear_radius_chain_codes();
}

void g_node::apply_drag(::sketch_solver::drag_type type, const transform &motion,
                        std::optional<double> radius, bool is_listed) {
    // An unresolved companion is skipped together with its images, and its code stays as it was.
    if (companion_node() && status == UNRESOLVED)
        return;
    if (moves_by_transform(type))
        apply_motion(*this, type, motion, is_listed);
    if (radius && dragged_radius(type))
        apply_radius(*this, type, *radius);
    if (drag)
        drag->code = DRAG_RECORD_APPLIED;
    // Images get the motion as not listed, so none of them hands it on to a held set.
    for (g_node *image : owned_nodes)
        image->apply_drag(type, motion, radius, false);
}

bool g_node::radius_chain_unsolved() {
    // An unresolved companion does not count as unsolved, in step with apply_drag, which passes it
    // over. Otherwise the chain could never be reported as solved.
    if (status < RESOLVED && !(status == UNRESOLVED && companion_node()))
        return true;
    // A proxy may have taken the dragged radius over.
    if (drag && drag->radius && drag->radius->first_end->owner_node()->status < RESOLVED)
        return true;
    return std::ranges::any_of(owned_nodes, &g_node::radius_chain_unsolved);
}

} // namespace sketch_solver
