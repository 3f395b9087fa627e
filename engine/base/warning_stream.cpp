#include "engine/base/warning_stream.h"

#include <iostream>

namespace sketch_solver {

std::ostream &warning_stream() { return std::cerr; }

} // namespace sketch_solver
