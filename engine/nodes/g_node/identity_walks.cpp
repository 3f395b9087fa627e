/*
 * Collects, searches and marks what can be reached from a node over its identity links, or over
 * enabled connections with a given aspect. Two templates do the collecting: one crosses identity
 * links and keeps the other links that leave the rigid group, the other crosses links with the
 * aspect and keeps those without it. The public collectors only choose the scope and a filter by
 * type. Results are pushed on the caller's stack, which is not emptied first.
 */
#include "engine/nodes/g_node/identity_walks.h"

#include "engine/nodes/g_node/link_walk.h"

namespace sketch_solver {

namespace {

bool any_connection(const d_node &) { return true; }

auto of_type(dimension_type_code first, dimension_type_code second) {
    return [=](const d_node &connection) { return connection.type == first || connection.type == second; };
}

auto of_type(dimension_type_code type) { return of_type(type, type); }

// Each end has its own enabled state, so both are asked before an identity link counts as
// disabled.
bool has_enabled_end(const link_end &end) { return end.is_enabled() || end.partner_end()->is_enabled(); }

/// Which link ends a walk over an identity group looks at.
enum class group_links {
    enabled,
    unsettled, ///< disabled ones too; an identity link is crossed while one of its ends is enabled
};

template <class Accepts>
void collect_leaving_links(g_node &start, group_links which, Accepts accepts, ptr_stack<link_end> &found) {
    visited_set<g_node> members;
    members.insert(&start);
    // Disabled ends have to be offered as well in the unsettled case; the checks inside the walk
    // then sort them out.
    const link_scope scope = which == group_links::unsettled ? link_scope::all : link_scope::enabled;
    walk_links(start, {.scope = scope}, [&](link_end &end) {
        const d_node &connection = *end.dimension();
        // Comes before the identity test, so in this case a settled identity link is not crossed
        // either.
        if (which == group_links::unsettled && connection.is_settled())
            return link_step::pass;
        if (connection.is_identity_link())
            return has_enabled_end(end) ? follow_once(end, members) : link_step::pass;
        // Compared with the start and not with the member the link hangs on, so links inside the
        // rigid group are left out wherever the walk meets them.
        if (accepts(connection) && !in_one_rigid_group(*end.far_node(), start))
            found.push(&end);
        return link_step::pass;
    });
}

template <class Accepts>
void collect_boundary(g_node &start, connection_aspect aspect, Accepts accepts, ptr_stack<link_end> &found) {
    visited_set<g_node> members;
    spread_over_links(start, link_scope::enabled, members, [&](link_end &end) {
        const d_node &connection = *end.dimension();
        // Answering true makes the walk cross the link, so a connection with the aspect is never
        // pushed itself.
        if (connection.has_aspect(aspect))
            return true;
        if (!members.contains(end.far_node()) && accepts(connection))
            found.push(&end);
        return false;
    });
}

} // namespace

// ---- Direct lookups ----

d_node *g_node::find_link_of_type_to(dimension_type_code type, const g_node &far) const {
    // Either list holds the connection, and one of them may be very long.
    const bool own_is_shorter = links.total() <= far.links.total();
    // In the other node's list the far end is this node. With 3000 links here and 4 there, only
    // the 4 are looked at; disabled ones are included.
    const g_node *sought = own_is_shorter ? &far : this;
    for (const link_end *end : (own_is_shorter ? links : far.links).all())
        if (end->type() == type && end->far_node() == sought)
            return end->dimension();
    return nullptr;
}

// ---- Links that leave the identity group ----

void collect_outside_links(g_node &start, ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::enabled, any_connection, found);
}

void collect_links_of_type(g_node &start, dimension_type_code type, ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::enabled, of_type(type), found);
}

void collect_active_links_of_type(g_node &start, dimension_type_code type, ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::unsettled, of_type(type), found);
}

void collect_active_links_of_two_types(g_node &start, dimension_type_code first, dimension_type_code second,
                                       ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::unsettled, of_type(first, second), found);
}

// ---- Links that leave the cluster of an aspect ----

void collect_cluster_boundary(g_node &start, connection_aspect aspect, ptr_stack<link_end> &found) {
    collect_boundary(start, aspect, any_connection, found);
}

void collect_cluster_boundary_of_type(g_node &start, connection_aspect aspect, dimension_type_code type,
                                      ptr_stack<link_end> &found) {
    collect_boundary(start, aspect, of_type(type), found);
}

// ---- Members of the identity group ----

void collect_identity_group(g_node &start, ptr_stack<g_node> &members, bool skip_internal) {
    visited_set<g_node> entered;
    entered.insert(&start);
    members.push(&start);
    walk_links(start, {}, [&](link_end &end) {
        // The insertion stands last on purpose: a node refused behind an internal link is not
        // noted as entered, and another link may still lead to it.
        if (!is_identity_link(end) || (skip_internal && end.connection()->is_internal()) ||
            !entered.insert(end.far_node()))
            return link_step::pass;
        members.push(end.far_node());
        return link_step::follow;
    });
}

g_node *g_node::fixed_member_of_group(const link_end *skip) {
    // The walk looks at far nodes only, so the start needs its own test.
    if (is_plainly_fixed())
        return this;
    visited_set<g_node> members;
    members.insert(this);
    const link_end *last = walk_links(*this, {.skip = skip}, [&](link_end &end) {
        if (!is_identity_link(end))
            return link_step::pass;
        // Stops at the link to the first fixed node, whose far node becomes the answer. Null means
        // that the group has none, apart from what lies behind the skipped end.
        return end.far_node()->is_plainly_fixed() ? link_step::stop : follow_once(end, members);
    });
    return last ? last->far_node() : nullptr;
}

void mark_identity_group(g_node &start, const visit_mark &mark, ptr_stack<g_node> &marked) {
    const auto enter = [&](g_node &geometry) {
        // The mark doubles as the record of visited nodes. It stays set afterwards, so a second
        // call with the same mark pushes nothing.
        if (mark.is_on(geometry))
            return false;
        mark.set(geometry);
        marked.push(&geometry);
        return true;
    };
    if (enter(start))
        walk_links(start, {}, [&](link_end &end) {
            return is_identity_link(end) && enter(*end.far_node()) ? link_step::follow : link_step::pass;
        });
}

} // namespace sketch_solver
