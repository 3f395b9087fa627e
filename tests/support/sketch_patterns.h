#pragma once

// Patterns in a `sketch`. They have no numbers of their own: direction and centre are those of the defining
// geometry, and the step is asked of the engine.

#include "tests/support/sketch_objects.h"

namespace sketch_solver::test {

inline bool is_pattern(const figure &any) {
    return any.kind == GRX_LINEAR_PATTERN || any.kind == GRX_CIRCULAR_PATTERN;
}

/// Turned anticlockwise by `angle` about `centre`, and then shifted.
figure moved_figure(figure shape, vector2 shift, double angle = 0.0, vector2 centre = {});

/// As the engine has it after the last solve: a length, or an angle in radians.
double step_of(const geometry &pattern);
/// `original` moved by so many steps of the pattern.
figure stepped(const figure &original, const geometry &pattern, int steps);
/// By how much that may be off because a step and a direction have only so many digits.
double rounding_of_steps(const figure &original, const geometry &pattern, int steps);

} // namespace sketch_solver::test
