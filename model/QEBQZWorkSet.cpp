/*
 * Keeps the members of a work set in a chain whose links lie in the elements themselves, and walks
 * that chain. Joining takes a reference and leaving gives it back, so a member lives at least as
 * long as it is linked. The iterator reads the links at each step and so sees members that are
 * added during a walk.
 */
#include "model/QEBQZWorkSet.h"

QEBQZWorkSet::QEBQZWorkSet(const QEBQZObjectH &parent_work_set) : QEBQZElement(parent_work_set) {}

QEBQZWorkSet::~QEBQZWorkSet() = default;

const QEBQZType &QEBQZWorkSet::Type() const { return QEBQZWorkSet_Type; }

QEBQZConstraintManager *QEBQZWorkSet::GetConstraintManager() const { return _manager; }

void QEBQZWorkSet::SetConstraintManager(QEBQZConstraintManager *manager) { _manager = manager; }

void QEBQZWorkSet::Append(const QEBQZElementH &element) {
    _members.append(*element.Get(), &QEBQZElement::_place_in_work_set);
    element->AddRef();
}

void QEBQZWorkSet::Remove(const QEBQZElementH &element) {
    // A stranger, or a member already removed, must not be released a second time.
    if (element->_work_set.Get() != this ||
        !_members.holds(*element.Get(), &QEBQZElement::_place_in_work_set))
        return;
    _members.remove(*element.Get(), &QEBQZElement::_place_in_work_set);
    element->Release();
}

void QEBQZWorkSet::Erase() {
    while (_members.last()) {
        // The handle keeps the member alive for the calls after its erasure.
        const QEBQZElementH member(_members.last());
        member->SetProtection(0);
        member.Erase();
        // It is still here if its own erasure has led to this one, through a link or a callback.
        Remove(member);
    }
    QEBQZElement::Erase();
}

QEBQZWorkSetIterator::QEBQZWorkSetIterator(const QEBQZWorkSetH &work_set) : _work_set(work_set) {}

QEBQZWorkSetIterator::QEBQZWorkSetIterator(const QEBQZWorkSetIterator &other) = default;

QEBQZWorkSetIterator &QEBQZWorkSetIterator::operator=(const QEBQZWorkSetIterator &other) = default;

QEBQZWorkSetIterator::~QEBQZWorkSetIterator() = default;

int QEBQZWorkSetIterator::operator()() {
    if (_work_set.IsNull())
        return 0;
    const QEBQZElement *next =
        _current.IsNull() ? _work_set->_members.first() : _current->_place_in_work_set.next;
    // At the end the iterator stays on the last member, so a later call finds what has been
    // appended since.
    if (next)
        _current = next;
    return next != nullptr;
}

QEBQZElementH QEBQZWorkSetIterator::key() const { return _current; }

int QEBQZWorkSetIterator::FindNext(int (*test)(const QEBQZElementH &)) {
    while (test && (*this)()) {
        if (test(key()))
            return 1;
    }
    return 0;
}

void QEBQZWorkSetIterator::reset() { _current = NULL_handler; }

void QEBQZWorkSetIterator::reset(const QEBQZWorkSetH &work_set) {
    _work_set = work_set;
    reset();
}
