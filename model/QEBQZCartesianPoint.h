#pragma once

#include "model/QEBQZGeometry.h"
#include "model/QEBQZMathVector.h"

/// A point of the sketch, at (1, 0) when it is created.
class SKETCH_SOLVER_EXPORT QEBQZCartesianPoint : public QEBQZGeometry {
public:
    explicit QEBQZCartesianPoint(const QEBQZObjectH &work_set);
    ~QEBQZCartesianPoint() override;
    const QEBQZType &Type() const override;

    const QEBQZMathPoint &GetPoint() const;
    HRESULT GetPointData(double coordinates[2]) const;
    /// The setters move a fixed point too; `ApplyTransfo` does not.
    void PutPoint(const QEBQZMathPoint &point);
    HRESULT SetPointData(const double coordinates[2]);

    void ApplyTransfo(QEBQZMathTransformation &transformation) override;
    /// x and y.
    int GetSizeOfData() const override;
    void GetData(double *data) const override;
    void PutData(const double *data) override;

    /// The `freedom_bits` of an under-defined point; 0 and S_FALSE for any other.
    HRESULT GetUnderDefinedStatus(unsigned long *status) const override;
    HRESULT SetUnderDefinedStatus(unsigned long status) override;

    HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const override;
    HRESULT GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const override;

    void RemoveNode(sketch_solver::dimension_system *engine) override;
    void *UpdateNode(sketch_solver::dimension_system *engine) override;
    void UpdateDiagnostic(sketch_solver::dimension_system *engine) override;

private:
    QEBQZMathPoint _point;
    unsigned long _freedoms = FREE_POSITION;
};
