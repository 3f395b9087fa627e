#pragma once

#include "model/QEBQZConnect.h"
#include "model/QEBQZProceduralCurveBd.h"
#include "model/parent_slots.h"

#include <array>

/// A smooth curve from one point to another, where it meets two curves. It owns none of these four.
///
/// At each end it has a `connect_continuity`; an orientation, negative to run against the curve there; and a
/// tension, the length of its tangent by a parameter that runs over the length of its chord. An end that
/// loses its curve falls back to MEET_POSITION. The setters take `end` 1 for the start and anything else for
/// the end, and answer S_FALSE for what is there already.
class SKETCH_SOLVER_EXPORT QEBQZConnectBd : public QEBQZProceduralCurveBd {
public:
    explicit QEBQZConnectBd(const QEBQZObjectH &work_set);
    ~QEBQZConnectBd() override;
    const QEBQZType &Type() const override;

    /// Takes the shape of a curve of the host, and keeps it until it is given parents.
    HRESULT Create(QEBPCurve *curve);
    /// From `version` 1103 on, an orientation counts from the sense of its curve, not from the parameter.
    /// Answers as `Compute` does.
    HRESULT Create(int version, const QEBQZCartesianPointH &start, const QEBQZCurveBdH &start_curve,
                   const QEBQZCartesianPointH &end, const QEBQZCurveBdH &end_curve, int start_continuity,
                   int end_continuity, int start_orientation, int end_orientation, double start_tension,
                   double end_tension);

    /// Null empties a place; E_INVALIDARG for what cannot be a parent. A point that is replaced is erased
    /// when nothing else needs it.
    HRESULT SetPoint(int end, const QEBQZCartesianPointH &point);
    HRESULT SetCurve(int end, const QEBQZCurveBdH &curve);
    HRESULT SetOrient(int end, int orientation);
    HRESULT SetContin(int end, int continuity);
    HRESULT SetTension(int end, double tension);

    /// E_INVALIDARG unless `end` is 1 or 2.
    HRESULT GetPoint(int end, QEBQZCartesianPointH &point) const;
    HRESULT GetCurve(int end, QEBQZCurveBdH &curve) const;
    int GetNumberOfControlPoints() const override;
    /// The end stands in for a missing start. Where there is no point, `point` stays as it is.
    void GetControlPoint(int index, QEBQZCartesianPointH &point) const override;
    /// Does nothing, as does `CheckQZData`.
    void Remove(int) override;
    void CheckQZData(const QEBQZElementH &, const QEBQZElementH &, const QEBQZElementH &,
                     const QEBQZElementH &);

    HRESULT Compute() override;
    HRESULT Regenerate(sketch_solver::dimension_system *engine, int) override;
    void RemoveDependence(const QEBQZElementH &parent) override;
    /// The points, and unless `level` is 1 the curves; above 1, the parents of a procedural curve in its
    /// place.
    void GetParents(int level, QEBListValQEBQZGeometryH &parents) const override;

    /// Always the whole support.
    HRESULT GetParamExtents(double *low, double *high) const override;
    /// The ends follow their points alone: both answer E_FAIL.
    HRESULT SetBegin(const QEBQZMathPoint &) override;
    HRESULT SetEnd(const QEBQZMathPoint &) override;

protected:
    void Erase() override;
    void _UpdateDiagnostic(sketch_solver::dimension_system *engine) override;
    int IsSynchronized() const override;

private:
    struct End {
        int continuity = MEET_CURVATURE;
        int orientation = 1;
        double tension = 1;
    };

    template <class Value>
    SKETCH_SOLVER_INTERNAL HRESULT _Set(int end, Value End::*field, Value value);
    SKETCH_SOLVER_INTERNAL HRESULT _Rebuild(sketch_solver::dimension_system *engine);

    sketch_solver::parent_slots _parents;
    std::array<End, 2> _ends;
};
