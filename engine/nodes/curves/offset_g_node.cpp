/*
 * Plans and places an offset curve whose only freedom is its distance from the curve it is built
 * on. Planning accepts at most one connection for placing it alone, or else tries it as part of a
 * group. Solving then turns that connection into a distance: by adding along the family, or by a
 * short iteration on the measure to outside geometry. `links_in_play` selects the connections for
 * both phases, so that they work from the same choice.
 */
#include "engine/nodes/curves/offset_g_node.h"

#include "engine/curves/offset_shape.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/drivers/connection_queries.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

bool stays_in_family(const link_end &end) { return end.dimension()->has_flag(D_OFFSET_FAMILY); }

/// Nothing but a plain distance or contact can be met by a change of the offset's distance.
bool is_plain_distance(const link_end *end) {
    const d_node &connection = *end->dimension();
    return connection.state != NOT_RESOLVABLE && connection.measure_type() == GRX_DISTANCE;
}

link_stack links_in_play(const g_node &offset) {
    link_stack links;
    for (link_end *end : offset.links.enabled())
        if (!end->dimension()->is_out_of_play())
            links.push(end);
    return links;
}

} // namespace

// Only an ellipse-like curve qualifies, and it may neither own a set nor be contained in one.
bool offset_g_node::accepts_parent(const g_node &parent) {
    return parent.is_ellipse_like() && !parent.owning_set() && !parent.containing_set();
}

// `parent_` is the curve directly below and `base_` the one at the root of the family, so they
// differ for an offset of an offset. The new node goes to the front of the parent's offsets.
offset_g_node::offset_g_node(g_node &parent, void *application, node_list &owner)
    : g_node(std::make_unique<offset_shape>(application, *parent.shape), owner), parent_(parent),
      base_(*parent.offset_base()) {
    parent.offsets.insert(parent.offsets.begin(), this);
}

// The parent's list is changed here, so the parent must still exist when an offset is destroyed.
offset_g_node::~offset_g_node() { std::erase(parent_.offsets, this); }

// ---- Planning ----

local_solve_code offset_g_node::classify_local_solve(g_node **out_node, link_stack *links_out, bool) {
    placement_variant = VARIANT_NONE;
    if (out_node)
        *out_node = this;
    if (status == NOT_RESOLVABLE)
        return LOCAL_NONE;
    // A held offset has no distance left to adjust, so it can be placed only when its links take
    // no freedom.
    if (is_plainly_fixed_or_frozen())
        return freedoms_taken_by_links() < 1 ? LOCAL_DIRECT : LOCAL_NONE;

    const link_stack placing = links_in_play(*this);
    // One unsuitable or flagged connection rules the offset out, and so do two within the family,
    // as each of them would prescribe the one distance.
    if (!std::ranges::all_of(placing, is_plain_distance) || any_connection_flagged(placing) ||
        std::ranges::count_if(placing, [](const link_end *end) { return stays_in_family(*end); }) > 1)
        return LOCAL_NONE;

    if (placing.empty() ||
        (placing.size() == 1 && (stays_in_family(*placing[0]) || prefers_own_distance(*placing[0])))) {
        // If the only connection shares a number that is still unknown and nothing else can supply
        // it, there is no value to place the offset by.
        if (!placing.empty() && has_unknown_value(*placing[0]->dimension()) &&
            links_cover_a_value_node(placing))
            return LOCAL_NONE;
        if (links_out)
            *links_out = placing;
        return LOCAL_DIRECT;
    }
    int value_linked = 0;
    return classify_as_group(*this, out_node, links_out, value_linked);
}

/// The offset of an open curve may not reach the other geometry at any distance, so its family rather moves;
/// but not when the base keeps a distance from that geometry itself.
bool offset_g_node::prefers_own_distance(const link_end &outside) const {
    if (!shape->is_bounded())
        return true;
    for (const link_end *end : base_.links.enabled())
        if (end->dimension()->measure_type() == GRX_DISTANCE &&
            end->far_node()->offset_base() == outside.far_node()->offset_base())
            return true;
    return false;
}

int offset_g_node::record_local_sides(bool *keeps_help) {
    const link_stack placing = links_in_play(*this);
    // Within the family the recorded side is already what `keep_distance_within_family` reads, so
    // no new one is recorded here.
    if (placing.empty() || stays_in_family(*placing[0]))
        return NO_ORIENTATION;
    return record_connection_side(*placing[0], keeps_help);
}

void offset_g_node::offer_neighbours(node_list &candidates) {
    g_node::offer_neighbours(candidates);
    // A base may leave the graph only after its offsets, so settling this one can make the body of
    // the base ready.
    refile_node(base_.rigid_body(), candidates);
}

// ---- Solving ----

placement_level offset_g_node::place_from_connections(bool) {
    placement_level level = base_.mode_word();
    for (const link_end *end : links_in_play(*this)) {
        const d_node &connection = *end->dimension();
        // This connection supplies the shared number instead of obeying it, so it must not set the
        // distance.
        if (gives_shared_value(connection))
            continue;
        if (!(stays_in_family(*end) ? keep_distance_within_family(*end) : reach_outside_geometry(*end)))
            return LEVEL_NOT_PLACED;
        // The result can be no better than the weakest geometry it was placed from, starting with
        // the base.
        level = std::min(level, end->far_node()->mode_word());
    }
    return limited_to(LEVEL_EXACT, level);
}

bool offset_g_node::keep_distance_within_family(const link_end &end) {
    const d_node &connection = *end.dimension();
    const std::optional<placement_target> target = connection.placement_value();
    if (!target)
        return false;
    // The recorded side is that of the second end, seen from the first.
    const bool is_outer = (connection.access->offset_side == SIDE_POSITIVE) != (connection.first_end == &end);
    shape->set_offset_distance(end.far_node()->shape->offset_distance() +
                               (is_outer ? target->value : -target->value));
    return true;
}

/// All offsets of a curve have the same normals, so along these the measure changes just as the distance
/// does, and one step is enough. At an end or a corner it takes a few.
bool offset_g_node::reach_outside_geometry(const link_end &end) {
    constexpr int most_steps = 8;
    const d_node &connection = *end.dimension();
    const std::optional<placement_target> target = connection.placement_value();
    if (!target)
        return false;
    const pair_move move{.first = connection.first_end_node()->shape.get(),
                         .second = connection.second_end_node()->shape.get(),
                         .value_object = end.connection()->value_access(),
                         .code = connection.chirality()};
    // Sets the distance as a side effect. A failed measurement becomes NAN, which passes through
    // the slope into the next distance and ends the loop at the range check.
    const auto miss_at = [&](double distance) {
        shape->set_offset_distance(distance);
        return measure_by_kind_pair(move).value_or(NAN) - target->value;
    };

    const transform start = shape->selected_transform();
    const double probe = 100.0 * linear_resolution();
    double distance = shape->offset_distance();
    for (int step = 0; step < most_steps; ++step) {
        // The probe is measured first so that the shape stands at `distance` itself, not beside
        // it, when the loop returns true.
        const double miss_beside = miss_at(distance + probe);
        const double miss = miss_at(distance);
        if (std::abs(miss) < (step == 0 ? zero_tolerance() : 0.1 * linear_resolution()))
            return true;
        // With distance 2, target 5 and measure 4 the miss is -1; a slope of 1 leads to distance
        // 3, a slope of -1 to distance 1. A slope such as 0.9996 is taken as exactly 1, so that
        // rounding in the difference does not spoil the step.
        double slope = (miss_beside - miss) / probe;
        if (constexpr double rounding = 1e-3; std::abs(std::abs(slope) - 1.0) < rounding)
            slope = std::copysign(1.0, slope);
        distance -= miss / slope;
        // Written as a negation so that NAN fails it too, as does the infinite distance that a
        // zero slope gives.
        if (!(std::abs(distance) <= current_context().largest_length))
            break;
    }
    // The trial distances have moved the shape, so a failure puts back the transform it started
    // with.
    shape->set_current_transform(start);
    return false;
}

} // namespace sketch_solver
