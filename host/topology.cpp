/*
 * Builds vertices, edges, wires and bodies, and checks the conditions they rest on as they are
 * made. An edge works on its own clone of a curve, a wire takes edges only when they join, and a
 * body reaches its cells through its domains. A transformation passes from the body to each cell,
 * and from an edge on to its curve.
 */
#include "host/topology.h"

QEBVertex::QEBVertex(QEBSurParam place) : _place(place) {}

QEBMathPoint QEBVertex::GetMathPoint() const { return _Lift(_place); }

void QEBVertex::Transform(const QEBMathTransformation2D &map) { _place = map.MapPoint(_place); }

QEBEdge::QEBEdge(const QEBCurveRange &range, int orientation)
    : _curve(range.curve ? range.curve->Clone() : nullptr), _orientation(orientation < 0 ? -1 : 1) {
    // The curve is tested before it is used below. Limits that are equal, reversed or not a number
    // fail the comparison too.
    host_require(_curve && range.limits.low < range.limits.high, "an edge has no curve or no extent");
    // The limits are set on the clone, so the caller's curve keeps its own.
    _curve->SetLimits(range.limits);
}

QEBSurParam QEBEdge::GetStart() const {
    const auto [low, high] = _curve->GetLimits();
    // Against the parameter the run begins at the high limit: with limits 2 and 5 and orientation
    // -1, the start is the point at 5.
    return _curve->Eval(_orientation > 0 ? low : high).point;
}

QEBSurParam QEBEdge::GetEnd() const {
    const auto [low, high] = _curve->GetLimits();
    return _curve->Eval(_orientation > 0 ? high : low).point;
}

void QEBEdge::Transform(const QEBMathTransformation2D &map) { _curve->Transform(map); }

void QEBEdge::_AdoptParts() { _Adopt(*_curve); }

void QEBDomain::_AdoptParts() {
    for (const auto &cell : _cells)
        _Adopt(*cell);
}

QEBVertexDomain::QEBVertexDomain(QEBSurParam place) { _cells.Append(std::make_unique<QEBVertex>(place)); }

QEBWire::QEBWire(std::vector<std::unique_ptr<QEBEdge>> edges, Closure closure, double tolerance)
    : _closure(closure) {
    host_require(!edges.empty(), "a wire has no edge");
    // An open wire has nothing before its first edge, so it begins at 1. A closed one begins at 0
    // and compares the first edge with the last; a single edge is then compared with itself.
    for (std::size_t i = IsClosed() ? 0 : 1; i < edges.size(); ++i) {
        const QEBEdge &before = i == 0 ? *edges.back() : *edges[i - 1];
        host_require((edges[i]->GetStart() - before.GetEnd()).Norm() <= tolerance, "the edges do not meet");
    }
    for (auto &edge : edges)
        _cells.Append(std::move(edge));
}

std::vector<QEBCurveRange> QEBWire::GetRanges() const {
    std::vector<QEBCurveRange> ranges;
    for (int index = 1; index <= GetNumberOfEdges(); ++index)
        ranges.push_back(GetEdge(index)->GetRange());
    return ranges;
}

QEBSkin::QEBSkin() = default;

QEBBody::QEBBody() = default;

std::vector<QEBCell *> QEBBody::GetCells() const {
    std::vector<QEBCell *> cells;
    for (const auto &domain : _domains)
        for (int index = 1; index <= domain->GetNumberOfCells(); ++index)
            cells.push_back(domain->GetCell(index));
    return cells;
}

void QEBBody::AddDomain(std::unique_ptr<QEBDomain> domain) {
    host_require(domain != nullptr, "there is no domain");
    // This comes before the move, which leaves `domain` null.
    _Adopt(*domain);
    _domains.Append(std::move(domain));
}

void QEBBody::Transform(const QEBMathTransformation2D &map) {
    // The cells are mapped one by one, so a failure part way leaves the earlier ones already
    // mapped.
    for (QEBCell *cell : GetCells())
        cell->Transform(map);
}
