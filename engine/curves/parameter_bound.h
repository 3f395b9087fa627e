#pragma once

#include "engine/curves/curve_point.h"

namespace sketch_solver {

/// What ends a segment of a parameter range, and so what a search does on meeting it.
enum class bound_kind {
    plain_limit,  ///< a limit of the caller's choosing: the search stops
    curve_limit,  ///< an end of an open curve: the search stops
    seam,         ///< where the parameter of a closed curve wraps: the search goes on a period away
    smooth_break, ///< a joint with one tangent: the search goes on in the next segment
    corner_break, ///< a joint with two tangents, which may itself be the solution
    free_angle,   ///< keeps the angle of an ellipse within a few turns
};

/// One end of a segment of a `parameter_domain`. A plain value: it may be kept while the curve changes.
struct parameter_bound {
    bound_kind kind = bound_kind::plain_limit;
    double value = 0.0;
    /// Its place among the bounds of its domain; for a break also its index among the curve's
    /// discontinuities.
    int index = 0;
    /// Of a seam: the parameter, outside the domain, at which the next bound beyond it is met.
    double reach = 0.0;

    bool is_break() const { return kind == bound_kind::smooth_break || is_corner(); }
    bool is_corner() const { return kind == bound_kind::corner_break; }

    /// Whether `t` on `curve` is the parameter of this bound, up to whole periods. Nothing here calls it.
    bool matches(const solve_geometry &curve, double t) const;

    /// `curve` at this bound; at a break, as approached from the parameters on `side`.
    curve_point point_record(const solve_geometry &curve, discontinuity_side side = GRX_DS_LOWER) const;
};

/// A corner of a curve, seen from both sides. Its tangent sweeps from the one side's to the other's, so a
/// whole wedge of points has its foot there, and a whole fan of lines touches it.
///
/// The offset of a curve is torn at its corners: there the one piece ends and the next begins elsewhere. What
/// would have its foot between the two ends, or would touch there, comes as near as it can at either.
class curve_ref {
public:
    curve_ref(const parameter_bound &corner, const solve_geometry &curve);

    /// The end of the piece below.
    vector2 point() const { return point_; }
    bool is_torn() const;
    /// The sum of the two unit tangents.
    vector2 direction() const { return before_ + after_; }
    /// Whether the two tangents differ by more than the angular resolution.
    bool is_sharp() const;

    /// Whether the tangent passes through `heading`, or its opposite, at the corner.
    bool direction_inside(vector2 heading) const;
    /// Whether the corner is a foot of `place`.
    bool point_at_corner(vector2 place) const;

    /// For what fails those two tests: the side of the corner on which to look instead.
    discontinuity_side side_of_direction(vector2 heading) const;
    discontinuity_side side_of_point(vector2 place) const;

private:
    vector2 point_;
    vector2 point_above_;
    vector2 before_;
    vector2 after_;
};

} // namespace sketch_solver
