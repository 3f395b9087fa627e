#include "engine/curves/curve_frame.h"

namespace sketch_solver {

curve_frame::curve_frame(const curve_point &at)
    : curve_point(at), speed(at.has_tangent() ? first.length() : 1.0), tangent(first / speed),
      tangent_rate((second - dot(tangent, second) * tangent) / speed) {}

} // namespace sketch_solver
