#pragma once

#include <ostream>

namespace sketch_solver {

/// Where the self-checks of the connections print what they find.
std::ostream &warning_stream();

} // namespace sketch_solver
