/*
 * Keeps procedural curves in step with their parents around a run of the engine. `replace` sets
 * the curves and their order; `note_solved` must come before the trials of a run, which
 * `note_trial` records, and `broken` then compares the outcome with that start. `bring_up_to_date`
 * should be called in the order of `in_order`, so that a parent is renewed before its children are
 * compared with it.
 */
#include "solver/procedural_curves.h"

#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/element_queries.h"

#include <algorithm>
#include <iterator>

namespace sketch_solver {
namespace {

// Only a constraint with a node is known to the engine; dependences merely tie the curve to its
// parents.
bool is_measured(const QEBQZGeometryH &curve) {
    for (QEBQZConstraintIterator constraint(curve); constraint();)
        if (constraint->HasNode() && !constraint->IsKindOf(QEBQZDependence_Type))
            return true;
    return false;
}

} // namespace

bool would_leave_constraints(QEBQZGeometry &geometry) {
    if (!geometry.IsProcedural())
        return false;
    int ties = 0, known_ties = 0, constraints = 0;
    for (QEBQZConstraintIterator member{QEBQZElementH(&geometry)}; member();) {
        const QEBQZConstraintH constraint = member.GetReference();
        // Only a dependence with the curve in first place ties it to a parent. One in which it is
        // the parent counts among the constraints.
        const bool is_tie =
            constraint->IsKindOf(QEBQZDependence_Type) && constraint->GetElem1().Get() == &geometry;
        ties += is_tie;
        (is_tie ? known_ties : constraints) += constraint->HasNode() ? 1 : 0;
    }
    QEBListValQEBQZGeometryH parents;
    geometry.GetParents(0, parents);
    // With two ties of which one has a node, and one constraint with a node, this is 1 > 0 and 1 <
    // 2, hence true. No ties at all needs its own test, as 0 < 0 would say no.
    return constraints > 0 && parents.Size() > 0 && (ties == 0 || known_ties < ties);
}

void procedural_curves::replace(const std::vector<QEBQZGeometryH> &curves) {
    std::unordered_set<const QEBQZGeometry *> unplaced;
    for (const QEBQZGeometryH &curve : curves)
        unplaced.insert(curve.Get());
    std::erase_if(states_, [&](const auto &entry) { return !unplaced.contains(entry.first); });

    // A curve waits on the stack until its parents have their places.
    curves_.clear();
    // Reversed, so that the first curve is on top and unrelated curves keep their given order.
    // Ties must not run in a circle, or the curves would wait for each other.
    std::vector<QEBQZGeometryH> waiting(curves.rbegin(), curves.rend());
    while (!waiting.empty()) {
        const QEBQZGeometryH curve = waiting.back();
        const std::size_t height = waiting.size();
        std::ranges::copy_if(tied_parents(*curve.Get()), std::back_inserter(waiting),
                             [&](const QEBQZGeometryH &parent) { return unplaced.contains(parent.Get()); });
        if (waiting.size() > height)
            continue;
        waiting.pop_back();
        // A curve can be on the stack twice. For B, A with A the parent of B, A is pushed again
        // above B and placed, then B; the older A finds itself already placed.
        if (unplaced.erase(curve.Get()) > 0)
            curves_.push_back(curve);
    }
}

std::vector<QEBQZGeometryH> procedural_curves::in_order() const { return curves_; }

bool procedural_curves::is_up_to_date(const QEBQZGeometry &curve) const {
    const auto known = states_.find(&curve);
    if (known == states_.end() || known->second != state_of(curve))
        return false;
    // Where the curve is itself the parent, the second element is the curve, whose stamp is never
    // later than its own.
    for (QEBQZConstraintIterator tie(&curve); tie(QEB2DCstType::Dependence);)
        if (tie->GetElem2()->GetTimeStamp() > curve.GetTimeStamp())
            return false;
    return true;
}

bool procedural_curves::bring_up_to_date(const QEBQZGeometryH &curve) {
    if (!is_live(curve) || is_up_to_date(*curve.Get()))
        return false;
    curve->Compute();
    // The state is taken after computing, which may itself change the stamp. The curve then rests
    // until it, its links or a parent changes.
    accept(curve);
    return true;
}

void procedural_curves::accept(const QEBQZGeometryH &curve) {
    if (is_live(curve))
        states_[curve.Get()] = state_of(*curve.Get());
}

void procedural_curves::note_trial(const QEBQZGeometry &curve, bool succeeded) {
    // Even a successful trial leaves a shape that may be taken back, so the curve has to be
    // computed again.
    states_.erase(&curve);
    if (succeeded)
        failed_trials_.erase(&curve);
    else
        failed_trials_.insert(&curve);
}

void procedural_curves::note_solved() {
    failed_trials_.clear();
    solved_.clear();
    std::ranges::copy_if(curves_, std::back_inserter(solved_),
                         [](const QEBQZGeometryH &curve) { return is_live(curve) && curve->IsSolved(); });
}

std::vector<QEBQZElementH> procedural_curves::broken() const {
    std::vector<QEBQZElementH> lost;
    std::ranges::copy_if(solved_, std::back_inserter(lost), [this](const QEBQZGeometryH &curve) {
        return is_live(curve) &&
               (!curve->IsSolved() || (failed_trials_.contains(curve.Get()) && is_measured(curve)));
    });
    return lost;
}

} // namespace sketch_solver
