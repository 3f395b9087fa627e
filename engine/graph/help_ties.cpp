/*
 * Makes connections that hold the engine's own geometry where a dimension acts, and can fix their
 * parameter on a curve.
 */
#include "engine/graph/help_ties.h"

#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

d_node &tie_through_help(g_node &end, g_node &own, dimension_type_code type, const d_node &dimension,
                         node_list &list) {
    d_node &tie = *new d_node(own, end, &list, type);
    if (end.is_ellipse_like())
        tie.access->borrow_help(*dimension.access, *end.shape);
    tie.begin_evaluation();
    // Only when the dimension has a parameter on this end does the tie take over flags, and then
    // just those in the mask.
    if (p_node *parameter = find_p_node(end, dimension)) {
        parameter->tie = &tie;
        tie.flags |= dimension.flags & (D_PARAMETER_LINKS | D_HELP_UNKNOWN);
    }
    return tie;
}

void fix_tie_parameter(d_node &tie, g_node &curve) {
    p_node &parameter = *make_p_node(curve, tie);
    parameter.fix();
    parameter.make_parameter_unknown();
}

} // namespace sketch_solver
