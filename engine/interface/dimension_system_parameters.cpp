#include "engine/interface/dimension_system.h"

#include "engine/evaluation/node_graph.h"
#include "engine/graph/p_node.h"
#include "engine/interface/api_call.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {
namespace {

/// Drops the plan that the parameter is part of, and then runs `change`.
template <class Change>
void replan_with(p_node &parameter, Change change) {
    node_graph &partition = partition_of(parameter.curve);
    const partition_frame frame(partition);
    partition.reset_state(RESET_DROP_CHIRALITY_REQUESTS);
    change();
}

} // namespace

p_node *dimension_system::parameter_node(void *application, g_node *g, d_node *d) {
    return operation(*impl_, "GRX_parameter_node", g, d).run([&]() -> p_node * {
        const auto call = api_call::change(*impl_);
        g_node *curve = call.node_of(g);
        d_node *dimension = call.node_of(d);
        p_node *parameter = curve && dimension ? make_p_node(*curve, *dimension) : nullptr;
        if (!parameter)
            return nullptr;
        parameter->application = application;
        parameter->flags |= P_OF_APPLICATION;
        return call.handle_of(parameter);
    });
}

void dimension_system::fix_p(p_node *p) {
    operation(*impl_, "GRX_fix_p", p).run([&] {
        const auto call = api_call::change(*impl_);
        if (p_node *parameter = call.node_of(p)) {
            impl_->drop_evaluation_caches();
            replan_with(*parameter, [parameter] { parameter->fix(); });
        }
    });
}

void dimension_system::erase_p(p_node *p) {
    operation(*impl_, "GRX_erase_p", p).run([&] {
        const auto call = api_call::erasure(*impl_);
        if (p_node *parameter = call.node_of(p)) {
            impl_->drop_evaluation_caches();
            replan_with(*parameter, [parameter] { parameter->remove(); });
        }
    });
}

void dimension_system::reset_p(p_node *p) {
    operation(*impl_, "GRX_reset_p", p).run([&] {
        const auto call = api_call::change(*impl_);
        if (p_node *parameter = call.node_of(p))
            replan_with(*parameter, [] {});
    });
}

} // namespace sketch_solver
