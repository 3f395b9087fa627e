/*
 * Builds splines through given points, with derivatives imposed at chosen nodes. Each builder puts
 * points and parameters into `spline_conditions`, sets the derivatives its flags ask for, and lets
 * `spline_through` make the curve. A node's second derivative is computed from its first, so the
 * first must be final by then. The quintic and tensioned builders read tangents and curvatures
 * without testing the arrays for null; `check_spline_arguments` holds the matching conditions.
 */
#include "model/interpolating_splines.h"

#include "host/curve_constructions.h"
#include "host/errors.h"
#include "model/QEBQZSpline.h"
#include "model/curve_arithmetic.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// The points and parameters of a spline, to which derivatives are then added.
class spline_conditions {
public:
    spline_conditions(int count, const QEBQZMathPoint *points, const double *parameters, bool is_closed)
        : is_closed_(is_closed) {
        for (const QEBQZMathPoint &point : std::span(points, static_cast<std::size_t>(count)))
            nodes_.push_back({to_host(point)});
        if (parameters)
            parameters_.assign(parameters, parameters + count);
        // If the last point already repeats the first, within the resolution, a closing node would
        // only put two nodes in one place.
        if (is_closed && points[0].DistanceTo(points[count - 1]) > QEBQZTolerance::GetResolution())
            append_closing_node();
    }

    spline_node &operator[](int index) { return nodes_[static_cast<std::size_t>(index)]; }

    std::unique_ptr<QEBPSpline> spline(spline_degree degree = spline_degree::quintic) const {
        return spline_through(nodes_, {.degree = degree, .is_closed = is_closed_, .parameters = parameters_});
    }

private:
    /// On the way back the parameter grows as fast as it has on average.
    void append_closing_node() {
        double length = 0;
        for (std::size_t i = 1; i < nodes_.size(); ++i)
            length += (nodes_[i].point - nodes_[i - 1].point).Norm();
        // The ends are apart when this runs, and the path through the points is at least as long
        // as the straight way back, so `length` is not zero. With parameters 0 to 14 over a length
        // of 7, a way back of 5 puts the closing node at 24.
        const double way_back = (nodes_.front().point - nodes_.back().point).Norm();
        if (!parameters_.empty())
            parameters_.push_back(parameters_.back() +
                                  (parameters_.back() - parameters_.front()) * way_back / length);
        // Added last, so the caller's indices still fit. Derivatives set later on the first node
        // are not copied to this one.
        nodes_.push_back(spline_node{nodes_.front().point});
    }

    std::vector<spline_node> nodes_;
    std::vector<double> parameters_;
    bool is_closed_;
};

QEBMathVector2D unit_tangent(const QEBQZMathVector &tangent) { return to_host(QEBQZMathDirection(tangent)); }

/// A positive curvature bends to the left of `tangent`.
QEBMathVector2D second_derivative(QEBMathVector2D first, QEBMathVector2D tangent, double curvature) {
    // The vector passed below has the radius as its length: a curvature of 0.5 gives 2 to the
    // left, -0.5 gives 2 to the right. Near zero that radius would grow without bound, so the
    // second derivative is left zero.
    if (std::abs(curvature) < QEBEpsg)
        return {};
    return ComputeSecondDerivativeFromCurvature(first, tangent.Left() * (1 / curvature));
}

} // namespace

HRESULT check_spline_arguments(int count, const QEBQZMathPoint *points, const int *flags, bool has_tangents,
                               int curvature_flag, bool has_curvatures, const char *class_name) {
    if (count < 2 || !points)
        return E_INVALIDARG;
    // The highest flag decides for all points: above 0 it needs tangents, and from
    // `curvature_flag` on it needs curvatures as well. Null flags count as 0.
    const int most = flags ? *std::max_element(flags, flags + count) : 0;
    if ((most <= 0 || has_tangents) && (most < curvature_flag || has_curvatures))
        return S_OK;
    QEBFatalError("AssertionFailed:0", class_name, __LINE__);
    return E_INVALIDARG;
}

std::unique_ptr<QEBPSpline> cubic_spline(int count, const QEBQZMathPoint *points, const double *parameters,
                                         const QEBQZMathVector *tangents, const int *flags) {
    // A cubic spline is not closed here, and its tangents go in at their full length, whichever
    // flag above TANGENT_FREE is set.
    spline_conditions conditions(count, points, parameters, false);
    for (int i = 0; flags && tangents && i < count; ++i)
        if (flags[i] > TANGENT_FREE)
            conditions[i].first = to_host(tangents[i]);
    return conditions.spline(spline_degree::cubic);
}

std::unique_ptr<QEBPSpline> quintic_spline(int count, const QEBQZMathPoint *points, const double *parameters,
                                           const QEBQZMathVector *tangents, const double *curvatures,
                                           const int *flags, int closed) {
    spline_conditions conditions(count, points, parameters, closed);
    // Where only a direction is given, the curve keeps the speed that it has when it is left free.
    std::unique_ptr<QEBPSpline> free = conditions.spline();
    if (!flags || std::all_of(flags, flags + count, [](int flag) { return flag <= TANGENT_FREE; }))
        return free;

    for (int i = 0; i < count; ++i) {
        if (flags[i] <= TANGENT_FREE)
            continue;
        const QEBMathVector2D direction = unit_tangent(tangents[i]);
        // Relies on knot `i` of the free spline lying at point `i`. A closing node comes after
        // these and does not shift them.
        const double free_speed = free->Eval(free->GetKnots()[static_cast<std::size_t>(i)]).first.Norm();
        const bool has_length =
            flags[i] == TANGENT_VECTOR || flags[i] == TANGENT_VECTOR_CURVATURE || free_speed < QEBEpsg;
        // For a tangent (3, 4) and a free speed of 2, a flag for direction alone gives (1.2, 1.6),
        // and one for the vector keeps (3, 4). Where the free curve almost stands still, scaling
        // would lose the direction, so the given vector is used.
        conditions[i].first = has_length ? to_host(tangents[i]) : direction * free_speed;
        if (flags[i] >= TANGENT_DIRECTION_CURVATURE)
            conditions[i].second = second_derivative(*conditions[i].first, direction, curvatures[i]);
    }
    return conditions.spline();
}

std::unique_ptr<QEBPSpline> tensioned_spline(int count, const QEBQZMathPoint *points,
                                             const QEBQZMathVector *tangents, const double *tensions,
                                             const QEBQZMathVector *sides, const double *curvatures,
                                             const int *continuities, int closed) {
    spline_conditions conditions(count, points, nullptr, closed);
    for (int i = 0; continuities && i < count; ++i) {
        if (continuities[i] < MEET_TANGENT)
            continue;
        const QEBMathVector2D direction = unit_tangent(tangents[i]);
        // The tension is the speed at the node; the length of the given tangent has no effect.
        conditions[i].first = direction * tensions[i];
        if (continuities[i] < MEET_CURVATURE)
            continue;
        // Only the side on which `sides[i]` lies counts, not its length. For direction (1, 0) and
        // side (0, -2) the cross product is -2, so a curvature of 0.5 becomes -0.5 and bends
        // right. A negative curvature is taken as 0 and does not flip the side.
        const double side = direction.Cross(to_host(sides[i])) < 0 ? -1 : 1;
        conditions[i].second =
            second_derivative(*conditions[i].first, direction, side * std::max(curvatures[i], 0.0));
    }
    return conditions.spline();
}

} // namespace sketch_solver
