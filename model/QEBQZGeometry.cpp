/*
 * Supplies what a sketch geometry falls back on when its own kind says nothing: refusals for
 * optional operations, and shared steps that tie it to the engine. _UpdateNode puts it into the
 * engine, _UpdateDiagnostic reads the engine's verdict back, and _RemoveNode takes it out again.
 * They share the node slot, which holds null, the NODE_WANTED marker or a real node, so HasNode
 * has to be asked before the slot is cast to g_node.
 */
#include "model/QEBQZGeometry.h"

#include "engine/interface/dimension_system.h"
#include "model/geometry_diagnostic.h"

using namespace sketch_solver;

// Hosts cannot see the engine's names for these bits, and the mask is handed on as it comes.
static_assert(FREE_RADIUS == +GRX_RADIUS_UNDERDEFINED &&
              FREE_MAJOR_RADIUS == +GRX_MAJOR_RADIUS_UNDERDEFINED &&
              FREE_MINOR_RADIUS == +GRX_MINOR_RADIUS_UNDERDEFINED && FREE_ANGLE == +GRX_ANGLE_UNDERDEFINED &&
              FREE_POSITION == +GRX_POSITION_UNDERDEFINED);

QEBQZGeometry::QEBQZGeometry(const QEBQZObjectH &work_set) : QEBQZElement(work_set) {
    _diagnostic = QEB2DCstDiag::UnderDefined;
}

QEBQZGeometry::~QEBQZGeometry() = default;

HRESULT QEBQZGeometry::GetUnderDefinedStatus(unsigned long *status) const {
    // Cleared even though the call fails, so a caller that ignores the result reads no freedoms.
    if (status)
        *status = 0;
    return E_FAIL;
}

HRESULT QEBQZGeometry::SetUnderDefinedStatus(unsigned long) { return E_FAIL; }

HRESULT QEBQZGeometry::GetResultGeometry(QEBPlane *, QEBGeometry *&) const { return E_NOTIMPL; }

HRESULT QEBQZGeometry::GetResultBody(QEBPlane *, QEBBody *&, int) const { return E_NOTIMPL; }

int QEBQZGeometry::IsProcedural() const { return 0; }

int QEBQZGeometry::IsSolved() const { return 0; }

HRESULT QEBQZGeometry::Compute() { return E_NOTIMPL; }

void QEBQZGeometry::RemoveDependence(const QEBQZElementH &) {}

HRESULT QEBQZGeometry::Regenerate(dimension_system *, int) { return E_NOTIMPL; }

void QEBQZGeometry::GetParents(int, QEBListValQEBQZGeometryH &parents) const { parents.RemoveAll(); }

char QEBQZGeometry::GetLevel() const { return _level; }

HRESULT QEBQZGeometry::SetLevel(char level) {
    _level = level;
    return S_OK;
}

int QEBQZGeometry::GetVersion() const { return _version; }

HRESULT QEBQZGeometry::SetVersion(int version) {
    _version = version;
    return S_OK;
}

void *QEBQZGeometry::_UpdateNode(dimension_system *engine) {
    if (!WantsNode())
        return GetNode();
    // The engine's callbacks get this pointer back as that of an element.
    g_node *node = engine ? engine->add_g(static_cast<QEBQZElement *>(this)) : nullptr;
    // With an engine that returned no node the slot keeps NODE_WANTED, so the wish survives for a
    // later call. Without an engine the slot becomes null.
    SetNode(node || !engine ? node : NODE_WANTED);
    if (node && !Autorization(PROTECTION_FIXED))
        engine->fix(node);
    return node;
}

void QEBQZGeometry::_RemoveNode(dimension_system *engine) {
    if (!GetNode())
        return;
    // The slot may hold just the marker, which must not reach erase_g. It is read before SetNode
    // clears it.
    auto *node = HasNode() ? static_cast<g_node *>(GetNode()) : nullptr;
    SetNode(nullptr);
    if (node && engine)
        engine->erase_g(node);
}

void QEBQZGeometry::_UpdateDiagnostic(dimension_system *engine) {
    if (!HasNode() || !engine)
        return;
    auto *node = static_cast<g_node *>(GetNode());
    const g_status_code status = engine->status_g(node);

    // The freedoms first, so that whoever hears of the diagnostic finds them.
    if (status == G_UNDER_DEFINED) {
        // A negative answer leaves the stored freedoms as they were. A kind that keeps none
        // refuses the mask, and its diagnostic is still set below.
        if (const int freedoms = engine->underdefined_status(node); freedoms >= 0)
            SetUnderDefinedStatus(static_cast<unsigned long>(freedoms));
    }
    SetDiagnostic(diagnostic_of(status));
}

void QEBQZGeometry::_DefinitionChanged() {
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    ModifyAfter();
    MarkForRebuild();
}

void QEBQZGeometry::_UpdateProceduralDiagnostic(dimension_system *engine) {
    if (IsSolved())
        QEBQZGeometry::_UpdateDiagnostic(engine);
    else
        SetDiagnostic(QEB2DCstDiag::NotConsistent);
}
