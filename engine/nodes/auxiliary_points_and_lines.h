#pragma once

#include "engine/graph/vector2.h"

// Points and lines that exist only inside the engine, for one evaluation. They are made on `list`, which
// owns them.

namespace sketch_solver {

class g_node;
class node_list;

/// A frozen point that starts every solve at the position of `followed`, which must outlive it.
g_node *make_centre_point_node(g_node &followed, int drag_level, node_list &list);

/// A frozen line.
g_node *make_auxiliary_line(vector2 direction, vector2 point, int drag_level, node_list &list);

// not handled yet: the line through the place at which a directed distance is measured

} // namespace sketch_solver
