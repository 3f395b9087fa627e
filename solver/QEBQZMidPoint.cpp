#include "solver/QEBQZMidPoint.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/engine_nodes.h"
#include "solver/geometric_relations.h"

#include <algorithm>
#include <utility>

using namespace sketch_solver;

namespace {

/// Sketches before this version judge a mid-point by its companion alone.
constexpr int own_status_version = 1400;

/// The codes rise from over-defined to well defined; "not solved" says nothing.
QEB2DCstDiag worse_of(QEB2DCstDiag first, QEB2DCstDiag second) {
    if (first == QEB2DCstDiag::NotSolved || second == QEB2DCstDiag::NotSolved)
        return std::max(first, second);
    return std::min(first, second);
}

/// Every point is equally far from two ends that have come together, so the engine's word is not enough.
bool lies_in_the_middle(const QEBQZConstraint &equidistance) {
    const QEBQZElementH points[] = {equidistance.GetElem1(), equidistance.GetElem2(),
                                    equidistance.GetElem3()};
    if (!std::ranges::all_of(points, is_live))
        return false;
    const auto place = [&](int index) { return as<QEBQZCartesianPoint>(points[index]).GetPoint(); };
    constexpr double slack_in_resolutions = 10.0;
    return place(2).DistanceTo(place(0)) <=
           place(0).DistanceTo(place(1)) + slack_in_resolutions * QEBQZTolerance::GetResolution();
}

/// Whether the point lies off the line and stays there, because both are fixed or in one set. The engine
/// solves nothing between such a pair, and would only carry the ends of the line to where they are equally
/// far.
bool stays_off_line(const QEBQZElementH &line, const QEBQZElementH &point) {
    const auto &bar = as<QEBQZLineBd>(line);
    const QEBQZMathVector to_point = as<QEBQZCartesianPoint>(point).GetPoint() - bar.GetOrigin();
    if (std::abs(to_point * bar.GetDirection().Normal()) <= QEBQZTolerance::GetResolution())
        return false;
    const QEBQZElementH set = active_set_of(line);
    return (!set.IsNull() && set == active_set_of(point)) ||
           !(QEBQZConstraintManager::IsMovable(line) || QEBQZConstraintManager::IsMovable(point));
}

} // namespace

const QEBQZType &QEBQZMidPoint::Type() const { return QEBQZMidPoint_Type; }
QEB2DCstType QEBQZMidPoint::GetCstType() const { return QEB2DCstType::MidPoint; }

void QEBQZMidPoint::_CreateCompanion(dimension_system *engine) {
    QEBQZCartesianPointH start, end;
    if (FAILED(QEBQZConstraintAnalysis::GetLimits(GetElem1(), start, end)) || !HasNode() || !is_live(start) ||
        !is_live(end) || stays_off_line(GetElem1(), GetElem2()))
        return;
    QEBQZHandle<QEBQZEquidistantPoint> companion;
    companion.Create(GetWorkSet());
    // The host has heard of the creation, and may have erased either constraint.
    if (!is_live(companion) || !IsAlive() || !HasNode())
        return companion.Erase();
    _companion = companion;
    companion->Create3(start, end, GetElem2());
    companion->SetNode(NODE_WANTED);
    companion->UpdateNode(engine);
}

void QEBQZMidPoint::_EraseCompanion() { std::exchange(_companion, {}).Erase(); }

void QEBQZMidPoint::Erase() {
    _EraseCompanion();
    QEBQZConstraint2::Erase();
}

void QEBQZMidPoint::SetCstMode(QEB2DCstMode mode) {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    if (is_live(_companion))
        _companion->SetCstMode(mode);
    QEBQZConstraint2::SetCstMode(mode);
}

// A drag does not read the diagnostics again. A mid-point that has failed already is no news.
HRESULT QEBQZMidPoint::Synchronize() {
    return is_live(_companion) && GetDiagnostic() == QEB2DCstDiag::WellDefined &&
                   !lies_in_the_middle(as<QEBQZConstraint>(_companion))
               ? S_FALSE
               : S_OK;
}

void QEBQZMidPoint::SetNode(void *node) {
    if (node && !_companion.IsNull()) {
        _companion->SetNode(NODE_WANTED);
        node = NODE_WANTED;
    }
    QEBQZConstraint2::SetNode(node);
    if (!node)
        _EraseCompanion();
}

void *QEBQZMidPoint::UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    // First, or `SetNode` would not take the new node.
    _EraseCompanion();
    void *node = QEBQZConstraint2::UpdateNode(engine);
    if (!HasNode())
        return node;
    _CreateCompanion(engine);
    if (_companion.IsNull() || !_companion->GetNode()) {
        // A point that is merely on the line must not pass for its middle. With an end point that the host
        // has taken out the constraint takes no part; without any, or where it cannot hold, it is refused.
        const bool is_refused = IsAlive() && _companion.IsNull();
        RemoveNode(engine);
        SetNode(is_refused ? NODE_WANTED : nullptr);
    }
    return GetNode();
}

void QEBQZMidPoint::RemoveNode(dimension_system *engine) {
    if (!_companion.IsNull())
        _companion->RemoveNode(engine);
    QEBQZConstraint2::RemoveNode(engine);
}

void QEBQZMidPoint::UpdateDiagnostic(dimension_system *engine) {
    QEB2DCstDiag diagnostic = QEB2DCstDiag::NotSolved;
    if (const QEBQZModelH model = GetModel();
        is_live(model) && model->GetSketchVersion() >= own_status_version) {
        // Read without a notice: the host hears only of what comes out in the end.
        if (d_node *node = node_of<d_node>(*this); node && engine)
            diagnostic = _DiagnosticOf(engine->status_d(node));
    }
    if (const QEBQZConstraintH companion = _companion; is_live(companion) && companion->GetNode()) {
        companion->UpdateDiagnostic(engine);
        diagnostic = worse_of(diagnostic, companion->GetDiagnostic());
        if (stays_off_line(GetElem1(), GetElem2()) ||
            (diagnostic == QEB2DCstDiag::WellDefined && !lies_in_the_middle(*companion.Get())))
            diagnostic = QEB2DCstDiag::NotConsistent;
    } else if (HasNode()) {
        // The host has taken the companion away, and the point is merely on the line.
        diagnostic = QEB2DCstDiag::NotConsistent;
    }
    SetDiagnostic(diagnostic);
}
