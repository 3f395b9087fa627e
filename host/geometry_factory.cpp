/*
 * Creates geometric objects and holds them in a map keyed by their own addresses, so that a plain
 * pointer is enough to find, check or remove one. Whatever lies on a plane is built first, then
 * checked against the map and given its plane, and last entered with its factory. Objects refer to
 * their plane by a bare pointer, so removing a plane has to take along everything that lies on it.
 */
#include "host/geometry_factory.h"

#include "host/errors.h"
#include "host/plane_curves.h"
#include "host/topology.h"

#include <new>

QEBGeometry::~QEBGeometry() = default;

QEBMathPoint QEBGeometry::_Lift(QEBSurParam place) const {
    if (!_surface)
        throw QEBError("the object lies on no plane");
    return _surface->GetMathPlane().EvalPoint(place);
}

// The part goes on to adopt its own parts, so factory and plane reach every depth. Both must be
// set before that call, since the part hands on its own values.
void QEBGeometry::_Adopt(QEBGeometry &part) const {
    part._factory = _factory;
    part._surface = _surface;
    part._AdoptParts();
}

QEBPlane::QEBPlane(const QEBMathPlane &definition) : _definition(definition) {}

QEBPointOnSurface::QEBPointOnSurface(QEBSurParam place) : _place(place) {
    if (!place.IsFinite())
        throw QEBError("a point is not finite");
}

QEBMathPoint QEBPointOnSurface::GetMathPoint() const { return _Lift(_place); }

QEBGeoFactory::QEBGeoFactory(double resolution) { SetResolution(resolution); }

QEBGeoFactory::~QEBGeoFactory() = default;

void QEBGeoFactory::SetResolution(double resolution) {
    // NaN compares false with zero, so only the test for finiteness catches it. A refused value
    // leaves the old resolution in place.
    if (!std::isfinite(resolution) || resolution <= 0.0)
        throw QEBError("a resolution must be positive");
    _resolution = resolution;
}

template <class Object>
Object *QEBGeoFactory::_Keep(std::unique_ptr<Object> object) {
    // The address is taken before the move empties the pointer; it serves as both key and answer.
    Object *kept = object.get();
    kept->_factory = this;
    _objects.emplace(kept, std::move(object));
    return kept;
}

template <class Object>
Object *QEBGeoFactory::_KeepOn(QEBPlane *plane, std::unique_ptr<Object> object) {
    // The plane is looked up by address and not dereferenced, so null or a plane already removed
    // is refused as well. The new object is then freed with its unique pointer.
    if (!_objects.contains(plane))
        throw QEBError("the plane is not one of this factory");
    object->_surface = plane;
    return _Keep(std::move(object));
}

QEBPlane *QEBGeoFactory::CreatePlane(const QEBMathPlane &definition) {
    return _Keep(std::make_unique<QEBPlane>(definition));
}

QEBPointOnSurface *QEBGeoFactory::CreatePointOnSurface(QEBPlane *plane, QEBSurParam place) {
    return _KeepOn(plane, std::make_unique<QEBPointOnSurface>(place));
}

QEBPLine *QEBGeoFactory::CreatePLine(QEBPlane *plane, QEBSurParam start, QEBSurParam end) {
    return _KeepOn(plane, std::make_unique<QEBPLine>(start, end));
}

QEBPCircle *QEBGeoFactory::CreatePCircle(QEBPlane *plane, QEBSurParam centre, double radius,
                                         double start_angle, double end_angle) {
    return _KeepOn(plane, std::make_unique<QEBPCircle>(centre, radius, start_angle, end_angle));
}

QEBPEllipse *QEBGeoFactory::CreatePEllipse(QEBPlane *plane, QEBSurParam centre, double axis_angle,
                                           double major_radius, double minor_radius, double start_angle,
                                           double end_angle) {
    return _KeepOn(plane, std::make_unique<QEBPEllipse>(centre, axis_angle, major_radius, minor_radius,
                                                        start_angle, end_angle));
}

QEBPHyperbola *QEBGeoFactory::CreatePHyperbola(QEBPlane *plane, QEBSurParam centre, double axis_angle,
                                               double radius, double imaginary_radius, double start,
                                               double end) {
    return _KeepOn(plane, std::make_unique<QEBPHyperbola>(centre, axis_angle, radius, imaginary_radius,
                                                          QEBCrvLimits{start, end}));
}

QEBPParabola *QEBGeoFactory::CreatePParabola(QEBPlane *plane, QEBSurParam apex, double axis_angle,
                                             double focal, double start, double end) {
    return _KeepOn(plane, std::make_unique<QEBPParabola>(apex, axis_angle, focal, QEBCrvLimits{start, end}));
}

QEBPSpline *QEBGeoFactory::CreatePSpline(QEBPlane *plane, std::vector<double> knots,
                                         std::vector<QEBQuinticArc> arcs) {
    return _KeepOn(plane, std::make_unique<QEBPSpline>(std::move(knots), std::move(arcs)));
}

QEBPCurve *QEBGeoFactory::CreateCopy(QEBPlane *plane, const QEBPCurve &curve) {
    std::unique_ptr<QEBPCurve> copy = curve.Clone();
    if (!copy)
        throw QEBError("the curve cannot be copied");
    return _KeepOn(plane, std::move(copy));
}

QEBBody *QEBGeoFactory::CreateBody(QEBPlane *plane) { return _KeepOn(plane, std::make_unique<QEBBody>()); }

void QEBGeoFactory::Remove(const QEBGeometry *object) {
    // This comes before the cast, which reads the object: a pointer that is not held here may lead
    // to freed memory.
    if (!_objects.contains(object))
        return;
    // What lies on the plane goes first, while the plane still exists. The plane itself has a null
    // surface, so this pass leaves it for the erase below.
    if (const auto *plane = dynamic_cast<const QEBPlane *>(object))
        std::erase_if(_objects, [plane](const auto &entry) { return entry.second->GetSurface() == plane; });
    _objects.erase(object);
}

void QEBGeoFactory::RemoveAll() { _objects.clear(); }

// Null answers only a failed allocation of the factory; a resolution that is not positive and
// finite still raises a `QEBError` from the constructor.
QEBGeoFactory *VRXCreateRootContainer(double resolution) {
    return new (std::nothrow) QEBGeoFactory(resolution);
}

void QEBCloseVRXContainer(QEBGeoFactory *factory) {
    if (!factory)
        return;
    // The objects go even if someone else still holds a reference to the factory and keeps it
    // alive.
    factory->RemoveAll();
    factory->Release();
}
