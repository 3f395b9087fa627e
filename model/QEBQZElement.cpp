/*
 * Runs the life of a sketch element from joining its work set to erasure, and spreads news of its
 * changes. A modification ends in ModifyAfter, which renews the stamp, sets the stamps of the
 * enclosing work sets to 0, then notifies the host and synchronizes the links. Stamps come from
 * one counter shared by all elements, so they compare across work sets. While InterfaceCallback is
 * null, events other than creation gather in _event. Erase takes down the links before the element
 * leaves its work set.
 */
#include "model/QEBQZElement.h"

#include "model/QEBQZLink.h"
#include "model/QEBQZModel.h"

#include <algorithm>
#include <vector>

namespace {

/// The newest stamp of any element. It starts above the stamp 0, which must count as old.
unsigned long newest_stamp = 1;

// The event with the higher value wins, whichever came first. DiagnosticChanged and Modified
// together become DiagnosticAndModified, so neither piece of news is lost.
QEBQZEventType merged(QEBQZEventType pending, QEBQZEventType event) {
    using enum QEBQZEventType;
    const auto [lesser, greater] = std::minmax(pending, event);
    return lesser == DiagnosticChanged && greater == Modified ? DiagnosticAndModified : greater;
}

bool includes_modification(QEBQZEventType event) {
    return event == QEBQZEventType::Modified || event == QEBQZEventType::DiagnosticAndModified;
}

QEBQZEditor *editor_of(const QEBQZElement &element) {
    const QEBQZModelH model = element.GetModel();
    return model.IsNull() ? nullptr : model->GetEditor();
}

} // namespace

const QEBQZElementH NULL_element;

QEBQZElement::QEBQZElement(const QEBQZObjectH &work_set) {
    if (work_set.IsNull() || !work_set->IsAlive() || !work_set->IsKindOf(QEBQZWorkSet_Type))
        return;
    _work_set = work_set;
    QEBQZWorkSetH(work_set)->Append(this);
}

QEBQZElement::~QEBQZElement() = default;

QEBQZModelH QEBQZElement::GetModel() const {
    return _work_set.IsNull() ? QEBQZModelH() : _work_set->GetModel();
}

QEBQZElementH QEBQZElement::GetWorkSet() const { return _work_set; }

// The engine's node

void QEBQZElement::SetNode(void *node) { _node = node; }

void QEBQZElement::RemoveNode(sketch_solver::dimension_system *) {}

void *QEBQZElement::UpdateNode(sketch_solver::dimension_system *) { return nullptr; }

void QEBQZElement::UpdateDiagnostic(sketch_solver::dimension_system *) {}

void *QEBQZElement::GetNode() const { return _node; }

// Protection and diagnostic

char QEBQZElement::GetProtection() const { return _protection; }

void QEBQZElement::SetProtection(char protection) { _protection = protection; }

// Asks whether any bit of the mask is left unprotected: with protection 1, mask 3 leaves 2 and
// gives 1, while mask 1 leaves nothing and gives 0.
int QEBQZElement::Autorization(char mask) const { return (mask & ~_protection) != 0; }

QEB2DCstDiag QEBQZElement::GetDiagnostic() const { return _diagnostic; }

void QEBQZElement::SetDiagnostic(QEB2DCstDiag diagnostic) {
    if (diagnostic == _diagnostic || !Autorization(PROTECTION_FIXED))
        return;
    _diagnostic = diagnostic;
    // No new stamp and no rebuild mark here: a changed diagnostic does not ask for another solve.
    Notify(QEBQZEventType::DiagnosticChanged);
}

// The host's side

QEBBaseUnknown *QEBQZElement::GetInterface() const { return _interface; }

void QEBQZElement::PutInterface(QEBBaseUnknown *object) { _interface = object; }

QEBQZEventType QEBQZElement::GetEvent() const { return _event; }

void QEBQZElement::ResetEvent() { _event = QEBQZEventType::None; }

int QEBQZElement::GetZTrav() const { return _traversed; }

void QEBQZElement::SetZTrav(int on) { _traversed = on != 0; }

int QEBQZElement::GetZTrav1() const { return _traversed1; }

void QEBQZElement::SetZTrav1(int on) { _traversed1 = on != 0; }

void QEBQZElement::Notify(QEBQZEventType event) {
    _event = merged(_event, event);
    const bool created = event == QEBQZEventType::Created;
    if (!created && !QEBQZModel::InterfaceCallback)
        return;

    // A callback may erase the element and drop every other handle to it.
    const QEBQZElementH self(this);
    if (created && QEBQZModel::CreateCallback)
        QEBQZModel::CreateCallback(editor_of(*this), self);
    else if (!created && _interface)
        QEBQZModel::InterfaceCallback(self);
    ResetEvent();
}

// Changes

unsigned long QEBQZElement::GetTimeStamp() const { return _stamp; }

unsigned long QEBQZElement::_NextStamp() { return ++newest_stamp; }

void QEBQZElement::SetUpToDate() {
    // With the newest stamp at 7, an element at 5 moves both to 8; a second call changes nothing.
    if (_stamp < newest_stamp)
        _stamp = ++newest_stamp;
}

void QEBQZElement::MarkForRebuild() {
    for (QEBQZElement *element = this; element; element = element->_work_set.Get())
        element->_stamp = 0;
}

void QEBQZElement::ModifyAfter() {
    // Stamps come before notices, because a host callback run from PropagateModify may read them
    // or erase this element.
    SetUpToDate();
    if (!_work_set.IsNull())
        _work_set->MarkForRebuild();
    PropagateModify();
}

void QEBQZElement::PropagateModify() {
    const QEBQZElementH self(this);
    // Notify resets _event only after the callback returns, so a setter called from within a
    // modification callback does not report the same element again.
    if (!includes_modification(_event))
        Notify(QEBQZEventType::Modified);

    // While notices are held back, as in every solve, no code of the host runs and the links stay as they
    // are.
    if (!QEBQZModel::InterfaceCallback) {
        for (const QEBQZLink *link = _links.first(); link; link = link->_place_at_owner.next)
            link->Synchronize();
        return;
    }

    // Otherwise each notice may erase any of them.
    std::vector<QEBQZLinkH> links;
    links.reserve(static_cast<std::size_t>(_links.size()));
    for (const QEBQZLink *link = _links.first(); link; link = link->_place_at_owner.next)
        links.emplace_back(link);
    for (const QEBQZLinkH &link : links) {
        // The handle keeps an erased link in memory, but such a link must no longer be
        // synchronized.
        if (link->IsAlive())
            link->Synchronize();
    }
}

// Links and erasure

void QEBQZElement::AddLink(const QEBQZLinkH &link) {
    _links.append(*link.Get(), &QEBQZLink::_place_at_owner);
    link->AddRef();
}

void QEBQZElement::RemoveLink(const QEBQZLinkH &link) {
    // A link that is not in this list is ignored, so the reference taken in AddLink is given back
    // just once.
    if (link->_owner.Get() != this || !_links.holds(*link.Get(), &QEBQZLink::_place_at_owner))
        return;
    _links.remove(*link.Get(), &QEBQZLink::_place_at_owner);
    link->Release();
}

void QEBQZElement::Erase() {
    // A link leaves the list as the first step of its erasure.
    while (_links.last())
        QEBQZLinkH(_links.last()).Erase();

    // Leaving the work set may give up the last other reference, and the Erased notice still needs
    // the element.
    const QEBQZElementH self(this);
    if (QEBQZModel::EraseCallback)
        QEBQZModel::EraseCallback(editor_of(*this), self);
    if (!_work_set.IsNull())
        QEBQZWorkSetH(_work_set)->Remove(self);
    Notify(QEBQZEventType::Erased);
}
