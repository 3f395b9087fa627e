/*
 * Callbacks for walks over the constraint graph that change what they reach. A visit method alters
 * a node and says whether the walk goes on from it; a cross or enter method decides whether the
 * walk takes a link, a group or an image source, and some change the connection or the group on
 * the way. One family spreads failure and takes back motion, another moves geometry by a
 * transform, and the last scales geometry or assigns its group. The visits that transform or scale
 * leave held geometry where it is.
 */
#include "engine/graph/spreading_functors.h"

#include "engine/base/resolution_context.h"
#include "engine/graph/r_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/graph/variables/term_link.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <cmath>

namespace sketch_solver {

namespace {

value_node &value_node_at(const link_end &end) { return *end.owner_node()->as_value_node(); }

bool group_owns(const g_node &geometry, const connector &connection) {
    return geometry.group && geometry.group->owns_link(connection);
}

/// A group that moves its members, as opposed to one that only marks them.
bool is_moving_group(group_kind kind) { return kind != GROUP_NONE && kind != GROUP_PARTIAL_CLUSTER; }

} // namespace

// ---- After a failure ----

bool solved_network_functor::passes_through(const g_node &geometry) { return !geometry.is_held(); }

bool solved_network_functor::took_part(const link_end &end) {
    const d_node &connection = *end.dimension();
    // A retired connection still counts as solved for when it has a link to a value node, when its
    // type is one of the two equalities, or when the group of either end owns it.
    return !connection.is_retired() || connection.value_node_link() ||
           connection.type == GRX_EQUAL_DISTANCE || connection.type == GRX_EQUAL_PARAMETER ||
           group_owns(*end.owner_node(), connection) || group_owns(*end.far_node(), connection);
}

void not_changed_functor::mark_not_changed(g_node &geometry) {
    geometry.mark_not_changed(moved_ == nullptr);
    if (moved_)
        moved_->insert(&geometry);
    if (clear_undefined_word_)
        geometry.underdefined_word = 0;
}

bool not_changed_functor::visit_node(g_node &geometry) {
    mark_not_changed(geometry);
    return passes_through(geometry);
}

bool not_changed_functor::cross_link(link_end &end) {
    if (!cross_disabled_ && !took_part(end))
        return false;
    end.connection()->cap_state(NOT_CHANGED);
    return true;
}

bool not_changed_functor::visit_e_node(connector &equation) {
    equation.cap_state(NOT_CHANGED);
    return true;
}

bool not_changed_functor::enter_group(g_node &member) {
    const group_kind kind = member.group_query();
    // The group is marked here because the walk does not enter it. A solved cluster is left alone
    // unless its status stands above NOT_CHANGED.
    if (is_moving_group(kind) && (kind != GROUP_SOLVED_CLUSTER || member.group->status > NOT_CHANGED))
        mark_not_changed(*member.group);
    return false;
}

bool not_changed_functor::enter_value_node(link_end &arrival) {
    value_node_at(arrival).lower_status(NOT_CHANGED);
    return true;
}

void mask_clear_functor::put_back(g_node &geometry) {
    // Clearing the mark at the end makes a second arrival do nothing, so the transform is reset
    // once however many members lead to the same group. Held geometry loses its mark but keeps its
    // transform.
    if (!mask_.is_on(geometry))
        return;
    if (!geometry.is_held())
        geometry.reset_current_transform(true);
    mask_.clear(geometry);
}

bool mask_clear_functor::visit_node(g_node &geometry) {
    put_back(geometry);
    return passes_through(geometry);
}

bool mask_clear_functor::enter_group(g_node &member) {
    if (is_moving_group(member.group_query()))
        put_back(*member.group);
    return false;
}

bool value_functor::visit_node(g_node &geometry) {
    if (geometry.is_variable())
        geometry.mark_not_consistent(false, status);
    return true;
}

bool value_functor::cross_link(link_end &end) {
    // The enabled end of a placing connection is the one on the geometry that it placed.
    if (end.is_disabled())
        return end.dimension()->is_active_member();
    // Only a connection reached from its enabled end takes the failure here; one crossed from a
    // disabled end, as an active member, keeps its state.
    end.connection()->cap_state(status);
    return true;
}

void value_functor::note_radius_link(r_node &radius) { radius.cap_state(status); }

bool value_functor::visit_e_node(connector &equation) {
    equation.cap_state(status);
    return true;
}

g_node *value_functor::computed_target(link_end &end) {
    const d_node *source = end.dimension()->ring_next();
    return source && source->is_active_member() && !end.dimension()->is_active_member()
               ? source->first_end_node()
               : nullptr;
}

bool value_functor::enter_group(g_node &member) {
    if (member.group_query() != GROUP_PLACEMENT)
        return false;
    member.group->mark_not_consistent(false, status);
    return true;
}

bool value_functor::enter_value_node(link_end &arrival) {
    value_node &shared = value_node_at(arrival);
    // The single free link is the one that gives the shared value. With links A, B and C and A as
    // the giver, arriving by B or C lowers the status and leaves by A alone; arriving by A, or
    // finding no giver, stops the walk before anything changes.
    const link_end *giver = shared.single_free_link();
    if (!giver || giver == &arrival)
        return false;
    shared.lower_status(status);
    return true;
}

bool value_functor::cross_value_node_link(link_end &end) {
    return &end == value_node_at(end).single_free_link();
}

bool failure_reset_functor::visit_node(g_node &geometry) {
    if (geometry.status == RESOLVED || (reference_ && geometry.same_geometry(*reference_)))
        return false;
    // A status below NOT_CONSISTENT_DIMENSIONS passes the walk on without being changed; one at or
    // above it becomes NON_ALGEBRAIC, together with the enabled radius links.
    if (geometry.status < NOT_CONSISTENT_DIMENSIONS)
        return true;
    set_solve_state(geometry, NON_ALGEBRAIC);
    if (reset_transform_ && !geometry.is_held())
        geometry.reset_current_transform(true);
    for (const link_end *end : geometry.radius_links.enabled())
        end->connection()->set_state(NON_ALGEBRAIC);
    return true;
}

bool failure_reset_functor::cross_link(link_end &end) {
    d_node &connection = *end.dimension();
    if (connection.is_retired() || end.partner_end()->node_or_set()->status == RESOLVED)
        return false;
    if (connection.state >= NOT_CONSISTENT_DIMENSIONS)
        connection.set_state(NON_ALGEBRAIC);
    return true;
}

bool failure_reset_functor::enter_image_source(g_node &image) { return image.image_query(); }

bool failure_reset_functor::enter_owned_node(g_node &owned) { return owned.image_query(); }

// ---- Moving ----

transform_spread_functor::transform_spread_functor(const transform &motion, bool stop_at_angular,
                                                   bool sparingly, const g_node *reference,
                                                   placement_level level)
    : motion_(motion), stop_at_angular_(stop_at_angular), reference_(reference), level_(level) {
    // The shift stays empty unless the motion is a translation with a positive cosine, so asking
    // for a sparing walk has no effect on other motions. A translation of (3, 4) gives the
    // direction (0.6, 0.8), and cross_link then does not cross connections parallel to it.
    if (sparingly && motion.is_translation() && motion.cosine > 0.0)
        sparing_shift_ = unit_vector(motion.translation);
}

bool transform_spread_functor::visit_node(g_node &geometry) {
    if (geometry.status == RESOLVED || geometry.is_held() ||
        (reference_ && geometry.same_class_for_kind(*reference_)))
        return false;
    // Geometry inside a set gets no transform of its own, but it still takes the placement level
    // and passes the walk on.
    if (!geometry.containing_set())
        geometry.transform_by_current(motion_, true);
    geometry.lower_mode_word(level_);
    return true;
}

bool transform_spread_functor::cross_link(link_end &end) {
    const d_node &connection = *end.dimension();
    return !connection.is_retired() && !connection.is_equal_radius_like() &&
           !gives_shared_value(connection) && !(stop_at_angular_ && connection.is_angular_type()) &&
           !(sparing_shift_ && connection.is_parallel_to(*sparing_shift_));
}

bool transform_spread_functor::enter_image_source(g_node &image) { return image.image_query(); }

bool transform_spread_functor::enter_owned_node(g_node &owned) { return owned.image_query(); }

transform_node_functor::transform_node_functor(const transform &motion, const g_node *resized,
                                               group_variant variant, placement_level level)
    : full_(motion), without_offsets_(motion), resized_(resized), variant_(variant), level_(level) {
    // With offsets 2 and 0 in the motion, geometry in the set of resized takes the 2 and
    // everything else takes 0, both with the same turn and shift.
    without_offsets_.offset_1 = without_offsets_.offset_2 = 0.0;
}

bool transform_node_functor::visit_node(g_node &geometry) {
    if (geometry.status == RESOLVED || geometry.is_held())
        return false;
    if (!geometry.containing_set()) {
        geometry.transform_by_current(resized_ && geometry.same_set(*resized_) ? full_ : without_offsets_);
        geometry.lower_mode_word(level_);
        // The next step moves it on from where its own links then put it.
        if (!full_.is_full_identity())
            geometry.mark_scale_dependent();
    }
    return true;
}

bool transform_node_functor::cross_link(link_end &end) {
    const d_node &connection = *end.dimension();
    return !connection.is_retired() &&
           (connection.query(variant_) || end.far_node()->proxy_target() == end.owner_node());
}

bool transform_node_functor::enter_image_source(g_node &image) { return image.image_query(); }

bool transform_node_functor::enter_owned_node(g_node &owned) { return owned.image_query(); }

bool status_transform_functor::visit_node(g_node &geometry) {
    // Statuses up to OVER_DEF, and NOT_CHANGED, count as having no solution. The walk goes on
    // whether or not the node was moved.
    const bool has_no_solution = geometry.status <= OVER_DEF || geometry.status == NOT_CHANGED;
    if (motion_ && has_no_solution && !geometry.is_held() && !geometry.containing_set())
        geometry.transform_by_current(*motion_);
    return true;
}

bool moved_body_functor::ties_motion(const d_node &connection) const {
    return !connection.is_equal_radius_like() && (rotates_ || !connection.is_angular_type());
}

bool number_functor::visit_node(g_node &geometry) {
    // A held node gets the number too, but then only enters the frame and stops the walk. The
    // equation flag is accumulated, so one named node is enough for the whole body.
    geometry.number = number_;
    is_placed_by_equation |= is_named_by_equation(geometry);
    if (!geometry.is_held())
        return true;
    frame.add(geometry);
    return false;
}

bool number_functor::cross_link(link_end &end) {
    if (!ties_motion(*end.dimension()))
        return false;
    // The rigid body is asked before the node itself, so when both are held the frame gets the
    // body. One held entry is enough: it is added and the connection is not crossed.
    for (const g_node *far : {end.far_node()->rigid_body(), end.far_node()}) {
        if (far->is_held()) {
            frame.add(*far);
            return false;
        }
    }
    return true;
}

bool number_functor::enter_image_source(g_node &image) {
    const g_node &source = *image.companion_node();
    if (source.is_held())
        frame.add(source);
    return !source.is_held();
}

bool transform_apply_functor::visit_node(g_node &geometry) {
    if (geometry.is_held())
        return false;
    if (!geometry.containing_set())
        geometry.transform_by_current(motion_, true);
    return true;
}

bool transform_apply_functor::cross_link(link_end &end) {
    // Stops at the held bodies that number_functor collects, without collecting them. A far node
    // that is held by itself is turned back by visit_node.
    return ties_motion(*end.dimension()) && !end.far_node()->rigid_body()->is_held();
}

bool transform_apply_functor::enter_image_source(g_node &image) { return !image.companion_node()->is_held(); }

// ---- Groups ----

scale_functor::scale_functor(const scaling_about_point &scaling, const connector *anchor)
    : non_angular_link_functor(anchor), scaling_(scaling),
      factor_is_one_(std::abs(scaling.factor - 1.0) < epsilon) {}

bool scale_functor::visit_node(g_node &geometry) {
    if (geometry.status == RESOLVED || geometry.is_offset() || geometry.is_held())
        return false;
    // A factor within epsilon of 1 leaves the shapes untouched, and auxiliary nodes are never
    // scaled, but the walk goes on through both.
    if (!factor_is_one_ && !geometry.is_auxiliary_node())
        scale_geometry_about(scaling_, *geometry.shape, false);
    return true;
}

bool scale_functor::cross_link(link_end &end) {
    return !gives_shared_value(*end.dimension()) && non_angular_link_functor::cross_link(end);
}

bool group_assign_functor::visit_node(g_node &geometry) {
    // Overwrites whatever group the geometry had, without a test.
    geometry.group = &group_;
    return true;
}

bool group_assign_functor::cross_link(link_end &end) {
    return end.is_enabled() && !end.dimension()->is_angular_type();
}

} // namespace sketch_solver
