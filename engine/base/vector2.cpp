/*
 * Compares vectors coordinate by coordinate, so the tolerance bounds a square and not a circle.
 */
#include "engine/base/vector2.h"

#include "engine/base/resolution_context.h"

namespace sketch_solver {

bool vector2::equals(vector2 other) const {
    return std::abs(x - other.x) < linear_resolution() && std::abs(y - other.y) < linear_resolution();
}

// Not the negation of `equals`: both are false when the largest difference is exactly the
// resolution.
bool vector2::differs(vector2 other) const {
    return std::abs(x - other.x) > linear_resolution() || std::abs(y - other.y) > linear_resolution();
}

} // namespace sketch_solver
