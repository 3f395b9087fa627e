#pragma once

namespace sketch_solver {

/// Whether the solver may move a node.
enum fix_state_code : int {
    FIX_FIXED = 0,  ///< never moves
    FIX_FROZEN = 1, ///< moves only when it is dragged, or with its set
    FIX_FREE = 2,
};

} // namespace sketch_solver
