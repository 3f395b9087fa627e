#pragma once

// The host's geometry and its owner. Whatever cannot be done here raises a `QEBError`.

#include "host/collections.h"
#include "host/math_values.h"
#include "host/sketch_interfaces.h"

#include <array>
#include <memory>
#include <unordered_map>
#include <vector>

class QEBBody;
class QEBGeoFactory;
class QEBPCircle;
class QEBPCurve;
class QEBPEllipse;
class QEBPHyperbola;
class QEBPLine;
class QEBPParabola;
class QEBPSpline;
class QEBPlane;
class QEBPointOnSurface;

// All geometry here lies in planes, so the general kinds of a modeller have one case each.
using QEBSurface = QEBPlane;
using QEBCurve = QEBPCurve;
using QEBPoint = QEBPointOnSurface;

/// An object of the host's modeller. `dynamic_cast` tells its kind.
class SKETCH_SOLVER_EXPORT QEBGeometry {
public:
    QEBGeometry &operator=(const QEBGeometry &) = delete;
    virtual ~QEBGeometry();

    /// The owner; null for an object that was made outside a factory and not handed to one.
    QEBGeoFactory *GetFactory() const { return _factory; }
    bool IsUnusable() const { return _factory == nullptr; }
    /// The plane that the object lies on; null for a plane, and outside a factory.
    QEBPlane *GetSurface() const { return _surface; }

protected:
    QEBGeometry() = default;
    /// A copy belongs to no factory and lies on no plane yet.
    QEBGeometry(const QEBGeometry &) {}

    /// The point of space at `place` on the object's plane.
    QEBMathPoint _Lift(QEBSurParam place) const;
    /// Gives `part`, which this object owns, the same factory and plane. The factory cannot remove it.
    void _Adopt(QEBGeometry &part) const;
    /// Adopts all that the object owns.
    virtual void _AdoptParts() {}

private:
    friend class QEBGeoFactory;

    QEBGeoFactory *_factory = nullptr;
    QEBPlane *_surface = nullptr;
};

using QEBListPtrQEBGeometry = QEBCollection<QEBGeometry *>;

/// A plane without limits. What lies on it is kept in its coordinates, and so moves with it.
class SKETCH_SOLVER_EXPORT QEBPlane : public QEBGeometry {
public:
    explicit QEBPlane(const QEBMathPlane &definition);

    const QEBMathPlane &GetMathPlane() const { return _definition; }
    void SetMathPlane(const QEBMathPlane &definition) { _definition = definition; }

private:
    QEBMathPlane _definition;
};

class SKETCH_SOLVER_EXPORT QEBPointOnSurface : public QEBGeometry {
public:
    explicit QEBPointOnSurface(QEBSurParam place);

    QEBSurParam GetParam() const { return _place; }
    QEBMathPoint GetMathPoint() const;

private:
    QEBSurParam _place;
};

/// The six control points of a Bezier arc of degree 5.
using QEBQuinticArc = std::array<QEBSurParam, 6>;

/// Owns all that it creates, until that is removed or the factory is closed. A `plane` argument must be one
/// of this factory. The curves and their arguments are explained in plane_curves.h.
class SKETCH_SOLVER_EXPORT QEBGeoFactory : public QEBBaseUnknown {
public:
    static constexpr double DEFAULT_RESOLUTION = 0.001;

    explicit QEBGeoFactory(double resolution = DEFAULT_RESOLUTION);
    ~QEBGeoFactory() override;

    double GetResolution() const { return _resolution; }
    /// It must be positive and finite.
    void SetResolution(double resolution);

    QEBPlane *CreatePlane(const QEBMathPlane &definition);
    QEBPointOnSurface *CreatePointOnSurface(QEBPlane *plane, QEBSurParam place);
    QEBPLine *CreatePLine(QEBPlane *plane, QEBSurParam start, QEBSurParam end);
    QEBPCircle *CreatePCircle(QEBPlane *plane, QEBSurParam centre, double radius, double start_angle,
                              double end_angle);
    QEBPEllipse *CreatePEllipse(QEBPlane *plane, QEBSurParam centre, double axis_angle, double major_radius,
                                double minor_radius, double start_angle, double end_angle);
    QEBPHyperbola *CreatePHyperbola(QEBPlane *plane, QEBSurParam centre, double axis_angle, double radius,
                                    double imaginary_radius, double start, double end);
    QEBPParabola *CreatePParabola(QEBPlane *plane, QEBSurParam apex, double axis_angle, double focal,
                                  double start, double end);
    QEBPSpline *CreatePSpline(QEBPlane *plane, std::vector<double> knots, std::vector<QEBQuinticArc> arcs);
    /// A curve of any factory or of none, with the same coordinates (u, v) and limits on `plane`.
    QEBPCurve *CreateCopy(QEBPlane *plane, const QEBPCurve &curve);
    /// A body without domains.
    QEBBody *CreateBody(QEBPlane *plane);

    /// Frees the object; a plane takes along what lies on it. Null and what is not held here are ignored.
    void Remove(const QEBGeometry *object);
    void RemoveAll();
    int GetNumberOfObjects() const { return static_cast<int>(_objects.size()); }

private:
    template <class Object>
    SKETCH_SOLVER_INTERNAL Object *_Keep(std::unique_ptr<Object> object);
    template <class Object>
    SKETCH_SOLVER_INTERNAL Object *_KeepOn(QEBPlane *plane, std::unique_ptr<Object> object);

    std::unordered_map<const QEBGeometry *, std::unique_ptr<QEBGeometry>> _objects;
    double _resolution = DEFAULT_RESOLUTION;
};

struct QEBRemoveFromFactory {
    void operator()(const QEBGeometry *object) const { object->GetFactory()->Remove(object); }
};

/// Takes an object out of its factory again, unless it is released.
template <class Object>
using QEBTemporary = std::unique_ptr<Object, QEBRemoveFromFactory>;

/// A new, empty factory; null when there is no memory.
SKETCH_SOLVER_EXPORT QEBGeoFactory *
VRXCreateRootContainer(double resolution = QEBGeoFactory::DEFAULT_RESOLUTION);
/// Frees all that the factory holds, and gives up the reference that creating it gave.
SKETCH_SOLVER_EXPORT void QEBCloseVRXContainer(QEBGeoFactory *factory);
