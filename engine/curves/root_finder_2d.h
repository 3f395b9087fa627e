#pragma once

#include "engine/curves/bound_crossing.h"
#include "engine/curves/curve_functor.h"
#include "engine/curves/param_result.h"

#include <array>

namespace sketch_solver {

/// Solves two equations in two parameters by a Newton iteration with a line search on the sum of squares.
/// A step that would leave the two segments is cut at the bound that it meets first.
class root_finder_2d {
public:
    /// The functor must outlive the finder.
    explicit root_finder_2d(pair_functor &functor) : functor_(functor) {}

    /// The result holds the root, or else the parameters at which the search gave up.
    param_result solve(double first_start, double second_start);

private:
    /// A bound of one of the two segments.
    struct meeting {
        pair_side side;
        curve_end_tag end;
    };

    searched_parameter &outcome(pair_side side) {
        return side == FIRST_CURVE ? result_.first : result_.second;
    }
    std::optional<pair_function_value> value_after_step();
    bool evaluate();
    bool starts_on_solving_corner();
    void iterate();
    bool newton_step_2d();
    std::optional<meeting> first_bound_met() const;
    bool step_towards(meeting met);
    bool line_search_2d();
    bool after_step_2d();
    vector2 balanced(vector2 values) const;
    void scale_step(double factor);
    bool stop(root_status status);
    bool stop_on_corner(meeting met, double other);
    void note_limits_reached();

    pair_functor &functor_;
    param_result result_;
    std::array<travelling_parameter, 2> parameters_;
    std::array<double, 2> step_{};
    pair_function_value f_;
    /// The bound for which the step was cut.
    std::optional<meeting> pending_;
};

} // namespace sketch_solver
