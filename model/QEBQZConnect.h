#pragma once

#include "model/QEBQZSpline.h"

/// The support of a connecting curve: one quintic arc.
class SKETCH_SOLVER_EXPORT QEBQZConnect : public QEBQZPCurve {
public:
    explicit QEBQZConnect(const QEBQZObjectH &work_set);
    ~QEBQZConnect() override;
    const QEBQZType &Type() const override;

    /// `QEBQZSpline2::CreateQuintic` for two points, the start and the end.
    HRESULT CreateConnect(const QEBQZMathPoint *points, const QEBQZMathVector *tangents,
                          const double *tensions, const QEBQZMathVector *sides, const double *curvatures,
                          const int *continuities);
};
