#pragma once

namespace sketch_solver {

/// How a spline may change while it is solved.
enum bs_rigidity : int {
    GRX_BS_RIGIDITY_RIGID = 0,
    GRX_BS_RIGIDITY_SCALABLE = 1,
    GRX_BS_RIGIDITY_FLEXIBLE = 2,
};

/// Whether a spline closes on itself.
enum bs_periodicity : int {
    GRX_BS_PERIODICITY_NON_PER = 0,
    GRX_BS_PERIODICITY_PER = 1,
};

/// Whether the control points of a spline carry weights.
enum bs_rationality : int {
    GRX_BS_RATIONALITY_NON_RAT = 0,
    GRX_BS_RATIONALITY_RAT = 1,
};

/// The outcome of an operation on a spline.
enum bs_status : int {
    GRX_BS_STATUS_OK = 0,
    GRX_BS_STATUS_NOT_A_SPLINE = 1,
    GRX_STATUS_BS_BAD_DATA = 2,
    GRX_BS_STATUS_OVER_DEFINED = 3,
    GRX_BS_STATUS_NOT_SOLVED = 4,
};

/// What an interpolation condition prescribes.
enum bs_interp_type : int {
    GRX_BS_ITYPE_COI = 0,
    GRX_BS_ITYPE_G_COI = 1,
    GRX_BS_ITYPE_DERIV1 = 2,
    GRX_BS_ITYPE_DERIV2 = 3,
    GRX_BS_ITYPE_CURVATURE = 4,
    GRX_BS_ITYPE_DERIV1_DIR = 5,
    GRX_BS_ITYPE_DERIV1_LEN = 6,
};

/// What became of an interpolation condition.
enum bs_interp_status : int {
    GRX_BS_ISTATUS_SOLVED = 0,
    GRX_BS_ISTATUS_REMOVED = 1,
    GRX_BS_ISTATUS_OVER_DEFINED = 2,
    GRX_BS_ISTATUS_NOT_SOLVED = 3,
};

/// How long an interpolation condition is in force.
enum bs_interp_duration : int {
    GRX_BS_IDURATION_REFRESH_ONLY = 0,
    GRX_BS_IDURATION_ALWAYS = 1,
};

/// Whether a control point may move.
enum bs_cp_freedom : int {
    GRX_BS_CP_FREEDOM_FREE = 0,
    GRX_BS_CP_FREEDOM_FIXED = 1,
};

/// The fields of a spline record.
enum bs_data_mask : int {
    GRX_BS_RIGIDITY = 0x1,
    GRX_BS_PERIODICITY = 0x2,
    GRX_BS_RATIONALITY = 0x4,
    GRX_BS_DEGREE = 0x8,
    GRX_BS_KNOT_VECTOR = 0x10,
    GRX_BS_CP_N = 0x20,
    GRX_BS_CP_G_NODES = 0x40,
    GRX_BS_CP_VECTORS = 0x80,
    GRX_BS_CP_WEIGHTS = 0x100,
    GRX_BS_CP_FREEDOMS = 0x200,
    GRX_BS_INTERP_N = 0x400,
    GRX_BS_INTERP_G_NODES = 0x800,
    GRX_BS_INTERP_VECTORS = 0x1000,
    GRX_BS_INTERP_PARAMETERS = 0x2000,
    GRX_BS_INTERP_TYPES = 0x4000,
    GRX_BS_INTERP_WEIGHTS = 0x8000,
    GRX_BS_INTERP_DURATIONS = 0x10000,
    GRX_BS_INTERP_STATUSES = 0x20000,
    GRX_BS_INTERP_CON_BAL = 0x40000,
    GRX_BS_INTERP_D_STATUSES = 0x80000,
};

} // namespace sketch_solver
