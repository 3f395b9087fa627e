#pragma once

#include "model/QEBQZGeometry.h"
#include "model/QEBQZMathBox.h"
#include "model/QEBQZMathVector.h"

/// A parametric curve of the sketch. A concrete curve supplies its evaluator and its box; everything else
/// has a default that works from those two, to be overridden where a closed form exists.
///
/// The batch queries take `count` parameters or points; points and vectors are (x, y) pairs of doubles. They
/// answer E_INVALIDARG, and write nothing, when `count` is 0 or an array that they need is null.
class SKETCH_SOLVER_EXPORT QEBQZCurve : public QEBQZGeometry {
public:
    ~QEBQZCurve() override;

    // ==== Evaluation ====

    /// The point and the first three derivatives at `param`. Null outputs are skipped.
    virtual void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                     double *third) const = 0;
    void EvalPoint(QEBQZMathPoint &point, const double &param) const;
    QEBQZMathPoint PointAt(double param) const {
        double point[2] = {};
        ParametricEvaluator(param, point, nullptr, nullptr, nullptr);
        return {point[0], point[1]};
    }

    virtual HRESULT GetPointAtParam(unsigned long count, const double *params, double *points) const;
    /// Unit tangents; a derivative that is practically zero is passed on as it is.
    virtual HRESULT GetTangent(unsigned long count, const double *params, double *tangents) const;
    /// Unit normals towards the centre of curvature and unsigned curvatures. One of the two may be null.
    virtual HRESULT GetCurvature(unsigned long count, const double *params, double *normals,
                                 double *curvatures) const;
    /// At least one of the three outputs must be given.
    virtual HRESULT GetDerivatives(unsigned long count, const double *params, double *first, double *second,
                                   double *third) const;

    // ==== From points to parameters ====

    /// The distance from `point` to the curve; `param` receives the parameter of the nearest point.
    /// The default needs `GetDiscretisation` and answers 0 at the parameter 0 without it.
    virtual double EvalDistance(const QEBQZMathPoint &point, double &param) const;
    /// The feet of `points`: the nearest points of the support or, with `initial` parameters, the feet that a
    /// search from those reaches. `distances` and `flags` (always 0) may be null.
    virtual HRESULT GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                                    double *distances, double *params, unsigned long *flags) const;
    /// A first guess at the parameter of `point`, which lies at `ratio` along the chord over
    /// range[0]..range[1].
    virtual HRESULT FindInitialization(const double *range, double ratio, const double *point,
                                       double &param) const;

    // ==== Extent ====

    /// The unbounded curve that carries this one: itself, unless it is a bounded curve.
    virtual QEBQZCurveH GetSupport() const;
    virtual HRESULT GetParamExtents(double *low, double *high) const;
    virtual QEBQZMathBox GetBoundingBox() const;
    virtual QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const = 0;
    virtual HRESULT GetRangeBox(double low[2], double high[2]) const;

    virtual int IsClosed() const;
    virtual int IsPeriodic() const;
    virtual double GetPeriod() const;
    /// The rising range from `start` to `end` on a periodic curve, with `low` in [0, period). Answers 0 when
    /// the two coincide, and the range is then one whole period; else 1.
    static int PeriodicCurve(const double &start, const double &end, const double &period, double &low,
                             double &high);

    // ==== Length ====

    /// Lengths are signed: negative against the parameter. E_NOTIMPL for a curve that cannot measure.
    virtual HRESULT GetParamAtLength(double from, double length, double *param) const;
    virtual HRESULT GetLengthAtParam(double from, double to, double *length) const;

    /// Samples from `from` to `to` whose chords stay within `sag` of the curve. One of `params` and `points`
    /// may be null. The caller frees the arrays with `delete[]`; after a failure there are none.
    virtual HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                                      double **params, double **points) const;

    // ==== Smoothness ====

    virtual HRESULT GetContinuity(unsigned long *continuity) const;
    /// `anomaly` receives the period and 0; `flag`, when given, whether the limits of the curve coincide.
    virtual HRESULT GetParamAnomaly(double anomaly[2], unsigned char *flag) const;
    virtual HRESULT GetGeometryForm(unsigned long *form) const;
    virtual HRESULT GetNumberOfDiscontinuities(unsigned long *count) const;
    /// The curve just before (`side` 0) or after (1) a discontinuity. They are numbered from 1.
    virtual HRESULT GetDiscontinuityData(unsigned long index, int side, double *param, double *point,
                                         double *first, double *second) const;

    HRESULT GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const override;

protected:
    explicit QEBQZCurve(const QEBQZObjectH &work_set);

    /// The angular tolerance of the curve's model; the default one for a curve without a model.
    SKETCH_SOLVER_INTERNAL double _GetTolAngle() const;

private:
    /// The foot of `point` that a Newton search from `start` reaches; `stop` is a `newton_stop`.
    SKETCH_SOLVER_INTERNAL HRESULT _ComputeDistance(const QEBQZMathPoint &point, double start, double &param,
                                                    double &distance, int stop) const;
};
