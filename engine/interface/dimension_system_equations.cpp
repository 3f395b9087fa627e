// The entries that make, change and erase variables and equations.

#include "engine/base/callback_dispatch.h"
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/p_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/equal_parameter_d_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/interface/api_call.h"
#include "engine/interface/dimension_system.h"

#include <cmath>

namespace sketch_solver {
namespace {

/// Drops the plan of the partition, and then runs `change` in its frame, on the geometry as it is drawn.
template <class Change>
auto edit_partition(node_graph &partition, Change change) {
    // The caches belong to the instance, so an edit of one partition makes the next solve of the
    // whole sketch a fresh one.
    partition.instance().drop_evaluation_caches();
    // The frame lasts until the function returns, so the reset and the change both run inside it.
    const partition_frame frame(partition);
    partition.reset_state();
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    return change();
}

// A dimension gets one variable at most. If it has a value_end already, the call answers the
// variable that is there, and the application pointer of this call goes unused.
template <class Dimension>
v_node *add_tied_variable(dimension_system_impl &impl, void *application, Dimension *handle) {
    const auto call = api_call::change(impl);
    connector *tied = call.node_of(handle);
    // Among d_nodes only distances and angles pass; the type test does not concern other
    // connectors.
    if (!tied || (tied->is_d_node() && tied->type != GRX_DISTANCE && tied->type != GRX_ANGLE))
        return nullptr;
    if (node_graph &partition = partition_of(*tied); !tied->value_end)
        edit_partition(partition, [&] { new v_node(application, partition.unknown_list, *tied); });
    return call.handle_of(variable_of(*tied));
}

/// Like new geometry, an equation waits in the main graph for the next partitioning.
template <class Describe>
e_node *add_equation(dimension_system_impl &impl, Describe describe) {
    const auto call = api_call::change(impl);
    if (!call.admitted())
        return nullptr;
    // The description is taken and checked ahead of edit_partition, so a refused type leaves the
    // caches and the plan of the main graph alone. The range test relies on the equation types
    // being numbered in one run, from GRX_LINEAR_EQUATION to GRX_INEQUALITY.
    const equation_handle described = describe();
    if (described.type < GRX_LINEAR_EQUATION || described.type > GRX_INEQUALITY)
        return nullptr;
    node_list &list = impl.main_graph->application_e_list;
    return call.handle_of(edit_partition(*impl.main_graph, [&]() -> e_node * {
        return described.type == GRX_INEQUALITY ? new inequality_node(list, described)
                                                : new e_node(list, described);
    }));
}

/// A node that the equation has already is taken out of it instead, and the answer is then false.
bool toggle_term(dimension_system_impl &impl, e_node &equation, g_node &unknown, equation_term described) {
    // The empty change is there for what surrounds it: the caches and the plan are dropped before
    // the equation is examined. A term that is then refused has still cost the plan.
    edit_partition(partition_of(equation), [] {});
    term_link *present = equation.term_of(unknown);
    // Acceptance is asked only for a new term, so a present one can be taken out even if the
    // equation would not accept it now.
    if (!present && !equation.accepts_variable(unknown))
        return false;

    // A fixed line in an equation couples all that touches it, so its copies come home.
    impl.merge_partitions(&partition_of(equation), &partition_of(unknown));
    // The loop ends because each merge takes a copy off split_copies. The partitions are looked up
    // anew every time, since a merge deletes those it has emptied.
    while (!unknown.split_copies.empty())
        impl.merge_partitions(&partition_of(unknown), &partition_of(*unknown.split_copies.back()));

    // Fetched only after the last merge; a reference taken earlier could name a deleted partition.
    node_graph &partition = partition_of(equation);
    // Losing a term may let the partition fall apart into independent parts, whereas a new term
    // only ties it closer.
    if (present)
        impl.queue_partition(&partition);
    edit_partition(partition, [&] {
        present ? equation.remove_term(*present) : equation.add_term(unknown, described);
        partition.changed_e(equation, CHANGED_UNTIL_RE_EVALUATE);
    });
    // Three equal calls in a row answer true, false, true if the equation accepts the unknown. A
    // refused term answers false as well, so false alone does not tell that something was removed.
    return !present;
}

template <class Unknown>
bool add_term(dimension_system_impl &impl, void *application, e_node *e, Unknown *handle) {
    const auto call = api_call::change(impl);
    e_node *equation = call.node_of(e);
    g_node *unknown = call.node_of(handle);
    return equation && unknown && toggle_term(impl, *equation, *unknown, {.application = application});
}

} // namespace

// The variable is tied to no dimension and starts in the main graph.
v_node *dimension_system::add_v(void *application) {
    return operation(*impl_, "GRX_add_v", application).run([&]() -> v_node * {
        const auto call = api_call::change(*impl_);
        // There is no handle to look up here, so admission is asked for directly; entries that
        // take a handle test what node_of answers.
        if (!call.admitted())
            return nullptr;
        node_graph &main = *impl_->main_graph;
        v_node *added = edit_partition(main, [&] { return new v_node(application, main.unknown_list); });
        added->move_to_back();
        return call.handle_of(added);
    });
}

v_node *dimension_system::add_vd(void *application, d_node *d) {
    return operation(*impl_, "GRX_add_vd", application, d).run([&] {
        return add_tied_variable(*impl_, application, d);
    });
}

v_node *dimension_system::add_vr(void *application, r_node *r) {
    return operation(*impl_, "GRX_add_vr", application, r).run([&] {
        return add_tied_variable(*impl_, application, r);
    });
}

e_node *dimension_system::add_e(void *application) {
    return operation(*impl_, "GRX_add_e", application).run([&] {
        return add_equation(*impl_, [&] { return equation_handle::of_application(application); });
    });
}

e_node *dimension_system::add_e_value(double value) {
    return operation(*impl_, "GRX_add_e_value", value).run([&] {
        // NaN and infinity are turned away before add_equation is entered, so nothing in the
        // sketch is touched.
        return std::isfinite(value) ? add_equation(*impl_, [&] { return equation_handle::of_value(value); })
                                    : nullptr;
    });
}

e_node *dimension_system::add_e_pointer_value(void *application, double value) {
    return operation(*impl_, "GRX_add_e_pointer_value", application, value).run([&] {
        const auto describe = [&] { return equation_handle::of_both(application, value); };
        return std::isfinite(value) ? add_equation(*impl_, describe) : nullptr;
    });
}

bool dimension_system::add_v_to_e(void *application, e_node *e, v_node *v) {
    return operation(*impl_, "GRX_add_v_to_e", application, e, v).run([&] {
        return add_term(*impl_, application, e, v);
    });
}

// Geometry takes the same path as a variable, and a second call with the same geometry takes it
// out again.
bool dimension_system::add_g_to_e(void *application, e_node *e, g_node *g) {
    return operation(*impl_, "GRX_add_g_to_e", application, e, g).run([&] {
        return add_term(*impl_, application, e, g);
    });
}

// A stored coefficient is accepted by linear equations only. If the variable is in the equation
// already, the value is not used: a call with 2.0 and then one with 3.0 leave no term at all, not
// one with the coefficient 3.0.
bool dimension_system::add_v_to_e_value(double value, e_node *e, v_node *v) {
    return operation(*impl_, "GRX_add_v_to_e_value", value, e, v).run([&] {
        const auto call = api_call::change(*impl_);
        e_node *equation = call.node_of(e);
        v_node *variable = call.node_of(v);
        return equation && variable && equation->is_linear() && std::isfinite(value) &&
               toggle_term(*impl_, *equation, *variable, {.stored_coefficient = value});
    });
}

bool dimension_system::add_p_to_e(void *application, e_node *e, p_node *p) {
    return operation(*impl_, "GRX_add_p_to_e", application, e, p).run([&] {
        const auto call = api_call::change(*impl_);
        e_node *equation = call.node_of(e);
        p_node *parameter = call.node_of(p);
        if (!equation || !parameter)
            return false;
        // A parameter is found through its curve, so it is the curve's partition that joins the
        // equation's. This happens before the parameter is accepted, so a refusal leaves the two
        // merged.
        node_graph &partition =
            *impl_->merge_partitions(&partition_of(*equation), &partition_of(parameter->curve));
        return edit_partition(partition, [&] {
            // The removal comes first and answers whether there was something to remove; only if
            // there was not is the equation asked to accept the parameter.
            const bool is_added = !equation->remove_parameter(*parameter) && equation->accepts_parameter();
            if (is_added)
                equation->add_parameter(*parameter, {.application = application});
            partition.changed_e(*equation, CHANGED_UNTIL_RE_EVALUATE);
            return is_added;
        });
    });
}

d_node *dimension_system::add_dp(void *application, p_node *p1, p_node *p2) {
    return operation(*impl_, "GRX_add_dp", application, p1, p2).run([&]() -> d_node * {
        const auto call = api_call::change(*impl_);
        p_node *first = call.node_of(p1), *second = call.node_of(p2);
        // Both parameters must lie on the same curve, and so in one partition, which is why no
        // merge is needed here. A null application pointer is refused too.
        if (!application || !first || !second || first == second || &first->curve != &second->curve)
            return nullptr;
        node_graph &partition = partition_of(first->curve);
        return call.handle_of(edit_partition(partition, [&]() -> d_node * {
            return new equal_parameter_d_node(*first, *second, partition.application_d_list, application);
        }));
    });
}

void dimension_system::erase_v(v_node *v) {
    operation(*impl_, "GRX_erase_v", v).run([&] {
        const auto call = api_call::erasure(*impl_);
        if (v_node *variable = call.node_of(v))
            impl_->erase_g(*variable);
    });
}

void dimension_system::erase_e(e_node *e) {
    operation(*impl_, "GRX_erase_e", e).run([&] {
        const auto call = api_call::erasure(*impl_);
        if (e_node *equation = call.node_of(e)) {
            // The partition is found and queued while the equation still exists, as it is reached
            // through the equation. Without it the rest may fall into independent parts.
            node_graph &partition = partition_of(*equation);
            impl_->queue_partition(&partition);
            edit_partition(partition, [equation] { equation->remove(); });
        }
    });
}

// Reading changes nothing, so this enters the frame directly and not through edit_partition, which
// would drop the caches and the plan. An unresolved handle answers 0.0, the same as a variable
// whose value is zero.
double dimension_system::value(v_node *v) const {
    return operation(*impl_, "GRX_value", v).run([&] {
        const bool is_solving = impl_->doing == dimension_system_impl::activity::working;
        const auto call = api_call::enquiry(*impl_);
        const v_node *variable = call.node_of(v);
        if (!variable)
            return 0.0;
        const partition_frame frame(partition_of(*variable));
        return variable->scalar().value(is_solving);
    });
}

} // namespace sketch_solver
