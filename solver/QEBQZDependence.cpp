/*
 * Undoes the tie between a dependent element and the element it depends on when their constraint
 * is erased. If the first element is still live, it drops the dependence before the base class
 * erases the constraint itself. Afterwards the second element may be erased too, or for a set it
 * is kept.
 */
#include "solver/QEBQZDependence.h"

#include "model/QEBQZGeometry.h"
#include "solver/element_queries.h"
#include "solver/kept_element.h"

using namespace sketch_solver;

const QEBQZType &QEBQZDependence::Type() const { return QEBQZDependence_Type; }
QEB2DCstType QEBQZDependence::GetCstType() const { return QEB2DCstType::Dependence; }

void QEBQZDependence::Erase() {
    const QEBQZElementH &curve = GetElem1(), &parent = GetElem2();
    if (is_live(curve))
        as<QEBQZGeometry>(curve).RemoveDependence(parent);
    QEBQZConstraint2::Erase();
    if (is_live(parent) && parent->Autorization(PROTECTION_KEPT))
        parent.Erase();
}

const QEBQZType &QEBQZSetDependence::Type() const { return QEBQZSetDependence_Type; }
QEB2DCstType QEBQZSetDependence::GetCstType() const { return QEB2DCstType::SetDependence; }

void QEBQZSetDependence::Erase() {
    const QEBQZElementH &set = GetElem1(), &member = GetElem2();
    if (is_live(set)) {
        as<QEBQZGeometry>(set).RemoveDependence(member);
        set->Notify(QEBQZEventType::Modified);
    }
    // Both guards must outlive the base erase below, so they are named locals and not temporaries.
    const kept_element kept_set(set), kept_member(member);
    QEBQZConstraint2::Erase();
}
