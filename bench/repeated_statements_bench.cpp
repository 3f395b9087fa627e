// Rows in which a rule fires for every repeat: the time per repeat must not grow with their number.

#include "bench/solve_times.h"
#include "tests/support/repeated_statements.h"

namespace sketch_solver::test {
namespace {

// Only the first solve is timed for these rows, so the driving dimension that each drawer answers
// is not used.
void repeated_first_solve(benchmark::State &state, row_drawer draw) { time_first_solve(state, draw); }

// The two sizes lie a factor of 16 apart. If the solve takes linear time, `per_item` is about the
// same for 100 and for 1600; if it takes quadratic time, `per_item` is about 16 times as large at
// the upper size.
BENCHMARK_CAPTURE(repeated_first_solve, holes_in_a_strip, draw_holes_in_a_strip)->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, equal_slots, draw_equal_slots)->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, equal_squares, draw_equal_squares)->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, collinear_segments, draw_collinear_segments)->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, equal_spokes, draw_equal_spokes)->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, mirrored_holes, draw_mirrored_holes)->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, points_about_two_axes, draw_points_about_two_axes)
    ->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, mirrored_ladder, draw_mirrored_ladder)->Apply(from_100_to_1600);
BENCHMARK_CAPTURE(repeated_first_solve, mirrored_fan, draw_mirrored_fan)->Apply(from_100_to_1600);

} // namespace
} // namespace sketch_solver::test
