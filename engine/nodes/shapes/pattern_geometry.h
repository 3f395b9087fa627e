#pragma once

#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

/// The shape of a pattern: the motion that leads from one instance to the next. The application knows nothing
/// of it, so the raw values are the engine's own. The step moves like a radius, in the first offset.
class pattern_geometry : public solve_geometry {
public:
    /// The raw step: a length, or an angle in radians.
    double value = 0.0;

    /// From now on the step is that of `reference`, which is of the same class; null ends that.
    void set_reference_geometry(const pattern_geometry *reference) {
        reference_ = reference;
        runs_backwards_ = false;
    }
    /// Each step is one of the reference backwards, until the reference changes.
    void reverse_reference() { runs_backwards_ = true; }
    /// Makes `step` the raw one; that of a ring counts against the clock.
    virtual void set_raw_step(double step) { value = step; }
    bool has_reference_geometry() const { return reference_ != nullptr; }

    double pattern_value(bool current = true) const override;
    void set_pattern_value(double step, bool record = false) override;
    /// The instances of a full turn; 0 while the step is free.
    int pattern_count() const override { return reference_ ? reference_->pattern_count() : count_; }
    void set_pattern_count(int count) override { count_ = count; }

protected:
    pattern_geometry(void *application, geometry_type_code pattern_kind)
        : solve_geometry(application, pattern_kind, false) {}

    const pattern_geometry *reference_ = nullptr;

private:
    int count_ = 0;
    bool runs_backwards_ = false;
};

class linear_pattern_geometry final : public pattern_geometry {
public:
    linear_pattern_geometry(void *application, vector2 along)
        : pattern_geometry(application, GRX_LINEAR_PATTERN), step_vector(along) {}

    vector2 step_vector; ///< of any length

    double pattern_value(bool current = true) const override;
    vector2 pattern_step_direction(bool current = true) const override;
    void take_current_values() override;
    /// Lines are parallel; of other kinds the positions are joined along the pattern.
    bool pattern_lies_on_path(const solve_geometry &original, const solve_geometry &instance, int multiplier,
                              double linear_tolerance, double angular_tolerance) const override;
    bool pattern_is_image(const solve_geometry &original, const solve_geometry &instance, int multiplier,
                          double tolerance) const override;
};

class circular_pattern_geometry final : public pattern_geometry {
public:
    circular_pattern_geometry(void *application, vector2 about)
        : pattern_geometry(application, GRX_CIRCULAR_PATTERN), centre(about) {}

    vector2 centre;
    /// 1 when the steps turn anticlockwise, else -1.
    int orientation = 1;
    /// The drawing has shown the orientation.
    bool is_oriented = false;

    void set_raw_step(double step) override {
        value = std::abs(step);
        orientation = step < 0.0 ? -1 : 1;
    }
    vector2 pattern_centre(bool current = true) const override { return mapped_point(centre, current); }
    int pattern_orientation() const override {
        return reference_ ? reference_->pattern_orientation() : orientation;
    }
    /// The step of which `multiplier` make the anticlockwise `angle`, and as many whole turns as they do now.
    double pattern_step_angle(double angle, int multiplier, bool current = true) const override;
    int circular_pattern_word() const override { return is_oriented; }
    void take_current_values() override;
    /// Directions and the bearings from the centre have turned by the steps.
    bool pattern_lies_on_path(const solve_geometry &original, const solve_geometry &instance, int multiplier,
                              double linear_tolerance, double angular_tolerance) const override;
    /// The two are equally far from the centre.
    bool pattern_is_image(const solve_geometry &original, const solve_geometry &instance, int multiplier,
                          double tolerance) const override;
};

/// The anticlockwise angle by which so many steps turn an instance; 0 for a linear pattern.
double turn_of_steps(const solve_geometry &pattern, int steps);
/// What so many steps do to an instance, as the pattern stands now.
transform motion_of_steps(const solve_geometry &pattern, int steps);

} // namespace sketch_solver
