// Splines: the step of a drag as a spline gets longer, and the time per spline as they get more.

#include "bench/solve_times.h"
#include "tests/support/sketch_splines.h"

#include <cmath>

namespace sketch_solver::test {
namespace {

/// A flexible spline through a wave of free points, with a line that touches the crest at the point which it
/// answers.
geometry &draw_touched_wave(sketch &drawing, int count, vector2 start) {
    std::vector<geometry *> points;
    for (int i = 0; i < count; ++i)
        points.push_back(&drawing.point(start + vector2{1.0 * i, std::cos(0.9 * (i - count / 2))}));
    geometry &spline = drawing.add_spline(uniform_spline(3, {}),
                                          {.points = {points.begin(), points.end()}, .passes_through = true});
    dimension touch;
    touch.type = GRX_TANGENT;
    touch.ends = {&drawing.line(start + vector2{0.0, 1.05}, {1.0, 0.0}), &spline};
    touch.help = {{&spline, {}, static_cast<double>(count / 2)}};
    drawing.add(touch);
    return *points[count / 2];
}

/// With `others_fixed` every other point is fixed, so that each is an equation in each step.
void spline_drag_step(benchmark::State &state, bool others_fixed) {
    sketch drawing;
    geometry &dragged = draw_touched_wave(drawing, item_count(state), {});
    for (geometry &g : drawing.geometries())
        if (others_fixed && g.kind == GRX_POINT && &g != &dragged)
            drawing.fix(g);
    drawing.engine().evaluate();
    int step = 0;
    const auto drag = [&] { drawing.drag(dragged, motion({0.0, 0.3 * std::sin(0.1 * ++step)})); };
    drag();
    for (auto _ : state)
        drag();
    expect_solved(state, drawing);
    if (drawing.last_drag_result() != GRX_DRAG_SUCCEEDED)
        state.SkipWithError("the drag has failed");
}

void draw_separate_splines(sketch &drawing, int count) {
    for (int i = 0; i < count; ++i) {
        const vector2 start{8.0 * (i % 32), 4.0 * (i / 32)};
        geometry &crest = draw_touched_wave(drawing, 6, start);
        drawing.distance(crest, drawing.fix(drawing.point(start + vector2{3.0, -1.0})), 2.2);
    }
}

void separate_splines(benchmark::State &state) { time_first_solve(state, draw_separate_splines, 1e5); }

BENCHMARK_CAPTURE(spline_drag_step, free_points, false)
    ->Arg(10)
    ->Arg(50)
    ->Arg(200)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(spline_drag_step, fixed_points, true)
    ->Arg(10)
    ->Arg(50)
    ->Arg(200)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(separate_splines)->Arg(10)->Arg(100)->Arg(1000)->Unit(benchmark::kMillisecond);

} // namespace
} // namespace sketch_solver::test
