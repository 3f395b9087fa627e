// One step of a drag. It must cost in proportion to what moves, whatever the size of the sketch.

#include "engine/base/angles.h"
#include "tests/support/large_sketches.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace sketch_solver::test {
namespace {

/// Draws `count` geometries, and answers the one to pull.
using drawer = geometry &(*)(sketch &, int count);

geometry &tie(sketch &drawing, geometry &from, geometry &to) {
    drawing.distance(from, to, (from.position - to.position).length());
    return to;
}

/// Adds a zigzag of `count` points to `first` and `second`, each rigidly tied to the two before it.
geometry &add_truss(sketch &drawing, geometry &first, geometry &second, int count) {
    geometry *before = &first, *last = &second;
    for (int added = 0; added < count; ++added) {
        geometry &next = drawing.point(before->position + vector2{2.0, 0.0});
        tie(drawing, *before, next);
        before = std::exchange(last, &tie(drawing, *last, next));
    }
    return *last;
}

/// One connected sketch: a four-bar linkage on the end of a truss that stands still. Its coupler carries
/// another truss, so that `moving` points follow the crank.
geometry &draw_linkage_on_truss(sketch &drawing, int count, int moving) {
    geometry &first = drawing.fix(drawing.point({0.0, 0.0})),
             &second = drawing.fix(drawing.point({1.0, 1.5}));
    geometry &pivot = add_truss(drawing, first, second, count - moving - 3);
    geometry &rocker_pivot = drawing.fix(drawing.point(pivot.position + vector2{10.0, 0.0}));
    geometry &crank = tie(drawing, pivot, drawing.point(pivot.position + vector2{1.0, 4.0}));
    geometry &rocker = tie(drawing, crank, drawing.point(pivot.position + vector2{9.0, 5.0}));
    tie(drawing, rocker_pivot, rocker);

    geometry &on_coupler = tie(drawing, crank, drawing.point(rocker.position + vector2{1.0, 1.5}));
    add_truss(drawing, rocker, tie(drawing, rocker, on_coupler), moving - 3);
    return crank;
}

geometry &few(sketch &drawing, int count) { return draw_linkage_on_truss(drawing, count, 5); }
geometry &half(sketch &drawing, int count) { return draw_linkage_on_truss(drawing, count, count / 2); }
geometry &all(sketch &drawing, int count) { return draw_linkage_on_truss(drawing, count, count - 3); }

/// Ten geometries to a part, of which one is pulled.
geometry &one_of_many_parts(sketch &drawing, int count) {
    for (int drawn = 10; drawn < count; drawn += 10)
        few(drawing, 10);
    return few(drawing, 10);
}

/// A staircase of lines and corners that nothing holds, pulled by a corner in its middle.
geometry &floating_outline(sketch &drawing, int count) {
    draw_staircase(drawing, count / 2);
    for (geometry &each : drawing.geometries())
        if (each.fixed_at)
            drawing.fix(each);
    const auto middle = drawing.geometries().begin() + count / 2;
    return middle->kind == GRX_POINT ? middle[0] : middle[1];
}

void pull(sketch &drawing, geometry &pulled, int step) {
    const double phase = 0.1 * step;
    drawing.drag(pulled, motion({std::sin(phase), 1.0 - std::cos(phase)}), GRX_DT_TRANSLATION);
}

void expect_followed(benchmark::State &state, const sketch &drawing) {
    if (drawing.last_drag_result() != GRX_DRAG_SUCCEEDED || !drawing.breach_after_solve().empty())
        state.SkipWithError("the drag has failed");
}

/// The first step makes the plan.
void first_drag_step(benchmark::State &state, drawer draw) {
    sketch drawing;
    geometry &pulled = draw(drawing, static_cast<int>(state.range(0)));
    for (auto _ : state) {
        state.PauseTiming();
        drawing.engine().evaluate();
        state.ResumeTiming();
        pull(drawing, pulled, 1);
    }
    expect_followed(state, drawing);
}

void drag_step(benchmark::State &state, drawer draw, option_code cache = GRX_OP_CACHE_FRUSTUM_ON) {
    sketch drawing;
    drawing.engine().set_option(cache);
    geometry &pulled = draw(drawing, static_cast<int>(state.range(0)));
    drawing.engine().evaluate();
    int step = 0;
    while (step < 3)
        pull(drawing, pulled, ++step);
    for (auto _ : state)
        pull(drawing, pulled, ++step);
    expect_followed(state, drawing);
}

void move_together(benchmark::State &state, sketch &drawing, const std::vector<g_node *> &nodes) {
    const motion_matrix step = motion({0.1, 0.1});
    const std::vector<const double *> matrices(nodes.size(), step.data());
    drawing.engine().evaluate();
    for (auto _ : state)
        drawing.engine().move_and_evaluate(static_cast<int>(nodes.size()), nodes.data(), matrices.data(),
                                           nullptr, nullptr, GRX_STANDARD_SOLVE);
    if (!drawing.breach_after_solve().empty())
        state.SkipWithError("the move has failed");
}

/// Selects the last `selected` of every ten geometries.
void move_selection(benchmark::State &state, int selected) {
    sketch drawing;
    floating_outline(drawing, static_cast<int>(state.range(0)));
    std::vector<g_node *> nodes;
    int position = 0;
    for (const geometry &each : drawing.geometries())
        if (position++ % 10 >= 10 - selected)
            nodes.push_back(each.handle);
    move_together(state, drawing, nodes);
}

/// Of a closed outline whose sides have given lengths.
void move_corners(benchmark::State &state) {
    sketch drawing;
    const int count = static_cast<int>(state.range(0)) / 2;
    std::vector<geometry *> corners;
    std::vector<g_node *> nodes;
    for (int i = 0; i < count; ++i) {
        const double angle = full_turn * i / count;
        corners.push_back(&drawing.point({count * std::cos(angle), count * std::sin(angle)}));
        nodes.push_back(corners.back()->handle);
    }
    for (int i = 0; i < count; ++i) {
        geometry &from = *corners[i], &to = *corners[(i + 1) % count];
        geometry &side = drawing.line(from.position, to.position - from.position);
        drawing.add(GRX_COINCIDENT, {&side, &from});
        drawing.add(GRX_COINCIDENT, {&side, &to});
        tie(drawing, from, to);
    }
    move_together(state, drawing, nodes);
}

void sizes(benchmark::internal::Benchmark *run) {
    run->Arg(100)->Arg(1000)->Arg(5000)->Unit(benchmark::kMicrosecond);
}

BENCHMARK_CAPTURE(drag_step, few, few)->Apply(sizes);
BENCHMARK_CAPTURE(drag_step, half, half)->Apply(sizes);
BENCHMARK_CAPTURE(drag_step, all, all)->Apply(sizes);
BENCHMARK_CAPTURE(drag_step, all_uncached, all, GRX_OP_CACHE_FRUSTUM_OFF)->Apply(sizes);
BENCHMARK_CAPTURE(drag_step, one_of_many_parts, one_of_many_parts)->Apply(sizes);
BENCHMARK_CAPTURE(drag_step, floating_outline, floating_outline)->Apply(sizes);
BENCHMARK_CAPTURE(first_drag_step, few, few)->Apply(sizes);
BENCHMARK_CAPTURE(first_drag_step, all, all)->Apply(sizes);
BENCHMARK_CAPTURE(first_drag_step, floating_outline, floating_outline)->Apply(sizes);
BENCHMARK_CAPTURE(move_selection, half, 5)->Apply(sizes);
BENCHMARK_CAPTURE(move_selection, all, 10)->Apply(sizes);
BENCHMARK(move_corners)->Apply(sizes);

} // namespace
} // namespace sketch_solver::test
