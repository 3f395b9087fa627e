#pragma once

#include "model/QEBQZConic.h"

#include <initializer_list>

/// The ellipse centre + major cos(w) direction + minor sin(w) normal, with w from 0 to 2 pi.
/// "Major" names the radius along the direction: nothing keeps it the larger one.
class SKETCH_SOLVER_EXPORT QEBQZEllipse : public QEBQZConic {
public:
    explicit QEBQZEllipse(const QEBQZObjectH &work_set);
    ~QEBQZEllipse() override;
    const QEBQZType &Type() const override;

    /// E_INVALIDARG, and no change, for a radius outside the range of `QEBQZTolerance`.
    HRESULT Create(const QEBQZMathPoint &center, double major, double minor,
                   const QEBQZMathDirection &direction);

    double GetMajorRadius() const;
    double GetMinorRadius() const;
    /// A negative radius is refused with E_INVALIDARG. So is any other outside the range of `QEBQZTolerance`
    /// when `strict`; otherwise that one is stored, with the answer S_FALSE.
    HRESULT SetMajorRadius(double radius, int strict);
    HRESULT SetMinorRadius(double radius, int strict);

    /// `axis` leads from the centre to the point of parameter 0; `ratio` is minor / major.
    HRESULT GetEllipseData(double center[2], double axis[2], double *ratio) const;
    HRESULT SetEllipseData(const double center[2], const double axis[2], double ratio);
    HRESULT GetExcentricity(double *excentricity) const override;

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The placement, then the major and the minor radius.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    using QEBQZConic::GetResultGeometry;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from, double to) const override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    /// `param` comes back in [0, 2 pi).
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    HRESULT GetParamExtents(double *low, double *high) const override;
    QEBQZMathBox GetBoundingBox() const override;
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    int IsPeriodic() const override;
    double GetPeriod() const override;
    /// `param` comes back within one turn, wherever the walk ends.
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    /// Equal steps of the parameter, at least 16. There are never more than 249, whatever the sag.
    HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                              double **params, double **points) const override;

protected:
    void ModifyAfter() override;

    /// The rule of `SetMajorRadius`, for one radius or for both.
    SKETCH_SOLVER_INTERNAL HRESULT _SetRadii(std::initializer_list<double *> radii, double radius,
                                             int strict);
    /// A parameter as an angle from the x axis of the sketch, not reduced to one turn.
    HRESULT _ConvertParamToAngle(double param, double *angle) const;

    double _major = 1;
    double _minor = 1;
};
