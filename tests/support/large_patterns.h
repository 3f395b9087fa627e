#pragma once

// Patterns of `count` instances, each tied to the original, which is fully dimensioned. Each function answers
// the dimension that gives the step.

#include "tests/support/sketch.h"

namespace sketch_solver::test {

dimension &draw_patterned_row(sketch &drawing, int count);
/// They cover three quarters of the circle.
dimension &draw_patterned_ring(sketch &drawing, int count);
/// A slot is two circles and their two common tangents; the tangencies are stated on the original.
dimension &draw_patterned_slots(sketch &drawing, int count);

} // namespace sketch_solver::test
