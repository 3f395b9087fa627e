#pragma once

namespace sketch_solver {

/// What the last evaluation found out about a geometry.
enum g_status_code : int {
    G_UNKNOWN = 0, ///< Not evaluated since it was added or changed.
    G_FIXED = 1,
    G_FROZEN = 2,
    G_OVER_DEFINED = 3,              ///< Held by more dimensions than it has freedoms.
    G_NON_ALGEBRAIC = 4,             ///< Needs numeric solving, which is switched off.
    G_NOT_CONSISTENT = 5,            ///< Stands for the next three under GRX_OP_STATUS_400.
    G_NOT_CONSISTENT_DIMENSIONS = 6, ///< No place satisfies the values of its dimensions.
    G_NOT_CONSISTENT_OTHER = 7,      ///< No place was found from where its loose neighbours stand.
    G_NOT_CONSISTENT_UNKNOWN = 8,    ///< No place was found, and the cause is not known.
    G_NOT_CHANGED = 9,               ///< Left alone because geometry tied to it failed.
    G_WELL_DEFINED = 10,
    G_UNDER_DEFINED = 11,
};

/// What the last evaluation found out about a dimension. Only D_SOLVED says that it holds.
enum d_status_code : int {
    D_UNKNOWN = 0,
    D_BETWEEN_FIXED = 1, ///< Nothing that it joins can move; its value is not looked at.
    D_BETWEEN_SET_MEMBERS = 2,
    D_OVER_DEFINED = 3,
    D_NON_ALGEBRAIC = 4,
    D_NOT_CONSISTENT = 5,
    D_NOT_CONSISTENT_DIMENSIONS = 6,
    D_NOT_CONSISTENT_OTHER = 7,
    D_NOT_CONSISTENT_UNKNOWN = 8,
    D_NOT_SOLVED = 9,
    D_NOT_CHANGED = 10,
    D_SOLVED = 11,
};

/// The state of a node inside the engine. The order matters: of two states the lower is the worse.
enum node_status : int {
    NON_ALGEBRAIC = 0,
    UNRESOLVED = 1,
    NOT_RESOLVABLE = 2,
    OVER_DEF = 3,
    BETWEEN_FIXED = 4,
    BETWEEN_SET_MEMBERS = 5,
    NOT_CONSISTENT_DIMENSIONS = 6,
    NOT_CONSISTENT_OTHER = 7,
    NOT_CONSISTENT_UNKNOWN = 8,
    NOT_CHANGED = 9,
    RESOLVED = 10,
    WELL_DEF = 11,
    UNDER_DEF = 12,
    PRUNED = 13,
    REDUNDANT = 14,
    UNKNOWN = 15,
};

/// The freedoms that the dimensions leave to a geometry.
enum underdefined_bits : int {
    GRX_RADIUS_UNDERDEFINED = 1,
    GRX_MAJOR_RADIUS_UNDERDEFINED = 2,
    GRX_MINOR_RADIUS_UNDERDEFINED = 4,
    GRX_ANGLE_UNDERDEFINED = 8,
    GRX_POSITION_UNDERDEFINED = 16,
    GRX_SCALE_UNDERDEFINED = 32,
    GRX_STEP_UNDERDEFINED = 64,
};

} // namespace sketch_solver
