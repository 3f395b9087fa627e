#pragma once

#include "model/QEBQZPCurve.h"

/// The support of a conic curve: an arc of a conic of the host, fixed by points and tangents.
class SKETCH_SOLVER_EXPORT QEBQZConicCurve : public QEBQZPCurve {
public:
    explicit QEBQZConicCurve(const QEBQZObjectH &work_set);
    ~QEBQZConicCurve() override;
    const QEBQZType &Type() const override;

    /// The arc from the first point to the second that passes the others. It is fixed by one of:
    /// - two points and `shape`, with the two end tangents or with the apex where those meet;
    /// - three points, with the two end tangents or with the apex;
    /// - four points and the tangent at the one of `tangent_index`, which counts from 1;
    /// - five points.
    ///
    /// E_FAIL for anything else and for conditions that no arc meets, E_INVALIDARG without an open model; the
    /// old shape then stays. `result`, if given, receives the curve's own host curve.
    HRESULT CreateConic(int point_count, const QEBQZMathPoint *points, int tangent_count,
                        const QEBQZMathVector *tangents, int tangent_index, int has_apex,
                        const QEBQZMathPoint &apex, double shape, QEBPCurve **result);

    /// Negative when the parameter rises from the second point to the first; 0 before the first arc.
    int GetOrientation() const;
    void SetOrientation(int orientation);

private:
    int _orientation = 0;
};
