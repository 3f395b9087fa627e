#pragma once

// The host's curves. Each is a function t -> (u, v) on a plane, made by a `QEBGeoFactory`. Data that make no
// curve (not finite, no extent, falling limits) raise a `QEBError`.

#include "host/geometry_factory.h"

#include <optional>

/// A range of a curve's parameter; `low` is not above `high`.
struct QEBCrvLimits {
    double low = 0.0;
    double high = 0.0;
};

/// A box with its sides along u and v.
struct QEBSurLimits {
    QEBSurParam low;
    QEBSurParam high;
};

/// A point of a curve with the first three derivatives there.
struct QEBCrvEvaluation {
    QEBSurParam point;
    QEBMathVector2D first;
    QEBMathVector2D second;
    QEBMathVector2D third;
};

/// A curve is a chain of smooth arcs, numbered from 1, over one parameter. The analytic curves are one arc.
/// The first and the last arc go on beyond the limits.
class SKETCH_SOLVER_EXPORT QEBPCurve : public QEBGeometry {
public:
    /// At a joint: the arc that starts there.
    QEBCrvEvaluation Eval(double t) const { return EvalOnArc(GetArcAfter(t), t); }
    virtual QEBCrvEvaluation EvalOnArc(int arc, double t) const = 0;
    QEBMathPoint EvalInSpace(double t) const;

    QEBCrvLimits GetLimits() const { return _limits; }
    void SetLimits(QEBCrvLimits limits);
    /// All that there is of the curve: a whole turn, a line from -1e6 to 1e6.
    virtual QEBCrvLimits GetMaxLimits() const = 0;
    /// Whether the limits are part of the shape. Sketches of versions 900 to 999 keep those of such a curve.
    virtual bool KeepsLimits() const;
    /// After this much of the parameter the curve repeats itself; 0 if it never does.
    virtual double GetPeriod() const;

    /// The arcs that hold the parameters just after and just before `t`.
    virtual int GetArcAfter(double t) const;
    virtual int GetArcBefore(double t) const;
    virtual QEBCrvLimits GetArcLimits(int arc) const;

    // What a curve knows of its shape saves the measures work.

    /// In so many equal steps of its parameter the arc hides no loop or wave between two equal tangents.
    virtual int GetLeastPieces(int arc) const;
    /// A box around the arc, if one is known without evaluating it.
    virtual std::optional<QEBSurLimits> GetArcHull(int arc) const;

    /// Moves the curve within its plane; every point keeps its parameter. A map that would make it a curve of
    /// another kind is refused, and nothing changes.
    virtual void Transform(const QEBMathTransformation2D &map) = 0;
    /// A copy that belongs to no factory.
    virtual std::unique_ptr<QEBPCurve> Clone() const = 0;

protected:
    explicit QEBPCurve(QEBCrvLimits limits);

private:
    QEBCrvLimits _limits;
};

/// The part of a curve between two parameters. It does not own the curve, nor mind its limits.
struct QEBCurveRange {
    const QEBPCurve *curve = nullptr;
    QEBCrvLimits limits;
};

/// A curve that the host's application defines; the library knows it only through `QEBPCurve`.
class SKETCH_SOLVER_EXPORT QEBIForeignPCurve : public QEBPCurve {
public:
    ~QEBIForeignPCurve() override;

protected:
    using QEBPCurve::QEBPCurve;
};

/// The parameter is the distance from `start`, until the line is scaled.
class SKETCH_SOLVER_EXPORT QEBPLine : public QEBPCurve {
public:
    QEBPLine(QEBSurParam start, QEBSurParam end);

    QEBSurParam GetOrigin() const { return _origin; }
    QEBMathVector2D GetDirection() const { return _velocity * (1.0 / _velocity.Norm()); }

    QEBCrvEvaluation EvalOnArc(int arc, double t) const override;
    QEBCrvLimits GetMaxLimits() const override;
    int GetLeastPieces(int arc) const override;
    void Transform(const QEBMathTransformation2D &map) override;
    std::unique_ptr<QEBPCurve> Clone() const override;

private:
    QEBSurParam _origin;
    QEBMathVector2D _velocity;
};

/// A conic in its normal form, carried to its place by a similarity. It takes no other transformation.
class SKETCH_SOLVER_EXPORT QEBPConic : public QEBPCurve {
public:
    /// The centre; of a parabola the apex.
    QEBSurParam GetCenter() const { return _placement.origin; }
    /// The unit vector of the main axis.
    QEBMathVector2D GetAxis() const { return _placement.first * (1.0 / _GetScale()); }
    /// The parameter leaves the main axis anticlockwise until the curve is mirrored.
    bool IsMirrored() const { return _placement.first.Cross(_placement.second) < 0.0; }

    QEBCrvEvaluation EvalOnArc(int arc, double t) const final;
    void Transform(const QEBMathTransformation2D &map) final;

protected:
    QEBPConic(QEBSurParam centre, double axis_angle, QEBCrvLimits limits);

    virtual QEBCrvEvaluation _EvalNormalForm(double t) const = 0;
    /// How much the curve has grown since it was made.
    double _GetScale() const { return _placement.first.Norm(); }

private:
    QEBMathTransformation2D _placement;
};

/// (a cos w, b sin w), with w counted from the main axis. The parameter is S (w - start_angle), where
/// S = sqrt(a^2 + b^2) of the radii that the curve was made with.
class SKETCH_SOLVER_EXPORT QEBPEllipse : public QEBPConic {
public:
    QEBPEllipse(QEBSurParam centre, double axis_angle, double major_radius, double minor_radius,
                double start_angle, double end_angle);

    double GetMajorRadius() const { return _major_radius * _GetScale(); }
    double GetMinorRadius() const { return _minor_radius * _GetScale(); }
    /// The angle w at the parameter `t`.
    double GetAngle(double t) const { return _start_angle + t / _parameter_per_angle; }

    QEBCrvLimits GetMaxLimits() const override;
    double GetPeriod() const override;
    std::unique_ptr<QEBPCurve> Clone() const override;

private:
    QEBCrvEvaluation _EvalNormalForm(double t) const override;

    double _major_radius;
    double _minor_radius;
    double _start_angle;
    double _parameter_per_angle;
};

/// An ellipse of equal radii, made with its main axis along u.
class SKETCH_SOLVER_EXPORT QEBPCircle : public QEBPEllipse {
public:
    QEBPCircle(QEBSurParam centre, double radius, double start_angle, double end_angle);

    double GetRadius() const { return GetMajorRadius(); }

    std::unique_ptr<QEBPCurve> Clone() const override;
};

/// One branch: (a cosh t, b sinh t).
class SKETCH_SOLVER_EXPORT QEBPHyperbola : public QEBPConic {
public:
    QEBPHyperbola(QEBSurParam centre, double axis_angle, double radius, double imaginary_radius,
                  QEBCrvLimits limits);

    double GetRadius() const { return _radius * _GetScale(); }
    double GetImagRadius() const { return _imaginary_radius * _GetScale(); }

    QEBCrvLimits GetMaxLimits() const override;
    std::unique_ptr<QEBPCurve> Clone() const override;

private:
    QEBCrvEvaluation _EvalNormalForm(double t) const override;

    double _radius;
    double _imaginary_radius;
};

/// y^2 = 2 focal x, with y as the parameter.
class SKETCH_SOLVER_EXPORT QEBPParabola : public QEBPConic {
public:
    QEBPParabola(QEBSurParam apex, double axis_angle, double focal, QEBCrvLimits limits);

    double GetFocal() const { return _focal * _GetScale(); }

    QEBCrvLimits GetMaxLimits() const override;
    std::unique_ptr<QEBPCurve> Clone() const override;

private:
    QEBCrvEvaluation _EvalNormalForm(double t) const override;

    double _focal;
};

/// Every free-form curve: arc k runs from the k-th of the rising knots to the next. Without weights, mapping
/// the control points maps the curve exactly.
class SKETCH_SOLVER_EXPORT QEBPSpline : public QEBPCurve {
public:
    /// One knot more than arcs; each arc starts where the one before it ends.
    QEBPSpline(std::vector<double> knots, std::vector<QEBQuinticArc> arcs);

    int GetNumberOfArcs() const { return static_cast<int>(_arcs.size()); }
    const std::vector<double> &GetKnots() const { return _knots; }
    const std::vector<QEBQuinticArc> &GetArcs() const { return _arcs; }

    QEBCrvEvaluation EvalOnArc(int arc, double t) const override;
    QEBCrvLimits GetMaxLimits() const override;
    int GetArcAfter(double t) const override;
    int GetArcBefore(double t) const override;
    QEBCrvLimits GetArcLimits(int arc) const override;
    int GetLeastPieces(int arc) const override;
    std::optional<QEBSurLimits> GetArcHull(int arc) const override;
    void Transform(const QEBMathTransformation2D &map) override;
    std::unique_ptr<QEBPCurve> Clone() const override;

private:
    std::vector<double> _knots;
    std::vector<QEBQuinticArc> _arcs;
};

/// A chain of arcs that was fitted to other curves, not laid through points.
class SKETCH_SOLVER_EXPORT QEBPNurbs : public QEBPSpline {
public:
    using QEBPSpline::QEBPSpline;

    std::unique_ptr<QEBPCurve> Clone() const override;
};

/// The arc that has the points and the first two derivatives of `start` and `end`, which lie `duration`
/// apart in the parameter.
SKETCH_SOLVER_EXPORT QEBQuinticArc QEBHermiteArc(const QEBCrvEvaluation &start, const QEBCrvEvaluation &end,
                                                 double duration);
