/*
 * Places a chain of geometries, where one is the image of the one before, by treating its two end
 * links as if both met at the first geometry. Planning goes through take_over, which records the
 * sides and then withdraws the hubs, spokes and end links from the graph. Solving goes through
 * finish_solution: the images are brought into line, the first geometry is placed from both links,
 * and the images follow it. During that placement the map functions are called back to carry the
 * last link along `spokes_`, so they depend on the images standing correctly beforehand.
 */
#include "engine/nodes/groups/chain_cluster_node.h"

#include "engine/graph/spreading_functors.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/patterns/pattern_image_cases.h"

#include <algorithm>
#include <cassert>
#include <ranges>

namespace sketch_solver {
namespace {

// Dereferences without a check, so the link must be a spoke whose dimension belongs to a hub.
hub_node &hub_at(const link_end &spoke) { return *spoke.dimension()->hub_of(); }

bool is_mirror(const link_end &spoke) { return spoke.type() == GRX_SYMMETRIC_SPOKE; }

/// From the geometry of the spoke to its image.
int steps_over(const link_end &spoke) { return spoke_multiplier(*spoke.dimension(), *spoke.owner_node()); }

/// The motion of the image to where the geometry of the spoke wants it.
transform motion_of_image(const link_end &spoke) {
    // `spokes_` keeps a link at its geometry nearer the start, so the owner is the original and
    // the other node the image. With the two exchanged, the motion would run back towards the
    // first geometry.
    const solve_geometry &image = *spoke.other_node()->shape, &original = *spoke.owner_node()->shape;
    const solve_geometry &third = *hub_at(spoke).third_geometry()->shape;
    dimension_value_access *relation = spoke.dimension()->relation_access();
    transform motion;
    if (is_mirror(spoke))
        move_to_mirror_image(image, original, third, relation->offset_side, motion);
    else
        place_pattern_image({.first = &image,
                             .second = &original,
                             .value_object = relation,
                             .extra = &third,
                             .steps = steps_over(spoke)},
                            motion);
    return motion;
}

// A geometry can come up repeatedly, as the end of one hub and the start of the next, or as a
// mirror shared by several. The owner test keeps it from being filed again.
void refile_unless_filed(g_node &geometry, node_list &candidates) {
    if (geometry.owner() != &candidates)
        refile_node(&geometry, candidates);
}

} // namespace

chain_cluster_node::chain_cluster_node(const spoke_chain &chain, group_variant variant, node_list &resolved)
    : cluster_node(resolved), first_link_(*chain.leaving_links[0]), last_link_(*chain.leaving_links[1]),
      spokes_(chain.spokes.begin(), chain.spokes.end()), variant_(variant) {
    assert(chain.leaving_links.size() == 2 && !chain.spokes.empty());
}

// Goes through all the spokes a hub has, not just the one kept in `spokes_`, and then the two end
// links. With two hubs of two spokes each, that makes 2 * 2 + 2 = 6 calls.
template <class Operation>
void chain_cluster_node::for_each_connection(Operation operation) const {
    for (const link_end *spoke : spokes_)
        for (d_node *connection : hub_at(*spoke).spokes)
            operation(*connection);
    operation(*last_link_.dimension());
    operation(*first_link_.dimension());
}

bool chain_cluster_node::owns_link(const connector &connection) const {
    bool is_owned = false;
    for_each_connection([&](const d_node &owned) { is_owned |= &owned == &connection; });
    return is_owned;
}

void chain_cluster_node::disable_links() {
    for_each_connection([](d_node &connection) { connection.disable_ends(); });
}

void chain_cluster_node::enable_links() {
    for_each_connection([](d_node &connection) { connection.enable_ends(); });
}

// ---- Planning ----

int chain_cluster_node::record_local_sides(bool *keeps_help) {
    return record_entry_pair_flagged(*this, *first_link_.owner_node(), first_link_, last_link_, false,
                                     keeps_help);
}

// Recording comes first because it is the step that can refuse. From there on the graph is
// altered, with no way back to a false answer.
bool chain_cluster_node::take_over(node_list &candidates) {
    bool keeps_help = true;
    orientation = record_local_sides(&keeps_help);
    if (orientation == NOT_RECORDABLE)
        return false;

    for (const link_end *spoke : spokes_)
        hub_at(*spoke).mark_resolved_into(*owner());
    for_each_connection([](d_node &connection) { connection.set_state(RESOLVED); });
    disable_links();
    // Recording may clear the flag, and then the end links and the members both have to give up
    // their starting help.
    if (!keeps_help)
        start_from_last_solution();

    for (link_end *end : {&last_link_, &first_link_})
        retire_placing_link(*end, RESOLVED);
    for (const link_end *end : {&last_link_, &first_link_}) {
        end->connection()->refile_value_node(candidates);
        refile_unless_filed(*end->owner_node(), candidates);
        refile_unless_filed(*far_body(*end), candidates);
    }
    for (const link_end *spoke : spokes_ | std::views::reverse) {
        const hub_node &hub = hub_at(*spoke);
        refile_unless_filed(*hub.third_geometry(), candidates);
        // Neighbouring hubs share a geometry, so it is met twice. The second time it is already
        // filed, and setting the group again changes nothing.
        for (g_node *member : {hub.end_1_geometry(), hub.end_2_geometry()}) {
            refile_unless_filed(*member, candidates);
            member->group = this;
        }
    }
    return true;
}

void chain_cluster_node::start_from_last_solution() {
    for (const link_end *end : {&last_link_, &first_link_})
        end->connection()->access->set_help_mode(false);
    // Gathered into one set first, so that a geometry glued to several members is handled once.
    visited_set<g_node> members;
    for (const link_end *spoke : spokes_)
        collect_local_group(*spoke->owner_node(), variant_, members);
    for (g_node *member : members)
        member->set_shape_flag(false);
}

// ---- Solving ----

bool chain_cluster_node::finish_solution(const finish_options &options) {
    if (status != RESOLVED)
        return true;
    const placement_level level = place_from_connections(options.follow);
    // Done before the result is looked at, so that the links are enabled again even when the chain
    // could not be placed.
    mark_under_defined();
    if (level == LEVEL_NOT_PLACED)
        return false;
    if (options.refresh)
        mark_scale_dependent();
    return true;
}

placement_level chain_cluster_node::place_from_connections(bool /*follow*/) {
    // The last link can be carried back along the chain only when the images stand where they belong.
    place_images(LEVEL_EXACT);

    g_node &first = *first_link_.owner_node();
    transform motion;
    const placement_level level =
        place_entry_pair_flagged(*this, first, first_link_, last_link_, orientation, false, motion);
    if (level != LEVEL_NOT_PLACED) {
        // The first geometry must move before the images, because their motions are computed from
        // where it stands now. The images take over the level that its placement reached.
        move_with_group(first, motion, level);
        place_images(level);
    }
    return level;
}

void chain_cluster_node::move_with_group(g_node &geometry, const transform &motion,
                                         placement_level level) const {
    transform_node_functor mover(motion, nullptr, variant_, level);
    geometry.visit(mover);
}

// Must run from the first spoke on, since an image is the original of the next. In a row of three,
// the second is moved to suit the first, and the third is then measured against the second in its
// new place.
void chain_cluster_node::place_images(placement_level level) const {
    for (const link_end *spoke : spokes_)
        move_with_group(*spoke->other_node(), motion_of_image(*spoke), level);
}

void chain_cluster_node::mark_under_defined() {
    // A status that has already been lowered is kept, but the links are enabled in either case.
    if (status == RESOLVED) {
        for (const link_end *spoke : spokes_)
            set_solve_state(hub_at(*spoke), UNDER_DEF);
        set_solve_state(*this, UNDER_DEF);
    }
    enable_links();
}

// ---- Carrying the last link back to the first geometry ----

bool chain_cluster_node::is_mirrored(const link_end &end) const {
    // The first link is not carried, so it is not mirrored. For the others mirrors cancel in
    // pairs: two give 2 % 2 = 0 and leave the hand as it was, three give 1.
    return &end != &first_link_ &&
           std::ranges::count_if(spokes_, [](const link_end *spoke) { return is_mirror(*spoke); }) % 2 == 1;
}

void chain_cluster_node::map_far_shape(const link_end &end, solve_geometry &far_shape) const {
    if (&end != &first_link_)
        carry_to_chain_start(spokes_, far_shape);
}

// True means just that a side code was flipped and has to be flipped back. With one mirror, an
// angle of 30 becomes -30 and the answer is false, while a distance to a line flips its side and
// answers true. With two mirrors the shape is carried and nothing else changes.
bool chain_cluster_node::map_far_value(const link_end &end, solve_geometry &far_shape, double &value) const {
    if (&end == &first_link_)
        return false;
    carry_to_chain_start(spokes_, far_shape);
    if (!is_mirrored(end))
        return false;

    // An odd number of mirrors turns angles round and exchanges the sides of a line.
    if (end.dimension()->measure_type() == GRX_ANGLE) {
        value = -value;
        return false;
    }
    if (!end.owner_node()->is_line() && !end.far_node()->is_line())
        return false;
    flip_side(*end.dimension());
    return true;
}

void chain_cluster_node::map_near_shape(const link_end &end, solve_geometry &near_shape) const {
    // The first link is already at the geometry being placed. A last link whose owner is in one
    // set with that geometry is not carried either.
    if (&end == &last_link_ && !end.owner_node()->same_set(*first_link_.owner_node()))
        carry_to_chain_start(spokes_, near_shape);
}

// ---- Failure ----

void chain_cluster_node::walk_not_changed(const not_changed_options &options) {
    for (const link_end *spoke : spokes_)
        hub_at(*spoke).lower_status(NOT_CHANGED);
    // Both end geometries are marked one by one, since the walk below starts from the last and
    // need not arrive at the first.
    for (const link_end *end : {&last_link_, &first_link_})
        mark_member_not_changed(*end->owner_node(), options);
    last_link_.owner_node()->walk_not_changed(options);
}

void chain_cluster_node::walk_clear_mask(const visit_mark &mask) {
    last_link_.owner_node()->walk_clear_mask(mask);
}

void chain_cluster_node::spread_status_to_links(node_status failure) {
    link_stack ends;
    ends.push(&last_link_);
    ends.push(&first_link_);
    for (const link_end *spoke : spokes_) {
        set_solve_state(hub_at(*spoke), failure);
        // One end per spoke is enough here, as the status is spread by link; the end links are
        // entered by their ends at the chain.
        for (const d_node *connection : hub_at(*spoke).spokes)
            ends.push(connection->first_end);
    }
    spread_link_status(ends, failure);
    for (const link_end *end : {&last_link_, &first_link_})
        end->owner_node()->mark_not_consistent(false, failure);
}

} // namespace sketch_solver
