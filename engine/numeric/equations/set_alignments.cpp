/*
 * Keeps groups of quantities already known to be equal and tells whether a further relation joins
 * two groups or only repeats what is known. Each relation is reduced to the aspect it equates, its
 * two ends to quantities, and these to the roots of their groups.
 */
#include "engine/numeric/equations/set_alignments.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

namespace sketch_solver {
namespace {

// Perpendicular counts like parallel, because either one ties the two directions together
// completely.
connection_aspect aligned_aspect(const d_node &connection) {
    if (connection.computes_value())
        return ASPECT_NONE;
    switch (connection.type) {
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return ASPECT_DIRECTION;
    case GRX_CONCENTRIC:
        return ASPECT_POSITION;
    case GRX_EQUAL_RADIUS:
        return ASPECT_RADIUS;
    default:
        if (!connection.is_identity_link())
            return ASPECT_NONE;
        return connection.first_end_node()->is_point_or_circle() ? ASPECT_POSITION : ASPECT_IDENTITY;
    }
}

} // namespace

// A root has no entry in the map. On the way up each link is moved on to the next but one: with a
// to b and b to c, asking for a links it straight to c.
set_alignments::quantity set_alignments::root_of(quantity member) {
    for (auto link = joined_to_.find(member); link != joined_to_.end(); link = joined_to_.find(member)) {
        if (const auto next = joined_to_.find(link->second); next != joined_to_.end())
            link->second = next->second;
        member = link->second;
    }
    return member;
}

// The answer depends on the order of the calls and changes the groups. After A parallel B and B
// parallel C, A parallel C finds one root and gives false. Both ends must have a record in the
// cluster.
bool set_alignments::says_something_new(const d_node &connection) {
    const connection_aspect aspect = aligned_aspect(connection);
    if (aspect == ASPECT_NONE)
        return true;

    const auto quantity_of = [&](const g_node &geometry) -> quantity {
        constexpr int known = -1;
        const member_record &record = *cluster_.record_of(&geometry);
        if (aspect == ASPECT_DIRECTION || aspect == ASPECT_RADIUS) {
            const int component = aspect == ASPECT_DIRECTION ? record.roles.rotation : record.roles.size;
            // Whatever has no unknown gets the same code, so all known directions form one group,
            // as do all known radii.
            return {aspect,
                    record.has_component(component) ? std::max(record.columns[component], known) : known, 0};
        }
        const int label = aspect == ASPECT_POSITION ? geometry.centre_label : geometry.rigid_label;
        return {aspect, record.columns[0], record.node->is_set_node() ? label : 0};
    };
    const quantity first = root_of(quantity_of(*connection.first_end_node()));
    const quantity second = root_of(quantity_of(*connection.second_end_node()));
    if (first != second)
        joined_to_[first] = second;
    // Coincident circles have a radius in common too, which no other relation may have said.
    return first != second || (connection.is_identity_link() && connection.freedoms_taken > 2);
}

} // namespace sketch_solver
