// Connections of a geometry with itself, and two connections that state one relation.

#include "engine/base/solving_context.h"
#include "engine/graph/p_node.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/rules/connections/connection_conflict.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/connection_pruning.h"
#include "engine/rules/connections/connection_rules.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/patterns/pattern_rules.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace sketch_solver {

namespace {

// A geometry that is its own mirror image has its centre on the axis, so an internal coincidence
// can say what the spoke says of its place. This holds for points, circle kinds and ellipses whose
// two ends lie in one set. Other kinds are left alone: a line, for one, also maps onto itself when
// it stands square to the axis.
void retire_self_mirrored(graph_contents &graph, d_node &spoke) {
    g_node &geometry = *spoke.first_end_node(), &axis = *spoke.third_geometry();
    const bool is_ellipse = geometry.kind() == GRX_ELLIPSE;
    if (!geometry.same_set(*spoke.other_node_of(&geometry)) ||
        !(geometry.is_point() || geometry.is_circle_kind() || is_ellipse))
        return;
    // The symmetry of an ellipse still has its direction to see to.
    if (!is_ellipse)
        spoke.retire(REDUNDANT);
    g_node &centre = geometry.is_point() ? geometry : *geometry.centre_point_node(graph);
    // A coincidence that already holds is not added a second time.
    if (!coincident_with(centre, axis, is_ellipse) && centre.pair_not_both_held(axis))
        axis.add_internal_d(centre, GRX_COINCIDENT, graph.internal_d_list);
}

// Tangents and equal radii say nothing once both ends are in one set, so they are simply retired.
// Spokes go to their own handlers, which decide by kind of geometry. Connections of other types
// pass through untouched.
void retire_self_related_connection(graph_contents &graph, d_node &connection) {
    if (connection.type == GRX_SYMMETRIC_SPOKE)
        retire_self_mirrored(graph, connection);
    else if (connection.type == GRX_PATTERN_SPOKE)
        retire_self_patterned(graph, connection);
    else if ((connection.type == GRX_TANGENT || connection.type == GRX_EQUAL_RADIUS) &&
             connection.first_end_node()->same_set(*connection.second_end_node()))
        connection.retire(REDUNDANT);
}

/// What a link says of its geometry, but for the place of a contact.
struct statement {
    dimension_type_code type;
    int far_label;
    // Stays 0 for coincidences and tangents, which have no third geometry.
    int axis_label;
    // The position at which the search found the link, used to break ties in the sort.
    int order;
    link_end *end;

    auto subject() const { return std::tie(type, far_label, axis_label); }
    bool operator<(const statement &other) const {
        // Equal subjects sort with the link found last in front: orders 0, 1, 2 end up as 2, 1, 0.
        // Since the second of two equal connections gives way, the link found last is the one that
        // tends to stay.
        return subject() != other.subject() ? subject() < other.subject() : order > other.order;
    }
};

/// A contact beside a DEPENDENCE is where the application has put it: its help points are held for a while.
class derived_contact {
public:
    // Without a twin, or with parameter nodes of its own, the contact is not held and both
    // constructor and destructor do nothing.
    explicit derived_contact(const d_node &contact)
        : held_(contact.has_dependence_twin() && !contact.has_flag(D_PARAMETER_NODES) ? &contact : nullptr) {
        if (held_)
            set_help_used(*held_);
    }
    // A copy would clear the help points a second time, and while the other object still counts on
    // them.
    derived_contact(const derived_contact &) = delete;
    derived_contact &operator=(const derived_contact &) = delete;
    ~derived_contact() {
        if (held_)
            clear_help_used(*held_);
    }

private:
    const d_node *held_;
};

/// For two links of one geometry with the same subject.
bool state_one_relation(const link_end &one, const link_end &other) {
    const g_node &near = *one.owner_node(), &far = *one.far_node();
    // Image and axis are alike already, so only the hub is left to compare. Two spokes of one hub
    // are not taken for a repetition.
    if (one.type() == GRX_SYMMETRIC_SPOKE)
        return one.dimension()->hub_of() != other.dimension()->hub_of();
    // Only curves can meet in several places.
    if (!near.is_ellipse_like() && !far.is_ellipse_like())
        return true;
    // Both holds must begin before the places are compared and last until the function returns,
    // because the place tests start from the help points.
    const derived_contact first_held(*one.dimension()), second_held(*other.dimension());
    const pair_move first = get_connection_key(one), second = get_connection_key(other);
    if (one.type() == GRX_TANGENT)
        return same_tangency_place(first, second);
    // The incidence test wants the point as near geometry, so keys seen from the curve are turned
    // round first.
    return near.is_point() ? same_incidence_place(first, second)
                           : same_incidence_place(first.swapped(), second.swapped());
}

// Compares each pair within one subject. Either side may lose, so the inner loop ends as soon as
// its own link is disabled, and links that lost earlier are skipped. The result of resolve is not
// needed, as the enabled state already tells it.
void resolve_alike(std::span<const statement> alike, bool goes_by_shape) {
    for (auto one = alike.begin(); one != alike.end(); ++one)
        for (auto other = one + 1; other != alike.end() && one->end->is_enabled(); ++other) {
            if (other->end->is_disabled() || !state_one_relation(*one->end, *other->end))
                continue;
            connection_conflict{*one->end->dimension(), *other->end->dimension(), goes_by_shape}.resolve();
        }
}

// Gathers the enabled links of one geometry, sorts them so that equal subjects stand together, and
// settles each run by itself. A connection can be met from both of its ends; one that lost at the
// first geometry is no longer enabled at the second. The vector is only a buffer lent by the
// caller.
void resolve_duplicate_links(g_node &geometry, bool goes_by_shape, std::vector<statement> &statements) {
    if (!geometry.may_have_link(GRX_SYMMETRIC_SPOKE, GRX_COINCIDENT, GRX_TANGENT))
        return;
    statements.clear();
    find_group_link(geometry, link_scope::enabled, std::numeric_limits<int>::max(), [&](link_end &end) {
        const dimension_type_code type = end.type();
        const int order = static_cast<int>(statements.size());
        if (type == GRX_SYMMETRIC_SPOKE)
            statements.push_back({type, end.other_node()->rigid_label,
                                  end.dimension()->third_geometry()->rigid_label, order, &end});
        else if ((type == GRX_COINCIDENT || type == GRX_TANGENT) && !end.far_node()->same_set(geometry))
            statements.push_back({type, end.far_node()->rigid_label, 0, order, &end});
        // No link is ever accepted, so the search goes on and the callback sees them all.
        return false;
    });
    std::sort(statements.begin(), statements.end());
    // Subjects A, A, B give the runs [0, 2) and [2, 3); a run of one has no pair to compare.
    for (auto first = statements.begin(), last = first; first != statements.end(); first = last) {
        while (last != statements.end() && last->subject() == first->subject())
            ++last;
        resolve_alike({first, last}, goes_by_shape);
    }
}

} // namespace

// The tests run from the highest rank down and the first that holds decides. A connection with
// both D_PARAMETER_NODES and D_PARAMETER_LINKS therefore ranks as ORIGIN_FIXED_PARAMETER. A twin
// counts only while the context has parametric curves or splines.
connection_origin connection_origin_rank(const d_node &connection) {
    if (connection.is_out_of_play())
        return ORIGIN_SETUP_PASS;
    if (current_solving_context().parametric_count + current_solving_context().spline_count > 0 &&
        connection.has_dependence_twin())
        return ORIGIN_DEPENDENCE_TWIN;
    if (connection.has_flag(D_PARAMETER_NODES))
        return ORIGIN_FIXED_PARAMETER;
    if (connection.has_flag(D_HELP_UNKNOWN))
        return ORIGIN_FREE_PARAMETER;
    return connection.has_flag(D_PARAMETER_LINKS) ? ORIGIN_PARAMETER_LINK : ORIGIN_PLAIN;
}

/// Both connections meet their curves at one place, so what holds for one parameter holds for the other.
void follow_parameters(const d_node &loser, const d_node &winner) {
    // Empty slots are skipped, and only parameters on the same curve are paired. The
    // representatives must differ, or a parameter would be made to follow itself.
    for (p_node *parameter : loser.parameter_nodes)
        if (parameter)
            for (p_node *other : winner.parameter_nodes)
                if (other && other->curve.same_set(parameter->curve) &&
                    &other->representative() != &parameter->representative())
                    parameter->representative().follows = &other->representative();
}

/// By the shapes of their first ends, and where these are alike by age.
bool comes_later(const d_node &one, const d_node &other) {
    const g_node &first = *one.first_end_node(), &second = *other.first_end_node();
    const int order = first.compare_shapes(second);
    // On a tie of shapes, the one with the smaller sort key counts as later.
    return order != 0 ? order > 0 : first.sort_key() < second.sort_key();
}

// Ranks 0 and 3 retire the first, 3 and 0 the second. Ranks 3 and 3 retire neither, since two
// fixed parameters are both kept, and so do 4 and 5, where even the lower is above
// ORIGIN_FIXED_PARAMETER. Ranks 0 and 0 retire the second unless shapes decide.
conflict_result connection_conflict::resolve() const {
    const connection_origin first_rank = connection_origin_rank(first);
    const connection_origin second_rank = connection_origin_rank(second);
    const connection_origin lower_rank = std::min(first_rank, second_rank);
    if (lower_rank > ORIGIN_FIXED_PARAMETER ||
        (lower_rank == ORIGIN_FIXED_PARAMETER && first_rank == second_rank))
        return NEITHER_GAVE_WAY;

    const bool first_gives_way =
        first_rank != second_rank ? first_rank < second_rank : goes_by_shape && comes_later(first, second);
    d_node &loser = first_gives_way ? first : second;
    // The linked parameter of the loser would otherwise lose its tie, so it is handed on to the
    // matching parameter of the winner.
    if (lower_rank == ORIGIN_PARAMETER_LINK)
        follow_parameters(loser, first_gives_way ? second : first);
    loser.retire(REDUNDANT);
    // With these flags gone, the retired connection no longer ranks by any parameter.
    loser.flags &= ~(D_PARAMETER_NODES | D_PARAMETER_LINKS | D_HELP_UNKNOWN);
    return first_gives_way ? FIRST_GAVE_WAY : SECOND_GAVE_WAY;
}

void retire_self_related_connections(graph_contents &graph) {
    // The application's list goes first, so coincidences that its spokes add to the internal list
    // are in place before that list is walked.
    for (const node_list *list : {&graph.application_d_list, &graph.internal_d_list})
        for (d_node *connection : list->members<d_node>())
            if (connection->first_end->is_enabled())
                retire_self_related_connection(graph, *connection);
}

void prune_repeated_statements(graph_contents &graph) {
    const std::vector<g_node *> geometries = distinct_geometries(graph);
    // A single wound ring anywhere switches the whole graph to the order of shapes.
    const bool has_wound_ring = std::ranges::any_of(geometries, [](g_node *geometry) {
        const circular_pattern_node *ring = geometry->as_circular_pattern();
        return ring && ring->is_wound;
    });
    std::vector<statement> statements;
    for (g_node *geometry : geometries)
        resolve_duplicate_links(*geometry, has_wound_ring, statements);

    // Shared distances come after the links, and only when equal distances exist at all.
    if (current_solving_context().equal_distance_count > 0)
        for (g_node *geometry : geometries)
            if (geometry->is_point() || geometry->is_line() || geometry->is_circle_kind())
                merge_duplicate_shared_distances(*geometry);
}

} // namespace sketch_solver
