/*
 * Keeps one pointer, shared by the whole program, to the stream that receives warnings.
 */
#include "engine/base/warning_stream.h"

#include <iostream>

namespace sketch_solver {

namespace {

constinit std::ostream *chosen_stream = &std::cerr;

} // namespace

std::ostream &warning_stream() { return *chosen_stream; }

// Only the address is kept, so the stream must outlive its use.
void set_warning_stream(std::ostream &stream) { chosen_stream = &stream; }

} // namespace sketch_solver
