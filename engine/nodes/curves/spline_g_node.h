#pragma once

#include "engine/nodes/curves/spline_definition.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/shapes/solve_spline.h"

namespace sketch_solver {

/// A B-spline that the engine holds for the application.
///
/// A rigid or held spline is moved like any other curve, in one set with the points that are its control
/// points. Any other has no freedom of its own: while a plan stands it *follows* a point for each control
/// point, the application's or one of the engine's, and a scalable one has these points in a scalable set.
/// The conditions are carried by internal connections, their *parts*.
///
/// Solving reshapes only the shape. The definition takes the result over when it is handed to the
/// application, and the shape returns to the definition when the plan is dropped.
///
/// The spline and its defining points are each other's dependants, and it is erased with any of them.
class spline_g_node final : public g_node {
public:
    /// The defining points must lie in the partition of `owner`.
    spline_g_node(void *application, spline_definition defined, node_list &owner);

    const spline_definition &definition() const { return definition_; }
    bs_rigidity rigidity() const { return definition_.rigidity; }
    const spline_conditions &conditions() const { return definition_.conditions; }
    solve_spline &spline_shape() const { return static_cast<solve_spline &>(*shape); }

    // ---- For the application (spline_g_node_records.cpp) ----

    /// A plan may stand only if nothing differs but the control points, their weights and what the fit says.
    void redefine(spline_definition defined);
    /// Fills the fields that the record asks for. Answers the bits of those that it cannot give, and then
    /// fills none.
    int enquire(spline_data &record) const;
    /// False when the matrix would make no spline of it. The defining points and conditions stay.
    bool transform_by_matrix(const double *matrix);
    /// Whether `spline_update` is running for it, from which the application may call `refresh_from`.
    bool is_in_callback() const { return in_callback_; }
    /// Takes new weights and new targets of the conditions. Answers the bit of a field that is wrong, and
    /// then takes nothing.
    int refresh_from(const spline_data &record);
    /// Takes back what a trial or an unfinished solve has left in the shape.
    void restore_shape();

    // ---- The plan (spline_preparation.cpp) ----

    /// Adds to the partition what carries the spline through one plan.
    void prepare(graph_contents &graph);
    bool follows_control_points() const { return follows_; }
    /// One for each control point; null where there is none, as there always is for one that it follows.
    const std::vector<g_node *> &control_point_nodes() const {
        return planned_nodes_.empty() ? definition_.control_nodes : planned_nodes_;
    }
    /// The one through which the spline passes at `t`, whatever its shape; null elsewhere.
    g_node *control_point_at(double t) const;

    /// Whether `point` is a control point, or with `or_identical` is known to coincide with one.
    bool has_defining_node(const g_node &point, bool or_identical) const;
    /// The same for the points of the conditions.
    bool has_interpolation_node(const g_node &point, bool or_identical) const;
    /// The part in force that asks for a second derivative of zero at `t`; null when there is none.
    d_node *find_flat_deriv2_part(double t) const;
    /// Prunes those parts of `other` where this spline has one too; answers whether there were any.
    bool retire_duplicate_deriv2_parts(const spline_g_node &other) const;

    // ---- Results ----

    /// Whether each control point of the curve lies on the point that the application has given for it.
    bool meets_control_nodes() const;
    /// Gives the conditions the statuses of their parts.
    void record_condition_statuses();
    /// After an undo: takes back the statuses of what the application has moved away from the curve since.
    void withdraw_outdated_statuses();
    /// Makes the shape the definition's, and tells the application if it has changed other than by a motion.
    /// Comes before any geometry is handed over.
    void hand_over_shape(hand_over occasion);
    void report_status_change(bool against_saved) const;
    /// After this an undo leaves the shape alone.
    void forget_earlier_shapes() { earlier_points_.reset(); }

    // ---- As a geometry node ----

    bool is_spline() const override { return true; }
    spline_g_node *as_spline() override { return this; }
    bool spline_has_links() const override;
    void forget(g_node &erased) override;
    void reset() override;
    void reset_solution() override;
    void reset_report_state() override;
    void reset_for_evaluation(solve_stage stage) override;
    void refresh_after_solve() override;
    /// One that follows its control points is not held by a drag. These start from where the drag would have
    /// them, and the constraints take them back as far as they must.
    void apply_drag(::sketch_solver::drag_type type, const transform &motion, std::optional<double> radius,
                    bool is_listed) override;
    void refresh_identity_group(hand_over occasion) override;
    void save_state() override;
    void swap_saved_state() override;
    void swap_reported_state() override;

private:
    /// What the next plan will find.
    bool will_follow() const;
    void push_control_points();
    /// Those that are joined may be drawn a little apart, and stay so.
    vector2 distance_from_joined(int control_point) const;
    void notify_update();
    void refresh_parts();
    /// Puts the engine's own control points where the definition has them.
    void place_own_points();

    void make_control_points(graph_contents &graph);
    void make_parts(graph_contents &graph);
    d_node &make_part(const spline_condition &asked, graph_contents &graph);
    d_node &hold_point_at(g_node &point, double t, graph_contents &graph);
    void make_set(graph_contents &graph);
    void settle_links_to_control_points();

    spline_definition definition_;
    std::optional<undo_memory<std::vector<vector2>>> earlier_points_;
    bool in_callback_ = false;

    // Of the present plan
    bool follows_ = false;
    std::vector<g_node *> planned_nodes_;
    /// For each control point the first one that the plan has joined with it.
    std::vector<int> joined_;
};

} // namespace sketch_solver
