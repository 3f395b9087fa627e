/*
 * Thins out the enabled NORMAL dimensions and then builds the construction of those that remain.
 * One vector is collected at the start and handed from pass to pass. The passes disable dimensions
 * but leave them in the vector, so later steps ask again whether an end is enabled. Where two
 * dimensions conflict, the one that gives way shares the construction of the other.
 */
#include "engine/rules/curves/normal_dimension_passes.h"

#include "engine/base/solving_context.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/normal_d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/rules/connections/connection_conflict.h"
#include "engine/rules/connections/connection_contacts.h"

#include <map>
#include <vector>

namespace sketch_solver {

namespace {

std::vector<normal_d_node *> normals_in_play(const graph_contents &graph) {
    std::vector<normal_d_node *> normals;
    for (d_node *dimension : graph.application_d_list.members<d_node>())
        if (dimension->type == GRX_NORMAL && dimension->first_end->is_enabled())
            normals.push_back(static_cast<normal_d_node *>(dimension));
    return normals;
}

// Both ends are tried, since either geometry may be the circle. A line through the centre crosses
// the circle at right angles anyway. Without a centre point and its link to the line, the
// dimension stays.
void retire_normals_through_centre(const std::vector<normal_d_node *> &normals) {
    for (normal_d_node *normal : normals)
        for (const link_end *end : {normal->first_end, normal->second_end()}) {
            g_node &circle = *end->owner_node();
            g_node *centre =
                circle.is_circle_kind() && end->far_node()->is_line() ? find_centre_point(circle) : nullptr;
            if (centre && find_coincident_link(*centre, *end->far_node()))
                normal->retire(PRUNED);
        }
}

/// Of two ends on one geometry whose far geometries are one, or offsets of one curve. Lines and circles that
/// cross at a right angle do so at both their crossings.
bool normal_pair_comparable(const link_end &one, const link_end &other) {
    if (!one.owner_node()->is_ellipse_like() && !one.far_node()->is_ellipse_like())
        return true;
    // A line may cross an ellipse at a right angle in one place and not in the other, so the
    // places of contact must agree too.
    return connections_touch_alike(get_connection_key(one), get_connection_key(other));
}

/// True when the later one has given way.
bool settle_between(const link_end &earlier, const link_end &later) {
    auto &kept = static_cast<normal_d_node &>(*earlier.dimension());
    auto &added = static_cast<normal_d_node &>(*later.dimension());
    // An end stays listed after it has given way to some other partner, so its state is tested
    // here.
    if (earlier.is_disabled() || !normal_pair_comparable(earlier, later))
        return false;
    // The one on the curve itself goes before that on its offset.
    const bool earlier_yields = earlier.far_node()->is_offset() && !later.far_node()->is_offset();
    // After a swap, `first` is the later dimension. The answer below is therefore read from the
    // state of `later` and not from the result.
    normal_d_node &first = earlier_yields ? added : kept;
    normal_d_node &second = earlier_yields ? kept : added;
    const conflict_result result = connection_conflict{first, second}.resolve();
    if (result == FIRST_GAVE_WAY)
        first.share_construction_of(second);
    else if (result == SECOND_GAVE_WAY)
        second.share_construction_of(first);
    return later.is_disabled();
}

void pair_normal_dimensions(const std::vector<normal_d_node *> &normals) {
    std::map<std::pair<int, int>, std::vector<const link_end *>> by_geometries;
    for (const normal_d_node *normal : normals)
        for (const link_end *end : {normal->first_end, normal->second_end()}) {
            if (end->is_disabled())
                continue;
            std::vector<const link_end *> &alike =
                by_geometries[{end->owner_node()->rigid_label, end->far_node()->offset_base()->rigid_label}];
            // Both ends of one dimension share a list when its geometries have the same label; it
            // must not be settled against itself.
            const auto gives_way = [end](const link_end *earlier) {
                return earlier->dimension() != end->dimension() && settle_between(*earlier, *end);
            };
            // The search stops at the first partner that makes this end yield, and an end that
            // yielded is not listed.
            if (std::ranges::none_of(alike, gives_way))
                alike.push_back(end);
        }
}

} // namespace

bool prepare_normal_dimensions(graph_contents &graph) {
    if (current_solving_context().normal_count == 0)
        return false;
    const std::vector<normal_d_node *> normals = normals_in_play(graph);
    retire_normals_through_centre(normals);
    pair_normal_dimensions(normals);

    bool constructed = false;
    // The vector dates from before the construction, so what a step adds to the graph is not
    // visited here.
    for (normal_d_node *normal : normals)
        if (normal->first_end->is_enabled()) {
            normal->normal_step(graph);
            constructed = true;
        }
    return constructed;
}

} // namespace sketch_solver
