#pragma once

#include "model/QEBQZConic.h"
#include "model/QEBQZCurveBd.h"

/// An arc of a conic. Its placement is that of its support.
class SKETCH_SOLVER_EXPORT QEBQZConicBd : public QEBQZCurveBd {
public:
    const QEBQZMathPoint &GetCenter() const { return _Conic().GetCenter(); }
    const QEBQZMathDirection &GetDirection() const { return _Conic().GetDirection(); }
    void SetCenter(const QEBQZMathPoint &center);
    void SetDirection(const QEBQZMathDirection &direction);
    HRESULT GetExcentricity(double *excentricity) const { return _Conic().GetExcentricity(excentricity); }

    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;

protected:
    explicit QEBQZConicBd(const QEBQZObjectH &work_set) : QEBQZCurveBd(work_set) {}

    void _TransformLimits(const QEBQZMathTransformation &transformation) override;
    /// A reflected conic keeps its second axis on the left of the first, so its parameter changes sign.
    virtual void _ReflectLimits();

private:
    QEBQZConic &_Conic() const { return static_cast<QEBQZConic &>(*_support.Get()); }
};
