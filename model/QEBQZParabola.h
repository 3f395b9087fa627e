#pragma once

#include "model/QEBQZConic.h"

/// The parabola centre + focal w^2 direction + focal w normal. Its extents take it as far along its axis as
/// the model is large.
class SKETCH_SOLVER_EXPORT QEBQZParabola : public QEBQZConic {
public:
    explicit QEBQZParabola(const QEBQZObjectH &work_set);
    ~QEBQZParabola() override;
    const QEBQZType &Type() const override;

    // E_INVALIDARG, and no change, unless `focal` is positive.

    HRESULT Create(const QEBQZMathPoint &center, double focal, const QEBQZMathDirection &direction);
    HRESULT SetFocal(double focal);

    double GetFocal() const;
    HRESULT GetParabolaData(double center[2], double direction[2], double *focal) const;
    /// Takes any focal parameter.
    HRESULT SetParabolaData(const double center[2], const double direction[2], double focal);
    HRESULT GetExcentricity(double *excentricity) const override;

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// The placement, then the focal parameter.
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
    double _focal = 1;
};
