// The readiness of geometries that are placed together with their images. Two links that are each other's
// images say the same thing twice, so far geometries are compared through the mirror or along the row.

#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/patterns/pattern_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/rigid_ties.h"
#include "engine/nodes/planning/search_budget.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {
namespace {

// ---- Labels seen in a mirror: 0 when no geometry is known to be the image ----

bool is_own_image(const g_node &axis, int direction_label) {
    return direction_label == axis.direction_label || direction_label == -axis.direction_label;
}

int map_direction_label(const g_node &axis, int label) {
    for (const link_end *end : axis.links.enabled()) {
        if (!has_type(*end, GRX_SYMMETRY_AXIS_SPOKE))
            continue;
        const int first = end->dimension()->hub_first_geometry()->direction_label;
        const int second = end->dimension()->hub_second_geometry()->direction_label;
        if (first == label || first == -label)
            return first == label ? second : -second;
        if (second == label || second == -label)
            return second == label ? first : -first;
    }
    return 0;
}

int map_centre_label(const g_node &axis, int label) {
    bool lies_on_axis = false;
    for (const link_end *end : axis.links.enabled()) {
        lies_on_axis |= has_type(*end, GRX_COINCIDENT) && end->far_node()->centre_label == label;
        if (!has_type(*end, GRX_SYMMETRY_AXIS_SPOKE))
            continue;
        const int first = end->dimension()->hub_first_geometry()->centre_label;
        const int second = end->dimension()->hub_second_geometry()->centre_label;
        if (first == label || second == label)
            return first == label ? second : first;
    }
    return lies_on_axis ? label : 0;
}

/// The direction of a line, or the position of another geometry, followed from one image to the next.
class carried_label {
public:
    explicit carried_label(g_node &geometry)
        : is_direction_(geometry.is_line()), bearer_(&geometry), label_(label_of(geometry)) {}

    void map_label_through_axis(const g_node &axis) {
        if (label_ == 0 || (is_direction_ && is_own_image(axis, label_)))
            return;
        if (is_crowded(axis)) {
            // The spokes of the axis are too many to search; those of the geometry tell the same.
            bearer_ =
                bearer_ && !is_crowded(*bearer_) ? internal_link_between(*bearer_, axis, false) : nullptr;
            label_ = bearer_ ? label_of(*bearer_) : 0;
        } else {
            bearer_ = nullptr;
            label_ = is_direction_ ? map_direction_label(axis, label_) : map_centre_label(axis, label_);
        }
    }

    /// `steps` of a linear pattern leave a direction as it is. A position is known only where a relation
    /// leads on by just as many.
    void map_label_along_row(const pattern_node &row, int steps) {
        if (is_direction_ || label_ == 0)
            return;
        g_node *image = nullptr;
        if (bearer_ && !is_crowded(*bearer_))
            for (const link_end *end : bearer_->links.enabled())
                if (has_type(*end, GRX_PATTERN_SPOKE) && &pattern_of(*end->dimension()) == &row &&
                    spoke_multiplier(*end->dimension(), *bearer_) == steps)
                    image = end->other_node();
        bearer_ = image;
        label_ = image ? label_of(*image) : 0;
    }

    bool is_that_of(const g_node &geometry) const {
        return label_ != 0 && label_ == geometry.defining_label();
    }

private:
    static int label_of(const g_node &geometry) {
        if (geometry.is_line())
            return geometry.direction_label;
        return geometry.has_position_kind() ? geometry.centre_label : 0;
    }

    bool is_direction_;
    g_node *bearer_; ///< a geometry that carries the label, while one is known
    int label_;
};

// ---- Pairs ----

/// A link of a mirror pair. One between the two partners places them against the axis.
struct pair_link {
    const link_end *end;
    g_node *far;

    const d_node &connection() const { return *end->dimension(); }
};

/// Whether the far geometries are parallel or concentric once both links are carried to one partner.
bool mirror_alike(const pair_link &first, const pair_link &second, const g_node &axis) {
    if (first.end->owner_node()->same_set(*second.end->owner_node()))
        return first.far->same_class_for_kind(*second.far);
    if (first.far->folded_kind() != second.far->folded_kind())
        return false;

    const auto [searched, sought] =
        is_crowded(*first.far) ? std::pair(second.far, first.far) : std::pair(first.far, second.far);
    if (!is_crowded(*searched) && internal_link_joins(*searched, *sought, axis))
        return true;
    carried_label image(*searched);
    image.map_label_through_axis(axis);
    return image.is_that_of(*sought);
}

/// False when one line is known to cross the image of the other at right angles.
bool mirror_distinct_directions(const g_node &first, const g_node &second, const g_node &axis) {
    if (&first == &second || first.direction_label == 0 || second.direction_label == 0 ||
        axis.direction_label == 0)
        return false;
    return !(is_own_image(axis, first.direction_label) && first.opposite_direction_label(second));
}

class pair_judgement {
public:
    pair_judgement(g_node &geometry, const mirror_pair &pair)
        : geometry_(geometry), axis_(*pair.spoke->dimension()->hub_third_geometry()) {
        const g_node *image = pair.spoke->other_node();
        for (const link_end *end : pair.links.top_down()) {
            const bool joins_partners = end->far_node() == &geometry || end->far_node() == image;
            links_.push_back({end, joins_partners ? &axis_ : end->far_node()});
            touches_image_ |= joins_partners || end->owner_node() == image;
        }
    }

    local_readiness judge() const {
        // An image without links of its own is placed from its spoke alone.
        if (!touches_image_)
            return READINESS_NOT_LOCAL;
        switch (links_.size()) {
        case 1:
            return anything_waits() ? READINESS_FAR_WAITING : READINESS_READY;
        case 2:
            return from_two(links_[0], links_[1]);
        case 3:
            if (lies_beside_parallels())
                return READINESS_NOT_LOCAL;
            return !three_links_may_fail() || (!anything_waits() && everything_is_held())
                       ? READINESS_READY
                       : READINESS_FAR_UNKNOWN;
        default:
            return READINESS_READY;
        }
    }

private:
    bool anything_waits() const {
        return std::ranges::any_of(
                   links_, [](const pair_link &link) { return is_waiting(*link.far->rigid_body()); }) ||
               is_waiting(*axis_.rigid_body());
    }

    bool everything_is_held() const {
        return axis_.is_held() &&
               std::ranges::all_of(links_, [](const pair_link &link) { return link.far->is_held(); });
    }

    local_readiness from_two(const pair_link &first, const pair_link &second) const {
        // A line needs both the direction and the distance of one line; all else two different geometries.
        const bool far_are_lines = first.far->is_line() && second.far->is_line();
        if (mirror_alike(first, second, axis_) != (geometry_.is_line() && far_are_lines))
            return READINESS_NOT_LOCAL;
        if (has_unknown_value(first.connection()) || has_unknown_value(second.connection()))
            return READINESS_FAR_UNKNOWN;

        const local_readiness unsettled =
            unsettled_readiness(geometry_, *first.end, *second.end, *first.far, *second.far);
        if (first.connection().measure_type() != GRX_DISTANCE ||
            second.connection().measure_type() != GRX_DISTANCE)
            return anything_waits() ? unsettled : READINESS_READY;

        const rigid_ties ties = pair_rigid_ties(*first.end, *second.end, *first.far, *second.far, axis_);
        if (geometry_.is_point()) {
            if (ties.tie && ties.tie->type == GRX_TANGENT && first.connection().type == GRX_COINCIDENT &&
                second.connection().type == GRX_COINCIDENT)
                return READINESS_READY;
            if (far_are_lines && mirror_distinct_directions(*first.far, *second.far, axis_))
                return READINESS_FAR_UNKNOWN;
        }
        if ((first.far->is_held() && second.far->is_held()) || ties.settle(*first.far, *second.far))
            return anything_waits() ? READINESS_FAR_WAITING : READINESS_READY;
        return unsettled;
    }

    /// Whether the placement from three links depends on how the far geometries come to lie.
    bool three_links_may_fail() const {
        if (geometry_.is_line()) {
            const auto is_square = [](const pair_link &link) {
                return link.connection().type == GRX_PARALLEL || link.connection().type == GRX_PERPENDICULAR;
            };
            const auto is_angular = [](const pair_link &link) { return link.connection().is_angular_type(); };
            return std::ranges::count_if(links_, is_square) >= 2 &&
                   !std::ranges::all_of(links_, is_angular) && geometry_.same_direction_label(axis_);
        }
        return geometry_.is_circle_kind() && !mirror_alike(links_[0], links_[1], axis_) &&
               !mirror_alike(links_[1], links_[2], axis_) && !mirror_alike(links_[2], links_[0], axis_);
    }

    /// Two parallels on one side of a circle say the same of its rim: one of them has to follow the circle.
    bool lies_beside_parallels() const {
        const auto way_to_line = [this](const pair_link &link) {
            const g_node &circle = *link.end->owner_node();
            const vector2 centre = circle.shape->position();
            const vector2 way = project_point_on_line(centre, *link.far->shape) - centre;
            return &circle == &geometry_ ? way : mirror_in_line(way, *axis_.shape);
        };
        for (int index = 0; index < 3; ++index) {
            const pair_link &one = links_[index], &other = links_[(index + 1) % 3];
            if (!one.end->treats_node_as_point() && !other.end->treats_node_as_point() &&
                one.far->is_line() && mirror_alike(one, other, axis_) &&
                dot(way_to_line(one), way_to_line(other)) > 0.0)
                return true;
        }
        return false;
    }

    g_node &geometry_;
    g_node &axis_;
    small_array<pair_link, 4> links_;
    bool touches_image_ = false;
};

// ---- Chains ----

/// Whether the point is, or coincides with, one that may not move.
bool point_fixed_by_identity(g_node &point) {
    if (!point.is_point())
        return false;
    visited_set<g_node> identical;
    identical.insert(&point);
    for (int index = 0; index < identical.size(); ++index) {
        if (identical[index]->is_plainly_fixed_or_frozen())
            return true;
        for (const link_end *end : identical[index]->links.enabled())
            if (end->dimension()->is_identity_link() && end->partner_end()->is_enabled())
                identical.insert(end->far_node());
    }
    return false;
}

} // namespace

local_readiness pair_readiness(g_node &geometry) {
    const mirror_pair pair = pair_links(geometry, false);
    return pair.spoke ? pair_judgement(geometry, pair).judge() : READINESS_NOT_LOCAL;
}

local_readiness chain_readiness(g_node &geometry) {
    const spoke_chain chain = collect_chain_boundary(geometry, geometry.placement_variant);
    if (chain.leaving_links.size() != 2)
        return READINESS_NOT_LOCAL;
    g_node &placed = *chain.leaving_links[0]->owner_node();
    g_node &last = *chain.leaving_links[1]->owner_node();
    g_node &known_at_start = *chain.leaving_links[0]->far_node();
    g_node &known_at_end = *chain.leaving_links[1]->far_node();
    if (placed.same_label(last, geometry.placement_variant))
        return READINESS_NOT_LOCAL;

    carried_label carried(known_at_end);
    for (const link_end *end : chain.spokes.top_down()) {
        const d_node &spoke = *end->dimension();
        if (spoke.type == GRX_PATTERN_SPOKE)
            carried.map_label_along_row(pattern_of(spoke), -spoke_multiplier(spoke, *end->owner_node()));
        else
            carried.map_label_through_axis(*spoke.hub_third_geometry());
    }
    const bool same_kinds = known_at_start.folded_kind() == known_at_end.folded_kind();
    const bool alike = same_kinds && carried.is_that_of(known_at_start);

    if (placed.is_point()) {
        if (alike || point_fixed_by_identity(placed) || point_fixed_by_identity(last))
            return READINESS_NOT_LOCAL;
        if (same_kinds)
            return READINESS_FAR_UNKNOWN;
    } else if (placed.is_line()) {
        if (alike != (known_at_start.is_line() && known_at_end.is_line()))
            return READINESS_NOT_LOCAL;
    } else if (placed.is_circle_kind()) {
        const bool between_parallels = same_kinds && last.is_circle_kind() &&
                                       last.same_radius_label(placed) &&
                                       known_at_start.same_direction_label(known_at_end);
        if (alike || between_parallels || geometry.local_code == LOCAL_SPOKE_CHAIN_NO_CIRCLE)
            return READINESS_NOT_LOCAL;
    }
    return is_waiting(*known_at_start.rigid_body()) || is_waiting(*known_at_end.rigid_body())
               ? READINESS_FAR_UNKNOWN
               : READINESS_READY;
}

} // namespace sketch_solver
