#include "tests/support/neighbourhood.h"

#include "tests/support/random_construction.h"

#include <cmath>
#include <numeric>

namespace sketch_solver::test {

namespace {

/// A step in the null space leaves the solutions by its square only, unless it leaves a double root.
bool is_along_null_space(const sketch_equations &equations, const configuration &solution,
                         const row_space &span, const matrix_row &shake) {
    matrix_row step = span.part_in_null_space(shake);
    for (double &entry : step)
        entry *= 0.02;
    const configuration start = equations.stepped(solution, step);
    const auto back = equations.solution_near(start);
    return back && largest_move(start, *back) < 0.02 * largest_move(solution, start) + 1e-9;
}

/// Goes on from one solution to the next along the null space, as near to `direction` as it lets. Answers how
/// far the geometry `i` gets from where it stands in `from`.
double travel(const sketch_equations &equations, const configuration &from, const matrix_row &direction,
              std::size_t i) {
    constexpr int most_steps = 12;
    constexpr double step_length = 0.1;
    configuration at = from;
    double farthest = 0.0;
    for (int left = most_steps; left > 0; --left) {
        matrix_row step = equations.span_of_jacobian(at).part_in_null_space(direction);
        const double length = std::sqrt(std::inner_product(step.begin(), step.end(), step.begin(), 0.0));
        if (length < 1e-6)
            break;
        for (double &entry : step)
            entry *= step_length / length;
        std::optional<configuration> next = equations.solution_near(equations.stepped(at, step));
        // Farther than that lies another branch.
        if (!next || largest_move(at, *next) > 2.0 * step_length)
            break;
        at = std::move(*next);
        farthest = std::max(farthest, displacement(from[i], at[i]));
    }
    return farthest;
}

} // namespace

double largest_move(const configuration &from, const configuration &to) {
    double largest = 0.0;
    for (std::size_t i = 0; i < from.size(); ++i)
        largest = std::max(largest, displacement(from[i], to[i]));
    return largest;
}

neighbourhood::neighbourhood(const sketch_equations &equations, const configuration &solution)
    : equations_(equations), solutions_{solution}, moves_(solution.size()), looseness_(solution.size()) {
    const row_space span = equations.span_of_jacobian(solution);
    is_independent_ = span.rank() == std::ssize(equations.jacobian(solution));
    note(equations, span);
    dice random(1);
    for (int sample = 0; sample < sample_count && is_one_branch_; ++sample) {
        matrix_row shake(static_cast<std::size_t>(equations.unknown_count()));
        std::ranges::generate(shake, [&] { return random.between(-shake_width, shake_width); });
        const auto other = equations.solution_near(equations.stepped(solution, shake));
        const row_space other_span = other ? equations.span_of_jacobian(*other) : row_space();
        is_one_branch_ = other && other_span.rank() == span.rank();
        if (!is_one_branch_)
            break;
        note(equations, other_span);
        for (std::size_t i = 0; i < solution.size(); ++i)
            moves_[i] = std::max(moves_[i], displacement(solution[i], (*other)[i]));
        has_double_root_ = has_double_root_ || !is_along_null_space(equations, solution, span, shake);
        solutions_.push_back(*other);
    }
}

void neighbourhood::note(const sketch_equations &equations, const row_space &span) {
    for (std::size_t i = 0; i < looseness_.size(); ++i)
        looseness_[i] = std::max(looseness_[i], equations.looseness(span, i));
}

bool neighbourhood::can_travel(std::size_t i) const {
    // Within a root of multiplicity eight, equations that are met to 1e-12 leave an error of 0.1.
    constexpr double beyond_errors = 0.3;
    return std::ranges::any_of(solutions_, [&](const configuration &from) {
        const auto [first, last] = equations_.columns_of(i);
        for (int unknown = first; unknown < last; ++unknown)
            for (const double way : {1.0, -1.0}) {
                matrix_row direction(static_cast<std::size_t>(equations_.unknown_count()));
                direction[unknown] = way;
                if (travel(equations_, from, direction, i) > beyond_errors)
                    return true;
            }
        return false;
    });
}

bool neighbourhood::stands_still(std::size_t i) const {
    dice random(2);
    for (int sample = 0; sample < sample_count; ++sample) {
        matrix_row direction(static_cast<std::size_t>(equations_.unknown_count()));
        std::ranges::generate(direction, [&] { return random.between(-1.0, 1.0); });
        if (travel(equations_, solutions_.front(), direction, i) > 1e-7)
            return false;
    }
    return true;
}

} // namespace sketch_solver::test
