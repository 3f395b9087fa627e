// Distances that equations tie together: the time per equation must not grow with their number.

#include "bench/solve_times.h"

namespace sketch_solver::test {
namespace {

enum class follows { previous, first };

/// Spokes of one fixed point, each a little longer than the one that it follows. Answers the equation that
/// gives the first its length.
sketch_equation &draw_spokes(sketch &drawing, int count, follows leader) {
    geometry &hub = drawing.fix(drawing.point({0, 0}));
    sketch_variable *first = nullptr, *previous = nullptr;
    for (int i = 0; i < count; ++i) {
        sketch_variable &length = drawing.variable(drawing.distance(hub, drawing.point({10, 0.001 * i}), 1));
        if (!first)
            drawing.equation(-20, {{1, {first = &length}}});
        else
            drawing.equation(0.01, {{1, {leader == follows::first ? first : previous}}, {-1, {&length}}});
        previous = &length;
    }
    return drawing.equations().front();
}

void equations_build_and_solve(benchmark::State &state, follows leader) {
    std::optional<sketch> drawing;
    for (auto _ : state) {
        draw_spokes(drawing.emplace(), item_count(state), leader);
        drawing->engine().evaluate();
    }
    expect_solved(state, *drawing);
    report_time_per_item(state);
}

void equations_changed_constant(benchmark::State &state, follows leader) {
    sketch drawing;
    sketch_equation &driving = draw_spokes(drawing, item_count(state), leader);
    drawing.engine().evaluate();
    for (auto _ : state) {
        driving.constant = -41.0 - driving.constant;
        drawing.engine().changed_e(driving.handle, CHANGED_UNTIL_RE_EVALUATE);
        drawing.engine().re_evaluate();
    }
    expect_solved(state, drawing);
    report_time_per_item(state);
}

BENCHMARK_CAPTURE(equations_build_and_solve, chain, follows::previous)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(equations_build_and_solve, star, follows::first)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(equations_changed_constant, chain, follows::previous)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(equations_changed_constant, star, follows::first)->Apply(from_100_to_10000);

} // namespace
} // namespace sketch_solver::test
