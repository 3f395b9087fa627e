#pragma once

#include "engine/base/operation_codes.h"

namespace sketch_solver {

class dimension_system_impl;

/// Proposes dimensions at their drawn values, the best first, until the sketch has no freedom left but those
/// of a rigid motion. Uses up the instance's masks, unless the sketch is not evaluated.
autodim_result autodimension(dimension_system_impl &instance);

} // namespace sketch_solver
