#pragma once

#include "model/QEBQZCurveBd.h"
#include "model/QEBQZLine.h"

/// A segment, or with limits far out a ray or a whole line: the line that a host draws and constrains.
class SKETCH_SOLVER_EXPORT QEBQZLineBd : public QEBQZCurveBd {
public:
    explicit QEBQZLineBd(const QEBQZObjectH &work_set);
    ~QEBQZLineBd() override;
    const QEBQZType &Type() const override;

    void SetEndPoints(const QEBQZMathPoint &begin, const QEBQZMathPoint &end);
    void SetInfinite(const QEBQZMathPoint &origin, const QEBQZMathDirection &direction);

    const QEBQZMathPoint &GetOrigin() const;
    const QEBQZMathDirection &GetDirection() const;
    HRESULT GetLineData(double origin[2], double direction[2]) const;
    /// A limit given as null keeps its parameter.
    HRESULT SetLineData(const double origin[2], const double direction[2], const double *start,
                        const double *end);

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;
    /// The distance to the segment, not to its support.
    double EvalDistance(const QEBQZMathPoint &point, double &param) const override;

protected:
    void ModifyAfter() override;

private:
    SKETCH_SOLVER_INTERNAL void _TransformLimits(const QEBQZMathTransformation &transformation) override;

    QEBQZLine &_Line() const { return static_cast<QEBQZLine &>(*_support.Get()); }
};

/// The `direction_relation_code` of the supports of two lines; RELATION_NONE when a handle is null.
SKETCH_SOLVER_EXPORT int SpecialAngle(const QEBQZLineBdH &first, const QEBQZLineBdH &second,
                                      const double &tolerance);
