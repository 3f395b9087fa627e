#pragma once

#include "model/QEBQZConic.h"
#include "model/QEBQZCurveBd.h"

/// An arc of a conic. Its placement is that of its support.
class SKETCH_SOLVER_EXPORT QEBQZConicBd : public QEBQZCurveBd {
public:
    ~QEBQZConicBd() override;

    const QEBQZMathPoint &GetCenter() const;
    const QEBQZMathDirection &GetDirection() const;
    void SetCenter(const QEBQZMathPoint &center);
    void SetDirection(const QEBQZMathDirection &direction);
    HRESULT GetExcentricity(double *excentricity) const;

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;

protected:
    explicit QEBQZConicBd(const QEBQZObjectH &work_set);

    SKETCH_SOLVER_INTERNAL void _TransformLimits(const QEBQZMathTransformation &transformation) override;
    /// A reflected conic keeps its second axis on the left of the first, so its parameter changes sign.
    SKETCH_SOLVER_INTERNAL virtual void _ReflectLimits();

    // For an open conic; both pass on the status of a change of the support.

    /// Unless that failed, takes the limits: by default the extents of the support.
    SKETCH_SOLVER_INTERNAL HRESULT _SupportCreated(HRESULT status, const double *start = nullptr,
                                                   const double *end = nullptr);
    SKETCH_SOLVER_INTERNAL HRESULT _Notified(HRESULT status);

private:
    QEBQZConic &_Conic() const { return static_cast<QEBQZConic &>(*_support.Get()); }
};
