#pragma once

#include "engine/autodim/contact_points.h"
#include "engine/base/type_codes.h"

#include <span>

namespace sketch_solver {

class dimension_system_impl;

/// Reports the relations of `type` that the drawing satisfies, and answers how many reports it made. `given`
/// holds none to four geometries, as the operations `deduce_constraints0` to `4` take them. All is found
/// before the first report, so the application may add dimensions as it hears of them.
int deduce_constraints(dimension_system_impl &instance, drawing_tolerances tolerances,
                       dimension_type_code type, std::span<g_node *const> given);

} // namespace sketch_solver
