#pragma once

#include <ostream>

namespace sketch_solver {

/// Where the self-checks of the connections print what they find.
std::ostream &warning_stream();
/// It is the standard error stream until this is called.
void set_warning_stream(std::ostream &stream);

} // namespace sketch_solver
