#include "engine/numeric/cluster/symmetric_start.h"

#include "engine/base/solving_context.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_moves.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

/// Whether the component is held, itself or through the record that it follows.
bool component_is_fixed(numeric_cluster &cluster, const member_record &record, int component) {
    const member_record &source = cluster.record_by_sharing_code(record.columns[component]);
    const bool is_rotation = component == record.roles.rotation;
    return !source.is_member() || var_fixed(source, is_rotation ? source.roles.rotation : component);
}

/// Whether the geometry is a member that may move as a whole; with `sizes_too` its radii must be free as
/// well.
bool is_movable(numeric_cluster &cluster, const g_node &geometry, bool sizes_too) {
    const member_record *record = geometry.cluster_record;
    if (!record || !record->is_member())
        return false;
    for (int component = 0; component < record->roles.count; ++component)
        if ((sizes_too || !record->roles.is_size(component)) &&
            component_is_fixed(cluster, *record, component))
            return false;
    return true;
}

/// Gives every member the parts of a rigid `motion` of `geometry` for which it follows the same unknowns.
void move_sharing_records(numeric_cluster &cluster, const g_node &geometry, const transform &motion) {
    const member_record &moved = *geometry.cluster_record;
    for (const member_record &record : cluster.members) {
        if (record.node->is_auxiliary_node())
            continue;
        const auto follows = [&](int component, int moved_component) {
            return record.has_component(component) && moved.has_component(moved_component) &&
                   record.columns[component] == moved.columns[moved_component] &&
                   !var_fixed(record, component);
        };
        const bool turns = follows(record.roles.rotation, moved.roles.rotation);
        const bool shifts = follows(translation_component, translation_component);

        // What shares only the direction turns where it is, and what shares only the position does not turn.
        transform share;
        const solve_geometry &shape = *record.node->shape;
        // Coincident lines stay so only if they turn about the same point.
        const vector2 position =
            shape.kind == GRX_LINE ? project_point_on_line(cluster.centre, shape) : shape.position();
        if (turns && shifts)
            share = motion;
        else if (turns)
            share.set_rotation_about(position, motion.sine, motion.cosine);
        else if (shifts)
            share.set_translation(motion.displacement_of(position));
        if (!share.is_identity()) {
            apply_current_transform(share, *record.node->shape);
            cluster.moved = true;
        }
    }
}

/// Moves the partner of the geometry at `spoke_end` onto its mirror image, if the partner comes later.
void place_mirror_image(numeric_cluster &cluster, const link_end &spoke_end) {
    const g_node &original = *spoke_end.owner_node();
    const g_node &image = *spoke_end.other_node();
    // The rows of two points are well behaved from anywhere; only the rank needs them symmetric.
    if (original.is_point() && !cluster.analysing)
        return;
    if (!is_movable(cluster, image, false) || image.opposite_direction_label(original) ||
        numeric_cluster::own_code_of(&image) <= numeric_cluster::own_code_of(&original))
        return;

    const d_node &spoke = *spoke_end.dimension();
    const solve_geometry &axis = *spoke.third_geometry()->shape;
    if (image.has_direction_kind() && spoke.needs_direction_test()) {
        transform turn;
        mirror_move(*image.shape, *original.shape, axis, spoke.relation_access()->offset_side, turn);
        move_sharing_records(cluster, image, turn);
    }
    if (spoke.needs_position_test()) {
        transform shift;
        move_to_mirror_position(*image.shape, *original.shape, axis, shift);
        move_sharing_records(cluster, image, shift);
    }
}

bool is_symmetry_axis(const g_node &geometry) {
    if (geometry.is_line())
        for (const link_end *end : geometry.links.all())
            if (end->type() == GRX_SYMMETRY_AXIS_SPOKE)
                return true;
    return false;
}

/// Moves the far geometry of a COINCIDENT onto the geometry at `end`, if that is an axis.
void project_onto_axis(numeric_cluster &cluster, const link_end &end) {
    const g_node &axis = *end.owner_node();
    const g_node &geometry = *end.far_node();
    if (!is_movable(cluster, geometry, true) || !is_symmetry_axis(axis))
        return;
    const vector2 position = geometry.shape->position();
    move_sharing_records(
        cluster, geometry,
        transform().set_translation(project_point_on_line(position, *axis.shape) - position));
}

/// The ends of the cluster's constraints of one type that lie on geometry with a record and have their
/// partner enabled: first those on referred geometry, then those on members, each in the order of the
/// records.
std::vector<const link_end *> ends_in_record_order(const numeric_cluster &cluster, dimension_type_code type) {
    std::vector<const link_end *> ends;
    for (const constraint_record &record : cluster.constraints) {
        if (record.connection->type != type)
            continue;
        const link_end *first = record.connection->first_end;
        for (const link_end *end : {first, static_cast<const link_end *>(first->partner_end())})
            if (end->owner_node()->cluster_record && !end->owner_node()->is_auxiliary_node() &&
                end->partner_end()->is_enabled())
                ends.push_back(end);
    }
    std::ranges::stable_sort(ends, {}, [](const link_end *end) {
        const int code = numeric_cluster::own_code_of(end->owner_node());
        return std::pair(code > 0, std::abs(code));
    });
    return ends;
}

} // namespace

void place_symmetric_images(numeric_cluster &cluster) {
    for (const link_end *end : ends_in_record_order(cluster, GRX_SYMMETRIC_SPOKE))
        place_mirror_image(cluster, *end);
    // Most sketches have no axis, and looking for one takes all the links of a line.
    if (current_solving_context().symmetric_count > 0)
        for (const link_end *end : ends_in_record_order(cluster, GRX_COINCIDENT))
            project_onto_axis(cluster, *end);
}

} // namespace sketch_solver
