#pragma once

namespace sketch_solver {

/// The least difference in a drawing that is taken for meant: the sine of an angle, or a length as a share of
/// the figure's size. Who draws by hand is off by a few degrees, and this is 3.6 of them. What differs by
/// less may be meant to be parallel, or at one place, and which side it is on may be an accident.
inline constexpr double least_meant_difference = 1.0 / 16.0;

} // namespace sketch_solver
