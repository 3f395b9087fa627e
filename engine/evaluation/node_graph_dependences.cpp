/*
 * Finds the curves that hang on other geometry or grow with their set, and walks them in the order
 * set by order_by_dependence, either to pass changes on or to grade them again. Grading writes
 * statuses that curves later in the list may read.
 */
#include "engine/evaluation/node_graph.h"

#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/offset_family.h"

#include <algorithm>

namespace sketch_solver {

std::vector<g_node *> node_graph::dependent_curves() {
    std::vector<g_node *> curves;
    if (context_.parametric_count + context_.spline_count == 0)
        return curves;
    for_each_geometry([&curves](g_node &geometry) {
        if (is_dependence_end(geometry) || grows_with_set(geometry))
            curves.push_back(&geometry);
    });
    order_by_dependence(curves);
    return curves;
}

void node_graph::regenerate_dependent_curves() {
    for (g_node *curve : dependent_curves())
        curve->propagate_dependence_change();
}

/// The two stages cannot tell, since such a curve keeps no motion from either.
void node_graph::regrade_dependent_curves() {
    for (g_node *curve : dependent_curves()) {
        if (curve->status != WELL_DEF && curve->status != UNDER_DEF)
            continue;
        // The looseness of the set decides alone here; the defining nodes are not asked, and the
        // offsets are not regraded from this curve.
        if (grows_with_set(*curve) && curve->containing_set()->status == UNDER_DEF) {
            set_solve_state(*curve, UNDER_DEF);
            continue;
        }
        // A defining node that is under-defined but held does not make the curve loose.
        const bool is_loose = !curve->is_plainly_fixed() &&
                              std::ranges::any_of(defining_nodes_of(*curve), [](const g_node *defining) {
                                  return defining->status == UNDER_DEF && !defining->is_held();
                              });
        curve->underdefined_word = 0;
        set_solve_state(*curve, is_loose ? UNDER_DEF : WELL_DEF);
        for (g_node *offset : collect_with_offsets(*curve)) {
            if (offset == curve || (offset->status != WELL_DEF && offset->status != UNDER_DEF))
                continue;
            // Only this bit outlasts the regrading, so an offset that has it stays UNDER_DEF even
            // where its curve becomes WELL_DEF.
            offset->underdefined_word &= GRX_STEP_UNDERDEFINED;
            set_solve_state(*offset, is_loose || offset->underdefined_word != 0 ? UNDER_DEF : WELL_DEF);
        }
    }
}

} // namespace sketch_solver
