#pragma once

namespace sketch_solver {

class g_node;

/// The figures in which three links hold a circle poorly: one acts on its centre and two on its rim. The
/// values rank nodes that wait to be placed.
enum three_link_pattern : int {
    ONE_RIM_LINK_TO_A_LINE = -5, ///< and no other link ends on a line
    ALL_LINKS_TO_LINES = -3,
    ONLY_CENTRE_LINK_TO_A_LINE = 0,
    NO_SPECIAL_PATTERN = 1,
};

/// Among the first three links of a group or symmetric pair.
three_link_pattern three_link_test(g_node &geometry);

} // namespace sketch_solver
