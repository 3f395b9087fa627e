#pragma once

#include "model/QEBQZConicBd.h"
#include "model/QEBQZEllipse.h"

/// An elliptic arc, or the whole ellipse when its limits coincide.
///
/// Two limits cut a closed curve in two, so here the sense is data of its own: the arc runs from start to end
/// counter-clockwise for +1 and clockwise for -1, whichever limit is the larger.
class SKETCH_SOLVER_EXPORT QEBQZEllipseBd : public QEBQZConicBd {
public:
    /// With `without_support` the derived class creates the support.
    explicit QEBQZEllipseBd(const QEBQZObjectH &work_set, int without_support = 0);
    ~QEBQZEllipseBd() override;
    const QEBQZType &Type() const override;

    /// Radii as for `QEBQZEllipse::Create`. The sense stays as it is.
    HRESULT Create(const QEBQZMathPoint &center, double major, double minor, double start, double end,
                   const QEBQZMathDirection &direction);
    HRESULT Create(const QEBQZMathPoint &center, double major, double minor,
                   const QEBQZMathDirection &direction);

    double GetMajorRadius() const;
    double GetMinorRadius() const;
    HRESULT SetMajorRadius(double radius, int strict);
    HRESULT SetMinorRadius(double radius, int strict);

    HRESULT GetEllipseData(double center[2], double axis[2], double *ratio) const;
    /// A limit given as null keeps its parameter.
    HRESULT SetEllipseData(const double center[2], const double axis[2], double ratio, const double *start,
                           const double *end);

    /// The arc counter-clockwise, whatever its sense: `low` in [0, 2 pi), `high` at most one turn further.
    HRESULT GetParamExtents(double *low, double *high) const override;
    /// The same two parameters, counted from the x axis of the sketch.
    HRESULT GetStartAngle(double *angle) const;
    HRESULT GetEndAngle(double *angle) const;

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The distance to the arc, not to its support. `param` comes back within the extents.
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;

protected:
    /// Leaves the sense alone.
    void ModifyAfter() override;
    SKETCH_SOLVER_INTERNAL void _ReflectLimits() override;

    /// Passes on the status of a change of the support. Unless that failed, stores the limits that are given,
    /// the start within [0, 2 pi) and the end within (0, 2 pi], and sends the notice.
    SKETCH_SOLVER_INTERNAL HRESULT _SupportChanged(HRESULT status, const double *start = nullptr,
                                                   const double *end = nullptr);
    /// Whether the support's point at `param`, in [0, 2 pi), lies on the arc. If so, brings it into the
    /// extents.
    SKETCH_SOLVER_INTERNAL bool _BringOntoArc(double &param) const;
    /// The distance from `point` to the nearer end, whose parameter within the extents goes to `param`.
    SKETCH_SOLVER_INTERNAL double _DistanceToArcEnds(const QEBQZMathPoint &point, double &param) const;

private:
    QEBQZEllipse &_Ellipse() const { return static_cast<QEBQZEllipse &>(*_support.Get()); }
};
