#pragma once

#include <string>
#include <vector>

namespace sketch_solver::test {

/// The lines of a sketch file that draws a sketch, good or bad, and works on it at random. It expects nothing
/// beyond what the runner checks by itself, so any of its lines can be left out.
std::vector<std::string> random_session(unsigned seed);

} // namespace sketch_solver::test
