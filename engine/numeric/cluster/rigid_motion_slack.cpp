/*
 * Compares the rows of a cluster that floats freely with the unknowns that its shape can use up.
 * The motions of the plane that the unknowns can express are counted from the members and taken
 * off, since no row has to determine them.
 */
#include "engine/numeric/cluster/rigid_motion_slack.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>

namespace sketch_solver {
namespace {

// Two shifts and one rotation.
constexpr int plane_motions = 3;

/// How many of the motions of the plane change the unknowns. Geometry that is all concentric, or all
/// parallel, is blind to one of them.
int rigid_motion_count(const numeric_cluster &cluster) {
    int first_label = 0;
    bool is_one_class = true;
    int positions = 0;
    int rotations = 0;
    for (const member_record &record : cluster.members) {
        const g_node &geometry = *record.node;
        if (geometry.is_auxiliary_node())
            continue;
        const int label = geometry.is_line() ? geometry.direction_label : geometry.centre_label;
        if (geometry.is_ellipse_like() || geometry.is_set_node())
            is_one_class = false;
        else if (first_label == 0)
            first_label = label;
        else if (label != first_label)
            is_one_class = false;
        else
            continue;

        // Only the first geometry with the common label and those that break the class get here;
        // repeats of that label add no new motion.
        for (int component = 0; component < record.roles.count; ++component) {
            if (!var_fixed(record, component)) {
                positions += record.roles.is_position(component);
                rotations += record.roles.is_rotation_or_scale(component);
            }
        }
    }
    const int most_motions = constraints_keep_from_turning(cluster) ? plane_motions - 1 : plane_motions;
    // Two free positions and four rotations give min(2 + 1, 3) = 3, because all rotations together
    // make one turn. If everything is of one class, 2 remain.
    const int motions = std::min(positions + std::min(rotations, 1), most_motions);
    return is_one_class ? motions - 1 : motions;
}

} // namespace

// The first test spares the walk through the members, as the count is at most 3. With 6 rows, 9
// unknowns fail at once; 8 unknowns pass when 3 motions count, but not when only 2 do.
bool slack_test(const numeric_cluster &cluster) {
    return cluster.unknowns < cluster.rows + plane_motions &&
           cluster.unknowns < cluster.rows + rigid_motion_count(cluster);
}

} // namespace sketch_solver
