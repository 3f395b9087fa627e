// Nodes that are glued together (coincident points, concentric circles, lines at fixed distances) move as one
// body. The body can be placed in closed form when few enough links leave it, however many it has inside.

#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/placement/drivers/connection_queries.h"

#include <span>

namespace sketch_solver {
namespace {

/// The freedoms that a closed form can take from a body; with a free circle in it, one more.
constexpr int body_freedoms = 2;
constexpr int free_circle_freedoms = 3;

/// An offset is glued to its base without a connection.
void add_unresolved_relatives(g_node &member, ptr_stack<g_node> &ahead) {
    if (member.is_offset())
        return ahead.push(member.offset_base());
    for (g_node *relative : collect_with_offsets(member))
        if (relative->status != RESOLVED)
            ahead.push(relative);
}

/// Walks the group depth first, as long as `admits` accepts every member.
template <class Test>
bool walk_group(g_node &start, group_variant variant, visited_set<g_node> &members, Test admits) {
    ptr_stack<g_node> ahead;
    ahead.push(&start);
    while (g_node *member = ahead.pop()) {
        if (members.contains(member))
            continue;
        if (!admits(*member))
            return false;
        members.insert(member);

        link_stack gluing;
        for (link_end *end : member->links.enabled())
            if (end->dimension()->query(variant))
                gluing.push(end);
        for (const link_end *end : gluing.top_down())
            ahead.push(end->far_node());
        if (variant == VARIANT_OFFSET)
            add_unresolved_relatives(*member, ahead);
    }
    return true;
}

/// A point may be the centre of a free circle.
int freedom_budget(g_node &geometry) {
    return geometry.is_point() ? free_circle_freedoms : geometry.offset_base()->freedoms;
}

/// Whether the member's own links leave a chance that its group can be placed. What an equation says of one
/// member it says of all.
bool can_be_group_member(g_node &member, group_variant variant) {
    if (member.is_plainly_fixed_or_frozen() || member.containing_set() || has_held_offset(member) ||
        member.curve_has_dependence() || member.term_links.active() > 0)
        return false;
    int budget = freedom_budget(member);
    for (const link_end *end : member.links.enabled()) {
        const d_node &connection = *end->dimension();
        if (connection.type == GRX_SYMMETRIC_SPOKE || connection.type == GRX_SYMMETRY_AXIS_SPOKE ||
            connection.type == GRX_DEPENDENCE)
            return false;
        if (connection.query_ends(variant) == ENDS_UNRELATED && !has_unknown_value(connection) &&
            --budget < 0)
            return false;
    }
    return true;
}

/// A quick test, for callers who ask only whether this very node stands for a group.
bool variant_admissible(const g_node &geometry, group_variant variant) {
    const bool may_be_glued_twice = geometry.is_circle_kind() || geometry.is_ellipse_like();
    int gluing = 0;
    int leaving = 0;
    for (const link_end *end : geometry.links.enabled()) {
        if (end->dimension()->query(variant))
            ++gluing;
        else if (!geometry.same_label(*end->far_node(), variant))
            ++leaving;
    }
    return (gluing < 2 || may_be_glued_twice) && leaving <= geometry.free_after_radius() &&
           (leaving > 0 || !geometry.is_circle_kind());
}

/// What the links of one member add to those of its group.
struct member_link_count {
    int leaving_freedoms = 0;
    int rim_freedoms = 0; ///< of those, what acts on the rim of a free circle
    int angular = 0;
    int value_linked = 0;
    int on_own_centre = 0; ///< a point that lies on a circle of which it is the centre
    int inner_without_glue = 0;
    int parameter_links = 0;
    bool has_free_radius = false;

    member_link_count &operator+=(const member_link_count &other) {
        leaving_freedoms += other.leaving_freedoms;
        angular += other.angular;
        value_linked += other.value_linked;
        on_own_centre += other.on_own_centre;
        inner_without_glue += other.inner_without_glue;
        parameter_links += other.parameter_links;
        return *this;
    }
};

member_link_count count_group_links(const g_node &member, const visited_set<g_node> &group,
                                    group_variant variant, link_stack &leaving) {
    member_link_count count{.has_free_radius = member.is_free_circle()};
    for (link_end *end : member.links.enabled()) {
        const d_node &connection = *end->dimension();
        const g_node &far = *end->far_node();
        count.value_linked += has_unknown_value(connection);
        count.parameter_links += connection.type == GRX_PARAMETER_LINK;
        count.on_own_centre += connection.type == GRX_COINCIDENT && member.is_point() &&
                               far.is_circle_kind() && member.same_position_label(far);
        if (group.contains(&far)) {
            count.inner_without_glue += !connection.query(variant);
        } else if (connection.type != GRX_EQUAL_RADIUS) {
            leaving.push(end);
            count.leaving_freedoms += connection.freedoms_taken;
            count.angular += connection.is_angular_type();
            if (count.has_free_radius && !end->treats_node_as_point())
                count.rim_freedoms += connection.freedoms_taken;
        }
    }
    return count;
}

bool is_on_free_rim(const link_end &end) {
    return end.owner_node()->is_free_circle() && !end.treats_node_as_point() &&
           !end.dimension()->is_identity_link();
}

int links_on_free_rim(const g_node &circle) {
    int count = 0;
    for (const link_end *end : circle.links.enabled())
        count += is_on_free_rim(*end);
    return count;
}

/// Whether another member takes its radius from this circle, and from nothing else, as the bore of a pipe of
/// given thickness does. Only once that one has been taken out, this circle has a radius to choose.
bool gives_radius_to_member(const g_node &circle, const visited_set<g_node> &group) {
    for (const link_end *end : circle.links.enabled())
        if (const link_end *partner = end->partner_end();
            partner && is_on_free_rim(*end) && is_on_free_rim(*partner) && group.contains(end->far_node()) &&
            links_on_free_rim(*end->far_node()) == 1)
            return true;
    return false;
}

struct gathered_group {
    g_node *stands_for_it = nullptr; ///< null when the group cannot be placed
    link_stack leaving;
    int value_linked = 0;
};

/// Adds up the links of the members and chooses the one that stands for them all: the first with a leaving
/// link, or, when only a free radius makes room for all the links, that circle.
gathered_group weigh_group(const visited_set<g_node> &members, group_variant variant) {
    g_node &start = *members[0];
    bool radius_may_help =
        variant == VARIANT_CENTRE || (variant == VARIANT_IDENTITY && start.is_circle_kind());
    gathered_group group;
    g_node *free_circle = nullptr;
    member_link_count sum;

    for (g_node *member : members) {
        const member_link_count count = count_group_links(*member, members, variant, group.leaving);
        sum += count;
        group.value_linked = sum.value_linked;
        if (count.rim_freedoms > 0 && gives_radius_to_member(*member, members)) {
            group.stands_for_it = nullptr;
            return group;
        }
        if (!group.stands_for_it && count.leaving_freedoms > 0)
            group.stands_for_it = member->offset_base();
        if (count.rim_freedoms > 0 && member->free_circle_group_test(variant)) {
            if (!free_circle)
                free_circle = member;
            else if (!free_circle->same_set(*member))
                radius_may_help = false;
        }

        const bool fits_rigid_body = sum.leaving_freedoms <= body_freedoms && sum.angular <= 1 &&
                                     (variant != VARIANT_OFFSET || sum.leaving_freedoms - sum.angular < 2);
        if (fits_rigid_body && (count.has_free_radius || sum.on_own_centre == 0))
            continue;

        group.stands_for_it = nullptr;
        const bool rim_is_taken_with_parameter = count.rim_freedoms == free_circle_freedoms &&
                                                 count.leaving_freedoms == free_circle_freedoms &&
                                                 sum.parameter_links > 0;
        if (!radius_may_help || !free_circle || sum.leaving_freedoms > freedom_budget(start) ||
            sum.inner_without_glue > 0 || rim_is_taken_with_parameter)
            return group;
    }
    if (!group.stands_for_it)
        group.stands_for_it = free_circle;
    return group;
}

/// A search without limit that has failed would fail from any other member too.
void strike_postponed_members(g_node &geometry, group_variant variant) {
    visited_set<g_node> members;
    collect_local_group(geometry, variant, members);
    for (g_node *member : members)
        if (member->same_kind(geometry) && !is_crowded(*member))
            member->state_flags &= ~unsigned{G_SEARCH_POSTPONED};
}

/// No answer when some member rules the group out.
std::optional<gathered_group> gather_local_group(g_node &geometry, group_variant variant) {
    search_budget budget(geometry);
    visited_set<g_node> members;
    const auto admits = [&](g_node &member) {
        // A fixed member ends the search, however many links it has.
        return !member.is_plainly_fixed_or_frozen() && budget.spend_on(member) &&
               can_be_group_member(member, variant);
    };
    if (!walk_group(geometry, variant, members, admits))
        return std::nullopt;
    return weigh_group(members, variant);
}

std::span<const group_variant> variants_for(const g_node &geometry) {
    static constexpr group_variant of_point[] = {VARIANT_CENTRE, VARIANT_DISPLACEMENT};
    static constexpr group_variant of_line[] = {VARIANT_LINE_DISTANCE};
    static constexpr group_variant of_circle[] = {VARIANT_CENTRE, VARIANT_IDENTITY, VARIANT_DISPLACEMENT};
    static constexpr group_variant of_offset_family[] = {VARIANT_OFFSET};
    if (geometry.is_point())
        return of_point;
    if (geometry.is_line())
        return of_line;
    if (geometry.is_circle_kind())
        return of_circle;
    if (is_in_offset_family(geometry))
        return of_offset_family;
    return {};
}

/// Each end of a midpoint is placed from the other one, which therefore must not move with it.
bool holds_both_ends_of_a_midpoint(const link_stack &leaving) {
    return std::ranges::any_of(leaving, [&](const link_end *end) {
        const auto is_other_end = [end](const link_end *other) {
            return other != end && has_type(*other, GRX_MIDPOINT_END_SPOKE) &&
                   other->far_node() == end->far_node();
        };
        return has_type(*end, GRX_MIDPOINT_END_SPOKE) && std::ranges::any_of(leaving, is_other_end);
    });
}

bool leaving_links_can_place(const gathered_group &group, group_variant variant) {
    return !is_like_pair(*group.stands_for_it, group.leaving, variant) &&
           !holds_both_ends_of_a_midpoint(group.leaving) && !any_connection_flagged(group.leaving) &&
           (group.stands_for_it->is_point() || !any_drag_connection(group.leaving)) &&
           !links_cover_a_value_node(group.leaving);
}

} // namespace

void collect_local_group(g_node &geometry, group_variant variant, visited_set<g_node> &members) {
    walk_group(geometry, variant, members, [](const g_node &) { return true; });
}

bool local_group_within_budget(g_node &geometry, group_variant variant) {
    search_budget budget(geometry);
    visited_set<g_node> members;
    return walk_group(geometry, variant, members,
                      [&](const g_node &member) { return budget.spend_on(member); });
}

local_solve_code classify_as_group(g_node &geometry, g_node **out_node, link_stack *links_out,
                                   int &value_linked) {
    for (const group_variant variant : variants_for(geometry)) {
        if (!out_node && !variant_admissible(geometry, variant))
            continue;
        const std::optional<gathered_group> group = gather_local_group(geometry, variant);
        if (group && variant != VARIANT_DISPLACEMENT)
            value_linked = group->value_linked;
        if (!group || !group->stands_for_it) {
            if (current_solving_context().searches_unlimited)
                strike_postponed_members(geometry, variant);
            continue;
        }

        if ((!out_node && group->stands_for_it != &geometry) ||
            (links_out && !leaving_links_can_place(*group, variant)))
            return LOCAL_NONE;
        if (links_out)
            *links_out = group->leaving;
        if (out_node)
            *out_node = group->stands_for_it;
        group->stands_for_it->placement_variant = variant;
        return LOCAL_GROUP;
    }
    return LOCAL_NONE;
}

bool g_node::free_circle_group_test(group_variant variant) {
    if (variant == VARIANT_DISPLACEMENT || !is_free_circle())
        return false;

    ptr_stack<g_node> identical;
    collect_identity_group(*this, identical);
    bool has_rim_link = false;
    for (const g_node *circle : identical) {
        if (!circle->is_free_circle())
            return false;
        for (const link_end *end : circle->links.enabled()) {
            if (end->treats_node_as_point() || end->dimension()->is_identity_link())
                continue;
            // A link from the rim to another member settles the radius inside the group.
            if (end->dimension()->query_ends(variant) == ENDS_IN_ONE_GROUP)
                return false;
            has_rim_link = true;
        }
    }
    return has_rim_link;
}

} // namespace sketch_solver
