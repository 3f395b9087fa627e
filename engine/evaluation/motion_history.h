#pragma once

#include "engine/curves/curve_handle.h"
#include "engine/graph/connector.h"
#include "engine/nodes/g_node/g_node.h"

#include <vector>

namespace sketch_solver {

class node_graph;

/// What the application's nodes remember of the beginning of a drag, or of repeated evaluations. A new plan
/// wipes that out; this carries it across. To be taken during a step, whose own motions it leaves out.
class motion_history {
public:
    explicit motion_history(node_graph &partition);

    /// The statuses that an undo to the initial solution brings back.
    void restore_initial_statuses() const;
    /// Shows all geometry where it was when the drag began. Expects MODE_RESULT_FROM_START, and no motions.
    void go_back() const;
    /// Does the same with the help points, and records the sides that they show there. To be called when the
    /// connections have begun, for which the application's help points are read.
    void take_help_back() const;
    /// The motions of geometry and help points up to the last step.
    void restore_motions() const;
    /// Hands all on to a plan that was made where the last step has ended, for an undo back to the beginning.
    void keep_with_plan() const;

private:
    struct geometry_past {
        g_node *geometry;
        transform back; ///< from the last step to the beginning
        node_status status;
        g_status_code public_status;
        int underdefined_word;
    };
    struct connection_past {
        connector *connection;
        node_status state;
        d_status_code public_status;
    };
    struct help_past {
        d_node *dimension;
        const solve_geometry *shape;
        curve_handle *handle;
        curve_handle began;
        curve_handle moved;
        bool goes_along; ///< with its geometry, since no solve has moved it
    };

    std::vector<geometry_past> geometries_;
    std::vector<connection_past> connections_;
    std::vector<help_past> help_points_;
};

} // namespace sketch_solver
