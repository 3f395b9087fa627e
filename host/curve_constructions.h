#pragma once

// Curves that are fixed by conditions. Conditions that fix none raise a `QEBError`. Only the library itself
// uses this.

#include "host/plane_curves.h"

#include <span>

namespace sketch_solver {

// ==== Conics ====

/// A circle, an ellipse, a parabola or a hyperbola, limited to the arc that was asked for.
struct conic_arc {
    std::unique_ptr<QEBPConic> curve;
    /// -1 when its parameter rises from the end of the arc to the start, else 1.
    int orientation = 1;
};

/// A conic passes through `point`, or with a `tangent` runs along that there, in either sense.
struct conic_condition {
    QEBSurParam point;
    std::optional<QEBMathVector2D> tangent = std::nullopt;
};

/// The arc between two ends that meets three more conditions. At least one is a point to pass, and all such
/// points must lie on the one arc. A tangent can be given only at an end or at one of those points.
conic_arc conic_through(QEBSurParam start, QEBSurParam end, const std::array<conic_condition, 3> &conditions);

/// The arc whose end tangents meet in `apex`, and that passes the point at `shape`, between 0 and 1, on the
/// way from the middle of its chord to the apex. One half gives a parabola.
conic_arc conic_of_shape(QEBSurParam start, QEBSurParam apex, QEBSurParam end, double shape);

// ==== Splines ====

/// A point of a spline, with the derivatives that are imposed there.
struct spline_node {
    QEBSurParam point;
    std::optional<QEBMathVector2D> first = std::nullopt;
    std::optional<QEBMathVector2D> second = std::nullopt;
};

enum class spline_degree { cubic, quintic };

struct spline_options {
    /// A cubic ignores second derivatives, and its own jump where a first is imposed.
    spline_degree degree = spline_degree::quintic;
    /// The last node stands for the first once more, and the curve is smooth there.
    bool is_closed = false;
    /// One for each node, rising. Without them the parameter grows by the length of each chord.
    std::span<const double> parameters = {};
};

/// The fairest curve through the nodes, with one arc from each to the next.
std::unique_ptr<QEBPSpline> spline_through(std::span<const spline_node> nodes, const spline_options &options);

/// The second derivative that makes a curve of velocity `first` bend about the point at `to_centre` from it.
inline QEBMathVector2D ComputeSecondDerivativeFromCurvature(QEBMathVector2D first,
                                                            QEBMathVector2D to_centre) {
    return to_centre * (first.Dot(first) / to_centre.Dot(to_centre));
}

} // namespace sketch_solver
