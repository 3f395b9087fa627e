// Ellipses and parametric curves: the time per curve must not grow with their number, and a solve that
// follows another must not search a curve all over again.

#include "bench/solve_times.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/track.h"

namespace sketch_solver::test {
namespace {

/// A row of ellipses on one base line, each with a slanted tangent and the point of contact. The answered
/// distance moves them all.
dimension &draw_ellipse_row(sketch &drawing, int count) {
    geometry &base = drawing.fix(drawing.line({0, 0}, {1, 0}));
    geometry *previous = &drawing.fix(drawing.point({0, 0}));
    dimension *first_distance = nullptr;
    for (int i = 1; i <= count; ++i) {
        const vector2 at{0.9 * i + 0.01, 0.01};
        geometry &centre = drawing.point(at);
        geometry &ellipse = drawing.add({GRX_ELLIPSE, at, unit_vector({1, 0.02}), 0.41, 0.19});
        geometry &contact = drawing.point(at + vector2{0.28, 0.15});
        geometry &tangent = drawing.line(contact.position, unit_vector({1, -0.5}));
        dimension &spacing = drawing.distance(*previous, centre, 0.9);
        drawing.add(GRX_COINCIDENT, {&centre, &base});
        drawing.add(GRX_CONCENTRIC, {&ellipse, &centre});
        drawing.add(GRX_PARALLEL, {&ellipse, &base});
        drawing.add(GRX_MAJOR_RADIUS, {&ellipse}, 0.4);
        drawing.add(GRX_MINOR_RADIUS, {&ellipse}, 0.2);
        drawing.add(GRX_ANGLE, {&tangent, &base}, 0.45);
        drawing.add(GRX_TANGENT, {&tangent, &ellipse});
        drawing.add(GRX_COINCIDENT, {&contact, &ellipse});
        drawing.add(GRX_COINCIDENT, {&contact, &tangent});
        previous = &centre;
        if (!first_distance)
            first_distance = &spacing;
    }
    return *first_distance;
}

constexpr double row_size = 1e5;

void ellipses_first_solve(benchmark::State &state) { time_first_solve(state, draw_ellipse_row, row_size); }
void ellipses_changed_value(benchmark::State &state) {
    time_changed_value(state, draw_ellipse_row, row_size);
}

/// A point on a fixed curve, at a distance from a fixed point.
void evaluator_calls(benchmark::State &state) {
    for (auto _ : state) {
        sketch drawing;
        geometry &curve = drawing.fix(drawing.add(bezier_chain({{4, 0}, {2, 4}, {-2, 4}, {-4, 0}})));
        geometry &point = drawing.point({2, 2});
        set_help_parameter(drawing.add(GRX_COINCIDENT, {&point, &curve}), curve, 0.3);
        dimension &reach = drawing.distance(point, drawing.fix(drawing.point({6, 4})), 4);
        state.counters["adding"] = std::exchange(curve.evaluator_calls, 0);
        drawing.engine().evaluate();
        state.counters["first"] = std::exchange(curve.evaluator_calls, 0);
        drawing.engine().evaluate();
        state.counters["unchanged"] = std::exchange(curve.evaluator_calls, 0);
        drawing.set_value(reach, 4.05);
        drawing.engine().re_evaluate();
        state.counters["changed_value"] = curve.evaluator_calls;
        if (!drawing.is_solved())
            state.SkipWithError("the sketch is not solved");
    }
}

BENCHMARK(ellipses_first_solve)->Apply(from_100_to_10000);
BENCHMARK(ellipses_changed_value)->Apply(from_100_to_10000);
BENCHMARK(evaluator_calls)->Iterations(1);

} // namespace
} // namespace sketch_solver::test
