// Moving a set, and with it its members. Fixed members are left out: whoever moves the set has to see that
// they stay in their place in it, and the final check of an evaluation makes sure.

#include "engine/base/cyclic_counter.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/proxy_nodes.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/numeric/cluster/cluster_records.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// A dependent curve follows by being regenerated.
bool is_carried(const g_node &member) { return !member.is_plainly_fixed() && !member.curve_has_dependence(); }

// Does something only for a scalable set, so the moves below can end with it whatever the kind of
// set. It comes last in them because a curve is to be regenerated from geometry that already
// stands at its new place.
void regenerate_grown_curves(set_node &set) {
    if (set.kind() == GRX_SCALABLE_SET)
        for (g_node *member : set.members.members<g_node>())
            if (grows_with_set(*member))
                member->propagate_dependence_change();
}

/// What the current transform of `shape` would be with `selected` as its selected one.
transform current_transform_with(const solve_geometry &shape, const transform &selected) {
    // The question is put to a copy, so the set's own shape stays as it is until the caller has
    // decided what to move.
    solve_geometry_copy asked(shape);
    asked.set_current_transform(selected);
    return asked.current_transform();
}

/// The motion that `move` gives a shape of this kind.
template <class Move>
transform motion_of(geometry_type_code kind, Move move) {
    // The probe is a bare shape with no set behind it. Whatever `move` leaves in it as the
    // selected transform is the motion, which the callers then hand to `transform_by_current` so
    // that the members get it too.
    solve_geometry probe(kind);
    move(probe);
    return probe.selected_transform();
}

} // namespace

void set_node::transform_by_current(const transform &motion, bool record) {
    // Members and set get the same motion with both offsets cleared. An offset acts on radii, and
    // moving a set must not make its circles grow.
    transform without_offsets = motion;
    without_offsets.offset_1 = without_offsets.offset_2 = 0.0;
    for (g_node *member : members.members<g_node>())
        if (is_carried(*member))
            member->transform_by_current(without_offsets, record);
    // The qualified call moves the set's own shape; an unqualified one would come back to this
    // function without end.
    g_node::transform_by_current(without_offsets, record);
    regenerate_grown_curves(*this);
}

void set_node::place_at(const transform &target) {
    // Unlike `transform_by_current`, which adds a motion to what is there, this overwrites:
    // afterwards the carried members share one transform, however they stood before.
    for (g_node *member : members.members<g_node>())
        if (is_carried(*member))
            member->store_current_transform(target);
    store_current_transform_unabsorbed(target);
    regenerate_grown_curves(*this);
}

void set_node::place_with_anchors(const transform &selected) {
    // Worked out once, before anything moves, because `place_at` overwrites the transform that
    // this is read from.
    const transform target = current_transform_with(*shape, selected);
    place_at(target);
    // Anchors that were taken out of the set still have to keep their place relative to it. Those
    // that are still members were served by `place_at` and are passed over.
    for (g_node *anchor : joined())
        if (anchor->containing_set() != this && is_carried(*anchor))
            anchor->store_current_transform(target);
}

void set_node::settle_on_fixed_member() {
    for (g_node *member : members.members<g_node>()) {
        const rigid_proxy_node *proxy = member->as_rigid_proxy();
        if (!proxy)
            continue;
        transform motion;
        // The motion that brings the proxy onto its fixed subject is given to the whole set, since
        // the subject itself is not moved.
        move_set_to_identical(motion, *proxy->shape, *proxy->subject.shape, nullptr, nullptr, true);
        if (!motion.is_identity())
            transform_by_current(motion);
        // The first proxy found settles the matter, even when its motion is the identity. A set
        // without a proxy stays where it is.
        return;
    }
}

void set_node::reset_current_transform(bool to_raw_values) {
    // No `is_carried` here: fixed members and dependent curves are reset as well.
    for (g_node *member : members.members<g_node>())
        member->reset_current_transform(to_raw_values);
    g_node::reset_current_transform(to_raw_values);
    regenerate_grown_curves(*this);
}

void take_back_motion(g_node &geometry) {
    set_node *set = set_of(geometry);
    // A geometry outside any set is reset alone. Otherwise the whole set goes back together with
    // its joined anchors, which mirrors what `place_with_anchors` moves.
    if (!set)
        return geometry.reset_current_transform(false);
    set->reset_current_transform(false);
    for (g_node *anchor : set->joined())
        anchor->reset_current_transform(false);
}

void set_node::set_shape_flag(bool starts_fresh) {
    for (g_node *member : members.members<g_node>())
        member->set_shape_flag(starts_fresh);
    g_node::set_shape_flag(starts_fresh);
}

// Carries a copy of each joined geometry by the set's present motion and compares it with where
// the geometry stands now. A set with nothing joined is intact.
bool set_node::is_intact() const {
    const transform motion = current_transform();
    return std::ranges::all_of(joined(), [&motion](const g_node *member) {
        // A dependent curve is regenerated instead of carried, so the set's motion does not tell
        // where it should be.
        if (member->curve_has_dependence())
            return true;
        solve_geometry_copy carried(*member->shape);
        carried.move_current_to(motion);
        // No transform scales a fixed free-form curve.
        return are_identical(carried, *member->shape) &&
               (!member->is_parametric_or_spline() || motion.is_unscaled(precision::loose));
    });
}

vector2 set_node::centre() const {
    vector2 sum;
    for (const g_node *member : members.members<g_node>())
        sum += member->shape->position();
    // The mean of the members' positions: (0, 0), (4, 0) and (2, 6) give (2, 2). For an empty set
    // the divisor is 1, which avoids a division by zero.
    return sum / static_cast<double>(std::max(members.count(), 1));
}

transform set_node::nudge_motion(double step, double scale) const {
    return motion_of(GRX_SET, [=](solve_geometry &probe) { nudge_geometry(probe, step, scale); });
}

bool set_node::nudge(cyclic_counter &counter, double scale) {
    // Where a fixed member leaves a freedom, planning has put an image or a proxy in its place.
    if (is_held() || is_fixed())
        return false;
    // The ratio is read before the counter steps, so the next geometry nudged with the same
    // counter gets the next ratio. A set that refuses above uses up none.
    transform_by_current(nudge_motion(counter.ratio(), scale));
    counter.step();
    return true;
}

void set_node::shift_freedom(std::span<const double> increments) {
    // The increments are measured against the cluster's reference point and angular scale, so the
    // set must have a cluster record when this is called.
    geometry_vars &vars = cluster_record->vars;
    transform_by_current(motion_of(kind(), [&](solve_geometry &probe) {
        sketch_solver::shift_freedom(probe, vars.reference_point, vars.angular_scale, increments);
    }));
}

// ---- Solving ----

bool set_node::finish_solution(const finish_options &options) {
    // They still have the shape that the last stage gave them.
    regenerate_grown_curves(*this);
    // Comes before the early return, so the connections are told even when the set is not placed
    // here.
    for (g_node *member : members.members<g_node>())
        member->notify_connections();
    if (status != RESOLVED || orientation == PLACED_BY_GROUP)
        return true;

    // A repeated solve leads from the drawing to here again, so what ends at rest has to take part too.
    const bool was_moved = !current_transform().is_identity();
    // May turn the whole set, which is why the dependent curves are regenerated once more below.
    const placement_level level = solve_from_links(options);
    // Lowered before the test, so a set that could not be placed carries that level too; its
    // members do not get it.
    lower_mode_word(level);
    if (level == LEVEL_NOT_PLACED)
        return false;
    for (g_node *member : members.members<g_node>()) {
        member->lower_mode_word(level);
        if (!member->curve_has_dependence())
            continue;
        member->propagate_dependence_change();
        if (options.refresh)
            member->mark_scale_dependent();
    }
    if (options.refresh && (was_moved || !current_transform().is_identity()))
        mark_scale_dependent();
    mark_under_defined();
    return true;
}

placement_level set_node::solve_from_links(const finish_options &) {
    assert(placing_links_.size() <= 1);
    // Without a link nothing has to be satisfied, and the set counts as exactly placed where it
    // stands.
    return placing_links_.empty() ? LEVEL_EXACT : turn_to_satisfy(*placing_links_.front());
}

placement_level set_node::turn_to_satisfy(link_end &angular) {
    transform motion;
    const placement_level level = place_single(angular, {}, motion);
    // Tested before anything moves: a motion with an infinite or undefined value would otherwise
    // spread to all the carried members.
    if (level == LEVEL_NOT_PLACED || !motion.is_finite())
        return LEVEL_NOT_PLACED;
    if (!motion.is_identity())
        transform_by_current(motion);
    // The set can be placed no better than the node it was turned to.
    return limited_to(level, angular.far_node()->mode_word());
}

// ---- Dragging ----

void set_node::apply_drag(::sketch_solver::drag_type type, const transform &motion, std::optional<double>,
                          bool) {
    if (!moves_by_transform(type) || (is_held() && is_fixed()))
        return;

    // Only the target is worked out here. With a position handle the set stays put and the handle
    // goes where the drag would have taken the dragged point; without one the set is placed at
    // once.
    const transform target = current_transform_with(*shape, motion);
    if (g_node *handle = direction_handle()) {
        const vector2 direction = target.rotate_direction(drag->direction_source->shape->direction(false));
        make_parallel(*handle->shape, solve_line({}, direction), SAME_LEFT);
    }
    if (g_node *handle = position_handle()) {
        const vector2 place = target.apply_to_point(drag->origin_point->shape->raw_position());
        // The handle is moved by the difference, not by the drag's own motion. If the drag takes
        // the raw place (1, 2) to (4, 2) and the handle stands at (3, 2), it moves by (1, 0).
        handle->shape->translate_current(place - handle->shape->position());
    } else {
        place_with_anchors(motion);
        for (g_node *anchor : joined())
            anchor->state_flags |= G_SCALE_DEPENDENT;
    }
    mark_scale_dependent();
    if (drag)
        drag->code = DRAG_RECORD_APPLIED;
}

} // namespace sketch_solver
