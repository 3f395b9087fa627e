#pragma once

// The codes in which a host and a sketch talk, and the objects through which a sketch sees its host.

#include "host/export.h"
#include "host/status_codes.h"

#include <utility>

enum class QEB2DCstType : int {
    Distance = 1,
    Angle = 2,
    Concentricity = 3,
    Radius = 4,
    Parallelism = 5,
    Perpendicularity = 6,
    Coincidence = 7,
    Tangency = 8,
    Symmetry = 9,
    Length = 10,
    Reference = 11,  ///< Holds a geometry where it stands.
    Horizontal = 12, ///< Only ever proposed; it is made as a parallelism to the axis.
    Vertical = 100,  ///< Likewise.
    MajorRadius = 101,
    MinorRadius = 102,
    RelimitBegin = 104, ///< A bounded curve starts at a point.
    RelimitEnd = 105,
    MidPoint = 106,
    Dependence = 107, ///< A curve is computed from another geometry.
    EquidistantPoint = 108,
    SetDependence = 122, ///< A geometry belongs to a rigid set.
};

/// What the last solve found out about an element.
enum class QEB2DCstDiag : int {
    NotSolved = 0,     ///< Not solved since it was added, changed or taken out.
    OverDefined = 1,   ///< Says again what others say, or hangs on such a constraint.
    NotConsistent = 2, ///< No place was found that satisfies it.
    NotChanged = 3,    ///< Left alone: what it is tied to failed, or nothing on it can move.
    WellDefined = 4,   ///< Of a constraint: it holds. Of geometry: it has one place only.
    UnderDefined = 5,  ///< Of geometry: it has been solved and can still move.
    InsideOneSet = 6,  ///< Of a constraint: between members of a set, which do not move apart.
};

enum class QEB2DCstMode : int {
    Measured = 1, ///< The value is read from the geometry.
    Driving = 2,  ///< The value is imposed on the geometry.
};

/// How a solve uses the freedoms that a sketch has left. Where it has none, the modes agree.
enum class QEB2DSolvingMode : int {
    /// Each geometry is constructed from its neighbours and moves along with them, so loose parts keep their
    /// shape. A loose geometry does not give way to what is constructed after it, which can make a solve
    /// fail.
    Standard = 0,
    /// Constructed likewise, but nothing moves along unless it must, and what is nearest to the change gives
    /// way first: few geometries move.
    MinimumMove = 1,
    /// What a construction might not reach is solved together, by iteration: many geometries move a little.
    /// Slower, and it solves loose sketches on which the other two fail.
    Relaxation = 2,
};

/// An object of the host. Whoever makes it holds its first reference.
class SKETCH_SOLVER_EXPORT QEBBaseUnknown {
public:
    QEBBaseUnknown() = default;
    QEBBaseUnknown(const QEBBaseUnknown &) = delete;
    QEBBaseUnknown &operator=(const QEBBaseUnknown &) = delete;
    virtual ~QEBBaseUnknown();

    void AddRef() { ++_references; }
    /// Deletes the object with its last reference.
    void Release();

    /// The object as `Interface`, null when it does not offer that. No reference is added.
    template <class Interface>
    Interface *QueryInterface() {
        return dynamic_cast<Interface *>(this);
    }

private:
    int _references = 1;
};

/// Holds a reference of its own to an object of the host, or nothing.
class SKETCH_SOLVER_EXPORT QEBBaseUnknown_var {
public:
    QEBBaseUnknown_var(QEBBaseUnknown *object = nullptr);
    QEBBaseUnknown_var(const QEBBaseUnknown_var &other) : QEBBaseUnknown_var(other._object) {}
    QEBBaseUnknown_var &operator=(QEBBaseUnknown_var other) noexcept {
        std::swap(_object, other._object);
        return *this;
    }
    ~QEBBaseUnknown_var();

    bool operator!() const { return _object == nullptr; }
    bool operator==(const QEBBaseUnknown_var &) const = default;
    QEBBaseUnknown *GetPointer() const { return _object; }
    /// Raises a `QEBError` when nothing is held.
    QEBBaseUnknown *operator->() const;
    [[noreturn]] void ThrowErrorNullVar() const;

private:
    QEBBaseUnknown *_object;
};

/// Offered by the host's object for a sketch, so that the sketch can find the document it belongs to.
class SKETCH_SOLVER_EXPORT QEBISpecObject {
public:
    virtual ~QEBISpecObject();
    virtual QEBBaseUnknown_var GetRelatedObject() = 0;
};

/// Offered by that document. A sketch takes over the resolution of the `QEBGeoFactory` found here.
class SKETCH_SOLVER_EXPORT QEBIGeometryOwner {
public:
    virtual ~QEBIGeometryOwner();
    virtual QEBBaseUnknown_var GetGeometryContainer() = 0;
};

/// A curve that the host owns and a sketch only follows. The queries are those of `QEBQZCurve`, in the
/// host's own parameter. Each answers E_NOTIMPL unless the host overrides it, and may raise a `QEBError`.
class SKETCH_SOLVER_EXPORT IPQCurve2D : public virtual QEBBaseUnknown {
public:
    /// Once this answers anything but 0, nothing else is asked.
    virtual int IsUnusable() const = 0;

    virtual HRESULT GetParamExtents(double *low, double *high) const;
    virtual HRESULT GetRangeBox(double *low, double *high) const;
    virtual HRESULT GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                                    double *distances, double *params, unsigned long *flags) const;
    virtual HRESULT GetPointAtParam(unsigned long count, const double *params, double *points) const;
    virtual HRESULT GetTangent(unsigned long count, const double *params, double *tangents) const;
    virtual HRESULT GetCurvature(unsigned long count, const double *params, double *normals,
                                 double *curvatures) const;
    virtual HRESULT GetDerivatives(unsigned long count, const double *params, double *first, double *second,
                                   double *third) const;
    virtual HRESULT GetParamAtLength(double from, double length, double *param) const;
    virtual HRESULT GetLengthAtParam(double from, double to, double *length) const;
    virtual HRESULT GetContinuity(unsigned long *continuity) const;
    virtual HRESULT GetParamAnomaly(double *anomaly, unsigned char *flag) const;
    virtual HRESULT GetGeometryForm(unsigned long *form) const;
};

/// Offered, beside `IPQCurve2D`, by a circle of the host.
class SKETCH_SOLVER_EXPORT IPQCircle2D : public virtual QEBBaseUnknown {
public:
    ~IPQCircle2D() override;
    virtual HRESULT GetCircleData(double center[2], double *radius) const = 0;
};

/// Offered, beside `IPQCurve2D`, by a line of the host.
class SKETCH_SOLVER_EXPORT IPQLine2D : public virtual QEBBaseUnknown {
public:
    ~IPQLine2D() override;
    virtual HRESULT GetLineData(double origin[2], double direction[2]) const = 0;
};
