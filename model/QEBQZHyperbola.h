#pragma once

#include "model/QEBQZConic.h"

/// The branch centre + radius cosh(w) direction + imaginary radius sinh(w) normal, with w from -9 to 9.
/// Beyond these it stays at its ends.
class SKETCH_SOLVER_EXPORT QEBQZHyperbola : public QEBQZConic {
public:
    explicit QEBQZHyperbola(const QEBQZObjectH &work_set);
    ~QEBQZHyperbola() override;
    const QEBQZType &Type() const override;

    // E_INVALIDARG, and no change, for a radius outside the range of `QEBQZTolerance`.

    HRESULT Create(const QEBQZMathPoint &center, double radius, double imaginary_radius,
                   const QEBQZMathDirection &direction);
    HRESULT SetRadius(double radius);
    HRESULT SetImagRadius(double radius);

    double GetRadius() const;
    double GetImagRadius() const;
    HRESULT GetHyperbolaData(double center[2], double direction[2], double *radius,
                             double *imaginary_radius) const;
    /// Takes any radii.
    HRESULT SetHyperbolaData(const double center[2], const double direction[2], double radius,
                             double imaginary_radius);
    HRESULT GetExcentricity(double *excentricity) const override;

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The placement, then the real and the imaginary radius.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    using QEBQZConic::GetResultGeometry;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from, double to) const override;

    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    QEBQZMathBox GetBoundingBox_par(const double &from, const double &to) const override;
    HRESULT GetParamExtents(double *low, double *high) const override;

private:
    double _radius = 1;
    double _imaginary_radius = 1;
};
