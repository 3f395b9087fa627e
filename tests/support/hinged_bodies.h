#pragma once

#include "tests/support/frameworks.h"

namespace sketch_solver::test {

/// A well-defined sketch of random frameworks that floats without `anchored`. After the first they come in
/// pairs, hinged to each other and to two earlier points, so that the sketch can be cut at every hinge. Free
/// figures are drawn off by the share `offset` of a framework's size. The hinges are points, or with curves
/// circles with a radius dimension.
void draw_hinged_bodies(sketch &drawing, unsigned seed, int pairs, bool anchored, bool with_curves,
                        double offset);

/// Rigid sets of a line and three points in a row, each on a pin of the one before and held by a distance to
/// it. The first hangs on fixed points; every set is drawn a little off.
void draw_chain_of_sets(sketch &drawing, int count);

} // namespace sketch_solver::test
