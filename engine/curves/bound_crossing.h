#pragma once

#include "engine/curves/curve_handle.h"
#include "engine/curves/parameter_domain.h"

#include <optional>

namespace sketch_solver {

/// A parameter under search: where it is, in which segment of its domain, and how it gets into the next.
/// The domain must outlive it.
class travelling_parameter {
public:
    /// False when the domain cannot place `start`.
    bool begin(const parameter_domain &domain, double start);

    double value = 0.0;

    const parameter_domain &domain() const { return *domain_; }
    const parameter_segment &segment() const { return segment_; }
    const parameter_bound &bound(curve_end_tag end) const {
        return end == END_UPPER ? segment_.upper : segment_.lower;
    }

    /// The end of the segment that a step of `step` would reach or pass.
    curve_end_tag end_met_by(double step) const;
    /// The end of the segment on which the parameter lies.
    curve_end_tag end_at_hand() const;
    /// Whether no search gets past that end.
    bool is_limit(curve_end_tag end) const;
    bool is_at(curve_end_tag end) const;

    /// The step onto that end. It stops just short of a break, so that the curve is still evaluated on this
    /// side of it: beyond a corner the function may jump, which says nothing about the way there.
    double step_onto(curve_end_tag end) const;
    /// Moves from a break just into the segment: on the break itself the curve may answer either tangent.
    void leave_break(curve_end_tag end);

    /// Goes on behind that end, which the parameter has reached or passed and which is no limit: a period
    /// away at a seam, and `share` of the next segment's length, at least a few tolerances, behind a break.
    void cross(curve_end_tag end, double share = 0.0);

private:
    const parameter_domain *domain_ = nullptr;
    parameter_segment segment_;
};

/// 1 towards the upper end, -1 towards the lower.
constexpr double sense_of(curve_end_tag end) { return end == END_UPPER ? 1.0 : -1.0; }

} // namespace sketch_solver
