#pragma once

#include "engine/base/small_array.h"
#include "engine/curves/parameter_bound.h"

#include <optional>

namespace sketch_solver {

/// A stretch of parameters over which a curve is smooth.
struct parameter_segment {
    parameter_bound lower;
    parameter_bound upper;
};

/// The parameters over which a search may run, cut into segments at the breaks of the curve. It holds no
/// state of any search, so that several can run on one curve at a time.
///
/// The bounds rise strictly. A closed curve with breaks has its seam half-way between the last break and the
/// first, so its domain may be shifted against the curve's own limits. A domain without bounds is invalid,
/// and every search on it fails.
class parameter_domain {
public:
    parameter_domain() = default;
    /// The range and the breaks that `curve` answers now. Invalid when the range is empty, or the breaks do
    /// not rise strictly within it.
    explicit parameter_domain(const solve_geometry &curve);
    /// One segment between two plain limits.
    static parameter_domain value_interval_domain(double lower, double upper);
    /// For the angle of an ellipse.
    static const parameter_domain &angle_domain();

    bool is_valid() const { return !bounds_.empty(); }
    /// The whole extent; not bounded for a closed curve. The domain must be valid.
    parameter_range bounds() const;
    /// Parameters nearer than this are the same.
    double tolerance() const { return tolerance_; }

    /// Brings `t` into the domain, by whole periods or by clamping, and answers its segment. A parameter at a
    /// break belongs to the segment above. Empty for an invalid domain, and when `t` is no number.
    std::optional<parameter_segment> locate(double &t) const;
    /// The corners at the ends of the segment that `locate` finds.
    small_array<parameter_bound, 2> corners_beside(double &t) const;
    /// The corner that lies at `t`.
    std::optional<parameter_bound> corner_at(double t) const;
    bool has_corners() const;

    /// The segment above or below `end`, across the seam if it is one. Empty at a limit.
    std::optional<parameter_segment> next_segment(const parameter_bound &end) const;
    std::optional<parameter_segment> previous_segment(const parameter_bound &end) const;

    /// The segments in rising order.
    int segment_count() const { return std::max(bounds_.size() - 1, 0); }
    parameter_segment segment(int index) const { return {bounds_[index], bounds_[index + 1]}; }

private:
    void add(bound_kind kind, double value) { bounds_.push_back({kind, value, bounds_.size()}); }
    void add_breaks(const solve_geometry &curve);
    void place_seam(double period);
    bool rises_strictly() const;

    small_array<parameter_bound, 2> bounds_;
    double tolerance_ = epsilon;
};

/// Whether the parameter of `curve` is the angle of an ellipse.
inline bool has_angle_parameter(const solve_geometry &curve) {
    return curve.kind == GRX_ELLIPSE || curve.kind == GRX_OFFSET_OF_ELLIPSE;
}

/// The corner of `curve` at `t`, unless it is torn there.
std::optional<parameter_bound> whole_corner_at(const solve_geometry &curve, double t);

/// The curve's own domain, or the angle domain for a curve that has none.
inline const parameter_domain &domain_of(const solve_geometry &curve) {
    const parameter_domain *own = curve.curve_function();
    return own ? *own : parameter_domain::angle_domain();
}

} // namespace sketch_solver
