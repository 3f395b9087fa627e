/*
 * Condenses a node into a few integers and coordinates, so that a sort can settle most comparisons
 * without going back to the geometry. digest_of finds out what the node is and builds the digest
 * from its own geometry or from that of the connection behind it. compare_digests reads two
 * digests from the most important entry on, and answers 0 where they cannot settle the order.
 */
#include "engine/graph/sort_digest.h"

#include "engine/graph/d_node.h"
#include "engine/graph/r_node.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

sort_digest digest_of_geometry(const g_node &geometry) {
    sort_digest digest{.ranks = {0, geometry.is_plainly_fixed() ? 0 : 1, geometry.kind(),
                                 geometry.links.total(), geometry.radius_links.total()}};
    const solve_geometry &shape = *geometry.shape;
    if (geometry.is_line()) {
        const vector2 direction = shape.line_direction();
        digest.place = {direction.x, direction.y, cross(shape.line_point(), direction)};
    } else if (geometry.is_basic_kind()) {
        const vector2 position = shape.position();
        digest.place = {position.x, position.y, no_place};
    }
    return digest;
}

sort_digest digest_of_connection(const connector &connection) {
    if (const r_node *radius = connection.as_r_node())
        return digest_of_geometry(*radius->geometry);
    const d_node *dimension = connection.as_d_node();
    if (!dimension)
        return {};
    // A dimension borrows the digest of the geometry at its first end. Its type then replaces the
    // leading 0, so dimensions sort by type before anything else.
    sort_digest digest = digest_of_geometry(*dimension->first_end_node());
    digest.ranks.front() = dimension->type;
    return digest;
}

} // namespace

sort_digest digest_of(const node &member) {
    if (member.is_g_node())
        return digest_of_geometry(static_cast<const g_node &>(member));
    if (const auto *end = dynamic_cast<const link_end *>(&member))
        return digest_of_connection(*end->connection());
    const auto *connection = dynamic_cast<const connector *>(&member);
    return connection ? digest_of_connection(*connection) : sort_digest{};
}

int compare_digests(const sort_digest &first, const sort_digest &second) {
    if (const auto order = first.ranks <=> second.ranks; order != 0)
        return order < 0 ? 1 : -1;
    for (std::size_t i = 0; i < first.place.size(); ++i) {
        // no_place on either side makes the difference NaN, which leaves the order open.
        const double lead = first.place[i] - second.place[i];
        if (std::isnan(lead))
            return 0;
        // What lies closer may count as the same place.
        if (std::abs(lead) > 2.0 * std::max(linear_resolution(), angular_resolution()))
            return lead > 0.0 ? 1 : -1;
        // A small difference ends the comparison: with both resolutions at 1e-6, 3e-6 decides but
        // 1.5e-6 gives 0. Only exactly equal values let the next coordinate speak.
        if (lead != 0.0)
            return 0;
    }
    return 0;
}

} // namespace sketch_solver
