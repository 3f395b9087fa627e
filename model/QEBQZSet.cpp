/*
 * Groups points and curves, and records each membership in the list, in a SetDependence constraint
 * and, where there is one, with the editor. AddGeometry and RemoveGeometry keep these in step and
 * change the list first. UpdateNode carries the membership into the engine once the nodes exist.
 * The set has no shape of its own, so transforming and scaling do nothing and its data is empty.
 */
#include "model/QEBQZSet.h"

#include "engine/interface/dimension_system.h"
#include "model/QEBQZModel.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZEditor.h"
#include "solver/element_queries.h"

#include <ranges>

using namespace sketch_solver;

QEBQZSet::QEBQZSet(const QEBQZObjectH &work_set) : QEBQZGeometry(work_set) {}

QEBQZSet::~QEBQZSet() = default;

const QEBQZType &QEBQZSet::Type() const { return QEBQZSet_Type; }

// ---- Members ----

int QEBQZSet::GetNumberOfGeometries() const { return _members.Size(); }

HRESULT QEBQZSet::GetGeometry(int index, QEBQZGeometryH &member) const {
    // The two failures differ: E_INVALIDARG means no such position, while E_FAIL means that the
    // member there is no longer live. RemoveGeometry depends on this.
    if (index < 1 || index > _members.Size())
        return E_INVALIDARG;
    member = _members[index];
    return is_live(member) ? S_OK : E_FAIL;
}

int QEBQZSet::GetIndex(const QEBQZGeometryH &geometry) const { return _members.Locate(geometry); }

HRESULT QEBQZSet::AddGeometry(const QEBQZGeometryH &geometry, int unchecked) {
    // With `unchecked` set, the caller answers for a live point or curve of the same model that is
    // not in the list yet.
    if (!unchecked) {
        if (!is_live(geometry) || geometry->GetModel() != GetModel() || !is_point_or_curve(geometry))
            return E_INVALIDARG;
        if (GetIndex(geometry) != 0)
            return E_FAIL;
    }
    // A notice may make the host drop its own handles.
    const QEBQZGeometryH self(this), member = geometry;
    _members.Append(member);
    QEBQZConstraintFactory::Create(GetWorkSet(), self, member, {}, QEB2DCstType::SetDependence);
    // Without a live model or an editor, the list and the constraint alone hold the membership.
    if (QEBQZEditor *editor = _Editor())
        editor->AddToSet(self, member);
    return S_OK;
}

HRESULT QEBQZSet::RemoveGeometry(int index) {
    const QEBQZGeometryH self(this);
    QEBQZGeometryH member;
    const HRESULT fetched = GetGeometry(index, member);
    if (fetched == E_INVALIDARG)
        return fetched;
    // An entry whose member is no longer live is removed as well. There is then no constraint to
    // look for and no editor to tell, and the call still succeeds.
    _members.RemovePosition(index);
    if (FAILED(fetched))
        return S_OK;

    // The member has already left the list, so if erasing the constraint leads back to
    // RemoveDependence, that finds index 0 and does nothing.
    if (QEBQZElementH tie = QEBQZConstraintIterator::Find(member, self, QEB2DCstType::SetDependence);
        is_live(tie))
        tie.Erase();
    if (QEBQZEditor *editor = _Editor())
        editor->RemoveFromSet(self, member);
    return S_OK;
}

void QEBQZSet::RemoveDependence(const QEBQZElementH &member) {
    // An element that is not a member is ignored.
    if (const int index = GetIndex(member); index != 0)
        RemoveGeometry(index);
}

QEBQZEditor *QEBQZSet::_Editor() const {
    const QEBQZModelH model = GetModel();
    return is_live(model) ? model->GetEditor() : nullptr;
}

// ---- As a geometry ----

void QEBQZSet::SetUpdateNodes(int activated) { _activated = static_cast<char>(activated); }
int QEBQZSet::IsActivated() const { return _activated == 1; }
int QEBQZSet::IsScalable() const { return 0; }
void QEBQZSet::ApplyScale(double) {}
void QEBQZSet::ApplyTransfo(QEBQZMathTransformation &) {}
int QEBQZSet::GetSizeOfData() const { return 0; }
void QEBQZSet::GetData(double *) const {}
void QEBQZSet::PutData(const double *) {}

// ---- In the engine ----

void *QEBQZSet::UpdateNode(dimension_system *engine) {
    // Making a node sends notices, which may change the list.
    const QEBListValQEBQZGeometryH members = _members;
    // The members get their nodes before the set does, from last to first, because only existing
    // nodes can be moved into it below.
    for (const QEBQZGeometryH &member : std::views::reverse(members))
        if (is_live(member) && member->WantsNode())
            member->UpdateNode(engine);
    _UpdateNode(engine);
    // This pass reads the current list and not the copy, so a member that left during the notices
    // is not moved. Members without a node are passed over.
    if (engine && _activated && HasNode())
        for (const QEBQZGeometryH &member : std::views::reverse(_members))
            if (is_live(member) && member->HasNode())
                engine->move_to_set(static_cast<g_node *>(member->GetNode()),
                                    static_cast<g_node *>(GetNode()));
    return GetNode();
}

/// The engine sets the members of an erased set free.
void QEBQZSet::RemoveNode(dimension_system *engine) { _RemoveNode(engine); }

void QEBQZSet::UpdateDiagnostic(dimension_system *engine) { _UpdateDiagnostic(engine); }
