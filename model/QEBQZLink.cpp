/*
 * Ties an owner element to a dependent reference by means of links that stand in two chains at
 * once, one kept by the owner and one by the reference. Construction enters the first chain and
 * `SetReference` the second; erasure leaves both and may then erase the reference. Lookup can use
 * either chain, whereas the iterator follows the owner's.
 */
#include "model/QEBQZLink.h"

// With an unsuitable owner `_owner` stays null, and `SetReference` will then not enter the link
// among the referrers.
QEBQZLink::QEBQZLink(const QEBQZObjectH &owner) {
    if (owner.IsNull() || !owner->IsAlive() || !owner->IsKindOf(QEBQZElement_Type))
        return;
    _owner = owner;
    _owner->AddLink(this);
}

QEBQZLink::~QEBQZLink() = default;

const QEBQZType &QEBQZLink::Type() const { return QEBQZLink_Type; }

const QEBQZElementH &QEBQZLink::GetOwner() const { return _owner; }

const QEBQZElementH &QEBQZLink::GetReference() const { return _reference; }

void QEBQZLink::SetReference(const QEBQZElementH &reference) {
    // This must come before the assignment, since the old `_reference` is what leads to the chain
    // to be left.
    _LeaveReference();
    _reference = reference;
    if (IsAlive() && !_owner.IsNull() && !_reference.IsNull())
        _reference->_referrers.append(*this, &QEBQZLink::_place_at_reference);
}

void QEBQZLink::_LeaveReference() {
    // A link that was dead or had no owner when its reference was set never joined this chain, so
    // membership is tested before removal.
    if (!_reference.IsNull() && _reference->_referrers.holds(*this, &QEBQZLink::_place_at_reference))
        _reference->_referrers.remove(*this, &QEBQZLink::_place_at_reference);
}

void QEBQZLink::AddLink(const QEBQZElementH &owner, const QEBQZElementH &reference) {
    // The host may erase a constraint when it hears of its creation; nothing would remove its links again.
    if (!reference.IsNull() && !reference->IsAlive())
        return;
    // A null `reference` passes the test above and yields a link that refers to nothing.
    QEBQZLinkH link;
    link.Create(owner);
    if (!link.IsNull())
        link->SetReference(reference);
}

QEBQZLinkH QEBQZLink::FindLink(const QEBQZElementH &owner, const QEBQZElementH &reference) {
    if (owner.IsNull())
        return {};

    // An axis can own thousands of links, while a constraint is referred to by three at most.
    if (!reference.IsNull() && reference->_referrers.size() < owner->_links.size()) {
        // If nothing matches, `found` stays null and is the answer, because a live link with owner
        // and reference stands in both chains. Two or more matches fall through to the walk in the
        // owner's order.
        const QEBQZLink *found = nullptr;
        int count = 0;
        for (const QEBQZLink *link = reference->_referrers.first(); link;
             link = link->_place_at_reference.next) {
            if (link->_owner == owner) {
                found = link;
                ++count;
            }
        }
        // Of several, only the owner knows which is its first.
        if (count <= 1)
            return found;
    }

    // A null `reference` comes straight here and matches the first link that has none.
    const QEBQZLink *link = owner->_links.first();
    while (link && link->_reference != reference)
        link = link->_place_at_owner.next;
    return link;
}

void QEBQZLink::RemoveLink(const QEBQZElementH &owner, const QEBQZElementH &reference) {
    FindLink(owner, reference).Erase();
}

void QEBQZLink::Erase() {
    // The link leaves both chains before the reference is erased, so that erasure no longer meets
    // it there. A reference that does not grant PROTECTION_KEPT outlives the link.
    if (!_owner.IsNull())
        _owner->RemoveLink(this);
    _LeaveReference();
    if (!_reference.IsNull() && _reference->Autorization(PROTECTION_KEPT))
        _reference.Erase();
}

void QEBQZLink::Synchronize() const {
    if (_reference.Erased() || !_reference->Autorization(PROTECTION_FIXED))
        return;
    // The addressee can be another element than the reference, so it needs its own test for
    // erasure.
    const QEBQZElementH addressee = _reference->_Addressee();
    if (!addressee.Erased())
        addressee->Notify(QEBQZEventType::Modified);
}

QEBQZLinkIterator::QEBQZLinkIterator(const QEBQZElementH &element) : _element(element) {}

QEBQZLinkIterator::QEBQZLinkIterator(const QEBQZLinkIterator &other) = default;

QEBQZLinkIterator &QEBQZLinkIterator::operator=(const QEBQZLinkIterator &other) = default;

QEBQZLinkIterator::~QEBQZLinkIterator() = default;

int QEBQZLinkIterator::operator()() {
    if (_element.IsNull())
        return 0;
    // The successor is read only when the step is taken, so links appended during the walk are
    // visited too. At the end `_current` stays on the last link rather than becoming null.
    const QEBQZLink *next = _current.IsNull() ? _element->_links.first() : _current->_place_at_owner.next;
    if (next)
        _current = next;
    return next != nullptr;
}

const QEBQZLinkH &QEBQZLinkIterator::key() const { return _current; }

const QEBQZElementH &QEBQZLinkIterator::GetReference() const {
    return _current.IsNull() ? NULL_element : _current->_reference;
}
