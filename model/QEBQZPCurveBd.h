#pragma once

#include "model/QEBQZCurveBd.h"

class QEBPCurve;

/// A bounded curve on a `QEBQZPCurve`. The concrete class creates the support; both limits start at 0.
class SKETCH_SOLVER_EXPORT QEBQZPCurveBd : public QEBQZCurveBd {
public:
    ~QEBQZPCurveBd() override;

    /// Start, end and sense; putting them computes the curve again.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;

    /// A closed support repeats itself beyond its ends.
    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    /// 1 when the two ends meet.
    int IsPeriodic() const override;
    /// Where the curve passes `point` more than once, the limit stays with the passage that it is near.
    HRESULT SetBegin(const QEBQZMathPoint &point) override;
    HRESULT SetEnd(const QEBQZMathPoint &point) override;

protected:
    explicit QEBQZPCurveBd(const QEBQZObjectH &work_set);

    /// The support takes the shape of `curve`, and this curve its limits.
    SKETCH_SOLVER_INTERNAL HRESULT _TakeWholeCurve(QEBPCurve &curve);
};
