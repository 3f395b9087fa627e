/*
 * Fixes a geometry by way of the geometry's own engine node, which it stores as its node without
 * adding one. What `UpdateNode` finds on that node decides whether `RemoveNode` has a fix to take
 * back.
 */
#include "solver/QEBQZReference.h"

#include "model/geometry_diagnostic.h"
#include "solver/engine_nodes.h"

using namespace sketch_solver;

QEBQZReference::QEBQZReference(const QEBQZObjectH &work_set) : QEBQZConstraint(work_set) {
    _diagnostic = QEB2DCstDiag::WellDefined;
}

const QEBQZType &QEBQZReference::Type() const { return QEBQZReference_Type; }
QEB2DCstType QEBQZReference::GetCstType() const { return QEB2DCstType::Reference; }

void *QEBQZReference::UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    const auto share = [&](g_node *node) {
        // Asked before `fix` changes the answer. On geometry that is fixed already the flag stays
        // false, and `RemoveNode` then leaves it fixed.
        _has_fixed_node = engine->status_g(node) != G_FIXED;
        if (_has_fixed_node)
            engine->fix(node);
        return node;
    };
    SetNode(node_over(engine, share, GetElem1()));
    SetDiagnostic(QEB2DCstDiag::WellDefined);
    return GetNode();
}

void QEBQZReference::RemoveNode(dimension_system *engine) {
    if (!GetNode())
        return;
    // The geometry may have left the engine first, and then the shared node is gone.
    g_node *node = node_of<g_node>(*this);
    // Only compares the stored pointer with the geometry's present node; a second `fix` on the
    // same node undoes the first.
    if (_has_fixed_node && node && engine && node == GetElem1()->GetNode())
        engine->fix(node);
    _has_fixed_node = false;
    SetNode(nullptr);
    _diagnostic = QEB2DCstDiag::NotSolved;
}

void QEBQZReference::UpdateDiagnostic(dimension_system *engine) {
    g_node *node = node_of<g_node>(*this);
    if (!node || !engine)
        return;
    // A constraint has no freedoms of its own.
    const QEB2DCstDiag diagnostic = diagnostic_of(engine->status_g(node));
    SetDiagnostic(diagnostic == QEB2DCstDiag::UnderDefined ? QEB2DCstDiag::WellDefined : diagnostic);
}
