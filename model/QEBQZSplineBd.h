#pragma once

#include "model/QEBQZProceduralCurveBd.h"
#include "model/QEBQZSpline.h"

#include <optional>

/// A spline through its control points. At each, a control line may give it its direction, with a `norm`
/// above 0 also the length of its tangent, and a curvature vector its curvature.
///
/// The spline owns its lines as it does its points, and keeps each line on its point by a coincidence. The
/// operations ignore a position that it does not have, and what cannot be a parent. Its shape waits for
/// `Compute` or a solve.
class SKETCH_SOLVER_EXPORT QEBQZSplineBd : public QEBQZProceduralCurveBd {
public:
    explicit QEBQZSplineBd(const QEBQZObjectH &work_set);
    ~QEBQZSplineBd() override;
    const QEBQZType &Type() const override;

    /// `line` and `curvature` may be null; a curvature needs a line. Position 0 puts the point first.
    void InsertAfter(int position, const QEBQZCartesianPointH &point, const QEBQZLineBdH &line, double norm,
                     const double *curvature);
    void Append(const QEBQZCartesianPointH &point, const QEBQZLineBdH &line, double norm,
                const double *curvature);
    /// Erases the point and its line.
    void Remove(int position) override;

    void GetControlVector(int position, QEBQZLineBdH &line, double &norm) const;
    /// Erases the line that is replaced.
    void SetControlVector(int position, const QEBQZLineBdH &line, double norm);
    /// 0 for a line that is none of the control lines.
    int GetIndexTangent(const QEBQZLineBdH &line) const;
    /// Writes the vector to the centre of curvature: not the curvature vector, but its reciprocal. It is 0
    /// where the curvature is free or 0.
    void GetControlCurvature(int position, double *to_centre) const;
    /// Of the curvature vector only the part across the line counts. Null sets the curvature free.
    void SetControlCurvature(int position, const double *curvature);

    // These two take effect with the next change of the spline.

    /// One for each point, until a point is inserted; null for the lengths of the chords.
    void SetParameters(const double *parameters);
    /// 3 or 5, the default. A cubic spline is never closed and takes no curvatures.
    void SetDegree(int degree);

    void SetPeriodic(int periodic);

    /// S_FALSE when nothing has changed since the shape was computed.
    HRESULT Compute() override;
    HRESULT Regenerate(sketch_solver::dimension_system *engine, int) override;
    void RemoveDependence(const QEBQZElementH &parent) override;

protected:
    void _UpdateDiagnostic(sketch_solver::dimension_system *engine) override;
    int IsSynchronized() const override;

private:
    struct Control {
        QEBQZLineBdH line;
        double norm = 0;
        /// Positive to the left of the line.
        std::optional<double> curvature;
        double parameter = 0;
    };

    SKETCH_SOLVER_INTERNAL bool _CanControl(const QEBQZLineBdH &line) const;
    SKETCH_SOLVER_INTERNAL void _TieLine(const QEBQZCartesianPointH &point, const QEBQZLineBdH &line);
    SKETCH_SOLVER_INTERNAL HRESULT _Rebuild(sketch_solver::dimension_system *engine);

    /// One for each control point.
    QEBCollection<Control> _controls;
    int _degree = 5;
    bool _is_periodic = false;
    bool _has_parameters = false;
};
