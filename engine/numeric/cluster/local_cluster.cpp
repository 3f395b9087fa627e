#include "engine/numeric/cluster/local_cluster.h"

#include "engine/graph/d_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace sketch_solver {
namespace {

/// What a walk has gathered, each in the order of finding. Curves with offsets that still have to be placed
/// are left to the whole cluster.
struct local_walk {
    visited_set<g_node> members;
    visited_set<g_node> referred;
    visited_set<connector> constraints;

    void add_connection(d_node &connection) {
        constraints.insert(&connection);
        add_shared_value(connection);
    }

    void add_shared_value(const d_node &connection) {
        if (const link_end *value = connection.value_node_link())
            members.insert(value->owner_node());
    }

    bool over_determined() const {
        int balance = 0;
        for (const g_node *member : members)
            balance += member->freedoms;
        for (const connector *constraint : constraints) {
            // The three spokes of a hub stand for one set of rows.
            const d_node *dimension = constraint->as_d_node();
            if (!dimension)
                --balance;
            else if (!dimension->hub_of() || dimension->first_end_node() == dimension->hub_first_geometry())
                balance -= dimension->freedoms_taken;
        }
        return balance < 0;
    }
};

bool stays_outside(const g_node &geometry) {
    return geometry.is_held() || geometry.is_set_node() || geometry.containing_set();
}

/// A geometry that a walk goes to.
struct walk_step {
    g_node *geometry = nullptr;
    const connector *arrival = nullptr; ///< null at the start
    int rows = 0;                       ///< those counted on the way there
};

enum class on_entry { fail, turn_back, go_on };

/// Walks depth first over enabled links, never back over the connection of arrival. `enter(step)` is asked at
/// each geometry, `follow(step, end)` answers the next step, without a geometry to stay, and `leave(step)` is
/// told when all links are done. False as soon as `enter` fails.
template <class Enter, class Follow, class Leave>
bool walk_depth_first(g_node &start, Enter enter, Follow follow, Leave leave) {
    struct frame {
        walk_step step;
        link_end *next;
        int links_left;
    };
    std::vector<frame> frames;
    const auto descend = [&](walk_step step) {
        const on_entry answer = enter(step);
        if (answer == on_entry::go_on)
            frames.push_back({step, step.geometry->links.first(), step.geometry->links.active()});
        return answer != on_entry::fail;
    };

    if (!descend({&start}))
        return false;
    while (!frames.empty()) {
        frame &top = frames.back();
        if (top.links_left-- == 0) {
            leave(top.step);
            frames.pop_back();
            continue;
        }
        link_end &end = *std::exchange(top.next, top.next->next_end());
        if (end.connection() == top.step.arrival)
            continue;
        if (const walk_step next = follow(top.step, end); next.geometry && !descend(next))
            return false;
    }
    return true;
}

void leave_quietly(const walk_step &) {}

/// Gathers the tree of connections that a filter accepts, with all else that hangs on its geometries.
bool walk_by_filter(g_node &start, local_cluster::connection_filter accepts, local_walk &walk) {
    const auto join = [&](const walk_step &step) {
        return !stays_outside(*step.geometry) && walk.members.insert(step.geometry) ? on_entry::go_on
                                                                                    : on_entry::fail;
    };
    const auto grow = [&](const walk_step &, const link_end &end) -> walk_step {
        if (!accepts(end.dimension())) {
            walk.add_shared_value(*end.dimension());
            return {};
        }
        walk.constraints.insert(end.connection());
        return {end.far_node(), end.connection()};
    };
    if (!walk_depth_first(start, join, grow, leave_quietly))
        return false;

    // Only now is it known which neighbours are no members.
    const auto add_boundary = [&](const walk_step &, const link_end &end) -> walk_step {
        if (accepts(end.dimension()))
            return {end.far_node(), end.connection()};
        if (!walk.members.contains(end.far_node()))
            walk.referred.insert(end.far_node());
        walk.constraints.insert(end.connection());
        return {};
    };
    const auto add_radii = [&](const walk_step &step) {
        for (const link_end *end : step.geometry->radius_links.enabled())
            walk.constraints.insert(end->connection());
    };
    walk_depth_first(
        start, [](const walk_step &) { return on_entry::go_on; }, add_boundary, add_radii);
    return !walk.over_determined();
}

/// The rows that the outside puts on a chain of glued geometries, against what these can take.
struct row_budget {
    int limit;
    int rows;
    /// At the start of a walk all angular rows together count as the one freedom that they can take.
    bool pools_angles;
    int direction_freedoms;
    int angular_rows = 0;

    /// False when the budget is exceeded.
    bool charge(const d_node &connection) {
        if (limit <= 0 || connection.value_node_link()) {
            if (!std::exchange(pools_angles, false))
                return true;
            rows += std::exchange(angular_rows, 0);
        } else {
            (pools_angles && connection.is_angular_type() ? angular_rows : rows) += connection.freedoms_taken;
        }
        return rows + (angular_rows > 0 ? direction_freedoms : 0) <= limit;
    }

    bool charge_radius() { return limit <= 0 || ++rows <= limit; }
};

/// Gathers the geometries that connections of one variant glue to the start, and perhaps their mirror images.
class variant_walk {
public:
    variant_walk(local_walk &gathered, group_variant glue, bool with_images, ptr_stack<link_end> *links)
        : walk(gathered), variant(glue), follows_spokes(with_images), links_out(links) {}

    bool run(g_node &start) {
        sums_freedoms = start.is_ellipse_like();
        return walk_depth_first(
            start, [&](walk_step &step) { return enter(step); },
            [&](const walk_step &step, const link_end &end) { return follow(step, end); }, leave_quietly);
    }

private:
    bool leads_to_image(const d_node &connection) const {
        return follows_spokes && connection.type == GRX_SYMMETRIC_SPOKE;
    }

    on_entry enter(walk_step &step) {
        g_node &geometry = *step.geometry;
        if (stays_outside(geometry)) {
            walk.referred.insert(&geometry);
            return on_entry::turn_back;
        }
        if (geometry.is_offset() || has_unresolved_offset(geometry) || has_held_offset(geometry) ||
            !walk.members.insert(&geometry))
            return on_entry::fail;

        row_budget budget{row_limit(geometry), step.rows, step.arrival == nullptr, geometry.has_direction()};
        if (!take_links(geometry, budget))
            return on_entry::fail;
        for (const link_end *end : geometry.radius_links.enabled()) {
            walk.constraints.insert(end->connection());
            if (!budget.charge_radius())
                return on_entry::fail;
        }
        step.rows = budget.rows;
        return on_entry::go_on;
    }

    int row_limit(const g_node &geometry) {
        if (sums_freedoms)
            return freedom_sum += geometry.freedoms;
        return variant == VARIANT_CENTRE ? kind_freedoms(GRX_CIRCLE) : geometry.freedoms;
    }

    bool take_links(g_node &geometry, row_budget &budget) {
        ptr_stack<link_end> spokes;
        if (follows_spokes && (geometry.is_point() || geometry.is_circle_kind()))
            collect_cluster_boundary_of_type(geometry, ASPECT_POSITION, GRX_SYMMETRIC_SPOKE, spokes);
        else if (follows_spokes)
            collect_links_of_type(geometry, GRX_SYMMETRIC_SPOKE, spokes);

        for (link_end *end : geometry.links.enabled()) {
            d_node &connection = *end->dimension();
            if (connection.is_out_of_play())
                continue;
            if (leads_to_image(connection)) {
                walk.members.insert(end->far_node());
                walk.referred.insert(connection.third_geometry());
            } else if (!is_internal(*end, spokes)) {
                if (!budget.charge(connection))
                    return false;
                refer_to_far_side(*end);
            }
            walk.add_connection(connection);
            if (links_out)
                links_out->push(end);
        }
        return true;
    }

    /// Whether the connection stays within the group, or leads to its mirror image.
    bool is_internal(const link_end &end, const ptr_stack<link_end> &spokes) const {
        const g_node &far = *end.far_node();
        const auto leads_to_far = [&](const link_end *spoke) {
            return far.same_label(*spoke->other_node(), variant);
        };
        return std::ranges::any_of(spokes, leads_to_far) ||
               (end.dimension()->query_ends(variant) != ENDS_UNRELATED && !far.is_held());
    }

    void refer_to_far_side(const link_end &end) {
        if (!end.dimension()->has_flag(D_OFFSET_FAMILY))
            walk.referred.insert(end.far_node());
        const hub_node *hub = end.far_node()->as_hub();
        if (!hub)
            return;
        const g_node &near = *end.owner_node();
        for (g_node *partner : {hub->end_1_geometry(), hub->end_2_geometry(), hub->third_geometry()})
            if (partner != &near && !(hub->is_midpoint_hub() && partner->same_set(near)))
                walk.referred.insert(partner);
    }

    walk_step follow(const walk_step &from, const link_end &end) const {
        const d_node &connection = *end.dimension();
        if (connection.is_out_of_play())
            return {};
        if (leads_to_image(connection)) {
            const auto &spokes = connection.hub_of()->spokes;
            return {end.other_node(), spokes[0] == &connection ? spokes[1] : spokes[0], from.rows};
        }
        g_node *far = end.partner_end()->node_or_set();
        if (connection.query(variant) ||
            (connection.query_ends(variant) == ENDS_IN_ONE_GROUP && !walk.members.contains(far)))
            return {far, &connection, from.rows};
        return {};
    }

    local_walk &walk;
    const group_variant variant;
    const bool follows_spokes;
    ptr_stack<link_end> *const links_out;
    /// What is glued to a curve keeps freedoms of its own, which add to the budget.
    bool sums_freedoms = false;
    int freedom_sum = 0;
};

} // namespace

local_cluster::local_cluster(g_node *start)
    : local_cluster(start, start->is_line() ? VARIANT_LINE_DISTANCE : VARIANT_IDENTITY, false) {}

local_cluster::local_cluster(g_node *start, group_variant variant, bool follow_spokes)
    : numeric_cluster(start, cluster_pass::quick), followed_variant(variant), follows_spokes(follow_spokes) {}

local_cluster::local_cluster(g_node *start, connection_filter filter)
    : numeric_cluster(start, cluster_pass::quick), followed_filter(filter) {}

void local_cluster::gather(ptr_stack<link_end> *links_out) {
    if (gathered)
        return;
    local_walk walk;
    gathered = followed_filter ? walk_by_filter(*origin, followed_filter, walk)
                               : variant_walk(walk, followed_variant, follows_spokes, links_out).run(*origin);
    if (!gathered)
        return;

    for (g_node *member : walk.members.members().top_down())
        add_member(member);
    for (g_node *known : walk.referred.members().top_down())
        add_referred(known);
    bool has_angle = false;
    for (connector *constraint : walk.constraints.members().top_down())
        if (!keeps_first_angular || !constraint->is_angular_d_node() || !std::exchange(has_angle, true))
            add_constraint(constraint);
}

analysis_result local_cluster::solve(double *ratio, bool keep_first_angular) {
    keeps_first_angular = keep_first_angular;
    return numeric_cluster::solve(ratio, {});
}

std::optional<local_cluster::balance> local_cluster::count_balance() {
    gather();
    const auto is_in_equation = [](const member_record &record) {
        return record.node->term_links.active() > 0;
    };
    if (members.empty() || std::ranges::any_of(members, is_in_equation))
        return std::nullopt;
    filter_members();

    balance left;
    for (const member_record &record : members) {
        const g_node &member = *record.node;
        const int angular = member.has_direction();
        left.angular += angular;
        left.size += member.size_value_count();
        left.linear += member.freedoms - angular - member.size_value_count();
        left.geometries += !member.is_any_value_node();
    }
    for (const constraint_record &record : constraints) {
        const connector &connection = *record.connection;
        if (connection.needs_numeric_solving || connection.type == GRX_DEPENDENCE)
            return std::nullopt;
        // Held at one parameter, a tangent line has its direction from the curve.
        const bool holds_direction =
            connection.type == GRX_PARAMETER_LINK && connection.first_end->far_node()->is_line();
        if (connection.is_r_node())
            --left.size;
        else if (connection.is_angular_d_node() || holds_direction)
            --left.angular;
        else
            left.linear -= connection.as_d_node()->freedoms_taken;
    }
    return left;
}

local_cluster_class local_cluster::classify() {
    const std::optional<balance> left = count_balance();
    if (!left)
        return local_cluster_class::unsolvable;
    if (left->angular >= 0 && left->size >= 0 && left->angular + left->linear + left->size >= 0)
        return local_cluster_class::solvable;
    if (left->geometries == 1 && members.front().node->is_line() && left->angular < 0 && left->linear == 0)
        return local_cluster_class::solvable_with_first_angle;
    return local_cluster_class::unsolvable;
}

} // namespace sketch_solver
