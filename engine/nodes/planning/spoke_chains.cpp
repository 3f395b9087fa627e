// A geometry whose only difficulty is a symmetry can be placed together with its image: as a pair, or as one
// end of a chain of images that is held by one link at each end. The images of a chain may also follow each
// other along a row.

#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/nodes/shapes/pattern_geometry.h"
#include "engine/placement/geometry/geometry_moves.h"

#include <algorithm>
#include <ranges>

namespace sketch_solver {
namespace {

constexpr int chain_freedoms = 2;

/// Where all of a row hangs on its original there is no chain, and the links of that are too many to be
/// looked at for every image.
bool may_be_in_chained_row(const g_node &geometry) {
    constexpr int most_links = 8;
    return geometry.links.active() <= most_links;
}

/// A spoke that leads on to an image, across a mirror or along a row.
bool is_chain_spoke(const link_end &end) {
    if (!has_type(end, GRX_PATTERN_SPOKE))
        return has_type(end, GRX_SYMMETRIC_SPOKE);
    const g_node *image = end.other_node();
    if (!image || !may_be_in_chained_row(*image) || !may_be_in_chained_row(*end.owner_node()))
        return false;
    const d_node &spoke = *end.dimension();
    return pattern_of(spoke).as_linear_pattern() && spoke_multiplier(spoke) != 0;
}

connection_aspect aspect_of(group_variant variant) {
    switch (variant) {
    case VARIANT_CENTRE:
        return ASPECT_POSITION;
    case VARIANT_IDENTITY:
        return ASPECT_IDENTITY;
    case VARIANT_LINE_DISTANCE:
        return ASPECT_LINE_DISTANCE;
    default:
        return ASPECT_NONE;
    }
}

group_variant chain_variant(const g_node &geometry) {
    return geometry.is_line() ? VARIANT_LINE_DISTANCE : VARIANT_CENTRE;
}

/// Where the link meets a curve must be searched for, which cannot be carried across a mirror.
bool touches_curve(const link_end &end) {
    return end.connection()->access->help_kind() > 0 && end.far_node()->is_ellipse_like();
}

// ---- Pairs ----

bool bars_pair(const link_end &end) {
    const d_node &connection = *end.dimension();
    switch (connection.type) {
    case GRX_SYMMETRIC_SPOKE:
    case GRX_SYMMETRY_AXIS_SPOKE:
    case GRX_PATTERN_SPOKE:
    case GRX_MIDPOINT_END_SPOKE:
    case GRX_MIDPOINT_SPOKE:
    case GRX_DEPENDENCE:
        return true;
    default:
        return connection.is_identity_link() || connection.needs_numeric_solving || touches_curve(end);
    }
}

/// The node's one symmetric spoke; null when it has none or several.
link_end *only_mirror_spoke(const g_node &geometry) {
    link_end *spoke = nullptr;
    for (link_end *end : geometry.links.enabled()) {
        if (!has_type(*end, GRX_SYMMETRIC_SPOKE))
            continue;
        if (spoke)
            return nullptr;
        spoke = end;
    }
    return spoke;
}

bool is_symmetric_pair(g_node &geometry) {
    const link_end *spoke = only_mirror_spoke(geometry);
    g_node *image = spoke ? spoke->other_node()->rigid_body() : nullptr;
    if (!image || image->is_held() || image->is_set_node() || !search_budget(geometry).spend_on(*image) ||
        !only_mirror_spoke(*image))
        return false;

    link_stack links;
    int freedoms = 0;
    int angular = 0;
    int equal_radius = 0;
    for (link_end *end : pair_links(geometry, true).links) {
        const bool is_equal_radius = has_type(*end, GRX_EQUAL_RADIUS);
        if (bars_pair(*end))
            return false;
        if (is_equal_radius && end->far_node() == image)
            continue;
        links.push(end);
        freedoms += end->dimension()->freedoms_taken;
        angular += end->dimension()->is_angular_type();
        equal_radius += is_equal_radius;
    }
    if (links.size() != freedoms || links_cover_a_value_node(links))
        return false;

    // A symmetry that has given up its directions did so because one of these links implies them.
    if (spoke->dimension()->freedoms_taken == 1 && spoke->dimension()->needs_position_test()) {
        --freedoms;
        --angular;
    }
    if (angular > 1 || equal_radius > 1 || freedoms > geometry.freedoms)
        return false;
    const int radius_taken = geometry.radius_freedoms() + image->radius_freedoms() + equal_radius;
    return !geometry.is_circle_kind() || (radius_taken <= 1 && radius_taken + freedoms <= geometry.freedoms);
}

// ---- Chains ----

/// One station of a chain: the geometries that share a position, or lines at known distances.
struct chain_station {
    link_stack boundary;
    link_stack spokes; ///< those of `boundary`
    bool has_fixed_member = false;
};

/// No answer when the budget, which may be null, runs out.
std::optional<chain_station> station_of(g_node &geometry, group_variant variant, search_budget *budget) {
    const connection_aspect aspect = aspect_of(variant);
    visited_set<g_node> members;
    members.insert(&geometry);
    for (int index = 0; index < members.size(); ++index) {
        if (budget && !budget->spend_on(*members[index]))
            return std::nullopt;
        for (const link_end *end : members[index]->links.enabled())
            if (end->dimension()->has_aspect(aspect))
                members.insert(end->far_node());
    }

    chain_station station;
    for (const g_node *member : members) {
        station.has_fixed_member |= member->is_plainly_fixed();
        for (link_end *end : member->links.enabled()) {
            if (members.contains(end->far_node()))
                continue;
            station.boundary.push(end);
            if (is_chain_spoke(*end))
                station.spokes.push(end);
        }
    }
    return station;
}

/// Parallel lines that are all mirrored in one axis have only one way to go.
bool has_one_way_on(const g_node &geometry, const link_stack &spokes) {
    if (spokes.empty() || !geometry.is_line())
        return spokes.size() == 1;
    const g_node &axis = *spokes[0]->dimension()->hub_third_geometry();
    return std::ranges::all_of(spokes, [&](const link_end *spoke) {
        const g_node &other_axis = *spoke->dimension()->hub_third_geometry();
        return &other_axis == &axis || other_axis.same_set(axis);
    });
}

/// The nearest geometry, along the spokes, at which a chain ends; null when there is none.
g_node *find_chain_end(g_node &start, search_budget &budget) {
    const group_variant variant = chain_variant(start);
    visited_set<g_node> seen;
    ptr_stack<g_node> ahead;
    ahead.push(&start);
    while (g_node *geometry = ahead.pop()) {
        if (geometry->is_plainly_fixed() || !seen.insert(geometry))
            continue;
        const auto station = station_of(*geometry, variant, &budget);
        if (!station)
            return nullptr;
        if (station->has_fixed_member && geometry->group_has_fixed_member())
            continue;
        if (has_one_way_on(*geometry, station->spokes))
            return geometry;
        for (const link_end *spoke : station->spokes)
            if (spoke->dimension()->hub_of()->fully_active())
                ahead.push(spoke->other_node());
    }
    return nullptr;
}

/// Follows the spokes from one end of a chain to the other and adds all its geometries to `members`. False
/// when the chain branches or closes, or when something in it may not move.
bool walk_spoke_chain(g_node &start, group_variant variant, search_budget &budget,
                      visited_set<g_node> &members) {
    const hub_node *arrival = nullptr;
    for (g_node *geometry = &start; geometry;) {
        if (members.contains(geometry) || geometry->is_held() || geometry->containing_set())
            return false;
        const auto station = station_of(*geometry, variant, &budget);
        if (!station || station->has_fixed_member)
            return false;
        collect_local_group(*geometry, variant, members);

        const link_end *onward = nullptr;
        for (const link_end *spoke : station->spokes) {
            if (spoke->dimension()->hub_of() == arrival)
                continue;
            if (onward)
                return false;
            onward = spoke;
        }
        geometry = onward ? onward->other_node() : nullptr;
        arrival = onward ? onward->dimension()->hub_of() : nullptr;
    }
    return std::ranges::none_of(members, [](const g_node *member) { return member->is_held(); });
}

/// Whether a radius node or a held circle gives the circle its radius, directly or through equal radii. One
/// that is equal to another member of the chain keeps the radius that it has.
bool radius_fixed_in_chain(g_node &circle, const visited_set<g_node> &chain, search_budget &budget) {
    visited_set<g_node> equal;
    equal.insert(&circle);
    for (int index = 0; index < equal.size(); ++index) {
        const g_node &member = *equal[index];
        if (member.radius_freedoms() > 0 || member.is_held() || (index > 0 && chain.contains(&member)))
            return true;
        if (!budget.spend_on(member))
            return false;
        for (const link_end *end : member.links.enabled())
            if (end->dimension()->has_aspect(ASPECT_RADIUS))
                equal.insert(end->far_node());
    }
    return false;
}

bool bars_chain(const link_end &end, const visited_set<g_node> &members) {
    const d_node &connection = *end.dimension();
    return connection.type == GRX_DEPENDENCE || connection.type == GRX_CONCENTRIC || connection.hub_of() ||
           members.contains(end.far_node()) || connection.needs_numeric_solving || touches_curve(end);
}

/// One link leaves the first station and one the last.
bool is_held_at_both_ends(const spoke_chain &chain, group_variant variant) {
    if (chain.leaving_links.size() != 2 || chain.spokes.empty())
        return false;
    const link_end &near_link = *chain.leaving_links[0];
    const link_end &far_link = *chain.leaving_links[1];
    return near_link.connection() != far_link.connection() &&
           near_link.owner_node()->same_label(*chain.spokes[0]->owner_node(), variant) &&
           far_link.owner_node()->same_label(*chain.spokes.top()->other_node(), variant);
}

bool is_spoke_chain(g_node &start, search_budget &budget) {
    const group_variant variant = chain_variant(start);
    visited_set<g_node> members;
    if (!walk_spoke_chain(start, variant, budget, members))
        return false;
    const spoke_chain chain = collect_chain_boundary(start, variant);
    if (!is_held_at_both_ends(chain, variant) || links_cover_a_value_node(chain.leaving_links))
        return false;

    int angular = 0;
    int freedoms = 0;
    for (const link_end *end : chain.leaving_links) {
        if (bars_chain(*end, members))
            return false;
        const d_node &connection = *end->dimension();
        freedoms += connection.freedoms_taken;
        angular += connection.is_angular_type();
        // The chain moves as a body. A circle that could change its size would follow by itself.
        if (!end->treats_node_as_point() && !radius_fixed_in_chain(*end->owner_node(), members, budget))
            return false;
    }
    return freedoms == chain_freedoms && angular <= (start.is_line() ? 1 : 0);
}

} // namespace

spoke_chain collect_chain_boundary(g_node &start, group_variant variant) {
    spoke_chain chain;
    visited_set<g_node> crossed_hubs;
    ptr_stack<g_node> ahead;
    ahead.push(&start);
    while (g_node *geometry = ahead.pop()) {
        const chain_station station = *station_of(*geometry, variant, nullptr);
        for (link_end *end : station.boundary) {
            if (!is_chain_spoke(*end)) {
                if (!has_type(*end, GRX_EQUAL_RADIUS) &&
                    end->dimension()->query_ends(variant) == ENDS_UNRELATED)
                    chain.leaving_links.push(end);
            } else if (crossed_hubs.insert(end->far_node())) {
                chain.spokes.push(end);
                ahead.push(end->other_node());
            }
        }
    }
    return chain;
}

void carry_to_chain_start(std::span<link_end *const> spokes, solve_geometry &shape) {
    for (const link_end *spoke : spokes | std::views::reverse) {
        const d_node &connection = *spoke->dimension();
        const solve_geometry &third = *connection.hub_third_geometry()->shape;
        if (connection.type == GRX_SYMMETRIC_SPOKE)
            reflect_in_line(shape, third);
        else
            shape.transform_by_current(
                motion_of_steps(third, -spoke_multiplier(connection, *spoke->owner_node())));
    }
}

mirror_pair pair_links(const g_node &geometry, bool with_equal_radius) {
    mirror_pair pair;
    const auto is_wanted = [&](const link_end &end) {
        return !has_type(end, GRX_SYMMETRIC_SPOKE) && (with_equal_radius || !has_type(end, GRX_EQUAL_RADIUS));
    };
    for (link_end *end : geometry.links.enabled()) {
        if (is_wanted(*end))
            pair.links.push(end);
        else if (has_type(*end, GRX_SYMMETRIC_SPOKE))
            pair.spoke = end;
    }
    if (pair.spoke)
        for (link_end *end : pair.spoke->other_node()->links.enabled())
            if (is_wanted(*end) && end->far_node() != &geometry)
                pair.links.push(end);
    return pair;
}

local_solve_code classify_by_spokes(g_node &geometry, g_node **out_node) {
    const bool has_closed_forms = geometry.is_point() || geometry.is_line() || geometry.is_circle_kind();
    const partition_census &census = current_solving_context();
    const bool may_have_images =
        census.symmetric_count > 0 || (census.patterned_count > 0 && may_be_in_chained_row(geometry));
    if (!may_have_images || !has_closed_forms || geometry.is_held())
        return LOCAL_NONE;
    if (is_symmetric_pair(geometry))
        return LOCAL_SYMMETRIC_PAIR;

    search_budget budget(geometry);
    g_node *chain_end = out_node ? find_chain_end(geometry, budget) : &geometry;
    if (!chain_end || !is_spoke_chain(*chain_end, budget))
        return LOCAL_NONE;
    chain_end->placement_variant = chain_variant(*chain_end);
    if (out_node)
        *out_node = chain_end;
    return LOCAL_SPOKE_CHAIN;
}

} // namespace sketch_solver
