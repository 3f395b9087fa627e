/*
 * Walks outward from a node over its links until a neighbour meets a condition, or gathers what
 * lies on the way. Path queries hand two tests to `search_node`, one for the links that may be
 * crossed and one for the goal, and it runs them over the shared `walk_links`. Questions of
 * direction go through `walk_directions`, which also carries along whether the node reached is
 * turned by a right angle. Rigid regions are collected whole, one for each of two nodes, and then
 * searched for a link between them. Each walk keeps a visited set, so rings of links come to an
 * end.
 */
#include "engine/nodes/g_node/neighbour_searches.h"

#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/link_walk.h"

namespace sketch_solver {

namespace {

/// The last link end of the first way from `start`, over the ends that `crosses` accepts, to a node that
/// `is_goal`; null when there is none. The start itself is not tested.
template <class Crosses, class IsGoal>
link_end *search(g_node &start, const link_walk_options &options, Crosses crosses, IsGoal is_goal) {
    visited_set<g_node> entered;
    entered.insert(&start);
    return walk_links(start, options, [&](link_end &end) {
        // The order of the two tests matters: a node is marked as entered only when a link to it
        // is accepted. A node refused over one link therefore stays open to another link that may
        // be crossed.
        if (!crosses(end) || !entered.insert(end.far_node()))
            return link_step::pass;
        return is_goal(*end.far_node()) ? link_step::stop : link_step::follow;
    });
}

/// The first node, `start` included, that `is_goal`.
template <class Crosses, class IsGoal>
g_node *search_node(g_node &start, Crosses crosses, IsGoal is_goal, ptr_stack<link_end> *path = nullptr) {
    // A start that is itself the goal needs no way, so `path` is left as it came in.
    if (is_goal(start))
        return &start;
    const link_end *last = search(start, {.path = path}, crosses, is_goal);
    return last ? last->far_node() : nullptr;
}

bool is_fixed_geometry(const g_node &geometry) { return geometry.is_plainly_fixed(); }

bool is_right_angle_relation(const link_end &end) {
    const dimension_type_code type = end.type();
    return type == GRX_PARALLEL || type == GRX_PERPENDICULAR;
}

auto with_aspect(connection_aspect aspect) {
    return [aspect](const link_end &end) { return end.dimension()->has_aspect(aspect); };
}

/// Shows `see` every node whose direction follows from that of `start`, and whether the two are
/// perpendicular, until it answers true.
template <class See>
void walk_directions(g_node &start, See see) {
    // Holds the nodes reached at a right angle to `start`; an entered node that is missing here is
    // parallel to it.
    visited_set<g_node> perpendicular;
    visited_set<g_node> entered;
    entered.insert(&start);
    walk_links(start, {}, [&](link_end &end) {
        g_node *far = end.far_node();
        if (!(is_right_angle_relation(end) || is_identity_link(end)) || !entered.insert(far))
            return link_step::pass;
        // The turn of the near node is combined with that of the link as an exclusive or. From
        // `start`, a PERPENDICULAR to A gives false != true, so A is turned; a second
        // PERPENDICULAR from A to B gives true != true, so B is parallel to `start` again. Each
        // node keeps the turn of the first way that enters it.
        const bool is_turned = perpendicular.contains(end.owner_node()) != (end.type() == GRX_PERPENDICULAR);
        if (is_turned)
            perpendicular.insert(far);
        return see(*far, is_turned) ? link_step::stop : link_step::follow;
    });
}

ptr_stack<link_end> links_of_type(g_node &geometry, dimension_type_code type) {
    ptr_stack<link_end> found;
    collect_links_of_type(geometry, type, found);
    return found;
}

// Looks from the top of the stack, so the end pushed last wins when several lead into the group.
// The match is by rigid group, not by node, so the far node of the result may be another member
// than `member`.
link_end *link_into_group(const ptr_stack<link_end> &ends, const g_node &member) {
    for (link_end *end : ends.top_down())
        if (in_one_rigid_group(*end->far_node(), member))
            return end;
    return nullptr;
}

d_node *dimension_or_null(const link_end *end) { return end ? end->dimension() : nullptr; }

/// Adds `start` and the nodes whose position is tied to it, up to fixed geometry. Unlike planning, a
/// diagnosis runs once and can afford the whole region.
void collect_whole_rigid_region(g_node &start, visited_set<g_node> &region) {
    // A plainly fixed start is a region of one node. Going on from it would join everything that
    // is tied to the same fixed geometry.
    if (!region.insert(&start) || start.is_plainly_fixed())
        return;
    walk_links(start, {}, [&](link_end &end) {
        g_node *far = end.far_node();
        // The flag is tested first, so a node behind some other kind of link is not put into the
        // region. A fixed node is added but not followed.
        const bool is_new = end.dimension()->has_flag(D_POSITION_PAIR) && region.insert(far);
        return is_new && !far->is_plainly_fixed() ? link_step::follow : link_step::pass;
    });
}

// The regions may share a node, such as a fixed one at which both end. A link from a member of
// `from` to that node counts as a connection too.
d_node *connection_between(const visited_set<g_node> &from, const visited_set<g_node> &to) {
    for (const g_node *member : from.members().top_down())
        for (const link_end *end : member->links.enabled())
            if (to.contains(end->far_node()))
                return end->dimension();
    return nullptr;
}

} // namespace

// ---- Paths and anchors ----

g_node *find_fixed_through_angles(g_node &start, ptr_stack<d_node> &path) {
    const auto crosses = [](const link_end &end) {
        return is_angular_type(end.type()) || is_identity_link(end);
    };
    ptr_stack<link_end> way;
    g_node *anchor = search_node(start, crosses, is_fixed_geometry, &way);
    // `way` holds link ends and the caller wants their dimensions. It has nothing to copy when
    // `start` is fixed itself.
    for (const link_end *end : way)
        path.push(end->dimension());
    return anchor;
}

bool line_chain_reaches(g_node &start, const g_node &target, ptr_stack<d_node> *distances) {
    if (!start.is_line())
        return false;
    const auto crosses = [](const link_end &end) {
        const dimension_type_code type = end.type();
        return (type == GRX_COINCIDENT || type == GRX_DISTANCE) && end.far_node()->is_line();
    };
    const auto is_target = [&](const g_node &line) { return &line == &target; };
    ptr_stack<link_end> way;
    // Without `distances` the way is not recorded, `way` stays empty and the loop below never
    // touches the null pointer. A `target` equal to `start` is reached at once, with no distances.
    const bool reached = search_node(start, crosses, is_target, distances ? &way : nullptr) != nullptr;
    for (const link_end *end : way)
        if (end->type() == GRX_DISTANCE)
            distances->push(end->dimension());
    return reached;
}

bool find_cluster_path(g_node &start, const g_node &target, connection_aspect aspect,
                       ptr_stack<d_node> &path) {
    const auto is_target = [&](const g_node &geometry) { return &geometry == &target; };
    const auto crosses = [&](const link_end &end) {
        const g_node &far = *end.far_node();
        // A fixed node may end the way as its target but not lie in the middle of it. The start is
        // not tested by this rule, so the way may leave from a fixed node.
        return end.dimension()->has_aspect(aspect) && (is_target(far) || !far.is_plainly_fixed());
    };
    ptr_stack<link_end> way;
    const bool reached = search_node(start, crosses, is_target, &way) != nullptr;
    for (const link_end *end : way)
        path.push(end->dimension());
    return reached;
}

// A `start` that is a point is its own answer, because `search_node` tests the start before it
// walks.
g_node *find_centre_point(g_node &start) {
    return search_node(start, with_aspect(ASPECT_POSITION), [](const g_node &far) { return far.is_point(); });
}

// ---- Directions ----

std::optional<vector2> fixed_direction_of_line(g_node &start) {
    if (!start.is_line())
        return std::nullopt;
    if (const g_node *anchor = start.fixed_member_of_group())
        return anchor->shape->line_direction();

    std::optional<vector2> found;
    walk_directions(start, [&](const g_node &far, bool is_turned) {
        if (far.is_line() && far.is_plainly_fixed()) {
            const vector2 heading = far.shape->line_direction();
            found = is_turned ? heading.perpendicular() : heading;
        }
        return found.has_value();
    });
    return found;
}

void collect_parallel_lines(g_node &start, ptr_stack<g_node> &lines, bool perpendicular,
                            bool with_this_line) {
    if (!start.is_line())
        return;
    // `walk_directions` never shows the start, so it has to be added here. `with_this_line` alone
    // decides this, also when `perpendicular` lines are asked for.
    if (with_this_line)
        lines.push(&start);
    walk_directions(start, [&](g_node &far, bool is_turned) {
        if (far.is_line() && is_turned == perpendicular)
            lines.push(&far);
        // Answering false lets the walk go on through all lines that can be reached. Lines of the
        // other orientation are not pushed but still lead further.
        return false;
    });
}

// ---- Coincidences ----

d_node *find_coincident_link(g_node &start, const g_node &other) {
    return dimension_or_null(link_into_group(links_of_type(start, GRX_COINCIDENT), other));
}

// Differs from `find_coincident_link` in the collector alone; the choice among several matches is
// the same.
d_node *find_active_coincident_link(g_node &start, const g_node &other) {
    ptr_stack<link_end> coincidences;
    collect_active_links_of_type(start, GRX_COINCIDENT, coincidences);
    return dimension_or_null(link_into_group(coincidences, other));
}

g_node *common_coincident_line(g_node &start, g_node &other) {
    const ptr_stack<link_end> at_start = links_of_type(start, GRX_COINCIDENT);
    if (at_start.empty())
        return nullptr;
    const ptr_stack<link_end> at_other = links_of_type(other, GRX_COINCIDENT);
    // The line returned is the one at `start`. At `other` it is enough that a coincidence leads
    // into the same rigid group as that line.
    for (const link_end *end : at_start.top_down())
        if (end->far_node()->is_line() && link_into_group(at_other, *end->far_node()))
            return end->far_node();
    return nullptr;
}

// ---- Rigid regions ----

d_node *connection_between_groups(g_node &start, g_node &other, bool both_ways) {
    visited_set<g_node> own;
    visited_set<g_node> others;
    collect_whole_rigid_region(start, own);
    collect_whole_rigid_region(other, others);
    d_node *connection = connection_between(own, others);
    // The condition reads as (connection || !both_ways). The second search, with the regions
    // exchanged, runs only when the first found nothing and the caller allows it.
    return connection || !both_ways ? connection : connection_between(others, own);
}

bool can_join(g_node &start, g_node &other, d_node *&joining) {
    joining = nullptr;
    if (&other == &start)
        return true;
    joining = connection_between_groups(start, other, true);
    // With a connection, a free circle on either side still spoils the answer, so `joining` can be
    // set while the result is false. Without one, both nodes have to be held for their relative
    // position to be known.
    return joining ? !start.is_free_circle() && !other.is_free_circle() : start.is_held() && other.is_held();
}

// ---- Dependences ----

namespace {

/// The end is that of a curve which depends on the far node.
bool is_dependence_end(const link_end &end) {
    return end.type() == GRX_DEPENDENCE && end.connection()->first_end == &end;
}

} // namespace

bool dependants_moved(g_node &start) {
    visited_set<g_node> reached;
    reached.insert(&start);
    // The set is also the queue: it grows while the index runs over it, and `insert` refuses nodes
    // that are already there, so mutual dependences end.
    for (int next = 0; next < reached.size(); ++next) {
        const g_node &geometry = *reached[next];
        if (!geometry.current_is_identity())
            return true;
        for (const link_end *end : geometry.links.enabled())
            if (is_dependence_end(*end))
                reached.insert(end->far_node());
        for (g_node *owned : geometry.owned_nodes)
            reached.insert(owned);
    }
    return false;
}

} // namespace sketch_solver
