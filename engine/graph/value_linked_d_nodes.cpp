/*
 * Turns equalities between two distances into distances that share one unknown, and manages those
 * distances during an evaluation. set_up_equal_distances visits the enabled equalities; each looks
 * for value nodes that its pairs already have, merges or creates one, adds the distances that are
 * lacking and steps aside. A shared distance then takes its number from the value node when it is
 * placed, or supplies it when its link is the node's single free one. Afterwards the equality
 * derives its status from the value node and, if need be, from the distances.
 */
#include "engine/graph/value_linked_d_nodes.h"

#include "engine/base/callback_dispatch.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/shared_distances.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/g_node/identity_walks.h"

#include <utility>

namespace sketch_solver {

namespace {

/// The first enabled shared distance from the identity group of `geometry` that `accepts`; null when none.
template <class Predicate>
link_end *find_shared_distance(g_node &geometry, Predicate accepts) {
    ptr_stack<link_end> distances;
    // Collecting covers the whole identity group, whereas find_shared_distance_between below
    // compares only the links of the two nodes given.
    collect_links_of_type(geometry, GRX_DISTANCE, distances);
    for (link_end *end : distances.top_down())
        if (end->dimension()->is_shared_distance() && accepts(*end))
            return end;
    return nullptr;
}

const d_node *find_shared_distance_between(const g_node &one, const g_node &other) {
    return find_connection_between(one.links, other.links,
                                   [](const d_node &link) { return link.is_shared_distance(); });
}

} // namespace

// ---- Shared distances ----

shared_distance_d_node::shared_distance_d_node(g_node &first, g_node &second,
                                               sketch_solver::value_node &shared, node_list &owner)
    : d_node(std::make_unique<dimension_item>(GRX_DISTANCE, 0.0), first, second, &owner, GRX_DISTANCE),
      value_link_(new link_end(this, shared.value_links)) {}

// The link end on the value node is one more than the two that an ordinary connection has, so it
// is taken off here before the base class removes the rest.
void shared_distance_d_node::remove() {
    value_link_->remove();
    d_node::remove();
}

std::optional<placement_target> shared_distance_d_node::placement_value() const {
    const std::optional<double> shared = value_node()->solved_value();
    if (!shared)
        return std::nullopt;
    // The base class works from the access object, which until now holds only the 0.0 of the
    // constructor or the measurement from prepare().
    access->set_value(*shared);
    return d_node::placement_value();
}

// With pairs A-B and C-D on one value node, this is true for A-B when all four lie in set S, and
// false when C-D lies in another set T. Both ends of each pair are known to share a set, so
// comparing the first ends is enough. The loop also meets this connection itself, which
// joins_same_nodes rules out, along with a second distance over the same two nodes.
bool shared_distance_d_node::both_in_one_set() const {
    if (!ends_in_one_set())
        return false;
    for (const link_end *link : value_node()->value_links.all()) {
        const d_node &other = *link->dimension();
        if (other.ends_in_one_set() && other.first_end->node_or_set() == first_end->node_or_set() &&
            !joins_same_nodes(other))
            return true;
    }
    return false;
}

void shared_distance_d_node::prepare() {
    d_node::prepare();
    // When nothing can be measured, the value already in the access object stays.
    if (const std::optional<double> present = measure(false))
        access->set_value(*present);
}

// The value link is disabled first, so that the count below covers only the others. With three
// pairs, retiring one leaves two and stops there; retiring another leaves one, which is retired as
// well. That nested call finds no active link left, and so the recursion ends.
bool shared_distance_d_node::retire(node_status final_state) {
    settle_value_link();
    disable_ends();
    set_state(final_state);
    // A value that only one pair has constrains nothing.
    if (const link_list &remaining = value_node()->value_links; remaining.active() == 1)
        remaining.first()->connection()->retire(final_state);
    return true;
}

// Disables only the end on the value node; the ends on the two geometries are left to retire().
void shared_distance_d_node::settle_value_link() { value_link_->disable_link(); }

void shared_distance_d_node::refile_value_node(node_list &waiting) { value_node()->resolve(waiting); }

// A resolved value node is marked as settled instead of being filed again.
void shared_distance_d_node::refile_value_node_if_free(node_list &waiting) {
    if (value_node()->status == RESOLVED)
        value_node()->settled = true;
    else
        refile_value_node(waiting);
}

bool shared_distance_d_node::gives_value() const { return value_node()->single_free_link() == value_link_; }

// Only the connection that supplies the value reacts; for one that takes its value, this hook and
// enable_hook do nothing. Both ask gives_value() anew at the time of the call.
void shared_distance_d_node::disable_hook() {
    if (gives_value())
        disable_ends();
}

void shared_distance_d_node::enable_hook() {
    if (gives_value())
        enable_ends();
}

d_node *make_shared_distance(g_node &first, g_node &second, value_node &shared,
                             node_list &internal_connections) {
    d_node *distance = new shared_distance_d_node(first, second, shared, internal_connections);
    // The distance begins its evaluation before the PARALLEL is derived from it; both go on the
    // same list.
    distance->begin_evaluation();
    distance->add_parallel_for_lines(internal_connections, true);
    return distance;
}

bool gives_shared_value(const d_node &connection) {
    // The cast relies on is_shared_distance() being tested first.
    return connection.is_shared_distance() &&
           static_cast<const shared_distance_d_node &>(connection).gives_value();
}

value_node &merge_value_nodes(value_node &one, value_node &other) {
    // The larger stays, so that many merges cost little.
    const bool other_stays = other.value_links.total() > one.value_links.total();
    value_node &staying = other_stays ? other : one;
    staying.absorb(other_stays ? &one : &other);
    return staying;
}

// ---- EQUAL_DISTANCE ----

equal_distance_d_node::equal_distance_d_node(std::unique_ptr<dimension_item> record, g_node &first,
                                             g_node &second, g_node &third, g_node &fourth, node_list *owner,
                                             void *application)
    : d_node(std::move(record), first, second, owner, GRX_EQUAL_DISTANCE, application), pair_2_first_(&third),
      pair_2_second_(&fourth) {}

// Nodes from different pairs do not match: for A-B and C-D, the query (B, A) succeeds and (A, C)
// fails.
bool equal_distance_d_node::has_pair(const g_node *one, const g_node *other) const {
    const auto is_pair = [&](const g_node *first, const g_node *second) {
        return (one == first && other == second) || (one == second && other == first);
    };
    return is_pair(end_node_1, end_node_2) || is_pair(pair_2_first_, pair_2_second_);
}

// Both lookups come before anything is created, and their results decide which distances are still
// lacking. After AB = CD, the equality CD = EF finds the value node of CD, reuses it and adds a
// distance for EF only, which gives three distances on one unknown. If AB and EF had separate
// value nodes, an equality between them would merge the two and add no distance.
void equal_distance_d_node::prepare_links(graph_contents &graph) {
    sketch_solver::value_node *of_first_pair = find_shared_value_node(*first_end_node(), *second_end_node());
    sketch_solver::value_node *of_second_pair = find_shared_value_node(*pair_2_first_, *pair_2_second_);

    if (of_first_pair && of_second_pair) {
        shared_ = &merge_value_nodes(*of_first_pair, *of_second_pair);
    } else if (of_first_pair || of_second_pair) {
        shared_ = of_first_pair ? of_first_pair : of_second_pair;
    } else {
        shared_ = new d4_value_node(graph.unknown_list, graph.new_value_node_serial());
        shared_->reset_solution();
    }
    shared_->equalities.push_back(this);

    // A pair for which a value node was found already has its shared distance, so another would
    // only repeat it.
    if (!of_first_pair)
        make_shared_distance(*first_end_node(), *second_end_node(), *shared_, graph.internal_d_list);
    if (!of_second_pair)
        make_shared_distance(*pair_2_first_, *pair_2_second_, *shared_, graph.internal_d_list);
    step_aside();
}

fixedness equal_distance_d_node::fixedness_class() const {
    return fixedness_of({first_end_node(), second_end_node(), pair_2_first_, pair_2_second_});
}

// The second pair has no link ends, so its pointers are exchanged here, each tested on its own;
// the base class does the rest.
void equal_distance_d_node::refresh_after_change(const g_node *old_node, g_node *new_node) {
    if (pair_2_first_ == old_node)
        pair_2_first_ = new_node;
    if (pair_2_second_ == old_node)
        pair_2_second_ = new_node;
    d_node::refresh_after_change(old_node, new_node);
}

void equal_distance_d_node::restore_ends() {
    // The value node belongs to one evaluation. Null also tells merge_d_status that there is no
    // value to ask about.
    shared_ = nullptr;
    d_node::restore_ends();
}

// Merges in up to three steps: the status given, that of the value node, and, only if the result
// is then D_NOT_SOLVED, those of the distances on both pairs. An equality that was given no value
// node stops after the first.
d_status_code equal_distance_d_node::merge_d_status(d_status_code status) {
    connector::merge_d_status(status);
    if (!shared_)
        return public_status;
    connector::merge_d_status(d_status_of(shared_->status));
    // The value may be sound, and left alone only because no place was found at that distance.
    if (public_status == D_NOT_SOLVED)
        for (const auto &[first, second] :
             {std::pair(end_node_1, end_node_2), std::pair(pair_2_first_, pair_2_second_)})
            if (const d_node *distance = find_shared_distance_between(*first, *second))
                connector::merge_d_status(distance->public_status);
    return public_status;
}

// The second pass has to wait for the end of the first: a later equality may still add distances
// to a value node or erase it in a merge. Disabled equalities take no part.
void set_up_equal_distances(graph_contents &graph) {
    for (d_node *dimension : graph.application_d_list.members<d_node>())
        if (dimension->type == GRX_EQUAL_DISTANCE && dimension->first_end->is_enabled())
            static_cast<equal_distance_d_node *>(dimension)->prepare_links(graph);

    for (g_node *geometry : graph.unknown_list.members<g_node>())
        if (value_node *shared = geometry->as_value_node())
            shared->finish_setup();
}

// ---- What a geometry knows of its shared distances ----

value_node *find_shared_value_node(const g_node &start, const g_node &other) {
    const d_node *distance = find_shared_distance_between(start, other);
    return distance ? distance->value_node() : nullptr;
}

d_node *find_shared_distance_to(g_node &start, const g_node &far) {
    const link_end *found =
        find_shared_distance(start, [&](const link_end &end) { return end.far_node()->same_set(far); });
    return found ? found->dimension() : nullptr;
}

// Compares value nodes, not numbers: two distances that both happen to measure 5 but hang on
// different value nodes do not count as sharing.
bool shares_distance_value(g_node &start, const g_node &far, g_node &other, const g_node &other_far) {
    const d_node *own = find_shared_distance_to(start, far);
    const d_node *theirs = find_shared_distance_to(other, other_far);
    return own && theirs && own->value_node() == theirs->value_node();
}

} // namespace sketch_solver
