#pragma once

#include "engine/base/operation_codes.h"
#include "engine/base/type_codes.h"

namespace sketch_solver {

class g_node;
class r_node;

/// How far a geometry has come in the current drag.
enum drag_record_code : int {
    DRAG_RECORD_NONE = 0,
    DRAG_RECORD_ONE_MATRIX = 1, ///< listed, and moved by the same matrix as all others with this code
    DRAG_RECORD_DYNAMIC = 2,    ///< listed, and moved by a matrix of its own
    DRAG_RECORD_DRAGGED = 3,    ///< fixed or tied to handles for the drag
    DRAG_RECORD_HELD = 4,       ///< was held before the drag began, so there is nothing to loosen
    DRAG_RECORD_FINISHED = 5,   ///< waits for the motion of this stage
    DRAG_RECORD_APPLIED = 6,    ///< has had it
};

/// The part that a node plays in the ties of a drag.
enum drag_tie_role : int {
    DRAG_TIE_NONE,
    DRAG_TIE_JOINED,   ///< joined by a tie or by the drag constraint
    DRAG_TIE_LAST_TRY, ///< a direction handle that goes if the plan cannot use it this time either
    DRAG_TIE_IN_VAIN,  ///< dragged geometry that gave up its place for a direction that is given anyway
    DRAG_TIE_PULLED,   ///< dragged geometry without a place to hold: solving moves it, and never the drag
};

/// The answer of one step of loosening a dragged geometry.
enum drag_relaxation : int {
    DRAG_NOTHING_TO_RELAX = 0,
    DRAG_RELAXED = 1,       ///< place what can be placed now, then ask again
    DRAG_FULLY_RELAXED = 2, ///< the last tie is gone
};

/// What a geometry node knows while it takes part in a drag. Handles are fixed nodes of the engine's own that
/// the drag moves and the geometry follows; the partition owns them.
struct drag_record {
    drag_type type = GRX_DT_GENERAL;
    drag_record_code code = DRAG_RECORD_NONE;
    drag_tie_role role = DRAG_TIE_NONE;
    g_node *position_handle = nullptr;
    g_node *direction_handle = nullptr;
    /// Of a set: the members by which it is tied to those two handles.
    g_node *origin_point = nullptr;
    g_node *direction_source = nullptr;
    r_node *radius = nullptr; ///< the dimension through which a radius is dragged
};

constexpr bool moves_by_transform(drag_type type) {
    return type == GRX_DT_GENERAL || type == GRX_DT_TRANSLATION || type == GRX_DT_GENERAL_AND_RADIUS ||
           type == GRX_DT_OLD_GENERAL;
}

constexpr bool changes_radius(drag_type type) {
    return type == GRX_DT_RADIUS || type == GRX_DT_MAJOR_RADIUS || type == GRX_DT_MINOR_RADIUS ||
           type == GRX_DT_GENERAL_AND_RADIUS;
}

/// The radius that a drag changes.
constexpr dimension_type_code drag_radius_type(drag_type type) {
    switch (type) {
    case GRX_DT_MAJOR_RADIUS:
        return GRX_MAJOR_RADIUS;
    case GRX_DT_MINOR_RADIUS:
        return GRX_MINOR_RADIUS;
    default:
        return GRX_RADIUS;
    }
}

} // namespace sketch_solver
