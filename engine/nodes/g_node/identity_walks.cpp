#include "engine/nodes/g_node/identity_walks.h"

#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/link_walk.h"

namespace sketch_solver {

namespace {

bool any_connection(const d_node &) { return true; }

auto of_type(dimension_type_code first, dimension_type_code second) {
    return [=](const d_node &connection) { return connection.type == first || connection.type == second; };
}

auto of_type(dimension_type_code type) { return of_type(type, type); }

bool has_enabled_end(const link_end &end) { return end.is_enabled() || end.partner_end()->is_enabled(); }

/// Which link ends a walk over an identity group looks at.
enum class group_links {
    enabled,
    enabled_at_both_ends,
    unsettled, ///< disabled ones too; an identity link is crossed while one of its ends is enabled
};

bool is_looked_at(const link_end &end, group_links which) {
    switch (which) {
    case group_links::enabled_at_both_ends:
        return end.partner_end()->is_enabled();
    case group_links::unsettled:
        return !end.dimension()->is_settled();
    default:
        return true;
    }
}

template <class Accepts>
void collect_leaving_links(g_node &start, group_links which, Accepts accepts, ptr_stack<link_end> &found,
                           int limit = 0) {
    visited_set<g_node> members;
    members.insert(&start);
    const link_scope scope = which == group_links::unsettled ? link_scope::all : link_scope::enabled;
    walk_links(start, {.scope = scope}, [&](link_end &end) {
        if (limit > 0 && found.size() >= limit)
            return link_step::stop;
        if (!is_looked_at(end, which))
            return link_step::pass;
        const d_node &connection = *end.dimension();
        if (connection.is_identity_link())
            return has_enabled_end(end) ? follow_once(end, members) : link_step::pass;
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
        if (connection.has_aspect(aspect))
            return true;
        if (!members.contains(end.far_node()) && accepts(connection))
            found.push(&end);
        return false;
    });
}

g_node &behind_symmetry_proxy(g_node &geometry) {
    return geometry.is_symmetry_proxy() ? *geometry.source_node() : geometry;
}

bool parallel_pair_in_one_group(const d_node &connection) {
    return connection.type == GRX_PARALLEL &&
           in_one_rigid_group(behind_symmetry_proxy(*connection.first_end_node()),
                              behind_symmetry_proxy(*connection.second_end_node()));
}

/// Spreads over the ends that `crosses` accepts for as long as `take` answers that a node is new.
template <class Crosses, class Take>
void spread_while_new(g_node &start, const link_end *skip, Crosses crosses, Take take) {
    if (take(start))
        walk_links(start, {.skip = skip}, [&](link_end &end) {
            return crosses(end) && take(*end.far_node()) ? link_step::follow : link_step::pass;
        });
}

auto setting(const visit_mark &mark, ptr_stack<g_node> *members) {
    return [&mark, members](g_node &geometry) {
        if (mark.is_on(geometry))
            return false;
        mark.set(geometry);
        if (members)
            members->push(&geometry);
        return true;
    };
}

auto clearing(const visit_mark &mark) {
    return [&mark](g_node &geometry) {
        const bool was_marked = mark.is_on(geometry);
        mark.clear(geometry);
        return was_marked;
    };
}

} // namespace

// ---- Direct lookups ----

d_node *g_node::find_link_to(const g_node &far, dimension_type_code except) const {
    for (const link_end *end : links.all())
        if (end->far_node() == &far && end->type() != except)
            return end->dimension();
    return nullptr;
}

d_node *g_node::find_link_of_type_to(dimension_type_code type, const g_node &far) const {
    // Either list holds the connection, and one of them may be very long.
    const bool own_is_shorter = links.total() <= far.links.total();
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

void collect_links_of_two_types(g_node &start, dimension_type_code first, dimension_type_code second,
                                ptr_stack<link_end> &found, int limit) {
    collect_leaving_links(start, group_links::enabled, of_type(first, second), found, limit);
}

void collect_links_of_type_skipping_disabled(g_node &start, dimension_type_code type,
                                             ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::enabled_at_both_ends, of_type(type), found);
}

void collect_active_outside_links(g_node &start, ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::unsettled, any_connection, found);
}

void collect_active_links_of_type(g_node &start, dimension_type_code type, ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::unsettled, of_type(type), found);
}

void collect_active_links_of_two_types(g_node &start, dimension_type_code first, dimension_type_code second,
                                       ptr_stack<link_end> &found) {
    collect_leaving_links(start, group_links::unsettled, of_type(first, second), found);
}

void collect_links_through_equal_groups(g_node &start, dimension_type_code type, ptr_stack<link_end> &found) {
    visited_set<g_node> members;
    spread_over_links(start, link_scope::all, members, [&](link_end &end) {
        const d_node &connection = *end.dimension();
        if (connection.is_settled() || members.contains(end.far_node()))
            return false;
        if (connection.is_identity_link() || parallel_pair_in_one_group(connection))
            return has_enabled_end(end);
        if (connection.type == type && !in_one_rigid_group(*end.far_node(), start))
            found.push(&end);
        return false;
    });
}

void collect_disabled_outside_links(g_node &start, ptr_stack<link_end> &found, const visit_mark &mark,
                                    ptr_stack<g_node> &entered) {
    const auto enter = setting(mark, &entered);
    enter(start);
    walk_links(start, {.scope = link_scope::all}, [&](link_end &end) {
        g_node &far = *end.far_node();
        if (is_identity_link(end))
            return enter(far) ? link_step::follow : link_step::pass;
        if (end.is_disabled() && !mark.is_on(far) && !in_one_rigid_group(far, start))
            found.push(&end);
        return link_step::pass;
    });
}

// ---- Links that leave the cluster of an aspect ----

void collect_cluster_boundary(g_node &start, connection_aspect aspect, ptr_stack<link_end> &found) {
    collect_boundary(start, aspect, any_connection, found);
}

void collect_cluster_boundary_of_type(g_node &start, connection_aspect aspect, dimension_type_code type,
                                      ptr_stack<link_end> &found) {
    collect_boundary(start, aspect, of_type(type), found);
}

void collect_cluster_boundary_by(g_node &start, connection_aspect aspect, bool (*accepts)(const d_node &),
                                 ptr_stack<link_end> &found) {
    collect_boundary(start, aspect, accepts, found);
}

void collect_active_cluster_boundary(g_node &start, connection_aspect aspect, ptr_stack<link_end> &found) {
    const auto accepts = [](const d_node &connection) { return !connection.is_settled(); };
    collect_boundary(start, aspect, accepts, found);
}

void collect_active_cluster_boundary_of_type(g_node &start, connection_aspect aspect,
                                             dimension_type_code type, ptr_stack<link_end> &found) {
    const auto accepts = [type](const d_node &connection) {
        return connection.type == type && !connection.is_settled();
    };
    collect_boundary(start, aspect, accepts, found);
}

// ---- Members of the identity group ----

void collect_identity_group(g_node &start, ptr_stack<g_node> &members, ptr_stack<link_end> *passed,
                            const link_end *skip, bool skip_internal) {
    visited_set<g_node> entered;
    entered.insert(&start);
    members.push(&start);
    walk_links(start, {.skip = skip}, [&](link_end &end) {
        if (!is_identity_link(end) || (skip_internal && end.connection()->is_internal()) ||
            !entered.insert(end.far_node()))
            return link_step::pass;
        members.push(end.far_node());
        if (passed)
            passed->push(&end);
        return link_step::follow;
    });
}

g_node *g_node::fixed_member_of_group(const link_end *skip) {
    if (is_plainly_fixed())
        return this;
    visited_set<g_node> members;
    members.insert(this);
    const link_end *last = walk_links(*this, {.skip = skip}, [&](link_end &end) {
        if (!is_identity_link(end))
            return link_step::pass;
        return end.far_node()->is_plainly_fixed() ? link_step::stop : follow_once(end, members);
    });
    return last ? last->far_node() : nullptr;
}

void mark_identity_group_once(g_node &start, const visit_mark &mark, ptr_stack<g_node> *members,
                              const link_end *skip) {
    spread_while_new(start, skip, is_identity_link, setting(mark, members));
}

void unmark_identity_group(g_node &start, const visit_mark &mark, const link_end *skip) {
    spread_while_new(start, skip, is_identity_link, clearing(mark));
}

void mark_group_filtered(g_node &start, const visit_mark &mark, ptr_stack<g_node> *members,
                         const link_end *skip) {
    const auto crosses = [&start](const link_end &end) {
        return is_identity_link(end) && (end.owner_node() != &start || end.connection()->check_satisfied());
    };
    spread_while_new(start, skip, crosses, setting(mark, members));
}

void mark_identity_group(g_node &start, const visit_mark &mark, ptr_stack<g_node> *members) {
    const auto crosses = [](const link_end &end) { return end.dimension()->simple_identity_or_concentric(); };
    if (members)
        spread_while_new(start, nullptr, crosses, setting(mark, members));
    else
        spread_while_new(start, nullptr, crosses, clearing(mark));
}

void set_group_stamp(g_node &start, int stamp) {
    spread_while_new(start, nullptr, is_identity_link,
                     [stamp](g_node &member) { return std::exchange(member.number, stamp) != stamp; });
}

void g_node::collect_query_network(ptr_stack<g_node> &members, group_variant variant, const visit_mark &mark,
                                   const connector *incoming) {
    const auto crosses = [=](const link_end &end) {
        return end.connection() != incoming && end.dimension()->query(variant);
    };
    int next = members.size();
    spread_while_new(*this, nullptr, crosses, setting(mark, &members));
    // The offset family of a member moves with it too.
    for (; next < members.size(); ++next)
        if (is_in_offset_family(*members[next]))
            for (g_node *relative : collect_with_offsets(*members[next]->offset_base()))
                if (!relative->is_offset() || relative->status != RESOLVED)
                    spread_while_new(*relative, nullptr, crosses, setting(mark, &members));
}

} // namespace sketch_solver
