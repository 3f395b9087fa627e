#pragma once

#include "tests/support/jacobian.h"

#include <algorithm>

namespace sketch_solver::test {

double largest_move(const configuration &from, const configuration &to);

/// The nearest solution that is found from places beside the drawing. On top of a circle, or where all stands
/// in a row, the equations do not tell that the way leads aside; beside it they do.
std::optional<configuration> solution_beside(const sketch_equations &equations);

/// The solutions around one solution. The null space alone cannot tell a freedom from a double root, nor see
/// the freedom of what stands at the end of its travel; solving again from shaken starts can. Roots within
/// roots leave errors as large as a shake, and a freedom that starts as a high power shows only farther away:
/// what is called loose or determined is also followed along its way.
class neighbourhood {
public:
    neighbourhood(const sketch_equations &equations, const configuration &solution);

    /// Where branches cross, what is loose depends on the branch.
    bool is_one_branch() const { return is_one_branch_; }
    /// Every vector of the null space is a freedom.
    bool is_regular() const { return is_one_branch_ && !has_double_root_; }
    /// No equation repeats others.
    bool is_independent() const { return is_regular() && is_independent_; }
    bool is_loose(std::size_t i) const {
        return looseness_[i] > 0.01 && moves_[i] > 0.02 * shake_width && needs_no_double_root(i) &&
               can_travel(i);
    }
    bool is_determined(std::size_t i) const {
        return looseness_[i] < 1e-6 && moves_[i] < least_motion && has_one_place(i) && stands_still(i) &&
               stands_still_within_resolution(i);
    }
    bool is_all_determined() const {
        return std::ranges::all_of(looseness_, [](double share) { return share < 1e-6; });
    }

private:
    static constexpr int sample_count = 3;
    static constexpr double shake_width = 0.05;
    static constexpr double least_motion = 1e-7;
    /// The rows of one branch turn only slightly from one solution to the next.
    static constexpr double most_tilt = 0.7;

    void note(const sketch_equations &equations, const row_space &span);
    /// The errors that a double root allows are no freedom, but close to another branch they lead across.
    bool needs_no_double_root(std::size_t i) const;
    /// Whether the geometry gets farther away than any error, when it is led step by step and the others
    /// follow.
    bool can_travel(std::size_t i) const;
    bool can_be_led(std::size_t i, int unknown, double way) const;
    /// Of two solutions next to each other, the shakes of all may by chance have found only one.
    bool has_one_place(std::size_t i) const;
    /// Whether it stays in place while the others travel, also where another branch crosses their way.
    bool stands_still(std::size_t i) const;
    /// At a root of a high order it may move by more than the resolution, though it breaks none by that.
    bool stands_still_within_resolution(std::size_t i) const;
    bool leaves_place_at(const configuration &at, std::size_t i) const;

    const sketch_equations &equations_;
    /// The first is the one that was asked about.
    std::vector<configuration> solutions_;
    std::vector<double> moves_, looseness_;
    bool is_one_branch_ = true, has_double_root_ = false, is_independent_ = false;
};

} // namespace sketch_solver::test
