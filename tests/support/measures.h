#pragma once

// Dimensions measured on the application's own geometry. These formulas judge the engine, so they use nothing
// of it beyond vector arithmetic.

#include "tests/support/sketch_objects.h"

namespace sketch_solver::test {

/// The present value of a distance, an angle or a radius; for a relation, by how much it is missed. Where a
/// curve can be met in several places, the place that fits best. NaN for what cannot be measured.
double measure(const dimension &measured);

/// By how much the dimension is missed, as a length or in radians; NaN when it cannot be measured.
double violation(const dimension &measured);

/// How far two figures of one kind are from being the same set of points.
double difference(const figure &a, const figure &b);

figure mirrored(const figure &original, const figure &axis);

} // namespace sketch_solver::test
