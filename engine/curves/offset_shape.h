#pragma once

#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

/// The bits of the last argument of `update_offset_data`.
enum offset_change_bits : int {
    OFFSET_CHANGED_SIDE = 1,
    OFFSET_CHANGED_DISTANCE = 2,
    OFFSET_PARENT_CHANGED = 4,
};

/// The curve at the signed `distance` from `base`, at `t`; positive is to the right of the rising parameter.
curve_values offset_point_and_derivatives(const solve_geometry &base, double t, double distance,
                                          bool current);

/// A curve at a constant distance from an ellipse, a parametric curve or a spline, whose parameter it shares.
///
/// It lies wherever that underlying curve lies; of its own transforms only the first radius offset counts,
/// which changes the distance. Distances are signed and count from the underlying curve, also for the offset
/// of an offset. Only the application counts from the parent.
class offset_shape final : public solve_geometry {
public:
    /// `parent` must outlive it. The distance is zero until `read_from_application`.
    offset_shape(void *application_geometry, const solve_geometry &parent);

    const solve_geometry &underlying_geometry() const override { return base; }
    bool is_within(double limit) const override;
    rigid_frame frame_record(transform_slot slot) const override { return base.frame_record(slot); }
    bool radii_unchanged() const override;

    curve_values evaluate(double parameter, bool current = true) const override;
    vector2 curve_direction(bool current = true) const override { return base.direction(current); }
    parameter_range parameter_limits() const override { return base.parameter_limits(); }
    bool is_bounded() const override { return base.is_bounded(); }
    double period() const override { return base.period(); }
    int discontinuity_count() const override { return base.discontinuity_count(); }
    curve_discontinuity discontinuity_data(int index, discontinuity_side side,
                                           bool current = true) const override;
    double parameter_tolerance() const override { return base.parameter_tolerance(); }
    const parameter_domain *curve_function() const override { return base.curve_function(); }

    void offset_change(bool parent_moved) const override;
    offset_side offset_orientation() const override { return side; }
    double offset_distance(bool current = true) const override;
    vector2 offset_vector(double parameter, bool current = true) const override;
    void set_offset_distance(double value) override { offset_current_1(value - offset_distance()); }
    void read_from_application() override;

    /// The signed distance from the parent, as the engine has it and as the application answers it now.
    double distance_from_parent() const;
    double application_distance_from_parent() const;
    /// `offset_change_bits`, but for the side.
    int changes_to_report(bool base_moved) const;
    /// Hands the application the signed distance `gap` from the parent.
    void report_offset(double gap, int changes) const;

private:
    /// Null when the parent is the underlying curve.
    const offset_shape *parent_offset() const;
    double parent_change() const;

    const solve_geometry &parent;
    const solve_geometry &base;
    offset_side side = GRX_OFFSET_RIGHT;
    /// From the parent, so that the members of a family can be read in any order.
    double raw_gap = 0.0;
};

} // namespace sketch_solver
