/*
 * Carries one number shared by several connections through planning and solving, as a graph node
 * without geometry. During planning `resolve` watches how many links are still enabled; when one
 * is left, its connection is retired and the node resolved with it. The link order matters from
 * then on: `measure_value` and `single_free_link` take the last link as that of the giving
 * connection. `finish_solution` measures the number there, while a numeric cluster starts it in
 * `value_hook`, steps it in `shift_freedom` and hands it back to the connections through
 * `publish_value`.
 */
#include "engine/nodes/auxiliary/value_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

// An empty list answers true, so a value that has no connections finishes its solution without a
// measurement.
bool are_all_pruned(const link_list &links) {
    for (const link_end *end : links.all())
        if (end->connection()->state != PRUNED)
            return false;
    return true;
}

/// A geometry's classification depends on the other connections of its value only when they are so few that
/// it, or a small cluster around it, could hold them all. Beyond that there is no need to ask it again.
constexpr int most_connections_of_one_placement = 16;

link_end *last_of(const link_list &list) { return static_cast<link_end *>(list.last()); }

void refile_both_ends(const d_node &connection, node_list &candidates) {
    refile_node(connection.first_end->node_or_set(), candidates);
    refile_node(connection.second_end()->node_or_set(), candidates);
}

} // namespace

value_node::value_node(node_list &list, int serial_number)
    : g_node(nullptr, list, GRX_VALUE), value_links(this), serial(serial_number) {
    set_solve_state(*this, UNRESOLVED);
}

// `first()` is asked again on every pass, so the loop ends only because a removed connection takes
// its link off the list. The node itself goes last, when nothing refers to it through a link any
// more.
void value_node::remove() {
    while (const link_end *end = value_links.first())
        end->connection()->remove();
    g_node::remove();
}

// Links and equalities must be moved before `other->remove()`, since that removes every connection
// still on the links of `other`. The early return matters too: absorbing itself, the node would
// append to the very vector it iterates over and then remove itself. `other` must not be used
// after the call.
void value_node::absorb(value_node *other) {
    if (other == this)
        return;
    other->value_links.move_all_to(value_links);
    for (d_node *equality : other->equalities) {
        static_cast<equal_distance_d_node *>(equality)->set_value_node(this);
        equalities.push_back(equality);
    }
    other->remove();
}

void value_node::disable_link(d_node *connection) { connection->value_node_link()->disable_link(); }

// Counts the enabled connections whose two ends are both held. One such pair merely prescribes the
// value, so nothing happens below two. With two held pairs out of two, both connections go out of
// play as BETWEEN_FIXED; with two out of three, all three connections and the geometry at their
// ends become NOT_RESOLVABLE, because the third pair would have to follow two prescriptions.
void value_node::finish_setup() {
    int fixed_pairs = 0;
    for (const link_end *end : value_links.enabled()) {
        const d_node &connection = *end->dimension();
        fixed_pairs +=
            fixedness_of({connection.first_end_node(), connection.second_end_node()}) <= FIXEDNESS_FIXED;
    }
    if (fixed_pairs < 2)
        return;

    const bool all_are_fixed = fixed_pairs == value_links.active();
    for (const link_end *end : value_links.enabled()) {
        d_node &connection = *end->dimension();
        if (all_are_fixed) {
            connection.flags |= D_OUT_OF_PLAY;
            connection.set_state(BETWEEN_FIXED);
        } else {
            connection.set_state(NOT_RESOLVABLE);
            set_solve_state(*connection.first_end_node(), NOT_RESOLVABLE);
            set_solve_state(*connection.second_end_node(), NOT_RESOLVABLE);
        }
    }
}

// ---- Planning ----

freedom_counts value_node::freedoms_of() const {
    // The freedom lasts as long as a connection is enabled; once the last one is retired the node
    // counts none, in step with `local_solve`.
    return {.held = 0, .free = value_links.active() > 0 ? 1 : 0};
}

// `out_node` is filled in even when the answer is READINESS_NOT_LOCAL. The node is ready only
// without enabled links, and `place_locally` then merely marks it resolved, as there is no
// geometry to place.
local_readiness value_node::local_solve(g_node **out_node, bool) {
    if (out_node)
        *out_node = this;
    if (value_links.active() > 0)
        return READINESS_NOT_LOCAL;
    local_code = LOCAL_DIRECT;
    return READINESS_READY;
}

bool value_node::place_locally(node_list &resolved, node_list &, node_list &) {
    mark_resolved_into(resolved);
    return true;
}

void value_node::set_resolved(node_list &) { set_solve_state(*this, RESOLVED); }

// Four cases by enabled links: with none nothing happens, with one the node is resolved, with two
// to sixteen the geometry at both ends of each connection is filed again, and with more it is left
// alone. A repeated call on a resolved node returns at once and keeps `settled` as it is.
void value_node::resolve(node_list &candidates) {
    if (status == RESOLVED)
        return;
    settled = false;

    if (value_links.active() == 1) {
        // The giver is fetched before its link is disabled, as it could not be found at the front
        // of the list afterwards. Its ends are disabled before the geometry is filed again, so
        // that this geometry is classified without the connection.
        d_node &giver = *value_links.first()->dimension();
        giver.set_state(RESOLVED);
        disable_link(&giver);
        giver.disable_ends();
        mark_resolved_into(top_owner()->resolved_list);
        refile_both_ends(giver, candidates);
    } else if (value_links.active() <= most_connections_of_one_placement) {
        for (const link_end *end : value_links.enabled())
            refile_both_ends(*end->dimension(), candidates);
    }
}

// Demands a node that has been planned, has no enabled link left and was not settled afterwards.
// The last link is then that of the giver, and it counts as free when both ends of the giver are
// enabled or both are disabled.
link_end *value_node::single_free_link() const {
    link_end *last = last_of(value_links);
    if (!last || settled || status == UNRESOLVED || value_links.active() > 0)
        return nullptr;
    // A connection that has placed a geometry is enabled at that end alone.
    const d_node &connection = *last->dimension();
    return connection.first_end->is_enabled() == connection.second_end()->is_enabled() ? last : nullptr;
}

// ---- Solving ----

std::optional<double> value_node::solved_value() const {
    return status_is_resolved(status) ? std::optional(value) : std::nullopt;
}

bool value_node::finish_solution(const finish_options &options) {
    mark_under_defined();
    if (options.refresh)
        mark_scale_dependent();
    // With all its connections pruned the value places nothing, and their geometry may not be solved yet.
    if (are_all_pruned(value_links))
        return true;
    const std::optional<double> measured = measure_value();
    // A failed measurement keeps the previous number. The result is then true only for a node that
    // belongs to a group.
    value = measured.value_or(value);
    // A cluster that solves the value goes on from what is known of it.
    return measured || group;
}

void value_node::shift_freedom(std::span<const double> increments) { value += increments.front(); }

d_node *value_node::outside_connection(const numeric_cluster &cluster) const {
    for (const link_end *end : value_links.enabled())
        if (!cluster.has_constraint(end->connection()))
            return end->dimension();
    return nullptr;
}

d_node *value_node::link_between(const g_node *first, const g_node *second) const {
    for (const link_end *end : value_links.all())
        if (second && end->dimension()->other_end_node(first) == second)
            return end->dimension();
    return nullptr;
}

// ---- Shared distances ----

std::optional<double> d4_value_node::measure_value() const {
    // Once the node is planned, the connection that gives the value is the one that was disabled last.
    const link_end *end =
        status == UNRESOLVED || status == OVER_DEF ? value_links.first() : last_of(value_links);
    // Within an offset family the value carries a sign: a measure of 4 stays 4 when the recorded
    // side is SIDE_POSITIVE and becomes -4 otherwise. Other connections give their measure as it
    // is.
    if (const d_node *giver = end ? end->dimension() : nullptr; giver && giver->has_flag(D_OFFSET_FAMILY))
        return giver->access->offset_side == SIDE_POSITIVE ? *giver->measure(true) : -*giver->measure(true);
    return end ? end->dimension()->measure(false) : std::nullopt;
}

void d4_value_node::publish_value() {
    for (const link_end *end : value_links.all())
        if (end->connection()->cluster_record())
            end->connection()->access->set_value(value);
}

void d4_value_node::follow_sides() {
    for (const link_end *end : value_links.all()) {
        d_node &shared = *end->dimension();
        // A distance that cannot be measured counts as zero and leaves the side alone. So does a
        // negative one within the linear resolution, which keeps rounding at contact from flipping
        // sides.
        if (shared.measure(false).value_or(0.0) < -linear_resolution()) {
            shared.place();
            shared.record_chirality();
        }
    }
}

void d4_value_node::value_hook() {
    double sum = 0.0;
    int count = 0;
    // Connections outside the cluster, and those without a measure, enter neither the sum nor the
    // count: distances of 4 and 6 beside an unmeasured one give 5.
    for (const link_end *end : value_links.all()) {
        if (!end->connection()->cluster_record())
            continue;
        if (const std::optional<double> distance = end->dimension()->measure(false)) {
            sum += *distance;
            ++count;
        }
    }
    if (count > 0) // a step of a drag may leave the cluster as it is
        value = sum / count;
}

// Measures the same connection under both modes, each set only for the length of its scope. If
// either measurement fails the size counts as changed.
bool d4_value_node::size_unchanged() {
    const auto measure_in = [&](evaluation_mode mode) {
        const evaluation_mode_scope scope(mode);
        return measure_value();
    };
    const std::optional<double> final_value = measure_in(MODE_RESULT);
    const std::optional<double> trial_value = measure_in(MODE_TRIAL);
    return final_value && trial_value && std::abs(*final_value - *trial_value) < linear_resolution();
}

// Compares, for the value of each link, how many of the given links share it with how many enabled
// ones it has. Two links of a value with three enabled connections do not cover it, as the third
// can still give the number. Connections without a value link are passed over before their value
// node is used.
bool links_cover_a_value_node(const ptr_stack<link_end> &links) {
    const auto count_of = [&links](const value_node *shared) {
        return std::ranges::count_if(
            links, [shared](const link_end *end) { return end->dimension()->value_node() == shared; });
    };
    return std::ranges::any_of(links, [&](const link_end *end) {
        const d_node &connection = *end->dimension();
        return connection.value_node_link() &&
               count_of(connection.value_node()) == connection.value_node()->value_links.active();
    });
}

} // namespace sketch_solver
