/*
 * Evaluates B-spline curves from knots, control points and weights, and maps them by a matrix. An
 * evaluation runs from find_span, which picks a piece of positive length, through functions_at,
 * which computes the functions on that piece, to shares_at, which brings in the weights, and
 * evaluate, which sums the control points by these shares. None of these steps checks the basis
 * again, so is_valid must hold beforehand.
 */
#include "engine/curves/bspline_curve.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

bool bspline_basis::is_valid() const {
    if (degree < 1 || function_count() <= degree ||
        !std::ranges::all_of(knots, [](double knot) { return std::isfinite(knot); }) ||
        !std::ranges::is_sorted(knots))
        return false;
    // Inside, degree + 1 equal knots would tear the curve apart; the loop leaves out the first and
    // the last such run, where that is harmless. For degree 3 and knots 0 0 0 0 1 1 1 1 it
    // compares knots 1 to 3 with knots 4 to 6.
    for (int i = 1; i < function_count(); ++i)
        if (knots[i] == knots[i + degree])
            return false;
    return start_parameter() < end_parameter();
}

int bspline_basis::find_span(double t, discontinuity_side side) const {
    // At an end of the domain there is only one side.
    const bool from_below = t >= end_parameter() || (side == GRX_DS_LOWER && t > start_parameter());
    const auto begin = knots.begin() + degree + 1, end = knots.begin() + function_count();
    // Both searches end on a piece of positive length, on which the divisions in functions_at
    // rely. With degree 2 and knots 0 0 0 1 2 2 2, t = 1 gives span 2 from below and span 3 from
    // above.
    const auto above = from_below ? std::lower_bound(begin, end, std::min(t, end_parameter()))
                                  : std::upper_bound(begin, end, std::max(t, start_parameter()));
    return static_cast<int>(above - knots.begin()) - 1;
}

std::vector<double> bspline_basis::knots_with_multiplicity(int multiplicity) const {
    std::vector<double> found;
    int run = 0;
    for (int i = degree + 1; knots[i] < end_parameter(); ++i) {
        run = knots[i] == knots[i - 1] ? run + 1 : 1;
        // Testing for equality reports a knot once, however long its run goes on.
        if (run == multiplicity && knots[i] > start_parameter())
            found.push_back(knots[i]);
    }
    return found;
}

/// Every row is raised from degree 0 one degree at a time. For derivative k the last k steps differentiate.
basis_values bspline_basis::functions_at(double t, discontinuity_side side, int highest_order) const {
    const int span = find_span(t, side);
    basis_values values{.first = span - degree, .count = degree + 1, .entries = {}};
    values.entries.resize((highest_order + 1) * values.count);
    // Derivatives above the degree are not computed below and keep these zeros.
    std::ranges::fill(values.entries, 0.0);
    for (int order = 0; order <= std::min(highest_order, degree); ++order) {
        double *row = &values.at(order, 0);
        row[0] = 1.0;
        for (int raised = 1; raised <= degree; ++raised) {
            const bool differentiates = raised > degree - order;
            double carried = 0.0;
            for (int i = 0; i < raised; ++i) {
                const double low = knots[span + 1 + i - raised], high = knots[span + 1 + i];
                // For degree 1, knots 0 0 1 1 and t = 0.25, the second function gets 0.25 and the
                // first keeps 0.75; differentiating gives 1 and -1.
                const double passed_on = row[i] * ((differentiates ? raised : t - low) / (high - low));
                row[i] = carried + (differentiates ? -passed_on : row[i] - passed_on);
                carried = passed_on;
            }
            row[raised] = carried;
        }
    }
    return values;
}

basis_values bspline_curve::shares_at(double t, discontinuity_side side, int highest_order) const {
    basis_values shares = functions_at(t, side, highest_order);
    if (!is_rational())
        return shares;

    // A share times the sum of the weighted functions is its own weighted function; the product rule gives
    // each derivative from the lower ones.
    small_array<double, 8> sums;
    // The orders must rise, since a row is used by the later ones after its division. Orders above
    // the degree still count, because a quotient has derivatives there.
    for (int order = 0; order <= highest_order; ++order) {
        double sum = 0.0;
        for (int i = 0; i < shares.count; ++i)
            sum += shares.at(order, i) *= weights[shares.first + i];
        sums.push_back(sum);
        for (int i = 0; i < shares.count; ++i) {
            double binomial = 1.0;
            for (int lower = 1; lower <= order; ++lower) {
                binomial = binomial * (order - lower + 1) / lower;
                shares.at(order, i) -= binomial * sums[lower] * shares.at(order - lower, i);
            }
            shares.at(order, i) /= sums[0];
        }
    }
    return shares;
}

void bspline_curve::evaluate(double t, discontinuity_side side, std::span<vector2> values) const {
    const int orders = static_cast<int>(values.size());
    const basis_values shares = shares_at(t, side, orders - 1);
    for (int order = 0; order < orders; ++order) {
        // The shares in a derivative add up to zero, so the distance from the origin need not round into it.
        const vector2 origin = order == 0 ? vector2{} : points[shares.first];
        values[order] = {};
        for (int i = 0; i < shares.count; ++i)
            values[order] += shares.at(order, i) * (points[shares.first + i] - origin);
    }
}

vector2 bspline_curve::point_at(double t) const {
    vector2 point;
    evaluate(t, GRX_DS_LOWER, {&point, 1});
    return point;
}

bool bspline_curve::transform_points(const double *matrix) {
    bspline_curve image = *this;
    for (std::size_t i = 0; i < points.size(); ++i) {
        const auto row = [&](int index) {
            return matrix[3 * index] * points[i].x + matrix[3 * index + 1] * points[i].y +
                   matrix[3 * index + 2];
        };
        const double factor = row(2);
        image.points[i] = vector2{row(0), row(1)} / factor;
        // Without weights there is nowhere to keep a factor, so it must be exactly 1; otherwise it
        // must leave the weight positive. Returning here drops the copy and leaves the curve
        // untouched.
        if (!image.points[i].is_finite() || !std::isfinite(factor) ||
            (is_rational() ? factor <= 0.0 : factor != 1.0))
            return false;
        if (is_rational())
            image.weights[i] *= factor;
    }
    *this = std::move(image);
    return true;
}

} // namespace sketch_solver
