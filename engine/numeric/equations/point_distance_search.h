#pragma once

namespace sketch_solver {

class d_node;
class equation;
class equation_list;

/// The equation of a DISTANCE between two points that lie on one line of the list's cluster; null when
/// there is no such line. The analysis also records in which order the points were drawn along it.
equation *make_point_distance_equation(d_node &distance, int first_row, equation_list &list);

} // namespace sketch_solver
