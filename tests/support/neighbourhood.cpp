#include "tests/support/neighbourhood.h"

#include "tests/support/random_construction.h"
#include "tests/support/sketch_patterns.h"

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

struct journey {
    std::vector<configuration> stations;
    /// No solution is near where it leads. A freedom may turn, but does not end.
    bool ends = false;
};

/// Goes farther and farther away to where the equations are missed by less than `most_miss`, along the null
/// space and as near to `direction` as that lets. The first steps are short, so that a double root is not
/// left for another branch that passes by.
journey travel(const sketch_equations &equations, const configuration &from, const matrix_row &direction,
               double most_miss) {
    // Over three lengths: what turns with the eighth power of another turn moves by more than errors only
    // once that has turned by a third of a radian, which counts ten times.
    constexpr int most_stations = 36;
    constexpr double longest_step = 0.1;
    double distance = 0.002;
    journey gone{.stations = {from}};
    while (gone.stations.size() <= most_stations) {
        const configuration &last = gone.stations.back();
        matrix_row step = equations.span_of_jacobian(last).part_in_null_space(direction);
        const double length = std::sqrt(std::inner_product(step.begin(), step.end(), step.begin(), 0.0));
        if (length < 1e-6)
            break;
        for (double &entry : step)
            entry *= distance / length;
        std::optional<configuration> next = equations.solution_near(equations.stepped(last, step), most_miss);
        gone.ends = !next;
        // Farther than that lies another branch.
        if (!next || largest_move(last, *next) > 2.0 * distance)
            break;
        gone.stations.push_back(std::move(*next));
        distance = std::min(2.0 * distance, longest_step);
    }
    return gone;
}

matrix_row random_shake(const sketch_equations &equations, double width, dice &random) {
    matrix_row shake(static_cast<std::size_t>(equations.unknown_count()));
    std::ranges::generate(shake, [&] { return random.between(-width, width); });
    return shake;
}

} // namespace

double largest_move(const configuration &from, const configuration &to) {
    double largest = 0.0;
    for (std::size_t i = 0; i < from.size(); ++i)
        largest = std::max(largest, displacement(from[i], to[i]));
    return largest;
}

std::optional<configuration> solution_beside(const sketch_equations &equations) {
    constexpr int places = 8;
    constexpr double aside = 0.2;
    const configuration &drawn = equations.drawn();
    std::optional<configuration> nearest;
    dice random(4);
    for (int left = places; left > 0; --left) {
        const matrix_row shake = random_shake(equations, aside, random);
        std::optional<configuration> found = equations.solution_near(equations.stepped(drawn, shake));
        const auto is_inside_out = [](const figure &f) { return f.kind == GRX_CIRCLE && f.radius <= 0.0; };
        if (found && std::ranges::none_of(*found, is_inside_out) &&
            (!nearest || largest_move(drawn, *found) < largest_move(drawn, *nearest)))
            nearest = std::move(found);
    }
    return nearest;
}

neighbourhood::neighbourhood(const sketch_equations &equations, const configuration &solution)
    : equations_(equations), solutions_{solution}, moves_(solution.size()), looseness_(solution.size()) {
    const row_space span = equations.span_of_jacobian(solution);
    is_independent_ = span.rank() == std::ssize(equations.jacobian(solution));
    note(equations, span);
    dice random(1);
    for (int sample = 0; sample < sample_count && is_one_branch_; ++sample) {
        const matrix_row shake = random_shake(equations, shake_width, random);
        const auto other = equations.solution_near(equations.stepped(solution, shake));
        const row_space other_span = other ? equations.span_of_jacobian(*other) : row_space();
        is_one_branch_ = other && other_span.rank() == span.rank() && span.tilt_from(other_span) < most_tilt;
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

bool neighbourhood::needs_no_double_root(std::size_t i) const {
    // Above the error of a double root, and below what a shake moves.
    constexpr double slight_move = 1e-5;
    const configuration &solution = solutions_.front();
    row_space span = equations_.span_of_jacobian(solution);
    for (std::size_t still = 0; still < solution.size(); ++still)
        for (int unknown = 0; unknown < equations_.unknown_count_of(still); ++unknown)
            if (moves_[still] < slight_move && !is_pattern(solution[still])) {
                matrix_row held(static_cast<std::size_t>(equations_.unknown_count()));
                held[equations_.first_column_of(still) + unknown] = 1.0;
                span.add(std::move(held));
            }
    return equations_.looseness(span, i) > 1e-6;
}

bool neighbourhood::can_travel(std::size_t i) const {
    for (int unknown = 0; unknown < equations_.unknown_count_of(i); ++unknown)
        for (const double way : {1.0, -1.0})
            if (can_be_led(i, unknown, way))
                return true;
    return false;
}

bool neighbourhood::can_be_led(std::size_t i, int unknown, double way) const {
    // Within a root of multiplicity eight, equations that are met to 1e-12 leave a turn of 0.06, which counts
    // ten times.
    constexpr double beyond_errors = 1.0, step = 0.1, near = 1.0;
    // What starts with a leap starts on another branch.
    constexpr double slight_shift = 1e-9, slight_move = 1e-3;
    // The more the equations may be missed, the sooner errors lead over to another branch that passes by.
    constexpr double most_miss = 0.1 * sketch_equations::solved_miss;
    configuration at = solutions_.front();
    const auto go_on = [&](double shift, double longest_move) {
        std::optional<configuration> next =
            equations_.with_shift(solutions_.front(), i, unknown, way * shift).solution_near(at, most_miss);
        if (!next || largest_move(at, *next) > longest_move)
            return false;
        at = std::move(*next);
        return true;
    };
    bool follows = go_on(slight_shift, slight_move);
    for (double shift = step; follows && shift < beyond_errors + 0.5 * step; shift += step)
        follows = go_on(shift, near);
    // Branches may cross at so slight an angle that only this far away more equations count than at the
    // start.
    return follows &&
           equations_.span_of_jacobian(at).rank() == equations_.span_of_jacobian(solutions_.front()).rank();
}

bool neighbourhood::has_one_place(std::size_t i) const {
    const configuration &solution = solutions_.front();
    for (int unknown = 0; unknown < equations_.unknown_count_of(i); ++unknown)
        for (const double shift : {shake_width, -shake_width}) {
            matrix_row shake(static_cast<std::size_t>(equations_.unknown_count()));
            shake[equations_.first_column_of(i) + unknown] = shift;
            const auto other = equations_.solution_near(equations_.stepped(solution, shake));
            if (other && displacement(solution[i], (*other)[i]) > least_motion)
                return false;
        }
    return true;
}

bool neighbourhood::stands_still(std::size_t i) const {
    constexpr int most_ways = 6;
    // What follows only the square of a slight freedom hardly moves, but it does.
    constexpr double beyond_errors = 1e-7;
    const configuration &solution = solutions_.front();
    dice random(2);
    for (int left = most_ways; left > 0; --left) {
        const journey gone =
            travel(equations_, solution, random_shake(equations_, 1.0, random), equations_.solved_miss);
        // What seems free up to there stands at a root of a high order, and its errors may take others along.
        if (gone.ends)
            return false;
        for (const configuration &at : gone.stations)
            if (displacement(solution[i], at[i]) > beyond_errors || leaves_place_at(at, i))
                return false;
    }
    return true;
}

bool neighbourhood::stands_still_within_resolution(std::size_t i) const {
    constexpr int most_ways = 6;
    constexpr double beyond_resolution = 2e-6, far_below_it = 1e-8;
    const configuration &solution = solutions_.front();
    dice random(3);
    for (int left = most_ways; left > 0; --left)
        for (const configuration &at :
             travel(equations_, solution, random_shake(equations_, 1.0, random), far_below_it).stations)
            if (displacement(solution[i], at[i]) > beyond_resolution)
                return false;
    return true;
}

bool neighbourhood::leaves_place_at(const configuration &at, std::size_t i) const {
    constexpr double near = 0.3;
    for (int unknown = 0; unknown < equations_.unknown_count_of(i); ++unknown)
        for (const double shift : {0.02, -0.02, 0.001, -0.001}) {
            const auto other = equations_.with_shift(at, i, unknown, shift).solution_near(at);
            if (other && largest_move(at, *other) < near)
                return true;
        }
    return false;
}

} // namespace sketch_solver::test
