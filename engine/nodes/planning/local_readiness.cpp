// How soon a node that has a local solution should be taken out of the graph. A node is ready when the
// geometries that it is placed from will stand in a known relation, so that its placement is sure to exist
// if the sketch has a solution at all. Other nodes wait until nothing better is left.

#include "engine/base/drawn_difference.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/rigid_ties.h"
#include "engine/numeric/cluster/local_cluster.h"
#include "engine/placement/drivers/pattern_spokes.h"
#include "engine/placement/drivers/triangle_case.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>

namespace sketch_solver {
namespace {

using geometry_list = small_array<g_node *, 4>;

bool is_distance_like(const link_end &end) { return end.dimension()->measure_type() == GRX_DISTANCE; }

bool any_far_waiting(const link_stack &links) {
    return std::ranges::any_of(links, [](const link_end *end) { return is_waiting(*far_body(*end)); });
}

/// Adds what a link really depends on: its far node, or behind a midpoint hub the two other geometries.
void hub_dependents(const g_node &geometry, const link_end &end, geometry_list &dependents) {
    g_node *far = far_body(end);
    if (!far->is_midpoint_hub()) {
        dependents.push_back(far);
        return;
    }
    // If the geometry is itself an end of the hub, the other end and the third geometry remain; if
    // not, it depends on both ends. Two links thus yield at most four entries, the size given to
    // `geometry_list`.
    const hub_node &hub = *far->as_hub();
    g_node *other_end = hub.other_end_geometry(&geometry);
    dependents.push_back((other_end ? other_end : hub.end_1_geometry())->rigid_body());
    dependents.push_back((other_end ? hub.third_geometry() : hub.end_2_geometry())->rigid_body());
}

bool any_waiting(const geometry_list &geometries) {
    return std::ranges::any_of(geometries, [](g_node *geometry) { return is_waiting(*geometry); });
}

bool all_held_or_double_tied(const geometry_list &geometries) {
    // A held geometry passes at once; a loose one needs ties to two held ones. With A and B held,
    // a loose C tied to both passes, but tied to A alone it counts 1 and fails. A loose geometry
    // cannot be its own anchor, as an anchor has to be held.
    return std::ranges::all_of(geometries, [&](g_node *geometry) {
        const auto anchors = [&](g_node *other) {
            return other->is_held() && regions_are_tied(*geometry, *other);
        };
        return geometry->is_held() || std::ranges::count_if(geometries, anchors) >= 2;
    });
}

/// Whether two links to one curve meet it at different points.
bool distinct_curve_points(const link_end &first, const link_end &second) {
    // Only ellipse-like far geometries can pass. For other kinds the answer is false, so the
    // callers treat two links to one set as degenerate.
    const g_node &first_far = *first.far_node();
    const g_node &second_far = *second.far_node();
    return first_far.is_ellipse_like() && second_far.is_ellipse_like() &&
           first.connection()
               ->access->help_point(*first_far.shape)
               .differs(second.connection()->access->help_point(*second_far.shape));
}

/// Whether two links to like geometries touch the circle on different sides, as between two parallel lines.
bool branch_pair_distinct(const g_node &circle, const link_end &first, const link_end &second) {
    // An equal radius has no touch point, so no sides can clash. If neither link has chirality,
    // lying in different sets is what makes the pair distinct. With chirality on at least one
    // link, the touch points on the circle decide.
    const d_node &one = *first.dimension();
    const d_node &other = *second.dimension();
    if (one.type == GRX_EQUAL_RADIUS || other.type == GRX_EQUAL_RADIUS)
        return true;
    if (!one.chirality_flag() && !other.chirality_flag())
        return !first.far_node()->same_set(*second.far_node());
    return !touch_points_same_side(*circle.shape, *first.far_node()->shape, *second.far_node()->shape,
                                   *one.access, *other.access);
}

/// The readiness of one node, or of the group that it stands for, by the number of its placing links.
class readiness_procedure {
public:
    /// Without `strict`, whatever can be placed at all is ready.
    readiness_procedure(g_node &geometry, const link_stack &links_out, bool strict)
        : geometry_(geometry), strict_(strict) {
        // Links that do not place are dropped, so that `judge` counts the rest: a circle with an
        // equal radius, a concentric link and a tangency is judged from two links.
        for (link_end *end : links_out)
            if (!has_type(*end, GRX_EQUAL_RADIUS) && !has_type(*end, GRX_PARAMETER_LINK))
                links_.push(end);
    }

    local_readiness judge() const {
        switch (links_.size()) {
        case 0:
            return READINESS_READY;
        case 1:
            return from_one(*links_.get(0));
        case 2:
            return from_two(*links_.get(0), *links_.get(1));
        case 3:
            return from_three();
        case 4:
            return ready_unless(any_far_waiting(links_));
        default:
            // Five or more placing links are also beyond what `record_local_sides` accepts.
            return READINESS_NOT_LOCAL;
        }
    }

private:
    static local_readiness ready_unless(bool far_is_unknown) {
        return far_is_unknown ? READINESS_FAR_UNKNOWN : READINESS_READY;
    }

    bool is_group() const { return geometry_.local_code == LOCAL_GROUP; }
    bool acts_on_centre(const link_end &end) const { return end.point_like_toward_circle(geometry_); }

    bool chooses_radius() const {
        // A circle about to be split leaves its equal radii to a proxy, so its other links do not
        // choose the size. For a group, the variant decides.
        if (!geometry_.is_free_circle() || geometry_.local_code == LOCAL_SPLIT_PROXY)
            return false;
        return !is_group() || geometry_.free_circle_group_test(geometry_.placement_variant);
    }

    local_readiness from_one(const link_end &end) const {
        const d_node &connection = *end.dimension();
        // One link between two lines that is not angular leaves the direction open. This is
        // refused ahead of the strict test, so that the relaxed mode cannot make such a node
        // ready. `from_two` and `from_three` keep the same order.
        if (geometry_.is_line() && end.far_node()->is_line() && !connection.is_angular_type())
            return READINESS_NOT_LOCAL;
        if (!strict_)
            return READINESS_READY;

        // Asked before the waiting test, so that the point goes even while the circle itself is
        // waiting.
        if (marks_centre_of_loose_circle(end))
            return READINESS_AT_ONCE;
        geometry_list dependents;
        hub_dependents(geometry_, end, dependents);
        if (any_waiting(dependents))
            return READINESS_FAR_WAITING;
        if (geometry_.is_offset())
            return is_waiting(*geometry_.offset_base()) ? READINESS_FAR_WAITING : READINESS_READY;
        // The lines that an axis mirrors may hold it loosely.
        const bool is_sure = connection.type != GRX_SYMMETRY_AXIS_SPOKE;
        // A link that takes as many freedoms as the node has, such as 2 of 2, determines it
        // completely, and nothing is gained by waiting. With fewer the node is merely ready.
        return is_sure && connection.freedoms_taken == geometry_.freedoms ? READINESS_AT_ONCE
                                                                          : READINESS_READY;
    }

    /// Such a point follows the circle. If the circle were placed from it, what touches the circle would have
    /// to give it another size.
    bool marks_centre_of_loose_circle(const link_end &end) const {
        return geometry_.is_point() && has_type(end, GRX_CONCENTRIC) && end.far_node()->is_free_circle();
    }

    local_readiness from_two(const link_end &first, const link_end &second) const {
        if (is_degenerate(first, second))
            return READINESS_NOT_LOCAL;
        if (!strict_)
            return READINESS_READY;
        // An unknown value, a free circle in a group or a help point on the far side puts the node
        // off whether or not the far geometries are settled, so this is tested ahead of both
        // routes below.
        if (has_unknown_value(*first.dimension()) || has_unknown_value(*second.dimension()) ||
            (is_group() && geometry_.is_free_circle()) || touches_far_side(first, second))
            return READINESS_FAR_UNKNOWN;
        if (is_distance_like(first) && is_distance_like(second))
            return from_two_distances(first, second);

        // Both orders are tried, since either link may be the one to the centre.
        if (is_dragged_by_rim(first, second) || is_dragged_by_rim(second, first))
            return READINESS_AT_ONCE;
        geometry_list dependents;
        hub_dependents(geometry_, first, dependents);
        hub_dependents(geometry_, second, dependents);
        if (any_waiting(dependents))
            return unsettled(first, second);

        if (may_slide_out_of_reach(first, second) || may_slide_out_of_reach(second, first))
            return READINESS_FAR_UNKNOWN;
        const auto holds_middle = [](const link_end &end) { return has_type(end, GRX_MIDPOINT_SPOKE); };
        // A midpoint spoke beside a distance is sure only when the geometries behind the links
        // cannot shift against each other, so each of them must be held or tied to two held ones.
        const bool is_middle_at_distance = (is_distance_like(first) && holds_middle(second)) ||
                                           (is_distance_like(second) && holds_middle(first));
        return ready_unless(is_middle_at_distance && !all_held_or_double_tied(dependents));
    }

    /// A symmetry that has given up its positions holds a centre on a line through the other image. While
    /// that image is loose, the line may pass by the circle on which `distance` holds the centre.
    bool may_slide_out_of_reach(const link_end &spoke, const link_end &distance) const {
        // A symmetry that still tests positions gives more than a line to slide on, and a held
        // image keeps that line where it is. In both cases the node is not put off here.
        const d_node &symmetry = *spoke.dimension();
        return !geometry_.is_line() && symmetry.type == GRX_SYMMETRIC_SPOKE &&
               !symmetry.needs_position_test() && is_distance_like(distance) &&
               !distance.far_node()->is_line() && !spoke.other_node()->is_held();
    }

    local_readiness from_two_distances(const link_end &first, const link_end &second) const {
        const g_node &first_far = *first.far_node();
        const g_node &second_far = *second.far_node();
        const rigid_ties ties = rigid_ties_between(first, second);
        // The point in which two geometries touch.
        if (geometry_.is_point() && ties.tie && ties.tie->type == GRX_TANGENT &&
            has_type(first, GRX_COINCIDENT) && has_type(second, GRX_COINCIDENT))
            return READINESS_READY;
        // With fixed or settled far geometries only waiting has to be ruled out. Loose ones may
        // still move until the distances no longer meet: circles of radius 3 and 4 about centres
        // 10 apart have no common point.
        if ((first_far.is_plainly_fixed() && second_far.is_plainly_fixed()) ||
            ties.settle(first_far, second_far))
            return ready_unless(any_far_waiting(links_));
        return unsettled(first, second);
    }

    local_readiness unsettled(const link_end &first, const link_end &second) const {
        return unsettled_readiness(geometry_, first, second, *first.far_node(), *second.far_node());
    }

    /// The two links do not determine the geometry, whatever their values.
    bool is_degenerate(const link_end &first, const link_end &second) const {
        // `chooses_radius` is asked before the circle-kind test, so that a circle whose size is
        // open gets its own rules; other circles are treated like points. Kinds that match no test
        // are not called degenerate here.
        if (geometry_.is_line())
            return line_is_degenerate(first, second);
        if (chooses_radius())
            return free_circle_is_degenerate(first, second);
        if (geometry_.is_point() || geometry_.is_circle_kind())
            return position_is_degenerate(first, second);
        return false;
    }

    static bool line_is_degenerate(const link_end &first, const link_end &second) {
        const d_node &one = *first.dimension();
        const d_node &other = *second.dimension();
        // Two links of the same sort to far geometries of one class take the same freedom twice:
        // two angles to parallel lines leave the position open. An angle and a distance to the
        // same class pass this test, as they take different freedoms.
        if (first.far_node()->same_class_for_kind(*second.far_node()) &&
            one.is_angular_type() == other.is_angular_type())
            return true;
        const auto is_position_spoke = [](const d_node &connection) {
            return (connection.type == GRX_SYMMETRIC_SPOKE || connection.type == GRX_SYMMETRY_AXIS_SPOKE) &&
                   !connection.needs_direction_test();
        };
        const auto is_pattern_position = [](const d_node &connection) {
            return connection.type == GRX_PATTERN_SPOKE && !connection.needs_direction_test();
        };
        return (is_position_spoke(one) && is_position_spoke(other)) ||
               (is_pattern_position(one) && is_distance_like(second)) ||
               (is_pattern_position(other) && is_distance_like(first));
    }

    /// The direction label of the line along which a link lets a position slide, when it is a symmetry that
    /// has given up its positions; else 0.
    static int sliding_label_of_spoke(const link_end &end) {
        const d_node &connection = *end.dimension();
        if (connection.type != GRX_SYMMETRIC_SPOKE || connection.needs_position_test())
            return 0;
        // The images of a symmetry lie on a line at right angles to its axis, and the negated
        // label stands for that direction. An axis labelled 3 gives -3, which matches a far line
        // labelled -3.
        return -connection.hub_third_geometry()->direction_label;
    }

    static bool spoke_slides_along(const link_end &spoke, const link_end &other) {
        const int label = sliding_label_of_spoke(spoke);
        // The test for 0 is needed: two links that do not slide would both have the label 0 and
        // seem to match. A far line along the slide is degenerate because a distance from it says
        // nothing about the place along it.
        return label != 0 && (label == sliding_label_of_spoke(other) ||
                              (other.far_node()->is_line() && label == other.far_node()->direction_label));
    }

    static bool position_is_degenerate(const link_end &first, const link_end &second) {
        // The slide is tested both ways because either link may be the spoke. Two links to one set
        // still determine the position if they meet a curve at different points.
        return spoke_slides_along(first, second) || spoke_slides_along(second, first) ||
               first.far_node()->same_class_for_kind(*second.far_node()) ||
               (first.far_node()->same_set(*second.far_node()) && !distinct_curve_points(first, second));
    }

    bool free_circle_is_degenerate(const link_end &first, const link_end &second) const {
        const auto clashes = [&](const link_end &one, const link_end &other) {
            // A concentric link already fixes the centre, so a second link that acts on the centre
            // leaves the size open.
            return (one.dimension()->is_concentric_like() && acts_on_centre(other)) ||
                   (has_type(one, GRX_SYMMETRIC_SPOKE) && is_distance_like(other));
        };
        if (clashes(first, second) || clashes(second, first))
            return true;
        // Past this test both links act alike, either on the centre or on the rim, which is why
        // asking `first` is enough below.
        if (acts_on_centre(first) != acts_on_centre(second))
            return false;
        if (first.far_node()->same_class_for_kind(*second.far_node()))
            return acts_on_centre(first) || !branch_pair_distinct(geometry_, first, second);
        return first.far_node()->same_set(*second.far_node()) && !distinct_curve_points(first, second);
    }

    /// A circle's help point lies on the side that is turned away from the far geometry.
    bool touches_far_side(const link_end &first, const link_end &second) const {
        const solve_geometry &circle = *geometry_.shape;
        const auto has_help = [&](const link_end &end) { return end.connection()->access->has_help(circle); };
        const link_end *helped = acts_on_centre(first) && has_help(second)   ? &second
                                 : acts_on_centre(second) && has_help(first) ? &first
                                                                             : nullptr;
        if (!helped)
            return false;
        const vector2 centre = circle.position();
        const vector2 help = helped->connection()->access->help_point(circle);
        const std::optional<vector2> foot = closest_point(centre, *helped->far_node()->shape);
        // With the centre at (0, 0), the help point at (5, 0) and the foot at (-8, 0), the product
        // is -40 and the circle touches on the far side. A missing foot or a product near zero
        // gives the same answer, so an undecided side also puts the node off.
        return !foot || dot(help - centre, *foot - centre) < linear_resolution();
    }

    /// A circle about one point and through another that is being dragged.
    bool is_dragged_by_rim(const link_end &centre, const link_end &rim) const {
        const g_node &rim_point = *rim.far_node();
        return geometry_.is_circle_kind() && has_type(centre, GRX_CONCENTRIC) &&
               has_type(rim, GRX_COINCIDENT) && centre.far_node()->is_point() && rim_point.is_point() &&
               rim_point.record_code() != DRAG_RECORD_NONE;
    }

    local_readiness from_three() const {
        if (geometry_.kind() == GRX_ELLIPSE)
            return ready_unless(strict_ && any_far_waiting(links_));
        if (!geometry_.is_point() && !geometry_.is_circle_kind())
            return READINESS_NOT_LOCAL;
        if (triple_is_degenerate() ||
            triangle_case(geometry_, *links_.get(0), *links_.get(1), *links_.get(2)))
            return READINESS_NOT_LOCAL;
        // The refusals above hold in both modes. Strict mode also demands that the far geometries
        // are rigid among themselves, since three links to loose ones may have no common solution.
        return ready_unless(strict_ && (any_far_waiting(links_) || !far_triangle_is_rigid()));
    }

    bool triple_is_degenerate() const {
        int alike_pairs = 0;
        // The pairs are 0-1, 1-2 and 2-0. One pair of like rim links that is not distinct is
        // enough to refuse. Otherwise it takes three alike pairs, or three links on the centre,
        // which leave the size open.
        for (int index = 0; index < 3; ++index) {
            const link_end &one = *links_.get(index);
            const link_end &other = *links_.get((index + 1) % 3);
            if (!one.far_node()->same_class_for_kind(*other.far_node()))
                continue;
            ++alike_pairs;
            if (!acts_on_centre(one) && !acts_on_centre(other) &&
                !branch_pair_distinct(geometry_, one, other))
                return true;
        }
        return alike_pairs == 3 ||
               std::ranges::all_of(links_, [&](link_end *end) { return acts_on_centre(*end); });
    }

    /// Every two of the three far geometries are both held or tied to each other.
    bool far_triangle_is_rigid() const {
        for (int index = 0; index < 3; ++index) {
            const link_end &one = *links_.get(index);
            const link_end &other = *links_.get((index + 1) % 3);
            // Two held geometries need no tie, for neither can move against the other. A pair with
            // a loose member must be tied.
            if (!(one.far_node()->is_held() && other.far_node()->is_held()) &&
                !regions_are_tied(*far_body(one), *far_body(other)))
                return false;
        }
        return true;
    }

    g_node &geometry_;
    bool strict_;
    link_stack links_;
};

local_readiness cluster_readiness(g_node &geometry, bool strict) {
    // The cluster is solved on trial, before `place_locally` has put one parallel link in place of
    // the angular ones; the flag is set for line clusters alone. In strict mode an accepted trial
    // still yields only READINESS_FAR_UNKNOWN, because the far geometries are not examined here.
    const bool keep_first_angular = geometry.local_code == LOCAL_LINE_CLUSTER;
    if (local_cluster(&geometry).solve(&geometry.measure, keep_first_angular) != analysis_result::accepted)
        return READINESS_NOT_LOCAL;
    return strict ? READINESS_FAR_UNKNOWN : READINESS_READY;
}

} // namespace

local_readiness unsettled_readiness(const g_node &geometry, const link_end &first, const link_end &second,
                                    const g_node &first_far, const g_node &second_far) {
    // These placements exist however the far geometries come to lie.
    const bool is_line_through_two = geometry.is_line() && has_type(first, GRX_COINCIDENT) &&
                                     has_type(second, GRX_COINCIDENT) &&
                                     first.owner_node()->same_set(*second.owner_node());
    const bool always_exists = (first_far.is_line() && second_far.is_line()) || is_line_through_two ||
                               first.dimension()->is_angular_type() || second.dimension()->is_angular_type();
    // A placement that always exists has only to wait for its far geometries, which
    // READINESS_FAR_WAITING tells. Otherwise it may turn out that there is none.
    return always_exists ? READINESS_FAR_WAITING : READINESS_FAR_UNKNOWN;
}

local_readiness g_node::local_solve(g_node **out_node, bool allow_centre_split) {
    // A node inside a set is not placed on its own. Further down, `allow_centre_split` also serves
    // as the strict mode, so a caller that permits the split asks for sure placements as well.
    if (containing_set())
        return READINESS_NOT_LOCAL;

    link_stack links_out;
    local_code = classify_local_solve(out_node, &links_out, allow_centre_split);
    // The null test comes first, so `out_node` is followed only if it was given. The code is then
    // recorded on the node to be placed too, because `readiness_procedure` reads it from there.
    g_node &placed = out_node && local_code != LOCAL_NONE ? **out_node : *this;
    placed.local_code = local_code;

    switch (local_code) {
    case LOCAL_NONE:
        return READINESS_NOT_LOCAL;
    case LOCAL_LINE_CLUSTER:
    case LOCAL_CLUSTER:
        return cluster_readiness(*this, allow_centre_split);
    case LOCAL_SYMMETRIC_PAIR:
        return pair_readiness(placed);
    case LOCAL_SPOKE_CHAIN:
    case LOCAL_SPOKE_CHAIN_NO_CIRCLE:
        return chain_readiness(placed);
    case LOCAL_SPLIT_CENTRE:
    case LOCAL_SPLIT_ELLIPSE_RADII:
    case LOCAL_DEPENDENCE:
        return READINESS_READY;
    default:
        // A line or curve that is split this way is taken without further judgement. A circle goes
        // on to be judged by the links that are left to it.
        if (local_code == LOCAL_SPLIT_PROXY && (is_line() || is_parametric_or_spline()))
            return READINESS_READY;
        return readiness_procedure(placed, links_out, allow_centre_split).judge();
    }
}

} // namespace sketch_solver
