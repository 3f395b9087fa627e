#pragma once

#include "model/QEBQZLine.h"
#include "model/external_queries.h"

/// A line that the host owns. It copies the host's data when it is created, and leaves every query to the
/// host, in the host's parameter; where that has no answer, it answers as a plain line. It is never solved.
class SKETCH_SOLVER_EXPORT QEBQZExternalLine : public QEBQZLine {
public:
    explicit QEBQZExternalLine(const QEBQZObjectH &work_set);
    ~QEBQZExternalLine() override;
    const QEBQZType &Type() const override;

    /// Lets go of the former line in any case. E_FAIL for null, and for an object that is no curve.
    HRESULT Create(IPQLine2D *line);
    /// What the host says now. E_FAIL when it is not usable.
    HRESULT GetLineData(double origin[2], double direction[2]) const;

    /// Convert in place, from the parameter of a plain line to the host's, and back.
    void GetExternalParam(unsigned long count, double *params) const;
    void GetInternalParam(unsigned long count, double *params) const;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    /// The host knows only the box of its whole curve.
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                              double **params, double **points) const override;
    HRESULT GetParamExtents(double *low, double *high) const override;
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
    /// The host's box. Through the base class, the box of the plain line is answered.
    using QEBQZCurve::GetRangeBox;
    virtual HRESULT GetRangeBox(double low[2], double high[2]);

protected:
    void Erase() override;

private:
    sketch_solver::external_queries _host;
};
