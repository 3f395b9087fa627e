#include "host/sketch_interfaces.h"

#include "host/errors.h"

QEBBaseUnknown::~QEBBaseUnknown() = default;

void QEBBaseUnknown::Release() {
    if (--_references == 0)
        delete this;
}

QEBBaseUnknown_var::QEBBaseUnknown_var(QEBBaseUnknown *object) : _object(object) {
    if (_object)
        _object->AddRef();
}

QEBBaseUnknown_var::~QEBBaseUnknown_var() {
    if (_object)
        _object->Release();
}

QEBBaseUnknown *QEBBaseUnknown_var::operator->() const {
    if (!_object)
        ThrowErrorNullVar();
    return _object;
}

void QEBBaseUnknown_var::ThrowErrorNullVar() const { throw QEBError("no object is held"); }

QEBISpecObject::~QEBISpecObject() = default;

QEBIGeometryOwner::~QEBIGeometryOwner() = default;
