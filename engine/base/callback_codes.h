#pragma once

namespace sketch_solver {

/// The side of its parent on which an offset curve lies.
enum offset_side : int {
    GRX_OFFSET_LEFT = 0,
    GRX_OFFSET_RIGHT = 1,
    GRX_OFFSET_INSIDE = 2,
    GRX_OFFSET_OUTSIDE = 3,
};

/// Along what a distance is measured.
enum distance_direction : int {
    GRX_NOT_DIRECTED = 0,
    GRX_FIXED_DIRECTION = 1,
    GRX_PERPENDICULAR_TO_LINE = 2,
    GRX_PARALLEL_TO_LINE = 3,
};

/// The sign with which a variable carries the value of its dimension.
enum vdist_sign : int {
    GRX_VDIST_POSITIVE = 0,
    GRX_VDIST_NEGATIVE = 1,
    GRX_VDIST_KEEP = 2,
};

/// Of two points that both lie on two lines: whether the lines or the points are the same.
enum zero_diamond_choice : int {
    GRX_ZD_DEFAULT = 0,
    GRX_ZD_LINES = 1,
    GRX_ZD_POINTS = 2,
};

/// The side from which a curve is evaluated at a discontinuity.
enum discontinuity_side : int {
    GRX_DS_LOWER = 0,
    GRX_DS_UPPER = 1,
};

/// The form of an equation between variables.
enum equation_type : int {
    GRX_LINEAR_EQUATION = 0,
    GRX_NON_LINEAR_EQUATION = 1,
    GRX_INEQUALITY = 2,
};

/// Whether the application could evaluate an equation.
enum equation_result : int {
    GRX_EQUATION_OK = 0,
    GRX_EQUATION_FAIL = 1,
};

/// Why the `debug_message` callback is called.
enum debug_message_code : int {
    GRX_DEBUG_MESSAGE_UNREGISTERED_FRUSTUM_FUNCTION = 0,
};

} // namespace sketch_solver
