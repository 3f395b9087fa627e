/*
 * Visits every listed geometry through for_each_node and clears one visit mark on each.
 */
#include "engine/graph/g_node_list.h"

#include "engine/graph/list_traversals.h"

namespace sketch_solver {

void clear_marks(const node_list &geometries, const visit_mark &mark) {
    for_each_node(geometries, [&mark](g_node &geometry) { mark.clear(geometry); });
}

} // namespace sketch_solver
