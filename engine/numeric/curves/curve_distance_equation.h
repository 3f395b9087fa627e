#pragma once

#include "engine/curves/curve_handle.h"
#include "engine/numeric/curves/curve_parameter.h"
#include "engine/numeric/curves/row_request.h"
#include "engine/numeric/equations/dimension_equation.h"

#include <array>

namespace sketch_solver {

struct row_end;

/// A distance or a contact with an ellipse or a curve at one end or at both. The parameter of the foot on
/// each curve is an unknown of its own. Row 0 is the distance along the normal there; a foot row for each
/// curve follows, which puts the foot on the common normal.
class curve_distance_equation : public with_row_requests<dimension_equation> {
public:
    /// Whether the connection is one for this class.
    static bool serves(const d_node &dimension);

    curve_distance_equation(int row, d_node &dimension, equation_list &list);

    equation_kind kind() const override { return equation_kind::curve_distance; }
    int assign_columns(int column) override;
    bool is_satisfied(const dense_vector &residuals, double linear_tolerance,
                      double angular_tolerance) const override;
    bool knows_control_points() const override { return true; }
    bool can_drop() const override { return false; }
    curve_parameter *find_parameter(const g_node &curve) override;
    int implied_freedoms() const override;

    void save_unknowns(saved_values &saved) override;
    void start() override;
    void refresh() override;
    bool take_changed() override;
    double step_limit(const dense_vector &step) override;
    void apply_step(const dense_vector &step) override;
    bool wrap_parameters(const dense_vector &step, bool step_taken) override;
    void perturb(dense_vector &offsets) override;
    bool release_held() override;
    bool accepts_solution() const override;
    void commit() override;
    void finish() override;

protected:
    void write_row(int row, const row_request &request) const override;
    row_end end_of_row(int end) const;

    /// At the first and at the second end; empty where that is no curve.
    std::array<std::optional<curve_parameter>, 2> feet;

private:
    curve_parameter make_end_parameter(const g_node &curve, const g_node &other) const;
    bool find_shared_contact() const;
    bool meet_at_carried_point();
    bool meet_at_control_point() const;
    /// The end whose foot a row is about; none for the distance.
    std::optional<int> end_of_foot_row(int row) const;
    bool compares_tangents(int end) const;
    void write_distance_row(const row_request &request) const;
    void write_foot_row(int end, const row_request &request) const;
    void enter_corner_nearby(int end);
    /// None while the corner in which the foot at `end` rests is the foot; else the side to look on.
    std::optional<discontinuity_side> way_out_of_corner(int end) const;
    void pass_help_parameters() const;

    template <class Action>
    bool ask_feet(Action action);

    /// Other constraints bring the two curves together, so only their tangents are left to compare.
    bool shared_contact = false;
};

} // namespace sketch_solver
