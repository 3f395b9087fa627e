#pragma once

// The callbacks by which the test application serves its parametric curves and their help parameters.

#include "tests/support/sketch_objects.h"

namespace sketch_solver::test {

/// Whether help on the figure is a parameter, not a point.
bool takes_help_parameter(const figure &f);

/// The help parameter of `d` on `curve`: the middle of the range unless one is given.
double help_parameter(const dimension &d, const geometry &curve);
void set_help_parameter(dimension &d, const geometry &curve, double parameter);

/// Fills in the entries that only ask about a parametric curve.
void serve_parametric_curves(frustum_functions &table);

} // namespace sketch_solver::test
