// Long chains of bodies, which must be taken apart in linear time, and the drag of one large set.

#include "bench/solve_times.h"
#include "tests/support/hinged_bodies.h"

#include <cmath>

namespace sketch_solver::test {
namespace {

// The model size is 1e6, a hundred times the default of `time_first_solve`.
void chain_of_sets(benchmark::State &state) { time_first_solve(state, draw_chain_of_sets, 1e6); }

void drag_of_large_set(benchmark::State &state) {
    sketch drawing;
    std::vector<geometry *> members;
    // Point n lies at an angle of n radians and a radius of 10 + 0.1 n, from 10 up to 109.9 for n
    // = 999, so no two members coincide.
    for (int number = 0; number < state.range(0); ++number)
        members.push_back(
            &drawing.point((10.0 + 0.1 * number) * vector2{std::cos(number), std::sin(number)}));
    drawing.add_set(GRX_SET, members);
    // Pins the first member where it already lies, which keeps the set from simply shifting along
    // with the drag.
    drawing.add(GRX_COINCIDENT, {members.front(), &drawing.fix(drawing.point(members.front()->position))});
    drawing.engine().evaluate();
    double phase = 0.0;
    // The vector runs round a circle of radius 1 that passes through the origin, about 63 steps to
    // a turn, so it stays bounded however many iterations are run.
    const auto step = [&] {
        phase += 0.1;
        drawing.drag(*members.back(), motion({std::sin(phase), 1.0 - std::cos(phase)}));
    };
    // One step is taken before the loop, so that whatever only the first drag has to do is not
    // timed.
    step();
    for (auto _ : state)
        step();
    if (drawing.last_drag_result() == GRX_DRAG_FAILED || !drawing.breach_after_solve().empty())
        state.SkipWithError("the drag has failed");
}

BENCHMARK(chain_of_sets)->Apply(from_100_to_10000);
BENCHMARK(drag_of_large_set)->Arg(1'000)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace sketch_solver::test
