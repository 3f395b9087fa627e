/*
 * Puts candidates into the merged sketch as trial nodes, solves it and offers them to the
 * application. Each edit made through the session first takes back the last solution, so
 * `is_solved_` tells whether the present graph has one and `solve` can skip needless work. The
 * problem count and the test for full definition read that solution, so they belong between a
 * solve and the next edit. While a node is on offer the application may add the same dimension,
 * and `adopt_proposal` then makes the node the application's.
 */
#include "engine/autodim/proposal_session.h"

#include "engine/base/abort_check.h"
#include "engine/base/callback_dispatch.h"
#include "engine/graph/normal_d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/interface/dimension_system_impl.h"

#include <algorithm>

namespace sketch_solver {

namespace {

// The node gets a copy of the record, so the candidate need not outlive it.
d_node &make_dimension(const candidate &entry, node_list &list) {
    auto record = std::make_unique<dimension_item>(entry.item);
    const auto [first, second, third, fourth] = entry.ends;
    switch (entry.item.type) {
    case GRX_SYMMETRIC:
        return *new symmetric_d_node(std::move(record), *first, *second, *third, &list);
    case GRX_EQUAL_DISTANCE:
        return *new equal_distance_d_node(std::move(record), *first, *second, *third, *fourth, &list);
    case GRX_NORMAL:
        return *new normal_d_node(std::move(record), *first, *second, &list, nullptr);
    default:
        return *new d_node(std::move(record), *first, *second, &list, entry.item.type);
    }
}

} // namespace

node_graph &gather_sketch(dimension_system_impl &instance) {
    instance.drop_evaluation_caches();
    node_graph &whole = *instance.merge_all_partitions();
    // This frame ends with the function; the session opens one of its own for its whole life.
    const partition_frame frame(whole);
    whole.reset_state();
    clear_evaluation_mode();
    whole.push_node_shapes();
    whole.update_connection_values_for(OPERATION_EVALUATE);
    return whole;
}

std::vector<g_node *> drawn_geometries(node_graph &partition) {
    std::vector<g_node *> geometries;
    partition.list_geometries(geometries);
    std::erase_if(geometries, [](const g_node *geometry) {
        return !geometry->is_simple_kind() || !geometry->shape->is_in_range();
    });
    // Geometries that compare equal keep the order in which the partition lists them.
    std::ranges::stable_sort(geometries,
                             [](const g_node *a, const g_node *b) { return node_compare(*a, *b); });
    return geometries;
}

// The members are initialised in the order of their declaration: the partition has to be gathered
// before `frame_` can be opened on it.
proposal_session::proposal_session(dimension_system_impl &instance, evaluation_kind kind)
    : instance_(instance), partition_(gather_sketch(instance)), frame_(partition_), kind_(kind) {
    // Set aside so that the trial solves do not use them up; the destructor puts them back.
    partition_.chirality_requests.append_all_to(chirality_requests_);
}

proposal_session::~proposal_session() {
    // Collected first, because removing a connection during the visit would change the lists being
    // walked.
    std::vector<connector *> on_trial;
    partition_.for_each_application_connection([&](connector &connection) {
        if (connection.is_on_trial())
            on_trial.push_back(&connection);
    });
    for (connector *made : on_trial)
        remove_node(*made);
    // Each removal above has cleared `is_solved_`. So the argument is true only for an
    // autodimension session that ends solved with nothing left on trial.
    partition_.end_trials(is_solved_ && kind_ == KIND_AUTODIMENSION);
    chirality_requests_.append_all_to(partition_.chirality_requests);
}

void proposal_session::begin_round(int round) {
    drop_solution();
    round_ = round;
}

bool proposal_session::solve() {
    if (!is_solved_ && !check_abort()) {
        partition_.resolve_after_trial(kind_, round_);
        // An abort during the solve leaves the flag false, so a result that was cut short never
        // counts as a solution. The poll below also covers a graph that was solved before.
        is_solved_ = !check_abort();
    }
    return is_solved_ && !check_abort();
}

void proposal_session::report_statuses() {
    partition_.report_geometry_statuses();
    partition_.report_connection_statuses();
}

void proposal_session::drop_solution() {
    partition_.end_trials(false);
    is_solved_ = false;
}

connector &proposal_session::make_node(const candidate &entry) {
    // The graph may be edited only without a solution, so this comes before the node is made.
    drop_solution();
    connector *made = nullptr;
    // No second end means a radius, which belongs in the list of r nodes.
    if (entry.ends[1]) {
        d_node &dimension = make_dimension(entry, partition_.application_d_list);
        if (!entry.ends[2])
            dimension.prepare();
        made = &dimension;
    } else {
        made = new r_node(std::make_unique<dimension_item>(entry.item), *entry.ends[0],
                          &partition_.application_r_list, entry.item.type);
    }
    made->update_value_access(true);
    for (g_node *geometry : entry.ends)
        if (geometry)
            geometry->add_reference(*made);
    return *made;
}

void proposal_session::remove_node(connector &made) {
    drop_solution();
    made.remove();
}

bool proposal_session::offer(connector &made, const candidate &entry) {
    const scoped_value proposing(instance_.doing, dimension_system_impl::activity::proposing);
    const scoped_value pending(instance_.pending_trial, &made);
    const auto [first, second, third, fourth] = entry.ends;
    if (kind_ == KIND_AUTODIMENSION)
        entry.item.report_dimension(*first, second);
    else if (third)
        entry.item.report_constraint3(*first, *second, *third);
    else
        entry.item.report_constraint(*first, *second);
    // The application may have added more during the callback. Without this, the next `solve`
    // would take the old solution for a current one.
    if (partition_.state() == STATE_NOT_EVALUATED)
        drop_solution();
    // A node still on trial was not taken. The flag is never cleared, so one refusal marks the
    // whole session.
    has_refusals_ |= made.is_on_trial();
    return !made.is_on_trial();
}

// Dimensions between fixed geometries or members of one set are no problems. With one unsolved
// dimension of the application and two on trial, this gives 3, or 1 without trials.
int proposal_session::problem_count(bool with_trials) const {
    int count = 0;
    partition_.for_each_application_connection([&](const connector &connection) {
        const d_status_code status = connection.public_status;
        count += (with_trials || !connection.is_on_trial()) && status != D_SOLVED &&
                 status != D_BETWEEN_FIXED && status != D_BETWEEN_SET_MEMBERS;
    });
    return count;
}

bool proposal_session::is_fully_defined() const {
    if (!partition_.unresolved_list.empty())
        return false;
    bool any_loose = false;
    for (const g_node *geometry : partition_.resolved_list.members<g_node>()) {
        if (geometry->is_temporary() || geometry->is_auxiliary_node())
            continue;
        if (!status_is_resolved(geometry->status))
            return false;
        any_loose = any_loose || geometry->status == UNDER_DEF;
    }
    // With nothing loose the answer is yes at once; with something loose but no balance to consult
    // it is no.
    if (!any_loose || !partition_.is_balance_computed())
        return !any_loose;
    const balance_record balance = partition_.balance_partition();
    // Geometry can be under-defined merely because the whole sketch still moves as one body. Of 10
    // freedoms with 7 constrained, the remaining 3 must be just what `balance_status` gives.
    return balance.geometry_freedoms == balance.constrained_freedoms + balance_status(balance);
}

bool adopt_proposal(connector &pending, void *application, const candidate_ends &ends) {
    const auto [first, second, third, fourth] = ends;
    // The last test fails when node and ends disagree: a radius node must come with one end, any
    // other with at least two.
    if (!application || !pending.is_on_trial() || fourth || pending.is_r_node() != !second)
        return false;

    const dimension_type_code type = frustum::dimension_type(application);
    if (type != pending.access->type)
        return false;
    // A temporary view of the application's dimension, whose flags and value must be read before
    // the comparison.
    dimension_value_access theirs(application, nullptr, type, first->shape.get(),
                                  second ? second->shape.get() : nullptr);
    theirs.init_flags();
    theirs.refresh(true);
    const bool matches = second ? pending.as_d_node()->matches_dimension(theirs, first, second, third)
                                : pending.as_r_node()->matches_radius(theirs, first);
    // Without a match `pending` stays on trial, unchanged.
    if (matches)
        pending.access->adopt(application);
    return matches;
}

} // namespace sketch_solver
