#pragma once

#include "host/nurbs_forms.h"
#include "model/QEBQZCurve.h"

/// A composite curve: a chain of polynomial arcs, held as one form of the host, with the form's parameter.
///
/// Beyond its extents it stays at its ends, or repeats itself when it is closed. Without a form it evaluates
/// to the origin and its queries answer E_FAIL.
class SKETCH_SOLVER_EXPORT QEBQZCCV : public QEBQZCurve {
public:
    explicit QEBQZCCV(const QEBQZObjectH &work_set);
    ~QEBQZCCV() override;
    const QEBQZType &Type() const override;

    /// Takes over `form`, which is in the coordinates of the sketch, unless it fails.
    HRESULT Create(QEBGeoFactory *factory, QEBFrFNurbsMultiForm *form);
    /// Null before `Create`.
    const QEBFrFNurbsMultiForm *GetNurbsMultiForm() const;

    /// A map that flattens the plane leaves the curve as it is.
    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The shape is not kept as numbers: there are no data.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    HRESULT GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    /// Always the nearest points: `initial` is not looked at.
    HRESULT GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                            double *distances, double *params, unsigned long *flags) const override;
    QEBQZMathBox GetBoundingBox() const override;
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    HRESULT GetParamExtents(double *low, double *high) const override;
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    int IsClosed() const override;
    int IsPeriodic() const override;
    /// The width of the extents, also for a curve that is not periodic.
    double GetPeriod() const override;
    /// Each joint comes twice, as the end of one arc and the start of the next. E_INVALIDARG unless the range
    /// rises and lies within the extents, or on a periodic curve within two turns.
    HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                              double **params, double **points) const override;
    /// The joints of the arcs; on a periodic curve the last one is its seam.
    HRESULT GetNumberOfDiscontinuities(unsigned long *count) const override;
    HRESULT GetDiscontinuityData(unsigned long index, int side, double *param, double *point, double *first,
                                 double *second) const override;

    /// The gap below which the ends of a composite curve of this model count as one.
    SKETCH_SOLVER_INTERNAL double GetClosureTolerance() const;

private:
    /// A parameter as a place within the extents and the whole turns that lead there.
    struct Place {
        double param;
        double turns;
    };
    SKETCH_SOLVER_INTERNAL Place _WFromWs(double param) const;

    std::unique_ptr<QEBFrFNurbsMultiForm> _form;
};
