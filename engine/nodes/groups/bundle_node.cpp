/*
 * Solves two partners that mirror each other in an axis as one cluster. The constructor puts the
 * links in order, `take_over` records the sides that the closed forms need and retires nodes and
 * links, and `finish_solution` later places the first partner and remakes the second as its image.
 * When a dimension joins the partners, special cases move them both instead. Links that hold the
 * second partner are carried over to the first by reflecting far shapes, values and sides.
 * Planning and solving both read `links_` and `placing_count_`, so the order fixed at construction
 * has to stay as it is.
 */
#include "engine/nodes/groups/bundle_node.h"

#include "engine/graph/r_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/planning/local_solving.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/placement/cases/symmetric_pair_cases.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <numbers>

namespace sketch_solver {
namespace {

/// The closed forms for partners that a dimension joins.
enum class joined_case { none, distance, angle, two_distances, angle_and_point, distance_and_angle };

// Recording and placing both choose their form here, so a recorded side is read by the same form
// that produced it. For points joined by a distance, no outer link gives `distance` and an outer
// distance gives `two_distances`. For lines, a joining link that is no angle needs an angular
// outer link, since without one the direction stays open.
joined_case joined_case_of(const link_end &joining, const link_end *outer) {
    const bool is_angle = joining.dimension()->is_angular_type();
    // The pull of a drag is no distance that can be met.
    const bool outer_is_distance = outer && outer->dimension()->measure_type() == GRX_DISTANCE &&
                                   !outer->dimension()->always_satisfied();
    switch (joining.owner_node()->folded_kind()) {
    case GRX_POINT:
        if (joining.dimension()->measure_type() != GRX_DISTANCE)
            return joined_case::none;
        return !outer              ? joined_case::distance
               : outer_is_distance ? joined_case::two_distances
                                   : joined_case::none;
    case GRX_LINE:
        if (is_angle)
            return !outer              ? joined_case::angle
                   : outer_is_distance ? joined_case::angle_and_point
                                       : joined_case::none;
        return outer && outer->dimension()->is_angular_type() ? joined_case::distance_and_angle
                                                              : joined_case::none;
    default:
        return joined_case::none;
    }
}

// Leaves the value unset, which is enough for recording sides; placing goes through
// `valued_move_of`. `a_is_first` tells whether the partner's end is the first end of the
// connection, as the order of ends gives a side its meaning.
pair_move move_of(const link_end &end) {
    return {.first = end.owner_node()->shape.get(),
            .second = end.far_node()->shape.get(),
            .value_object = end.connection()->value_access(),
            .a_is_first = end.connection()->first_end == &end};
}

// Nothing when the dimension has no placement value at present, which callers have to tell apart
// from a value of zero.
std::optional<pair_move> valued_move_of(const link_end &end) {
    const auto target = end.dimension()->placement_value();
    if (!target)
        return std::nullopt;
    pair_move move = move_of(end);
    move.value = target->value;
    return move;
}

bool has_moved(const g_node &geometry) {
    return geometry.record_code() != DRAG_RECORD_NONE || !geometry.current_transform().is_full_identity();
}

void refile_unless_resolved(g_node &geometry, node_list &candidates) {
    if (geometry.status != RESOLVED)
        refile_node(&geometry, candidates);
}

} // namespace

bundle_node::bundle_node(const ptr_stack<link_end> &pair_links, hub_node &hub, node_list &resolved)
    : cluster_node(resolved), hub_(hub), first_(*hub.end_1_geometry()), second_(*hub.end_2_geometry()),
      axis_(*hub.third_geometry()) {
    for (link_end *end : pair_links) {
        // Only an equal radius between the two partners is set aside, because the symmetry itself
        // makes their radii equal. One that leads to an outside node stays among the placing
        // links.
        if (has_type(*end, GRX_EQUAL_RADIUS) && joins_partners(*end))
            equal_radius_link_ = end->dimension();
        else
            links_.push_back(end);
    }
    // Needs the complete `links_`, since the number of links decides whether an angle is implied.
    order_links();
}

void bundle_node::order_links() {
    const bool has_implied_angle = first_.is_line() && links_.size() == 3;
    // A line has two freedoms, direction and offset. With three links one angle already follows
    // from the others, so 3 - 1 = 2 links place the pair.
    placing_count_ = links_.size() - has_implied_angle;

    const auto is_angular = [](const link_end *end) { return end->dimension()->is_angular_type(); };
    for (link_end *&end : links_)
        if (joins_partners(*end) && !(has_implied_angle && is_angular(end)))
            std::swap(end, links_.front());

    if (!has_implied_angle)
        return;
    link_end **implied = nullptr;
    // Takes the first angle, but lets one that joins the partners replace it. With an outer angle,
    // an outer distance and a joining angle, the joining angle ends up last and the two outer
    // links place the pair.
    for (link_end *&end : links_)
        if (is_angular(end) && (!implied || joins_partners(*end)))
            implied = &end;
    if (implied)
        std::swap(*implied, links_.back());
}

bool bundle_node::joins_partners(const link_end &end) const {
    return end.far_node() == &first_ || end.far_node() == &second_;
}

bool bundle_node::radius_is_free() const {
    return first_.is_circle_kind() && first_.radius_freedoms() == 0 && second_.radius_freedoms() == 0;
}

int bundle_node::symmetry_side() const { return hub_.owner_d_node()->access->offset_side; }

symmetric_pair bundle_node::shapes() const {
    return {*first_.shape, *second_.shape, *axis_.shape, symmetry_side()};
}

// ---- Planning ----

bool bundle_node::take_over(node_list &candidates) {
    bool keeps_help = true;
    // Comes before any change to nodes and links, so a refusal leaves them as they were and the
    // caller can go on with something else.
    orientation = record_local_sides(&keeps_help);
    if (orientation == NOT_RECORDABLE)
        return false;

    if (equal_radius_link_)
        equal_radius_link_->retire(RESOLVED);
    // Both partners now belong to this cluster. Values on their radius links are settled here
    // because `apply_radius_values` will read them during solving.
    for (g_node *partner : {&first_, &second_}) {
        partner->mark_resolved_into(*owner());
        partner->orientation = PLACED_BY_GROUP;
        partner->group = this;
        for (const link_end *end : partner->radius_links.enabled())
            end->connection()->as_r_node()->settle_value_resolved();
        if (!keeps_help)
            partner->set_shape_flag(false);
    }
    hub_.mark_resolved_into(*owner());
    for (d_node *spoke : hub_.spokes)
        spoke->set_state(RESOLVED);
    disable_links();

    for (link_end *end : links_) {
        if (!keeps_help)
            end->connection()->access->set_help_mode(false);
        retire_placing_link(*end, RESOLVED);
    }
    // A second loop, so that no neighbour is refiled while one of these links has yet to be
    // retired.
    for (const link_end *end : links_) {
        end->connection()->refile_value_node(candidates);
        refile_unless_resolved(*far_body(*end), candidates);
    }
    // The axis is no far body of the placing links, so it is refiled separately.
    refile_unless_resolved(axis_, candidates);
    return true;
}

int bundle_node::record_local_sides(bool *keeps_help) {
    // The count is tested before `links_[0]` is read, as a pair without placing links has no such
    // entry; it ends in the default case below. A joined pair does not touch `keeps_help`, which
    // therefore stays true.
    if (placing_count_ > 0 && joins_partners(*links_[0]))
        return record_joined_pair();
    switch (placing_count_) {
    case 1:
        return record_entry_single_flagged(*this, *links_[0], keeps_help);
    case 2:
        return record_entry_pair_flagged(*this, first_, *links_[0], *links_[1], radius_is_free(), keeps_help);
    case 3:
        return record_entry_known_flagged(*this, first_, *links_[0], *links_[1], *links_[2], keeps_help);
    default:
        return NOT_RECORDABLE;
    }
}

int bundle_node::record_joined_pair() {
    const link_end *outer = placing_count_ == 2 ? links_[1] : nullptr;
    // The closed forms take one joining link and at most one outer link. A second link between the
    // partners is refused as well.
    if (placing_count_ > 2 || (outer && joins_partners(*outer)))
        return NOT_RECORDABLE;

    // Sides can be recorded from the drawn shapes without a value, so a missing one is no obstacle
    // here, unlike in `place_joined_pair`.
    const pair_move joining = valued_move_of(*links_[0]).value_or(move_of(*links_[0]));
    switch (joined_case_of(*links_[0], outer)) {
    case joined_case::distance:
        return side_symmetric_pair_distance(shapes(), joining);
    case joined_case::angle:
        return side_symmetric_pair_angle(shapes(), joining);
    case joined_case::two_distances:
        return side_symmetric_pair_two_distances(shapes(), joining, move_of(*outer));
    case joined_case::angle_and_point:
        return side_symmetric_pair_angle_and_point(shapes(), joining, move_of(*outer));
    case joined_case::distance_and_angle:
        return side_symmetric_pair_distance_angle(shapes(), joining, move_of(*outer));
    case joined_case::none:
        break;
    }
    return NOT_RECORDABLE;
}

// ---- Solving ----

bool bundle_node::finish_solution(const finish_options &options) {
    if (status != RESOLVED)
        return true;

    // A repeated solve leads from the drawing to here again, so what ends at rest has to take part too.
    const bool was_moved = has_moved(first_) || has_moved(second_);
    const placement_level level = place_from_connections(options.follow);
    // Both partners take the level, as the second is only as good as the first that it mirrors.
    first_.lower_mode_word(level);
    second_.lower_mode_word(level);
    // Comes before the exit on failure, so the spokes that `take_over` disabled are enabled again
    // in either case.
    mark_under_defined();
    if (level == LEVEL_NOT_PLACED)
        return false;
    // `was_moved` had to be read before placing, which changes the transforms. A partner that was
    // moved and is now back at rest still counts through it.
    if (options.refresh && (was_moved || has_moved(first_) || has_moved(second_)))
        mark_scale_dependent();
    return true;
}

placement_level bundle_node::place_from_connections(bool /*follow*/) {
    solve_geometry &first = *first_.shape;
    solve_geometry &second = *second_.shape;

    // What the links leave free stays where the partner that has been moved wants it.
    const bool first_rests = first.current_transform().is_identity(precision::loose);
    // Acts only when exactly one partner has moved: the resting one becomes the image of the
    // other. If `second` was dragged and `first` rests, `first` is remade, and the placement below
    // starts from where the drag led.
    if (first_rests != second.current_transform().is_identity(precision::loose))
        make_mirror_image(first_rests ? first : second, first_rests ? second : first, *axis_.shape,
                          symmetry_side());

    // Radii are settled before the links are met, because a distance to a circle may depend on its
    // radius.
    if (radius_is_free())
        make_equal_radius(second, first);
    else if (first_.is_circle_kind() && apply_radius_values() == LEVEL_NOT_PLACED)
        return LEVEL_NOT_PLACED;

    // Filled in only by `place_from_outside`. The joined cases move the partners directly and
    // leave it as constructed.
    transform motion;
    placement_level level = joins_partners(*links_[0]) ? place_joined_pair() : place_from_outside(motion);
    // The pair is placed no better than the nodes it is measured from, so the lowest level wins.
    // Joining links are left out because their far node is a partner, whose own level is only now
    // being found.
    for (int index = 0; index < placing_count_; ++index)
        if (!joins_partners(*links_[index]))
            level = std::min(level, links_[index]->far_node()->mode_word());
    if (level == LEVEL_NOT_PLACED)
        return LEVEL_NOT_PLACED;

    apply_current_transform(motion, first);
    // Repeated after every placement, since the links have moved only `first` or may have left a
    // small error between the two.
    make_mirror_image(second, first, *axis_.shape, symmetry_side());
    return level;
}

placement_level bundle_node::apply_radius_values() {
    // The partners share one radius, so a value on either serves both; the first partner's is
    // preferred. If neither has exactly one active value, the radii stay as they are and count as
    // exact.
    const link_list &radii = first_.radius_links.active() == 1 ? first_.radius_links : second_.radius_links;
    if (radii.active() != 1)
        return LEVEL_EXACT;
    const double radius = radii.first()->connection()->as_r_node()->value();
    // A radius too small to be told from zero gives no circle, and both shapes are left unchanged.
    if (!at_least_resolution(radius))
        return LEVEL_NOT_PLACED;
    first_.shape->set_circle_radius(radius);
    second_.shape->set_circle_radius(radius);
    return LEVEL_EXACT;
}

/// These cases move the partners themselves.
placement_level bundle_node::place_joined_pair() {
    const link_end *outer_link = placing_count_ == 2 ? links_[1] : nullptr;
    const std::optional<pair_move> joining = valued_move_of(*links_[0]);
    const std::optional<pair_move> outer = outer_link ? valued_move_of(*outer_link) : std::nullopt;
    // Every link in use needs its value here. An outer link without one fails the whole placement
    // rather than being ignored.
    if (!joining || (outer_link && !outer))
        return LEVEL_NOT_PLACED;

    switch (joined_case_of(*links_[0], outer_link)) {
    case joined_case::distance:
        // This is the one form that takes no recorded `orientation`; the others need it to choose
        // among their solutions.
        return place_symmetric_pair_distance(shapes(), *joining);
    case joined_case::angle:
        return place_symmetric_pair_angle(shapes(), *joining, orientation);
    case joined_case::two_distances:
        return place_symmetric_pair_two_distances(shapes(), *joining, *outer, orientation);
    case joined_case::angle_and_point:
        return place_symmetric_pair_angle_and_point(shapes(), *joining, *outer, orientation);
    case joined_case::distance_and_angle:
        return place_symmetric_pair_distance_angle(shapes(), *joining, *outer, orientation);
    case joined_case::none:
        break;
    }
    return LEVEL_NOT_PLACED;
}

placement_level bundle_node::place_from_outside(transform &motion) {
    if (placing_count_ == 1)
        return place_entry_single_flagged(*this, *links_[0], motion);
    if (placing_count_ == 2)
        return place_entry_pair_flagged(*this, first_, *links_[0], *links_[1], orientation, radius_is_free(),
                                        motion);
    // Three links remain as the only possibility, because `record_local_sides` turned down every
    // other count when the cluster was planned.
    return place_entry_known_flagged(*this, first_, *links_[0], *links_[1], *links_[2], orientation, motion);
}

void bundle_node::mark_under_defined() {
    if (status == RESOLVED)
        for (g_node *finished : std::initializer_list<g_node *>{this, &first_, &second_, &hub_})
            set_solve_state(*finished, UNDER_DEF);
    // Stands outside the condition, so the spokes are enabled whatever the status is.
    enable_links();
}

void bundle_node::disable_links() {
    for (d_node *spoke : hub_.spokes)
        spoke->disable_ends();
}

void bundle_node::enable_links() {
    for (d_node *spoke : hub_.spokes)
        spoke->enable_ends();
}

// ---- Carrying a link of the second partner over to the first ----

void bundle_node::map_far_shape(const link_end &end, solve_geometry &far_shape) const {
    // A link from the second partner to a shape holds exactly when the first has the same link to
    // the reflected shape. Links of the first partner are left alone.
    if (is_mirrored(end))
        reflect_in_line(far_shape, *axis_.shape);
}

bool bundle_node::map_far_value(const link_end &end, solve_geometry &far_shape, double &value) const {
    if (!is_mirrored(end))
        return false;
    map_far_shape(end, far_shape);

    // A mirror turns angles round and exchanges the sides of a line. A partner that points against the image
    // of the other exchanges its own sides once more.
    const g_node &partner = *end.owner_node();
    const d_node &connection = *end.dimension();
    const bool partner_is_reversed = symmetry_side() == SIDE_NEGATIVE;
    if (connection.measure_type() == GRX_ANGLE) {
        // A mirrored angle of 30 degrees becomes -30, or 180 - 30 = 150 when the partner points
        // against the image of the other. The result is false because no side has been flipped.
        value = partner_is_reversed ? std::numbers::pi - value : -value;
        return false;
    }
    const bool far_is_line = far_shape.kind == GRX_LINE;
    // Between two shapes that are not lines a distance has no side, so reflecting the far shape
    // was enough.
    if (!partner.is_line() && !far_is_line)
        return false;
    // Between two lines the side belongs to the one at the connection's first end; with a single
    // line it belongs to that line.
    const bool side_is_of_partner = partner.is_line() && (!far_is_line || connection.first_end == &end);
    // The mirror and the reversed direction each exchange the partner's sides, and the two
    // exchanges cancel.
    if (side_is_of_partner && partner_is_reversed)
        return false;
    // Changes the connection itself and not a copy; the result true tells the caller that this has
    // happened.
    flip_side(connection);
    return true;
}

void bundle_node::map_near_shape(const link_end &end, solve_geometry &near_shape) const {
    // Puts the first partner's shape in place of the second's, so that a mirrored link is solved
    // as if it held the first.
    if (is_mirrored(end))
        make_identical(near_shape, *first_.shape, SAME_LEFT);
}

void bundle_node::take_equal_radius(const g_node &known) {
    // Both partners take the radius from `known` directly, so they agree before the mirror image
    // is made.
    make_equal_radius(*first_.shape, *known.shape);
    make_equal_radius(*second_.shape, *known.shape);
}

// ---- Failure ----

void bundle_node::walk_not_changed(const not_changed_options &options) {
    mark_member_not_changed(first_, options);
    mark_member_not_changed(second_, options);
    hub_.lower_status(NOT_CHANGED);
    // Both partners are marked, but the walk goes on from the first alone; `walk_clear_mask`
    // starts from the same node.
    first_.walk_not_changed(options);
}

void bundle_node::walk_clear_mask(const visit_mark &mask) { first_.walk_clear_mask(mask); }

void bundle_node::spread_status_to_links(node_status failure) {
    // `links_` also holds the implied angle that places nothing, so the failure reaches that link
    // as well.
    link_stack ends;
    for (link_end *end : links_)
        ends.push(end);
    spread_link_status(ends, failure);
    first_.mark_not_consistent(false, failure);
    second_.mark_not_consistent(false, failure);
    set_solve_state(hub_, failure);
}

} // namespace sketch_solver
