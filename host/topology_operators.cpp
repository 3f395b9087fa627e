/*
 * Measures and intersects domains that are vertices or wires in one plane. Both operators first
 * require a common plane, then branch on whether a vertex takes part. With a vertex, the nearest
 * place on the other domain decides; two wires are handed over as lists of curve ranges, and the
 * results are turned back into cells or new domains. The intersection with a vertex is itself
 * built on the distance.
 */
#include "host/topology_operators.h"

#include "host/curve_measures.h"
#include "host/curve_meetings.h"

namespace sketch_solver {
namespace {

const QEBWire &as_wire(const QEBDomain &domain) {
    const auto *wire = dynamic_cast<const QEBWire *>(&domain);
    host_require(wire, "only vertices and wires are measured");
    return *wire;
}

// Gives the vertex as the first place and the nearest one on `domain` as the second; callers that
// need the other order must swap them.
domain_distance distance_from(QEBVertex &vertex, const QEBDomain &domain) {
    const cell_place from{&vertex, vertex.GetParam()};
    if (const auto *lone = dynamic_cast<const QEBVertexDomain *>(&domain)) {
        const cell_place to{lone->GetVertex(), lone->GetVertex()->GetParam()};
        return {(to.point - from.point).Norm(), from, to};
    }
    const QEBWire &wire = as_wire(domain);
    domain_distance least{QEBdoubleMax, from, {}};
    for (int index = 1; index <= wire.GetNumberOfEdges(); ++index) {
        QEBEdge *edge = wire.GetEdge(index);
        const auto [distance, param] = QEBNearestOnCurve(edge->GetRange(), from.point);
        // The comparison is strict, so of edges equally near the one with the lowest number is
        // kept.
        if (distance < least.distance)
            least = {distance, from, {edge, edge->GetCurve()->Eval(param).point}};
    }
    return least;
}

bool is_vertex(const QEBDomain &domain) { return dynamic_cast<const QEBVertexDomain *>(&domain); }

// The cast is unchecked: call this only after `is_vertex` has said yes.
QEBVertex &vertex_of(const QEBDomain &domain) {
    return *static_cast<const QEBVertexDomain &>(domain).GetVertex();
}

} // namespace

bool in_one_plane(const QEBGeometry &first, const QEBGeometry &second) {
    const QEBPlane *one = first.GetSurface(), *other = second.GetSurface();
    if (!one || !other)
        return false;
    // Three points that are not in line fix the origin and both axes. A plane turned about its own
    // origin agrees at (0, 0) but not at (1, 0), so it counts as different although it covers the
    // same points.
    for (const QEBSurParam place : {QEBSurParam{0, 0}, QEBSurParam{1, 0}, QEBSurParam{0, 1}})
        if ((one->GetMathPlane().EvalPoint(place) - other->GetMathPlane().EvalPoint(place)).Norm() > QEBEpsg)
            return false;
    return true;
}

domain_distance distance_between(const QEBDomain &first, const QEBDomain &second) {
    host_require(in_one_plane(first, second), "the domains lie in different planes");
    if (is_vertex(first))
        return distance_from(vertex_of(first), second);
    // The search starts from the vertex, here the second domain, so the two places are exchanged
    // to match the order of the arguments.
    if (is_vertex(second)) {
        const domain_distance reverse = distance_from(vertex_of(second), first);
        return {reverse.distance, reverse.second, reverse.first};
    }
    const place_pair nearest = nearest_places(as_wire(first).GetRanges(), as_wire(second).GetRanges());
    const auto on = [](const QEBDomain &wire, const range_place &place) {
        // Ranges are counted from 0 in the order of the edges and cells from 1, so range 0 belongs
        // to cell 1.
        return cell_place{wire.GetCell(static_cast<int>(place.range) + 1), place.point};
    };
    return {nearest.gap(), on(first, nearest.first), on(second, nearest.second)};
}

std::vector<std::unique_ptr<QEBDomain>> intersection_of(const QEBDomain &first, const QEBDomain &second,
                                                        double tolerance) {
    host_require(in_one_plane(first, second), "the domains lie in different planes");
    std::vector<std::unique_ptr<QEBDomain>> common;
    if (is_vertex(first) || is_vertex(second)) {
        // The vertex made here takes its place from the first domain, which may lie up to
        // `tolerance` from the second.
        if (const domain_distance nearest = distance_between(first, second); nearest.distance <= tolerance)
            common.push_back(std::make_unique<QEBVertexDomain>(nearest.first.point));
        return common;
    }

    // The list is kept because the meetings refer to its entries by position, and a shared stretch
    // takes its curve from there.
    const std::vector<QEBCurveRange> ranges = as_wire(first).GetRanges();
    for (const auto &[start, end] : meetings_of(ranges, as_wire(second).GetRanges(), tolerance)) {
        if (!end) {
            common.push_back(std::make_unique<QEBVertexDomain>(start.first.point));
            continue;
        }
        // The stretch is cut from the first wire's curve by that curve's parameters. The start
        // must have the lower one, or the edge refuses the range.
        const QEBCurveRange stretch{ranges[start.first.range].curve, {start.first.param, end->first.param}};
        std::vector<std::unique_ptr<QEBEdge>> edges;
        edges.push_back(std::make_unique<QEBEdge>(stretch, 1));
        common.push_back(std::make_unique<QEBWire>(std::move(edges), QEBWire::Open, tolerance));
    }
    return common;
}

} // namespace sketch_solver
