#pragma once

namespace sketch_solver {

/// The kind of a geometry, as the `g_identify` callback answers it.
enum geometry_type_code : int {
    GRX_POINT = 0,
    GRX_LINE = 1,
    GRX_CIRCLE = 2,
    GRX_ELLIPSE = 3,
    GRX_PARAMETRIC = 4,
    GRX_SPLINE = 5,
    GRX_SCALABLE_SET = 6,
    GRX_SET = 7,
    // The engine's own; an application never answers or receives these.
    GRX_CIRCLE_IN_SET = 8,
    GRX_VALUE = 9,
    GRX_HUB = 10,
    GRX_LINEAR_PATTERN = 11,
    GRX_CIRCULAR_PATTERN = 12,
    GRX_OFFSET_OF_CURVE = 13,
    GRX_OFFSET_OF_ELLIPSE = 14,
    GRX_AUXILIARY = 15,
};

/// What a dimension demands, as the `dimension_type` callback answers it.
enum dimension_type_code : int {
    GRX_DISTANCE = 0,
    GRX_ANGLE = 1,
    GRX_CONCENTRIC = 2,
    GRX_RADIUS = 3,
    GRX_PARALLEL = 4,
    GRX_PERPENDICULAR = 5,
    GRX_COINCIDENT = 6,
    GRX_TANGENT = 7,
    GRX_IDENTICAL = 8,
    GRX_SYMMETRIC = 9,
    GRX_MAJOR_RADIUS = 10,
    GRX_MINOR_RADIUS = 11,
    GRX_EQUAL_RADIUS = 12,
    GRX_EQUAL_DISTANCE = 13,
    GRX_MIDPOINT = 14,
    GRX_DEPENDENCE = 15,
    GRX_PATTERNED = 16,
    GRX_EQUAL_PARAMETER = 17,
    GRX_NORMAL = 18,
    // The engine's own; an application never answers or receives these.
    GRX_SYMMETRIC_SPOKE = 19,
    GRX_SYMMETRY_AXIS_SPOKE = 20,
    GRX_PATTERN_SPOKE = 21,
    GRX_DISPLACEMENT = 22,
    GRX_EQUAL_MAJOR_RADIUS = 23,
    GRX_EQUAL_MINOR_RADIUS = 24,
    GRX_PARAMETER_LINK = 25,
    GRX_MIDPOINT_END_SPOKE = 26,
    GRX_MIDPOINT_SPOKE = 27,
    GRX_SPLINE_DERIV1 = 28,
    GRX_SPLINE_DERIV2 = 29,
    GRX_SPLINE_DERIV1_DIR = 30,
    GRX_SPLINE_DERIV1_LEN = 31,
    GRX_SPLINE_CURVATURE = 32,
};

/// The class of a node that the `erased_node` callback names.
enum node_type : int {
    GRX_G_NODE = 0,
    GRX_D_NODE = 1,
    GRX_R_NODE = 2,
    GRX_E_NODE = 3,
    GRX_V_NODE = 4,
    GRX_P_NODE = 5,
};

} // namespace sketch_solver
