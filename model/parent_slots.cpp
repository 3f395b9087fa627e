/*
 * Keeps the fixed places of a procedural curve in step with its dependences. A replacement is
 * checked first and then made with the curve out of the solver: the place changes, the former
 * parent is untied if no other place holds it, and the new one is tied. When a dependence is lost,
 * its parent's places are emptied or go to a tied parent that has no place yet.
 */
#include "model/parent_slots.h"

#include "host/errors.h"
#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/element_queries.h"

#include <algorithm>
#include <cassert>

namespace sketch_solver {
namespace {

bool fits(parent_slots::slot_kind kind, const QEBQZObjectH &parent) {
    return kind == parent_slots::point_slot ? is_point(parent) : is_bounded_curve(parent);
}

} // namespace

parent_slots::parent_slots(QEBQZGeometry &curve, std::initializer_list<slot_kind> kinds,
                           const char *class_name, std::vector<int> report_lines)
    : curve_(curve), kinds_(kinds), parents_(kinds.size()), class_name_(class_name),
      report_lines_(std::move(report_lines)) {
    assert(report_lines_.empty() || report_lines_.size() == parents_.size());
}

QEBQZGeometryH parent_slots::operator[](std::size_t index) const {
    return parents_[index].Erased() ? QEBQZGeometryH() : parents_[index];
}

bool parent_slots::is_empty() const { return std::ranges::all_of(parents_, &QEBQZObjectH::Erased); }

bool parent_slots::holds(const QEBQZObjectH &parent) const {
    return std::ranges::any_of(parents_, [&](const QEBQZObjectH &held) { return held == parent; });
}

HRESULT parent_slots::replace(std::size_t index, const QEBQZGeometryH &given) {
    // A parent that is not live counts as null, so it empties the place instead of being refused.
    const QEBQZGeometryH parent = is_live(given) ? given : QEBQZGeometryH();
    if (!is_in_open_model(curve_) ||
        (!parent.IsNull() && !(fits(kinds_[index], parent) && may_depend_on(curve_, parent))))
        return E_INVALIDARG;

    const out_of_solver changing(curve_);
    const QEBQZGeometryH former = std::exchange(parents_[index], parent);
    if (former == parent)
        return S_FALSE;
    // Looks at the places after the exchange. With A in places 0 and 1, putting B into 0 leaves A
    // in 1, so A keeps its dependence.
    if (!holds(former))
        untie_parent(curve_, former);
    tie_parent(curve_, parent);
    return S_OK;
}

HRESULT parent_slots::replace_point(std::size_t index, const QEBQZGeometryH &point) {
    // Copied before `replace` overwrites the place; whether the point is isolated can be told only
    // after it is untied.
    const QEBQZGeometryH former = parents_[index];
    const HRESULT status = replace(index, point);
    if (status == S_OK && QEBQZConstraintIterator::IsPointIsolated(former))
        former.Erase();
    return status;
}

QEBQZGeometryH parent_slots::unplaced_parent() const {
    QEBQZGeometryH newest;
    for (const QEBQZGeometryH &parent : tied_parents(curve_))
        if (!holds(parent))
            newest = parent;
    return newest;
}

void parent_slots::lose(const QEBQZElementH &parent) {
    if (parent.Erased())
        return;
    // The successor is looked up while the lost parent still fills its places. Once cleared from
    // them, it could itself be found as tied but unplaced.
    const QEBQZGeometryH lost = parent, successor = unplaced_parent();
    for (std::size_t index = 0; index < parents_.size(); ++index) {
        if (parents_[index] != lost)
            continue;
        const bool steps_in = fits(kinds_[index], successor);
        parents_[index] = steps_in ? successor : QEBQZGeometryH();
        // The place is already empty when the error is reported. Without a successor it is emptied
        // silently.
        if (!steps_in && !successor.IsNull())
            QEBFatalError(kinds_[index] == point_slot
                              ? "AssertionFailed:hNew_Depend->GetElem2()->IsA(QEBQZCartesianPoint_Type)"
                              : "AssertionFailed:hNew_Depend->GetElem2()->IsKindOf(QEBQZCurveBd_Type)",
                          class_name_, report_lines_.empty() ? __LINE__ : report_lines_[index]);
    }
}

} // namespace sketch_solver
