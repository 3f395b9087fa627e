/*
 * Numbers the parts of a sketch that hang together and counts their rigid motions. The first
 * request for a geometry collects its whole component and stores one number for all members, so
 * later requests are mere lookups. Stored numbers do not follow later changes to the graph.
 */
#include "engine/autodim/sketch_parts.h"

#include "engine/evaluation/component_collector.h"
#include "engine/graph/connector.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// Whether one of the rigid motions leaves both where they are: parallel lines slide, and what has one centre
/// turns about it.
bool share_symmetry(const g_node &a, const g_node &b) {
    if (a.is_line() || b.is_line())
        return a.is_line() && b.is_line() && are_parallel(*a.shape, *b.shape);
    return (b.shape->position() - a.shape->position()).length() <= linear_resolution();
}

} // namespace

int sketch_parts::part_of(g_node &geometry) {
    // Numbers are stored by rigid body, so all geometries of one body get the same answer.
    g_node *body = geometry.rigid_body();
    if (const auto known = parts_.find(body); known != parts_.end())
        return known->second;

    const visit_mark mark;
    component_collector collector(mark, component_collector::CROSS_FREE_STANDING_LINES);
    collector.collect(*body);
    const bool is_fixed = std::ranges::any_of(collector.geometries(), &g_node::is_plainly_fixed_or_frozen);
    // All components with fixed geometry share 0; the others count up from 1.
    const int part = is_fixed ? fixed_part : ++last_part_;
    for (g_node *member : collector.geometries()) {
        parts_[member] = part;
        // Marks left behind would disturb later walks over the same nodes.
        mark.clear(*member);
    }
    for (connector *connection : collector.connections())
        mark.clear(*connection);
    return part;
}

int sketch_parts::count_rigid_motions(std::span<g_node *const> geometries) {
    struct moving_part {
        const g_node *first;
        int motions;
    };
    std::unordered_map<int, moving_part> moving;
    for (g_node *geometry : geometries) {
        const int part = part_of(*geometry);
        if (part == fixed_part)
            continue;
        moving_part &own =
            moving.try_emplace(part, geometry, kind_rigid_freedoms(geometry->kind())).first->second;
        // Comparing with the first geometry is enough. One that does not share its symmetry brings
        // the part to the full three motions, two shifts and a turn.
        if (!share_symmetry(*own.first, *geometry))
            own.motions = 3;
    }
    int count = 0;
    for (const auto &[part, own] : moving)
        count += own.motions;
    return count;
}

} // namespace sketch_solver
