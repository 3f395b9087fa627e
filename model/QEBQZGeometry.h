#pragma once

#include "model/QEBQZElement.h"

class QEBBody;
class QEBGeometry;
class QEBPlane;
class QEBQZMathTransformation;

/// The freedoms that the constraints leave to an under-defined geometry.
enum freedom_bits : unsigned long {
    FREE_RADIUS = 1,
    FREE_MAJOR_RADIUS = 2,
    FREE_MINOR_RADIUS = 4,
    FREE_ANGLE = 8,
    FREE_POSITION = 16,
};

/// A point, a curve, an axis or a set. A new geometry is under-defined.
class SKETCH_SOLVER_EXPORT QEBQZGeometry : public QEBQZElement {
public:
    ~QEBQZGeometry() override;

    /// A fixed geometry stays where it is.
    virtual void ApplyTransfo(QEBQZMathTransformation &transformation) = 0;

    /// The numbers that define the geometry, for the host to save and to restore.
    virtual int GetSizeOfData() const = 0;
    virtual void GetData(double *data) const = 0;
    virtual void PutData(const double *data) = 0;

    /// A mask of `freedom_bits`. E_FAIL for a kind of geometry that keeps none.
    virtual HRESULT GetUnderDefinedStatus(unsigned long *status) const;
    virtual HRESULT SetUnderDefinedStatus(unsigned long status);

    /// A new host object of this shape on `plane`, owned by the plane's factory. By default E_NOTIMPL.
    virtual HRESULT GetResultGeometry(QEBPlane *plane, QEBGeometry *&geometry) const;
    virtual HRESULT GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const;

    // Geometry that is computed from other geometry, its parents. The defaults are those of one that is not.

    virtual int IsProcedural() const;
    virtual int IsSolved() const;
    virtual HRESULT Compute();
    virtual void RemoveDependence(const QEBQZElementH &parent);
    virtual HRESULT Regenerate(sketch_solver::dimension_system *engine, int mode);
    /// Replaces the contents of `parents`.
    virtual void GetParents(int mode, QEBListValQEBQZGeometryH &parents) const;

    /// The host's to choose; 1 at first. A point of level 0 is never erased for being left over.
    char GetLevel() const;
    HRESULT SetLevel(char level);
    int GetVersion() const;
    HRESULT SetVersion(int version);

protected:
    explicit QEBQZGeometry(const QEBQZObjectH &work_set);

    // What `UpdateNode`, `RemoveNode` and `UpdateDiagnostic` do for a geometry that the engine solves.

    void *_UpdateNode(sketch_solver::dimension_system *engine);
    void _RemoveNode(sketch_solver::dimension_system *engine);
    virtual void _UpdateDiagnostic(sketch_solver::dimension_system *engine);

    // For geometry that is computed from its parents.

    /// Ends a change of what it is computed from: notices go out, and it waits for `Compute` or a solve.
    SKETCH_SOLVER_INTERNAL void _DefinitionChanged();
    /// `_UpdateDiagnostic`, but "not consistent" while it is not solved.
    SKETCH_SOLVER_INTERNAL void _UpdateProceduralDiagnostic(sketch_solver::dimension_system *engine);

private:
    char _level = 1;
    int _version = 0;
};
