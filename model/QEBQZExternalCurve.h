#pragma once

#include "model/QEBQZCurve.h"
#include "model/external_queries.h"

/// A curve that the host owns and of which the sketch has no data. Every query is left to the host, and
/// answers E_NOTIMPL without a usable one; the evaluator then writes nothing. It is never solved or moved.
class SKETCH_SOLVER_EXPORT QEBQZExternalCurve : public QEBQZCurve {
public:
    explicit QEBQZExternalCurve(const QEBQZObjectH &work_set);
    ~QEBQZExternalCurve() override;
    const QEBQZType &Type() const override;

    /// Holds a reference to `curve`, which may be null, until it is replaced or this curve is erased.
    HRESULT Create(IPQCurve2D *curve);

    void ApplyTransfo(QEBQZMathTransformation &) override;
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    /// The host knows only the box of its whole curve.
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    int IsPeriodic() const override;
    double GetPeriod() const override;
    HRESULT GetParamExtents(double *low, double *high) const override;
    HRESULT GetRangeBox(double low[2], double high[2]) const override;
    /// Where the host has no answer, the feet are searched for.
    HRESULT GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                            double *distances, double *params, unsigned long *flags) const override;
    HRESULT GetPointAtParam(unsigned long count, const double *params, double *points) const override;
    HRESULT GetTangent(unsigned long count, const double *params, double *tangents) const override;
    HRESULT GetCurvature(unsigned long count, const double *params, double *normals,
                         double *curvatures) const override;
    HRESULT GetDerivatives(unsigned long count, const double *params, double *first, double *second,
                           double *third) const override;
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    HRESULT GetContinuity(unsigned long *continuity) const override;
    HRESULT GetParamAnomaly(double anomaly[2], unsigned char *flag) const override;
    HRESULT GetGeometryForm(unsigned long *form) const override;

protected:
    void Erase() override;

private:
    sketch_solver::external_queries _host;
};
