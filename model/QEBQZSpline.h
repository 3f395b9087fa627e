#pragma once

#include "model/QEBQZPCurve.h"

/// What is imposed at a point of a spline.
enum tangent_condition : int {
    TANGENT_FREE = 0,
    TANGENT_DIRECTION = 1,
    TANGENT_VECTOR = 2, ///< The direction and the length.
    TANGENT_DIRECTION_CURVATURE = 3,
    TANGENT_VECTOR_CURVATURE = 4,
};

/// How smoothly a curve meets another.
enum connect_continuity : int { MEET_POSITION = 0, MEET_TANGENT = 1, MEET_CURVATURE = 2 };

/// The support of a spline: a curve of the host through a list of points.
///
/// Every array has one entry for each point, and is read only where a flag asks for it. Without `parameters`
/// the parameter grows by the length of each chord. E_INVALIDARG for fewer than two points; E_FAIL, and the
/// old shape stays, without an open model and when neighbouring points or parameters coincide.
class SKETCH_SOLVER_EXPORT QEBQZSpline : public QEBQZPCurve {
public:
    explicit QEBQZSpline(const QEBQZObjectH &work_set);
    ~QEBQZSpline() override;
    const QEBQZType &Type() const override;

    /// Where a flag is positive, the tangent is imposed with its length.
    HRESULT CreateCubic(int count, const QEBQZMathPoint *points, const double *parameters,
                        const QEBQZMathVector *tangents, const int *flags);
    /// `flags`, if given, are `tangent_condition`s. A positive curvature bends to the left. A closed curve
    /// returns to its first point, unless its last one lies there.
    HRESULT CreateQuintic(int count, const QEBQZMathPoint *points, const double *parameters,
                          const QEBQZMathVector *tangents, const double *curvatures, const int *flags,
                          int closed);
};
