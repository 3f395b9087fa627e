#pragma once

#include "model/QEBQZCurve.h"

#include <functional>

/// A piece of an unbounded curve, its support, between a start and an end parameter.
///
/// The bounded curve owns its support, an element of the same work set that is erased with it, and shares its
/// parameters. "Begin" and "end" always mean the start and the end parameter; the sense is -1 when the way
/// from one to the other runs against the support's parameter, else +1.
class SKETCH_SOLVER_EXPORT QEBQZCurveBd : public QEBQZCurve {
public:
    ~QEBQZCurveBd() override;

    // ==== Limits ====

    virtual QEBQZMathPoint GetBegin() const;
    virtual QEBQZMathPoint GetEnd() const;
    virtual HRESULT GetEndPoints(double begin[2], double end[2]) const;
    /// The direction in which the curve runs at a limit.
    QEBQZMathDirection EvalTangentBegin() const;
    QEBQZMathDirection EvalTangentEnd() const;

    /// Moves a limit to the foot of `point` on the support. S_FALSE when the point does not lie on the
    /// support. A limit that is there already stays, and nobody is notified.
    virtual HRESULT SetBegin(const QEBQZMathPoint &point);
    virtual HRESULT SetEnd(const QEBQZMathPoint &point);
    /// Moves a limit out to the end of the support.
    void SuppressBegin();
    void SuppressEnd();

    int GetSense() const;
    /// Lasts only on circles and ellipses: elsewhere the order of the limits decides the sense.
    virtual void SetSense(int sense);

    // ==== As a curve ====

    QEBQZCurveH GetSupport() const override;
    /// The limits in rising order.
    HRESULT GetParamExtents(double *low, double *high) const override;
    /// The distance to the part between the limits, not to the support.
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    /// Tangents in the sense of the curve.
    HRESULT GetTangent(unsigned long count, const double *params, double *tangents) const override;
    HRESULT GetParamAnomaly(double anomaly[2], unsigned char *flag) const override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    int IsPeriodic() const override;
    double GetPeriod() const override;
    HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                              double **params, double **points) const override;
    HRESULT GetNumberOfDiscontinuities(unsigned long *count) const override;
    HRESULT GetDiscontinuityData(unsigned long index, int side, double *param, double *point, double *first,
                                 double *second) const override;

    // ==== As a geometry ====

    /// Under a similitude begin and end go to their own images.
    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The support's data, then start, end and sense.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;

    /// The `freedom_bits` of an under-defined curve; 0 and S_FALSE for any other.
    HRESULT GetUnderDefinedStatus(unsigned long *status) const override;
    HRESULT SetUnderDefinedStatus(unsigned long status) override;

    void RemoveNode(sketch_solver::dimension_system *engine) override;
    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

protected:
    /// The concrete class creates the support.
    explicit QEBQZCurveBd(const QEBQZObjectH &work_set);

    template <class Support>
    void _CreateSupport(const QEBQZObjectH &work_set) {
        // In place: whoever hears of the creation may already ask this curve.
        _support.Create<Support>(work_set);
    }

    /// Makes the limits follow a transformation that the support has just undergone, for a support whose
    /// points do not keep their parameters.
    virtual void _TransformLimits(const QEBQZMathTransformation &) {}

    void Erase() override;
    /// Derives the sense from the order of the limits.
    void ModifyAfter() override;

    /// Start, end and sense, as the three doubles that close the data of every bounded curve.
    static constexpr int _LimitsSize = 3;
    SKETCH_SOLVER_INTERNAL void _GetLimits(double *data) const;
    /// Ends with `ModifyAfter`.
    SKETCH_SOLVER_INTERNAL void _PutLimits(const double *data);

    /// `SetBegin` and `SetEnd` for a curve that may pass a point more than once: `limit` (`_start` or `_end`)
    /// goes to the passage that a search from its present value finds, failing that to the nearest point.
    SKETCH_SOLVER_INTERNAL HRESULT _MoveLimit(double &limit, const QEBQZMathPoint &point);

    /// Runs `reshape`, which gives the support a new shape, and answers its status. After a success a limit
    /// that lay on an end of the support lies on it again. Any other stays; for a `Final` shape no further
    /// out than the support now reaches.
    enum ShapeKind { Trial, Final };
    SKETCH_SOLVER_INTERNAL HRESULT _FollowSupport(ShapeKind kind, const std::function<HRESULT()> &reshape);

    /// The distance from `point` to the nearer end. `param` receives `begin_param` or `end_param`.
    SKETCH_SOLVER_INTERNAL double _DistanceToEnds(const QEBQZMathPoint &point, double begin_param,
                                                  double end_param, double &param) const;

    QEBQZCurveH _support;
    double _start = 0;
    double _end = 1;
    int _sense = 1;
    unsigned long _freedoms = FREE_ANGLE | FREE_POSITION;

private:
    friend class QEBQZRelimitBegin;
    friend class QEBQZRelimitEnd;
    friend class RegenerationPair;

    double GetStartParam() const;
    double GetEndParam() const;
    void SetStartParam(const double &param);
    void SetEndParam(const double &param);

    SKETCH_SOLVER_INTERNAL bool _IsAt(double limit, const QEBQZMathPoint &point) const;
    SKETCH_SOLVER_INTERNAL HRESULT _ProjectLimit(double &limit, const QEBQZMathPoint &point);
    SKETCH_SOLVER_INTERNAL QEBQZMathDirection _TangentAt(double param) const;
};
