#pragma once

namespace sketch_solver {

/// The argument of `dimension_system::set_option`.
enum option_code : int {
    GRX_OP_CACHE_FRUSTUM_OFF = 0,
    GRX_OP_CACHE_FRUSTUM_ON = 1,
    GRX_OP_ANALYSE_UNSOLVED_OFF = 2,
    GRX_OP_ANALYSE_UNSOLVED_ON = 3,
    GRX_OP_ANALYSE_OVERDEFINED_OFF = 4,
    GRX_OP_ANALYSE_OVERDEFINED_ON = 5,
    GRX_OP_SOLVE_NON_ALGEBRAIC_OFF = 6,
    GRX_OP_SOLVE_NON_ALGEBRAIC_ON = 7,
    GRX_OP_ABORT_ON = 8,
    GRX_OP_ABORT_OFF = 9,
    GRX_OP_ALLOW_ZERO_RADIUS_OFF = 10,
    GRX_OP_ALLOW_ZERO_RADIUS_ON = 11,
    GRX_OP_STATUS_400 = 12,      ///< One status for all that is not consistent.
    GRX_OP_STATUS_410 = 13,      ///< Three for that, but one for all dimensions that are left alone.
    GRX_OP_STATUS_420 = 14,      ///< All of `g_status_code` and `d_status_code`.
    GRX_OP_STATUS_CURRENT = 15,  ///< The newest of these, which holds unless set.
    GRX_OP_SOLVE_LIKE_433C = 16, ///< The application's help is not read again before every solve.
    GRX_OP_DO_NOT_SOLVE_LIKE_433C = 17,
};

/// How an evaluation spends the freedoms that the dimensions leave.
enum solve_mode : int {
    GRX_MINIMUM_MOVE_SOLVE = 0,
    GRX_STANDARD_SOLVE = 1,
    GRX_RELAXATION_SOLVE = 2,
    GRX_WEIGHTED_STANDARD_SOLVE = 3,
};

/// How much of the work of the previous evaluation an evaluation could keep.
enum evaluation_type : int {
    GRX_FULL_EVAL = 0,
    GRX_PARTIALLY_INCREMENTAL_EVAL = 1,
    GRX_FULLY_INCREMENTAL_EVAL = 2,
    GRX_EVAL_ABORTED = 3,
    GRX_NOT_EVAL = 4,
};

/// How long a node counts as changed.
enum changed_mode : int {
    CHANGED_UNTIL_RE_EVALUATE = 0,
    CHANGED_UNTIL_EVALUATE = 1,
    // The engine's own; an application never answers or receives these.
    UNCHANGED = 2,
};

/// Whether a drag may settle for the nearest possible place.
enum drag_request : int {
    GRX_DRAG_POSSIBLE = 0,
    GRX_DRAG_SPECIFIC = 1,
};

/// The outcome of one step of a drag.
enum drag_result : int {
    GRX_DRAG_SUCCEEDED = 0,
    GRX_DRAG_FAILED = 1,
};

/// What a drag or a move changes of one geometry.
enum drag_type : int {
    GRX_DT_GENERAL = 0,
    GRX_DT_TRANSLATION = 1,
    GRX_DT_RADIUS = 2,
    GRX_DT_MAJOR_RADIUS = 3,
    GRX_DT_MINOR_RADIUS = 4,
    // The engine's own; an application never answers or receives these.
    GRX_DT_NONE = 5,
    GRX_DT_GENERAL_AND_RADIUS = 6,
    GRX_DT_OLD_GENERAL = 7,
};

/// The outcome of `dimension_system::move_and_evaluate`.
enum m_and_e_result : int {
    GRX_M_AND_E_SOLVED = 0,
    GRX_M_AND_E_SOLVED_EXACTLY = 1,
    GRX_M_AND_E_FAILED = 2,
    GRX_M_AND_E_ABORTED = 3,
};

/// How far `dimension_system::undo_evaluation` goes back.
enum undo_mode : int {
    GRX_UNDO_TO_INITIAL = 0,
    GRX_UNDO_TO_PREVIOUS = 1,
};

/// Whether `dimension_system::change_chirality` will make a difference.
enum chirality_result : int {
    GRX_CHIRALITY_UNKNOWN = 0,
    GRX_CHIRALITY_NO_CHANGE = 1,
    GRX_CHIRALITY_CHANGE = 2,
};

/// Whether one more dimension could be added without over-defining the sketch.
enum check_result : int {
    GRX_CHECK_POSSIBLE = 0,
    GRX_CHECK_UNKNOWN = 1,
    GRX_CHECK_NOT_POSSIBLE = 2,
    GRX_CHECK_NOT_EVALUATED = 3,
};

/// The parts of a transform that differ from the identity.
enum transform_part_bits : int {
    GRX_NON_IDENTITY_TRANSFORM_MATRIX = 1,
    GRX_NON_ZERO_RADIUS_OFFSET1 = 2,
    GRX_NON_ZERO_RADIUS_OFFSET2 = 4,
    GRX_NON_UNIT_SCALE = 8,
};

/// What a journal is to hold. Each of the last three implies the first, and the third the second.
enum journal_flags : int {
    JOURNAL_ON = 1,
    JOURNAL_SNAPSHOTS = 2,        ///< a transmit file before and after each solve that starts afresh
    JOURNAL_SNAPSHOTS_ALWAYS = 4, ///< also around the repeated solves and the steps of a drag
    JOURNAL_START_SNAPSHOT = 8,   ///< and one of the sketch as the journal finds it
};

/// The outcome of autodimensioning.
enum autodim_result : int {
    GRX_AUTODIM_NOT_EVALUATED = 0,
    GRX_AUTODIM_ABORTED = 1,
    GRX_AUTODIM_COMPLETED = 2,
};

/// The constraints that `dimension_system::autoconstrain` is to look for, in the order in which it does.
enum autoconstrain_types : int {
    AUTOCONSTRAIN_IDENTICAL = 1,
    AUTOCONSTRAIN_SYMMETRIC = 2,
    AUTOCONSTRAIN_COINCIDENT = 4,
    AUTOCONSTRAIN_CONCENTRIC = 8,
    AUTOCONSTRAIN_PARALLEL = 16,
    AUTOCONSTRAIN_PERPENDICULAR = 32,
    AUTOCONSTRAIN_TANGENT = 64,
    AUTOCONSTRAIN_EQUAL_RADIUS = 128,
    AUTOCONSTRAIN_NORMAL = 256,
    AUTOCONSTRAIN_EQUAL_DISTANCE = 512,
};

/// The geometry to which an autodimension mask applies.
enum autodim_geometry : int {
    GRX_ADG_POINT = 0,
    GRX_ADG_LINE = 1,
    GRX_ADG_CIRCLE = 2,
    GRX_ADG_ELLIPSE = 3,
    GRX_ADG_PARAMETRIC = 4,
    GRX_ADG_ALL = 6,
};

/// The dimensions that an autodimension mask admits.
enum autodim_dimension : int {
    GRX_ADD_DISTANCE = 0,
    GRX_ADD_ANGLE = 1,
    GRX_ADD_RADIUS = 2,
    GRX_ADD_MAJOR_RADIUS = 3,
    GRX_ADD_MINOR_RADIUS = 4,
    GRX_ADD_RADII = 5,
    GRX_ADD_DIRECTED_PARALLEL = 6,
    GRX_ADD_DIRECTED_PERPENDICULAR = 7,
    GRX_ADD_ALL = 8,
};

/// How an autodimension mask pairs its geometries.
enum autodim_method : int {
    GRX_ADM_ALL = 0,
    GRX_ADM_SYMMETRIC_PAIRS = 1,
    GRX_ADM_FROM_G = 2,
    GRX_ADM_INTER_G = 3,
    GRX_ADM_FROM_SYMMETRY_AXES = 4,
    GRX_ADM_BETWEEN_PAIRS = 5,
};

} // namespace sketch_solver
