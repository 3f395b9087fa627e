/*
 * Runs evaluations, moves, drags and undos over the partitions of a system and sums up their
 * outcomes in one answer. An evaluation first deals the geometry out to partitions, then gives
 * each its slice of the request and solves them one after another in solve_partitions. Solutions
 * go to the application only after the last partition has been solved, so an abort on the way
 * sends out none. When preparation shows that the partitions are wrongly divided, GRX_NOT_EVAL
 * makes the operation call itself again from the start. Two caches count repeated calls with equal
 * arguments, which lets later calls leave out partitions they do not concern.
 */
#include "engine/base/abort_check.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/evaluation/partitioning.h"
#include "engine/graph/d_node.h"
#include "engine/graph/patterned_d_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/solution_reports.h"

#include <algorithm>
#include <functional>
#include <ranges>

namespace sketch_solver {

namespace {

/// From this call on, a repeated operation leaves alone the partitions that it has nothing to do with. The
/// first two bring all of them to the same state, so that an undo finds them in step.
constexpr int first_selective_call = 3;

int count_of(geometry_list listed) { return static_cast<int>(listed.size()); }

/// An order is a stack: the partitions are prepared and finished from its last one.
template <class Step>
void for_each_backwards(const std::vector<node_graph *> &order, Step step) {
    // Each step runs under the frame of its partition. std::invoke accepts member functions of
    // node_graph as well as lambdas.
    for (node_graph *partition : order | std::views::reverse) {
        const partition_frame frame(*partition);
        std::invoke(step, *partition);
    }
}

void read_geometry(const std::vector<node_graph *> &order) {
    for_each_backwards(order, &node_graph::push_node_shapes);
}

// Two full passes: value access is finished in all partitions before the first of them sends its
// solution.
void hand_over_solutions(const std::vector<node_graph *> &order) {
    for_each_backwards(order, &node_graph::finish_value_access);
    for_each_backwards(order, &node_graph::send_solution);
}

// The application hears the statuses of all geometry before that of any connection, across
// partitions too.
void report_statuses(const std::vector<node_graph *> &order) {
    for_each_backwards(order, &node_graph::report_geometry_statuses);
    for_each_backwards(order, &node_graph::report_connection_statuses);
}

/// Whether it holds as the geometry lies now, which an older plan may have led to another side.
bool holds_as_drawn(connector &connection) {
    // Patterned dimensions have a test of their own and do not reach the attempt with another
    // chirality below.
    d_node *dimension = connection.as_d_node();
    if (dimension && dimension->type == GRX_PATTERNED)
        return static_cast<patterned_d_node *>(dimension)->holds_by_known_step();
    if (connection.check_satisfied())
        return true;
    if (!dimension)
        return false;
    // The planned side is put aside, the side on which the geometry lies now is tried, and the
    // plan is restored, so asking leaves the dimension as it was.
    const side_code planned = dimension->chirality();
    dimension->record_chirality();
    const bool holds = dimension->check_satisfied();
    dimension->set_chirality(planned);
    return holds;
}

/// The statuses that an undo brings back know nothing of geometry that the application has redrawn since, or
/// derives from other geometry by now, nor of a value that keeps changing.
void withdraw_outdated_statuses(node_graph &partition) {
    partition.for_each_geometry([](g_node &geometry) {
        if (spline_g_node *spline = geometry.as_spline())
            spline->withdraw_outdated_statuses();
    });
    // Only a status of solved can be withdrawn, and it becomes unknown; other statuses stay as the
    // undo left them.
    partition.for_each_application_connection([](connector &connection) {
        if (connection.public_status == D_SOLVED && !holds_as_drawn(connection))
            connection.public_status = D_UNKNOWN;
    });
}

/// False when the solution of the current partition needs a callback that the application does not have. Half
/// a solution must not go out, and one that has not gone out must not count as solved.
bool can_hand_over_solution(node_graph &partition) {
    // Reads the callbacks of the current context, so the caller must have opened a frame on
    // `partition`. With all four callbacks present, the geometries need not be looked at.
    const frustum_functions &table = current_context().callbacks;
    if (table.transform && table.set_radius && table.set_major_radius && table.set_minor_radius)
        return true;
    // Temporary geometry is passed over. A single shape that cannot be reported makes the whole
    // partition fail.
    bool is_possible = true;
    partition.for_each_geometry([&is_possible](const g_node &geometry) {
        is_possible = is_possible && (geometry.is_temporary() || can_report_solved_geometry(*geometry.shape));
    });
    return is_possible;
}

/// Counts this call in `cache`, which starts anew when the arguments differ from those that it has seen.
template <class Cache, class... Arguments>
int count_call(std::optional<Cache> &cache, Arguments... arguments) {
    // Three equal calls count 1, 2, 3, and further ones stay at 3, so the counter cannot overflow.
    // A call with other arguments counts as 1 again.
    if (!cache || !cache->same_arguments(arguments...))
        cache.emplace(arguments...);
    return cache->calls = std::min(cache->calls + 1, first_selective_call);
}

bool has_marked_changes(const node_graph *partition) {
    // Neither "none" nor "unknown" counts as a change that has been marked.
    return partition->changes() != CHANGES_NONE && partition->changes() != CHANGES_UNKNOWN;
}

drag_outcome drag_partition(node_graph &partition, listed_geometries listed, const drag_call &call) {
    // Three of the forms return from within the switch. The old typed form leaves it and goes to
    // the core with settings that carry only the request and the mode.
    switch (call.form) {
    case drag_call::whole_motion:
        return partition.dynamic_evaluate(listed, call.request, call.mode);
    case drag_call::old_one_matrix:
        // This form reads just the first matrix, so `call.matrices` must not be null here.
        return partition.transform_and_evaluate_mode(listed, *call.matrices, call.request, call.mode);
    case drag_call::old_untyped:
        return partition.transform_and_evaluate(listed, call.request, call.mode);
    case drag_call::old_typed:
        break;
    }
    drag_settings settings;
    settings.request = call.request;
    settings.mode = call.mode;
    return partition.dynamic_evaluate_core(listed, settings);
}

m_and_e_result worse_of(m_and_e_result first, m_and_e_result second) {
    // Goes through the results from the worst upwards, so the first match is the worse one. Solved
    // and solved exactly give solved; exact remains only when both are exact.
    for (const m_and_e_result result : {GRX_M_AND_E_ABORTED, GRX_M_AND_E_FAILED, GRX_M_AND_E_SOLVED})
        if (first == result || second == result)
            return result;
    return GRX_M_AND_E_SOLVED_EXACTLY;
}

} // namespace

// The pointers do not own the partitions and hold only until these are dealt out again, so callers
// make the list after begin_evaluation.
dimension_system_impl::partition_order dimension_system_impl::list_partitions() const {
    partition_order order;
    order.reserve(static_cast<std::size_t>(partitions.count()));
    for (node_graph *partition : partitions.members<node_graph>())
        order.push_back(partition);
    return order;
}

/// False when the application aborts. The operation counts as aborted until it has come to its end.
bool dimension_system_impl::begin_evaluation() {
    // Set first, so that each early return leaves the operation recorded as aborted;
    // solve_partitions overwrites it on success.
    last_evaluation_type = GRX_EVAL_ABORTED;
    if (check_abort(true))
        return false;
    // May change which partitions exist and what they hold. Requests and lists of partitions have
    // to be built after this.
    repartition(*this);
    return !check_abort();
}

// The shapes of all partitions are read before the first connection value is brought up to date.
void dimension_system_impl::prepare_partitions(const partition_order &order, evaluation_operation operation) {
    read_geometry(order);
    for_each_backwards(order,
                       [=](node_graph &partition) { partition.update_connection_values_for(operation); });
}

void dimension_system_impl::finish_partitions(const partition_order &order) {
    // All geometry has moved before the application hears of any status.
    hand_over_solutions(order);
    report_statuses(order);
    // Reads the shapes once more, after the application has been sent its solutions and statuses.
    read_geometry(order);
}

/// The application does not get these solutions, so no partition may go on believing in its own.
evaluation_type dimension_system_impl::abandon(const partition_order &solved) {
    // `solved` must include the partition that was being solved when the operation stopped.
    // Dropping the caches makes the next call count from one, so it will not leave partitions out
    // on the strength of abandoned results.
    for_each_backwards(solved, &node_graph::abandon_evaluation);
    drop_evaluation_caches();
    return GRX_EVAL_ABORTED;
}

/// Queues the partitions in which an unusable number stands beside unrelated geometry; answers whether there
/// were any. Dealing them out again parts the two.
bool dimension_system_impl::queue_spoilt_partitions(const partition_order &order) {
    // Walks on after a find, so that one restart deals with all such partitions. One that is not
    // shared is left alone, since there is nothing in it to part.
    bool any_queued = false;
    for_each_backwards(order, [&](node_graph &partition) {
        if (partition.is_shared && !partition.has_usable_input()) {
            queue_partition(&partition);
            any_queued = true;
        }
    });
    return any_queued;
}

/// The application may answer a direction line that it has not named before, and that lies in another
/// partition. Queues both, which brings the two together; answers whether there were any.
bool dimension_system_impl::queue_parted_directions(const partition_order &order) {
    bool any_queued = false;
    for (node_graph *partition : order)
        partition->for_each_application_connection([&](connector &connection) {
            const d_node *dimension = connection.as_d_node();
            g_node *line = dimension ? dimension->distance_direction().line : nullptr;
            // Nothing to do without a line, or when the line already has a version beside the
            // dimension.
            if (!line || line->version_in(partition))
                return;
            queue_partition(partition);
            // Starts from the representative, so that the partitions of the line and of all its
            // copies are queued, not just that of the version named.
            queue_partitions_of(*line->representative());
            any_queued = true;
        });
    return any_queued;
}

/// `solve` answers whether it could use the partition's old plan, as the `skipped` ones are taken to have
/// done. GRX_NOT_EVAL: the partitions have to be dealt out anew, and the operation to start over.
template <class Core>
evaluation_type dimension_system_impl::solve_partitions(const partition_order &order,
                                                        evaluation_operation operation,
                                                        snapshot_occasion occasion, bool any_listed,
                                                        Core solve, int skipped) {
    // End weighting is switched off while geometry is listed, and gets its old value back on every
    // way out.
    const scoped_value weighting(end_weighting, end_weighting && !any_listed);
    prepare_partitions(order, operation);
    // Nothing has been solved or sent yet, so starting over is still possible. If directions are
    // found parted, the spoilt partitions are not looked at until the next attempt.
    if (queue_parted_directions(order) || queue_spoilt_partitions(order)) {
        drop_evaluation_caches();
        return GRX_NOT_EVAL;
    }

    // Only the order of solving is turned round. With `order` {A, B, C}, preparing and finishing
    // go C, B, A in either case; a plain evaluation solves A, B, C, but a re-evaluation or a drag
    // solves C, B, A.
    partition_order solving = order;
    if (operation == OPERATION_RE_EVALUATE || operation == OPERATION_DYNAMIC_EVALUATE)
        std::ranges::reverse(solving);
    // Created after the preparation and before the first solve; its end is written once the
    // results have been handed over.
    const snapshot_pair snapshots(*this, occasion);
    int incremental = skipped;
    for (auto next = solving.begin(); next != solving.end(); ++next) {
        const partition_frame frame(**next);
        incremental += solve(**next) ? 1 : 0;
        // Gives up the partitions from the first up to and including this one; the rest have not
        // been solved. No solution has gone out at this point.
        if (check_abort() || !can_hand_over_solution(**next))
            return abandon({solving.begin(), next + 1});
    }
    finish_partitions(order);
    snapshots.write_end();
    // By now all partitions have been solved, so a throw noted in the context gives up all of
    // them.
    if (context.thrown)
        return abandon(order);

    // With 2 skipped and 3 solved, of which 1 used its old plan, 3 of 5 are incremental, which is
    // partial; if all 3 did, 5 of 5 is full. No old plan used, or no partitions at all, counts as
    // a full evaluation.
    const int evaluated = skipped + static_cast<int>(order.size());
    if (incremental == 0)
        return last_evaluation_type = GRX_FULL_EVAL;
    return last_evaluation_type =
               incremental < evaluated ? GRX_PARTIALLY_INCREMENTAL_EVAL : GRX_FULLY_INCREMENTAL_EVAL;
}

// Solves all partitions from scratch. `solve` answers false each time, so a successful run reports
// a full evaluation.
evaluation_type dimension_system_impl::evaluate(geometry_list listed, solve_mode mode) {
    drop_evaluation_caches();
    if (!begin_evaluation())
        return GRX_EVAL_ABORTED;

    const evaluation_request request(count_of(listed), listed.data());
    const auto solve = [&](node_graph &partition) {
        partition.evaluate(request.slice(partition), mode);
        return false;
    };
    const evaluation_type type = solve_partitions(list_partitions(), OPERATION_EVALUATE,
                                                  snapshot_occasion::evaluate, !listed.empty(), solve);
    return type == GRX_NOT_EVAL ? evaluate(listed, mode) : type;
}

evaluation_type dimension_system_impl::re_evaluate(geometry_list listed, bool incremental, solve_mode mode) {
    // Only the cache for drags is reset. The one for re-evaluations must survive, or repeated
    // calls could not be counted.
    dynamic_evaluate_cache_.reset();
    if (!begin_evaluation())
        return GRX_EVAL_ABORTED;

    // An application that marks its changes is trusted to have marked all of them.
    partition_order order = list_partitions();
    // solve_partitions turns the order round again, so the partitions are solved in the order of
    // the list and prepared against it.
    std::ranges::reverse(order);
    int skipped = 0;
    // count_call stands first so that the call is counted even when nothing is marked. From the
    // third equal call on, partitions at rest are taken out, and their number goes on to be
    // counted as incremental.
    if (count_call(re_evaluate_cache_, incremental, mode) >= first_selective_call &&
        std::ranges::any_of(order, has_marked_changes))
        skipped = static_cast<int>(std::erase_if(order, std::mem_fn(&node_graph::is_at_rest)));

    const evaluation_request request(count_of(listed), listed.data());
    // Asks only the partitions that are left, so geometry listed in a skipped one does not switch
    // off the end weighting.
    const bool any_listed = std::ranges::any_of(
        order, [&](const node_graph *partition) { return !request.slice(*partition).empty(); });
    const auto solve = [&](node_graph &partition) {
        return partition.re_evaluate_entry(request.slice(partition), incremental, mode);
    };
    const evaluation_type type = solve_partitions(order, OPERATION_RE_EVALUATE,
                                                  snapshot_occasion::re_evaluate, any_listed, solve, skipped);
    // A restart has dropped the caches, so the repeated call counts as the first and skips
    // nothing.
    return type == GRX_NOT_EVAL ? re_evaluate(listed, incremental, mode) : type;
}

// Drops both caches and counts no calls, so unlike re_evaluate it goes through all the partitions
// each time.
evaluation_type dimension_system_impl::old_re_evaluate(geometry_list listed, bool incremental,
                                                       solve_mode mode) {
    drop_evaluation_caches();
    if (!begin_evaluation())
        return GRX_EVAL_ABORTED;

    const evaluation_request request(count_of(listed), listed.data());
    const auto solve = [&](node_graph &partition) {
        return partition.re_evaluate(request.slice(partition), incremental, mode, false);
    };
    const evaluation_type type = solve_partitions(list_partitions(), OPERATION_OLD_RE_EVALUATE,
                                                  snapshot_occasion::re_evaluate, !listed.empty(), solve);
    return type == GRX_NOT_EVAL ? old_re_evaluate(listed, incremental, mode) : type;
}

m_and_e_result dimension_system_impl::move_and_evaluate(geometry_list listed, const double *const *matrices,
                                                        const double *values_1, const double *values_2,
                                                        solve_mode mode) {
    drop_evaluation_caches();
    if (!begin_evaluation())
        return GRX_M_AND_E_ABORTED;

    // Comes after the dealing out, which decides where copies lie, and before the request and the
    // list of partitions are made from the result.
    unite_with_copies(listed);
    const move_request request(count_of(listed), listed.data(), matrices, values_1, values_2);
    // Starts at the best result and can only get worse with each partition.
    m_and_e_result result = GRX_M_AND_E_SOLVED_EXACTLY;
    const auto solve = [&](node_graph &partition) {
        result = worse_of(result, partition.move_and_evaluate_core(request.slice(partition), mode));
        return false;
    };
    const evaluation_type type = solve_partitions(list_partitions(), OPERATION_EVALUATE,
                                                  snapshot_occasion::move, !listed.empty(), solve);
    // The repeated call starts with a fresh result and the same arguments.
    if (type == GRX_NOT_EVAL)
        return move_and_evaluate(listed, matrices, values_1, values_2, mode);
    // An abort overrides whatever the partitions solved before it have reported.
    return type == GRX_EVAL_ABORTED ? GRX_M_AND_E_ABORTED : result;
}

drag_report dimension_system_impl::drag(const drag_call &call) {
    // Only this form counts its calls and can be selective; the older forms go through all
    // partitions that are not empty.
    const bool is_whole_motion = call.form == drag_call::whole_motion;
    if (is_whole_motion)
        re_evaluate_cache_.reset();
    if (!begin_evaluation())
        return {};

    unite_with_copies(call.listed);
    const int count = count_of(call.listed);
    // The single matrix of the old form is not an array per geometry, so the request gets null and
    // drag_partition reads the matrix itself.
    const dynamic_request request(count, call.listed.data(),
                                  call.form == drag_call::old_one_matrix ? nullptr : call.matrices,
                                  call.values, call.types);
    // The listed geometries are compared by the address of their array. The `&&` keeps the older
    // forms from touching the cache.
    const bool is_selective =
        is_whole_motion && count_call(dynamic_evaluate_cache_, count, call.listed.data(), call.types,
                                      call.request, call.mode) >= first_selective_call;
    // A selective drag takes only the partitions that the request names; the others are neither
    // prepared nor solved.
    partition_order order = is_selective ? request.partitions() : list_partitions();
    std::erase_if(order, std::mem_fn(&node_graph::is_empty));

    if (is_selective)
        for (node_graph *partition : order)
            partition->narrow_to_drag(request.slice(*partition),
                                      {.request = call.request, .mode = call.mode, .full_preparation = true});

    bool failed = false;
    const auto solve = [&](node_graph &partition) {
        const drag_outcome outcome = drag_partition(partition, request.slice(partition), call);
        // Once a partition has failed, the drag stays failed, though the remaining partitions are
        // still solved.
        failed = failed || outcome.result == GRX_DRAG_FAILED;
        return outcome.incremental;
    };
    const evaluation_type type =
        solve_partitions(order, is_whole_motion ? OPERATION_DYNAMIC_EVALUATE : OPERATION_OLD_TRANSFORM,
                         snapshot_occasion::drag, count > 0, solve);
    // Undoes the narrowing whatever the outcome, and has to come before a restart, which lists and
    // prepares the partitions anew.
    std::ranges::for_each(order, &node_graph::widen);
    if (type == GRX_NOT_EVAL)
        return drag(call);
    return {type, failed || type == GRX_EVAL_ABORTED ? GRX_DRAG_FAILED : GRX_DRAG_SUCCEEDED};
}

void dimension_system_impl::undo_evaluation(undo_mode mode) {
    partition_order order = list_partitions();
    // Partitions that are not evaluated or only re-evaluated are left out of an undo to the
    // previous state.
    if (mode == GRX_UNDO_TO_PREVIOUS)
        std::erase_if(order, [](const node_graph *partition) {
            return partition->state() == STATE_NOT_EVALUATED || partition->state() == STATE_RE_EVALUATED;
        });

    // The order of steps matters: the undone geometry goes out and is read back first, then
    // statuses are tested against it, and only those that still hold are reported. The caches go
    // last, as their counts refer to the state before the undo.
    prepare_partitions(order, OPERATION_UNDO);
    for_each_backwards(order, [mode](node_graph &partition) { partition.undo_partition(mode); });
    hand_over_solutions(order);
    read_geometry(order);
    for_each_backwards(order, withdraw_outdated_statuses);
    report_statuses(order);
    drop_evaluation_caches();
}

std::optional<balance_record> dimension_system_impl::constraint_balance() {
    drop_evaluation_caches();
    if (check_abort(true))
        return std::nullopt;
    // The partitions are dealt out again only if at least one has no balance computed yet.
    if (!std::ranges::all_of(list_partitions(), &node_graph::is_balance_computed)) {
        repartition(*this);
        if (check_abort())
            return std::nullopt;
    }

    // An abort before this point answers nothing; one during the count ends it and returns the sum
    // of the partitions counted so far, without the interrupted one.
    balance_record total;
    for (node_graph *partition : partitions.members<node_graph>()) {
        const partition_frame frame(*partition);
        const balance_record counted = partition->balance_partition();
        if (check_abort())
            break;
        total.add(counted);
    }
    return total;
}

chirality_result dimension_system_impl::change_chirality(d_node &d, g_node *g1, g_node *g2) {
    node_graph &partition = partition_of(d);
    // Swaps each geometry for its version beside the dimension. Without such a version the
    // geometry itself is passed on, and null stays null.
    const auto version_beside = [&partition](g_node *geometry) {
        g_node *version = geometry ? geometry->version_in(&partition) : nullptr;
        return version ? version : geometry;
    };
    const partition_frame frame(partition);
    return partition.change_chirality(d, version_beside(g1), version_beside(g2));
}

// Marks the geometry and each of its split copies, every one under the frame of its own partition;
// otherwise a partition that holds only a copy would not learn of the change.
void dimension_system_impl::changed_g(g_node &g, changed_mode mode) {
    const auto mark = [mode](g_node &version) {
        node_graph &partition = partition_of(version);
        const partition_frame frame(partition);
        partition.mark_changed(version, mode);
    };
    mark(g);
    for (g_node *copy : g.split_copies)
        mark(*copy);
}

} // namespace sketch_solver
