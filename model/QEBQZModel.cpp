#include "model/QEBQZModel.h"

#include "host/errors.h"
#include "host/geometry_factory.h"
#include "model/QEBQZAxis.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace {

/// The callback is parked once for the whole process, however many models hold their notices back.
int models_holding_notices = 0;

using triple = std::array<double, 3>;

QEBMathPlane plane_of(const triple &origin, const triple &u, const triple &v) {
    return {{origin[0], origin[1], origin[2]}, {u[0], u[1], u[2]}, {v[0], v[1], v[2]}};
}

template <class Interface>
Interface *interface_of(const QEBBaseUnknown_var &object) {
    return !object ? nullptr : object->QueryInterface<Interface>();
}

/// Follows `host` to its document and on to the document's factory. If the way ends early, nothing changes.
void take_resolution_of_document(QEBGeoFactory &factory, QEBBaseUnknown *host) {
    auto *sketch = host ? host->QueryInterface<QEBISpecObject>() : nullptr;
    const QEBBaseUnknown_var document = sketch ? sketch->GetRelatedObject() : nullptr;
    auto *owner = interface_of<QEBIGeometryOwner>(document);
    const QEBBaseUnknown_var container = owner ? owner->GetGeometryContainer() : nullptr;
    if (const auto *document_factory = interface_of<QEBGeoFactory>(container))
        factory.SetResolution(document_factory->GetResolution());
}

} // namespace

void (*QEBQZModel::CreateCallback)(QEBQZEditor *, const QEBQZElementH &) = nullptr;
void (*QEBQZModel::EraseCallback)(QEBQZEditor *, const QEBQZElementH &) = nullptr;
void (*QEBQZModel::InterfaceCallback)(const QEBQZElementH &) = nullptr;
void (*QEBQZModel::InterfaceCallback_Backup)(const QEBQZElementH &) = nullptr;
void (*QEBQZModel::DeduceConstraintCallback)(const QEBQZElementH &) = nullptr;

QEBQZModel::QEBQZModel(const QEBQZObjectH &work_set) : QEBQZWorkSet(work_set) {}

QEBQZModel::~QEBQZModel() {
    // A hold that was never ended must not silence the other models for good.
    if (_holds > 0)
        _EndHold();
    _CloseGeoFactory();
}

const QEBQZType &QEBQZModel::Type() const { return QEBQZModel_Type; }

QEBQZModelH QEBQZModel::GetModel() const { return this; }

int QEBQZModel::GetSketchVersion() const { return _sketch_version; }

void QEBQZModel::SetSketchVersion(int version) { _sketch_version = version; }

int QEBQZModel::GetGRXVersion() const { return _engine_version; }

void QEBQZModel::SetGRXVersion(int version) { _engine_version = version; }

const QEBQZElementH &QEBQZModel::GetAbsoluteAxis() const { return _absolute_axis; }

void QEBQZModel::SetAbsoluteAxis(const QEBQZElementH &axis) {
    // An axis keeps its model in memory, and nothing would make a closed model let go of it again.
    if (!QEBQZModelH(this).Erased())
        _absolute_axis = axis;
}

QEBQZEditor *QEBQZModel::GetEditor() const { return _editor; }

void QEBQZModel::SetEditor(QEBQZEditor *editor) { _editor = editor; }

// The plane and the host's geometry

HRESULT QEBQZModel::GetPlaneData(double origin[3], double u[3], double v[3]) const {
    if (!origin || !u || !v)
        return E_INVALIDARG;
    std::ranges::copy(_origin, origin);
    std::ranges::copy(_u, u);
    std::ranges::copy(_v, v);
    return S_OK;
}

HRESULT QEBQZModel::SetPlaneData(const double origin[3], const double u[3], const double v[3]) {
    if (!origin || !u || !v)
        return E_INVALIDARG;
    _origin = {origin[0], origin[1], origin[2]};
    _u = {u[0], u[1], u[2]};
    _v = {v[0], v[1], v[2]};
    const bool accepted =
        !_plane || in_host_context([&] { _plane->SetMathPlane(plane_of(_origin, _u, _v)); });

    // Only a model that was solved gets a new stamp; on any other it would hide the need for a solve.
    if (GetTimeStamp() == 0)
        PropagateModify();
    else
        ModifyAfter();
    return accepted ? S_OK : E_FAIL;
}

QEBGeoFactory *QEBQZModel::GetGeoFactory(QEBPlane *&plane, QEBBaseUnknown *host) {
    if (!_factory && IsAlive()) {
        _factory = VRXCreateRootContainer();
        QEBBaseUnknown *sketch = GetInterface() ? GetInterface() : host;
        // A host that fails here leaves the default resolution.
        if (_factory)
            std::ignore = in_host_context([&] { take_resolution_of_document(*_factory, sketch); });
    }
    // Plane data that make no plane leave it null.
    if (_factory && !_plane)
        std::ignore = in_host_context([&] { _plane = _factory->CreatePlane(plane_of(_origin, _u, _v)); });
    plane = _plane;
    return _factory;
}

void QEBQZModel::_CloseGeoFactory() {
    _plane = nullptr;
    QEBCloseVRXContainer(std::exchange(_factory, nullptr));
}

// Tolerances

void QEBQZModel::InitTolerance(QEBBaseUnknown *host) {
    QEBPlane *plane = nullptr;
    _tolerance = QEBQZTolerance(_sketch_version, _engine_version, GetGeoFactory(plane, host));
}

double QEBQZModel::GetTolAngle() const { return QEBQZTolerance::GetAngle(_sketch_version); }

double QEBQZModel::GetTolResolutionGen2() const { return _tolerance.GetResolutionGen2(); }

// Notices

void QEBQZModel::SetClientSynchrone(int release) {
    if (!release) {
        if (_holds++ == 0 && models_holding_notices++ == 0)
            InterfaceCallback_Backup = std::exchange(InterfaceCallback, nullptr);
        return;
    }
    if (_holds == 0 || --_holds > 0)
        return;

    // This is the model's only notice of the solve, so it goes out even while another model holds on.
    const auto callback = InterfaceCallback_Backup;
    _EndHold();
    if (callback && GetInterface())
        callback(this);
}

void QEBQZModel::_EndHold() {
    if (--models_holding_notices == 0)
        InterfaceCallback = std::exchange(InterfaceCallback_Backup, nullptr);
}

// Opening and closing

void QEBQZModel::Erase() {
    QEBQZWorkSet::Erase();
    _absolute_axis = NULL_handler;
    _CloseGeoFactory();
}

QEBQZModelH QEBQZOpenModel(int sketch_version, int engine_version, QEBBaseUnknown *host) {
    QEBQZModelH model;
    model.Create(NULL_handler);
    if (model.IsNull())
        return model;
    model->SetSketchVersion(sketch_version);
    model->SetGRXVersion(engine_version);
    model->SetProtection(PROTECTION_KEPT);

    QEBQZAxisH axis;
    axis.Create(model);
    if (axis.IsNull()) {
        QEBQZCloseModel(model);
        return model;
    }
    axis->Create(QEBQZMathO, QEBQZMathI, QEBQZMathJ);
    model->SetAbsoluteAxis(axis);

    model->InitTolerance(host);
    return model;
}

void QEBQZCloseModel(QEBQZModelH &model) {
    if (model.IsNull() || !QEBQZObjectH(model)->IsKindOf(QEBQZModel_Type))
        return;
    // A callback may close the model too, through the caller's handle, and open another there.
    const QEBQZModelH closing = model;
    closing->GetAbsoluteAxis().Erase();
    closing->SetAbsoluteAxis(NULL_handler);
    closing->SetProtection(0);
    closing.Erase();
    if (model == closing)
        model = NULL_handler;
}
