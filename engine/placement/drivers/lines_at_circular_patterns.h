#pragma once

namespace sketch_solver {

class g_node;

/// For a line that has just been placed: if it is an instance of a circular pattern, it takes the place
/// towards the centre that it was drawn in, as far as its connections leave that open. Without this its point
/// would slide along it as the pattern turns.
void restore_line_at_pattern(g_node &line);

} // namespace sketch_solver
