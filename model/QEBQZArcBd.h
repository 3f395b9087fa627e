#pragma once

#include "model/QEBQZCurveBd.h"
#include "model/parent_slots.h"

#include <memory>

namespace sketch_solver {
class moved_curve;
}

/// The part of another bounded curve, its support, between the feet of two points. On a closed circle,
/// ellipse or composite curve it runs from the first to the second with the parameter.
///
/// It owns none of its three parents. While it has no curve, its support is an erased one without shape.
class SKETCH_SOLVER_EXPORT QEBQZArcBd : public QEBQZCurveBd {
public:
    explicit QEBQZArcBd(const QEBQZObjectH &work_set);
    ~QEBQZArcBd() override;
    const QEBQZType &Type() const override;

    /// E_INVALIDARG unless all three can be parents. The arc is not solved before `Compute` or a solve.
    HRESULT Create(const QEBQZCurveBdH &support, const QEBQZCartesianPointH &start,
                   const QEBQZCartesianPointH &end);
    /// S_FALSE for the curve that it lies on, E_NOTIMPL for another while that is alive.
    HRESULT SetCurve(const QEBQZCurveBdH &support);
    /// `end` is 1 for the start, anything else for the end. S_FALSE for the point that is there.
    HRESULT SetPoint(int end, const QEBQZCartesianPointH &point);

    int IsProcedural() const override;
    int IsSolved() const override;
    HRESULT Compute() override;
    HRESULT Regenerate(sketch_solver::dimension_system *engine, int) override;
    void RemoveDependence(const QEBQZElementH &parent) override;
    /// The two points, then the curve; with `deep`, the parents of a procedural curve in its place.
    void GetParents(int deep, QEBListValQEBQZGeometryH &parents) const override;
    /// An arc has no list of control points: these do nothing, and answer 0.
    virtual void Remove(int);
    virtual int IsSynchronized() const;

    /// Start, end and sense; putting them computes the arc again.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;
    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;
    void ParametricEvaluator(const double &param, double *point, double *first, double *second,
                             double *third) const override;
    HRESULT GetDiscontinuityData(unsigned long index, int side, double *param, double *point, double *first,
                                 double *second) const override;
    HRESULT SetBegin(const QEBQZMathPoint &point) override;
    HRESULT SetEnd(const QEBQZMathPoint &point) override;

protected:
    void Erase() override;
    void _UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

private:
    SKETCH_SOLVER_INTERNAL void _TakeSupportFromParents();
    SKETCH_SOLVER_INTERNAL void _TakeLimitsFromPoints();

    sketch_solver::parent_slots _parents;
    /// From a regeneration during a solve until the next `Compute`: where the engine has the support.
    std::unique_ptr<sketch_solver::moved_curve> _trial;
    bool _is_solved = false;
};
