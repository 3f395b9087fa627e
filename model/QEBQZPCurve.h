#pragma once

#include "model/QEBQZCurve.h"

#include <functional>
#include <memory>

class QEBPCurve;

/// A curve whose shape is a curve of the host on the sketch plane, with that curve's parameter.
///
/// It has a copy of its own, in the model's factory. Without one (before `Create`, after its erasure) it
/// evaluates to the origin and its queries answer E_FAIL.
class SKETCH_SOLVER_EXPORT QEBQZPCurve : public QEBQZCurve {
public:
    explicit QEBQZPCurve(const QEBQZObjectH &work_set);
    ~QEBQZPCurve() override;

    const QEBQZType &Type() const override;

    /// Takes the shape of the whole of `curve`, whatever its limits; the caller keeps `curve`. After E_FAIL
    /// the old shape stays.
    HRESULT Create(QEBPCurve *curve);
    /// 31 for a spline, 33 for a NURBS curve, 34 for a curve that the host's application defines, else 24.
    int GetGeomType() const;
    /// The curve's own copy, good until its shape changes; or null.
    const QEBPCurve *GetHostCurve() const { return _host_curve; }

    /// A host curve that does not take the transformation stays as it is.
    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The shape is not kept as numbers: there are no data.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    HRESULT GetParamExtents(double *low, double *high) const override;
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    /// The width of the extents, also for a curve that is not periodic.
    double GetPeriod() const override;

    /// The joints of the host curve's arcs; on a periodic curve the last one is its seam.
    HRESULT GetNumberOfDiscontinuities(unsigned long *count) const override;
    HRESULT GetDiscontinuityData(unsigned long index, int side, double *param, double *point, double *first,
                                 double *second) const override;

protected:
    void Erase() override;

    /// Frees the old host curve and keeps `curve`, which is null or lies on the model's plane.
    SKETCH_SOLVER_INTERNAL void _TakeHostCurve(QEBPCurve *curve);
    /// Takes the shape and the limits of what `make` answers. E_FAIL, and the old shape stays, without an
    /// open model and when `make` raises an error of the host.
    SKETCH_SOLVER_INTERNAL HRESULT _TakeShape(const std::function<std::unique_ptr<QEBPCurve>()> &make);

private:
    QEBPCurve *_host_curve = nullptr;
};
