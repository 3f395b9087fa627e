/*
 * Moves the free control points of a B-spline until its conditions hold. interpolation_balance
 * comes first: it counts freedoms against conditions and marks those that must give way, and
 * fit_spline then leaves the marked ones out. The fit turns the conditions into rows, takes their
 * misses and slopes from miss_of_condition, solves for a step and shortens it until the sum of
 * squared misses does not grow. It works on its own copy of the curve, but points into the
 * caller's conditions, which must stay in place meanwhile.
 */
#include "engine/curves/bspline_fit.h"

#include "engine/base/angles.h"
#include "engine/base/bounding_box.h"
#include "engine/base/resolution_context.h"
#include "engine/numeric/linear/linear_solvers.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sketch_solver {
namespace {

void mark_all(std::span<interpolation_condition> conditions, bs_interp_status status) {
    for (interpolation_condition &condition : conditions)
        condition.status = status;
}

/// Makes a miss a length, which counts as met below `tolerance`.
struct row_measure {
    double scale = 1.0;
    double tolerance = linear_resolution();
};

/// A damped Newton iteration over the coordinates of the free control points.
class spline_fit {
public:
    spline_fit(const bspline_curve &start, std::span<const control_point_role> roles,
               std::span<const interpolation_condition> conditions)
        : curve(start) {
        // Control points with one identity share a column and so move together; the role of the
        // first of them decides whether they are fixed. Identities 0, 1, 0, all free, give columns
        // 0, 2, 0 and 4 unknowns.
        for (const control_point_role &role : roles) {
            const bool is_new = role.identity == std::ssize(columns_);
            columns_.push_back(!is_new ? columns_[role.identity] : role.is_fixed ? no_column : unknowns_);
            unknowns_ += is_new && !role.is_fixed ? 2 : 0;
        }
        for (const interpolation_condition &condition : conditions)
            if (condition.status != GRX_BS_ISTATUS_REMOVED)
                for (int part = 0; part < interpolation_condition_rows(condition.type); ++part)
                    rows_.emplace_back(&condition, part);
        bounding_box box;
        for (const vector2 point : curve.points)
            box.extend(point);
        // The lower limit keeps the scales in measure_of above zero when all control points
        // coincide.
        extent_ = std::max(box.largest_side(), linear_resolution());
    }

    bool is_over_defined() const { return std::ssize(rows_) > unknowns_; }

    bool run() {
        constexpr int most_iterations = 40;
        measure();
        // A start that already meets the conditions is answered without a step. Later on,
        // search_along refreshes holds_ through measure.
        for (int iteration = 0; iteration < most_iterations && !holds_; ++iteration)
            if (dense_vector step(unknowns_); !solve_fit_system(step) || !search_along(step))
                return false;
        return holds_;
    }

    bspline_curve curve;

private:
    static constexpr int no_column = -1;

    condition_miss miss_of(const interpolation_condition &condition, int part) const {
        std::array<vector2, 3> at;
        curve.evaluate(condition.parameter, GRX_DS_LOWER, at);
        return miss_of_condition(condition.type, condition.target, at, part);
    }

    row_measure measure_of(bs_interp_type type) const {
        // Curvature is one over a length, so the square of the extent makes it a length. With an
        // extent of 100 the scale is 100, and a miss of 0.001 counts as 0.1.
        if (type == GRX_BS_ITYPE_CURVATURE)
            return {.scale = 0.01 * extent_ * extent_};
        // Scale and tolerance carry the same factor, so it cancels in the test and matters to the
        // merit alone.
        if (type == GRX_BS_ITYPE_DERIV1_DIR)
            return {extent_ / full_turn, linear_resolution() * extent_ / full_turn};
        return {};
    }

    void measure() {
        holds_ = true;
        merit_ = 0.0;
        for (const auto &[condition, part] : rows_) {
            const row_measure measure = measure_of(condition->type);
            const double residual = measure.scale * miss_of(*condition, part).value;
            // A miss that is no number fails this comparison and also spoils the merit, so such a
            // curve neither holds nor passes as an improvement in search_along.
            holds_ = holds_ && std::abs(residual) < measure.tolerance;
            merit_ += residual * residual;
        }
    }

    bool solve_fit_system(dense_vector &step) {
        const int row_count = static_cast<int>(rows_.size());
        sparse_matrix jacobian(row_count, unknowns_);
        dense_vector residuals(row_count);
        for (int index = 0; index < row_count; ++index) {
            const auto [condition, part] = rows_[index];
            const condition_miss miss = miss_of(*condition, part);
            // The side must be the one used in miss_of, or at a break the slopes would belong to
            // another piece than the miss.
            const basis_values shares = curve.shares_at(condition->parameter, GRX_DS_LOWER, 2);
            const double scale = measure_of(condition->type).scale;
            residuals[index] = scale * miss.value;
            for (int i = 0; i < shares.count; ++i) {
                const vector2 slope = scale * shares.slope_by(i, miss.slopes);
                if (!slope.is_finite())
                    return false;
                if (const int column = columns_[shares.first + i]; column != no_column) {
                    // Adding matters here: control points that share a column, such as the
                    // coinciding ends of a closed curve, both contribute to it.
                    jacobian(index, column) += slope.x;
                    jacobian(index, column + 1) += slope.y;
                }
            }
        }
        // merit_ still belongs to the present points, so this also rejects residuals that are not
        // finite.
        return std::isfinite(merit_) && solver_.solve_linear_system(jacobian, residuals, step);
    }

    bool search_along(const dense_vector &step) {
        constexpr int most_halvings = 10;
        const std::vector<vector2> start = curve.points;
        const double start_merit = merit_;
        // Each trial starts again from the saved points, with factors 1, 1/2 and so on down to
        // 1/512. After a failure the last trial stays in the curve, which does no harm because
        // fit_spline then discards it.
        for (int halvings = 0; halvings < most_halvings; ++halvings) {
            for (std::size_t i = 0; i < start.size(); ++i)
                if (const int column = columns_[i]; column != no_column)
                    curve.points[i] =
                        start[i] + std::ldexp(1.0, -halvings) * vector2{step[column], step[column + 1]};
            measure();
            if (holds_ || merit_ <= start_merit)
                return true;
        }
        return false;
    }

    std::vector<int> columns_; ///< of the x of each control point
    std::vector<std::pair<const interpolation_condition *, int>> rows_;
    int unknowns_ = 0;
    double extent_ = 0.0;
    double merit_ = 0.0;
    bool holds_ = false;
    linear_solver solver_;
};

} // namespace

condition_miss miss_of_condition(bs_interp_type type, vector2 target, const std::array<vector2, 3> &at,
                                 int row) {
    const vector2 first = at[1], second = at[2];
    const double speed = first.length();
    // Turned anticlockwise, so that a dot product with it is a cross product.
    const auto left_of = [](vector2 v) { return vector2{-v.y, v.x}; };

    condition_miss miss;
    switch (type) {
    case GRX_BS_ITYPE_CURVATURE: {
        const double cube = speed * speed * speed;
        const double curvature = cross(first, second) / cube;
        miss.value = curvature - target.x;
        // For a first derivative (2, 0) and a second (0, 4) the curvature is 8 / 8 = 1, this slope
        // is (-1, 0) and the next one (0, 0.25).
        miss.slopes[1] = -(left_of(second) / cube + 3.0 * curvature / (speed * speed) * first);
        miss.slopes[2] = left_of(first) / cube;
        break;
    }
    case GRX_BS_ITYPE_DERIV1_DIR:
        // Without a derivative atan2 would answer 0, and the condition would seem to be met.
        miss.value = speed > 0.0 ? std::atan2(cross(target, first), dot(target, first)) : NAN;
        miss.slopes[1] = left_of(first) / (speed * speed);
        break;
    case GRX_BS_ITYPE_DERIV1_LEN:
        miss.value = speed - target.x;
        miss.slopes[1] = first / speed;
        break;
    default: {
        // The comparison with the first derivative's type yields 1 or 0, so a point condition
        // reads the curve's point. The slope then picks x for row 0 and y for row 1.
        const int order = type == GRX_BS_ITYPE_DERIV2 ? 2 : type == GRX_BS_ITYPE_DERIV1;
        miss.slopes[order] = row == 0 ? vector2{1.0, 0.0} : vector2{0.0, 1.0};
        miss.value = dot(at[order] - target, miss.slopes[order]);
    }
    }
    return miss;
}

int interpolation_balance(std::span<const control_point_role> roles,
                          std::span<interpolation_condition> conditions) {
    std::vector<bool> is_free(roles.size());
    for (const control_point_role &role : roles)
        if (!role.is_fixed)
            is_free[role.identity] = true;
    int balance = 2 * static_cast<int>(std::ranges::count(is_free, true));

    std::vector<interpolation_condition *> removable;
    for (interpolation_condition &condition : conditions) {
        condition.status = GRX_BS_ISTATUS_SOLVED;
        balance -= interpolation_condition_rows(condition.type);
        if (condition.weight <= 1.0 - epsilon)
            removable.push_back(&condition);
    }

    // Nothing chooses among conditions of one weight, so they go together.
    std::ranges::stable_sort(removable, {}, &interpolation_condition::weight);
    // The loop may stop only where a new weight begins. Two free points give 4 freedoms; three
    // point conditions take 6, and if two of them weigh 0.5, both go although the first removal
    // already brings the balance to 0, which leaves 2.
    for (std::size_t i = 0; i < removable.size(); ++i) {
        if (balance >= 0 && (i == 0 || removable[i]->weight - removable[i - 1]->weight > epsilon))
            break;
        removable[i]->status = GRX_BS_ISTATUS_REMOVED;
        balance += interpolation_condition_rows(removable[i]->type);
    }
    if (balance < 0)
        mark_all(conditions, GRX_BS_ISTATUS_OVER_DEFINED);
    return balance;
}

bs_status fit_spline(bspline_curve &curve, std::span<const control_point_role> roles,
                     std::span<interpolation_condition> conditions) {
    spline_fit fit(curve, roles, conditions);
    if (fit.is_over_defined()) {
        mark_all(conditions, GRX_BS_ISTATUS_OVER_DEFINED);
        return GRX_BS_STATUS_OVER_DEFINED;
    }
    if (!fit.run()) {
        mark_all(conditions, GRX_BS_ISTATUS_NOT_SOLVED);
        return GRX_BS_STATUS_NOT_SOLVED;
    }
    // Only the points come back; the fit leaves knots and weights alone, and the statuses stay as
    // the caller set them.
    curve.points = std::move(fit.curve.points);
    return GRX_BS_STATUS_OK;
}

} // namespace sketch_solver
