/*
 * Makes, finds and erases the dependences that tie a computed curve to its parents, and refuses a
 * parent that would close a cycle. Two scope guards support such changes. One marks parents as
 * kept, so that they survive the erasing of a dependence; the other takes the curve out of the
 * editor and puts it back at the end of the scope.
 */
#include "model/procedural_parents.h"

#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZEditor.h"
#include "solver/element_queries.h"

#include <unordered_set>

namespace sketch_solver {
namespace {

QEBQZEditor *open_editor_of(const QEBQZElement &element) {
    const QEBQZModelH model = element.GetModel();
    return model.IsNull() ? nullptr : model->GetEditor();
}

} // namespace

bool is_in_open_model(const QEBQZElement &curve) {
    return curve.IsAlive() && is_live(curve.GetWorkSet()) && is_live(curve.GetModel());
}

std::vector<QEBQZGeometryH> tied_parents(const QEBQZGeometry &curve) {
    std::vector<QEBQZGeometryH> parents;
    // The curve can also be the second element of a dependence, as the parent of another curve.
    // The test on the first element leaves those out.
    for (QEBQZConstraintIterator tie(&curve); tie(QEB2DCstType::Dependence);)
        if (tie->IsAlive() && tie->GetElem1().Get() == &curve && is_live(tie->GetElem2()))
            parents.push_back(tie->GetElem2());
    return parents;
}

// Walks up through the ancestors with an explicit stack. If P is computed from the curve C, P is
// popped and C pushed; once C is popped the answer is false. A curve given as its own parent is
// refused in the first round. `seen` keeps a shared ancestor from being expanded twice.
bool may_depend_on(const QEBQZGeometry &curve, const QEBQZGeometryH &parent) {
    if (!is_live(parent) || parent->GetModel() != curve.GetModel())
        return false;
    std::vector<QEBQZGeometryH> ancestors{parent};
    std::unordered_set<const QEBQZGeometry *> seen;
    while (!ancestors.empty()) {
        const QEBQZGeometryH ancestor = std::move(ancestors.back());
        ancestors.pop_back();
        if (ancestor.Get() == &curve)
            return false;
        if (!ancestor->IsProcedural() || !seen.insert(ancestor.Get()).second)
            continue;
        // Between fixed elements there is no dependence, and a dependence need not have a place yet.
        QEBListValQEBQZGeometryH placed;
        ancestor->GetParents(0, placed);
        ancestors.insert(ancestors.end(), placed.begin(), placed.end());
        std::ranges::move(tied_parents(*ancestor.Get()), std::back_inserter(ancestors));
    }
    return true;
}

void tie_parent(QEBQZGeometry &curve, const QEBQZGeometryH &parent) {
    const QEBQZElementH child(&curve), tied(parent);
    if (!is_live(tied) || (!is_free(child) && !is_free(tied)))
        return;
    QEBQZConstraintFactory::Create(curve.GetWorkSet(), child, tied, NULL_element, QEB2DCstType::Dependence);
    // A host that erases the dependence on notice of its creation does so before that knows the curve.
    if (QEBQZConstraintIterator::Find(child, tied, QEB2DCstType::Dependence).IsNull() && is_live(child))
        curve.RemoveDependence(tied);
}

void untie_parent(const QEBQZGeometry &curve, const QEBQZGeometryH &parent) {
    // Must live until the dependence is erased below, which would otherwise take the parent along.
    const kept_parents kept({&parent, 1});
    QEBQZConstraintIterator::Find(&curve, parent, QEB2DCstType::Dependence).Erase();
}

void append_parent(QEBListValQEBQZGeometryH &list, const QEBQZGeometryH &parent, int deep) {
    if (parent.Erased())
        return;
    // With `deep`, a procedural parent is replaced by its ancestors and does not appear itself.
    if (!deep || !parent->IsProcedural())
        return list.Append(parent);
    QEBListValQEBQZGeometryH ancestors;
    parent->GetParents(deep, ancestors);
    for (const QEBQZGeometryH &ancestor : ancestors)
        list.Append(ancestor);
}

kept_parents::kept_parents(std::span<const QEBQZGeometryH> parents) {
    for (const QEBQZGeometryH &parent : parents) {
        // A parent that is already kept is not recorded. So a repeated entry is marked once, and
        // an inner guard does not clear the mark that an outer one still needs.
        if (!is_live(parent) || !parent->Autorization(PROTECTION_KEPT))
            continue;
        parent->SetProtection(static_cast<char>(parent->GetProtection() | PROTECTION_KEPT));
        marked_.push_back(parent);
    }
}

kept_parents::~kept_parents() {
    for (const QEBQZGeometryH &parent : marked_)
        parent->SetProtection(static_cast<char>(parent->GetProtection() & ~PROTECTION_KEPT));
}

out_of_solver::out_of_solver(const QEBQZGeometry &curve) : curve_(&curve) {
    if (QEBQZEditor *editor = open_editor_of(curve))
        editor->Remove(curve_);
}

// The editor may have gone, or come, in a notice meanwhile.
out_of_solver::~out_of_solver() {
    if (QEBQZEditor *editor = open_editor_of(*curve_.Get()))
        editor->Add(curve_);
}

} // namespace sketch_solver
