#pragma once

#include "engine/base/callback_codes.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/pooled.h"
#include "engine/base/transform.h"
#include "engine/base/type_codes.h"
#include "engine/base/vector2.h"

#include <array>
#include <memory>

namespace sketch_solver {

class curve_handle;
class parameter_domain;

/// Names one of the three transforms of a shape.
enum transform_slot : int {
    RESULT_MOTION = 0, ///< what the real solve does
    WAY_BACK = 1,      ///< from the drawing to where the solve starts, for the modes "from start"
    TRIAL_MOTION = 2,  ///< what the trial solve does, from a nudged start
};

enum frame_kind : int {
    FRAME_POINT_AND_DIRECTION = 0,
    FRAME_LINE = 1,
    FRAME_POINT = 2,
    FRAME_VALUE = 3,
};

/// As much of a shape as a rigid motion can change.
struct rigid_frame {
    vector2 point{0.0, 0.0};
    vector2 direction{0.0, 0.0};
    frame_kind kind = FRAME_POINT_AND_DIRECTION;
};

/// A curve at one parameter: its point and its first and second derivative.
struct curve_values {
    vector2 point{0.0, 0.0};
    vector2 first{0.0, 0.0};
    vector2 second{0.0, 0.0};
};

struct parameter_range {
    double lower = 0.0;
    double upper = 0.0;
    bool bounded = false; ///< false for a closed curve, whose parameter wraps round
};

struct curve_discontinuity {
    double parameter = 0.0;
    curve_values values;
};

/// Points, circles and circular patterns fold to GRX_POINT, all other curves but lines to GRX_ELLIPSE.
constexpr geometry_type_code fold_kind(geometry_type_code kind) {
    switch (kind) {
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
    case GRX_CIRCULAR_PATTERN:
        return GRX_POINT;
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        return GRX_ELLIPSE;
    default:
        return kind;
    }
}

/// The shape of a geometry node: what it is, and where the solver has moved it.
///
/// Solvers never edit a shape's raw values. They compose motions into its transforms, and every query maps
/// the raw value through the *current* transform, so that one stage of an evaluation can run on top of
/// another and be committed, inverted or dropped by transform arithmetic alone. The evaluation mode decides:
///
///     mode                        selected (is changed)    current (is read)
///     MODE_DRAWN                  result                   result, but queries answer raw values
///     MODE_RESULT                 result                   result
///     MODE_TRIAL                  trial                    trial
///     MODE_RESULT_FROM_START      result                   result after the way back
///     MODE_TRIAL_FROM_START       trial                    trial after the way back
///     MODE_TRIAL_AGAINST_RESULT   trial                    trial after the inverse of the result
///
/// Queries take `current`: true maps the answer, false gives the raw value. Motions take `record`: in
/// MODE_RESULT_FROM_START it also adds the motion to the step transform of the stage.
///
/// This class by itself asks the application on every query, and serves as the shape of nodes that have only
/// a kind (hubs, groups). Derived classes keep their raw values. Queries for another kind answer zeros.
class solve_geometry : public pooled<solve_geometry> {
public:
    solve_geometry(void *application_geometry, geometry_type_code kind, bool detached);
    /// A detached shape without application geometry.
    explicit solve_geometry(geometry_type_code kind);
    virtual ~solve_geometry();
    solve_geometry &operator=(const solve_geometry &) = delete;

    geometry_type_code kind;
    /// Order of creation within the instance; the last tie-break of every sort. 0 until a node owns it.
    int serial = 0;
    /// What the geometry callbacks take; null for a shape made from values.
    void *application_geometry;

    // ---- What it is ----

    geometry_type_code folded_kind() const { return fold_kind(kind); }
    /// A point, a circle or a circular pattern.
    bool is_point_or_circle() const { return folded_kind() == GRX_POINT; }
    /// Any curve but a line or a circle.
    bool is_ellipse_like() const { return folded_kind() == GRX_ELLIPSE; }
    /// True when the shape holds values of its own or shows another shape; false when it stands for
    /// application geometry.
    bool is_detached() const { return detached; }
    /// False when a current coordinate, direction or radius is NaN or infinite.
    bool is_finite() const;
    /// False also when one is too large for the linear resolution.
    bool is_in_range() const;
    virtual bool is_within(double limit) const;
    /// The curve at the bottom of an offset; this shape for every other kind.
    virtual const solve_geometry &underlying_geometry() const { return *this; }
    /// The shape that a copy shows; this shape for every other class.
    virtual const solve_geometry &source_geometry() const { return *this; }
    /// Whether a scaled transform stays scaled on this shape instead of being absorbed.
    virtual bool keeps_scale() const { return false; }

    // ---- Points, lines and circles ----

    virtual vector2 point(bool current = true) const;
    virtual vector2 line_point(bool current = true) const;
    /// A unit vector.
    virtual vector2 line_direction(bool current = true) const;
    virtual vector2 circle_centre(bool current = true) const;
    virtual double circle_radius(bool current = true) const;
    /// Makes the current radius `value`, whatever its sign.
    void set_circle_radius(double value, bool record = false);

    // ---- Any kind ----

    /// The point, line point or centre; of other curves the start.
    virtual vector2 position(bool current = true) const;
    vector2 raw_position() const { return position(false); }
    /// `position` as the kind defines it, whatever the class overrides.
    vector2 base_position(bool current = true) const { return solve_geometry::position(current); }
    /// The unit direction of a line, ellipse, curve or linear pattern; (0, 0) for other kinds.
    virtual vector2 direction(bool current = true) const;
    /// The unit tangent at the place of `handle`; a circle's runs clockwise. (0, 0) for a point.
    vector2 tangent_at(const curve_handle &handle) const;
    /// The raw shape under one transform alone, whatever the mode.
    virtual rigid_frame frame_record(transform_slot slot) const;
    /// Whether the result and the trial have the same radii, within the linear resolution.
    virtual bool radii_unchanged() const;

    // ---- Ellipses ----

    virtual vector2 ellipse_centre(bool current = true) const;
    /// The unit vector along the major axis.
    virtual vector2 ellipse_direction(bool current = true) const;
    virtual double ellipse_major_radius(bool current = true) const;
    virtual double ellipse_minor_radius(bool current = true) const;
    /// Do nothing unless both the new and the present radius are positive.
    void set_ellipse_major_radius(double value, bool record = false);
    void set_ellipse_minor_radius(double value, bool record = false);

    // ---- Curves of one parameter ----

    virtual curve_values evaluate(double parameter, bool current = true) const;
    virtual vector2 curve_direction(bool current = true) const;
    virtual parameter_range parameter_limits() const;
    virtual bool is_bounded() const;
    /// Whether the curve runs on to both sides, far beyond the drawing, as a parabola and a hyperbola do.
    /// Their parameter counts from the apex.
    bool runs_on() const;
    /// The stretch that shows where the curve lies, how large it is and how it is turned: all of it, but of a
    /// curve that runs on only what lies within a unit of the apex.
    parameter_range seen_range() const;
    virtual double period() const;
    virtual int discontinuity_count() const;
    virtual curve_discontinuity discontinuity_data(int index, discontinuity_side side,
                                                   bool current = true) const;
    /// Whether a curve passes through one point at both parameters; false for other kinds.
    bool same_point_at(double first_parameter, double second_parameter) const;
    /// Parameters nearer than this are the same.
    virtual double parameter_tolerance() const;
    /// The segments of the parameter range, owned by the shape; null when it has none.
    virtual const parameter_domain *curve_function() const { return nullptr; }

    // What a curve remembers of its evaluations is no part of its value, hence `const`.
    virtual void disable_evaluation_cache() const {}
    virtual void enable_evaluation_cache() const {}
    virtual void reset_evaluation_cache() const {}
    virtual void refresh_parameter_tolerance() const {}

    // ---- Splines ----

    virtual bool is_rational() const { return false; }
    virtual int spline_order() const { return 0; }
    virtual int control_point_count() const { return 0; }
    virtual vector2 control_point(int /*index*/, bool /*current*/ = true) const { return {0.0, 0.0}; }
    virtual double control_point_weight(int /*index*/) const { return 0.0; }
    virtual double knot(int /*index*/) const { return 0.0; }
    virtual void set_control_point(int /*index*/, vector2 /*place*/) {}
    virtual void set_control_point_weight(int /*index*/, double /*weight*/) {}
    virtual void transform_control_points() {}
    virtual bool same_spline(const solve_geometry & /*other*/) const { return false; }

    // ---- Offset curves ----

    /// Reports the offset to the application when it, or its parent, has changed.
    virtual void offset_change(bool /*parent_moved*/) const {}
    virtual offset_side offset_orientation() const { return GRX_OFFSET_RIGHT; }
    virtual double offset_distance(bool /*current*/ = true) const { return 0.0; }
    virtual vector2 offset_vector(double /*parameter*/, bool /*current*/ = true) const { return {1.0, 0.0}; }
    virtual void set_offset_distance(double /*value*/) {}

    // ---- Patterns ----

    /// The step of a linear pattern, the angle of a circular one.
    virtual double pattern_value(bool /*current*/ = true) const { return 0.0; }
    virtual void set_pattern_value(double /*value*/, bool /*record*/ = false) {}
    virtual int pattern_count() const { return 0; }
    virtual void set_pattern_count(int /*count*/) {}
    virtual vector2 pattern_step_direction(bool /*current*/ = true) const { return {0.0, 0.0}; }
    virtual vector2 pattern_centre(bool /*current*/ = true) const { return {0.0, 0.0}; }
    virtual int pattern_orientation() const { return 1; }
    virtual double pattern_step_angle(double /*angle*/, int /*multiplier*/, bool /*current*/ = true) const {
        return 0.0;
    }
    virtual int circular_pattern_word() const { return 0; }
    /// Whether `instance` can be an instance of `original` in this pattern.
    virtual bool pattern_lies_on_path(const solve_geometry & /*original*/,
                                      const solve_geometry & /*instance*/, int /*multiplier*/,
                                      double /*linear_tolerance*/, double /*angular_tolerance*/) const {
        return false;
    }
    /// Whether `instance` lies `multiplier` steps from `original`.
    virtual bool pattern_is_image(const solve_geometry & /*original*/, const solve_geometry & /*instance*/,
                                  int /*multiplier*/, double /*tolerance*/) const {
        return false;
    }

    // ---- Raw values ----

    /// A bound shape that keeps raw values reads them from the application again.
    virtual void read_from_application() {}
    /// The current values become the raw ones. The transforms stay: the caller resets them.
    virtual void take_current_values() {}
    /// Copies the raw values of a point or line of the same kind.
    virtual void take_values_from(const solve_geometry & /*other*/) {}

    // ---- What the application answers now, whatever the shape has kept; zeros for a detached shape ----

    vector2 application_point(bool current = true) const;
    vector2 application_line_point(bool current = true) const;
    vector2 application_line_direction(bool current = true) const;
    vector2 application_circle_centre(bool current = true) const;
    double application_circle_radius(bool current = true) const;
    vector2 application_ellipse_centre(bool current = true) const;
    vector2 application_ellipse_direction(bool current = true) const;
    double application_ellipse_major_radius(bool current = true) const;
    double application_ellipse_minor_radius(bool current = true) const;
    curve_values application_evaluate(double parameter, bool current = true) const;
    vector2 application_curve_direction(bool current = true) const;
    parameter_range application_parameter_limits() const;
    double application_period() const;
    int application_discontinuity_count() const;
    curve_discontinuity application_discontinuity_data(int index, discontinuity_side side) const;

    // ---- Reading the transforms ----

    transform current_transform() const;
    double current_scale() const;
    const transform &transform_at(transform_slot slot) const { return transforms[slot]; }
    const transform &way_back() const { return transforms[WAY_BACK]; }
    const transform &selected_transform() const { return transforms[selected_slot()]; }
    /// The selected transform, counted from the initial place.
    transform motion_from_initial() const {
        return before_plan ? selected_transform() * *before_plan : selected_transform();
    }
    /// The motion that `other`, a neighbour, should follow: the selected transform, or, when `other`
    /// continues from an earlier stage, this shape's whole motion since the step that `other` saved there.
    transform relative_transform(const solve_geometry &other) const;
    /// The slot that motions change in the present mode.
    static transform_slot selected_slot() {
        return writes_trial(current_evaluation_mode()) ? TRIAL_MOTION : RESULT_MOTION;
    }

    vector2 map_point(vector2 place) const { return current_transform().apply_to_point(place); }
    vector2 map_direction(vector2 heading) const { return current_transform().rotate_direction(heading); }
    /// `radius` plus the first or second radius offset of the current transform.
    double add_offset_1(double radius) const { return radius + current_transform().offset_1; }
    double add_offset_2(double radius) const { return radius + current_transform().offset_2; }

    /// The way on which the position last came to the place that the application has.
    vector2 last_way() const { return way_here; }
    /// To be called when the motion is handed over. One that leaves the shape in its place is no way.
    void note_way();

    // ---- Moving: each changes the selected transform ----

    /// Applies `motion` after the selected transform, as it is.
    void transform_by_current(const transform &motion, bool record = false);
    /// The same, but a scale in `motion` is first turned into a translation and radius offsets.
    void apply_transform(const transform &motion, bool record = false);
    /// Makes the current transform equal `target`, whose scale is absorbed first.
    void move_current_to(const transform &target, bool record = false);
    /// The same without absorbing the scale.
    void set_current_to(const transform &target, bool record = false);
    void translate_current(vector2 shift, bool record = false);
    void rotate_current_about(vector2 pivot, double sine, double cosine, bool record = false);
    void rotate_current_by_angle(double angle, bool record = false); ///< Nothing here calls it.
    void offset_current_1(double change, bool record = false);
    void offset_current_2(double change, bool record = false);
    void scale_current_about(vector2 pivot, double factor, bool record = false);
    void scale_current_by(double factor, bool record = false); ///< Nothing here calls it.
    /// Overwrites the *selected* transform.
    void set_current_transform(const transform &selected) { transforms[selected_slot()] = selected; }
    /// Replaces a scaled `motion` by an unscaled one that takes this shape to the same place. With `raw` the
    /// motion is meant for the raw values, else for the current ones.
    virtual void absorb_scale(transform &motion, bool raw) const;

    // ---- Stages ----

    /// Takes back the motion of this stage. A shape that continues an earlier stage, and with `to_raw_values`
    /// any shape, goes back to its raw values unless the evaluation is a re-solve.
    void reset_current_transform(bool to_raw_values);
    /// Whether the stage underneath is cancelled like that. The current transform is then mere rounding.
    bool is_back_at_raw_values() const;
    /// The three transforms become the identity.
    void reset_main_transforms();
    /// So do the step and the saved transform.
    void reset_transforms();
    /// The way back becomes the inverse of the result.
    void store_inverse_transform();
    void invert_selected_transform();
    /// The result and the way back change places, each inverted; so do step and saved transform, as they are.
    void exchange_transforms();
    /// Starts a stage on top of the last one. With `keep` the trial solve starts from the result.
    void commit_transforms(bool keep);
    void free_saved_transforms();
    /// The way to where the plan was made, from the initial place, to which an undo may lead back. The main
    /// transforms leave it out.
    void set_motion_before_plan(const transform &earlier);
    /// Takes that way into the main transforms. False if there is none.
    bool count_from_initial();
    /// True (the default): every stage starts from the drawn place. False: it continues from the last step.
    void set_keep_flag(bool fresh) { starts_fresh = fresh; }

protected:
    /// Takes the three transforms from `other.underlying_geometry()`, and no step or saved transform.
    solve_geometry(const solve_geometry &other);
    void assign_from(const solve_geometry &other);

    // A raw value as a query with `current` answers it.
    static bool maps(bool current) { return current && current_evaluation_mode() != MODE_DRAWN; }
    vector2 mapped_point(vector2 raw, bool current) const { return maps(current) ? map_point(raw) : raw; }
    /// `raw` is a unit vector. So is the answer, although a rotation drifts from length 1 as it is composed.
    vector2 mapped_direction(vector2 raw, bool current) const {
        return maps(current) ? unit_vector(map_direction(raw)) : raw;
    }
    curve_values mapped_values(const curve_values &raw, bool current) const;
    double mapped_radius_1(double raw, bool current) const { return maps(current) ? add_offset_1(raw) : raw; }
    double mapped_radius_2(double raw, bool current) const { return maps(current) ? add_offset_2(raw) : raw; }

    bool detached;
    bool starts_fresh = true;
    std::array<transform, 3> transforms;

private:
    transform trial_against_result() const;
    transform &selected() { return transforms[selected_slot()]; }
    /// Applies `change` to the selected transform and, when it is to be recorded, to the step transform.
    template <class Change>
    void move(bool record, Change change);

    vector2 way_here{0.0, 0.0};
    /// The recorded motions of the running stage, and those of the last committed one; null until needed.
    std::unique_ptr<transform> step;
    std::unique_ptr<transform> saved_step;
    std::unique_ptr<transform> before_plan; ///< null if there is none
};

// Inline, so that a query computes only the part of the product that it reads.
inline transform solve_geometry::current_transform() const {
    const evaluation_mode mode = current_evaluation_mode();
    if (counts_from_start(mode))
        return selected_transform() * way_back();
    return mode == MODE_TRIAL_AGAINST_RESULT ? trial_against_result() : selected_transform();
}

} // namespace sketch_solver
