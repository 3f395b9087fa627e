#pragma once

#include "engine/base/status_codes.h"

#include <vector>

namespace sketch_solver {

class connector;
class g_node;
class node_graph;

/// Puts the statuses of a partition's application nodes back at the end of the scope, so that an enquiry can
/// use the machinery of an evaluation without leaving a trace. The nodes must outlive it.
class status_snapshot {
public:
    explicit status_snapshot(node_graph &partition);
    status_snapshot(const status_snapshot &) = delete;
    status_snapshot &operator=(const status_snapshot &) = delete;
    ~status_snapshot();

private:
    struct geometry_statuses {
        g_node *geometry;
        node_status status;
        g_status_code public_status;
        int underdefined_word;
    };
    struct connection_statuses {
        connector *connection;
        node_status state, saved_state, older_state;
        d_status_code status, saved_status, older_status;
    };

    std::vector<geometry_statuses> geometries_;
    std::vector<connection_statuses> connections_;
};

} // namespace sketch_solver
