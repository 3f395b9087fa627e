// A dimension's way through an evaluation: preparing, retiring, refiling, its final status, and its erasure.

#include "engine/base/callback_dispatch.h"
#include "engine/base/solving_context.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/p_node.h"
#include "engine/graph/patterned_d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/dimension_kinds.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {

namespace {

/// The identity links, other than `dimension` and those that were pruned, on a shortest way between its ends.
/// Empty when there is no such way.
std::vector<d_node *> coincidence_path(const d_node &dimension) {
    g_node *start = dimension.first_end_node();
    const g_node *goal = dimension.second_end_node();
    if (!start->same_set(*goal))
        return {};

    struct arrival {
        d_node *over;
        int from;
    };
    // Entry i tells how node i of `reached` was found, so the two lists have to grow together.
    // Entry 0 is the start and has no link. For a chain A-B-C they become {A, B, C} and {none, 0},
    // {AB, 0}, {BC, 1}.
    std::vector<arrival> arrivals{{nullptr, 0}};
    visited_set<g_node> reached;
    reached.insert(start);
    // The list grows while the loop runs over it, which makes this a breadth-first search: the
    // first arrival at the goal is by a shortest way.
    for (int index = 0; index < reached.size(); ++index) {
        if (reached[index] == goal) {
            // Walks back from the goal, so the links come out last first: BC, then AB. When both
            // ends are on one node the path is empty, as entry 0 has no link.
            std::vector<d_node *> path;
            for (int step = index; step != 0; step = arrivals[step].from)
                path.push_back(arrivals[step].over);
            return path;
        }
        for (const link_end *end : reached[index]->links.all()) {
            d_node *link = end->dimension();
            // The insertion stands last because it marks the node as reached: a link that does not
            // qualify must not use up the node for one that does.
            if (link != &dimension && link->is_identity_link() && link->state != PRUNED &&
                reached.insert(end->far_node()))
                arrivals.push_back({link, index});
        }
    }
    return {};
}

/// The better of the statuses of its two ends; UNKNOWN only when neither has one.
node_status better_end_status(const d_node &dimension) {
    const node_status first = dimension.first_end_node()->status;
    const node_status second = dimension.second_end_node()->status;
    // Rests on the order of `node_status`: better statuses compare greater, and UNKNOWN greater
    // still, so that the minimum passes over it to the status of the other end.
    return first == UNKNOWN || second == UNKNOWN ? std::min(first, second) : std::max(first, second);
}

/// No failure can lie between such ends, which spares the search for one in every sketch that solves.
bool both_ends_solved(const d_node &dimension) {
    return status_is_resolved(dimension.first_end_node()->status) &&
           status_is_resolved(dimension.second_end_node()->status);
}

} // namespace

void d_node::remove() {
    const bool of_application = !is_internal();
    erase_variable();
    // Loops over a copy, so that removing a parameter node may change the member array meanwhile.
    // An owned parameter node goes with the dimension; one that this link only holds fixed stays,
    // and loses its pointer to the link.
    for (p_node *parameter : std::array(parameter_nodes)) {
        if (parameter && &parameter->dimension == this)
            parameter->remove();
        else if (parameter && parameter->fixed_link == this)
            parameter->fixed_link = nullptr;
    }
    // The references are with the geometries that the dimension belongs to, so this goes by
    // `end_node_1` and `end_node_2` and not by where the link ends are now.
    if (is_referenced())
        for (g_node *geometry : {end_node_1, end_node_2, third_geometry(), pair_2_first(), pair_2_second(),
                                 distance_direction().line, access->directed_data().line})
            if (geometry)
                geometry->remove_reference(*this);

    // The second end is found through the first, so it has to be removed before it.
    second_end()->remove();
    first_end->remove();
    // The application is told while the dimension and its access can still be read; the base class
    // finishes the removal afterwards.
    if (of_application)
        frustum::erased_node(GRX_D_NODE, this, access->application);
    connector::remove();
}

// ---- Entering an evaluation ----

void d_node::begin_evaluation() {
    // Two concentric points are the same point, and are best solved as that.
    if (type == GRX_CONCENTRIC && first_end_node()->is_point() && second_end_node()->is_point()) {
        // The type is kept in four places that have to agree: here, in the access and on both link
        // ends. It changes before `classify_ends` and `prepare`, so that both see a COINCIDENT.
        type = access->type = GRX_COINCIDENT;
        first_end->change_type(type);
        second_end()->change_type(type);
    }

    connector::begin_evaluation();
    replaced_by = nullptr;
    classify_ends();
    prepare();
}

// Also undoes what an earlier evaluation left: retired ends are enabled, a value link that
// `settle_value_link` disabled is enabled again, and D_OUT_OF_PLAY, which would make `retire`
// refuse, is cleared.
void d_node::prepare() {
    prepare_freedoms();
    reactivate();
    if (value_end)
        value_end->enable_link();
    current_solving_context().count_special_dimension(type);
    access->reload_held_help();
    place();
    compute_aspects();
    record_chirality();
    choose_help();
    flags &= ~D_OUT_OF_PLAY;
}

void d_node::prepare_freedoms() {
    freedoms_taken =
        connection_equation_count(*first_end_node()->shape, *second_end_node()->shape, access->type);
}

void d_node::reactivate() {
    enable_ends();
    set_state(UNRESOLVED);
}

void d_node::place() {
    if (has_flag(D_OFFSET_FAMILY)) {
        // `offset_gap` takes the second offset minus the first, so offsets 5 and 3 give -2 and the
        // negative side. `value_to_check` gives a shared value its sign by this side. Equal
        // offsets count as positive.
        const bool first_is_outer =
            first_end_node()->shape->offset_distance() > second_end_node()->shape->offset_distance();
        access->offset_side = first_is_outer ? SIDE_NEGATIVE : SIDE_POSITIVE;
    } else if (type != GRX_PARAMETER_LINK) {
        record_connection_side(*first_end);
    }
}

void d_node::release_after_solve(solve_stage stage) {
    // Between frozen geometry it was only measured and found wanting; no plan solves it.
    if (state == NOT_CONSISTENT_UNKNOWN && fixedness_class() == FIXEDNESS_FROZEN)
        set_state(BETWEEN_FIXED);
    // The state above is corrected for spokes too, but their help is left as it is.
    if (is_spoke(type))
        return;
    access->release_help(stage, false);
    access->reload_held_help();
}

bool d_node::add_parallel_for_lines(node_list &internal_connections, bool even_if_labelled) {
    if (type == GRX_PATTERN_SPOKE)
        return state_parallel_instances(*this, internal_connections);
    if (!is_line_pair_distance())
        return false;
    g_node &first = *first_end_node();
    g_node &second = *second_end_node();
    // A common direction label makes the PARALLEL needless unless the caller insists, but an
    // existing PARALLEL rules out a second one in either case.
    if ((!even_if_labelled && first.same_direction_label(second)) || parallel_twin())
        return false;
    first.add_internal_d(second, GRX_PARALLEL, internal_connections);
    return true;
}

// ---- Leaving it ----

void d_node::restore_ends() {
    // With this cleared, `representative` answers the connection itself again.
    replaced_by = nullptr;
    if (first_end_node() != end_node_1)
        move_first_end(*end_node_1);
    if (second_end_node() != end_node_2)
        move_second_end(*end_node_2);
}

bool d_node::retire(node_status final_state) {
    // One disabled end is enough to count as retired, except for RESOLVED: a connection that
    // places a geometry may have its first end disabled already, and the caller still has to learn
    // that it retires now.
    const bool was_retired = first_end->is_disabled() && final_state != RESOLVED;
    if (!was_retired && is_out_of_play())
        return false;
    // Only the owner of a parameter node passes the retirement on. The fixed link names the same
    // node, and without the test for the owner it would call itself without end.
    for (const p_node *parameter : parameter_nodes)
        if (parameter && parameter->fixed_link && &parameter->dimension == this)
            parameter->fixed_link->retire(PRUNED);
    set_state(final_state);
    disable_ends();
    return !was_retired;
}

void d_node::prune() {
    d_node *acting = representative();
    acting->retire(PRUNED);
    // Set even where `retire` refuses or finds the connection retired already, so the state does
    // not stay PRUNED.
    acting->set_state(RESOLVED);
}

void d_node::prune_and_refile(node_list &waiting) {
    retire(PRUNED);
    set_state(RESOLVED);
    // Has to follow the change of state, since the value link is disabled only in state RESOLVED.
    settle_value_link();
    refile_value_node(waiting);
}

void d_node::settle(node_status final_state) {
    set_state(final_state);
    if (!value_end)
        settle_value_link();
}

void d_node::settle_value_link() {
    if (value_end && state == RESOLVED)
        value_end->disable_link();
}

void d_node::refile_ends(node_list &waiting) {
    const d_node *acting = representative();
    refile_node(acting->first_end->node_or_set(), waiting);
    refile_node(acting->second_end()->node_or_set(), waiting);
}

void d_node::visit_ends(node_functor &functor) {
    first_end_node()->visit(functor);
    second_end_node()->visit(functor);
}

// ---- Numeric clusters ----

constraint_record *d_node::cluster_record() const { return representative()->connector::cluster_record(); }

// Both ends are outside when the cluster only measures the dimension for its variable.

void d_node::detach_outside(const numeric_cluster &cluster) {
    for (link_end *end : {first_end, second_end()})
        if (!cluster.has_member(end->node_or_set()))
            end->disable_link();
}

void d_node::refile_outside(const numeric_cluster &cluster, node_list &waiting) {
    // The same test as in `detach_outside`, so the nodes refiled are those whose links were
    // disabled there.
    for (const link_end *end : {first_end, second_end()})
        if (!cluster.has_member(end->node_or_set()))
            refile_node(end->node_or_set(), waiting);
}

// ---- Statuses of connections that were not solved for ----

void d_node::settle_pruned_state() {
    if (state != PRUNED && state != REDUNDANT)
        return;
    node_status implied = better_end_status(*this);
    // When identity links join the ends, the worst state among those links replaces the status of
    // the ends: one failed link between resolved ones is enough to pass its failure on.
    if (!both_ends_solved(*this))
        if (const std::vector<d_node *> path = coincidence_path(*this); !path.empty())
            implied = std::ranges::min(path, {}, [](const d_node *link) { return link->state; })->state;
    cap_state(status_is_resolved(implied) ? RESOLVED : implied);
}

void d_node::merge_status_from_ends() {
    const auto is_anchor = [](const g_node *end) {
        return end->is_auxiliary_node() || end->is_plainly_fixed();
    };
    if (!is_fully_enabled() || !(is_anchor(first_end_node()) || is_anchor(second_end_node())))
        return;

    const std::vector<d_node *> path =
        both_ends_solved(*this) ? std::vector<d_node *>{} : coincidence_path(*this);
    // Either the ends decide or the links of the path do: with an empty path the loop below does
    // nothing.
    if (path.empty())
        merge_d_status(d_status_of(better_end_status(*this)));
    for (const d_node *link : path)
        merge_d_status(link->public_status);
}

// ---- Trial dimensions ----

bool d_node::matches_dimension(const dimension_value_access &other, const g_node *first, const g_node *second,
                               const g_node *third) const {
    // The order of the ends counts, so a dimension from A to B does not match a request for B to
    // A. A null `third` matches only a dimension without a third geometry.
    return first == end_node_1 && second == end_node_2 && third == third_geometry() &&
           access->same_value(other);
}

} // namespace sketch_solver
