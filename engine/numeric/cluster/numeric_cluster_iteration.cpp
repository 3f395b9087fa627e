#include "engine/curves/curve_handle.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/cluster_builder.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/drag_driver.h"
#include "engine/numeric/iteration/newton_driver.h"
#include "engine/numeric/iteration/solution_search.h"
#include "engine/numeric/iteration/start_values.h"

namespace sketch_solver {
namespace {

struct stage_outcome {
    iteration_result result = iteration_result::failed;
    /// Freedoms of a lone curve were held that a second stage may let go.
    bool held_lone_curve = false;
};

iteration_result run_driver(numeric_cluster &cluster, newton_options options) {
    cluster_stepper stepper(cluster);
    const iteration_result result =
        cluster.drag ? drag_driver(stepper).run() : search_solution(stepper, options);
    if (has_converged(result))
        stepper.commit(result == iteration_result::converged ? accuracy::rounding : accuracy::resolution);
    else
        stepper.abandon();
    return result;
}

/// Builds one set of equations, solves it and takes it down again.
stage_outcome run_stage(numeric_cluster &cluster, bool hold_lone_curve, bool allow_partial) {
    stage_outcome outcome;
    cluster_builder builder(cluster);
    if (builder.build_stage_equations(hold_lone_curve)) {
        outcome.held_lone_curve = builder.held_lone_curve();
        outcome.result =
            run_driver(cluster, {.allow_partial = allow_partial,
                                 .last_stage = !outcome.held_lone_curve && !cluster.holds_curve_ends});
    }
    cluster.clear_equations();
    cluster.release_records();
    return outcome;
}

} // namespace

iteration_result numeric_cluster::iterate(iteration_options options) {
    use_angular_factor();
    detect_drag();
    analysing = false;
    // not handled yet: the term links of application equations

    // A curve on its own first tries to get by without turning or changing its size, and a foot that has come
    // to the end of its curve tries to stay there.
    const bool is_lone_curve = is_offset_family(*this);
    const bool has_feet_at_ends = !drag && std::ranges::any_of(help_on_curves(), [](const curve_help &foot) {
        return foot.help->tag() != END_NONE;
    });
    start_values start;
    if (options.restore || is_lone_curve || has_feet_at_ends)
        start.save(*this);
    const auto stage = [&](bool hold_lone_curve, bool hold_ends) {
        // A drag goes on from its last place, and every call of it counts as a move.
        moved = drag;
        holds_curve_ends = hold_ends;
        if (options.pre_move && !drag)
            follow_referred_geometry(*this);
        return run_stage(*this, hold_lone_curve, options.allow_partial);
    };
    const auto stages = [&](bool hold_lone_curve) {
        if (has_feet_at_ends) {
            if (const stage_outcome at_ends = stage(hold_lone_curve, true); has_converged(at_ends.result))
                return at_ends;
            start.restore(*this);
        }
        return stage(hold_lone_curve, false);
    };

    stage_outcome outcome = stages(is_lone_curve);
    if (!has_converged(outcome.result) && outcome.held_lone_curve && !drag) {
        start.restore(*this);
        outcome = stages(false);
    }
    if (options.restore && !has_converged(outcome.result))
        start.restore(*this);
    for (g_node *curve : dependent_curves)
        reload_curve_help(*curve->source_node(), this);
    trim_storage();
    return outcome.result;
}

} // namespace sketch_solver
