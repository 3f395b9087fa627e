// A dimension's construction, its ends, and what its type and the kinds of its ends say about it.

#include "engine/graph/d_node.h"

#include "engine/base/resolution_context.h"
#include "engine/graph/graph_contents.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/curves/offset_family.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/placement/sides/side_codes.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace sketch_solver {

namespace {

// Lengths change when a set is scaled and angles do not, so the callers use this to decide whether
// a set that can be scaled still fixes the measure.
bool measures_length(dimension_type_code type) { return type == GRX_DISTANCE || type == GRX_DISPLACEMENT; }

/// An ellipse moves with its centre only while nothing holds its rim.
bool follows_its_centre(const g_node &geometry) {
    return !geometry.is_ellipse_like() || only_concentric_links(geometry, false);
}

/// Another connection on `near` leads to what is identical to `far`, and fixes how the two meet.
bool has_companion_at(const d_node &dimension, const g_node &near, const g_node &far) {
    // Walks the enabled links of `near` itself, while the far side need only be in the same set as
    // `far`. A coincidence always counts. Between two lines an angle or a perpendicular counts
    // too, but a parallel does not, since it leaves their distance open.
    const bool between_lines = near.is_line() && far.is_line();
    for (const link_end *end : near.links.enabled()) {
        const d_node *other = end->dimension();
        if (other == &dimension || !end->far_node()->same_set(far))
            continue;
        if (other->type == GRX_COINCIDENT ||
            (between_lines && other->is_angular_type() && other->type != GRX_PARALLEL))
            return true;
    }
    return false;
}

} // namespace

bool is_angular_type(dimension_type_code type) {
    return type == GRX_ANGLE || type == GRX_PARALLEL || type == GRX_PERPENDICULAR;
}

// Types not listed, such as coincident, concentric or tangent, give false, so a new type that
// should count must be added here.
bool is_dimension_like(dimension_type_code type) {
    switch (type) {
    case GRX_DISTANCE:
    case GRX_ANGLE:
    case GRX_RADIUS:
    case GRX_IDENTICAL:
    case GRX_MAJOR_RADIUS:
    case GRX_MINOR_RADIUS:
    case GRX_DISPLACEMENT:
    case GRX_SPLINE_DERIV1:
    case GRX_SPLINE_DERIV2:
    case GRX_SPLINE_DERIV1_DIR:
    case GRX_SPLINE_DERIV1_LEN:
    case GRX_SPLINE_CURVATURE:
        return true;
    default:
        return false;
    }
}

// The order of the steps matters. The base gets no list, so the dimension stays out of sight while
// it is half built. The value access comes before `begin_evaluation`, which uses it, and the link
// ends exist before the ends are classified. `classify_ends` sets the flags before
// `compute_aspects` asks whether this is an identity.
d_node::d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second, node_list *owner,
               dimension_type_code dimension_type, void *application)
    : connector(nullptr, dimension_type), end_node_1(&first), end_node_2(&second) {
    access = make_value_access(application, std::move(record), type, first, second);
    // The qualified name picks the base version, whatever a derived class overrides. It calls
    // `access->init_flags()`, so `access` must already be set.
    connector::begin_evaluation();
    first_end = new link_end(this, first.links);
    // The second end is not stored in a member of its own: it is reached as the partner of
    // `first_end`, so the two must be paired before anything asks for it.
    first_end->pair_with(*new link_end(this, second.links));
    classify_ends();
    compute_aspects();

    // Only now, since the application may list its dimensions while it is asked for the help of this one.
    move_to_list(owner);
    // Makes up for the serial that the base constructor skipped because it was given no list. With
    // a null `owner` the serial stays 0.
    if (graph_contents *graph = owner_node())
        serial = graph->next_connection_serial();
}

d_node::d_node(g_node &first, g_node &second, node_list *owner, dimension_type_code dimension_type)
    : d_node(nullptr, first, second, owner, dimension_type) {}

// Assigns `flags` afresh, which drops all earlier flags. The offset flag must be set first,
// because `set_like_geometry_flag` reads it, and the test for D_POSITION_PAIR in turn asks whether
// the dimension is an identity. A distance between two lines gets D_POSITION_PAIR, a distance from
// a point to a line does not.
void d_node::classify_ends() {
    g_node &first = *first_end_node();
    g_node &second = *second_end_node();
    flags = same_offset_base(first, second) ? D_OFFSET_FAMILY : 0u;
    set_like_geometry_flag();
    if (is_identity_link() || type == GRX_CONCENTRIC || type == GRX_DISPLACEMENT ||
        (type == GRX_DISTANCE && first.is_line() && second.is_line()))
        flags |= D_POSITION_PAIR;
}

// A coincidence is an identity when both ends are of like kinds or belong to one offset family;
// otherwise one end merely lies on the other. The flag is cleared as well as set, so the method
// can run again after an end has changed. Other types keep their flag untouched.
void d_node::set_like_geometry_flag() {
    if (type != GRX_COINCIDENT)
        return;
    if (are_like_kinds(first_end_node()->kind(), second_end_node()->kind()) || has_flag(D_OFFSET_FAMILY))
        flags |= D_IDENTITY_LINK;
    else
        flags &= ~D_IDENTITY_LINK;
}

// Builds a bit mask with one bit per aspect that the two ends share. A parallel yields just the
// bit of ASPECT_DIRECTION. An identity of two circles yields the bits of identity, line distance
// and radius, and that of position if circles have a position kind.
void d_node::compute_aspects() {
    aspects = 0;
    const auto add_if = [this](bool condition, connection_aspect aspect) {
        if (condition)
            aspects |= 1u << aspect;
    };
    const connection_aspect own = pair_class();
    // ASPECT_NONE stands for no aspect and must not become a bit of the mask.
    add_if(own != ASPECT_NONE, own);
    if (own != ASPECT_IDENTITY)
        return;

    // Identical geometries share all that their kind has.
    const g_node &geometry = *first_end_node();
    add_if(true, ASPECT_LINE_DISTANCE);
    add_if(geometry.has_position_kind(), ASPECT_POSITION);
    add_if(geometry.is_ellipse_like(), ASPECT_DIRECTION);
    add_if(geometry.is_circle_kind(), ASPECT_RADIUS);
    add_if(geometry.kind() == GRX_ELLIPSE, ASPECT_MAJOR_RADIUS);
    add_if(geometry.kind() == GRX_ELLIPSE, ASPECT_MINOR_RADIUS);
}

// ---- Ends ----

g_node *d_node::other_end_node(const g_node *end) const {
    // Gives null when `end` is neither end, which callers use as a test for membership. If both
    // ends lie on the same node, the answer is that node.
    if (end == first_end_node())
        return second_end_node();
    return end == second_end_node() ? first_end_node() : nullptr;
}

// The order of the ends does not matter. If `other` does not touch the first end, its answer is
// null, which never equals the second end.
bool d_node::joins_same_nodes(const d_node &other) const {
    return other.other_end_node(first_end_node()) == second_end_node();
}

void d_node::disable_ends() {
    first_end->disable_link();
    second_end()->disable_link();
}

void d_node::enable_ends() {
    first_end->enable_link();
    second_end()->enable_link();
}

void d_node::move_first_end(g_node &target) { first_end->move_to_node(target); }

void d_node::move_second_end(g_node &target) { second_end()->move_to_node(target); }

// Moves at most one end: if both lie on `from`, only the first is moved. A node that is neither
// end changes nothing.
void d_node::move_end(const g_node &from, g_node &target) {
    if (first_end_node() == &from)
        move_first_end(target);
    else if (second_end_node() == &from)
        move_second_end(target);
}

void d_node::refresh_after_change(const g_node *old_node, g_node *new_node) {
    // The line of a direction stays the application's own: `distance_direction` looks up its copy.
    if (end_node_1 == old_node)
        end_node_1 = new_node;
    // Tested separately and not as an alternative, so that a dimension made twice on the same node
    // has both pointers replaced. These pointers name the geometry it was made on, and the link
    // ends are not touched.
    if (end_node_2 == old_node)
        end_node_2 = new_node;
}

// Follows the replacements to the last one, and answers the dimension itself when it was not
// replaced. The chain must never lead back to itself, or the loop would not end.
d_node *d_node::representative() {
    d_node *last = this;
    while (last->replaced_by)
        last = last->replaced_by;
    return last;
}

// ---- Classification ----

bool d_node::is_internal() const {
    const graph_contents *graph = owner_node();
    // A dimension on no list counts as internal, as does one on any list other than the
    // application's. `is_referenced` is the exact opposite and must stay so when either changes.
    return !graph || owner() != &graph->application_d_list;
}

bool d_node::is_referenced() const {
    const graph_contents *graph = owner_node();
    return graph && owner() == &graph->application_d_list;
}

int d_node::compare_to(const node &other) const {
    // The cast is unchecked, so `other` must be a `d_node`.
    const auto &theirs = static_cast<const d_node &>(other);
    // The order by type is descending: a type with code 2 compared with one with code 5 gives 1,
    // so it ranks as the greater. Within a type the first ends decide, and the second ends only
    // when the first are the same node.
    if (type != theirs.type)
        return type < theirs.type ? 1 : -1;
    if (first_end_node() == theirs.first_end_node())
        return second_end_node()->compare_to(*theirs.second_end_node());
    return first_end_node()->compare_to(*theirs.first_end_node());
}

// The qualification is needed because the member function hides the free function of the same
// name.
dimension_type_code d_node::measure_type() const { return sketch_solver::measure_type(type); }

bool d_node::is_angular_type() const { return sketch_solver::is_angular_type(type); }

bool d_node::is_pure_relation() const {
    return is_equal_radius_like() || is_parallel_or_coincident() || type == GRX_CONCENTRIC ||
           type == GRX_PERPENDICULAR || type == GRX_TANGENT;
}

bool d_node::is_concentric_like() const {
    return type == GRX_CONCENTRIC || type == GRX_DISPLACEMENT || type == GRX_SYMMETRIC_SPOKE ||
           type == GRX_PATTERN_SPOKE;
}

bool d_node::is_equal_radius_like() const {
    return type == GRX_EQUAL_RADIUS || type == GRX_EQUAL_MAJOR_RADIUS || type == GRX_EQUAL_MINOR_RADIUS;
}

// Asks for `measure_type()` and not `type`, so another type that is measured as a distance
// qualifies too. A dimension that computes its value from other geometry is left out, as it states
// no distance of its own.
bool d_node::is_line_pair_distance() const {
    return measure_type() == GRX_DISTANCE && first_end_node()->is_line() && second_end_node()->is_line() &&
           !computes_value();
}

// Known means that the value is no unknown: neither a variable of this dimension nor a value
// shared with others holds it.
bool d_node::is_known_line_distance() const {
    return is_line_pair_distance() && !value_end && !value_node_link();
}

// The kind of the first end decides which rule applies. For ellipse-like curves only membership of
// one offset family counts, so even a concentric pair of ellipses fails unless it has that flag.
bool d_node::is_parallel_like() const {
    const g_node &first = *first_end_node();
    if (first.is_ellipse_like())
        return has_flag(D_OFFSET_FAMILY);
    return first.is_simple_kind() && (type == GRX_CONCENTRIC || type == GRX_PARALLEL || is_identity_link());
}

bool d_node::simple_identity_or_concentric() const {
    const auto is_simple = [](const g_node *end) { return end->is_point_or_circle() || end->is_line(); };
    return (is_identity_link() || type == GRX_CONCENTRIC) && is_simple(first_end_node()) &&
           is_simple(second_end_node());
}

// Identity is tested before the type, because a coincidence has no case below. One that is no
// identity therefore ends at ASPECT_NONE, like a distance between a point and a line.
connection_aspect d_node::pair_class() const {
    if (is_identity_link())
        return ASPECT_IDENTITY;
    switch (type) {
    case GRX_CONCENTRIC:
        return ASPECT_POSITION;
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return ASPECT_DIRECTION;
    case GRX_EQUAL_RADIUS:
        return ASPECT_RADIUS;
    case GRX_EQUAL_MAJOR_RADIUS:
        return ASPECT_MAJOR_RADIUS;
    case GRX_EQUAL_MINOR_RADIUS:
        return ASPECT_MINOR_RADIUS;
    case GRX_DISTANCE:
        return first_end_node()->is_line() && second_end_node()->is_line() ? ASPECT_LINE_DISTANCE
                                                                           : ASPECT_NONE;
    default:
        return ASPECT_NONE;
    }
}

// Tells whether this dimension by itself ties its ends together in the sense of `variant`.
// `query_ends` asks instead whether the labels and sets of the ends already show them to be
// related.
bool d_node::query(group_variant variant) const {
    const g_node &first = *first_end_node();
    const g_node &second = *second_end_node();
    const bool has_curve_end = first.is_ellipse_like() || second.is_ellipse_like();
    switch (variant) {
    case VARIANT_CENTRE:
        // An ellipse is admitted here if only concentric links hold it, whereas
        // VARIANT_DISPLACEMENT refuses ellipse-like ends altogether.
        if (type == GRX_CONCENTRIC)
            return follows_its_centre(first) && follows_its_centre(second);
        return is_identity_link() && !has_curve_end;
    case VARIANT_IDENTITY:
        return is_identity_link();
    case VARIANT_DISPLACEMENT:
        return (type == GRX_CONCENTRIC || type == GRX_DISPLACEMENT || is_identity_link()) && !has_curve_end;
    case VARIANT_LINE_DISTANCE:
        return is_known_line_distance();
    case VARIANT_OFFSET:
        // An offset whose distance is an unknown does not hold the curves at a fixed distance,
        // hence the test of `value_end`.
        return has_flag(D_OFFSET_FAMILY) && !value_end;
    default:
        return false;
    }
}

ends_relation d_node::query_ends(group_variant variant) const {
    const g_node &first = *first_end_node();
    const g_node &second = *second_end_node();
    // Once an end has moved to a set node, it no longer stands for a single geometry with labels
    // to compare.
    if (first.is_set_node() || second.is_set_node())
        return ENDS_UNRELATED;

    const auto related_if = [](bool condition) { return condition ? ENDS_IN_ONE_GROUP : ENDS_UNRELATED; };
    switch (variant) {
    case VARIANT_CENTRE:
    case VARIANT_DISPLACEMENT:
        // Different position labels rule out a common centre, but not a displacement: the ends may
        // still keep a constant offset, so the answer is left open for that variant.
        if (!first.same_position_label(second))
            return variant == VARIANT_DISPLACEMENT ? ENDS_MAY_BE_DISPLACED : ENDS_UNRELATED;
        return related_if(follows_its_centre(first) && follows_its_centre(second));
    case VARIANT_IDENTITY:
        return related_if(first.same_set(second));
    case VARIANT_LINE_DISTANCE:
        return related_if(first.same_extra_label(second));
    case VARIANT_OFFSET:
        return related_if(has_flag(D_OFFSET_FAMILY));
    default:
        return ENDS_UNRELATED;
    }
}

bool d_node::acts_on_centre(const g_node &circle) const {
    return circle.is_circle_kind() && is_concentric_like();
}

// Counts a connection as settled when its ends were already determined without it, provided that
// it still takes part in solving.
bool d_node::is_settled() const {
    return !is_out_of_play() &&
           (state == BETWEEN_FIXED || state == BETWEEN_SET_MEMBERS || state == REDUNDANT);
}

d_node *d_node::twin_of_type(dimension_type_code twin_type) const {
    return find_connection_between(
        first_end_node()->links, second_end_node()->links,
        [&](const d_node &other) { return &other != this && other.type == twin_type; });
}

bool d_node::has_companion() const {
    const g_node &first = *first_end_node();
    const g_node &second = *second_end_node();
    // Circles do not take this shortcut: even within one set they need a further connection that
    // fixes how they meet.
    if (first.same_set(second) && !first.is_circle_kind())
        return true;
    // Both directions are searched, because a companion must hang on the very node whose links are
    // walked, while its other end may be on anything in the same set.
    return has_companion_at(*this, first, second) || has_companion_at(*this, second, first);
}

std::vector<d_node *> d_node::parallel_constraints() const {
    const g_node &second = *second_end_node();
    std::vector<d_node *> found;
    // Disabled links are walked too, unlike in `has_companion_at`, so constraints that are already
    // out of solving are found as well.
    for (const link_end *end : first_end_node()->links.all()) {
        d_node *other = end->dimension();
        if (other != this && other->is_constraint_like() && other->type != GRX_DEPENDENCE &&
            (end->far_node() == &second || end->far_node()->same_set(second)))
            found.push_back(other);
    }
    return found;
}

// A connection without a fixed value, or a displacement, never crosses. Ends in different sets
// always do; within one set only a circle can, when the help points lie on opposite sides.
bool d_node::crosses_sets() const {
    if (has_no_fixed_value() || type == GRX_DISPLACEMENT)
        return false;
    const g_node &first = *first_end_node();
    const g_node &second = *second_end_node();
    if (!first.same_set(second))
        return true;
    return first.is_circle_kind() && help_points_opposite(*first.shape, *second.shape, *access);
}

bool d_node::is_parallel_to(vector2 direction) const {
    // Prefers the first end and falls back on the second, which may be no line either, so the
    // choice is tested again below.
    const g_node *line = first_end_node()->is_line() ? first_end_node() : second_end_node();
    if (!line->is_line())
        return false;
    // An angular dimension on a line passes without a look at `direction`. Otherwise, for unit
    // vectors the cross product is the sine of the angle between them: it is near 0 for 0 and for
    // 180 degrees, so opposite directions count as parallel, and 1 in size at a right angle.
    return is_angular_type() ||
           std::abs(cross(line->shape->line_direction(), direction)) < angular_resolution();
}

bool d_node::is_failed_circle_link(const g_node &circle) const {
    // Besides the present ends, the geometry that the dimension was made on is accepted, since
    // solving may have moved the link ends elsewhere.
    const bool is_end = other_end_node(&circle) || &circle == end_node_1 || &circle == end_node_2;
    return type != GRX_CONCENTRIC && is_end && circle.is_circle_kind() && state >= NOT_CONSISTENT_DIMENSIONS;
}

// ---- Sets and fixed geometry ----

fixedness fixedness_of(std::initializer_list<const g_node *> geometries, bool rigid_sets_only) {
    const auto any = [&](auto predicate) { return std::ranges::any_of(geometries, predicate); };

    // Reads the first geometry without a test, so the list must not be empty. Its set serves as
    // the reference: if the others are in that same set, they are rigid among themselves and need
    // not be fixed at all.
    const g_node *set = (*geometries.begin())->containing_set(rigid_sets_only);
    if (set && !any([&](const g_node *member) { return member->containing_set(rigid_sets_only) != set; }))
        return any([](const g_node *member) { return member->fix_state == FIX_FROZEN; }) ? FIXEDNESS_FROZEN
                                                                                         : FIXEDNESS_ONE_SET;

    // Freedom is tested before frozenness, so one free geometry decides the matter: a frozen point
    // and a free one give FIXEDNESS_FREE, a frozen and a fixed one FIXEDNESS_FROZEN, and two fixed
    // ones FIXEDNESS_FIXED.
    if (any([](const g_node *geometry) { return geometry->effective_fix_state() == FIX_FREE; }))
        return FIXEDNESS_FREE;
    return any([](const g_node *geometry) { return geometry->effective_fix_state() == FIX_FROZEN; })
               ? FIXEDNESS_FROZEN
               : FIXEDNESS_FIXED;
}

fixedness d_node::fixedness_class() const {
    // An unknown value can adapt to whatever the geometry measures, so even fixed ends do not
    // decide it.
    if (value_end)
        return FIXEDNESS_FREE;
    // A directed distance also depends on the line that gives the direction, so that line must be
    // held just as the ends are.
    if (const g_node *line = distance_direction().line)
        return fixedness_of({first_end_node(), second_end_node(), line}, measures_length(type));
    return fixedness_of({first_end_node(), second_end_node()}, measures_length(type));
}

// Two ends on one plain node would also have equal holders, so the holder must be a set. Ends on
// the very same geometry are excluded.
bool d_node::ends_in_one_set() const {
    const g_node *holder = first_end->node_or_set();
    return holder->is_set_node() && holder == second_end()->node_or_set() &&
           first_end_node() != second_end_node();
}

bool d_node::computed_within_one_set() const { return computes_value() && ends_in_one_set(); }

bool d_node::within_one_set() const {
    // Scaling a set changes its lengths but not its angles, so a computed distance inside a
    // scalable set does not qualify, while a computed angle does.
    return computed_within_one_set() && !(measures_length(type) && first_end_node()->in_scalable_set());
}

// ---- Enquiries ----

std::vector<g_node *> d_node::g_of_d() const {
    std::vector<g_node *> geometries;
    // Starts from the geometry that the dimension was made on, not from the link ends, which may
    // have been moved during solving. Absent entries are null and are skipped.
    for (g_node *geometry : {end_node_1, end_node_2, distance_direction().line, third_geometry(),
                             pair_2_first(), pair_2_second()}) {
        g_node *original = geometry ? geometry->representative() : nullptr;
        // Comparing the representatives means that a geometry playing two roles, say as an end of
        // both pairs, is listed once, at its first place.
        if (original && !original->is_temporary() && !original->is_auxiliary_node() &&
            std::ranges::find(geometries, original) == geometries.end())
            geometries.push_back(original);
    }
    return geometries;
}

// ---- Shared values ----

value_node *d_node::value_node() const {
    const link_end *link = value_node_link();
    return link ? link->owner_node()->as_value_node() : nullptr;
}

int d_node::value_node_serial() const {
    // The namespace is spelled out because the member function `value_node` hides the type of that
    // name.
    const sketch_solver::value_node *shared = value_node();
    return shared ? shared->serial : 0;
}

// ---- Spokes ----

g_node *d_node::hub_first_geometry() const { return hub_of() ? hub_of()->end_1_geometry() : nullptr; }

// Like the other methods that ask the hub, this is harmless on a dimension that is no spoke: it
// gives null, or false where a truth value is asked for.
g_node *d_node::hub_second_geometry() const { return hub_of() ? hub_of()->end_2_geometry() : nullptr; }

g_node *d_node::hub_third_geometry() const { return hub_of() ? hub_of()->third_geometry() : nullptr; }

g_node *d_node::other_node_of(const g_node *end) const {
    return hub_of() ? hub_of()->other_end_geometry(end) : nullptr;
}

bool d_node::needs_direction_test() const { return hub_of() && hub_of()->relates_directions(); }

bool d_node::needs_position_test() const { return hub_of() && hub_of()->relates_positions(); }

// Passes a request on to the hub and hands back its answer. False may also mean that there is no
// hub, so it does not prove that a hub had nothing to release.
bool d_node::release_directions() { return hub_of() && hub_of()->release_directions(); }

bool d_node::release_positions() { return hub_of() && hub_of()->release_positions(); }

bool d_node::release_by_kind() { return hub_of() && hub_of()->release_by_kind(); }

} // namespace sketch_solver
