#pragma once

#include "model/QEBQZCCVBd.h"
#include "model/parent_slots.h"

#include <array>

/// The curve at a constant distance from the whole support of another, its source, which it does not own. A
/// positive value lies to the right of the source's parameter: outside a circle.
///
/// An offset that cannot be made answers E_FAIL, keeps its last shape and is not solved.
class SKETCH_SOLVER_EXPORT QEBQZOffsetCurveBd : public QEBQZCCVBd {
public:
    explicit QEBQZOffsetCurveBd(const QEBQZObjectH &work_set);
    ~QEBQZOffsetCurveBd() override;
    const QEBQZType &Type() const override;

    /// `corner_type` is an `offset_corner`. Answers as `Compute` does; E_INVALIDARG, and no change, when the
    /// source cannot be a parent.
    HRESULT Create(const QEBQZCurveBdH &source, double value, int corner_type);

    // These leave the shape to the next `Compute` or solve. What they cannot take they ignore.

    HRESULT SetCurve(const QEBQZCurveBdH &source);
    HRESULT SetValue(double value);
    HRESULT SetCornerType(int corner_type);

    double GetValue() const;
    HRESULT GetCurve(QEBQZCurveBdH &source) const;

    int IsProcedural() const override;
    int IsSolved() const override;
    HRESULT Compute() override;
    /// Fails without an engine.
    HRESULT Regenerate(sketch_solver::dimension_system *engine, int) override;
    void RemoveDependence(const QEBQZElementH &parent) override;
    /// The source; with `deep`, the parents of a procedural source in its place.
    void GetParents(int deep, QEBListValQEBQZGeometryH &parents) const override;

    void PutData(const double *data) override;
    /// The whole support, unless a limit is tied to a point.
    HRESULT GetParamExtents(double *low, double *high) const override;

    /// Whether its present shape was made as the parallel of a circle.
    SKETCH_SOLVER_INTERNAL bool IsCircle() const { return _is_circle; }

protected:
    void Erase() override;
    void _UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

private:
    /// An offset with all that it was computed from, as numbers.
    struct KnownOffset {
        std::vector<double> basis;
        std::unique_ptr<QEBFrFNurbsMultiForm> form;
    };

    SKETCH_SOLVER_INTERNAL HRESULT _Rebuild(sketch_solver::dimension_system *engine);
    /// Null when it cannot be made.
    SKETCH_SOLVER_INTERNAL std::unique_ptr<QEBFrFNurbsMultiForm> _OffsetOf(QEBPlane &plane, QEBBody &source,
                                                                           ShapeKind kind);
    SKETCH_SOLVER_INTERNAL std::unique_ptr<QEBFrFNurbsMultiForm>
    CreateOffsetSupport(QEBPlane &plane, QEBBody &source, ShapeKind kind) const;
    /// Brings the limits within the support, without a notice.
    SKETCH_SOLVER_INTERNAL void _SettleLimits();

    sketch_solver::parent_slots _source;
    double _value = 0;
    int _corner_type = 1;
    bool _is_solved = false;
    bool _is_circle = false;
    /// The two that were used last, the latest first. A solve asks for an offset several times, but only for
    /// one trial shape of the source and for the shape that it ends with.
    std::array<KnownOffset, 2> _known_offsets;
};
