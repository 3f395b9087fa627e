// Takes away the images of relations and of symmetries, whether the rules have added them or the user has.

#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/rules/connections/connection_order.h"
#include "engine/rules/fixed_geometry/fixed_geometry_rules.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/mirrored_relations.h"
#include "engine/rules/symmetry/mirrored_splines.h"
#include "engine/rules/symmetry/symmetry_pruning.h"

namespace sketch_solver {

namespace {

/// From a circle there is more than one distance.
bool is_propagated_connection(const d_node &connection) {
    if (connection.is_shared_distance())
        return connection.first_end_node()->is_kind(GRX_POINT, GRX_LINE) &&
               connection.second_end_node()->is_kind(GRX_POINT, GRX_LINE);
    return (connection.type == GRX_TANGENT ||
            (connection.type == GRX_COINCIDENT && !connection.is_identity_link())) &&
           (help_sides_settled(connection) || connection.has_flag(D_PARAMETER_NODES));
}

bool is_midpoint_spoke(const d_node &connection) {
    return connection.type == GRX_MIDPOINT_SPOKE || connection.type == GRX_MIDPOINT_END_SPOKE;
}

/// Of each relation and its images one is kept. Those that are kept must lie on one half, or a point of
/// contact would be parted from its tangency and no construction would be left; so the choice spreads from
/// neighbour to neighbour, and starts on the half that the other is to follow.
class mirrored_relation_pruning {
public:
    explicit mirrored_relation_pruning(mirror_map &mirrors)
        : mirrors_(mirrors), images_(mirrors, rule_mode::prune_only) {}

    void propagate_fixed_incidences(const node_list &fixed_incidences) {
        for (d_node *incidence : fixed_incidences.members<d_node>())
            keep(*incidence);
    }

    void propagate_connections_in_order() {
        graph_contents &graph = mirrors_.graph();
        std::vector<g_node *> anchored;
        for_each_node(graph.unknown_list, [&](g_node &geometry) {
            if (mirrors_.is_mirrored(geometry) &&
                (geometry.is_held() || geometry.record_code() != DRAG_RECORD_NONE))
                anchored.push_back(&geometry);
        });
        for (g_node *geometry : anchored)
            keep_half_of(*geometry);

        const auto is_open = [this](const d_node &connection) {
            return (is_propagated_connection(connection) || is_midpoint_spoke(connection)) &&
                   (is_unreached(*connection.first_end_node()) ||
                    is_unreached(*connection.second_end_node()));
        };
        for (const d_node *connection : connections_in_propagation_order(graph, is_open))
            if (connection->first_end->is_enabled()) {
                keep_half_of(*connection->first_end_node());
                keep_half_of(*connection->second_end_node());
            }

        for (d_node *incidence : on_axes_)
            if (incidence->first_end->is_enabled())
                images_.propagate_relation_through_symmetry(*incidence);
    }

private:
    bool is_unreached(const g_node &geometry) const {
        return !mirrors_.of(geometry).empty() && !reached_labels_.contains(geometry.rigid_label);
    }

    void reach(g_node &geometry) {
        if (!is_unreached(geometry))
            return;
        reached_labels_.insert(geometry.rigid_label);
        reached_.push(&geometry);
    }

    void keep_half_of(g_node &start) {
        int next = reached_.size();
        for (reach(start); next < reached_.size(); ++next)
            for (link_end *link : outside_links(*reached_[next])) {
                d_node &connection = *link->dimension();
                if (is_midpoint_spoke(connection))
                    keep_midpoint(*connection.hub_of());
                else if (keep(connection) || connection.type == GRX_CONCENTRIC)
                    reach(*link->far_node());
            }
    }

    bool keep(d_node &relation) {
        if (relation.first_end->is_disabled() || !is_propagated_connection(relation))
            return false;
        // These make centres their own images, which is a reason for the others.
        if (relation.type == GRX_COINCIDENT &&
            (mirrors_.is_axis(*relation.first_end_node()) || mirrors_.is_axis(*relation.second_end_node())))
            on_axes_.push(&relation);
        else
            images_.propagate_relation_through_symmetry(relation);
        return true;
    }

    void keep_midpoint(hub_node &midpoint) {
        if (midpoint.code == HUB_RETIRED || !seen_midpoints_.insert(&midpoint))
            return;
        if (is_bisected_by_axis(midpoint))
            midpoint.retire_connections(PRUNED);
        else
            for (const d_node *spoke : midpoint.spokes)
                reach(*spoke->first_end_node());
    }

    bool is_bisected_by_axis(const hub_node &midpoint) const {
        for (const symmetry &ends : mirrors_.of(*midpoint.end_1_geometry()))
            if (ends.second.same_set(*midpoint.end_2_geometry()) &&
                mirrors_.own_image(*midpoint.third_geometry(), ends.axis))
                return true;
        return false;
    }

    mirror_map &mirrors_;
    relation_images images_;
    ptr_stack<g_node> reached_; ///< one of each rigid group, in the order in which their relations are kept
    std::unordered_set<int> reached_labels_;
    ptr_stack<d_node> on_axes_;
    visited_set<hub_node> seen_midpoints_;
};

} // namespace

void prune_mirror_images(graph_contents &graph, node_list &fixed_incidences) {
    mirror_map mirrors(graph);
    prune_mirrored_spline_contacts(mirrors);
    {
        mirrored_relation_pruning relations(mirrors);
        relations.propagate_fixed_incidences(fixed_incidences);
        relations.propagate_connections_in_order();
    }
    // With one symmetry left between two centres, there is one to be found implied.
    prune_symmetries_same_position(graph);
    prune_symmetry_consequences(mirrors);
    prune_symmetric_points_on_parallels(graph);
}

} // namespace sketch_solver
