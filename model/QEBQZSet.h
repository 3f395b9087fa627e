#pragma once

#include "model/QEBQZGeometry.h"

class QEBQZEditor;

/// Points and bounded curves that the solver moves as one rigid body. Each member is tied to the set by a
/// set dependence: erasing that, or the member, takes the member out. Members outlive their set.
class SKETCH_SOLVER_EXPORT QEBQZSet : public QEBQZGeometry {
public:
    explicit QEBQZSet(const QEBQZObjectH &work_set);
    ~QEBQZSet() override;
    const QEBQZType &Type() const override;

    // The members, counted from 1 in the order in which they were added.

    int GetNumberOfGeometries() const;
    /// E_FAIL, with `member` set, for one that is erased.
    HRESULT GetGeometry(int index, QEBQZGeometryH &member) const;
    /// 0 for what is no member.
    int GetIndex(const QEBQZGeometryH &geometry) const;
    /// Also moves the geometry into the node of this set, if both have one. E_INVALIDARG for what is no point
    /// or bounded curve of this model, E_FAIL for a member. With `unchecked` the caller vouches for both.
    HRESULT AddGeometry(const QEBQZGeometryH &geometry, int unchecked = 0);
    HRESULT RemoveGeometry(int index);
    void RemoveDependence(const QEBQZElementH &member) override;

    /// A set that is not activated when its node is made leaves its members free. It is activated at first.
    void SetUpdateNodes(int activated);
    int IsActivated() const;

    /// A set keeps its size.
    int IsScalable() const;
    void ApplyScale(double factor);

    // It has no place of its own: the solver moves each member.

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;

    void RemoveNode(sketch_solver::dimension_system *engine) override;
    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

private:
    SKETCH_SOLVER_INTERNAL QEBQZEditor *_Editor() const;

    QEBListValQEBQZGeometryH _members;
    char _activated = 1;
};
