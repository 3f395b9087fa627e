// What the reduction rules cost: the time for each repeat of a figure must hardly grow with their number.

#include "bench/solve_times.h"
#include "tests/support/repeated_figures.h"

namespace sketch_solver::test {
namespace {

void rules_first_solve(benchmark::State &state, row_drawer draw) { time_first_solve(state, draw); }
void rules_changed_value(benchmark::State &state, row_drawer draw) { time_changed_value(state, draw); }

#define ROW_BENCHMARKS(name, draw)                                                                           \
    BENCHMARK_CAPTURE(rules_first_solve, name, draw)->Apply(from_100_to_1600);                               \
    BENCHMARK_CAPTURE(rules_changed_value, name, draw)->Apply(from_100_to_1600)

ROW_BENCHMARKS(rectangles, draw_row_of_rectangles);
ROW_BENCHMARKS(centred_rectangles, draw_row_of_centred_rectangles);
ROW_BENCHMARKS(nested_rectangles, draw_nested_rectangles);
ROW_BENCHMARKS(slots, draw_row_of_slots);
ROW_BENCHMARKS(mirrored_holes, draw_row_of_mirrored_holes);
ROW_BENCHMARKS(outline_with_midpoints, draw_outline_with_midpoints);
ROW_BENCHMARKS(mirrored_rectangles, draw_row_of_mirrored_rectangles);

} // namespace
} // namespace sketch_solver::test
