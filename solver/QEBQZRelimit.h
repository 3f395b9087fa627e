#pragma once

#include "solver/QEBQZConstraint2.h"

class QEBQZMathPoint;

/// One limit of a bounded curve, the first element, follows a point, the second. The engine keeps the point
/// on the curve; `Synchronize` then moves the limit to it.
class SKETCH_SOLVER_EXPORT QEBQZRelimit : public QEBQZConstraint2 {
public:
    using QEBQZConstraint2::QEBQZConstraint2;

    /// There are no help points: S_FALSE.
    HRESULT GetHelpPoint(const QEBQZElementH &element, double point[2]) const override;
    HRESULT SetHelpPoint(const QEBQZElementH &element, const double point[2]) override;

    /// Ties the limit to another point of the same model. The old point stays.
    void ChangePoint(const QEBQZElementH &point);

protected:
    /// Takes the curve along, and the point if nothing else needs it, unless they are kept.
    void Erase() override;
    void _UpdateDiagnostic(int status) override;

    SKETCH_SOLVER_INTERNAL HRESULT _Synchronize(HRESULT (QEBQZCurveBd::*move_limit)(const QEBQZMathPoint &));

private:
    /// Whether the limit reached the point the last time that it was moved.
    bool _synchronized = true;
};

/// A bounded curve starts at a point.
class SKETCH_SOLVER_EXPORT QEBQZRelimitBegin : public QEBQZRelimit {
public:
    using QEBQZRelimit::QEBQZRelimit;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    /// Moves the limit onto the point, unless neither has changed since it last did. S_FALSE when the point
    /// does not lie on the curve.
    HRESULT Synchronize() override;
    /// The help parameter is the limit itself. E_INVALIDARG for anything but a bounded curve.
    HRESULT GetHelpParam(const QEBQZElementH &curve, double &param) const override;
    HRESULT SetHelpParam(const QEBQZElementH &curve, const double &param) override;
};

/// A bounded curve ends at a point; otherwise like `QEBQZRelimitBegin`.
class SKETCH_SOLVER_EXPORT QEBQZRelimitEnd : public QEBQZRelimit {
public:
    using QEBQZRelimit::QEBQZRelimit;

    const QEBQZType &Type() const override;
    QEB2DCstType GetCstType() const override;

    HRESULT Synchronize() override;
    HRESULT GetHelpParam(const QEBQZElementH &curve, double &param) const override;
    HRESULT SetHelpParam(const QEBQZElementH &curve, const double &param) override;
};
