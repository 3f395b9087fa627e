#include "solver/QEBQZDistance.h"

#include "host/math_values.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZModel.h"
#include "solver/engine_nodes.h"

#include <cmath>

using namespace sketch_solver;

namespace {

bool are_parallel_lines(const QEBQZElementH &first, const QEBQZElementH &second) {
    return is_live(first) && is_live(second) && is_bounded_line(first) && is_bounded_line(second) &&
           SpecialAngle(QEBQZLineBdH(first), QEBQZLineBdH(second), first->GetModel()->GetTolAngle()) ==
               RELATION_PARALLEL;
}

} // namespace

const QEBQZType &QEBQZDistance::Type() const { return QEBQZDistance_Type; }
QEB2DCstType QEBQZDistance::GetCstType() const { return QEB2DCstType::Distance; }

const QEBQZElementH &QEBQZDistance::GetDirection() const { return _direction; }

void QEBQZDistance::SetDirection(const QEBQZElementH &line) { _StoreDirection(_direction, line); }

void *QEBQZDistance::UpdateNode(dimension_system *engine) {
    // The engine asks for the node of the direction while it adds the distance.
    if (WantsNode())
        updated_node_of(_direction, engine);
    return QEBQZDimension2::UpdateNode(engine);
}

void QEBQZDistance::UpdateDiagnostic(dimension_system *engine) {
    d_node *node = node_of<d_node>(*this);
    if (!node || !engine)
        return;
    const d_status_code status = engine->status_d(node);
    // A measure between fixed lines that are parallel has asked nothing of the engine.
    if (GetCstMode() == QEB2DCstMode::Measured && status == D_BETWEEN_FIXED &&
        are_parallel_lines(GetElem1(), GetElem2()))
        SetDiagnostic(QEB2DCstDiag::NotSolved);
    else
        _UpdateDiagnostic(status);
}

const QEBQZType &QEBQZAngle::Type() const { return QEBQZAngle_Type; }
QEB2DCstType QEBQZAngle::GetCstType() const { return QEB2DCstType::Angle; }

HRESULT QEBQZAngle::SetValue(const double &value) {
    double reduced = std::fmod(value, QEB2PI);
    if (reduced < 0.0)
        reduced += QEB2PI;
    // A tiny negative angle rounds up to the whole turn.
    return QEBQZDimension2::SetValue(reduced == QEB2PI ? 0.0 : reduced);
}
