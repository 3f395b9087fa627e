/*
 * Counts the references to an object and tracks its erasure. A handle adds a reference when it is
 * built from an object or copied, and releases it in its destructor, so the object is deleted when
 * the last reference goes. Erasing is separate: `QEBQZObjectH::Erase` takes the state from ALIVE
 * through IN_ERASURE to ERASED around the object's own `Erase`, and the memory stays for as long
 * as a reference does.
 */
#include "model/QEBQZObject.h"

#include "host/errors.h"

#include <utility>

QEBQZObject::QEBQZObject() = default;

QEBQZObject::~QEBQZObject() = default;

int QEBQZObject::IsA(const QEBQZType &type) const { return &Type() == &type; }

int QEBQZObject::IsKindOf(const QEBQZType &type) const { return Type().SubtypeOf(type); }

int QEBQZObject::AddRef() { return ++_references; }

int QEBQZObject::Release() {
    if (--_references > 0)
        return _references;
    // Set before the delete, so that a destructor which asks `IsAlive` gets false even for an
    // object that was never erased.
    _state = ERASED;
    delete this;
    return 0;
}

void QEBQZObject::Notify(QEBQZEventType) {}

void QEBQZObject::ModifyAfter() {}

void QEBQZObject::ModifyBefore() {}

const QEBQZObjectH NULL_handler;

QEBQZObjectH::QEBQZObjectH() = default;

QEBQZObjectH::QEBQZObjectH(const QEBQZObject *object) : _object(const_cast<QEBQZObject *>(object)) {
    if (_object)
        ++_object->_references;
}

QEBQZObjectH::QEBQZObjectH(const QEBQZObjectH &other) : QEBQZObjectH(other._object) {}

QEBQZObjectH::QEBQZObjectH(QEBQZObjectH &&other) noexcept : _object(std::exchange(other._object, nullptr)) {}

// The old object is released last, when the handle is complete: it may be all that keeps `other` in memory.
QEBQZObjectH &QEBQZObjectH::operator=(const QEBQZObjectH &other) {
    // Self-assignment works too: a count of 1 rises to 2 with the copy and falls back to 1 when
    // `old` goes.
    QEBQZObjectH old(other);
    std::swap(_object, old._object);
    return *this;
}

QEBQZObjectH &QEBQZObjectH::operator=(QEBQZObjectH &&other) noexcept {
    // Moving a handle onto itself keeps its object: `old` takes it, and the swap gives it back.
    QEBQZObjectH old(std::move(other));
    std::swap(_object, old._object);
    return *this;
}

QEBQZObjectH::~QEBQZObjectH() {
    if (_object)
        _object->Release();
}

bool QEBQZObjectH::operator==(const QEBQZObjectH &other) const { return _object == other._object; }

bool QEBQZObjectH::operator!=(const QEBQZObjectH &other) const { return _object != other._object; }

QEBQZObject *QEBQZObjectH::operator->() const {
    if (!_object)
        throw QEBError("the handle is null");
    return _object;
}

int QEBQZObjectH::IsNull() const { return _object == nullptr; }

int QEBQZObjectH::Erased() const { return !_object || _object->_state == ERASED; }

int QEBQZObjectH::InErasure() const { return _object && _object->_state == IN_ERASURE; }

void QEBQZObjectH::Erase() const {
    if (!_object || !_object->IsAlive())
        return;
    // The erasure may change or destroy this very handle.
    const QEBQZObjectH erasing(*this);
    // Set before the work starts: a nested call for the same object then fails the `IsAlive` test
    // and returns, so the work runs once.
    erasing->_state = IN_ERASURE;
    erasing->Erase();
    erasing->_state = ERASED;
}

void QEBQZObjectH::_InternalCreation(QEBQZObject *object) {
    QEBQZObjectH created;
    // No reference is added here, since a new object already counts 1. The assignment makes it 2
    // and the end of `created` makes it 1 again. Until then `created` keeps the object in memory,
    // even if the notice below makes someone drop this handle.
    created._object = object;
    *this = created;
    if (object)
        object->Notify(QEBQZEventType::Created);
}
