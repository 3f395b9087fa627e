#pragma once

#include "engine/base/told_number.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/solve_scalar.h"

#include <optional>

namespace sketch_solver {

class term_link;

/// A number of the application that the solver may change: a free one, or the value of a dimension or radius
/// to which it is *tied*. It is planned and solved like a geometry with one freedom.
///
/// Its `term_links` are its terms in equations and, if it is tied, the `value_end` of the dimension. Each
/// enabled one takes the freedom, so it is placed when one is left: it is then computed from that equation,
/// or measured on that dimension, which no longer constrains its geometry.
class v_node final : public g_node {
public:
    /// A free variable, which starts every evaluation at the application's value.
    v_node(void *application, node_list &owner);
    /// A tied one starts at what the geometry measures. `tied` must have no variable yet.
    v_node(void *application, node_list &owner, connector &tied);
    /// One of the engine's own, for the evaluation that stands.
    v_node(double start, node_list &owner);
    /// The equations stay without their terms, and the dimension has the application's value again.
    void remove() override;

    solve_scalar &scalar() const { return static_cast<solve_scalar &>(*shape); }
    double value() const { return scalar().value(); }
    void set_value(double target) { scalar().set_value(target); }

    /// The dimension or radius to which it is tied; null for a free variable.
    connector *dimension() const { return dimension_link_ ? dimension_link_->connection() : nullptr; }
    /// The same, or the connection that has taken over from it in this evaluation.
    connector *acting_dimension() const;
    /// Tied to a distance. Only such a variable may carry its value with the other sign.
    bool is_dimension_variable() const;
    /// The value of the dimension over that of the variable: 1 or -1.
    double sign() const { return scalar().start_sign() == GRX_VDIST_NEGATIVE ? -1.0 : 1.0; }

    /// Where it has nothing but an inequality and one other link, that link: its connection says nothing
    /// while the bound is not reached, and only gives the variable its value. Else null.
    const link_end *bounded_link() const;
    /// How firmly what it would be computed from holds it: 1, or less when a slight change of another unknown
    /// throws it far.
    double hold() const;
    /// Takes the value that the connection at one of its term links implies; false when there is none.
    bool take_value_from(const link_end &link);
    /// Takes what the dimension measures, on the sides that it has recorded, as the value to start from.
    void measure_start_value();
    /// The application has changed the dimension.
    void mark_changed(changed_mode mode);

    v_node *as_v_node() override { return this; }
    /// Tied to an angle.
    bool has_direction() const override;
    void notify_erased() override;
    int compare_shapes(const g_node &other) const override;

    // The value goes through the stages as the place of a geometry does.
    bool current_is_identity() const override;
    void reset_transforms() override { shape->reset_transforms(); }
    void reset_current_transform(bool to_raw_values) override { scalar().settle_delta(to_raw_values); }
    void reset_saved_transforms_and_level(solve_stage stage) override;
    void store_inverse_transform() override { scalar().store_inverse_delta(); }
    void invert_current_transform() override;
    void exchange_transforms() override;
    void set_shape_flag(bool starts_fresh) override { shape->set_keep_flag(starts_fresh); }
    void add_to_bounding_box(bounding_box &box) const override;
    bool nudge(cyclic_counter &counter, double scale) override;
    void refresh_identity_group(hand_over occasion) override;
    /// The application has heard of none, so the value is what it was, and there is no undo.
    void forget_solution();
    void refresh_shape() override { scalar().take_told_value(known_value_.now()); }
    bool size_unchanged() override { return shape->radii_unchanged(); }

    // Statuses
    void mark_not_changed(bool move_back) override;
    node_status mark_not_consistent(bool blame_dimensions, node_status failure) override;
    void spread_status_to_links(node_status failure) override;
    void classify_definition(bool loosely) override;
    void report_status(bool against_saved) override;

    // Planning and solving (v_node_solving.cpp)
    void reset_solution() override;
    local_solve_code classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                          bool allow_centre_split) override;
    local_readiness local_solve(g_node **out_node, bool allow_centre_split) override;
    bool place_locally(node_list &resolved, node_list &candidates, node_list &internal_connections) override;
    bool finish_solution(const finish_options &options) override;
    void shift_freedom(std::span<const double> increments) override;
    void value_hook() override;

private:
    std::optional<double> measured_value() const;
    void read_start_value();

    /// A tied variable starts anew at what its geometry measures, which may lie on another side by now. So no
    /// way back through its changes leads to what it was.
    told_number known_value_;
    link_end *dimension_link_ = nullptr;
    bool has_started_ = false;
};

/// The variable that holds the value of the connection; null when it has none.
v_node *variable_of(const connector &connection);

/// The variables of the node's dimensions, the other unknowns of its equations, and for a variable the
/// geometry of its dimension.
ptr_stack<g_node> neighbours_through_variables(const g_node &start);

/// An equation that is not planned yet names the geometry, or a member of the set.
bool waits_for_an_equation(g_node &geometry);

/// Whether two of the links take their values from variables that one equation, and nothing else, relates.
/// No value is known then before the geometry is, so they cannot place it in closed form.
bool links_share_an_equation(const ptr_stack<link_end> &links);

} // namespace sketch_solver
