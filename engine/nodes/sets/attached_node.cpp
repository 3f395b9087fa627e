/*
 * Lets a geometry and its images share one radius through an auxiliary node, to which an
 * attachment ties each of them. While several attachments are open, each takes its value from the
 * geometry of another open one. Settling an attachment closes it, and when that leaves a single
 * open one, that one is settled as well and the radius is left to its geometry.
 */
#include "engine/nodes/sets/attached_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/placement/geometry/dimension_measures.h"

#include <algorithm>

namespace sketch_solver {

attached_node::attached_node(node_list &resolved, dimension_type_code type)
    : g_node(nullptr, resolved, GRX_AUXILIARY), dimension_type(type) {
    status = RESOLVED;
}

void attached_node::remove() {
    // Each attachment takes itself out of the vector as it goes, which ends the loop and would
    // upset an iterator.
    while (!attachments.empty())
        attachments.back()->remove();
    g_node::remove();
}

bool attached_node::finish_solution(const finish_options &) {
    mark_under_defined();
    return true;
}

attached_node *attached_node_for(g_node &geometry, dimension_type_code type) {
    if (geometry.kind() == GRX_CIRCLE_IN_SET)
        return nullptr;
    if (r_node *attachment = geometry.find_attachment_r_node(type))
        return &static_cast<attachment_r_node *>(attachment)->attached;

    graph_contents &graph = *geometry.top_owner();
    auto *shared = new attached_node(graph.resolved_list, type);
    // The geometry gets its own attachment at once, ahead of any image, so that an image attached
    // next finds it as giver while it is open.
    new attachment_r_node(geometry, *shared, graph.internal_r_list);
    return shared;
}

void attach_radii(g_node &image, g_node &source) {
    const auto attach = [&](dimension_type_code type) {
        if (attached_node *shared = attached_node_for(source, type))
            new attachment_r_node(image, *shared, source.top_owner()->internal_r_list);
    };
    if (source.is_circle_kind()) {
        attach(GRX_RADIUS);
    } else if (source.kind() == GRX_ELLIPSE) {
        attach(GRX_MAJOR_RADIUS);
        attach(GRX_MINOR_RADIUS);
    }
}

// ---- Attachments ----

attachment_r_node::attachment_r_node(g_node &attached_geometry, attached_node &shared, node_list &owner)
    : r_node(nullptr, attached_geometry, &owner, shared.dimension_type), attached(shared) {
    attached.attachments.push_back(this);
    r_node::begin_evaluation();
}

void attachment_r_node::remove() {
    std::erase(attached.attachments, this);
    r_node::remove();
}

void attachment_r_node::erase_with_attachment() {
    // With two attachments, removing one would leave the other tied to nothing, so the node goes
    // with both; with three, only this one goes.
    if (attached.attachments.size() <= 2)
        attached.remove();
    else
        remove();
}

const attachment_r_node &attachment_r_node::giver() const {
    for (const attachment_r_node *other : attached.attachments)
        if (other != this && other->open_)
            return *other;
    // Without another open one, value() reads the radius that this attachment's own geometry
    // already has.
    return *this;
}

attachment_r_node *attachment_r_node::last_open() const {
    const auto &all = attached.attachments;
    return std::ranges::count(all, true, &attachment_r_node::open_) == 1
               ? *std::ranges::find(all, true, &attachment_r_node::open_)
               : nullptr;
}

double attachment_r_node::value() const {
    return *radius_value_of(type, *giver().first_end->owner_node()->shape);
}

placement_level attachment_r_node::solve_level() const {
    return std::max(giver().first_end->owner_node()->mode_word(), LEVEL_APPROXIMATE);
}

void attachment_r_node::settle(node_status final_state) {
    set_state(final_state);
    // Closed before the search, or this attachment would still count itself and the last other one
    // would not be found.
    open_ = false;
    if (attachment_r_node *last = last_open())
        last->settle_resolved();
}

void attachment_r_node::refile_value_node(node_list &waiting) {
    if (const attachment_r_node *last = last_open())
        if (g_node *body = last->first_end->node_or_set(); body->status != RESOLVED)
            refile_node(body, waiting);
}

} // namespace sketch_solver
