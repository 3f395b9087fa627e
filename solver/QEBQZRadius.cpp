/*
 * Ties a radius dimension to the engine: a node is made over the curve's node when one is wanted,
 * its status is later read into the diagnostic, and it is erased on removal. The major and minor
 * variants change only their type identifiers, so they share these node operations.
 */
#include "solver/QEBQZRadius.h"

#include "solver/engine_nodes.h"

using namespace sketch_solver;

const QEBQZType &QEBQZRadius::Type() const { return QEBQZRadius_Type; }
QEB2DCstType QEBQZRadius::GetCstType() const { return QEB2DCstType::Radius; }

void *QEBQZRadius::UpdateNode(dimension_system *engine) {
    const auto add = [&](g_node *curve) { return engine->add_r(application_pointer_of(this), curve); };
    if (WantsNode())
        SetNode(node_over(engine, add, GetElem1()));
    return GetNode();
}

void QEBQZRadius::RemoveNode(dimension_system *engine) {
    // Read before `SetNode(nullptr)`, which gives up the pointer that `erase_r` still needs.
    r_node *node = node_of<r_node>(*this);
    SetNode(nullptr);
    if (node && engine)
        engine->erase_r(node);
}

void QEBQZRadius::UpdateDiagnostic(dimension_system *engine) {
    if (r_node *node = node_of<r_node>(*this); node && engine)
        _UpdateDiagnostic(engine->status_r(node));
}

const QEBQZType &QEBQZMajorRadius::Type() const { return QEBQZMajorRadius_Type; }
QEB2DCstType QEBQZMajorRadius::GetCstType() const { return QEB2DCstType::MajorRadius; }

const QEBQZType &QEBQZMinorRadius::Type() const { return QEBQZMinorRadius_Type; }
QEB2DCstType QEBQZMinorRadius::GetCstType() const { return QEB2DCstType::MinorRadius; }
