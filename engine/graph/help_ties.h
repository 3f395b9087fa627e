#pragma once

// Connections of the engine that hold one of its own points or lines on an end of a dimension, at the place
// where that dimension acts.

#include "engine/base/type_codes.h"

namespace sketch_solver {

class d_node;
class g_node;
class node_list;

/// Makes a connection of `type` on `list`, and begins its evaluation. On an ellipse or a curve it works with
/// the very help parameter of `dimension`, which must outlive it, so that each sees where the other has gone.
d_node &tie_through_help(g_node &end, g_node &own, dimension_type_code type, const d_node &dimension,
                         node_list &list);

/// Keeps `tie`, which has help on `curve`, from sliding along it.
void fix_tie_parameter(d_node &tie, g_node &curve);

} // namespace sketch_solver
