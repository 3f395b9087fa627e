// Which kind of local solution a node admits, judged by counting the freedoms that its links take.

#include "engine/graph/variables/v_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/planning/curve_classification.h"
#include "engine/nodes/planning/link_census.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/numeric/cluster/local_cluster.h"
#include "engine/placement/drivers/connection_queries.h"

namespace sketch_solver {
namespace {

bool takes_freedoms(const link_end &end) {
    const d_node &connection = *end.dimension();
    return !connection.is_out_of_play() && connection.freedoms_taken > 0;
}

void bring_taking_links_forward(const g_node &geometry) {
    const link_stack links = copy_of_links(geometry);
    for (link_end *end : links.top_down()) {
        if (takes_freedoms(*end)) {
            end->disable_link();
            end->enable_link();
        }
    }
}

/// Stops at the first link that does, so that a fixed line with thousands of dimensions is cheap to ask.
/// Where thousands of relations to other fixed geometry stand before those, they are passed only once.
bool links_take_freedoms(const g_node &geometry) {
    int passed = 0;
    for (const link_end *end : geometry.links.enabled()) {
        if (takes_freedoms(*end)) {
            if (passed > local_search_limit)
                bring_taking_links_forward(geometry);
            return true;
        }
        ++passed;
    }
    return geometry.radius_freedoms() > 0;
}

/// A point from two pairs of equal distances lies on two bisectors, which must not be the same line.
bool shared_distances_cross(const link_stack &links) {
    if (links.size() < 4)
        return false;
    const auto paired = match_shared_distance_pairs({links.get(0), links.get(1), links.get(2), links.get(3)});
    if (!paired)
        return false;

    const value_node *first_value = (*paired)[0]->dimension()->value_node();
    const value_node *second_value = (*paired)[2]->dimension()->value_node();
    if (first_value == second_value || first_value->value_links.active() != 2 ||
        second_value->value_links.active() != 2)
        return false;

    const auto far = [&](int index) -> const g_node & { return *(*paired)[index]->far_node(); };
    const auto alike = [&](int one, int other) { return far(one).same_class_for_kind(far(other)); };
    if (!far(0).same_kind(far(1)) || !far(2).same_kind(far(3)))
        return false;
    return !(alike(0, 2) && alike(1, 3)) && !(alike(0, 3) && alike(1, 2));
}

/// A free circle that touches too many curves has no closed form. Where a contact is held at its place on the
/// curve, that is a condition of its own.
local_solve_code classify_placeable_circle(const g_node &circle) {
    if (circle.radius_freedoms_taken() != 0 || circle.freedoms_taken_by_links() < 2)
        return LOCAL_DIRECT;
    int curves = 0;
    for (const link_end *end : circle.links.enabled())
        curves += !has_type(*end, GRX_PARAMETER_LINK) && end->far_node()->is_ellipse_like();
    const int links = circle.links.active();
    return (links == 2 && curves > 1) || (links == 3 && curves > 0) ? LOCAL_CLUSTER : LOCAL_DIRECT;
}

/// The classification of one free node. The tests on the links themselves, as opposed to their counts, are
/// made only for a caller who asks for the links.
class classification {
public:
    classification(g_node &geometry, g_node **out_node, link_stack *links_out)
        : geometry_(geometry), out_node_(out_node), links_(links_out), census_(geometry) {
        if (links_)
            for (link_end *end : geometry.links.enabled())
                links_->push(end);
    }

    local_solve_code decide(bool allow_centre_split) {
        if (census_.own_dependence || census_.unresolvable > 0 || (links_ && any_connection_flagged(*links_)))
            return LOCAL_NONE;
        if (census_.value_linked > 1 && links_ && links_share_an_equation(*links_))
            return LOCAL_NONE;

        if (has_unresolved_offset(geometry_))
            return classify_as_group(geometry_, out_node_, links_, census_.value_linked);
        if (geometry_.kind() == GRX_ELLIPSE || geometry_.is_parametric_or_spline()) {
            const auto code = geometry_.kind() == GRX_ELLIPSE ? classify_ellipse(geometry_)
                                                              : classify_curve(geometry_, census_);
            return code ? *code : last_resorts();
        }
        if (census_.own_parameter_links > 0)
            return LOCAL_NONE;

        if (const auto code = by_own_links(allow_centre_split))
            return *code;
        if (classify_as_group(geometry_, out_node_, links_, census_.value_linked) == LOCAL_GROUP)
            return LOCAL_GROUP;
        return last_resorts();
    }

private:
    /// No answer when the node cannot be placed alone.
    std::optional<local_solve_code> by_own_links(bool allow_centre_split) {
        const int radius_taken = census_.radius_taken + census_.equal_radius;
        if (geometry_.is_circle_kind() && !radius_is_simple(radius_taken)) {
            if (census_.position_taken < 1 || census_.position_taken > census_.base_freedoms)
                return std::nullopt;
            return unless_value_is_open(LOCAL_SPLIT_PROXY);
        }
        if (census_.angular > census_.direction_freedoms && census_.position_taken == census_.base_freedoms)
            return unless_value_is_open(LOCAL_SPLIT_PROXY);

        if (links_fit(radius_taken)) {
            if (value_is_open())
                return last_resorts();
            if (!links_ || !is_like_pair(geometry_, *links_, VARIANT_NONE))
                return geometry_.is_circle_kind() ? classify_placeable_circle(geometry_) : LOCAL_DIRECT;
        }

        // The links on the rim settle exactly the radius, so all the others can go to a separate centre. At a
        // cut more links may come back, as the tangency of two rollers on a drum, which then must find the
        // circle itself.
        const int rim_taken = census_.position_taken - census_.point_taken;
        if (allow_centre_split && geometry_.kind() == GRX_CIRCLE &&
            rim_taken == census_.size_values - radius_taken && !geometry_.find_computed_distance())
            return LOCAL_SPLIT_CENTRE;

        if (geometry_.is_point() && census_.position_taken == 4 && census_.value_linked == 4 &&
            (!links_ || shared_distances_cross(*links_)))
            return LOCAL_DIRECT;
        return std::nullopt;
    }

    bool links_fit(int radius_taken) const {
        return census_.position_taken + census_.angular + radius_taken <= census_.freedoms &&
               census_.angular <= census_.direction_freedoms && radius_taken <= census_.size_values &&
               (!geometry_.is_circle_kind() || census_.point_taken <= census_.base_freedoms);
    }

    /// The radius of a circle is free, or given by one condition that a closed form can use.
    bool radius_is_simple(int radius_taken) const {
        if (radius_taken > census_.size_values)
            return false;
        return census_.radius_taken == 0 ||
               !geometry_.radius_links.first()->connection()->needs_numeric_solving;
    }

    bool value_is_open() const {
        return census_.value_linked > 0 && links_ && links_cover_a_value_node(*links_);
    }

    local_solve_code unless_value_is_open(local_solve_code code) {
        return value_is_open() ? last_resorts() : code;
    }

    local_solve_code last_resorts() {
        const local_solve_code code = classify_by_spokes(geometry_, out_node_);
        if (code != LOCAL_NONE)
            return code;
        return census_.value_linked > 0 || is_worth_a_cluster() ? classify_as_cluster() : LOCAL_NONE;
    }

    /// With known values, numeric solving can add something to the closed forms only for curves.
    bool is_worth_a_cluster() const {
        return (geometry_.kind() == GRX_ELLIPSE || geometry_.is_parametric_or_spline()) &&
               geometry_.freedoms_taken_by_links() <= geometry_.freedoms;
    }

    local_solve_code classify_as_cluster() const {
        if (!local_group_within_budget(geometry_,
                                       geometry_.is_line() ? VARIANT_LINE_DISTANCE : VARIANT_IDENTITY))
            return LOCAL_NONE;
        switch (local_cluster(&geometry_).classify()) {
        case local_cluster_class::solvable:
            return LOCAL_CLUSTER;
        case local_cluster_class::solvable_with_first_angle:
            return LOCAL_LINE_CLUSTER;
        case local_cluster_class::unsolvable:
            break;
        }
        return LOCAL_NONE;
    }

    g_node &geometry_;
    g_node **out_node_;
    link_stack *links_;
    link_census census_;
};

/// Whether the spoke holds its geometry on a line that is parallel to the far line of `distance`.
bool bisector_is_parallel_to(const d_node &spoke, const link_end &distance) {
    const g_node &line = *distance.far_node();
    const g_node &first_end = *spoke.hub_first_geometry();
    return line.is_line() && first_end.is_line() && line.same_direction_label(first_end) &&
           line.same_direction_label(*spoke.hub_second_geometry());
}

bool say_the_same(const link_end &first, const link_end &second) {
    const dimension_type_code first_type = first.dimension()->measure_type();
    const dimension_type_code second_type = second.dimension()->measure_type();
    if (first_type == GRX_DISTANCE && second_type == GRX_DISTANCE)
        return first.far_node()->same_class_for_kind(*second.far_node()) ||
               (first.far_node()->is_ellipse_like() &&
                first.far_node()->offset_base() == second.far_node()->offset_base());
    if (first_type == GRX_MIDPOINT_SPOKE && second_type == GRX_DISTANCE)
        return bisector_is_parallel_to(*first.dimension(), second);
    if (first_type == GRX_DISTANCE && second_type == GRX_MIDPOINT_SPOKE)
        return bisector_is_parallel_to(*second.dimension(), first);
    if (first_type == GRX_MIDPOINT_SPOKE && second_type == GRX_MIDPOINT_SPOKE)
        return static_cast<const midpoint_hub_node *>(first.far_node())
            ->same_line_ends(*static_cast<const midpoint_hub_node *>(second.far_node()));
    return false;
}

} // namespace

bool is_like_pair(g_node &geometry, const link_stack &links, group_variant variant) {
    if (links.size() != 2 || !say_the_same(*links[0], *links[1]))
        return false;
    // A free radius gives the second link something to determine.
    switch (variant) {
    case VARIANT_NONE:
        return geometry.is_point() || geometry.is_line() ||
               (geometry.is_circle_kind() && !geometry.is_free_circle());
    case VARIANT_CENTRE:
    case VARIANT_IDENTITY:
        return !geometry.free_circle_group_test(variant);
    default:
        return true;
    }
}

local_solve_code g_node::classify_local_solve(g_node **out_node, ptr_stack<link_end> *links_out,
                                              bool allow_centre_split) {
    placement_variant = VARIANT_NONE;
    if (g_node *set = containing_set())
        return set->classify_local_solve(out_node, nullptr, true);
    if (out_node)
        *out_node = this;

    if (status == NOT_RESOLVABLE || term_links.active() > 0 || spline_has_links())
        return LOCAL_NONE;
    if (is_plainly_fixed_or_frozen())
        return links_take_freedoms(*this) || has_unresolved_offset(*this) ? LOCAL_NONE : LOCAL_DIRECT;
    if (has_held_offset(*this) || !search_budget(*this).spend_on(*this))
        return LOCAL_NONE;
    return classification(*this, out_node, links_out).decide(allow_centre_split);
}

} // namespace sketch_solver
