#pragma once

#include "engine/curves/bound_crossing.h"
#include "engine/curves/curve_functor.h"
#include "engine/curves/param_result.h"

namespace sketch_solver {

/// Finds a zero of a function of one curve parameter by a safeguarded Newton iteration: the one into whose
/// basin the start falls. It follows the curve over breaks
/// and seams, and stops at its ends.
class root_finder {
public:
    /// The functor must outlive the finder.
    explicit root_finder(curve_functor &functor) : functor_(functor) {}

    /// The result holds the root, or else the parameter at which the search gave up.
    param_result solve(double start);
    /// The same, but a corner that solves the condition counts before a root that is farther from the start.
    /// Beside an acute corner the tangent has turned so far that the iteration makes for the next root.
    param_result solve_nearby(double start);

private:
    bool evaluate();
    bool starts_on_solving_corner();
    void iterate();
    bool newton_step();
    bool slope_is_noise();
    double secant_slope();
    bool step_towards(curve_end_tag end);
    bool line_search();
    bool after_step();
    bool stop(root_status status);
    bool is_tear(const parameter_bound &bound) const;
    bool stop_at_tear(curve_end_tag end);
    bool stop_on_break(const parameter_bound &bound);
    void polish();

    curve_functor &functor_;
    param_result result_;
    travelling_parameter t_;
    function_value f_;
    double step_ = 0.0;
    /// The end of the segment for which the step was cut.
    curve_end_tag pending_ = END_NONE;
    /// The last step has changed the sign of f.
    bool passed_root_ = false;
    /// The slope says nothing, and the step is a guess of the length `guess_length_`.
    bool flat_ = false;
    double guess_length_ = 0.0;
};

} // namespace sketch_solver
