// How a rigid set can be taken out of the graph, judged by the members that its connections reach.

#include "engine/graph/variables/v_node.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/nodes/planning/two_link_measure.h"
#include "engine/nodes/sets/anchor_census.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

bool has_bounded_value(const g_node &geometry) {
    for (const link_list *ends : {&geometry.links, &geometry.radius_links})
        for (const link_end *end : ends->enabled())
            if (end->connection()->needs_numeric_solving)
                return true;
    return false;
}

bool is_idle(const g_node &member) { return !member.is_plainly_fixed() && member.is_unconstrained(); }

/// Whether all that holds the set is one point, and lines of one direction.
bool hangs_on_one_point(const set_node &set) {
    const g_node *point = nullptr;
    const g_node *line = nullptr;
    for (const g_node *member : set.members.members<g_node>()) {
        if (is_idle(*member))
            continue;
        const g_node *&like = member->is_line() ? line : point;
        like = like ? like : member;
        const bool fits = member->is_line() ? are_parallel(*member->shape, *line->shape)
                                            : member->is_point_or_circle() && !member->is_plainly_fixed() &&
                                                  is_same_anchor(*member, *point);
        if (!fits || !member->has_no_radius_links())
            return false;
        for (const link_end *end : member->links.enabled())
            if (const d_node &connection = *end->dimension();
                !connection.is_out_of_play() &&
                (connection.is_equal_radius_like() || connection.ends_in_one_set()))
                return false;
    }
    return point && line;
}

local_solve_code classify_one_anchor(const g_node &anchor, int angular) {
    if (angular == 0)
        return is_anchor_kind(anchor, false) ? LOCAL_SET_ONE_ANCHOR : LOCAL_NONE;
    return anchor.is_line() || is_anchor_kind(anchor, true) ? LOCAL_SET_ONE_ANCHOR_ANGLE : LOCAL_NONE;
}

/// Two lines take their set along by the point where they cross. For the edges of a rail that is far off, and
/// flies away at the least turn.
bool cross_far_off(const g_node &first, const g_node &second) {
    constexpr double least_sine = 0.5; // they cross within twice their distance
    return first.is_line() && second.is_line() &&
           std::abs(cross(first.shape->line_direction(), second.shape->line_direction())) < least_sine;
}

local_solve_code classify_two_anchors(const anchor_census &census) {
    if (census.held_anchors == 2)
        return census.freedoms_taken == 0 && census.angular == 0 ? LOCAL_DIRECT : LOCAL_NONE;
    const bool keeps_direction = census.angular_left > 0;
    const g_node &first = *census.anchors[0], &second = *census.anchors[1];
    if (!cross_far_off(first, second) && pair_placeable(first, second, keeps_direction))
        return keeps_direction ? LOCAL_SET_TWO_ANCHORS_ANGLE : LOCAL_SET_TWO_ANCHORS;
    return census.second_is_angular ? classify_one_anchor(*census.anchors[0], census.angular) : LOCAL_NONE;
}

local_solve_code classify_rigid_set(set_node &set) {
    const anchor_census census(set);
    if (census.is_blocked)
        return LOCAL_NONE;
    switch (census.anchor_count) {
    case 0:
        if (census.angular == 1 && has_bounded_value(*set.constraining_links().top()->owner_node()))
            return LOCAL_NONE;
        return census.angular <= 1 ? LOCAL_DIRECT : LOCAL_NONE;
    case 1:
        return classify_one_anchor(*census.anchors[0], census.angular_left);
    case 2:
        return classify_two_anchors(census);
    default:
        if (census.freedoms_taken == 0 && census.angular == 0)
            return LOCAL_DIRECT;
        return !set.is_held() && hangs_on_one_point(set) ? LOCAL_SET_ONE_POINT : LOCAL_NONE;
    }
}

/// Both ends of a spline's condition are on the spline.
bool repeats_condition(const link_end &end) {
    return &end != end.connection()->first_end && end.far_node() == end.owner_node();
}

} // namespace

// ---- Anchors ----

bool is_anchor_kind(const g_node &geometry, bool keeps_direction) {
    return geometry.is_point_or_circle() ||
           (!keeps_direction &&
            geometry.is_kind(GRX_LINE, GRX_ELLIPSE, GRX_PARAMETRIC, GRX_SPLINE, GRX_SET) &&
            !geometry.curve_has_dependence());
}

bool is_anchor_pair(const g_node &first, const g_node &second, bool keeps_direction) {
    const auto can_be_measured = [](const g_node &anchor) {
        return anchor.is_point_or_circle() || anchor.is_line();
    };
    if (first.same_geometry(second) || !can_be_measured(first) || !can_be_measured(second))
        return false;
    if (!first.is_line() || !second.is_line())
        return true;
    const bool in_one_set = first.containing_set() && first.containing_set() == second.containing_set();
    return !keeps_direction && !first.same_direction_label(second) &&
           !(in_one_set && are_parallel(*first.shape, *second.shape));
}

bool pair_placeable(const g_node &first, const g_node &second, bool keeps_direction) {
    return is_anchor_pair(first, second, keeps_direction) && !has_bounded_value(first) &&
           !has_bounded_value(second);
}

bool is_same_anchor(const g_node &first, const g_node &second) {
    if (first.is_point_or_circle() && second.is_point_or_circle())
        return same_position(*first.shape, *second.shape);
    return &first == &second ||
           (first.is_line() && second.is_line() && are_identical(*first.shape, *second.shape));
}

bool is_anchor(const g_node &member, bool keeps_direction) {
    for (const link_end *end : member.links.enabled()) {
        const d_node &connection = *end->dimension();
        if (!connection.is_out_of_play() && !connection.ends_in_one_set() &&
            !connection.is_equal_radius_like() && !(keeps_direction && connection.is_angular_type()))
            return true;
    }
    return member.is_plainly_fixed();
}

// ---- The census ----

anchor_census::anchor_census(set_node &set) : is_blocked(set.status == NOT_RESOLVABLE) {
    const int most_freedoms = set.kind() == GRX_SET ? 0 : set.freedoms;
    ptr_stack<g_node> idle;
    bool stopped_early = false;
    for (g_node *member : set.members.members<g_node>()) {
        stopped_early = is_blocked || (anchor_count > 2 && freedoms_taken > most_freedoms);
        if (stopped_early)
            break;
        // Only the set that the engine makes of a spline and its control points can hold the base of an
        // offset.
        if (has_unresolved_offset(*member) || (has_held_offset(*member) && !set.is_held()))
            is_blocked = true;
        else if (is_idle(*member))
            idle.push(member);
        else
            count_member(set, *member);
    }
    // A large set is asked again each time that it loses a neighbour, and must not pass these each time.
    if (stopped_early && idle.size() > local_search_limit)
        for (g_node *member : idle)
            member->move_to_back();

    angular_left = angular;
    if (!is_blocked && angular > 0 && anchor_count <= 2)
        recount_angular(set);
}

void anchor_census::count_member(const set_node &set, g_node &member) {
    int member_freedoms = 0;
    for (const link_end *end : member.links.enabled())
        if (!is_blocked && !end->dimension()->is_out_of_play() && !repeats_condition(*end))
            is_blocked = !count_link(set, *end, member_freedoms);

    scale_constraints += member.radius_freedoms();
    if (member.status == NOT_RESOLVABLE || scale_constraints > set.size_value_count())
        is_blocked = true;

    freedoms_taken += member_freedoms;
    has_overloaded_member |=
        member.is_plainly_fixed() ? !member.all_links_take_no_freedoms() : member_freedoms > member.freedoms;
    if (member_freedoms > 0 || (member.is_plainly_fixed() && set.fix_state == FIX_FREE))
        add_anchor(member);
}

/// False when the connection blocks the set.
bool anchor_census::count_link(const set_node &set, const link_end &end, int &member_freedoms) {
    const d_node &connection = *end.dimension();
    // Like all geometry it is solved before the curves that follow it.
    const bool is_followed = connection.type == GRX_DEPENDENCE && &end != connection.first_end;
    if (set.fix_state != FIX_FREE || connection.state == NOT_RESOLVABLE || is_followed)
        return false;
    if (connection.ends_in_one_set()) {
        scale_constraints += &end == connection.first_end;
        return set.kind() == GRX_SCALABLE_SET && connection.type == GRX_DISTANCE &&
               !has_unknown_value(connection);
    }
    if (connection.is_equal_radius_like())
        ++scale_constraints;
    else if (connection.is_angular_type())
        ++angular;
    else
        member_freedoms += connection.freedoms_taken;
    return true;
}

void anchor_census::add_anchor(g_node &member) {
    has_sized_anchor |= !member.is_point() && !member.is_line();
    for (g_node *&anchor : anchors) {
        if (!is_same_anchor(member, *anchor))
            continue;
        if (member.is_plainly_fixed() && !anchor->is_plainly_fixed()) {
            anchor = &member;
            ++held_anchors;
        }
        return;
    }
    held_anchors += member.is_plainly_fixed();
    if (++anchor_count <= 2)
        anchors.push_back(&member);
}

/// An anchor takes its angular connections with it, and a line that has one can be the second anchor.
void anchor_census::recount_angular(const set_node &set) {
    angular_left = 0;
    for (link_end *end : set.constraining_links()) {
        g_node &member = *end->owner_node();
        const auto is_member = [&member](const g_node *anchor) { return is_same_anchor(member, *anchor); };
        if (!end->dimension()->is_angular_type() || std::ranges::any_of(anchors, is_member))
            continue;
        if (member.is_line() && anchor_count == 1) {
            add_anchor(member);
            second_is_angular = true;
        } else {
            ++angular_left;
        }
    }
}

// ---- The answers ----

local_solve_code set_node::classify_local_solve(g_node **out_node, ptr_stack<link_end> *, bool) {
    if (out_node)
        *out_node = this;
    return waits_for_an_equation(*this) ? LOCAL_NONE : classify_rigid_set(*this);
}

local_readiness set_node::local_solve(g_node **out_node, bool allow_centre_split) {
    local_code = classify_local_solve(out_node, nullptr, allow_centre_split);
    switch (local_code) {
    case LOCAL_NONE:
        return READINESS_NOT_LOCAL;
    case LOCAL_SET_ONE_ANCHOR_ANGLE:
    case LOCAL_SET_TWO_ANCHORS_ANGLE:
    case LOCAL_SET_ONE_POINT:
        // Split like that, the set takes its direction from its neighbours. Those that could follow it
        // instead have to go first.
        return READINESS_FAR_WAITING;
    case LOCAL_CLUSTER:
        // What two points that grow together hang on, a loose line and a loose point, might have to give way.
        measure = always_placeable;
        return READINESS_FAR_UNKNOWN;
    default:
        return READINESS_READY;
    }
}

} // namespace sketch_solver
