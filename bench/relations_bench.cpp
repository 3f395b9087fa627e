// Sketches that hang together by symmetries, patterns and equalities: the time per geometry must not grow
// with their size.

#include "bench/solve_times.h"
#include "tests/support/large_patterns.h"
#include "tests/support/large_relations.h"
#include "tests/support/mirrored_outline.h"

namespace sketch_solver::test {
namespace {

// Binds the `equal_to` mode, because a `row_drawer` takes only the sketch and the count and the
// registrations below hand over a plain function.
dimension &circles_equal_to_previous(sketch &drawing, int count) {
    return draw_equal_circles(drawing, count, equal_to::previous);
}

// Differs from the drawer above only in the mode, so a gap between their `per_item` figures comes
// from how the equalities are linked.
dimension &circles_equal_to_first(sketch &drawing, int count) {
    return draw_equal_circles(drawing, count, equal_to::first);
}

dimension &equal_steps(sketch &drawing, int count) {
    return draw_equal_steps(drawing, count, equal_to::previous);
}

// The count is one of geometries, as in the other rows, so it is divided by four to get edges: 100
// gives 25 edges and 10000 gives 2500. The division drops a remainder, and a count below 4 would
// ask for no edge at all.
dimension &outline(sketch &drawing, int count) {
    constexpr int geometries_per_edge = 4;
    // The seed is fixed and the dice are made anew in each call, so every redraw of a given count
    // starts from the same random sequence.
    dice random(1);
    const outline_options options{.edges = count / geometries_per_edge, .square_edges = true};
    // The reference outlives the temporary result of the helper, since it is bound to what the
    // entry points to and not to the entry itself.
    dimension &driving = *draw_mirrored_outline(drawing, options, random).dimensions[1];
    // The value is moved by one percent before anything is solved, so the first solve has to
    // change the outline instead of confirming it as drawn.
    drawing.set_value(driving, 1.01 * driving.value);
    return driving;
}

// The library puts the name of the captured function before that of the case, so this wrapper
// makes the runs appear as `relations_first_solve/mirrored_points/100`.
void relations_first_solve(benchmark::State &state, row_drawer draw) { time_first_solve(state, draw); }
void relations_changed_value(benchmark::State &state, row_drawer draw) { time_changed_value(state, draw); }

BENCHMARK_CAPTURE(relations_first_solve, mirrored_points, draw_mirrored_points)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, mirrored_points, draw_mirrored_points)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_first_solve, mirrored_outline, outline)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, mirrored_outline, outline)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_first_solve, radii_equal_to_previous, circles_equal_to_previous)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, radii_equal_to_previous, circles_equal_to_previous)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_first_solve, radii_equal_to_first, circles_equal_to_first)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, radii_equal_to_first, circles_equal_to_first)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_first_solve, circles_in_a_wedge, draw_circles_in_a_wedge)
    ->Apply(from_100_to_10000);
// The first `equal_steps` only becomes part of the printed name; the second is the function that
// draws.
BENCHMARK_CAPTURE(relations_first_solve, equal_steps, equal_steps)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, equal_steps, equal_steps)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_first_solve, pattern_row_of_holes, draw_patterned_row)->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, pattern_row_of_holes, draw_patterned_row)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_first_solve, pattern_ring_of_holes, draw_patterned_ring)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, pattern_ring_of_holes, draw_patterned_ring)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_first_solve, pattern_row_of_slots, draw_patterned_slots)
    ->Apply(from_100_to_10000);
BENCHMARK_CAPTURE(relations_changed_value, pattern_row_of_slots, draw_patterned_slots)
    ->Apply(from_100_to_10000);

} // namespace
} // namespace sketch_solver::test
