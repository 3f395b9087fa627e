#pragma once

#include "model/QEBQZEllipse.h"

/// An ellipse whose radii are equal. Its parameter is the angle from its direction.
class SKETCH_SOLVER_EXPORT QEBQZCircle : public QEBQZEllipse {
public:
    explicit QEBQZCircle(const QEBQZObjectH &work_set);
    ~QEBQZCircle() override;
    const QEBQZType &Type() const override;

    /// E_INVALIDARG, and no change, for a radius outside the range of `QEBQZTolerance`.
    HRESULT Create(const QEBQZMathPoint &center, double radius, const QEBQZMathDirection &direction);
    /// The circle through three points; the direction stays. E_FAIL, and no change, when they lie on a line.
    HRESULT Create(const QEBQZMathPoint &first, const QEBQZMathPoint &second, const QEBQZMathPoint &third);

    double GetRadius() const;
    /// Answers as `SetMajorRadius` does.
    HRESULT SetRadius(double radius, int strict);
    HRESULT GetCircleData(double center[2], double *radius) const;
    HRESULT SetCircleData(const double center[2], double radius);
    HRESULT GetExcentricity(double *excentricity) const override;

    /// The placement, then the radius.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    using QEBQZEllipse::GetResultGeometry;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry, double from, double to) const override;

    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;
    QEBQZMathBox GetBoundingBox() const override;
    /// `param` comes back within one turn of 0, on the side where the walk ends.
    HRESULT GetParamAtLength(double from, double length, double *param) const override;
    HRESULT GetLengthAtParam(double from, double to, double *length) const override;
    HRESULT GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                              double **params, double **points) const override;

protected:
    void ModifyAfter() override;
};
