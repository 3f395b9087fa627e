#pragma once

#include "model/QEBQZConicBd.h"
#include "model/QEBQZHyperbola.h"

/// An arc of a hyperbola. The solver moves it and never resizes it. Its operations answer as those of its
/// support do.
class SKETCH_SOLVER_EXPORT QEBQZHyperbolaBd : public QEBQZConicBd {
public:
    explicit QEBQZHyperbolaBd(const QEBQZObjectH &work_set);
    ~QEBQZHyperbolaBd() override;
    const QEBQZType &Type() const override;

    /// Without limits, the whole support.
    HRESULT Create(const QEBQZMathPoint &center, double radius, double imaginary_radius,
                   const QEBQZMathDirection &direction);
    HRESULT Create(const QEBQZMathPoint &center, double radius, double imaginary_radius, double start,
                   double end, const QEBQZMathDirection &direction);

    double GetRadius() const;
    double GetImagRadius() const;
    HRESULT SetRadius(double radius);
    HRESULT SetImagRadius(double imaginary_radius);
    HRESULT GetHyperbolaData(double center[2], double direction[2], double *radius,
                             double *imaginary_radius) const;
    HRESULT SetHyperbolaData(const double center[2], const double direction[2], double radius,
                             double imaginary_radius);

private:
    QEBQZHyperbola &_Hyperbola() const { return static_cast<QEBQZHyperbola &>(*_support.Get()); }
};
