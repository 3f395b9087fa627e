#include "engine/autodim/autodimension.h"

#include "engine/autodim/dimension_candidates.h"
#include "engine/autodim/proposal_session.h"
#include "engine/base/abort_check.h"
#include "engine/interface/dimension_system_impl.h"

namespace sketch_solver {

namespace {

bool is_evaluated(const dimension_system_impl &instance) {
    bool any_ready = false;
    for (const node_graph *partition : instance.partitions.members<node_graph>()) {
        if (!partition->autodimension_ready() && !partition->is_empty())
            return false;
        any_ready = any_ready || partition->autodimension_ready();
    }
    return any_ready;
}

/// A candidate is offered only when the sketch solves with it no worse than before. One that crosses a
/// freedom at a very flat angle would solve, but somewhere else.
bool apply_autodimensions(proposal_session &session, dimension_candidates &candidates) {
    const int problems = session.problem_count();
    const bool must_stay = session.partition().solution_is_drawing();
    while (!candidates.heap.empty() && session.solve()) {
        const candidate best = candidates.heap.pop_candidate();
        if (!candidates.is_possible(best))
            continue;

        connector &made = session.make_node(best);
        if (!session.solve())
            break;
        const bool is_sound = made.public_status == D_SOLVED && session.problem_count() <= problems &&
                              (!must_stay || session.partition().solution_is_drawing());
        if (!is_sound || !session.offer(made, best)) {
            session.remove_node(made);
            continue;
        }
        if (!session.solve())
            break;
        session.report_statuses();
        if (session.is_fully_defined())
            break;
    }
    return session.solve();
}

} // namespace

autodim_result autodimension(dimension_system_impl &instance) {
    instance.last_evaluation_type = GRX_NOT_EVAL;
    if (check_abort(true))
        return GRX_AUTODIM_ABORTED;
    if (!is_evaluated(instance))
        return GRX_AUTODIM_NOT_EVALUATED;
    const std::vector<autodim_mask> masks = std::exchange(instance.autodimension_masks, {});

    // The options stay the application's: without its analysis a sketch can pass that its next evaluation
    // finds over-defined.
    proposal_session session(instance, KIND_AUTODIMENSION);
    if (!session.solve())
        return GRX_AUTODIM_ABORTED;
    const std::vector<g_node *> geometries = drawn_geometries(session.partition());
    dimension_candidates candidates(session.partition());
    const bool has_found = masks.empty()
                               ? candidates.find_all(geometries)
                               : autodimension_by_masks(masks, session.partition(), geometries, candidates);
    if (!has_found || !apply_autodimensions(session, candidates))
        return GRX_AUTODIM_ABORTED;
    session.report_statuses();
    return GRX_AUTODIM_COMPLETED;
}

} // namespace sketch_solver
