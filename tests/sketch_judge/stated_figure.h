#pragma once

#include <string>
#include <vector>

namespace sketch_solver::test {

/// The lines of a sketch file that draws a random figure a little off, and states a random choice of the
/// relations that hold in the exact one. It solves nothing.
std::vector<std::string> stated_figure(unsigned seed);

} // namespace sketch_solver::test
