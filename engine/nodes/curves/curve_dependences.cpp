/*
 * Answers questions about curves that are derived from other geometry, and keeps them in step with
 * it. Everything rests on the direction of a DEPENDENCE: the curve is at its first end, what
 * defines it at the second. One group of functions goes up from a curve to its definers, directly
 * or through all sources; another goes down through the images of a curve with `walk_images`, to
 * test them, pass them on for placing or reload their help parameters.
 */
#include "engine/nodes/curves/curve_dependences.h"

#include "engine/curves/curve_handle.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

namespace sketch_solver {
namespace {

// The defining geometry has a link of the same type on its own list, so the type alone does not
// tell the two apart; the end must also be the first one.
bool leads_to_definer(const link_end *end) {
    return end->type() == GRX_DEPENDENCE && end == end->connection()->first_end;
}

/// Visits `curve` and its images, and those of the images, as long as `go_below` answers true.
template <class Node, class Visit>
void walk_images(Node &curve, Visit go_below) {
    // An answer of false cuts off the images below that node only; those already waiting are still
    // visited. Images are pushed in reverse so that they are popped in their stored order, each
    // before its own images.
    ptr_stack<Node> waiting;
    for (waiting.push(&curve); Node *image = waiting.pop();)
        if (image->is_parametric_or_spline() && go_below(*image))
            for (auto owned = image->owned_nodes.rbegin(); owned != image->owned_nodes.rend(); ++owned)
                waiting.push(*owned);
}

} // namespace

g_node *dependence_first_node(const connector &connection) {
    return connection.type == GRX_DEPENDENCE ? connection.first_end->owner_node() : nullptr;
}

bool is_dependence_end(const g_node &curve) {
    if (curve.is_parametric_or_spline())
        for (const link_end *end : curve.links.all())
            if (leads_to_definer(end))
                return true;
    return false;
}

bool grows_with_set(const g_node &curve) {
    const bool can_grow = curve.is_spline()
                              ? static_cast<const spline_g_node &>(curve).rigidity() != GRX_BS_RIGIDITY_RIGID
                              : curve.kind() == GRX_PARAMETRIC;
    return can_grow && curve.in_scalable_set() && !curve.is_plainly_fixed();
}

bool depends_on(const g_node &curve, const g_node &geometry) {
    const ptr_stack<g_node> defining = defining_nodes_of(curve);
    return std::ranges::find(defining, &geometry) != defining.end();
}

int count_dependence_links(const g_node &curve, bool active_only) {
    int count = 0;
    for (const link_end *end : curve.links.all())
        count += leads_to_definer(end) && (!active_only || end->is_enabled());
    return count;
}

ptr_stack<g_node> defining_nodes_of(const g_node &curve) {
    ptr_stack<g_node> defining;
    for (const link_end *end : curve.links.all())
        if (leads_to_definer(end))
            defining.push(end->far_node());
    return defining;
}

bool node_reaches_dependence(g_node &curve) {
    bool reaches = curve.is_parametric_or_spline();
    // The walk starts at the source, so siblings of `curve` count as well as its own images. Once
    // one of them fails, `reaches` stays false whatever is visited later.
    walk_images(*curve.source_node(), [&reaches](const g_node &image) {
        return reaches = reaches && (image.curve_has_dependence() || image.status == RESOLVED);
    });
    return reaches;
}

bool curve_tree_has_dependence(const g_node &curve) {
    bool found = false;
    walk_images(curve,
                [&found](const g_node &image) { return !(found = found || image.curve_has_dependence()); });
    return found;
}

void propagate_to_rigid_body(g_node &curve, node_list &list) {
    walk_images(curve, [&list](g_node &image) {
        // An image that is not dependent, or whose body cannot be placed yet, is passed through to
        // reach the images below it. Below one that was handed over the walk stops.
        if (!image.curve_has_dependence() ||
            image.rigid_body()->classify_local_solve(nullptr, nullptr, true) == LOCAL_NONE)
            return true;
        image.rigid_body()->move_to_list(&list);
        return false;
    });
}

void reload_curve_help(g_node &curve, const numeric_cluster *but_of) {
    walk_images(curve, [but_of](const g_node &image) {
        for (const link_end *end : image.links.all())
            if (!but_of || !but_of->has_constraint(end->connection()))
                end->connection()->access->reload_curve_help(*image.shape);
        return true;
    });
}

ptr_stack<g_node> with_all_sources(const g_node &geometry) {
    visited_set<g_node> found;
    found.insert(const_cast<g_node *>(&geometry));
    // The set grows while it is being walked, so each source found is searched in turn. If A is
    // derived from B, and B is an offset of C, the pass over A adds B and the pass over B adds C.
    for (int next = 0; next < found.size(); ++next) {
        found.insert(found[next]->offset_base());
        for (g_node *defining : defining_nodes_of(*found[next]))
            found.insert(defining);
    }
    return found.members();
}

// A depth-first walk with its own stack. A curve is pushed back as prepared beneath its definers,
// so it is written out after them. For the list A, B with A derived from B, A is opened first, B
// is opened and written above it, and the result is B, A.
void order_by_dependence(std::vector<g_node *> &curves) {
    struct visit {
        g_node *curve;
        bool is_prepared; ///< all that it depends on has been ordered
    };
    std::unordered_set<const g_node *> waiting(curves.begin(), curves.end());
    std::vector<visit> visits;
    // Pushing in reverse makes the first curve come off first, so curves that do not depend on
    // each other keep their given order.
    for (auto curve = curves.rbegin(); curve != curves.rend(); ++curve)
        visits.push_back({*curve, false});
    curves.clear();
    while (!visits.empty()) {
        const visit next = visits.back();
        visits.pop_back();
        if (next.is_prepared) {
            curves.push_back(next.curve);
        } else if (waiting.erase(next.curve) > 0) {
            visits.push_back({next.curve, true});
            for (g_node *defining : defining_nodes_of(*next.curve))
                visits.push_back({defining->offset_base(), false});
        }
    }
}

// `coincidence` is written only when a point is found, so the caller's pointer is otherwise
// unchanged. A parameter that differs by exactly the tolerance does not match.
g_node *coincident_point_at_parameter(const g_node &curve, double t, d_node **coincidence) {
    if (!curve.is_parametric_or_spline())
        return nullptr;
    for (const link_end *end : curve.links.all()) {
        d_node &connection = *end->dimension();
        if (connection.type != GRX_COINCIDENT || !end->far_node()->is_point())
            continue;
        const curve_handle *help = connection.access->help_handle(*curve.shape);
        if (help && std::abs(help->parameter() - t) < curve.shape->parameter_tolerance()) {
            if (coincidence)
                *coincidence = &connection;
            return end->far_node();
        }
    }
    return nullptr;
}

} // namespace sketch_solver
