#include "tests/support/neighbourhood.h"

#include "tests/support/random_construction.h"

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

} // namespace

double largest_move(const configuration &from, const configuration &to) {
    double largest = 0.0;
    for (std::size_t i = 0; i < from.size(); ++i)
        largest = std::max(largest, displacement(from[i], to[i]));
    return largest;
}

neighbourhood::neighbourhood(const sketch_equations &equations, const configuration &solution)
    : moves_(solution.size()), looseness_(solution.size()) {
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
    }
}

void neighbourhood::note(const sketch_equations &equations, const row_space &span) {
    for (std::size_t i = 0; i < looseness_.size(); ++i)
        looseness_[i] = std::max(looseness_[i], equations.looseness(span, i));
}

} // namespace sketch_solver::test
