#pragma once

// Operators on the vertices and wires of one plane. They answer what they find and leave the factory alone;
// what they cannot do raises a `QEBError`. Only the library itself uses this.

#include "host/nurbs_forms.h"
#include "host/topology.h"

namespace sketch_solver {

/// Whether the planes of two objects are one, with the same coordinates, in whatever factories.
bool in_one_plane(const QEBGeometry &first, const QEBGeometry &second);

struct cell_place {
    QEBCell *cell = nullptr;
    QEBSurParam point;
};

struct domain_distance {
    double distance = 0.0;
    cell_place first;
    cell_place second;
};

domain_distance distance_between(const QEBDomain &first, const QEBDomain &second);

/// A vertex for each point where the two meet, and a wire for each stretch that they share.
std::vector<std::unique_ptr<QEBDomain>> intersection_of(const QEBDomain &first, const QEBDomain &second,
                                                        double tolerance);

/// How a parallel gets round the outside of a corner.
enum class parallel_corners { round, sharp };

/// The wire that runs at `distance` to the right of `wire`; for a closed one that runs anticlockwise, that is
/// outside. Its parameter follows that of the edges, on circles and ellipses their angle, so that a point
/// keeps its parameter while the source moves or grows.
///
/// There is none deeper than a radius of curvature, none that loses a whole edge in a corner, and none that
/// comes nearer than `distance` to any part of the wire. To find out the last takes most of the time, and is
/// left out for a draft.
std::unique_ptr<QEBWire> parallel_of(const QEBWire &wire, double distance, parallel_corners corners,
                                     double tolerance, bool is_draft = false);

/// The parallel of the circle that runs anticlockwise from `centre + ray`, as that of its wire would be: over
/// a whole turn, with the angle as its parameter. A circle cannot run into its parallel, so it is not judged.
QEBFrFNurbsMultiForm parallel_of_circle(QEBSurParam centre, QEBMathVector2D ray, double distance,
                                        double tolerance);

} // namespace sketch_solver
