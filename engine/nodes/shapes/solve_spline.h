#pragma once

#include "engine/curves/bspline_curve.h"
#include "engine/nodes/shapes/solve_parametric.h"

namespace sketch_solver {

/// A B-spline that the engine holds and evaluates itself. It has no curve until `set_from_data`.
///
/// After control points or weights have changed, `read_from_application` renews what is derived from them.
class solve_spline final : public solve_parametric {
public:
    explicit solve_spline(void *application) : solve_parametric(application, GRX_SPLINE) {}

    /// `curve` must be valid.
    void set_from_data(const bspline_curve &curve, bool periodic);
    /// Before any transform.
    const bspline_curve &curve() const { return curve_; }
    /// The raw point and derivatives at `t`, which is brought into the range first.
    void derivatives_at(double t, discontinuity_side side, std::span<vector2> values) const;
    /// How the point at `t` and its first derivatives follow the control points.
    basis_values shares_at(double t, int highest_order) const {
        return curve_.shares_at(in_range(t), GRX_DS_LOWER, highest_order);
    }

    curve_discontinuity discontinuity_data(int index, discontinuity_side side,
                                           bool current = true) const override;
    /// Evaluating costs no more than looking up.
    void enable_evaluation_cache() const override {}
    void read_from_application() override;

    bool is_rational() const override { return curve_.is_rational(); }
    int spline_order() const override { return curve_.degree + 1; }
    int control_point_count() const override { return static_cast<int>(curve_.points.size()); }
    vector2 control_point(int index, bool current = true) const override {
        return mapped_point(curve_.points[index], current);
    }
    double control_point_weight(int index) const override { return curve_.weight(index); }
    double knot(int index) const override { return curve_.knots[index]; }
    void set_control_point(int index, vector2 place) override { curve_.points[index] = place; }
    /// Only a rational spline has weights to set.
    void set_control_point_weight(int index, double weight) override;
    /// The current control points become the raw ones. The transforms stay.
    void transform_control_points() override;
    /// Whether the two differ in nothing but the places of their control points.
    bool same_spline(const solve_geometry &other) const override;

private:
    double in_range(double t) const;
    curve_values raw_values(double parameter) const override { return values_on(parameter, GRX_DS_LOWER); }
    bool is_from_below(double parameter) const override {
        return parameter > limits.lower + parameter_tolerance();
    }
    curve_values values_on(double parameter, discontinuity_side side) const;

    bspline_curve curve_;
    /// The knots at which the first derivative may jump; a closed spline may begin with one.
    std::vector<double> breaks_;
};

} // namespace sketch_solver
