// The entries that solve, drag and undo.

#include "engine/evaluation/node_graph.h"
#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/interface/api_call.h"
#include "engine/interface/dimension_system.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>

namespace sketch_solver {

namespace {

using node_array = small_array<g_node *>;

bool is_valid(solve_mode mode) {
    return mode >= GRX_MINIMUM_MOVE_SOLVE && mode <= GRX_WEIGHTED_STANDARD_SOLVE;
}
bool is_valid(changed_mode mode) {
    return mode == CHANGED_UNTIL_RE_EVALUATE || mode == CHANGED_UNTIL_EVALUATE;
}
bool is_valid(undo_mode mode) { return mode == GRX_UNDO_TO_INITIAL || mode == GRX_UNDO_TO_PREVIOUS; }
bool is_valid(drag_request request) { return request == GRX_DRAG_POSSIBLE || request == GRX_DRAG_SPECIFIC; }
bool is_valid(drag_type type) { return type >= GRX_DT_GENERAL && type <= GRX_DT_MINOR_RADIUS; }

/// No matrix stands for no motion.
bool is_motion(const double *matrix) {
    if (!matrix)
        return true;
    const transform motion = transform::from_matrix(matrix);
    return motion.is_finite() && is_in_range(motion.translation) &&
           vector2{motion.cosine, motion.sine}.length() > epsilon;
}

bool are_motions(const double *const *matrices, int count) {
    return !matrices || std::all_of(matrices, matrices + count, is_motion);
}

/// Entries that nothing will read may be left uninitialised by the caller.
template <class IsRead>
bool are_in_range(const double *values, int count, IsRead is_read) {
    for (int i = 0; values && i < count; ++i)
        if (is_read(i) && !is_in_range(values[i]))
            return false;
    return true;
}

/// The listed geometries of a solve; empty when the call is to be refused.
std::optional<node_array> resolve_list(const api_call &call, int count, g_node *const *handles,
                                       solve_mode mode) {
    if (!call.admitted() || !is_valid(mode) || count < 0 || (count > 0 && !handles))
        return std::nullopt;
    node_array nodes(count);
    std::transform(handles, handles + count, nodes.begin(),
                   [&](g_node *handle) { return call.node_of(handle); });
    if (nodes.contains(nullptr))
        return std::nullopt;
    return nodes;
}

auto drag_result_output(const int *result) {
    return custom_output{result, [=](journal_line &line, const auto &) {
                             line.write_item("&").no_separator() << static_cast<drag_result>(*result);
                         }};
}

/// The common body of all forms of dragging. `drag` lacks its geometries and their types.
evaluation_type run_drag(dimension_system_impl &impl, drag_call drag, int count, g_node *const *handles,
                         const int *type_codes, int *result) {
    const auto call = api_call::change(impl);
    if (result)
        *result = GRX_DRAG_FAILED;
    const auto nodes = resolve_list(call, count, handles, drag.mode);
    if (!nodes || !is_valid(drag.request))
        return GRX_NOT_EVAL;

    small_array<drag_type> types;
    for (int i = 0; type_codes && i < count; ++i)
        types.push_back(static_cast<drag_type>(type_codes[i]));
    const auto has_value = [&](int i) {
        return (*nodes)[i]->size_value_count() > 0 && (!type_codes || types[i] >= GRX_DT_RADIUS);
    };
    if (!std::ranges::all_of(types, [](drag_type type) { return is_valid(type); }) ||
        !are_motions(drag.matrices, drag.form == drag_call::old_one_matrix ? 1 : count) ||
        !are_in_range(drag.values, count, has_value))
        return GRX_NOT_EVAL;

    drag.listed = *nodes;
    drag.types = type_codes ? types.data() : nullptr;
    const drag_report report = impl.drag(drag);
    if (result)
        *result = report.result;
    return report.type;
}

/// Runs `operation (partition, node)` in the frame of the node's partition, unless the call is refused.
template <class Node, class Operation>
void change_partition_of(dimension_system_impl &impl, Node *handle, Operation operation) {
    const auto call = api_call::change(impl);
    if (Node *member = call.node_of(handle)) {
        node_graph &partition = partition_of(*member);
        const partition_frame frame(partition);
        operation(partition, *member);
    }
}

void reset_partition(node_graph &partition, const node &) { partition.reset_state(); }

} // namespace

evaluation_type dimension_system::evaluate(int count, g_node *const *nodes, solve_mode mode) {
    return operation(*impl_, "GRX_evaluate", count, array_of(nodes, count), mode).run([&] {
        const auto call = api_call::change(*impl_);
        const auto listed = resolve_list(call, count, nodes, mode);
        return listed ? impl_->evaluate(*listed, mode) : GRX_NOT_EVAL;
    });
}

evaluation_type dimension_system::re_evaluate(int count, g_node *const *nodes, bool incremental,
                                              solve_mode mode) {
    return operation(*impl_, "GRX_re_evaluate", count, array_of(nodes, count), incremental, mode).run([&] {
        const auto call = api_call::change(*impl_);
        const auto listed = resolve_list(call, count, nodes, mode);
        return listed ? impl_->re_evaluate(*listed, incremental, mode) : GRX_NOT_EVAL;
    });
}

bool dimension_system::old_re_evaluate(int count, g_node *const *nodes, bool incremental, solve_mode mode) {
    return operation(*impl_, "GRX_old_re_evaluate", count, array_of(nodes, count), incremental, mode)
        .run([&] {
            const auto call = api_call::change(*impl_);
            const auto listed = resolve_list(call, count, nodes, mode);
            return listed && impl_->old_re_evaluate(*listed, incremental, mode) == GRX_FULLY_INCREMENTAL_EVAL;
        });
}

m_and_e_result dimension_system::move_and_evaluate(int count, g_node *const *nodes,
                                                   const double *const *matrices, const double *values_1,
                                                   const double *values_2, solve_mode mode) {
    return operation(*impl_, "GRX_move_and_evaluate", count, array_of(nodes, count),
                     array_as<matrix_item>(matrices, count), array_of(values_1, count),
                     array_of(values_2, count), mode)
        .run([&] {
            const auto call = api_call::change(*impl_);
            const auto listed = resolve_list(call, count, nodes, mode);
            if (!listed || !are_motions(matrices, count) ||
                !are_in_range(values_1, count,
                              [&](int i) { return (*listed)[i]->size_value_count() >= 1; }) ||
                !are_in_range(values_2, count, [&](int i) { return (*listed)[i]->size_value_count() >= 2; }))
                return GRX_M_AND_E_FAILED;
            return impl_->move_and_evaluate(*listed, matrices, values_1, values_2, mode);
        });
}

evaluation_type dimension_system::dynamic_evaluate(int count, g_node *const *nodes,
                                                   const double *const *matrices, const double *values,
                                                   const int *drag_types, int *result, drag_request request,
                                                   solve_mode mode) {
    return operation(*impl_, "GRX_dynamic_evaluateg", count, array_of(nodes, count),
                     array_as<matrix_item>(matrices, count), array_of(values, count),
                     array_as<drag_type>(drag_types, count), drag_result_output(result), request, mode)
        .run([&] {
            const drag_call drag{drag_call::whole_motion, {}, matrices, values, nullptr, request, mode};
            return run_drag(*impl_, drag, count, nodes, drag_types, result);
        });
}

bool dimension_system::old_transform_and_evaluate_mode(int count, g_node *const *nodes, const double *matrix,
                                                       const double *values, drag_request request,
                                                       int *result, solve_mode mode) {
    return operation(*impl_, "GRX_old_transform_and_evaluate_mode", count, array_of(nodes, count),
                     matrix_item{matrix}, array_of(values, count), request, drag_result_output(result), mode)
        .run([&] {
            const drag_call drag{drag_call::old_one_matrix, {}, &matrix, values, nullptr, request, mode};
            return run_drag(*impl_, drag, count, nodes, nullptr, result) == GRX_FULLY_INCREMENTAL_EVAL;
        });
}

bool dimension_system::old_transform_and_evaluate2(int count, g_node *const *nodes,
                                                   const double *const *matrices, const double *values,
                                                   drag_request request, int *result, solve_mode mode) {
    return operation(*impl_, "GRX_old_transform_and_evaluate2", count, array_of(nodes, count),
                     array_as<matrix_item>(matrices, count), array_of(values, count), request,
                     drag_result_output(result), mode)
        .run([&] {
            const drag_call drag{drag_call::old_untyped, {}, matrices, values, nullptr, request, mode};
            return run_drag(*impl_, drag, count, nodes, nullptr, result) == GRX_FULLY_INCREMENTAL_EVAL;
        });
}

bool dimension_system::old_transform_and_evaluate3(int count, g_node *const *nodes,
                                                   const double *const *matrices, const double *values,
                                                   const int *drag_types, drag_request request, int *result,
                                                   solve_mode mode) {
    return operation(*impl_, "GRX_old_transform_and_evaluate3", count, array_of(nodes, count),
                     array_as<matrix_item>(matrices, count), array_of(values, count),
                     array_as<drag_type>(drag_types, count), request, drag_result_output(result), mode)
        .run([&] {
            const drag_call drag{drag_call::old_typed, {}, matrices, values, nullptr, request, mode};
            return run_drag(*impl_, drag, count, nodes, drag_types, result) == GRX_FULLY_INCREMENTAL_EVAL;
        });
}

void dimension_system::undo_evaluation(undo_mode mode) {
    operation(*impl_, "GRX_undo_evaluation", mode).run([&] {
        if (const auto call = api_call::change(*impl_); call.admitted() && is_valid(mode))
            impl_->undo_evaluation(mode);
    });
}

void dimension_system::changed_g(g_node *g, changed_mode mode) {
    operation(*impl_, "GRX_changed_g", g, mode).run([&] {
        const auto call = api_call::change(*impl_);
        if (g_node *geometry = call.node_of(g); geometry && is_valid(mode))
            impl_->changed_g(*geometry, mode);
    });
}

void dimension_system::changed_d(d_node *d, changed_mode mode) {
    operation(*impl_, "GRX_changed_d", d, mode).run([&] {
        if (is_valid(mode))
            change_partition_of(*impl_, d, [mode](node_graph &partition, d_node &changed) {
                partition.changed_d(changed, mode);
            });
    });
}

void dimension_system::changed_r(r_node *r, changed_mode mode) {
    operation(*impl_, "GRX_changed_r", r, mode).run([&] {
        if (is_valid(mode))
            change_partition_of(*impl_, r, [mode](node_graph &partition, r_node &changed) {
                partition.changed_r(changed, mode);
            });
    });
}

void dimension_system::changed_e(e_node *e, changed_mode mode) {
    operation(*impl_, "GRX_changed_e", e, mode).run([&] {
        if (is_valid(mode))
            change_partition_of(*impl_, e, [mode](node_graph &partition, e_node &changed) {
                partition.changed_e(changed, mode);
            });
    });
}

void dimension_system::reset(bool drop_internal) {
    operation(*impl_, "GRX_reset", drop_internal).run([&] {
        if (const auto call = api_call::change(*impl_); call.admitted())
            impl_->reset(RESET_CLEAR_CHANGE_MARKS | (drop_internal ? RESET_DROP_CHIRALITY_REQUESTS : 0u));
    });
}

void dimension_system::reset_g(g_node *g) {
    operation(*impl_, "GRX_reset_g", g).run([&] { change_partition_of(*impl_, g, reset_partition); });
}
void dimension_system::reset_d(d_node *d) {
    operation(*impl_, "GRX_reset_d", d).run([&] { change_partition_of(*impl_, d, reset_partition); });
}
void dimension_system::reset_r(r_node *r) {
    operation(*impl_, "GRX_reset_r", r).run([&] { change_partition_of(*impl_, r, reset_partition); });
}

void dimension_system::reset_e(e_node *e) {
    operation(*impl_, "GRX_reset_e", e).run([&] { change_partition_of(*impl_, e, reset_partition); });
}

void dimension_system::reset_v(v_node *v) {
    operation(*impl_, "GRX_reset_v", v).run([&] { change_partition_of(*impl_, v, reset_partition); });
}

chirality_result dimension_system::change_chirality(d_node *d, g_node *g1, g_node *g2) {
    return operation(*impl_, "GRX_change_chirality", d, g1, g2).run([&] {
        const auto call = api_call::change(*impl_);
        d_node *dimension = call.node_of(d);
        if (!dimension || !call.resolve_optional(g1) || !call.resolve_optional(g2))
            return GRX_CHIRALITY_NO_CHANGE;
        return impl_->change_chirality(*dimension, g1, g2);
    });
}

int dimension_system::constraint_balance(int *geometry_freedoms, int *constrained_freedoms,
                                         int *rigid_freedoms) {
    return operation(*impl_, "GRX_constraint_balance", output(geometry_freedoms),
                     output(constrained_freedoms), output(rigid_freedoms))
        .run([&] {
            constexpr int aborted = 1;
            const auto call = api_call::change(*impl_);
            const std::optional<balance_record> counted =
                call.admitted() ? impl_->constraint_balance() : balance_record();
            const balance_record total = counted.value_or(balance_record());

            if (geometry_freedoms)
                *geometry_freedoms = total.geometry_freedoms;
            if (constrained_freedoms)
                *constrained_freedoms = total.constrained_freedoms;
            if (rigid_freedoms)
                *rigid_freedoms = balance_status(total);
            return counted ? balance_status(total) : aborted;
        });
}

} // namespace sketch_solver
