#include "engine/graph/chirality_request.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/replacement_distance_d_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/cases/placement_request.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <initializer_list>
#include <utility>
#include <vector>

namespace sketch_solver {

namespace {

/// The connections that place a circle whose radius is free.
constexpr int links_of_free_circle = 3;

bool is_one_of(node_status state, std::initializer_list<node_status> states) {
    return std::ranges::find(states, state) != states.end();
}

/// While an evaluation is being prepared, or after an undo, the state that the last one left.
node_status last_state(const d_node &dimension) {
    if (dimension.state != UNRESOLVED)
        return dimension.state;
    return dimension.older_state != UNRESOLVED ? dimension.older_state : dimension.saved_state;
}

/// No geometry is placed from a connection in such a state.
bool places_nothing(node_status state) {
    return is_one_of(state,
                     {NON_ALGEBRAIC, UNRESOLVED, NOT_RESOLVABLE, BETWEEN_FIXED, BETWEEN_SET_MEMBERS, PRUNED});
}

bool has_own_length(const d_node &dimension) {
    return dimension.is_dimension_like() && !dimension.is_angular_type() && !dimension.value_end;
}

/// A point has no sides, so that an iteration takes whichever solution is near. What a drag has iterated, the
/// next solve may construct.
bool is_iterated_between_points(const d_node &distance) {
    if (distance.top_owner()->gives_way_together())
        return false;
    const g_node *ends[] = {distance.first_end_node(), distance.second_end_node()};
    const auto is_iterated = [&distance](const g_node *end) {
        const solved_group_node *solved = end->group ? as_solved_group(*end->group) : nullptr;
        return solved && solved->cluster->has_constraint(&distance);
    };
    return ends[0]->is_point() && ends[1]->is_point() && std::ranges::any_of(ends, is_iterated);
}

/// The orientation of a circle that three connections place depends on their chiralities.
void refresh_side(const d_node &dimension) {
    const link_end *end = dimension.first_end->is_enabled() ? dimension.first_end : dimension.second_end();
    if (end->is_disabled())
        return;

    g_node *placed = end->owner_node();
    const group_kind group = placed->group_query();
    if (group == GROUP_SOLVED_CLUSTER)
        return;
    if ((group == GROUP_PLACEMENT || group == GROUP_BUNDLE) && placed->group &&
        placed->group->placing_link_count() == links_of_free_circle)
        placed = placed->group;
    else if (!placed->is_circle_kind() || placed->links.active() < links_of_free_circle)
        return;

    if (const int orientation = placed->record_local_sides(nullptr); orientation != NOT_RECORDABLE)
        placed->orientation = orientation;
}

/// The connection that decides the side of `dimension`: at `circle`, or with null as a whole.
d_node &acting_connection(d_node &dimension, const g_node *circle) {
    auto *replacement = dynamic_cast<replacement_distance_d_node *>(dimension.representative());
    if (!replacement)
        return dimension;
    return circle ? replacement->tie_of(*circle) : *replacement;
}

/// The ray between the ends of `distance` turns round. A line that touches what stands at both has its
/// heading along that ray, and would turn too while others keep theirs: the two sides of a slot would become
/// one.
void keep_headings_between(const d_node &distance) {
    const auto is_placed_at = [](const g_node &line, const g_node &end) {
        for (const link_end *link : line.links.enabled())
            if (!link->dimension()->is_angular_type() && link->far_node()->same_position_label(end))
                return true;
        return false;
    };
    const g_node &one = *distance.first_end_node(), &other = *distance.second_end_node();
    for (g_node *line : distance.owner_node()->resolved_list.members<g_node>())
        if (line->is_line() && line->links.active() == 2 && is_placed_at(*line, one) &&
            is_placed_at(*line, other))
            line->orientation = SIDE_POSITIVE + SIDE_NEGATIVE - line->orientation;
}

/// Whether only `distance` can give `circle` its radius, as that of a ring about a given centre. A wheel gets
/// it from the ground that it stands on. What an iteration solves together with the circle can follow it.
bool is_sized_by(const d_node &distance, const g_node &circle) {
    for (const link_end *end : circle.links.enabled())
        if (end->dimension() != &distance && end->type() != GRX_CONCENTRIC &&
            !(circle.group && end->far_node()->group == circle.group))
            return false;
    return circle.is_free_circle() && !circle.is_held();
}

/// A ring that its distance from a pin sizes has no mirror image to take. And a distance that has failed, as
/// that of a pin within a ring that has become too small, would fail there as well. The other end then
/// changes between inside and outside.
bool turns_inside_out(const d_node &distance) {
    const g_node *circle = distance.first_end_node(), *other = distance.second_end_node();
    if (!circle->is_circle_kind())
        std::swap(circle, other);
    if (!circle->is_circle_kind() || !other->is_point_or_circle())
        return false;
    const bool has_failed =
        distance.saved_state >= NOT_CONSISTENT_DIMENSIONS && distance.saved_state <= NOT_CONSISTENT_UNKNOWN;
    return has_failed || (other->is_point() && is_sized_by(distance, *circle));
}

/// Help points tell on which side of a curved end the dimension acts, and that changes. Without them only the
/// closest points count, so all that is left is mostly the mirror image.
void take_other_side(d_node &dimension) {
    dimension_value_access &access = *dimension.measuring_access();
    if (is_direct_side_code(dimension.chirality()) || turns_inside_out(dimension)) {
        dimension.flip_chirality_at(nullptr);
        refresh_side(dimension);
    } else if (access.offset_side != SIDE_NONE) {
        access.offset_side = SIDE_POSITIVE + SIDE_NEGATIVE - access.offset_side;
        // A circle of free radius keeps its side in its orientation.
        access.chirality_bits ^= CHIRALITY_FIRST_END | CHIRALITY_SECOND_END;
    } else {
        access.chirality_bits ^= CHIRALITY_NEGATED_VALUE;
        keep_headings_between(dimension);
    }
}

/// All distances between the ends of `distance`, itself included: one may have a value of its own, and
/// another share it.
std::vector<d_node *> distances_beside(d_node &distance) {
    std::vector<d_node *> found{&distance};
    ptr_stack<link_end> links;
    collect_active_links_of_type(*distance.first_end_node(), GRX_DISTANCE, links);
    for (const link_end *end : links.top_down())
        if (end->dimension() != &distance && end->far_node()->same_set(*distance.second_end_node()))
            found.push_back(end->dimension());
    return found;
}

/// The connection on whose geometry the value of `shared` is measured; null when there is none.
const d_node *value_giver(const d_node &shared) {
    const link_end *link = shared.value_node()->single_free_link();
    return link ? link->dimension() : nullptr;
}

} // namespace

bool has_chirality(const d_node &dimension, const g_node *first, const g_node *second) {
    if (second)
        return dimension.type == GRX_EQUAL_DISTANCE &&
               static_cast<const equal_distance_d_node &>(dimension).has_pair(first, second);
    const bool is_length = dimension.type == GRX_DISTANCE || dimension.type == GRX_DISPLACEMENT;
    if (!first)
        return is_length;
    return first->is_circle_kind() && (first == dimension.end_node_1 || first == dimension.end_node_2) &&
           (is_length || dimension.type == GRX_COINCIDENT || dimension.type == GRX_TANGENT);
}

chirality_request::chirality_request(d_node &changed, g_node *end, node_list &requests)
    : node(&requests), dimension(changed), geometry_(end) {}

bool chirality_request::can_apply() const {
    if (geometry_)
        return dimension.is_failed_circle_link(*geometry_);
    const node_status state = last_state(dimension);
    return !places_nothing(state) && state != REDUNDANT && has_own_length(dimension) &&
           !is_iterated_between_points(dimension);
}

void chirality_request::apply() {
    if (!can_apply())
        return;
    const bool at_circle = geometry_ && geometry_->is_circle_kind();
    d_node &acting = acting_connection(dimension, at_circle ? geometry_ : nullptr);
    if (at_circle && (acting.type != GRX_DISTANCE || is_direct_side_code(acting.chirality()))) {
        acting.flip_chirality_at(geometry_);
        refresh_side(acting);
    } else {
        for (d_node *distance : distances_beside(acting))
            take_other_side(*distance);
    }
}

equal_distance_chirality_request::equal_distance_chirality_request(equal_distance_d_node &equality,
                                                                   g_node *first, g_node *second,
                                                                   node_list &requests)
    : chirality_request(equality, nullptr, requests), first_(first->representative()),
      second_(second->representative()) {}

d_node *equal_distance_chirality_request::shared_distance() const {
    const auto is_unsolved = [](node_status state) {
        return places_nothing(state) || is_one_of(state, {WELL_DEF, UNDER_DEF, UNKNOWN});
    };
    if (is_unsolved(last_state(dimension)) || !dimension.value_node())
        return nullptr;
    const graph_contents *graph = dimension.owner_node();
    d_node *shared =
        dimension.value_node()->link_between(first_->version_in(graph), second_->version_in(graph));
    return shared && !is_unsolved(shared->state) && shared->state != REDUNDANT ? shared : nullptr;
}

bool equal_distance_chirality_request::can_apply() const {
    // The pair that gives the value can turn over only through a distance that places it.
    d_node *shared = shared_distance();
    return shared && (value_giver(*shared) != shared || distances_beside(*shared).size() > 1);
}

void equal_distance_chirality_request::apply() {
    if (!can_apply())
        return;
    for (d_node *distance : distances_beside(*shared_distance()))
        take_other_side(*distance);
}

} // namespace sketch_solver
