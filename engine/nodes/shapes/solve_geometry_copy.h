#pragma once

#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

/// Shows another shape through transforms of its own, so that a motion can be tried without touching the
/// original. It starts where the original lies, is always detached, allocates nothing, and must not outlive
/// the shape that it shows. A copy of a copy shows the root shape.
class solve_geometry_copy final : public solve_geometry {
public:
    /// Shows nothing: call `assign` before any query.
    solve_geometry_copy();
    explicit solve_geometry_copy(const solve_geometry &original);
    solve_geometry_copy(const solve_geometry_copy &original);
    void assign(const solve_geometry &original);

    const solve_geometry &source_geometry() const override { return *source; }
    const solve_geometry &underlying_geometry() const override;

    vector2 point(bool current = true) const override;
    vector2 line_point(bool current = true) const override;
    vector2 line_direction(bool current = true) const override;
    vector2 circle_centre(bool current = true) const override;
    double circle_radius(bool current = true) const override;
    vector2 position(bool current = true) const override;
    vector2 direction(bool current = true) const override;

    vector2 ellipse_centre(bool current = true) const override;
    vector2 ellipse_direction(bool current = true) const override;
    double ellipse_major_radius(bool current = true) const override;
    double ellipse_minor_radius(bool current = true) const override;

    curve_values evaluate(double parameter, bool current = true) const override;
    vector2 curve_direction(bool current = true) const override;
    parameter_range parameter_limits() const override { return source->parameter_limits(); }
    bool is_bounded() const override { return source->is_bounded(); }
    double period() const override { return source->period(); }
    int discontinuity_count() const override { return source->discontinuity_count(); }
    curve_discontinuity discontinuity_data(int index, discontinuity_side side,
                                           bool current = true) const override;
    double parameter_tolerance() const override { return source->parameter_tolerance(); }
    const parameter_domain *curve_function() const override { return source->curve_function(); }
    void reset_evaluation_cache() const override { source->reset_evaluation_cache(); }
    void refresh_parameter_tolerance() const override { source->refresh_parameter_tolerance(); }

    bool is_rational() const override { return source->is_rational(); }
    int spline_order() const override { return source->spline_order(); }
    int control_point_count() const override { return source->control_point_count(); }
    vector2 control_point(int index, bool current = true) const override;
    double control_point_weight(int index) const override { return source->control_point_weight(index); }
    double knot(int index) const override { return source->knot(index); }
    bool same_spline(const solve_geometry &other) const override { return source->same_spline(other); }
    // These three have no counterpart in a transform, so they change the shape that is shown.
    void set_control_point(int index, vector2 place) override;
    void set_control_point_weight(int index, double weight) override;
    void set_offset_distance(double value) override;

    void offset_change(bool parent_moved) const override { source->offset_change(parent_moved); }
    offset_side offset_orientation() const override { return source->offset_orientation(); }
    double offset_distance(bool current = true) const override { return source->offset_distance(current); }
    vector2 offset_vector(double parameter, bool current = true) const override;

    double pattern_value(bool current = true) const override;
    void set_pattern_value(double value, bool record = false) override;
    int pattern_count() const override { return source->pattern_count(); }
    vector2 pattern_step_direction(bool current = true) const override;
    vector2 pattern_centre(bool current = true) const override;
    int pattern_orientation() const override { return source->pattern_orientation(); }
    double pattern_step_angle(double angle, int multiplier, bool current = true) const override {
        return source->pattern_step_angle(angle, multiplier, current);
    }

private:
    void keep_motion_of(const solve_geometry &original);
    /// Of an offset: its underlying curve, moved as this copy is.
    solve_geometry_copy shown_base() const;
    solve_geometry &editable_source() { return const_cast<solve_geometry &>(*source); }

    const solve_geometry *source = nullptr;
};

/// A copy of `original` that has received `motion`.
inline solve_geometry_copy moved_copy(const solve_geometry &original, const transform &motion) {
    solve_geometry_copy copy(original);
    copy.transform_by_current(motion);
    return copy;
}

} // namespace sketch_solver
