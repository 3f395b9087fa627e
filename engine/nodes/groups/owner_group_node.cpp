#include "engine/nodes/groups/owner_group_node.h"

#include "engine/graph/computed_d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/spreading_functors.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {
namespace {

bool has_failed(const g_node &geometry) {
    return geometry.status >= NOT_CONSISTENT_DIMENSIONS && geometry.status <= NOT_CHANGED;
}

/// An iteration leaves the anchors of a set within the resolution of each other, which repeated evaluations
/// would add up to another shape. To mend a gap of mere rounding would only make more of it.
void restore_anchor(g_node &image) {
    g_node &anchor = *image.companion_node();
    if (anchor.is_held() || !anchor.is_point_or_circle())
        return;
    const vector2 gap = image.shape->position() - anchor.shape->position();
    if (gap.length() > zero_tolerance())
        anchor.shape->translate_current(gap);
}

} // namespace

bool agrees_with_source(g_node &image) {
    return image.is_set_node() || are_identical(*image.shape, *image.companion_node()->shape);
}

owner_group_node::owner_group_node(node_list &resolved, bool is_angular)
    : g_node(nullptr, resolved, GRX_AUXILIARY), angular(is_angular) {
    mark_resolved_into(resolved);
}

bool owner_group_node::finish_solution(const finish_options &options) {
    const bool fits = apply_motion(options);
    mark_under_defined();
    return fits;
}

bool owner_group_node::apply_motion(const finish_options &options) {
    // What is still RESOLVED has failed on trial, and has been counted already.
    const auto is_unplaced = [](g_node *image) {
        const g_node &source = *image->companion_node();
        return image->status == RESOLVED || (source.status == RESOLVED && !source.is_held());
    };
    if (std::ranges::any_of(images_, is_unplaced))
        return true;

    transform motion;
    const bool fits = find_motion(motion) && motion.is_finite();
    // After a failure both sides are back where they were drawn, and must not be moved by rounding.
    const bool has_gone_back = has_failed(*images_[0]) && motion.is_identity(precision::loose);
    if (fits && !has_gone_back && !motion.is_identity())
        carry_images(motion, !options.follow);
    if (options.refresh && (!motion.is_identity() || is_moved_in_scan())) {
        mark_scale_dependent();
        // Another owner group may move the set back, and then nothing else would tell that it takes part.
        if (g_node *set = split_set())
            set->state_flags |= G_SCALE_DEPENDENT;
    }
    pass_on_refusal(fits);
    if (!fits || !std::ranges::all_of(images_, [](g_node *image) { return agrees_with_source(*image); }))
        return false;
    if (split_set() && !has_gone_back)
        for (g_node *image : images_)
            restore_anchor(*image);
    return true;
}

bool owner_group_node::is_moved_in_scan() const {
    return std::ranges::any_of(images_, [](g_node *image) {
        const g_node &source = *image->companion_node();
        return !image->current_is_identity() || !source.current_is_identity() || source.drag ||
               (source.group && source.group->is_scale_dependent());
    });
}

void owner_group_node::carry_images(const transform &motion, bool sparingly) {
    placement_level level = LEVEL_EXACT;
    for (g_node *image : images_)
        level = std::min({level, image->mode_word(), image->companion_node()->mode_word()});

    transform_spread_functor mover(motion, angular, sparingly, reference(), level);
    set_node *set = as_set(split_set());
    if (!set) {
        for (g_node *image : images_)
            image->visit(mover);
        for (g_node *geometry : carried_)
            geometry->visit(mover);
        return;
    }

    // The connections that a split set has kept stay satisfied by this motion, so it goes no further. Only a
    // line that a later split has taken out for the sake of its direction has to come along.
    set->transform_by_current(motion, true);
    set->lower_mode_word(level);
    ptr_stack<g_node> left_behind;
    for (g_node *member : set->members.members<g_node>()) {
        member->lower_mode_word(level);
        mover.enter(*member);
        if (member->image_query() && member->is_line() &&
            !(reference() && are_parallel(*member->shape, *reference()->shape)))
            left_behind.push(member->companion_node());
    }
    for (g_node *line : left_behind)
        line->visit(mover);
}

void owner_group_node::mark_under_defined() {
    for (g_node *image : images_)
        image->mark_busy();
    g_node::mark_under_defined();
}

// ---- Failure ----

void owner_group_node::walk_not_changed(const not_changed_options &options) {
    for (g_node *image : images_)
        image->walk_not_changed(options);
}

void owner_group_node::walk_clear_mask(const visit_mark &mask) {
    for (g_node *image : images_)
        image->walk_clear_mask(mask);
    mask.clear(*this);
}

void owner_group_node::spread_status_to_links(node_status failure) {
    for (g_node *image : images_)
        image->status_pair_walk(image->companion_node(), failure);
}

// ---- One geometry ----

image_owner_group_node::image_owner_group_node(g_node &image, node_list &resolved, bool is_angular)
    : owner_group_node(resolved, is_angular) {
    images_.push_back(&image);
}

bool image_owner_group_node::find_motion(transform &motion) {
    const solve_geometry &image = *imaged_node().shape;
    solve_geometry &source = *imaged_node().companion_node()->shape;
    // The source has left its set, which alone knows the size: a scalable one grows in a trial.
    if (source.kind == GRX_CIRCLE_IN_SET)
        source.set_circle_radius(image.circle_radius());
    return move_set_to_identical(motion, image, source, nullptr, nullptr, !angular);
}

// ---- Two geometries ----

anchor_owner_group_node::anchor_owner_group_node(computed_d_node &between_images, bool first_imaged,
                                                 bool second_imaged, node_list &resolved, bool is_angular)
    : owner_group_node(resolved, is_angular), link_(between_images), first_imaged_(first_imaged),
      second_imaged_(second_imaged) {
    if (first_imaged)
        images_.push_back(link_.first_end_node());
    if (second_imaged)
        images_.push_back(link_.second_end_node());
    assert(!images_.empty());
    link_.owner_group = static_cast<computed_d_node *>(link_.ring_next())->owner_group = this;
}

const g_node *anchor_owner_group_node::reference() const {
    return !second_imaged_ ? link_.second_end_node() : !first_imaged_ ? link_.first_end_node() : nullptr;
}

bool anchor_owner_group_node::find_motion(transform &motion) {
    scale_set_to_fit();
    g_node &first = *images_[0];
    const g_node &second = images_.size() == 2 ? *images_[1] : *reference();
    const g_node &second_source = images_.size() == 2 ? *images_[1]->companion_node() : second;
    return move_set_to_identical(motion, *first.shape, *first.companion_node()->shape, second.shape.get(),
                                 second_source.shape.get(), !angular);
}

void anchor_owner_group_node::scale_set_to_fit() {
    g_node *set = static_cast<computed_d_node *>(link_.ring_next())->partner_scalable_set();
    if (!set)
        return;
    g_node &first = *images_[0], &second = *images_[1];
    const double inside = measure_separation(GRX_DISTANCE, *first.shape, *second.shape).value_or(0.0);
    const double outside =
        measure_separation(GRX_DISTANCE, *first.companion_node()->shape, *second.companion_node()->shape)
            .value_or(0.0);
    if (std::min(inside, outside) < linear_resolution() || std::abs(outside - inside) <= zero_tolerance())
        return;
    transform scaling;
    scaling.scale_about(first.shape->position(), outside / inside);
    set->transform_by_current(scaling, true);
}

/// When one side has been refused as not algebraic, the other has no place either.
void anchor_owner_group_node::pass_on_refusal(bool fits) {
    const bool images_refused = link_.state == NON_ALGEBRAIC;
    if (images_refused == (link_.ring_next()->state == NON_ALGEBRAIC))
        return;
    failure_reset_functor walker(reference(), !fits);
    for (g_node *image : images_)
        (images_refused ? image->companion_node() : image)->visit(walker);
}

void anchor_owner_group_node::spread_status_to_links(node_status failure) {
    owner_group_node::spread_status_to_links(failure);
    for (d_node *connection : {static_cast<d_node *>(&link_), link_.ring_next()})
        connection->cap_state(failure);
}

} // namespace sketch_solver
