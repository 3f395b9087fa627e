/*
 * Decides when a hub can be solved and takes it, with its three spokes, out of the graph. A hub is
 * ready once it has no active links; settling then resolves its remaining spokes, and refiling
 * moves it to the resolved list and hands its geometries back as candidates. The other way out is
 * to give up aspects: code holds them as bits, and losing the last one retires the spokes.
 * Midpoint hubs add searches that judge whether the hub is worth keeping at all.
 */
#include "engine/nodes/auxiliary/hub_node.h"

#include "engine/base/solving_context.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/node_labels.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>

namespace sketch_solver {

// The hub has no shape, and its spokes are still null here. set_connections must run before
// anything asks for the end geometries, which are read through the spokes without a test.
hub_node::hub_node(d_node &constraint, node_list &list, hub_code initial_code)
    : g_node(nullptr, list, GRX_HUB), code(initial_code), constraint_(&constraint) {
    rigid_label = AUXILIARY_LABEL;
    freedoms = 0;
}

g_node *hub_node::end_1_geometry() const { return spokes[0]->first_end_node(); }
g_node *hub_node::end_2_geometry() const { return spokes[1]->first_end_node(); }
g_node *hub_node::third_geometry() const { return spokes[2]->first_end_node(); }

g_node *hub_node::other_end_geometry(const g_node *geometry) const {
    if (geometry == end_1_geometry())
        return end_2_geometry();
    return geometry == end_2_geometry() ? end_1_geometry() : nullptr;
}

bool hub_node::fully_active() const {
    return std::ranges::all_of(spokes, [](const d_node *spoke) {
        return spoke->first_end->is_enabled() && spoke->second_end()->is_enabled();
    });
}

void hub_node::settle() {
    for (const link_end *end : links.enabled()) {
        end->connection()->set_state(RESOLVED);
        // Only the partner's end, at the geometry, is disabled. The hub's own end stays enabled,
        // so refile can still reach the geometry through it.
        end->partner_end()->disable_link();
    }
}

void hub_node::refile(node_list &candidates) {
    mark_resolved_into(top_owner()->resolved_list);
    for (const link_end *end : links.enabled())
        refile_node(far_body(*end), candidates);
}

void hub_node::refile_outside(const numeric_cluster &cluster, node_list &candidates) {
    if (!cluster.has_member(this))
        mark_resolved_into(top_owner()->resolved_list);
    // All links are walked here, not just the enabled ones as in refile, and the cluster's members
    // are left out. If the hub and two of its lines are in the cluster, only the third geometry is
    // refiled.
    for (const link_end *end : links.all())
        if (g_node *geometry = far_body(*end); !cluster.has_member(geometry))
            refile_node(geometry, candidates);
}

bool hub_node::retire_connections(node_status spoke_status) {
    for (auto spoke = spokes.begin(); spoke != spokes.end(); ++spoke) {
        // A spoke's own `retire` would come back here.
        if (!(*spoke)->d_node::retire(spoke_status)) {
            // The range stops before the spoke that refused, so only those already retired are
            // reactivated. If the third refuses, the first two come back and code keeps its value.
            std::for_each(spokes.begin(), spoke, [](d_node *retired) { retired->reactivate(); });
            return false;
        }
    }
    code = HUB_RETIRED;
    return true;
}

// With code 3, releasing HUB_DIRECTIONS (2) leaves 1 and the spokes stay. Releasing HUB_POSITIONS
// (1) after that finds code equal to the aspect and retires them. In both cases each spoke's
// freedoms_taken falls by the given number.
bool hub_node::release(hub_code aspect, int freedoms_released) {
    if ((code & aspect) == 0)
        return false;
    if (code == aspect)
        retire_connections(PRUNED);
    else
        code = static_cast<hub_code>(code & ~aspect);
    for (d_node *spoke : spokes)
        spoke->freedoms_taken -= freedoms_released;
    return true;
}

bool hub_node::release_directions() { return release(HUB_DIRECTIONS, 1); }

// Kinds that are neither basic nor circles have no positions to give up here: the answer is true
// and nothing changes. For the others, a spoke that takes 3 freedoms is left with 1 when the first
// geometry is an ellipse and with 2 otherwise.
bool hub_node::release_positions() {
    const g_node &first = *end_1_geometry();
    if (!first.is_basic_kind() && !first.is_circle_kind())
        return true;
    return release(HUB_POSITIONS, first.kind() == GRX_ELLIPSE ? 2 : 1);
}

bool hub_node::release_by_kind() {
    switch (end_1_geometry()->kind()) {
    case GRX_POINT:
    case GRX_CIRCLE:
        // Points and circles need both bits set, so a midpoint hub, which starts with
        // HUB_POSITIONS alone, always gets false here. A line hub with code 3 goes through
        // release_positions instead and keeps its directions.
        if (code != HUB_POSITIONS_AND_DIRECTIONS)
            return false;
        retire_connections(PRUNED);
        return true;
    case GRX_LINE:
    case GRX_ELLIPSE:
        return release_positions();
    default:
        return false;
    }
}

// Both out_node and local_code are written only on success. On LOCAL_NONE they keep what they
// held, so callers must look at the answer first.
local_solve_code hub_node::classify_local_solve(g_node **out_node, ptr_stack<link_end> *, bool) {
    if (links.active() > 0)
        return LOCAL_NONE;
    if (out_node)
        *out_node = this;
    return local_code = LOCAL_DIRECT;
}

local_readiness hub_node::local_solve(g_node **out_node, bool) {
    return classify_local_solve(out_node, nullptr, true) == LOCAL_NONE ? READINESS_NOT_LOCAL
                                                                       : READINESS_AT_ONCE;
}

bool hub_node::finish_solution(const finish_options &) {
    mark_under_defined();
    // The geometry that is placed from this hub is no more exact than the two others.
    for (const link_end *end : links.enabled())
        lower_mode_word(end->far_node()->mode_word());
    return true;
}

symmetric_hub_node::symmetric_hub_node(d_node &symmetry, node_list &list)
    : hub_node(symmetry, list, HUB_POSITIONS_AND_DIRECTIONS) {}

// Without the directions bit, release_directions answers false for this hub, and releasing
// positions takes its only aspect and so retires it.
midpoint_hub_node::midpoint_hub_node(d_node &midpoint, node_list &list)
    : hub_node(midpoint, list, HUB_POSITIONS) {}

// The ends may match in either order, since swapping two lines does not change their bisectors:
// (a, b) matches both (a, b) and (b, a). A hub between points never matches.
bool midpoint_hub_node::same_line_ends(const midpoint_hub_node &other) const {
    const auto match = [&](const g_node &first, const g_node &second) {
        return end_1_geometry()->same_class_for_kind(first) && end_2_geometry()->same_class_for_kind(second);
    };
    return end_1_geometry()->is_line() && (match(*other.end_1_geometry(), *other.end_2_geometry()) ||
                                           match(*other.end_2_geometry(), *other.end_1_geometry()));
}

// The search starts from the lines coincident with the middle and takes the first that both ends
// lie on as well. It needs explicit coincidences; a line that merely passes through the points is
// not found.
g_node *midpoint_hub_node::coincident_search() const {
    if (end_1_geometry()->is_line())
        return nullptr;
    link_stack coincidences;
    collect_links_of_type(*third_geometry(), GRX_COINCIDENT, coincidences);
    for (const link_end *end : coincidences.top_down()) {
        // Asked of the points, which have few links where the line may have thousands.
        g_node *line = end->far_node();
        if (line->is_line() && find_coincident_link(*end_1_geometry(), *line) &&
            find_coincident_link(*end_2_geometry(), *line))
            return line;
    }
    return nullptr;
}

// The tests run from cheap to costly and the first that decides ends the search, so their order is
// part of the rule: a middle with a single outside link keeps its hub whatever the later tests
// would say.
bool midpoint_hub_node::keeps_hub() const {
    g_node &middle = *third_geometry();
    link_stack outside;
    collect_outside_links(middle, outside);
    if (outside.size() == 1)
        return true;

    const auto bisects_set_members = [](const link_end *end) {
        const hub_node *hub = end->dimension()->hub_of();
        return hub && hub->end_1_geometry()->containing_set() && hub->end_2_geometry()->containing_set();
    };
    if (!middle.containing_set() && std::ranges::any_of(outside, bisects_set_members))
        return false;

    if (points_related_by_linear_patterns(*end_1_geometry(), *end_2_geometry()))
        return true;
    // Null outputs make this a question about the middle's body, not a solve. The range below
    // relies on the order of the enumerators: a code inserted between its two bounds would also
    // give up the hub.
    const local_solve_code middle_code = middle.rigid_body()->classify_local_solve(nullptr, nullptr, true);
    if (middle_code == LOCAL_NONE ||
        (middle_code >= LOCAL_SET_ONE_ANCHOR && middle_code <= LOCAL_SET_TWO_ANCHORS_ANGLE))
        return false;

    // A line through the middle at right angles to the one through the ends is their bisector already.
    if (!end_1_geometry()->is_point() || !end_2_geometry()->is_point())
        return true;
    const g_node *base = common_coincident_line(*end_1_geometry(), *end_2_geometry());
    return !base || std::ranges::none_of(outside, [&](const link_end *end) {
        const g_node &far = *end->far_node();
        return has_type(*end, GRX_COINCIDENT) && far.is_line() && far.opposite_direction_label(*base);
    });
}

void midpoint_hub_node::release_hub() {
    --current_solving_context().midpoint_spoke_count;
    static_cast<midpoint_d_node *>(owner_d_node())->hub = nullptr;
    // This comes last, because it deletes the hub: the constraint is reached through a member and
    // must have dropped its pointer by then.
    remove();
}

} // namespace sketch_solver
