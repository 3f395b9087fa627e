// Every conic arc is first brought into one form that stays accurate between ellipse and hyperbola, and only
// then classified.

#include "host/curve_constructions.h"

#include "host/errors.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Nearer to a parabola than this, the rounding of a far centre would spoil more than the difference does.
constexpr double PARABOLIC = 1e-8;
constexpr double CIRCULAR = 1e-9;
/// Of numbers that are about 1 for a well-formed conic.
constexpr double DEGENERATE = 1e-10;

/// The rational quadratic from middle - half_chord to middle + half_chord whose inner control point is
/// middle + lift / weight. The weight is the cosine of half the angle of an elliptic arc, 1 for a parabola,
/// and the hyperbolic cosine of half the range of a hyperbolic arc.
struct rational_arc {
    QEBSurParam middle;
    QEBMathVector2D half_chord;
    QEBMathVector2D lift;
    double weight;

    /// With `half_chord`, the direction of a conjugate diameter; it leads from the centre to the arc.
    QEBMathVector2D to_shoulder() const { return lift * (1.0 / ((1.0 - weight) * (1.0 + weight))); }
    QEBSurParam centre() const { return middle - to_shoulder() * weight; }
    QEBMathVector2D along_chord() const {
        return half_chord * (1.0 / std::sqrt(std::abs((1.0 - weight) * (1.0 + weight))));
    }
};

double angle_of(QEBMathVector2D direction) { return std::atan2(direction.v, direction.u); }

int orientation_of(QEBMathVector2D first, QEBMathVector2D second) {
    return first.Cross(second) < 0.0 ? -1 : 1;
}

/// The arc lies `half` to either side of a parameter that is `-vertex` for the orientation 1.
QEBCrvLimits limits_about(double vertex, double half, int orientation) {
    return {-orientation * vertex - half, -orientation * vertex + half};
}

conic_arc elliptic(const rational_arc &arc) {
    const QEBMathVector2D first = arc.to_shoulder(), second = arc.along_chord();
    const double vertex = std::atan2(2 * first.Dot(second), first.Dot(first) - second.Dot(second)) / 2;
    const QEBMathVector2D axis = first * std::cos(vertex) + second * std::sin(vertex);
    const double major = axis.Norm(), minor = std::abs(first.Cross(second)) / major;
    const int orientation = orientation_of(first, second);
    const auto [start, end] = limits_about(vertex, std::acos(arc.weight), orientation);
    if (major - minor > CIRCULAR * major)
        return {std::make_unique<QEBPEllipse>(arc.centre(), angle_of(axis), major, minor, start, end),
                orientation};
    return {std::make_unique<QEBPCircle>(arc.centre(), major, angle_of(axis) + start, angle_of(axis) + end),
            orientation};
}

conic_arc hyperbolic(const rational_arc &arc) {
    const QEBMathVector2D first = arc.to_shoulder(), second = arc.along_chord();
    const double vertex = std::atanh(-2 * first.Dot(second) / (first.Dot(first) + second.Dot(second))) / 2;
    const QEBMathVector2D axis = first * std::cosh(vertex) + second * std::sinh(vertex);
    const int orientation = orientation_of(first, second);
    return {std::make_unique<QEBPHyperbola>(arc.centre(), angle_of(axis), axis.Norm(),
                                            std::abs(first.Cross(second)) / axis.Norm(),
                                            limits_about(vertex, std::acosh(arc.weight), orientation)),
            orientation};
}

/// The arc is middle + s half_chord + (1 - s^2) rise, for s from -1 to 1.
conic_arc parabolic(const rational_arc &arc) {
    const QEBMathVector2D rise = arc.lift * (1.0 / (1.0 + arc.weight)), axis = rise.Unit() * -1.0;
    const double width = std::abs(axis.Cross(arc.half_chord));
    const double vertex = -arc.half_chord.Dot(axis) / (2 * rise.Norm());
    const QEBSurParam apex = arc.middle + arc.half_chord * vertex + rise * (1.0 - vertex * vertex);
    const int orientation = orientation_of(axis, arc.half_chord);
    return {std::make_unique<QEBPParabola>(apex, angle_of(axis), width * width / (2 * rise.Norm()),
                                           limits_about(vertex * width, width, orientation)),
            orientation};
}

conic_arc classified(const rational_arc &arc) {
    const double area = std::abs(arc.half_chord.Cross(arc.lift));
    host_require(area > DEGENERATE * arc.half_chord.Norm() * std::max(arc.half_chord.Norm(), arc.lift.Norm()),
                 "the conic is flat");
    host_require(arc.weight > -1.0 + PARABOLIC, "the arc of the conic is not finite");
    if (std::abs(arc.weight - 1.0) <= PARABOLIC)
        return parabolic(arc);
    return arc.weight < 1.0 ? elliptic(arc) : hyperbolic(arc);
}

/// Three coefficients and the right-hand side.
using linear_equation = std::array<double, 4>;

std::array<double, 3> solved(std::array<linear_equation, 3> rows) {
    for (linear_equation &row : rows) {
        const double size = std::max({std::abs(row[0]), std::abs(row[1]), std::abs(row[2])});
        host_require(size > DEGENERATE, "a condition lies on the chord of the conic");
        for (double &entry : row)
            entry /= size;
    }
    for (std::size_t column = 0; column < rows.size(); ++column) {
        const auto pivot_size = [&](const linear_equation &row) { return std::abs(row[column]); };
        std::swap(rows[column], *std::ranges::max_element(std::span(rows).subspan(column), {}, pivot_size));
        host_require(pivot_size(rows[column]) > DEGENERATE, "the conditions do not fix a conic");
        for (linear_equation &row : rows) {
            const double factor = &row == &rows[column] ? 0.0 : row[column] / rows[column][column];
            for (std::size_t i = 0; i < row.size(); ++i)
                row[i] -= factor * rows[column][i];
        }
    }
    return {rows[0][3] / rows[0][0], rows[1][3] / rows[1][1], rows[2][3] / rows[2][2]};
}

} // namespace

// With the ends at (-1, 0) and (1, 0), every conic through them is x^2 + b x y + c y^2 + e y = 1, and each
// condition is linear in b, c and e.
conic_arc conic_through(QEBSurParam start, QEBSurParam end,
                        const std::array<conic_condition, 3> &conditions) {
    const QEBSurParam middle = (start + end) * 0.5;
    const QEBMathVector2D half_chord = (end - start) * 0.5;
    host_require(half_chord.Norm() > QEBEpsg, "the ends of the conic coincide");
    const auto local = [&](QEBMathVector2D vector) {
        return QEBMathVector2D{half_chord.Dot(vector), half_chord.Cross(vector)} *
               (1.0 / half_chord.Dot(half_chord));
    };

    std::array<linear_equation, 3> equations{};
    std::vector<double> heights;
    for (std::size_t i = 0; i < conditions.size(); ++i) {
        const auto [x, y] = local(conditions[i].point - middle);
        if (const auto &tangent = conditions[i].tangent) {
            const auto [dx, dy] = local(*tangent).Unit();
            equations[i] = {x * dy + y * dx, 2 * y * dy, dy, -2 * x * dx};
        } else {
            equations[i] = {x * y, y * y, y, 1.0 - x * x};
            heights.push_back(y);
        }
    }
    host_require(!heights.empty(), "nothing says which arc of the conic is meant");
    const auto [b, c, e] = solved(equations);

    // At 0 the conic is a pair of lines; below, the ends lie on different branches of a hyperbola.
    const double inverse_square = c - b * b / 4 + e * e / 4;
    host_require(inverse_square > DEGENERATE * (std::abs(c) + b * b + e * e) + DEGENERATE * DEGENERATE,
                 "no arc of a conic meets the conditions");
    const double lift = std::copysign(1.0 / std::sqrt(inverse_square), heights.front());
    const double weight = lift * e / 2;
    for (const double height : heights) {
        const double part_of_shoulder = height * (1.0 + weight) / lift;
        host_require(part_of_shoulder > 0.0 && part_of_shoulder <= 1.0 + QEBSqrtEpsg,
                     "a point lies on another arc of the conic");
    }
    return classified({middle, half_chord, (half_chord.Left() - half_chord * (b / 2)) * lift, weight});
}

conic_arc conic_of_shape(QEBSurParam start, QEBSurParam apex, QEBSurParam end, double shape) {
    host_require(shape > 0.0 && shape < 1.0, "the shape of a conic lies between 0 and 1");
    const QEBSurParam middle = (start + end) * 0.5;
    const double weight = shape / (1.0 - shape);
    return classified({middle, (end - start) * 0.5, (apex - middle) * weight, weight});
}

} // namespace sketch_solver
