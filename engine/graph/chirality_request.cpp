#include "engine/graph/chirality_request.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/replacement_distance_d_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/nodes/groups/placement_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/cases/placement_request.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <optional>
#include <ranges>
#include <span>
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

/// What the plan places from `dimension`: a geometry, or the group that moves with it. Null if it places
/// nothing.
g_node *placed_from(const d_node &dimension) {
    const link_end *end = dimension.first_end->is_enabled() ? dimension.first_end : dimension.second_end();
    if (end->is_disabled())
        return nullptr;
    g_node *placed = end->owner_node();
    return placed->group && placed->group->owns_link(dimension) ? placed->group : placed;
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

/// The ends, at `placed`, of all that it is placed from.
std::vector<const link_end *> placing_links(const g_node &placed) {
    std::vector<const link_end *> found(placed.member_links().begin(), placed.member_links().end());
    if (found.empty())
        for (const link_end *end : placed.links.enabled())
            found.push_back(end);
    return found;
}

/// Whether `circle` has its radius from `distance`, as that of a ring about a given centre, or of a rounding
/// in a corner. A wheel on the ground rolls instead, and one between parallel walls has their width.
bool is_sized_by(const d_node &distance, const g_node &circle) {
    if (!circle.is_free_circle() || circle.is_held())
        return false;
    std::vector<const link_end *> others =
        placing_links(circle.group_query() == GROUP_PLACEMENT ? *circle.group : circle);
    std::erase_if(others, [&](const link_end *end) { return end->dimension() == &distance; });
    int freedoms_taken = 0;
    for (const link_end *end : others)
        freedoms_taken += end->dimension()->freedoms_taken;
    return freedoms_taken == kind_freedoms(GRX_CIRCLE) - 1 &&
           (others.size() == 1
                ? others[0]->type() == GRX_CONCENTRIC
                : !same_frame_feature(*others[0]->far_node()->shape, *others[1]->far_node()->shape));
}

bool joins_positions(const d_node &distance) {
    return distance.first_end_node()->is_point_or_circle() &&
           distance.second_end_node()->is_point_or_circle();
}

/// The end of `distance` from which the other one, a circle, gets its radius; null if there is none.
const g_node *size_giver(const d_node &distance) {
    const g_node *first = distance.first_end_node(), *second = distance.second_end_node();
    if (!joins_positions(distance))
        return nullptr;
    return is_sized_by(distance, *first) ? second : is_sized_by(distance, *second) ? first : nullptr;
}

/// A circle that its distance from a pin sizes has no mirror image to take. And a distance that has failed,
/// as that of a pin within a ring that has become too small, would fail there as well. The other end then
/// changes between inside and outside.
bool turns_inside_out(const d_node &distance) {
    const bool has_failed =
        distance.saved_state >= NOT_CONSISTENT_DIMENSIONS && distance.saved_state <= NOT_CONSISTENT_UNKNOWN;
    const bool ends_on_circle =
        distance.first_end_node()->is_circle_kind() || distance.second_end_node()->is_circle_kind();
    return size_giver(distance) || (has_failed && ends_on_circle && joins_positions(distance));
}

/// An iteration takes whichever mirror image is near. What a drag has iterated, the next solve may construct.
bool is_iterated_between_positions(const d_node &distance) {
    if (distance.top_owner()->gives_way_together() || turns_inside_out(distance))
        return false;
    const g_node *ends[] = {distance.first_end_node(), distance.second_end_node()};
    const auto is_iterated = [&distance](const g_node *end) {
        const solved_group_node *solved = end->group ? as_solved_group(*end->group) : nullptr;
        return solved && solved->cluster->has_constraint(&distance);
    };
    return joins_positions(distance) && std::ranges::any_of(ends, is_iterated);
}

bool joins_oval_and_line(const d_node &distance) {
    const g_node *first = distance.first_end_node(), *second = distance.second_end_node();
    return (first->kind() == GRX_ELLIPSE && second->is_line()) ||
           (first->is_line() && second->kind() == GRX_ELLIPSE);
}

/// Help points tell on which side of a curved end the dimension acts, and that changes. Without them only the
/// closest points count, so all that is left is mostly the mirror image.
void take_other_side(d_node &dimension) {
    dimension_value_access &access = *dimension.measuring_access();
    const bool has_help = is_direct_side_code(dimension.chirality()) && !joins_oval_and_line(dimension);
    if (has_help || turns_inside_out(dimension)) {
        const g_node *passed = size_giver(dimension);
        dimension.flip_chirality_at(nullptr);
        // A rounding passes a hole as a whole, while the rings of a pipe change places.
        if (!has_help && passed &&
            !dimension.first_end_node()->same_position_label(*dimension.second_end_node()))
            dimension.flip_chirality_at(passed);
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

void take_other_sides(d_node &acting) {
    for (d_node *distance : distances_beside(acting))
        take_other_side(*distance);
}

/// Shows what `links` join as it is drawn now, in a mode in which it can be moved. All goes back in the end.
class trial_of_links {
public:
    explicit trial_of_links(std::span<const link_end *const> links) {
        for (const link_end *end : links)
            for (const g_node *node : {end->owner_node(), end->far_node()}) {
                const dimension_value_access *access = end->dimension()->measuring_access();
                if (curve_handle *help = access ? access->help_handle(*node->shape) : nullptr)
                    helps_.emplace_back(help, *help);
                shown_.emplace_back(node->shape.get(), node->shape->selected_transform());
                node->shape->set_current_transform(transform());
            }
    }
    ~trial_of_links() {
        for (const auto &[help, place] : helps_)
            *help = place;
        for (const auto &[shape, motion] : shown_ | std::views::reverse)
            shape->set_current_transform(motion);
    }

private:
    evaluation_mode_scope mode_{MODE_RESULT};
    std::vector<std::pair<solve_geometry *, transform>> shown_;
    std::vector<std::pair<curve_handle *, curve_handle>> helps_;
};

/// Where the plan would put `placed`, counted from where it is drawn; nothing if there is no such place.
std::optional<transform> find_place(g_node &placed) {
    const trial_of_links trial(placing_links(placed));
    transform motion;
    placement_level level = LEVEL_NOT_PLACED;
    if (const auto *group = dynamic_cast<const placement_node *>(&placed)) {
        level = group->place_group(false, motion);
    } else {
        level = placed.place_from_connections(false);
        motion = placed.shape->selected_transform();
    }
    return level != LEVEL_NOT_PLACED ? std::optional(motion) : std::nullopt;
}

/// Whether what is constructed from `acting` has no other place on the other side.
bool has_no_other_place(d_node &acting) {
    g_node *placed = placed_from(acting);
    if (!placed || (placed->group_query() != GROUP_NONE && placed->group_query() != GROUP_PLACEMENT))
        return false;
    const std::optional<transform> here = find_place(*placed);
    const int orientation = placed->orientation;
    take_other_sides(acting);
    const std::optional<transform> there = find_place(*placed);
    take_other_sides(acting);
    placed->orientation = orientation;
    if (!here || !there)
        return here.has_value();
    const transform way = *there * here->inverse().value_or(transform());
    return way.is_identity(precision::loose) && std::abs(way.offset_1) < linear_resolution();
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
           !is_iterated_between_positions(dimension);
}

void chirality_request::apply() {
    if (!can_apply())
        return;
    d_node &acting = acting_connection(dimension, circle());
    if (turns_at_circle(acting)) {
        acting.flip_chirality_at(geometry_);
        refresh_side(acting);
    } else {
        take_other_sides(acting);
    }
}

bool chirality_request::stays_in_place() const {
    d_node &acting = acting_connection(dimension, circle());
    return !turns_at_circle(acting) && has_no_other_place(acting);
}

g_node *chirality_request::circle() const {
    return geometry_ && geometry_->is_circle_kind() ? geometry_ : nullptr;
}

bool chirality_request::turns_at_circle(const d_node &acting) const {
    return circle() && (acting.type != GRX_DISTANCE || is_direct_side_code(acting.chirality()));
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
    take_other_sides(*shared_distance());
}

} // namespace sketch_solver
