#pragma once

#include <string>
#include <vector>

namespace sketch_solver::test {

/// The figures from this seed on have patterns.
inline constexpr unsigned FIRST_PATTERN_SEED = 1'000'000'000;
/// From this one on they are mirrored in several axes.
inline constexpr unsigned FIRST_MIRROR_SEED = 2'000'000'000;

/// The lines of a sketch file that draws a random figure a little off, and states a random choice of the
/// relations that hold in the exact one. It solves nothing.
std::vector<std::string> stated_figure(unsigned seed);

} // namespace sketch_solver::test
