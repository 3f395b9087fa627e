/*
 * Passes an editor's calls for solving, dragging and membership on to the constraint manager that
 * it shares with the model's other editors. A new editor finds the model's manager or makes one
 * and attaches itself, and its destructor detaches it. Callbacks set on the model class report
 * created and erased elements to that manager. The calls that solve or move geometry run inside
 * with_notices_held; the others reach the manager directly, several of them through a copied
 * shared_ptr that keeps it alive until they return.
 */
#include "solver/QEBQZEditor.h"

#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/element_queries.h"
#include "solver/held_notices.h"

#include <vector>

using namespace sketch_solver;

namespace {

using shared_manager = std::shared_ptr<QEBQZConstraintManager>;

/// The node fields of a model's elements can serve one engine only.
shared_manager manager_for(const QEBQZModelH &model) {
    if (is_live(model) && is_kind_of(model, QEBQZModel_Type) && model->GetConstraintManager())
        return model->GetConstraintManager()->shared_from_this();
    // A model that fails the tests above still gets a manager, so that an editor has one to call
    // in every case. Only an open manager is given the model as a work set.
    const auto manager = std::make_shared<QEBQZConstraintManager>(model);
    if (manager->IsOpen())
        manager->AddWorkSet(model);
    return manager;
}

/// A manager outlives its last editor when that is destroyed during one of its operations, and until that
/// ends it must still hear of erased elements.
QEBQZConstraintManager *manager_without_editor(const QEBQZElementH &element) {
    const QEBQZModelH model = element->GetModel();
    return model.IsNull() ? nullptr : model->GetConstraintManager();
}

// Removing one element can erase others, so the walks below are over copies.

void remove_geometry(QEBQZConstraintManager &manager, const QEBQZElementH &geometry) {
    std::vector<QEBQZElementH> constraints;
    for (QEBQZConstraintIterator constraint(geometry); constraint();)
        constraints.push_back(constraint.GetReference());
    // The constraints go before the geometry, so that it is taken out only once what was tied to
    // it has gone.
    for (const QEBQZElementH &constraint : constraints)
        manager.RemoveConstraint(constraint);
    manager.RemoveGeometry(geometry);
}

/// False for an element of a kind that is never solved.
bool remove_element(QEBQZConstraintManager &manager, const QEBQZElementH &element) {
    if (is_solved_geometry(element)) {
        remove_geometry(manager, element);
    } else if (is_constraint(element)) {
        manager.RemoveConstraint(element);
    } else if (is_kind_of(element, QEBQZWorkSet_Type)) {
        std::vector<QEBQZElementH> members;
        for (QEBQZWorkSetIterator member(element); member();)
            members.push_back(member.key());
        // The recursion also handles a work set inside another. The result is ignored, so a member
        // of a kind that is never solved does not make the whole removal fail.
        for (const QEBQZElementH &member : members)
            remove_element(manager, member);
    } else {
        return false;
    }
    return true;
}

// The manager is taken by value: this copy keeps it alive even if the calling editor is destroyed
// before the function returns.
HRESULT change_set_membership(const shared_manager manager, const QEBQZGeometryH &set,
                              const QEBQZGeometryH &member, bool joins) {
    if (!manager->Holds(set) || !is_a(set, QEBQZSet_Type) || !manager->Holds(member) ||
        !is_point_or_curve(member))
        return E_UNEXPECTED;
    // One call serves both directions: joining passes the set, and leaving passes a null handle as
    // the destination.
    manager->MoveToSet(member, joins ? set : QEBQZGeometryH());
    return S_OK;
}

} // namespace

QEBQZEditor::QEBQZEditor(const QEBQZModelH &model) : _manager(manager_for(model)) {
    // The callbacks belong to the model class and not to one model, so each new editor assigns the
    // same two functions again. Which editor they act for arrives as their first argument.
    QEBQZModel::CreateCallback = AddNode;
    QEBQZModel::EraseCallback = RemoveNode;
    _manager->Attach(*this);
}

QEBQZEditor::QEBQZEditor(const QEBQZEditor &other) : _manager(other._manager) { _manager->Attach(*this); }

QEBQZEditor &QEBQZEditor::operator=(const QEBQZEditor &other) {
    // Editors with the same manager are already attached to it, so self-assignment and assignment
    // within one model do nothing. Otherwise the pointer is replaced last, because Detach still
    // needs the old manager.
    if (_manager != other._manager) {
        other._manager->Attach(*this);
        _manager->Detach(*this);
        _manager = other._manager;
    }
    return *this;
}

QEBQZEditor::~QEBQZEditor() { _manager->Detach(*this); }

void QEBQZEditor::AddNode(QEBQZEditor *editor, const QEBQZElementH &element) {
    // What the element is tied to is announced by its own creation.
    if (editor)
        editor->_manager->Add(element, QEBQZConstraintManager::ALONE);
}

void QEBQZEditor::RemoveNode(QEBQZEditor *editor, const QEBQZElementH &element) {
    // A null editor does not end the matter here as it does in AddNode: the manager is then looked
    // up through the element's model.
    QEBQZConstraintManager *manager = editor ? editor->_manager.get() : manager_without_editor(element);
    if (!manager)
        return;
    // A geometry is taken out by itself here, whereas Remove first takes out the constraints on
    // it.
    if (is_constraint(element))
        manager->RemoveConstraint(element);
    else if (is_solved_geometry(element))
        manager->RemoveGeometry(element);
}

HRESULT QEBQZEditor::Add(const QEBQZElementH &element) {
    // When this test fails, a null handle answers E_UNEXPECTED and any other element E_INVALIDARG,
    // also if the cause is a closed manager.
    if (!_manager->IsOpen() || !_manager->Holds(element))
        return element.IsNull() ? E_UNEXPECTED : E_INVALIDARG;
    if (is_solved_geometry(element) || is_constraint(element))
        _manager->Add(element, QEBQZConstraintManager::WITH_CONNECTED);
    else if (is_kind_of(element, QEBQZWorkSet_Type))
        _manager->AddWorkSet(element);
    else
        return E_UNEXPECTED;
    return S_OK;
}

HRESULT QEBQZEditor::Remove(const QEBQZElementH &element) {
    if (!_manager->IsOpen() || !_manager->Holds(element))
        return element.IsNull() ? E_UNEXPECTED : E_INVALIDARG;
    // Manager and element are both passed as copies that last until the statement ends. The
    // removal may therefore clear the caller's handle, or destroy this editor, without leaving a
    // dangling reference.
    return remove_element(*shared_manager(_manager), QEBQZElementH(element)) ? S_OK : E_UNEXPECTED;
}

HRESULT QEBQZEditor::AddToSet(const QEBQZGeometryH &set, const QEBQZGeometryH &member) {
    return change_set_membership(_manager, set, member, true);
}

HRESULT QEBQZEditor::RemoveFromSet(const QEBQZGeometryH &set, const QEBQZGeometryH &member) {
    return change_set_membership(_manager, set, member, false);
}

HRESULT QEBQZEditor::Evaluate(const QEBListValQEBQZGeometryH &geometries, int again, QEB2DSolvingMode mode) {
    return with_notices_held(_manager, [&](QEBQZConstraintManager &manager) {
        return manager.Evaluate(geometries, again != 0, mode);
    });
}

HRESULT QEBQZEditor::Modify(const QEBQZConstraintH &constraint, const double *value, int again,
                            QEB2DSolvingMode mode) {
    return with_notices_held(_manager, [&](QEBQZConstraintManager &manager) {
        // Only 1 counts as `again` here, while Evaluate and the Transform of listed geometries
        // accept any non-zero value: 2 is true there and false here.
        return manager.Modify(constraint, value, again == 1, mode);
    });
}

HRESULT QEBQZEditor::Transform(const QEBListValQEBQZGeometryH &geometries,
                               QEBQZMathTransformation *transformations, const double *major_radii,
                               const double *minor_radii, QEB2DSolvingMode mode, int again) {
    return with_notices_held(_manager, [&](QEBQZConstraintManager &manager) {
        return manager.Transform(geometries, transformations, major_radii, minor_radii, mode, again != 0);
    });
}

HRESULT QEBQZEditor::Transform(QEBQZMathTransformation &transformation, QEB2DSolvingMode mode,
                               const double *radius) {
    return with_notices_held(_manager, [&](QEBQZConstraintManager &manager) {
        return manager.TransformAll(transformation, mode, radius);
    });
}

HRESULT QEBQZEditor::SetGroup(const QEBListValQEBQZGeometryH &geometries, int with_ends) {
    // The temporary shared_ptr holds the manager until the call has returned, even if the editor
    // goes in the meantime.
    return shared_manager(_manager)->SetGroup(geometries, with_ends == 1);
}

HRESULT QEBQZEditor::ResetGroup() { return _manager->ResetGroup(); }
void QEBQZEditor::Reset() { _manager->Reset(); }

HRESULT QEBQZEditor::SwapChirality(const QEBQZConstraintH &constraint, const QEBQZGeometryH &geometry) {
    return shared_manager(_manager)->SwapChirality(constraint, geometry);
}

HRESULT QEBQZEditor::GetConstraintBalance(int &geometry_freedoms, int &constrained_freedoms,
                                          int &rigid_freedoms) {
    // The three counts are set by the manager alone. Nothing initialises them here, so a caller
    // should look at the result before using them.
    return shared_manager(_manager)->GetConstraintBalance(geometry_freedoms, constrained_freedoms,
                                                          rigid_freedoms);
}

HRESULT QEBQZEditor::NotOverDefinedWorkSet() { return _manager->NotOverDefinedWorkSet(); }
