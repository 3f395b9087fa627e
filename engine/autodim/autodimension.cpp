#include "engine/autodim/autodimension.h"

#include "engine/autodim/dimension_candidates.h"
#include "engine/autodim/proposal_session.h"
#include "engine/base/abort_check.h"
#include "engine/interface/dimension_system_impl.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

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

/// The trials in which each geometry has failed since the last dimension was taken.
using failure_counts = std::unordered_map<const g_node *, int>;

/// Offers the application one candidate after the other until no freedom is left.
class dimension_proposals {
public:
    dimension_proposals(proposal_session &session, dimension_candidates &candidates, failure_counts &failures)
        : session_(session), candidates_(candidates), failures_(failures), problems_(session.problem_count()),
          must_stay_(session.partition().solution_is_drawing()) {}

    /// False after an abort.
    bool run() {
        // Only a solution tells what the dimensions so far leave to the next candidate.
        while (!candidates_.heap.empty() && session_.solve()) {
            const candidate next = candidates_.heap.pop_candidate();
            if (fails_everywhere(next) || !candidates_.is_possible(next) || !is_taken(next))
                continue;
            failures_.clear();
            if (!session_.solve())
                break;
            session_.report_statuses();
            if (session_.is_fully_defined())
                break;
        }
        return session_.solve();
    }

private:
    bool is_taken(const candidate &entry) {
        connector &made = session_.make_node(entry);
        if (solves_with(made, entry) && session_.offer(made, entry))
            return true;
        session_.remove_node(made);
        return false;
    }

    /// What contradicts itself can seem loose where it is not. Then each trial fails with all that hangs
    /// together, after a long search for a solution, and there are as many trials as pairs.
    bool fails_everywhere(const candidate &entry) const {
        constexpr int enough = 3;
        return std::ranges::any_of(entry.ends, [this](const g_node *end) {
            const auto found = failures_.find(end);
            return found != failures_.end() && found->second >= enough;
        });
    }

    void note_failure(const candidate &entry) {
        session_.partition().for_each_geometry([&](const g_node &geometry) {
            if (!status_is_resolved(geometry.status) ||
                std::ranges::find(entry.ends, &geometry) != entry.ends.end())
                ++failures_[&geometry];
        });
    }

    /// A candidate is offered only when the sketch solves with it no worse than before. One that crosses a
    /// freedom at a very flat angle would solve, but somewhere else.
    bool solves_with(const connector &made, const candidate &entry) {
        if (!session_.solve())
            return false;
        if (session_.problem_count(false) > problems_) {
            note_failure(entry);
            return false;
        }
        return made.public_status == D_SOLVED && (!must_stay_ || session_.partition().solution_is_drawing());
    }

    proposal_session &session_;
    dimension_candidates &candidates_;
    failure_counts &failures_;
    const int problems_;
    const bool must_stay_;
};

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
    failure_counts failures;
    // What can only move across its nudge seems to be held, and two parts that are nudged alike seem tied to
    // each other. So what is still loose in the end is searched once more with other nudges, unless the
    // application would be asked again about what it has refused.
    for (const int round : {0, 1, far_trial_round}) {
        // With masks the application may have better dimensions in mind, for which it asks next.
        if (round == far_trial_round && !masks.empty())
            break;
        session.begin_round(round);
        if (!session.solve())
            return GRX_AUTODIM_ABORTED;
        const std::vector<g_node *> geometries = drawn_geometries(session.partition());
        dimension_candidates candidates(session.partition());
        const bool has_found =
            masks.empty() ? candidates.find_all(geometries)
                          : autodimension_by_masks(masks, session.partition(), geometries, candidates);
        if (!has_found || !dimension_proposals(session, candidates, failures).run())
            return GRX_AUTODIM_ABORTED;
        if (session.has_refusals() || session.is_fully_defined())
            break;
    }
    session.report_statuses();
    return GRX_AUTODIM_COMPLETED;
}

} // namespace sketch_solver
