/*
 * Sets up and tears down the state of one engine instance, and switches its options. The
 * constructor settles the tolerances and makes the main graph, which sits in the partition list
 * like any other partition. Teardown merges everything into that graph and deletes it last. In
 * between, a change of certain options drops the evaluation caches and resets each partition in
 * its own frame.
 */
#include "engine/interface/dimension_system_impl.h"

#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"

#include <cmath>

namespace sketch_solver {

namespace {

// The bounds are exclusive, and a NaN fails the comparisons, so it counts as unusable too.
bool are_usable(double linear_resolution, double model_size) {
    return linear_resolution > 1e-20 && linear_resolution < 1e20 && model_size > 1e-10 && model_size < 1e10;
}

// One value out of range discards both. The fallback fits the model size of 1000 that the
// constructor then keeps: 1e-8 / 1000 = 1e-11.
resolution_context make_context(double linear_resolution, double model_size, void *application) {
    if (!are_usable(linear_resolution, model_size))
        return {1e-8, 1e-11, application};

    // The angle under which the resolution is seen from across the model.
    const double slope = linear_resolution / model_size;
    // For a small slope the sine is nearly the slope itself; at 0.2 it is about 0.196.
    return {linear_resolution, slope > 0.1 ? std::sin(std::atan(slope)) : slope, application};
}

} // namespace

dimension_system_impl::dimension_system_impl(double linear_resolution, double size, void *application,
                                             const dimension_system *instance)
    : context(make_context(linear_resolution, size, application)), owner(instance),
      model_size(are_usable(linear_resolution, size) ? size : 1000.0) {
    const instance_scope scope(context);
    main_graph = new node_graph(*this);
    main_graph->move_to_list(&partitions);
}

dimension_system_impl::~dimension_system_impl() { erase_all(); }

// Once main_graph is null a second call returns at once, which lets the destructor follow an
// explicit call.
void dimension_system_impl::erase_all() {
    if (!main_graph)
        return;
    const instance_scope scope(context);
    doing = activity::erasing;
    // A fixed line and its copies must die together.
    merge_all_partitions();
    delete_partition(main_graph);
    main_graph = nullptr;
}

void dimension_system_impl::delete_partition(node_graph *partition) {
    // A pointer left in the queue would outlive its graph.
    if (partition->queued)
        std::erase(pending_partitions, partition);
    const solving_context &dying = partition->context();
    const partition_frame frame(*partition);
    partition->remove();
    partition_frame::clear_frames_of(dying);
}

void dimension_system_impl::drop_evaluation_caches() {
    re_evaluate_cache_.reset();
    dynamic_evaluate_cache_.reset();
}

void dimension_system_impl::reset(unsigned options) {
    drop_evaluation_caches();
    for (node_graph *partition : partitions.members<node_graph>()) {
        const partition_frame frame(*partition);
        partition->reset_state(options);
    }
}

void dimension_system_impl::set_option(option_code code) {
    option_record &options = context.options;
    // The option is stored before the reset, so no cached evaluation from the old setting is
    // reused. Options set outside this lambda leave caches and partitions as they are.
    const auto set_solving_option = [this](bool &option, bool on) {
        option = on;
        reset(0);
    };

    switch (code) {
    case GRX_OP_CACHE_FRUSTUM_OFF:
    case GRX_OP_CACHE_FRUSTUM_ON:
        options.cache_frustum = code == GRX_OP_CACHE_FRUSTUM_ON;
        break;
    case GRX_OP_ANALYSE_UNSOLVED_OFF:
    case GRX_OP_ANALYSE_UNSOLVED_ON:
        set_solving_option(options.analyse_unsolved, code == GRX_OP_ANALYSE_UNSOLVED_ON);
        break;
    case GRX_OP_ANALYSE_OVERDEFINED_OFF:
    case GRX_OP_ANALYSE_OVERDEFINED_ON:
        set_solving_option(options.analyse_overdefined, code == GRX_OP_ANALYSE_OVERDEFINED_ON);
        break;
    case GRX_OP_SOLVE_NON_ALGEBRAIC_OFF:
    case GRX_OP_SOLVE_NON_ALGEBRAIC_ON:
        set_solving_option(options.solve_non_algebraic, code == GRX_OP_SOLVE_NON_ALGEBRAIC_ON);
        break;
    case GRX_OP_ABORT_ON:
    case GRX_OP_ABORT_OFF:
        options.poll_abort = code == GRX_OP_ABORT_ON;
        break;
    case GRX_OP_ALLOW_ZERO_RADIUS_OFF:
    case GRX_OP_ALLOW_ZERO_RADIUS_ON:
        set_solving_option(options.allow_zero_radius, code == GRX_OP_ALLOW_ZERO_RADIUS_ON);
        break;
    case GRX_OP_STATUS_400:
    case GRX_OP_STATUS_410:
    case GRX_OP_STATUS_420:
        options.status_version = code;
        break;
    case GRX_OP_STATUS_CURRENT:
        // Stored as the 420 code, so readers of status_version need not know the current one.
        options.status_version = GRX_OP_STATUS_420;
        break;
    case GRX_OP_SOLVE_LIKE_433C:
    case GRX_OP_DO_NOT_SOLVE_LIKE_433C:
        options.solve_like_433c = code == GRX_OP_SOLVE_LIKE_433C;
        break;
    }
}

} // namespace sketch_solver
