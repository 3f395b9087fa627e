#include "engine/numeric/equations/midpoint_spoke_equation.h"

#include "engine/base/resolution_context.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/numeric/equations/derivative_transfer.h"
#include "engine/numeric/equations/general_kernels.h"
#include "engine/numeric/equations/unit_direction_derivatives.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/placement/sides/side_codes.h"

#include <cmath>

namespace sketch_solver {

namespace {

/// The distance from the bisector of two points is `dot(lever, join)`: `join` is the unit vector from the
/// second point to the first, `lever` leads from half way between them to the middle.
class point_bisector {
public:
    point_bisector(vector2 first, vector2 second, vector2 middle)
        : join(first, second), lever(middle - 0.5 * (first + second)) {}

    double distance() const { return dot(lever, join.value()); }

    void add_derivatives(row_geometry &first, row_geometry &second, row_geometry &middle) const {
        const vector2 turning{dot(lever, join.derivative(COMPONENT_X)),
                              dot(lever, join.derivative(COMPONENT_Y))};
        first.add_position_derivative(turning - 0.5 * join.value());
        second.add_position_derivative(-turning - 0.5 * join.value());
        middle.add_position_derivative(join.value());
    }

    void add_second_derivatives(curvature_sum &sum, const row_geometry &first, const row_geometry &second,
                                const row_geometry &middle) const {
        sum.add_difference_block(first, second, position_block([&](std::size_t i, std::size_t j) {
                                     return dot(lever, join.second_derivative(i, j));
                                 }));
        // Lever and join changing together. Between the two ends these terms cancel.
        const auto turning = [&](double factor) {
            return position_block([&](std::size_t i, std::size_t j) {
                return factor * dot(join.derivative(i), coordinate_axes[j]);
            });
        };
        sum.add_record_block(first, turning(-1.0));
        sum.add_record_block(second, turning(1.0));
        sum.add_record_block(first, middle, turning(1.0));
        sum.add_record_block(second, middle, turning(-1.0));
    }

private:
    unit_direction join;
    vector2 lever;
};

/// The distance from the bisector of two lines with the directions u and v is `scale * balance`, where
/// `balance` is the distance from the first line plus `sense` times that from the second, and `scale` is
/// 1 / |u + sense v|. This form needs no crossing point, so it stays exact as the lines become parallel.
class line_bisector {
public:
    line_bisector(const solve_geometry &first, const solve_geometry &second, vector2 middle,
                  bool along_difference) {
        const vector2 first_direction = first.line_direction();
        const vector2 second_direction = second.line_direction();
        const double sine = cross(first_direction, second_direction);
        // Parallel lines have only one bisector.
        if (std::abs(sine) < angular_resolution())
            along_difference = dot(first_direction, second_direction) < 0.0;
        sense = along_difference ? -1.0 : 1.0;
        balance = line_distance::value(first, middle) + sense * line_distance::value(second, middle);

        scale = 1.0 / (first_direction + sense * second_direction).length();
        const double relative_rate = sense * sine * scale * scale;
        scale_rate = scale * relative_rate;
        scale_curvature = scale * (0.25 + 2.0 * relative_rate * relative_rate);
    }

    double distance() const { return scale * balance; }

    void add_derivatives(row_geometry &first, row_geometry &second, row_geometry &middle) const {
        add_balance_derivatives(first, second, middle, scale);
        first.derivative[COMPONENT_LINE_ANGLE] -= scale_rate * balance;
        second.derivative[COMPONENT_LINE_ANGLE] += scale_rate * balance;
    }

    void add_second_derivatives(curvature_sum &sum, const row_geometry &first, const row_geometry &second,
                                const row_geometry &middle) const {
        line_distance::add_second_derivatives(sum, first, middle, scale);
        line_distance::add_second_derivatives(sum, second, middle, scale * sense);

        derivative_block angles{};
        angles[COMPONENT_LINE_ANGLE][COMPONENT_LINE_ANGLE] = scale_curvature * balance;
        sum.add_difference_block(first, second, angles);

        // Scale and balance changing together.
        std::array<row_geometry, 3> gradients{first, second, middle};
        add_balance_derivatives(gradients[0], gradients[1], gradients[2], scale_rate);
        curvature_sum negated{sum.hessian, sum.step_bounds, -sum.weight};
        for (const row_geometry &geometry : gradients) {
            derivative_block mixed{};
            mixed[COMPONENT_LINE_ANGLE] = geometry.derivative;
            negated.add_record_block(first, geometry, mixed);
            sum.add_record_block(second, geometry, mixed);
        }
    }

private:
    void add_balance_derivatives(row_geometry &first, row_geometry &second, row_geometry &middle,
                                 double factor) const {
        line_distance::add_derivatives(first, middle, factor);
        line_distance::add_derivatives(second, middle, factor * sense);
    }

    double sense;
    double balance;
    double scale;
    // The derivatives of `scale` by the angle from the first line to the second.
    double scale_rate;
    double scale_curvature;
};

} // namespace

midpoint_spoke_equation::midpoint_spoke_equation(int row, hub_node &midpoint, equation_list &list)
    : dimension_equation(row, *midpoint.spokes[0], list, 1), hub(midpoint) {}

template <class Action>
void midpoint_spoke_equation::with_bisector(Action action) const {
    const solve_geometry &first = *hub.end_1_geometry()->shape;
    const solve_geometry &second = *hub.end_2_geometry()->shape;
    const vector2 middle = hub.third_geometry()->shape->position();
    if (first.kind == GRX_LINE)
        action(
            line_bisector(first, second, middle, connection.relation_access()->offset_side == SIDE_POSITIVE));
    else
        action(point_bisector(first.position(), second.position(), middle));
}

void midpoint_spoke_equation::add_residuals(dense_vector &residuals) {
    with_bisector([&](const auto &bisector) { residuals[first_row] = bisector.distance(); });
}

void midpoint_spoke_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    row_geometry first(cluster, *hub.end_1_geometry());
    row_geometry second(cluster, *hub.end_2_geometry());
    row_geometry middle(cluster, *hub.third_geometry());
    with_bisector([&](const auto &bisector) { bisector.add_derivatives(first, second, middle); });
    for (const row_geometry *geometry : {&first, &second, &middle})
        add_record_row(jacobian, step_bounds, first_row, *geometry);
}

void midpoint_spoke_equation::add_second_derivatives(sparse_matrix &hessian, dense_vector &step_bounds,
                                                     int /*row*/, double weight) {
    curvature_sum sum{hessian, step_bounds, weight};
    row_geometry first(cluster, *hub.end_1_geometry());
    row_geometry second(cluster, *hub.end_2_geometry());
    row_geometry middle(cluster, *hub.third_geometry());
    with_bisector([&](const auto &bisector) {
        bisector.add_second_derivatives(sum, first, second, middle);
        bisector.add_derivatives(first, second, middle);
    });
    for (const row_geometry *geometry : {&first, &second, &middle})
        sum.add_arc(*geometry);
}

// All three, or the diagnosis would depend on which spoke the cluster happened to meet first.
void midpoint_spoke_equation::mark_over_defined() {
    for (d_node *spoke : hub.spokes)
        mark_connection_over_defined(*spoke);
}

} // namespace sketch_solver
