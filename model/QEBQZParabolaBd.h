#pragma once

#include "model/QEBQZConicBd.h"
#include "model/QEBQZParabola.h"

/// An arc of a parabola. The solver moves it and never resizes it. Its operations answer as those of its
/// support do.
class SKETCH_SOLVER_EXPORT QEBQZParabolaBd : public QEBQZConicBd {
public:
    explicit QEBQZParabolaBd(const QEBQZObjectH &work_set);
    ~QEBQZParabolaBd() override;
    const QEBQZType &Type() const override;

    /// Without limits, the whole support.
    HRESULT Create(const QEBQZMathPoint &center, double focal, const QEBQZMathDirection &direction);
    HRESULT Create(const QEBQZMathPoint &center, double focal, double start, double end,
                   const QEBQZMathDirection &direction);

    double GetFocal() const;
    HRESULT SetFocal(double focal);
    HRESULT GetParabolaData(double center[2], double direction[2], double *focal) const;
    HRESULT SetParabolaData(const double center[2], const double direction[2], double focal);

private:
    QEBQZParabola &_Parabola() const { return static_cast<QEBQZParabola &>(*_support.Get()); }
};
