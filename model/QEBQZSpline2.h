#pragma once

#include "model/QEBQZSpline.h"

/// The support of a spline of the second kind; in all else like `QEBQZSpline`.
class SKETCH_SOLVER_EXPORT QEBQZSpline2 : public QEBQZPCurve {
public:
    explicit QEBQZSpline2(const QEBQZObjectH &work_set);
    ~QEBQZSpline2() override;
    const QEBQZType &Type() const override;

    HRESULT CreateCubic(int count, const QEBQZMathPoint *points, const double *parameters,
                        const QEBQZMathVector *tangents, const int *flags);
    /// `QEBQZSpline::CreateQuintic`.
    HRESULT CreateOldQuintic(int count, const QEBQZMathPoint *points, const double *parameters,
                             const QEBQZMathVector *tangents, const double *curvatures, const int *flags,
                             int closed);
    /// A tangent gets the length of its tension. A curvature is not signed: the curve bends to the side to
    /// which its vector in `sides` points. `continuities` are `connect_continuity`s. E_FAIL also for too few
    /// points.
    HRESULT CreateQuintic(int count, const QEBQZMathPoint *points, const QEBQZMathVector *tangents,
                          const double *tensions, const QEBQZMathVector *sides, const double *curvatures,
                          const int *continuities, int closed);
};
