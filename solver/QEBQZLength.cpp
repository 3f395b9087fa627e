#include "solver/QEBQZLength.h"

#include "model/QEBQZCartesianPoint.h"
#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/engine_nodes.h"

using namespace sketch_solver;

const QEBQZType &QEBQZLength::Type() const { return QEBQZLength_Type; }
QEB2DCstType QEBQZLength::GetCstType() const { return QEB2DCstType::Length; }

const QEBQZElementH &QEBQZLength::GetDirection() const { return _direction; }

void QEBQZLength::SetDirection(const QEBQZElementH &line) { _StoreDirection(_direction, line); }

void *QEBQZLength::UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    QEBQZCartesianPointH start, end;
    // Making an end point sends notices, in which the host may erase the length.
    if (FAILED(QEBQZConstraintAnalysis::GetLimits(GetElem1(), start, end)) || !WantsNode())
        return GetNode();

    // The engine asks for the node of the direction while it adds the distance.
    updated_node_of(_direction, engine);
    const auto add = [&](auto... ends) { return engine->add_d(application_pointer_of(this), ends...); };
    SetNode(node_over(engine, add, start, end));
    return GetNode();
}

void QEBQZLength::RemoveNode(dimension_system *engine) { _RemoveDimensionNode(engine); }
void QEBQZLength::UpdateDiagnostic(dimension_system *engine) { _ReadDimensionStatus(engine); }
