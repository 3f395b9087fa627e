/*
 * Copies the statuses of geometry and application connections into two lists on construction and
 * writes them back through the stored pointers on destruction. The partition is not walked again
 * at the end. A node added in between therefore keeps the status it has by then.
 */
#include "engine/evaluation/status_snapshot.h"

#include "engine/evaluation/node_graph.h"

namespace sketch_solver {

status_snapshot::status_snapshot(node_graph &partition) {
    // Temporary geometry is not recorded, so a status it receives during the scope stays.
    partition.for_each_geometry([this](g_node &geometry) {
        if (!geometry.is_temporary())
            geometries_.push_back(
                {&geometry, geometry.status, geometry.public_status, geometry.underdefined_word});
    });
    // Current, saved and older states are all kept, because an evaluation may shift values between
    // them.
    partition.for_each_application_connection([this](connector &connection) {
        connections_.push_back({&connection, connection.state, connection.saved_state, connection.older_state,
                                connection.public_status, connection.saved_public_status,
                                connection.older_public_status});
    });
}

status_snapshot::~status_snapshot() {
    for (const geometry_statuses &kept : geometries_) {
        kept.geometry->status = kept.status;
        kept.geometry->public_status = kept.public_status;
        kept.geometry->underdefined_word = kept.underdefined_word;
    }
    for (const connection_statuses &kept : connections_) {
        connector &connection = *kept.connection;
        connection.state = kept.state;
        connection.saved_state = kept.saved_state;
        connection.older_state = kept.older_state;
        connection.public_status = kept.status;
        connection.saved_public_status = kept.saved_status;
        connection.older_public_status = kept.older_status;
    }
}

} // namespace sketch_solver
