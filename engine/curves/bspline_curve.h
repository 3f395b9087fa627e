#pragma once

#include "engine/base/callback_codes.h"
#include "engine/base/small_array.h"
#include "engine/base/vector2.h"

#include <span>
#include <vector>

namespace sketch_solver {

/// The functions that are not zero at one parameter, with their derivatives there.
struct basis_values {
    int first = 0; ///< the index of the first function, and of the control point that it belongs to
    int count = 0;
    small_array<double, 24> entries;

    /// Derivative `order` of function `first + index`.
    double &at(int order, int index) { return entries[order * count + index]; }
    double at(int order, int index) const { return entries[order * count + index]; }

    /// How a number changes with control point `first + index`, when `slopes` say how it changes with the
    /// curve's point and derivatives.
    vector2 slope_by(int index, std::span<const vector2> slopes) const {
        vector2 sum{};
        for (std::size_t order = 0; order < slopes.size(); ++order)
            sum += at(static_cast<int>(order), index) * slopes[order];
        return sum;
    }
};

/// The B-spline functions of one knot vector, whose ends need not be clamped. It knows nothing of periods:
/// beyond the domain, the first or the last piece goes on. All but `is_valid` require a valid basis.
struct bspline_basis {
    int degree = 0;
    std::vector<double> knots;

    /// Enough finite knots that never fall, a domain that is not empty, and no gap in the curve.
    bool is_valid() const;

    int function_count() const { return static_cast<int>(knots.size()) - degree - 1; }
    double start_parameter() const { return knots[degree]; }
    double end_parameter() const { return knots[function_count()]; }

    /// The index of the knot at which the piece around `t` begins; at a knot, the piece on `side`.
    int find_span(double t, discontinuity_side side) const;
    /// The distinct knots strictly inside the domain that stand at least `multiplicity` times.
    std::vector<double> knots_with_multiplicity(int multiplicity) const;
    basis_values functions_at(double t, discontinuity_side side, int highest_order) const;
};

/// A B-spline curve in the plane, with a control point for each function of its basis.
struct bspline_curve : bspline_basis {
    std::vector<vector2> points;
    std::vector<double> weights; ///< positive; empty unless the curve is rational

    bool is_rational() const { return !weights.empty(); }
    double weight(int index) const { return is_rational() ? weights[index] : 1.0; }

    /// The share of each control point in the curve's point and derivatives, which are linear in them.
    basis_values shares_at(double t, discontinuity_side side, int highest_order) const;
    /// Fills `values` with the point and as many derivatives as there is room for.
    void evaluate(double t, discontinuity_side side, std::span<vector2> values) const;
    vector2 point_at(double t) const;

    /// Applies a 3 x 3 matrix, given row by row, to the homogeneous control points. Answers false, and does
    /// nothing, when the result would be no curve of this sort.
    bool transform_points(const double *matrix);
};

} // namespace sketch_solver
