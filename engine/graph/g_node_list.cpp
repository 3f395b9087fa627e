#include "engine/graph/g_node_list.h"

#include "engine/graph/list_traversals.h"

namespace sketch_solver {

void g_node_list::clear_flag_bits(const visit_mark &mark) {
    for_each_node(*this, [&mark](g_node &geometry) { mark.clear(geometry); });
}

} // namespace sketch_solver
