#include "solver/QEBQZLength.h"

#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/engine_nodes.h"

using namespace sketch_solver;

const QEBQZType &QEBQZLength::Type() const { return QEBQZLength_Type; }
QEB2DCstType QEBQZLength::GetCstType() const { return QEB2DCstType::Length; }

const QEBQZElementH &QEBQZLength::GetDirection() const { return _direction; }

void QEBQZLength::SetDirection(const QEBQZElementH &line) {
    _direction = line;
    ModifyAfter();
}

void *QEBQZLength::UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    QEBQZCartesianPointH start, end;
    QEBQZConstraintAnalysis::GetLimits(GetElem1(), start, end);
    if (!WantsNode()) // Making an end point sends notices, in which the host may have erased the length.
        return GetNode();

    g_node *start_node = updated_node_of(start, engine);
    g_node *end_node = updated_node_of(end, engine);
    // The engine asks for the node of the direction while it adds the distance.
    updated_node_of(_direction, engine);
    SetNode(start_node && end_node && engine
                ? engine->add_d(application_pointer_of(this), start_node, end_node)
                : nullptr);
    return GetNode();
}

void QEBQZLength::RemoveNode(dimension_system *engine) { _RemoveDimensionNode(engine); }
void QEBQZLength::UpdateDiagnostic(dimension_system *engine) { _ReadDimensionStatus(engine); }
