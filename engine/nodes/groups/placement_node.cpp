/*
 * Moves a group of nodes as a whole so that one to three links to nodes outside it hold. The
 * constructor settles the mode and, where the radius of a circle may adapt, that circle.
 * `take_over` then records the sides, retires the placing links, claims their owners and hands the
 * nodes back as candidates. `finish_solution` later computes one motion from the recorded
 * orientation and sends it through the group from the first member, so it depends on an earlier
 * successful `take_over`. Links disabled on taking over are enabled again when the node is
 * finished, whether or not the placement succeeds.
 */
#include "engine/nodes/groups/placement_node.h"

#include "engine/graph/spreading_functors.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/side_recording.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Whether a link from the rim to a concentric geometry gives the circle its radius.
bool radius_is_tied_to_centre(const g_node &circle) {
    for (const link_end *end : circle.links.enabled())
        if (!end->treats_node_as_point() && !end->dimension()->is_identity_link() &&
            circle.same_position_label(*end->far_node()))
            return true;
    return false;
}

} // namespace

// The links keep the top-down order of the stack, and recording and placing both pass them on in
// that order. A rigid group takes at most two links: with three the mode becomes impossible, and
// `take_over` refuses.
placement_node::placement_node(const ptr_stack<link_end> &leaving_links, group_variant variant,
                               node_list &resolved)
    : g_node(nullptr, resolved, GRX_AUXILIARY), variant_(variant) {
    assert(!leaving_links.empty());
    for (link_end *end : leaving_links.top_down())
        placing_links_.push_back(end);

    if (variant == VARIANT_CENTRE || variant == VARIANT_IDENTITY)
        choose_free_circle();
    if (mode_ == placement_mode::rigid) {
        circle_ = nullptr;
        if (placing_links_.size() > 2)
            mode_ = placement_mode::impossible;
    }
}

// Looks for one circle whose radius may adapt to the links. Ends that treat the circle as a point
// are skipped, because they do not depend on its radius.
void placement_node::choose_free_circle() {
    for (const link_end *end : placing_links_) {
        g_node &member = *end->owner_node();
        if (!member.is_free_circle() || end->treats_node_as_point())
            continue;
        // Only one radius can be left free, so a second free circle outside the set of the first
        // makes the placement impossible. One in the same set is accepted.
        if (circle_ && !circle_->same_set(member)) {
            mode_ = placement_mode::impossible;
            return;
        }
        if (!circle_ && member.free_circle_group_test(variant_)) {
            circle_ = &member;
            mode_ = placement_mode::with_free_circle;
        }
        // A radius fixed from the centre cannot adapt. The mode then stays rigid, since `circle_`
        // is already set and the step above cannot choose again, but a later circle of another set
        // still makes it impossible.
        if (circle_ && radius_is_tied_to_centre(member))
            mode_ = placement_mode::rigid;
    }
}

bool placement_node::translates_only() const { return variant_ == VARIANT_DISPLACEMENT; }

// Returns false before any link or node is touched, so the caller may drop a refused node. Only
// `orientation` has been written by then.
bool placement_node::take_over(node_list &candidates) {
    bool keeps_help = true;
    orientation = mode_ == placement_mode::impossible ? NOT_RECORDABLE : record_local_sides(&keeps_help);
    if (orientation == NOT_RECORDABLE)
        return false;

    // The recorded sides do not agree with the help given earlier, so it is withdrawn from the
    // placing connections and from the whole local group, not just from the members with links.
    if (!keeps_help) {
        for (const link_end *end : placing_links_)
            end->connection()->access->set_help_mode(false);
        visited_set<g_node> members;
        collect_local_group(first_member(), variant_, members);
        for (g_node *member : members)
            member->set_shape_flag(false);
    }

    // All links are retired and all owners claimed before the next loop files anything, so no node
    // is refiled while the group is half taken over.
    for (link_end *end : placing_links_) {
        retire_placing_link(*end, RESOLVED);
        end->owner_node()->group = this;
    }
    for (const link_end *end : placing_links_) {
        end->connection()->refile_value_node(candidates);
        return_to_candidates(*end->owner_node(), candidates);
        refile_node(far_body(*end), candidates);
    }
    // Offsets that share the base of the first member are returned too, though they need not own a
    // placing link.
    if (variant_ == VARIANT_OFFSET)
        for (g_node *relative : collect_with_offsets(*first_member().offset_base()))
            return_to_candidates(*relative, candidates);
    disable_links();
    return true;
}

bool placement_node::owns_link(const connector &connection) const {
    return std::ranges::any_of(placing_links_,
                               [&](const link_end *end) { return end->connection() == &connection; });
}

int placement_node::record_local_sides(bool *keeps_help) {
    const auto &ends = placing_links_;
    switch (ends.size()) {
    case 1:
        return record_entry_single(mode_, *ends[0], keeps_help);
    case 2:
        return record_entry_pair(mode_, *ends[0], *ends[1], translates_only(), circle_, keeps_help);
    case 3:
        return record_entry_known(mode_, *ends[0], *ends[1], *ends[2], circle_, keeps_help);
    // Four or more links are refused here, which lets `place_group` treat every size other than
    // one or two as three.
    default:
        return NOT_RECORDABLE;
    }
}

placement_level placement_node::place_group(bool follow, transform &motion) const {
    const auto &ends = placing_links_;
    const placement_request request{
        .orientation = orientation, .follow = follow, .translate_only = translates_only()};
    placement_level level =
        ends.size() == 1   ? place_entry_single(mode_, *ends[0], request, motion)
        : ends.size() == 2 ? place_entry_pair(mode_, *ends[0], *ends[1], request, circle_, motion)
                           : place_entry_known(mode_, *ends[0], *ends[1], *ends[2], request, circle_, motion);
    // The result ranks no higher than the lowest far node, however well the placement itself went.
    for (const link_end *end : ends)
        level = std::min(level, end->far_node()->mode_word());
    return level;
}

bool placement_node::finish_solution(const finish_options &options) {
    // The first member stands for the group: if it could not be changed, no placement is tried.
    if (first_member().status == NOT_CHANGED)
        lower_status(NOT_CHANGED);
    // Returns true without placing, so false is kept for a placement that was tried now and
    // failed. The links are enabled on this path as well.
    if (status != RESOLVED) {
        mark_under_defined();
        return true;
    }

    transform motion;
    const placement_level level = place_group(options.follow, motion);
    // Without a placement `motion` is not applied, and the members stay where they are.
    if (level != LEVEL_NOT_PLACED) {
        transform_node_functor mover(motion, circle_, variant_, level);
        first_member().visit(mover);
        if (options.refresh && !motion.is_full_identity())
            mark_scale_dependent();
    }
    mark_under_defined();
    return level != LEVEL_NOT_PLACED;
}

// Reverses the `disable_links` of `take_over` before the connections are told to enable theirs.
void placement_node::mark_under_defined() {
    enable_links();
    notify_connections();
    g_node::mark_under_defined();
}

void placement_node::notify_connections() {
    for (const link_end *end : placing_links_)
        end->connection()->reenable_links();
}

void placement_node::disable_links() {
    disable_own_links();
    for (const link_end *end : placing_links_)
        end->dimension()->disable_hook();
}

void placement_node::enable_links() {
    enable_own_links();
    for (const link_end *end : placing_links_)
        end->dimension()->enable_hook();
}

void placement_node::disable_own_links() {
    for (link_end *end : placing_links_)
        end->disable_link();
}

void placement_node::enable_own_links() {
    for (link_end *end : placing_links_)
        end->enable_link();
}

// Goes round the owners of the placing links in a ring: three links give the pairs 0-1, 1-2 and
// 2-0. A single link pairs its owner with itself and is skipped, as are two links with the same
// owner.
node_status placement_node::mark_not_consistent(bool blame_dimensions, node_status failure) {
    if (failure == UNKNOWN)
        return g_node::mark_not_consistent(blame_dimensions, failure);

    // What holds the members with placing links together takes part in the failure.
    for (int index = 0; index < placing_links_.size(); ++index) {
        g_node &from = *placing_links_[index]->owner_node();
        const g_node &to = *placing_links_[(index + 1) % placing_links_.size()]->owner_node();
        ptr_stack<d_node> path;
        // The path between two lines is sought by their distance, and one from any other geometry
        // by position. Without a path nothing is capped for that pair.
        if (&from != &to &&
            find_cluster_path(from, to, from.is_line() ? ASPECT_LINE_DISTANCE : ASPECT_POSITION, path))
            for (d_node *connection : path)
                connection->cap_state(failure);
    }
    return failure;
}

void placement_node::walk_not_changed(const not_changed_options &options) {
    first_member().walk_not_changed(options);
}

void placement_node::walk_clear_mask(const visit_mark &mask) { first_member().walk_clear_mask(mask); }

// The owners are marked one by one, but the links are gathered first and spread in a single call.
void placement_node::spread_status_to_links(node_status failure) {
    link_stack ends;
    for (link_end *end : placing_links_) {
        end->owner_node()->mark_not_consistent(false, failure);
        ends.push(end);
    }
    spread_link_status(ends, failure);
}

} // namespace sketch_solver
