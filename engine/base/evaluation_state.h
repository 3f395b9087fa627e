#pragma once

namespace sketch_solver {

/// What the plan that a partition holds was made for.
enum evaluation_kind : int {
    KIND_NONE = 0,
    KIND_EVALUATE = 1,
    KIND_RE_EVALUATE = 2, ///< repeated, on top of where the geometry is now
    KIND_DRAG = 3,        ///< every call moves on from the place that the last one reached
    KIND_MOVE = 4,
    KIND_FULL_DRAG = 5,        ///< every call starts from where the drag began
    KIND_FULL_RE_EVALUATE = 6, ///< repeated, from where the first evaluation started
    KIND_AUTODIMENSION = 7,
    KIND_AUTOCONSTRAIN = 8,
    KIND_DEDUCE = 9,
};

/// Which solution a partition holds.
enum evaluation_state : int {
    STATE_NOT_EVALUATED = 0,
    STATE_EVALUATED = 1,
    /// A repeated evaluation is under way, or the solution was undone to the initial one.
    STATE_RE_EVALUATED = 2,
    STATE_UNDONE = 3, ///< undone to the previous solution
    STATE_DEDUCED = 4,
    STATE_DEDUCED_AND_EXTENDED = 5,
};

/// The summary of the change marks on a partition's nodes.
enum change_state : int {
    CHANGES_NONE = 0,
    CHANGES_UNTIL_EVALUATE = 1,
    CHANGES_UNTIL_RE_EVALUATE = 2,
    CHANGES_OF_BOTH = 3,
    CHANGES_UNKNOWN = 4, ///< has to be worked out from the marks again
};

/// What is known about which nodes a change or a drag moves. A scan finds them once; later calls solve only
/// those.
enum step_state : int {
    STEP_NONE = 0,       ///< not scanned
    STEP_DONE = 1,       ///< the nodes that move are marked
    STEP_OUTDATED = 2,   ///< changes have arrived since the scan
    STEP_INCOMPLETE = 3, ///< a node failed in the scan, so all are marked
    STEP_AGAIN = 4,      ///< set during a scan by a node that cannot tell what depends on it
};

/// The interface operation on whose behalf the values of the dimensions are read.
enum evaluation_operation : int {
    OPERATION_EVALUATE = 0, ///< move and evaluate too
    OPERATION_OLD_RE_EVALUATE = 1,
    OPERATION_OLD_TRANSFORM = 2,
    OPERATION_DYNAMIC_EVALUATE = 4,
    OPERATION_RE_EVALUATE = 5,
    OPERATION_UNDO = 6,
};

/// A sketch is solved twice: from a slightly disturbed start, then from the real one. What ends in the same
/// place both times is well defined.
enum solve_stage : int {
    STAGE_FIRST = 1,
    STAGE_SECOND = 2,
};

/// Which of the closed-form solutions of a connection is in force; placement/sides/side_codes.h reads it.
using side_code = int;

} // namespace sketch_solver
