#pragma once

#include "model/QEBQZPCurveBd.h"

/// A bounded curve whose shape is computed from other geometry, its parents. A dependence ties each of them
/// to it, and the solver has it regenerate itself wherever it puts them. A shape that cannot be computed
/// answers E_FAIL: the curve keeps its last one and is not solved.
///
/// The list of control points is that of the splines, which own their points: erasing the curve erases those
/// that are not kept. Its positions count from 1.
class SKETCH_SOLVER_EXPORT QEBQZProceduralCurveBd : public QEBQZPCurveBd {
public:
    ~QEBQZProceduralCurveBd() override;

    virtual int GetNumberOfControlPoints() const;
    /// Null for a position that the list does not have.
    virtual void GetControlPoint(int position, QEBQZCartesianPointH &point) const;
    /// 0 for a point that is not in the list.
    int GetIndex(const QEBQZCartesianPointH &point) const;
    /// Takes a point out of the list and erases it.
    virtual void Remove(int position) = 0;

    int IsProcedural() const override;
    int IsSolved() const override;
    void RemoveDependence(const QEBQZElementH &parent) override;
    /// The control points.
    void GetParents(int deep, QEBListValQEBQZGeometryH &parents) const override;

protected:
    explicit QEBQZProceduralCurveBd(const QEBQZObjectH &work_set);

    /// Whether the shape was computed after the last change of the curve and of every control point.
    virtual int IsSynchronized() const;

    void _InsertAfter(int position, const QEBQZCartesianPointH &point);
    void _Remove(int position);

    bool _HasPosition(int position) const { return position >= 1 && position <= _points.Size(); }
    /// Whether a point may follow `position`, which may be 0.
    SKETCH_SOLVER_INTERNAL bool _CanInsertAfter(int position, const QEBQZCartesianPointH &point) const;
    /// Whether `parent`, if there is one, has changed since the shape was computed.
    SKETCH_SOLVER_INTERNAL bool _IsNewer(const QEBQZElementH &parent) const;
    /// Ends every change of what the shape is computed from.
    SKETCH_SOLVER_INTERNAL void _Outdate();
    /// Ends every `Regenerate`, whose status it passes on. With an engine the shape is only a trial.
    SKETCH_SOLVER_INTERNAL HRESULT _Regenerated(HRESULT status,
                                                const sketch_solver::dimension_system *engine);
    /// `Create` from a curve of the host, whose shape stays for as long as there is no parent.
    SKETCH_SOLVER_INTERNAL HRESULT _Adopt(QEBPCurve *curve);

    QEBListValQEBQZGeometryH _points;
    bool _is_solved = false;
    bool _is_adopted = false;

private:
    /// The curve's stamp when its shape was computed from its parents as they stand; else 0. The stamp itself
    /// also rises when a limit moves.
    unsigned long _computed_at = 0;
};
