#pragma once

#include "host/geometry_factory.h"
#include "model/QEBQZHandles.h"

/// Makes geometry of the sketch from geometry of the host, in the coordinates of that one's plane.
///
/// Each creator fills the element that its last argument holds. When that is null it creates one in `model`,
/// and erases it again if the filling fails. E_INVALIDARG for a null source, and when there is neither an
/// element nor a model that is open.
class SKETCH_SOLVER_EXPORT QEBQZGeometryFactory {
public:
    /// A new point does not by itself ask for a new solve.
    static HRESULT CreatePoint(const QEBQZModelH &model, const double coordinates[2],
                               QEBQZCartesianPointH &point);
    static HRESULT CreatePoint(const QEBQZModelH &model, const QEBPointOnSurface *source,
                               QEBQZCartesianPointH &point);
    /// E_FAIL for a null source.
    static HRESULT CreateLine(const QEBQZModelH &model, const QEBPLine *source, QEBQZLineBdH &line);
    static HRESULT CreateCircle(const QEBQZModelH &model, const QEBPCircle *source, QEBQZCircleBdH &circle);
    static HRESULT CreateEllipse(const QEBQZModelH &model, const QEBPEllipse *source,
                                 QEBQZEllipseBdH &ellipse);
    static HRESULT CreateParabola(const QEBQZModelH &model, const QEBPParabola *source,
                                  QEBQZParabolaBdH &parabola);
    static HRESULT CreateHyperbola(const QEBQZModelH &model, const QEBPHyperbola *source,
                                   QEBQZHyperbolaBdH &hyperbola);
    static HRESULT CreateCurve(const QEBQZModelH &model, QEBPCurve *source, QEBQZDatumCurveBdH &curve);

    /// Always a new element: the arc of a circle, an ellipse, a parabola or a hyperbola from `start` to
    /// `end`. It is fixed by the two tangents with `third` or else with `ratio`, which is below 1 for an
    /// ellipse; by four points and one tangent; or by five points. What is not needed is null. E_INVALIDARG
    /// for any other combination, E_FAIL when no arc meets the conditions.
    static HRESULT CreateConic(const QEBQZModelH &model, const double *ratio, const double *start,
                               const double *end, const double *third, const double *fourth,
                               const double *fifth, const double *start_tangent, const double *end_tangent,
                               QEBQZConicBdH &conic);
};
