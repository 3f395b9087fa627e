#pragma once

// The test application's splines: its own copy of each curve, and an evaluation that owes nothing to the
// engine's.

#include "tests/support/sketch_statement.h"
#include "tests/support/track.h"

namespace sketch_solver::test {

/// Open, over the knots 0, 1, 2 and so on, of which the first and the last stand `degree + 1` times.
figure uniform_spline(int degree, std::vector<vector2> control_points);
/// The degree, and then pairs of numbers for as long as there are any.
figure take_spline(statement &next);
track spline_track(const figure &spline);

/// What `enquire_spline` answers, also in the middle of a solve.
figure enquired_spline(const geometry &held, const dimension_system &engine);
/// Makes the application's copy what `enquire_spline` answers.
void read_spline(geometry &spline, const dimension_system &engine);
/// After a solve, in words: the copy is not the engine's curve, or the curve has left a point that it is
/// reported to follow or to pass through. Empty when all is well.
std::string spline_breach(const geometry &spline, const dimension_system &engine, double tolerance);

/// The statement that makes the spline, without a final `fixed` or `frozen`.
std::string spline_statement(const geometry &spline);
/// The degree, the number of control points, these, and the knots.
std::vector<double> printed_spline_numbers(const figure &spline);

} // namespace sketch_solver::test
