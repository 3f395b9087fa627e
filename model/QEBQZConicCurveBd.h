#pragma once

#include "model/QEBQZConicCurve.h"
#include "model/QEBQZProceduralCurveBd.h"
#include "model/parent_slots.h"

/// An arc of a conic that follows its parents, none of which it owns.
///
/// Point 1 is its start and point 2 its end; it passes points 3 to 5, and its end tangents meet in point 6,
/// the apex. Curve k, from 1 to 4, gives the tangent at point k; an apex overrules all curves, and those at
/// the ends overrule the others. What is present must be one of the definitions of
/// `QEBQZConicCurve::CreateConic`.
class SKETCH_SOLVER_EXPORT QEBQZConicCurveBd : public QEBQZProceduralCurveBd {
public:
    explicit QEBQZConicCurveBd(const QEBQZObjectH &work_set);
    ~QEBQZConicCurveBd() override;
    const QEBQZType &Type() const override;

    /// Takes the shape and the limits of a curve of the host, and keeps them until it is given parents.
    HRESULT Create(QEBPCurve *curve);
    /// Parents that it does not have are null. Answers as `Compute` does.
    HRESULT Create(const QEBQZCartesianPointH &start, const QEBQZCurveBdH &start_curve,
                   const QEBQZCartesianPointH &end, const QEBQZCurveBdH &end_curve,
                   const QEBQZCartesianPointH &third, const QEBQZCurveBdH &third_curve,
                   const QEBQZCartesianPointH &fourth, const QEBQZCurveBdH &fourth_curve,
                   const QEBQZCartesianPointH &fifth, const QEBQZCartesianPointH &apex, double shape);

    // These answer S_OK, and ignore what they cannot take. Null empties a place. A point that is replaced is
    // erased when nothing else needs it.

    HRESULT SetPoint(int index, const QEBQZCartesianPointH &point);
    HRESULT SetCurve(int index, const QEBQZCurveBdH &curve);
    /// How far from the middle of its chord to the apex an arc without passing points reaches; 0.5 at first.
    HRESULT SetParm(double shape);

    /// E_FAIL, and null, where there is none.
    HRESULT GetPoint(int index, QEBQZCartesianPointH &point) const;
    HRESULT GetCurve(int index, QEBQZCurveBdH &curve) const;
    int GetNumberOfControlPoints() const override;
    /// As `GetPoint`: empty places count.
    void GetControlPoint(int index, QEBQZCartesianPointH &point) const override;
    /// Does nothing, as do `Dump` and `CheckQZData`.
    void Remove(int) override;
    void Dump();
    void CheckQZData(const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                     const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                     const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                     const QEBQZElementH &);

    HRESULT Compute() override;
    HRESULT Regenerate(sketch_solver::dimension_system *engine, int) override;
    void RemoveDependence(const QEBQZElementH &parent) override;
    /// The points only.
    void GetParents(int, QEBListValQEBQZGeometryH &parents) const override;

    HRESULT GetParamExtents(double *low, double *high) const override;
    /// Does nothing: the conic decides the sense.
    void SetSense(int) override;
    /// The ends follow their points alone: both answer E_FAIL.
    HRESULT SetBegin(const QEBQZMathPoint &) override;
    HRESULT SetEnd(const QEBQZMathPoint &) override;

protected:
    void Erase() override;
    void _UpdateDiagnostic(sketch_solver::dimension_system *engine) override;
    int IsSynchronized() const override;

private:
    SKETCH_SOLVER_INTERNAL HRESULT _Rebuild(sketch_solver::dimension_system *engine);

    sketch_solver::parent_slots _parents;
    double _shape = 0.5;
};
