#include "engine/autodim/autodimension.h"

#include "engine/autodim/dimension_candidates.h"
#include "engine/autodim/joint_trial.h"
#include "engine/autodim/proposal_session.h"
#include "engine/base/abort_check.h"
#include "engine/interface/dimension_system_impl.h"

#include <algorithm>
#include <optional>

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

/// Offers the application one candidate after the other until no freedom is left.
///
/// Only a solution tells what a candidate leaves to the next, and to solve a large sketch takes long. So
/// those that take nothing from each other are tried together.
class dimension_proposals {
public:
    dimension_proposals(proposal_session &session, dimension_candidates &candidates,
                        std::span<g_node *const> geometries)
        : session_(session), candidates_(candidates), geometries_(geometries),
          problems_(session.problem_count()), must_stay_(session.partition().solution_is_drawing()),
          freedoms_(session.count_freedoms()) {
        while (!candidates.heap.empty())
            ranked_.push_back(candidates.heap.pop_candidate());
    }

    /// False after an abort.
    bool run() {
        while (next_ < ranked_.size() && session_.solve())
            if (accepts_any_of(take_possible()) && session_.solve()) {
                session_.report_statuses();
                if (session_.is_fully_defined())
                    break;
            }
        return session_.solve();
    }

private:
    /// To try a candidate costs the solution that tells which are possible. So it is asked about several at
    /// once, the more of them the longer that has not been in vain.
    std::vector<std::size_t> take_possible() {
        std::vector<std::size_t> possible;
        for (; next_ < ranked_.size() && possible.size() < look_ahead_; ++next_)
            if (!is_within_rigid_part(ranked_[next_]) && candidates_.is_possible(ranked_[next_]))
                possible.push_back(next_);
        look_ahead_ *= 2;
        return possible;
    }

    bool accepts_any_of(std::span<const std::size_t> possible) {
        const int taken_before = taken_;
        while (!possible.empty()) {
            std::span tried = possible.first(count_independent(possible));
            std::size_t offered = offer_together(tried);
            if (offered == 0 && tried.size() > 1) {
                tried = tried.first(1);
                offered = offer_together(tried);
            }
            if (taken_ > taken_before) {
                // The others have been judged without these.
                next_ = tried[offered - 1] + 1;
                if (offered < possible.size())
                    look_ahead_ = offered;
                rigid_parts_.reset();
                return true;
            }
            if (offered == 0 && !rigid_parts_ && finds_rigid_parts()) {
                next_ = tried[0] + 1;
                return false;
            }
            possible = possible.subspan(std::max<std::size_t>(offered, 1));
        }
        return false;
    }

    std::size_t count_independent(std::span<const std::size_t> possible) const {
        joint_trial together;
        const auto waits = [&](std::size_t index) { return !together.admit(ranked_[index]); };
        return std::ranges::find_if(possible, waits) - possible.begin();
    }

    /// Answers how many have been offered: none when the sketch does not solve with all of them.
    std::size_t offer_together(std::span<const std::size_t> tried) {
        if (check_abort())
            return 0;
        std::vector<connector *> made;
        for (const std::size_t index : tried)
            made.push_back(&session_.make_node(ranked_[index]));
        std::size_t offered = 0;
        // What the application refuses, or adds, changes the sketch for those that follow.
        for (; offered < tried.size() && solves_with(std::span(made).subspan(offered)); ++offered)
            if (session_.offer(*made[offered], ranked_[tried[offered]]))
                ++taken_;
            else
                session_.remove_node(*made[offered]);
        for (connector *left : std::span(made).subspan(offered))
            session_.remove_node(*left);
        return offered;
    }

    /// A candidate is offered only when the sketch solves with it no worse than before. One that crosses a
    /// freedom at a very flat angle would solve, but somewhere else.
    bool solves_with(std::span<connector *const> made) {
        const auto is_solved = [](const connector *each) { return each->public_status == D_SOLVED; };
        return session_.solve() && std::ranges::all_of(made, is_solved) &&
               session_.problem_count() <= problems_ &&
               (!must_stay_ || session_.partition().solution_is_drawing());
    }

    /// Each candidate that was taken has taken one freedom. In an exact drawing, what lies in one line may
    /// still seem loose when none is left, and all candidates would be tried in vain.
    bool finds_rigid_parts() {
        rigid_parts_.emplace();
        if (!freedoms_ || rigid_parts_->count_rigid_motions(geometries_) != *freedoms_ - taken_)
            rigid_parts_.reset();
        return rigid_parts_.has_value();
    }

    bool is_within_rigid_part(const candidate &entry) {
        const auto [first, second, third, fourth] = entry.ends;
        return rigid_parts_ && !entry.item.direction().is_directed() &&
               (!second || rigid_parts_->part_of(*first) == rigid_parts_->part_of(*second));
    }

    proposal_session &session_;
    dimension_candidates &candidates_;
    const std::span<g_node *const> geometries_;
    const int problems_;
    const bool must_stay_;
    std::vector<candidate> ranked_; ///< the best first
    std::size_t next_ = 0;
    std::size_t look_ahead_ = 1;
    const std::optional<int> freedoms_; ///< before any candidate
    int taken_ = 0;
    /// Known when nothing but these is loose any more.
    std::optional<sketch_parts> rigid_parts_;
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
    if (!session.solve())
        return GRX_AUTODIM_ABORTED;
    const std::vector<g_node *> geometries = drawn_geometries(session.partition());
    dimension_candidates candidates(session.partition());
    const bool has_found = masks.empty()
                               ? candidates.find_all(geometries)
                               : autodimension_by_masks(masks, session.partition(), geometries, candidates);
    if (!has_found || !dimension_proposals(session, candidates, geometries).run())
        return GRX_AUTODIM_ABORTED;
    session.report_statuses();
    return GRX_AUTODIM_COMPLETED;
}

} // namespace sketch_solver
