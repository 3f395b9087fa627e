#include "engine/nodes/g_node/g_node.h"

#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/drag/drag_ties.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/placement/geometry/geometry_moves.h"

namespace sketch_solver {
namespace {

/// One step of loosening a dragged geometry. A tie that is still enabled at its handle is one that the plan
/// could not use, so it is in the way. Whatever loses a connection goes back on the list of nodes to be
/// planned.
class drag_relaxer : drag_ties {
public:
    drag_relaxer(g_node &dragged, bool is_first, node_list &waiting)
        : drag_ties(dragged), is_first_(is_first), waiting_(waiting) {}

    drag_relaxation relax() {
        const bool was_fixed = geometry.is_plainly_fixed();
        if (was_fixed) {
            set_fix_state_for_drag(geometry, FIX_FREE);
            if (geometry.status == RESOLVED)
                return DRAG_NOTHING_TO_RELAX;
            refile(*geometry.rigid_body());
        }
        if (!moves_by_transform(record.type))
            return relax_radius();

        switch (geometry.kind()) {
        case GRX_POINT:
            return was_fixed || untie_point() ? release_point() : relax_drag_constraint();
        case GRX_LINE:
            if (record.type == GRX_DT_TRANSLATION)
                return relax_line_translation();
            return record.type == GRX_DT_OLD_GENERAL ? relax_line_pivot(was_fixed) : relax_line(was_fixed);
        case GRX_SET:
        case GRX_SCALABLE_SET:
            return relax_set(was_fixed);
        case GRX_CIRCLE:
        case GRX_CIRCLE_IN_SET:
        case GRX_ELLIPSE:
            return was_fixed ? release_circle() : relax_centred();
        case GRX_PARAMETRIC:
        case GRX_SPLINE:
            return was_fixed ? release_curve() : relax_curve();
        default:
            return DRAG_NOTHING_TO_RELAX;
        }
    }

private:
    // Points, and the centres of circles and ellipses: the first geometry comes as near to its target as it
    // can, the others go where the sketch takes them.

    drag_relaxation release_point() {
        if (!is_first_)
            return record.position_handle ? retire_handle() : DRAG_FULLY_RELAXED;
        add_drag_constraint(position_source());
        return DRAG_RELAXED;
    }

    /// A point of a set is not fixed for a drag, but tied to a handle. False when that tie is not in the way.
    bool untie_point() {
        d_node *coincident = handle_link_of_type(GRX_COINCIDENT);
        if (!coincident)
            return false;
        erase(*coincident);
        record.position_handle->rigid_label = graph.new_rigid_label();
        return true;
    }

    /// The place gives way before the direction. But it may have been the direction alone that was in the
    /// way, because the sketch gives it.
    drag_relaxation relax_set(bool was_fixed) {
        if (was_fixed && record.type == GRX_DT_OLD_GENERAL)
            return DRAG_FULLY_RELAXED;
        if (was_fixed) {
            if (!direction_fixed_by_links())
                tie_to_direction_handle(true);
            tie_to_point_handle();
            return DRAG_RELAXED;
        }
        if (untie_point())
            return release_point();
        return handle_link_of_type(GRX_DISTANCE) ? relax_drag_constraint() : relax_direction();
    }

    drag_relaxation release_circle() {
        make_drag_radius();
        tie_to_point_handle();
        if (geometry.kind() == GRX_ELLIPSE && !has_given_direction())
            tie_to_direction_handle(true);
        return DRAG_RELAXED;
    }

    drag_relaxation relax_centred() {
        if (d_node *concentric = handle_link_of_type(GRX_CONCENTRIC)) {
            g_node &centred = *concentric->first_end_node();
            erase(*concentric);
            if (!is_first_)
                return retire_handle();
            add_drag_constraint(*centred.new_centre_point_node(graph));
            return DRAG_RELAXED;
        }
        if (relax_radius() != DRAG_NOTHING_TO_RELAX)
            return handle_link_of_type(GRX_DISTANCE) ? DRAG_RELAXED : DRAG_FULLY_RELAXED;
        return handle_link_of_type(GRX_DISTANCE) ? relax_drag_constraint() : relax_direction();
    }

    drag_relaxation relax_drag_constraint() {
        d_node *constraint = handle_link_of_type(GRX_DISTANCE);
        if (!constraint || constraint->computes_value())
            return DRAG_NOTHING_TO_RELAX;
        erase(*constraint);
        return retire_handle();
    }

    drag_relaxation relax_radius() {
        r_node *radius = record.radius;
        if (!radius || radius->state != UNRESOLVED)
            return DRAG_NOTHING_TO_RELAX;
        radius->first_end->disable_link();
        radius->set_state(UNKNOWN);
        refile(*radius->first_end->node_or_set());
        return DRAG_FULLY_RELAXED;
    }

    drag_relaxation relax_direction() {
        d_node *parallel = direction_handle_link();
        if (!parallel)
            return DRAG_NOTHING_TO_RELAX;
        erase(*parallel);
        if (record.type != GRX_DT_TRANSLATION)
            record.direction_handle->direction_label = graph.new_class_label();
        refile(*record.direction_handle);
        return DRAG_FULLY_RELAXED;
    }

    // Free-form curves: the place gives way before the direction.

    drag_relaxation release_curve() {
        if (direction_fixed_by_links())
            return DRAG_FULLY_RELAXED;
        tie_to_direction_handle(true);
        return DRAG_RELAXED;
    }

    /// The handle of a shifted curve stays on it as a free point, which is then pulled like any other.
    drag_relaxation relax_curve() {
        if (!handle_link_of_type(GRX_COINCIDENT))
            return handle_link_of_type(GRX_DISTANCE) ? relax_drag_constraint() : relax_direction();
        g_node &on_curve = *std::exchange(record.position_handle, nullptr);
        on_curve.fix_state = FIX_FREE;
        refile(on_curve);
        if (is_first_)
            add_drag_constraint(on_curve);
        return DRAG_RELAXED;
    }

    // Lines

    /// The place gives way before the direction, unless the sketch gives the direction anyway.
    drag_relaxation relax_line(bool was_fixed) {
        if (was_fixed && has_given_direction()) {
            tie_to_point_handle();
            return DRAG_RELAXED;
        }
        if (was_fixed) {
            tie_to_line_handle();
            if (!direction_fixed_by_links())
                return DRAG_RELAXED;
        }
        if (d_node *coincident = handle_link_of_type(GRX_COINCIDENT)) {
            erase(*coincident);
            if (record.position_handle->is_point())
                return retire_handle();
            record.position_handle->rigid_label = graph.new_rigid_label();
            refile(*record.position_handle);
            return DRAG_RELAXED;
        }
        d_node *parallel = handle_link_of_type(GRX_PARALLEL);
        if (!parallel)
            return DRAG_NOTHING_TO_RELAX;
        erase(*parallel);
        g_node &line_handle = *record.position_handle;
        retire_handle();
        if (const link_end *used = line_handle.links.first())
            keep_place_only(*used->dimension());
        return try_place_alone();
    }

    /// A proxy had taken over the direction, and the line has been planned to lie on its handle. From now on
    /// the two need not be parallel, so a point has to do.
    void keep_place_only(d_node &coincident) {
        g_node &point = make_point_handle();
        point.rigid_label = graph.new_rigid_label();
        point.centre_label = graph.new_class_label();
        coincident.move_second_end(point);
        coincident.set_like_geometry_flag();
        coincident.record_chirality();
        coincident.place();
        geometry.orientation = geometry.record_local_sides(nullptr);
    }

    drag_relaxation relax_line_translation() {
        if (d_node *coincident = handle_link_of_type(GRX_COINCIDENT)) {
            erase(*coincident);
            refile(*record.position_handle);
            if (direction_handle_link())
                return DRAG_RELAXED;
            record.position_handle = nullptr;
            record.role = DRAG_TIE_NONE;
            return DRAG_FULLY_RELAXED;
        }
        if (!direction_handle_link())
            return DRAG_NOTHING_TO_RELAX;
        // The direction is tried once more before it goes.
        if (std::exchange(record.direction_handle->drag->role, DRAG_TIE_LAST_TRY) != DRAG_TIE_LAST_TRY)
            return DRAG_RELAXED;
        relax_direction();
        return try_place_alone();
    }

    /// It was the direction that the sketch would not give, so the place may have been let go in vain. Once
    /// the line is planned, only another plan can tell.
    drag_relaxation try_place_alone() {
        if (geometry.status == RESOLVED) {
            record.role = DRAG_TIE_IN_VAIN;
            return DRAG_FULLY_RELAXED;
        }
        tie_to_point_handle();
        return DRAG_RELAXED;
    }

    /// The direction gives way before the place: the line turns about a point of its handle.
    drag_relaxation relax_line_pivot(bool was_fixed) {
        if (was_fixed) {
            tie_to_line_handle();
            return DRAG_RELAXED;
        }
        d_node *coincident = handle_link_of_type(GRX_COINCIDENT);
        if (coincident && record.position_handle->is_point()) {
            erase(*coincident);
            return retire_handle();
        }
        d_node *parallel = handle_link_of_type(GRX_PARALLEL);
        if (!parallel || !coincident)
            return DRAG_NOTHING_TO_RELAX;
        erase(*parallel);
        erase(*coincident);
        record.position_handle->rigid_label = graph.new_rigid_label();
        retire_handle();
        tie_to_point_handle();
        return DRAG_RELAXED;
    }

    // Common steps

    void refile(g_node &node) {
        node.move_to_list(&waiting_);
        // A group is placed through the member that stands for it, which may be another one.
        if (!node.is_held())
            refile_node(&node, waiting_);
    }

    void erase(d_node &tie) {
        g_node &tied = *tie.first_end->node_or_set();
        tie.remove();
        if (tied.status != RESOLVED)
            refile(tied);
    }

    /// From now on the drag moves the geometry itself. There is more to loosen while a radius or direction is
    /// held.
    drag_relaxation retire_handle() {
        refile(*std::exchange(record.position_handle, nullptr));
        const bool holds_radius = record.radius && record.radius->state == UNRESOLVED;
        return holds_radius || direction_handle_link() ? DRAG_RELAXED : DRAG_FULLY_RELAXED;
    }

    bool is_first_;
    node_list &waiting_;
};

} // namespace

drag_relaxation g_node::relax_drag(bool is_first, node_list &waiting) {
    if (record_code() != DRAG_RECORD_DRAGGED)
        return DRAG_NOTHING_TO_RELAX;
    return drag_relaxer(*this, is_first, waiting).relax();
}

} // namespace sketch_solver
