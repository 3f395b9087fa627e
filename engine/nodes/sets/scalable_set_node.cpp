/*
 * Decides how a rigid set that may also change its size is placed, and places it. Freedoms are
 * counted as scale, rotation and translation, and only as far as the shapes of the members show
 * them. Planning takes a census of the anchors, tries a split on one or two of them, and otherwise
 * leaves the set to its own connections if their number fits. Solving then scales and turns the
 * set directly, or hands all links to a cluster when one of them needs more than that.
 */
#include "engine/nodes/sets/scalable_set_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/auxiliary/proxy_nodes.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/sets/anchor_census.h"
#include "engine/numeric/cluster/set_cluster.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

constexpr similarity_counts whole_similarity{1, 1, 2};

// Needs at least one line. A scaling about a point through which all lines run changes nothing, so
// it is no freedom then, and parallels hide a shift along themselves. One line alone gives {0, 1,
// 1}, two crossing lines {0, 1, 2}, two separate parallels {1, 1, 1}, and the three lines of a
// triangle {1, 1, 2}.
similarity_counts freedoms_with_lines(const ptr_stack<g_node> &lines, std::optional<vector2> common_point) {
    const solve_geometry &first = *lines[0]->shape;
    const auto crossing =
        std::ranges::find_if(lines, [&](g_node *line) { return !are_parallel(*line->shape, first); });
    const bool only_parallels = !common_point && crossing == lines.end();
    if (!common_point)
        common_point = only_parallels ? first.line_point() : line_intersection(first, *(*crossing)->shape);
    const bool are_concurrent = common_point && std::ranges::all_of(lines, [&](g_node *line) {
                                    return point_on_line(*line->shape, *common_point);
                                });
    return {are_concurrent ? 0 : 1, 1, only_parallels ? 1 : 2};
}

template <class Test>
ptr_stack<g_node> members_that(const set_node &set, Test test) {
    ptr_stack<g_node> found;
    for (g_node *member : set.members.members<g_node>())
        if (test(*member))
            found.push(member);
    return found;
}

// A radius is no d_node and leaves the dimension null. That case is caught here first, so
// is_direct() may use the dimension without a test.
bool is_about_size(const link_end &end) {
    const d_node *connection = end.dimension();
    return !connection || connection->ends_in_one_set() || connection->is_equal_radius_like();
}

/// A scaling or a turn alone can satisfy it.
bool is_direct(const link_end *end) { return is_about_size(*end) || end->dimension()->is_angular_type(); }

/// Whether the set is left to be placed by its own connections, because they are few enough.
local_solve_code classify_by_counting(const scalable_set_node &set, const anchor_census &census) {
    const similarity_counts free = set.freedom_split().free;
    // Positions may use up the rotation but not the scale. With {1, 1, 2} free, one angle and two
    // position freedoms fit, as do three position freedoms without an angle; a fourth does not.
    const bool fits = census.scale_constraints <= free.scale && census.angular <= free.rotation &&
                      census.angular + census.freedoms_taken <= free.rotation + free.translation;
    const auto is_plain = [](const link_end *end) {
        const d_node &connection = *end->dimension();
        return !connection.needs_numeric_solving && !has_unknown_value(connection) && !connection.hub_of() &&
               !connection.always_satisfied();
    };
    const ptr_stack<link_end> placing = set.constraining_links();
    if (!fits || census.has_overloaded_member || !std::ranges::all_of(placing, is_plain))
        return LOCAL_NONE;
    return std::ranges::all_of(placing, is_direct) ? LOCAL_DIRECT : LOCAL_CLUSTER;
}

/// All that holds the set is a circle's centre, which keeps its place at any scale as a point does.
bool hangs_on_a_centre(const anchor_census &census) {
    for (const link_end *end : census.anchors[0]->links.enabled())
        if (end->type() != GRX_CONCENTRIC && !end->dimension()->is_out_of_play())
            return false;
    return census.freedoms_taken == 2 && census.scale_constraints == 0;
}

/// LOCAL_NONE when there is no split that keeps what the scale could do.
local_solve_code classify_by_anchors(const anchor_census &census) {
    const bool has_one_anchor = census.anchor_count == 1 || census.second_is_angular;
    const bool scale_is_free = census.scale_constraints == 0;
    if (census.anchor_count == 2 && !census.has_sized_anchor && scale_is_free && census.held_anchors == 0 &&
        census.angular_left == 0 && pair_placeable(*census.anchors[0], *census.anchors[1], false))
        return LOCAL_SET_TWO_ANCHORS;
    if (!has_one_anchor || (census.has_sized_anchor && !hangs_on_a_centre(census) &&
                            !(census.freedoms_taken < 2 && scale_is_free && census.held_anchors == 0)))
        return LOCAL_NONE;

    const g_node &anchor = *census.anchors[0];
    // A second anchor that only angular connections reach was passed as one anchor above, but it
    // still has a say in the direction, so it leads to the split with an angle.
    if (census.angular_left == 0 && !census.second_is_angular)
        return is_anchor_kind(anchor, false) ? LOCAL_SET_ONE_ANCHOR : LOCAL_NONE;
    return anchor.is_line() || is_anchor_kind(anchor, true) ? LOCAL_SET_ONE_ANCHOR_ANGLE : LOCAL_NONE;
}

} // namespace

// ---- Freedoms ----

similarity_counts similarity_freedoms(const ptr_stack<g_node> &geometries) {
    // Two places further apart than the resolution already show all four freedoms, so the search
    // ends there. Points on one spot give {0, 0, 2}, and a circle around it adds the scale, unless
    // it is smaller than the resolution and counts as a point.
    ptr_stack<g_node> lines;
    std::optional<vector2> common_point;
    bool has_circle = false;
    for (g_node *geometry : geometries) {
        const solve_geometry &shape = *geometry->shape;
        if (geometry->is_line()) {
            lines.push(geometry);
            continue;
        }
        if (!geometry->is_point_or_circle() ||
            (shape.position() - common_point.value_or(shape.position())).length() >= linear_resolution())
            return whole_similarity;
        common_point = shape.position();
        has_circle |= geometry->is_circle_kind() && shape.circle_radius() >= linear_resolution();
    }
    if (lines.empty())
        return common_point ? similarity_counts{has_circle ? 1 : 0, 0, 2} : similarity_counts{};
    return has_circle ? whole_similarity : freedoms_with_lines(lines, common_point);
}

scalable_set_node::freedom_parts scalable_set_node::freedom_split() const {
    const similarity_counts all = similarity_freedoms(members_that(*this, [](g_node &) { return true; }));
    // A set with {1, 1, 2} and one fixed point keeps {1, 1, 0}, a scaling and a turn about that
    // point. A set that is fixed itself has nothing left.
    const similarity_counts taken =
        is_plainly_fixed() ? all : similarity_freedoms(members_that(*this, [](g_node &member) {
            return member.is_plainly_fixed();
        }));
    return {taken, all - taken};
}

freedom_counts scalable_set_node::freedoms_of() const {
    const auto [taken, free] = freedom_split();
    return {.held = taken.total(), .free = free.total()};
}

int scalable_set_node::radius_freedoms() const {
    int count = 0;
    for (const g_node *member : members.members<g_node>())
        count += member->radius_freedoms();
    for (const link_end *end : constraining_links())
        count += end->dimension()->both_in_one_set();
    return count;
}

// ---- Planning ----

local_solve_code scalable_set_node::classify_local_solve(g_node **out_node, ptr_stack<link_end> *, bool) {
    if (out_node)
        *out_node = this;
    const anchor_census census(*this);
    // A blocked census has incomplete counts, so that test comes before those that read them.
    if (census.is_blocked || waits_for_an_equation(*this) ||
        (census.anchor_count > 2 && census.freedoms_taken > freedoms))
        return LOCAL_NONE;
    const local_solve_code split = classify_by_anchors(census);
    return split != LOCAL_NONE ? split : classify_by_counting(*this, census);
}

void scalable_set_node::place_as_it_stands(node_list &resolved, node_list &candidates,
                                           node_list &connections) {
    if (is_fixed() && fix_state == FIX_FREE && freedom_split().free.total() > 0)
        replace_fixed_members(candidates, connections);
    // An iteration converges best from its last solution.
    if (const ptr_stack<link_end> placing = constraining_links(); !std::ranges::all_of(placing, is_direct)) {
        set_shape_flag(false);
        for (const link_end *end : placing)
            end->connection()->access->set_help_mode(false);
    }
    set_node::place_as_it_stands(resolved, candidates, connections);
}

/// The ties take each freedom once, for nothing sorts out redundant ones when the set is solved.
void scalable_set_node::replace_fixed_members(node_list &candidates, node_list &connections) {
    ptr_stack<g_node> replaced;
    for (const geometry_type_code wanted : {GRX_CIRCLE, GRX_POINT, GRX_LINE}) {
        for (g_node *member : members_that(*this, [wanted](g_node &each) {
                 return each.is_plainly_fixed() && each.kind() == wanted;
             })) {
            // Only what a member adds to those before it is tied. After a fixed point with {0, 0,
            // 2}, a line through it adds one rotation and gets a parallel; after a single line, a
            // crossing one adds one translation and gets a coincidence. A member that adds nothing
            // still gets a proxy, but no tie.
            const similarity_counts before = similarity_freedoms(replaced);
            replaced.push(member);
            const similarity_counts gained = similarity_freedoms(replaced) - before;
            rigid_proxy_node &proxy = make_rigid_proxy(*member, candidates);
            if (gained.total() > 1)
                proxy.tie_to_subject(connections);
            else if (gained.total() == 1)
                member->add_internal_d(proxy, gained.rotation > 0 ? GRX_PARALLEL : GRX_COINCIDENT,
                                       connections);
        }
    }
}

// ---- Moving ----

void scalable_set_node::transform_by_current(const transform &motion, bool record) {
    // From a set that has shrunk to a point there is no way back, neither to the last solution nor to the
    // drawing from which a drag set out. It must also stay large enough for what it misses to be seen.
    const double least_scale = 1e4 * angular_resolution();
    transform limited = motion;
    // With L as the least scale, a present scale of 4 L and a motion of 0.1 would leave 0.4 L; the
    // factor 2.5 makes the motion 0.25 and the result L. The factor only enlarges, so the second
    // pass cannot break the limit of the first. Scaling about the place to which the motion takes
    // the centre lets the centre still arrive there.
    for (const double present : {shape->current_scale(), shape->selected_transform().scale})
        if (present * limited.scale < least_scale && present > 0.0)
            limited.scale_about(limited.apply_to_point(centre()), least_scale / (present * limited.scale));
    set_node::transform_by_current(limited, record);
}

transform scalable_set_node::nudge_motion(double step, double scale) const {
    constexpr double growth_per_radian = 1.37;
    transform motion = set_node::nudge_motion(step, scale);
    // A turn either way enlarges the set: 0.1 radian gives a factor of 1.137, and without a turn
    // the factor is 1.
    motion.scale_about(centre(), 1.0 + growth_per_radian * std::abs(motion.angle()));
    return motion;
}

placement_level scalable_set_node::solve_from_links(const finish_options &options) {
    if (!std::ranges::all_of(placing_links_, is_direct)) {
        if (options.refresh)
            top_owner()->set_step_again();
        return set_cluster(*this, placing_links_).solve(options.follow);
    }

    // There is one of each at most, and neither undoes the other.
    placement_level level = LEVEL_EXACT;
    // Without links the set stays where it is and counts as exact. A turn sets the level, while a
    // failed scaling ends the solution at once.
    for (link_end *end : placing_links_) {
        if (!is_about_size(*end))
            level = turn_to_satisfy(*end);
        else if (!scale_to_satisfy(*end))
            return LEVEL_NOT_PLACED;
    }
    return level;
}

// Compares the present length with the required one and scales the set by their ratio: 20 measured
// and 30 required give 1.5. Signs are dropped, because a scaling cannot take a distance to the
// other side.
bool scalable_set_node::scale_to_satisfy(const link_end &length) {
    const solve_geometry &member = *length.owner_node()->shape;
    std::optional<double> measured = length.connection()->current_value();
    double required = 0.0;
    if (const r_node *radius = length.connection()->as_r_node()) {
        required = std::max(radius->value(), 0.0); // A distance may be signed, but a radius may not.
    } else if (length.dimension()->is_equal_radius_like()) {
        const dimension_type_code type = length.type();
        const dimension_type_code size = type == GRX_EQUAL_RADIUS         ? GRX_RADIUS
                                         : type == GRX_EQUAL_MAJOR_RADIUS ? GRX_MAJOR_RADIUS
                                                                          : GRX_MINOR_RADIUS;
        measured = radius_value_of(size, member);
        required = *radius_value_of(size, *length.far_node()->shape);
    } else {
        required = length.dimension()->value();
    }

    // A length near zero gives no useful ratio. The link then holds only if both lengths agree
    // within the resolution: 0 and 0 do, 0 and 5 do not. A length that cannot be measured fails.
    if (!measured || std::min(std::abs(required), std::abs(*measured)) < linear_resolution())
        return measured && std::abs(std::abs(required) - std::abs(*measured)) < linear_resolution();
    // About the origin, a set far from it would fly off.
    transform scaling;
    scaling.scale_about(member.position(), std::abs(required / *measured));
    if (!scaling.is_unscaled())
        transform_by_current(scaling);
    return true;
}

// Looks for two different fixed lines outside the set, each reached by at least two of its links
// of that type. Links to g, g, h, h mark the set as not resolvable; links to g, g, g, h do not.
// The search goes on after a find, so that the other sets on the list are marked too.
bool scalable_sets_touch_twice(const node_list &geometries, dimension_type_code type) {
    bool found = false;
    for (g_node *geometry : geometries.members<g_node>()) {
        if (geometry->kind() != GRX_SCALABLE_SET)
            continue;
        visited_set<g_node> touched, touched_twice;
        for (const link_end *end : as_set(geometry)->constraining_links()) {
            g_node &line = *end->far_node();
            if (has_type(*end, type) && line.is_line() && line.is_plainly_fixed() &&
                line.containing_set() != geometry && !touched.insert(&line))
                touched_twice.insert(&line);
        }
        if (touched_twice.size() >= 2) {
            set_solve_state(*geometry, NOT_RESOLVABLE);
            found = true;
        }
    }
    return found;
}

} // namespace sketch_solver
