/*
 * Adds, erases, moves and fixes the geometries and dimensions of a system whose graph is divided
 * over several partitions. An addition with several ends first brings the partitions of its ends
 * into one, swaps the ends for their versions there, and then adds the dimension under that
 * partition's frame. While a trial is pending, a new dimension or radius takes over that trial
 * instead of being built. Changes that may let a partition fall apart, or tie others together,
 * queue the partitions concerned for later redistribution. Outside the pending route, the
 * evaluation caches are dropped before the graph changes.
 */
#include "engine/autodim/proposal_session.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/splitting/node_version_set.h"

namespace sketch_solver {

namespace {

bool has_finite_value(const connector &connection) { return std::isfinite(connection.access->value()); }

/// Without the line it would be solved as a plain distance, which is not what was asked for.
bool lacks_its_direction_line(const d_node &dimension) {
    const measuring_direction &asked = dimension.access->directed_data();
    // A fixed direction passes without a line; the other directed kinds need one to measure along
    // or across.
    return asked.is_directed() && asked.kind != GRX_FIXED_DIRECTION && !asked.line;
}

} // namespace

// Merges the partitions that hold the ends and writes the versions found in the merged one back
// into `geometries`. Callers must go on with the array, not with the references they were given,
// since those may belong to another partition.
node_graph &dimension_system_impl::bring_together(std::array<g_node *, 4> &geometries) {
    const node_version_set versions(geometries[0], geometries[1], geometries[2], geometries[3]);
    std::array<node_graph *, 4> holders{};
    // The ends must fill the array from the front: the loop stops at the first null. For two ends,
    // `holders` becomes {P1, P2, null, null}.
    for (std::size_t i = 0; i < geometries.size() && geometries[i]; ++i)
        holders[i] = &partition_of(*versions.version_of(geometries[i]));

    // Merging folds copies of fixed lines, so the versions are looked up again.
    node_graph &merged = *merge_partitions(holders[0], holders[1], holders[2], holders[3]);
    for (g_node *&geometry : geometries)
        if (geometry)
            geometry = geometry->version_in(&merged);
    return merged;
}

// Copies of one geometry may lie in different partitions, so queueing the partition of `g` alone
// would miss some.
void dimension_system_impl::queue_partitions_of(g_node &g) {
    queue_partition(&partition_of(g));
    for (const g_node *copy : g.split_copies)
        queue_partition(&partition_of(*copy));
}

// Needs a pending trial. On success the trial is handed to the caller and `pending_trial` is
// cleared; on refusal the caller gets null and the trial stays pending.
connector *dimension_system_impl::adopt_pending(void *application, const std::array<g_node *, 4> &ends) {
    const partition_frame frame(partition_of(*pending_trial));
    return adopt_proposal(*pending_trial, application, ends) ? std::exchange(pending_trial, nullptr)
                                                             : nullptr;
}

// New geometry starts in the main partition, as it is not yet connected to anything.
g_node *dimension_system_impl::add_g(void *application) {
    drop_evaluation_caches();
    const partition_frame frame(*main_graph);
    g_node *added = main_graph->add_g(application);
    if (!added || added->is_auxiliary_node() || added->shape->is_finite())
        return added;
    // A shape with unusable numbers is taken out again, so the caller sees null and the graph
    // keeps no trace of it. Auxiliary nodes are exempt from this test.
    main_graph->erase_g(*added);
    return nullptr;
}

// The offset joins the partition of its parent, so nothing needs merging. An offset distance that
// is infinite or not a number undoes the addition.
g_node *dimension_system_impl::add_offset_g(void *application, g_node &parent) {
    drop_evaluation_caches();
    node_graph &partition = partition_of(parent);
    const partition_frame frame(partition);
    g_node *added = partition.add_offset_g(application, parent);
    if (!added || std::isfinite(added->shape->offset_distance()))
        return added;
    partition.erase_g(*added);
    return nullptr;
}

d_node *dimension_system_impl::add_d(void *application, g_node &g1, g_node &g2) {
    // This return comes before the caches are dropped and before any partitions are merged.
    if (pending_trial)
        return static_cast<d_node *>(adopt_pending(application, {&g1, &g2}));
    drop_evaluation_caches();
    std::array<g_node *, 4> ends{&g1, &g2};
    node_graph &partition = bring_together(ends);
    const partition_frame frame(partition);
    d_node *added = partition.add_d(application, *ends[0], *ends[1]);
    // The value and the direction can be judged only on the finished node. A refusal removes the
    // node, but the partitions stay merged.
    if (added && (!has_finite_value(*added) || lacks_its_direction_line(*added))) {
        partition.erase_d(*added);
        return nullptr;
    }

    // A distance measured along or across a line is solved together with that line.
    if (g_node *line = added ? added->distance_direction().line : nullptr) {
        // Null means that the line has no version in this partition, and only then is a merge
        // needed.
        g_node *beside = line->version_in(&partition);
        if (!beside)
            merge_partitions(&partition, &partition_of(*line));
    }
    return added;
}

g_node *dimension_system_impl::add_pattern(void *application, g_node &defining) {
    drop_evaluation_caches();
    node_graph &partition = partition_of(defining);
    const partition_frame frame(partition);
    return partition.add_pattern(application, defining);
}

d_node *dimension_system_impl::add_d3(void *application, g_node &g1, g_node &g2, g_node &g3) {
    if (pending_trial)
        return static_cast<d_node *>(adopt_pending(application, {&g1, &g2, &g3}));
    drop_evaluation_caches();
    // The fourth slot is left null, which is where bring_together stops.
    std::array<g_node *, 4> ends{&g1, &g2, &g3};
    node_graph &partition = bring_together(ends);
    const partition_frame frame(partition);
    return partition.add_d3(application, *ends[0], *ends[1], *ends[2]);
}

d_node *dimension_system_impl::add_d4(void *application, g_node &g1, g_node &g2, g_node &g3, g_node &g4) {
    if (pending_trial)
        return static_cast<d_node *>(adopt_pending(application, {&g1, &g2, &g3, &g4}));
    drop_evaluation_caches();
    std::array<g_node *, 4> ends{&g1, &g2, &g3, &g4};
    node_graph &partition = bring_together(ends);
    const partition_frame frame(partition);
    return partition.add_d4(application, *ends[0], *ends[1], *ends[2], *ends[3]);
}

// A radius concerns a single geometry, so no partitions are merged. As in add_d, a value that is
// not finite takes the new node out again.
r_node *dimension_system_impl::add_r(void *application, g_node &g) {
    if (pending_trial)
        return static_cast<r_node *>(adopt_pending(application, {&g}));
    drop_evaluation_caches();
    node_graph &partition = partition_of(g);
    const partition_frame frame(partition);
    r_node *added = partition.add_r(application, g);
    if (!added || has_finite_value(*added))
        return added;
    partition.erase_r(*added);
    return nullptr;
}

// Erases the copies of `g` before `g` itself, each under the frame of its own partition. The
// partitions are queued first, while the nodes can still be asked where they lie.
void dimension_system_impl::erase_g(g_node &g) {
    drop_evaluation_caches();
    queue_partitions_of(g);
    const auto erase = [](g_node &version) {
        node_graph &partition = partition_of(version);
        const partition_frame frame(partition);
        partition.erase_g(version);
    };
    // The loop ends only because erasing a copy also takes it off `split_copies`.
    while (!g.split_copies.empty())
        erase(*g.split_copies.back());
    erase(g);
}

void dimension_system_impl::erase_d(d_node &d) {
    drop_evaluation_caches();
    node_graph &partition = partition_of(d);
    // Has to come before the erasure, after which `d` can no longer be used.
    queue_partition(&partition);
    const partition_frame frame(partition);
    partition.erase_d(d);
}

// add_r ties no geometries together, so removing its node parts none, and unlike in erase_d the
// partition is not queued.
void dimension_system_impl::erase_r(r_node &r) {
    drop_evaluation_caches();
    node_graph &partition = partition_of(r);
    const partition_frame frame(partition);
    partition.erase_r(r);
}

// Answers true at once when `g` is already in `set`. A null `set` takes `g` out of its set, and
// then nothing is merged.
bool dimension_system_impl::move_to_set(g_node &g, g_node *set) {
    drop_evaluation_caches();
    if (g.owning_set() == set)
        return true;
    if (set) {
        // A fixed line in a set couples all that touches it, so its copies come home.
        merge_partitions(&partition_of(*set), &partition_of(g));
        // Each merge must fold at least one copy into `g`, or the loop would not end.
        while (!g.split_copies.empty())
            merge_partitions(&partition_of(g), &partition_of(*g.split_copies.back()));
    }
    // Looked up only now, because the merges above may have changed the partition that holds `g`.
    node_graph &partition = partition_of(g);
    queue_partition(&partition);
    const partition_frame frame(partition);
    return partition.move_to_set(g, set);
}

void dimension_system_impl::fix(g_node &g) {
    drop_evaluation_caches();
    // Reads the state before toggle_fix changes it, so a fixed `g` here is one about to be freed.
    // In the other case the count avoids needless queueing: with five partitions and three
    // pending, 4 < 5 queues them all; with four pending, or with a single partition, nothing is
    // added.
    if (g.is_plainly_fixed()) {
        // A freed line ties together all that was solved apart on its copies.
        queue_partitions_of(g);
    } else if (std::ssize(pending_partitions) + 1 < partitions.count()) {
        // Newly fixed geometry may turn out to be related to fixed geometry anywhere.
        for (node_graph *partition : partitions.members<node_graph>())
            queue_partition(partition);
    }
    node_graph &partition = partition_of(g);
    const partition_frame frame(partition);
    partition.toggle_fix(g);
}

void dimension_system_impl::freeze(g_node &g) {
    drop_evaluation_caches();
    // As in fix, the state must be read before it changes. Geometry that is not plainly fixed yet
    // queues nothing here.
    if (g.is_plainly_fixed())
        queue_partitions_of(g);
    node_graph &partition = partition_of(g);
    const partition_frame frame(partition);
    partition.freeze(g);
}

} // namespace sketch_solver
