/*
 * Keeps what a new plan would wipe out: where geometry stood when a drag began, the initial
 * statuses and the help points. The constructor copies all of it out of the nodes, and the other
 * methods write it back without changing the copies, so several can be called on one object. The
 * records hold plain pointers, so the nodes, shapes and handles must outlive it. After `go_back`,
 * `take_help_back` converts the help points through each shape's current transform, so the
 * geometry must be in its place by then.
 */
#include "engine/evaluation/motion_history.h"

#include "engine/evaluation/node_graph.h"

namespace sketch_solver {

motion_history::motion_history(node_graph &partition) {
    partition.for_each_geometry([this](g_node &geometry) {
        if (!geometry.is_temporary())
            geometries_.push_back({&geometry, geometry.shape->way_back(), geometry.reported_status,
                                   geometry.reported_public_status, geometry.reported_underdefined_word});
    });
    partition.for_each_application_connection([this](connector &connection) {
        connections_.push_back({&connection, connection.older_state, connection.older_public_status});
    });
    for (d_node *dimension : partition.application_d_list.members<d_node>()) {
        // Only what replaces a directed distance moves its help points. Where all moves as one, nothing does.
        const bool goes_along = dimension->distance_direction().is_directed() && !dimension->replaced_by;
        // Neither, one or both ends may have a help handle, so a dimension leaves up to two
        // records.
        for (const g_node *end : {dimension->end_node_1, dimension->end_node_2}) {
            if (curve_handle *handle = dimension->access->help_handle(*end->shape)) {
                // The handle is copied twice, and each copy is then switched in its own way, while
                // the live handle stays as it is.
                help_points_.push_back({dimension, end->shape.get(), handle, *handle, *handle, goes_along});
                help_points_.back().began.reset_selected(false);
                help_points_.back().moved.exchange_selected();
            }
        }
    }
}

void motion_history::restore_initial_statuses() const {
    for (const geometry_past &past : geometries_) {
        past.geometry->reported_status = past.status;
        past.geometry->reported_public_status = past.public_status;
        past.geometry->reported_underdefined_word = past.underdefined_word;
    }
    for (const connection_past &past : connections_) {
        past.connection->older_state = past.state;
        past.connection->older_public_status = past.public_status;
    }
}

void motion_history::go_back() const {
    // The motion since the beginning has to be set first, because `store_inverse_transform` works
    // from it. Only then is it replaced by the default transform.
    restore_motions();
    for (const geometry_past &past : geometries_) {
        past.geometry->store_inverse_transform();
        past.geometry->set_transform_for_mode(transform());
    }
}

void motion_history::take_help_back() const {
    // Geometry takes a point of the plane along, from where it is drawn.
    for (const help_past &past : help_points_) {
        if (past.goes_along)
            continue;
        // The handle is kept in drawn coordinates, which the shape's transform carries along. If
        // the shape is shown shifted by 3 and the point began at 5, the handle is put at 2 and
        // shows at 5 again.
        const transform back = past.shape->current_transform().inverse().value_or(transform());
        if (past.handle->is_plane_point())
            past.handle->move_to_point(back.apply_to_point(past.began.point()));
        else
            past.handle->move_to_adaptor(past.began);
    }
    // A second loop, so that both help points of a dimension are in place before its side is
    // recorded. Those that go along with their geometry are included here.
    for (const help_past &past : help_points_) {
        past.dimension->record_chirality();
        past.dimension->choose_help();
    }
}

void motion_history::restore_motions() const {
    // `back` leads from the last step to the beginning, so its inverse leads forward: a `back` of
    // -4 sets a motion of +4.
    for (const geometry_past &past : geometries_)
        past.geometry->set_transform_for_mode(past.back.inverse().value_or(transform()));
    for (const help_past &past : help_points_)
        *past.handle = past.moved;
}

void motion_history::keep_with_plan() const {
    // The same forward motion as in `restore_motions`, but given to the shape and not to the
    // present mode. The handles get `began` here, not `moved`.
    for (const geometry_past &past : geometries_)
        past.geometry->shape->set_motion_before_plan(past.back.inverse().value_or(transform()));
    for (const help_past &past : help_points_)
        past.handle->set_motion_before_plan(past.began);
}

} // namespace sketch_solver
