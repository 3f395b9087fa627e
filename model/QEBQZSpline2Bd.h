#pragma once

#include "model/QEBQZProceduralCurveBd.h"
#include "model/QEBQZSpline2.h"

#include <optional>

namespace sketch_solver {
struct curve_joints;
}

/// Where a point of a `QEBQZSpline2Bd` has its tangent from.
enum spline_point_kind : int {
    /// From a line that the spline owns and keeps on the point. A curvature is a value; its side is the
    /// direction of the curvature line, or without one the side to which the spline bends by itself.
    POINT_ON_TANGENT_LINE = 1,
    /// From any curve at the point's foot on it, with the `connect_continuity` that its order says.
    POINT_MEETS_CURVE = 2,
};

/// A spline through its control points that can join other curves. Erasing it erases its points and its
/// tangent curves, unless they are kept. Its shape waits for `Compute` or a solve.
class SKETCH_SOLVER_EXPORT QEBQZSpline2Bd : public QEBQZProceduralCurveBd {
public:
    explicit QEBQZSpline2Bd(const QEBQZObjectH &work_set);
    ~QEBQZSpline2Bd() override;
    const QEBQZType &Type() const override;

    /// `kind` is a `spline_point_kind`. The curves and the last four arguments may be null: sense, tension
    /// and order are then 1, and the curvature is free. Position 0 puts the point first. E_INVALIDARG, and no
    /// change, for a position or a kind that does not exist, and for what cannot be a parent.
    HRESULT InsertAfter(int position, const QEBQZCartesianPointH &point, const QEBQZCurveBdH &tangent_curve,
                        const QEBQZCurveBdH &curvature_curve, int kind, const int *sense,
                        const double *tension, const int *order, const double *curvature);
    HRESULT Append(const QEBQZCartesianPointH &point, const QEBQZCurveBdH &tangent_curve,
                   const QEBQZCurveBdH &curvature_curve, int kind, const int *sense, const double *tension,
                   const int *order, const double *curvature);
    /// Erases the point, and a tangent line of its own.
    void Remove(int position) override;
    /// Replaces the tangent curve of a point, unless it is the same, and erases a line of its own. The other
    /// arguments have no effect; E_INVALIDARG without `tangent_curve`.
    HRESULT SetCstPoint(int position, const QEBQZCurveBdH *tangent_curve, const QEBQZCurveBdH * = nullptr,
                        const int * = nullptr, const int * = nullptr, const double * = nullptr,
                        const int * = nullptr, const double * = nullptr);

    /// 3 or 5, the default; it takes effect with the next change. A cubic spline is never closed and takes no
    /// curvatures.
    void SetDegree(int degree);
    void SetPeriodic(int periodic);

    /// S_FALSE when nothing has changed since the shape was computed.
    HRESULT Compute() override;
    HRESULT Regenerate(sketch_solver::dimension_system *engine, int) override;
    void RemoveDependence(const QEBQZElementH &parent) override;

protected:
    void Erase() override;
    int IsSynchronized() const override;

private:
    struct Control {
        spline_point_kind kind;
        QEBQZCurveBdH tangent_curve;
        QEBQZCurveBdH curvature_curve;
        int sense;
        double tension;
        int order;
        std::optional<double> curvature;
        /// For a curvature without line: 1 to the left, -1 to the right, 0 until the first shape has told.
        double side = 0;
    };

    int GetIndexTangentDir(const QEBQZCurveBdH &curve) const;
    int GetIndexCurvatureDir(const QEBQZCurveBdH &curve) const;

    SKETCH_SOLVER_INTERNAL bool _CanMeet(const QEBQZCurveBdH &curve) const;
    SKETCH_SOLVER_INTERNAL void _Tie(const QEBQZCartesianPointH &point, const Control &control);
    SKETCH_SOLVER_INTERNAL void _LetGo(const Control &control);
    SKETCH_SOLVER_INTERNAL static bool _MeetLines(const Control &control, sketch_solver::curve_joints &joints,
                                                  sketch_solver::dimension_system *engine);
    SKETCH_SOLVER_INTERNAL bool _AddOwnSides(sketch_solver::curve_joints &joints);
    SKETCH_SOLVER_INTERNAL HRESULT _Rebuild(sketch_solver::dimension_system *engine);

    /// One for each control point.
    QEBCollection<Control> _controls;
    int _degree = 5;
    bool _is_periodic = false;
};
