#pragma once

namespace sketch_solver {

class node_list;
class visit_mark;

/// Takes `mark` off every geometry of the list and off the members of its sets.
void clear_marks(const node_list &geometries, const visit_mark &mark);

} // namespace sketch_solver
