#pragma once

// Bodies in one plane. A body owns its domains, a domain its cells and an edge a copy of its curve, so that
// removing a body from its factory frees all of it. Domains, cells and edges are numbered from 1; a number
// that does not exist raises a `QEBError`.

#include "host/plane_curves.h"

enum QEBBodyFreezeMode : int { QEBBodyFreezeOff = 0, QEBBodyFreezeOn = 1 };

/// A vertex or an edge.
class SKETCH_SOLVER_EXPORT QEBCell : public QEBGeometry {
public:
    virtual void Transform(const QEBMathTransformation2D &map) = 0;
};

class SKETCH_SOLVER_EXPORT QEBVertex : public QEBCell {
public:
    explicit QEBVertex(QEBSurParam place);

    QEBSurParam GetParam() const { return _place; }
    QEBMathPoint GetMathPoint() const;
    void Transform(const QEBMathTransformation2D &map) override;

private:
    QEBSurParam _place;
};

/// A curve within its limits, run with the parameter (orientation 1) or against it (-1). Its ends are its
/// own, also where it is closed, and count as no cells.
class SKETCH_SOLVER_EXPORT QEBEdge : public QEBCell {
public:
    QEBEdge(const QEBCurveRange &range, int orientation);

    QEBPCurve *GetCurve() const { return _curve.get(); }
    QEBCurveRange GetRange() const { return {_curve.get(), _curve->GetLimits()}; }
    int GetOrientation() const { return _orientation; }
    QEBSurParam GetStart() const;
    QEBSurParam GetEnd() const;
    void Transform(const QEBMathTransformation2D &map) override;

private:
    void _AdoptParts() override;

    std::unique_ptr<QEBPCurve> _curve;
    int _orientation;
};

/// A connected part of a body.
class SKETCH_SOLVER_EXPORT QEBDomain : public QEBGeometry {
public:
    QEBDomain(const QEBDomain &) = delete;

    int GetNumberOfCells() const { return _cells.Size(); }
    QEBCell *GetCell(int index) const { return _cells[index].get(); }

protected:
    QEBDomain() = default;
    void _AdoptParts() override;

    QEBCollection<std::unique_ptr<QEBCell>> _cells;
};

/// One vertex by itself.
class SKETCH_SOLVER_EXPORT QEBVertexDomain : public QEBDomain {
public:
    explicit QEBVertexDomain(QEBSurParam place);

    QEBVertex *GetVertex() const { return static_cast<QEBVertex *>(GetCell(1)); }
};

/// A chain of edges.
class SKETCH_SOLVER_EXPORT QEBWire : public QEBDomain {
public:
    enum Closure { Open, Closed };

    /// Each edge must start within `tolerance` of where the one before it ends; in a closed wire the first
    /// too.
    QEBWire(std::vector<std::unique_ptr<QEBEdge>> edges, Closure closure, double tolerance);

    int GetNumberOfEdges() const { return GetNumberOfCells(); }
    QEBEdge *GetEdge(int index) const { return static_cast<QEBEdge *>(GetCell(index)); }
    bool IsClosed() const { return _closure == Closed; }
    /// The curves of the edges, in their order.
    std::vector<QEBCurveRange> GetRanges() const;

private:
    Closure _closure;
};

/// The whole plane of its body.
class SKETCH_SOLVER_EXPORT QEBSkin : public QEBDomain {
public:
    QEBSkin();
};

/// Made by `QEBGeoFactory::CreateBody`.
class SKETCH_SOLVER_EXPORT QEBBody : public QEBGeometry {
public:
    QEBBody();
    QEBBody(const QEBBody &) = delete;

    int GetNumberOfDomains() const { return _domains.Size(); }
    QEBDomain *GetDomain(int index) const { return _domains[index].get(); }
    /// Those of all domains, in their order.
    std::vector<QEBCell *> GetCells() const;

    void AddDomain(std::unique_ptr<QEBDomain> domain);
    /// A map that an edge does not take raises a `QEBError` and leaves the body unfit for use.
    void Transform(const QEBMathTransformation2D &map);

    /// A mark for the host that the body is finished.
    bool IsFrozen() const { return _is_frozen; }
    void Freeze() { _is_frozen = true; }

private:
    QEBCollection<std::unique_ptr<QEBDomain>> _domains;
    bool _is_frozen = false;
};
