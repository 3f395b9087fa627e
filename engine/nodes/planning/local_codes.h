#pragma once

namespace sketch_solver {

/// Which kind of local solution a geometry node admits: the answer of `g_node::classify_local_solve`.
enum local_solve_code : int {
    LOCAL_NONE = 0,                  ///< none, as the node's links stand now
    LOCAL_SPLIT_PROXY = 1,           ///< after its direction (lines, curves) or radius (circles) is split off
    LOCAL_SPLIT_CENTRE = 2,          ///< a circle, after its centre is split off
    LOCAL_SPLIT_ELLIPSE_RADII = 3,   ///< an ellipse, after its radii are split off
    LOCAL_DIRECT = 4,                ///< from its own links
    LOCAL_GROUP = 5,                 ///< as one body with the nodes that are glued to it
    LOCAL_SYMMETRIC_PAIR = 6,        ///< together with its mirror image
    LOCAL_SPOKE_CHAIN = 7,           ///< as one end of a chain of mirror or pattern images
    LOCAL_SPOKE_CHAIN_NO_CIRCLE = 8, ///< the same, but refused for a circle
    LOCAL_SET_ONE_ANCHOR = 9,
    LOCAL_SET_ONE_ANCHOR_ANGLE = 10,
    LOCAL_SET_TWO_ANCHORS = 11,
    LOCAL_SET_TWO_ANCHORS_ANGLE = 12,
    LOCAL_SET_ONE_POINT = 13,
    LOCAL_SET_SPLIT_BEFORE = 14,
    LOCAL_LINE_CLUSTER = 15, ///< a line with a parameter link, by a small numeric cluster
    LOCAL_CLUSTER = 16,      ///< by a small numeric cluster
    LOCAL_DEPENDENCE = 17,   ///< a curve that only follows the geometry it depends on
};

/// How soon a node should be taken out of the graph: the answer of `g_node::local_solve`.
enum local_readiness : int {
    READINESS_NOT_LOCAL = -1,  ///< it has no local solution
    READINESS_READY = 0,       ///< everything it is placed from is known
    READINESS_FAR_UNKNOWN = 1, ///< it can be placed, but from geometry whose relative position is open
    READINESS_FAR_WAITING = 2, ///< a neighbour could itself be placed locally
    READINESS_AT_ONCE = 3,     ///< one link fixes it completely
};

} // namespace sketch_solver
