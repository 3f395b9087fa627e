/*
 * Turns angles of whole quarter turns between lines into parallel or perpendicular relations,
 * where symmetries make use of the directions of both lines. The angles are filtered first, so a
 * graph without a fitting one costs no walk over the symmetries. The direction classes of all
 * lines that are members or axes of enabled symmetries are then collected, and an angle is
 * replaced only if both its lines belong to them.
 */
#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/base/angles.h"
#include "engine/base/resolution_context.h"
#include "engine/graph/replacement_angle_d_node.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace sketch_solver {

namespace {

/// How many right angles lie between two lines, if the value says so and the drawing does not show them
/// turned round: from there the relation would hold, but not the angle.
std::optional<int> right_angles_of(const d_node &angle) {
    if (angle.value_end || angle.computes_value() || angle.is_out_of_play() ||
        !angle.first_end_node()->is_line() || !angle.second_end_node()->is_line())
        return std::nullopt;
    const double value = angle.value();
    const int count = static_cast<int>(std::lround(value / quarter_turn));
    // The remainder brings the difference into half a turn either way. A stated 90 degrees drawn
    // as 270 differs by 180 and is refused, while one drawn as 80 differs by 10 and passes.
    const bool is_turned_round =
        std::abs(std::remainder(*angle.measure(false) - value, full_turn)) > quarter_turn;
    return is_turned_round || std::abs(value - count * quarter_turn) > angular_resolution()
               ? std::nullopt
               : std::optional(count);
}

} // namespace

bool rule_right_angles_of_mirrors(graph_contents &graph) {
    std::vector<d_node *> angles = enabled_connections(graph, GRX_ANGLE);
    std::erase_if(angles, [](const d_node *angle) { return !right_angles_of(*angle); });
    if (angles.empty())
        return false;
    std::unordered_set<int> related;
    for (const symmetry &pair : enabled_symmetries(graph))
        for (const g_node *each : {&pair.first, &pair.second, &pair.axis})
            if (each->is_line())
                related.insert(std::abs(each->direction_label));

    bool changed = false;
    for (d_node *angle : angles) {
        const g_node &first = *angle->first_end_node(), &second = *angle->second_end_node();
        // Lines that already share a direction class gain nothing from the replacement.
        if (share_direction_class(first, second) || !related.contains(std::abs(first.direction_label)) ||
            !related.contains(std::abs(second.direction_label)))
            continue;
        // An even count such as 2 for 180 degrees means parallel, an odd one such as 1 or -1
        // perpendicular. The filter above left only angles for which the count exists.
        new replacement_angle_d_node(*angle,
                                     *right_angles_of(*angle) % 2 == 0 ? GRX_PARALLEL : GRX_PERPENDICULAR,
                                     graph.internal_d_list);
        changed = true;
    }
    return changed;
}

} // namespace sketch_solver
