#include "solver/QEBQZReference.h"

#include "solver/engine_nodes.h"

using namespace sketch_solver;

namespace {

QEB2DCstDiag diagnostic_of(g_status_code status) {
    switch (status) {
    case G_FIXED:
    case G_FROZEN:
    case G_WELL_DEFINED:
    case G_UNDER_DEFINED:
        return QEB2DCstDiag::WellDefined;
    case G_OVER_DEFINED:
    case G_NON_ALGEBRAIC:
        return QEB2DCstDiag::OverDefined;
    case G_NOT_CONSISTENT:
    case G_NOT_CONSISTENT_DIMENSIONS:
    case G_NOT_CONSISTENT_OTHER:
    case G_NOT_CONSISTENT_UNKNOWN:
        return QEB2DCstDiag::NotConsistent;
    case G_NOT_CHANGED:
        return QEB2DCstDiag::NotChanged;
    default:
        return QEB2DCstDiag::NotSolved;
    }
}

} // namespace

QEBQZReference::QEBQZReference(const QEBQZObjectH &work_set) : QEBQZConstraint(work_set) {
    _diagnostic = QEB2DCstDiag::WellDefined;
}

const QEBQZType &QEBQZReference::Type() const { return QEBQZReference_Type; }
QEB2DCstType QEBQZReference::GetCstType() const { return QEB2DCstType::Reference; }

void *QEBQZReference::UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    g_node *node = updated_node_of(GetElem1(), engine);
    _has_fixed_node = node && engine && engine->status_g(node) != G_FIXED;
    if (_has_fixed_node)
        engine->fix(node);
    SetNode(node);
    SetDiagnostic(QEB2DCstDiag::WellDefined);
    return node;
}

void QEBQZReference::RemoveNode(dimension_system *engine) {
    if (!GetNode())
        return;
    // The geometry may have left the engine first, and then the shared node is gone.
    g_node *node = node_of<g_node>(*this);
    if (_has_fixed_node && node && engine && node == GetElem1()->GetNode())
        engine->fix(node);
    _has_fixed_node = false;
    SetNode(nullptr);
    _diagnostic = QEB2DCstDiag::NotSolved;
}

void QEBQZReference::UpdateDiagnostic(dimension_system *engine) {
    if (g_node *node = node_of<g_node>(*this); node && engine)
        SetDiagnostic(diagnostic_of(engine->status_g(node)));
}
