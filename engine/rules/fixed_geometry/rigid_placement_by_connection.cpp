// What one connection, or two or three together, say about a geometry whose neighbours are known.

#include "engine/nodes/auxiliary/value_node.h"
#include "engine/placement/cases/free_circle_cases.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/drivers/side_recording.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/placement/geometry/kind_freedoms.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/fixed_geometry/rigid_placement.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace sketch_solver {

namespace {

// Points and circles have no direction to mirror. For them knows_bearing asks for the position
// instead, and place_by_symmetry uses up both parts of the hub in one move.
bool has_mirrored_direction(const g_node &geometry) { return geometry.is_kind(GRX_LINE, GRX_ELLIPSE); }

/// All that the angle part is about.
bool knows_bearing(const g_node &geometry) {
    return knows(geometry, has_mirrored_direction(geometry) ? KNOWN_DIRECTION : KNOWN_POSITION);
}

// Ellipses whose centre is known

struct semi_axis {
    known_aspect aspect;
    double length;
};

/// The axis that the connections or the known direction put the place of `far` on; none when neither.
std::optional<known_aspect> point_on_ellipse_axis(g_node &ellipse, g_node &far) {
    // A place on the centre itself lies on both axes and tells nothing about either.
    if (!lie_apart(ellipse, far))
        return std::nullopt;
    if (knows(ellipse, KNOWN_DIRECTION)) {
        // The cross product vanishes along the major axis and the dot product across it. With the
        // centre at (0, 0) and the axis (1, 0), a place at (3, 0) gives cross 0 and so the major
        // radius, and one at (0, 2) gives dot 0 and so the minor radius.
        const vector2 spoke = far.shape->position() - ellipse.shape->position(),
                      axis = ellipse.shape->direction();
        if (std::abs(cross(spoke, axis)) < linear_resolution())
            return KNOWN_MAJOR_RADIUS;
        if (std::abs(dot(spoke, axis)) < linear_resolution())
            return KNOWN_MINOR_RADIUS;
        return std::nullopt;
    }
    // Without a known direction the coordinates prove nothing, so the connections have to: a line
    // through both centre points that shares the direction class of the ellipse. The same label
    // means the major axis, a different one the minor.
    const g_node *line = figure().line_through(find_centre_point(far), find_centre_point(ellipse));
    if (!line || !share_direction_class(*line, ellipse))
        return std::nullopt;
    return line->same_direction_label(ellipse) ? KNOWN_MAJOR_RADIUS : KNOWN_MINOR_RADIUS;
}

/// The radius that a known point on an axis, or a known tangent across one, gives the ellipse.
std::optional<semi_axis> semi_axis_from(const link_end &end) {
    g_node &ellipse = *end.owner_node(), &far = *end.far_node();
    const double distance = distance_to_geometry(ellipse.shape->position(), *far.shape);
    // A tangent along one axis touches at the end of the other. With the centre at the origin and
    // the major axis along x, the tangent y = 2 gives a minor radius of 2.
    if (far.is_line() && end.type() == GRX_TANGENT && share_direction_class(far, ellipse))
        return semi_axis{far.same_direction_label(ellipse) ? KNOWN_MINOR_RADIUS : KNOWN_MAJOR_RADIUS,
                         distance};
    if (far.is_point() && end.type() == GRX_COINCIDENT)
        if (const std::optional<known_aspect> axis = point_on_ellipse_axis(ellipse, far))
            return semi_axis{*axis, distance};
    return std::nullopt;
}

double length_of(const g_node &ellipse, known_aspect axis) {
    return axis == KNOWN_MAJOR_RADIUS ? ellipse.shape->ellipse_major_radius()
                                      : ellipse.shape->ellipse_minor_radius();
}

// Placing from several contacts

/// How a contact holds a point, a line or a circle: two that hold it alike say much the same.
double likeness_gap(const link_end &one, const link_end &other, bool radius_is_free) {
    const g_node &geometry = *one.owner_node();
    const pair_move first = get_connection_key(one), second = get_connection_key(other);
    // For a line the gap is the cosine between its direction and the join of the two places it
    // touches. Points at (0, 0) and (4, 0) with a line along x give 1; a line square to the join
    // gives 0, as both contacts then hold it at nearly the same spot.
    if (geometry.is_line())
        return std::abs(dot(unit_vector(first.second->position() - second.second->position()),
                            geometry.shape->direction()));
    const auto normal = [place = geometry.shape->position()](const solve_geometry &far) {
        return far.kind == GRX_LINE ? far.direction().perpendicular() : unit_vector(far.position() - place);
    };
    // With a fixed radius, opposite normals are as bad as equal ones, since both hold the place
    // along one direction only. The cross product is 0 for either and 1 at right angles.
    if (!radius_is_free)
        return std::abs(cross(normal(*first.second), normal(*second.second)));
    const auto outwards = [&](const pair_move &key) {
        const vector2 along = normal(*key.second);
        return dot(along, contact_direction(key)) < 0.0 ? -along : along;
    };
    // With a free radius the side counts: equal normals give 0, but opposed ones give 2 and are
    // well apart, because together they fix the size.
    return (outwards(first) - outwards(second)).length();
}

/// Two contacts that are nearly alike leave two places close together, and a solve may well end in the other.
/// Where they are alike, or even one condition, both are one that is known only inexactly. What either would
/// imply is best solved for itself.
bool determine_place(std::span<link_end *const> links) {
    // For a circle of known radius at two lines this compares with the sine of their angle: 2
    // degrees gives about 0.035 and is refused, 3 degrees gives about 0.052 and passes.
    constexpr double alike = 0.05;
    for (auto one = links.begin(); one != links.end(); ++one)
        for (auto other = one + 1; other != links.end(); ++other)
            if (likeness_gap(**one, **other, links.size() == 3) < alike ||
                (links.size() == 2 &&
                 same_frame_feature(*(*one)->far_node()->shape, *(*other)->far_node()->shape)))
                return false;
    return true;
}

/// The choices of `count` of the first few links, in the order of their priority.
std::vector<small_array<link_end *, 3>> choices_of(const small_array<link_end *, 16> &links, int count) {
    constexpr int most_links = 5;
    std::vector<small_array<link_end *, 3>> choices;
    // A set bit stands for a chosen link. Two out of three links come as masks 3, 5 and 6, that is
    // links 0 and 1, 0 and 2, 1 and 2, so choices among the early links are tried first. The limit
    // of five keeps this to 31 masks.
    for (unsigned mask = 1; mask < 1u << std::min(links.size(), most_links); ++mask) {
        if (std::popcount(mask) != count)
            continue;
        choices.emplace_back();
        for (int index = 0; index < most_links; ++index)
            if (mask >> index & 1u)
                choices.back().push_back(links[index]);
    }
    return choices;
}

} // namespace

/// An incidence, a tangency or a settled shared distance to a known geometry, which has not been used.
bool rigid_placement::is_open_contact(const link_end &end) const {
    const d_node &connection = *end.dimension();
    // A shared distance counts only once settle_value_node has given its value node a number.
    // Identity links are left out because pass_aspects and gather_body deal with them.
    const bool is_contact = connection.is_shared_distance()
                                ? knows(*connection.value_node(), KNOWN_STEP_OR_VALUE)
                                : connection.type == GRX_TANGENT ||
                                      (connection.type == GRX_COINCIDENT && !connection.is_identity_link());
    // A held parameter is a condition of its own.
    return is_contact && end.is_enabled() && !used_.contains(&connection) &&
           is_fully_known(*end.far_node()) && !connection.has_flag(D_PARAMETER_NODES) &&
           !connection.has_flag(D_PARAMETER_LINKS);
}

void rigid_placement::use_part(hub_node &hub, hub_code part) {
    // The touch has to come first, since a first touch sets the number to 0 and would wipe the
    // part. A used part fails has_unused, so test_symmetry does not report as implied what the
    // placing rests on.
    touch(hub);
    hub.number |= part;
}

// place_node asks the same link again in every pass, so each branch checks for itself whether
// enough is known and leaves the body alone if not.
void rigid_placement::place_by_connection(link_end &end) {
    if (end.type() == GRX_SYMMETRIC_SPOKE)
        place_by_symmetry(end);
    else if (end.type() == GRX_SYMMETRY_AXIS_SPOKE)
        place_axis(end);
    else if (end.type() == GRX_PATTERN_SPOKE)
        place_by_pattern(end);
    else if (is_open_contact(end) && end.owner_node()->kind() == GRX_ELLIPSE)
        place_ellipse_by_contact(end);
    else if (is_open_contact(end))
        place_by_contact(end);
}

/// A line with its direction, or a circle with its centre, needs one contact more.
void rigid_placement::place_by_contact(link_end &end) {
    g_node &geometry = *end.owner_node();
    transform motion;
    // The direction leaves a line only its offset, and the centre leaves a circle only its radius,
    // so one contact completes either. Geometries that know less return here and wait for
    // place_by_several.
    if (geometry.is_line() && knows(geometry, KNOWN_DIRECTION)) {
        if (place_single(end, {}, motion) == LEVEL_NOT_PLACED)
            return;
    } else if (geometry.kind() == GRX_CIRCLE && knows(geometry, KNOWN_POSITION)) {
        const placing_link link(end, placement_request());
        // A contact that acts on the centre says nothing about the radius and cannot place the
        // rim.
        if (end.dimension()->acts_on_centre(geometry) ||
            move_to_distance_from(*geometry.shape, link.rim_move(*geometry.shape), motion) ==
                LEVEL_NOT_PLACED)
            return;
    } else {
        return;
    }
    apply_to_body(geometry, motion, KNOWN_IDENTITY);
    // Marked as used, the contact is no longer open, so test_connection will not take it for
    // implied.
    used_.insert(end.dimension());
}

void rigid_placement::place_ellipse_by_contact(link_end &end) {
    g_node &ellipse = *end.owner_node();
    const std::optional<semi_axis> axis = knows(ellipse, KNOWN_POSITION) ? semi_axis_from(end) : std::nullopt;
    // A radius that is already known is not set again; test_ellipse_contact compares it with this
    // contact afterwards.
    if (!axis || knows(ellipse, axis->aspect))
        return;
    // The motion carries the change of the radius, not its new length: from a major radius of 5 to
    // a point 7 away on that axis, offset_1 is 2.
    transform resize;
    (axis->aspect == KNOWN_MAJOR_RADIUS ? resize.offset_1 : resize.offset_2) =
        axis->length - length_of(ellipse, axis->aspect);
    apply_to_body(ellipse, resize, axis->aspect);
    used_.insert(end.dimension());
}

void rigid_placement::place_by_symmetry(link_end &spoke) {
    hub_node &hub = *spoke.dimension()->hub_of();
    g_node &geometry = *spoke.owner_node();
    const g_node &image = *spoke.other_node(), &axis = *hub.third_geometry();
    // The direction comes first, as a line needs it before its offset can be found below. Both
    // steps can succeed in one call.
    if (has_mirrored_direction(geometry) && !knows_bearing(geometry) && has_unused(hub, HUB_DIRECTIONS) &&
        knows_bearing(image) && knows_bearing(axis)) {
        transform turn;
        mirror_move(*geometry.shape, *image.shape, *axis.shape,
                    spoke.dimension()->relation_access()->offset_side, turn);
        apply_to_body(geometry, turn, KNOWN_DIRECTION);
        use_part(hub, HUB_DIRECTIONS);
    }

    // A line or an ellipse spends only the position part here, its direction being a matter of its
    // own. For the others both parts must still be unused, because the one move satisfies them
    // together.
    const hub_code needed = has_mirrored_direction(geometry) ? HUB_POSITIONS : HUB_POSITIONS_AND_DIRECTIONS;
    if (knows_place(geometry) || !has_unused(hub, needed) || !knows_place(image) || !is_fully_known(axis) ||
        (geometry.is_line() && !knows_bearing(geometry)))
        return;
    transform shift;
    move_to_mirror_position(*geometry.shape, *image.shape, *axis.shape, shift);
    apply_to_body(geometry, shift, geometry.is_line() ? KNOWN_OFFSET : KNOWN_POSITION);
    use_part(hub, needed);
}

void rigid_placement::place_axis(link_end &spoke) {
    hub_node &hub = *spoke.dimension()->hub_of();
    g_node &axis = *spoke.owner_node();
    const g_node &first = *hub.end_1_geometry(), &second = *hub.end_2_geometry();
    // Of two ellipses the centres say all about the axis, so that the directions are implied.
    const known_aspect telling = first.is_line() ? KNOWN_DIRECTION : KNOWN_POSITION;
    // An axis lies between the centres of two fixed ellipses, whichever way these are turned.
    const hub_code part = first.is_ellipse_like() ? HUB_POSITIONS : HUB_DIRECTIONS;
    // Two places that coincide have no join for the axis to stand across, so they cannot turn it.
    if (!knows_bearing(axis) && has_unused(hub, part) && knows(first, telling) && knows(second, telling) &&
        (first.is_line() || lie_apart(first, second))) {
        transform turn;
        turn_axis_between(*axis.shape, *first.shape, *second.shape,
                          spoke.dimension()->relation_access()->offset_side, turn);
        apply_to_body(axis, turn, KNOWN_DIRECTION);
        // For ellipses the turn rests on the position part, which is not marked yet: the shift
        // below still has to find it unused and marks it then.
        if (part == HUB_DIRECTIONS)
            use_part(hub, HUB_DIRECTIONS);
    }

    // A line is its own image in each of its normals.
    if (!knows_bearing(axis) || !has_unused(hub, HUB_POSITIONS) || !knows_place(first) ||
        !knows_place(second) || (first.is_line() && are_perpendicular(*first.shape, *axis.shape)))
        return;
    transform shift;
    shift_axis_between(*axis.shape, *first.shape, *second.shape, shift);
    apply_to_body(axis, shift, KNOWN_OFFSET);
    use_part(hub, HUB_POSITIONS);
}

void rigid_placement::place_by_several(const link_ends &links, findings &found) {
    g_node &geometry = *body_[0];
    // A line with its direction or a circle with its centre is left to place_by_contact, which
    // needs just one contact.
    const bool needs_place = geometry.is_line() ? !knows_bearing(geometry) : !knows_place(geometry);
    if (!needs_place || geometry.kind() == GRX_ELLIPSE)
        return;
    // Two contacts place a point, a line or a circle of known radius; a circle whose radius is
    // open needs a third.
    const int count = geometry.kind() == GRX_CIRCLE && !knows(geometry, KNOWN_RADIUS) ? 3 : 2;
    link_ends contacts;
    for (link_end *end : links)
        if (is_open_contact(*end) && !end->far_node()->is_ellipse_like() &&
            !(geometry.is_line() && end->far_node()->is_line()))
            contacts.push_back(end);
    if (contacts.size() < count)
        return;

    // The empty motion records the places of all members and fits them to the geometry before any
    // trial moves them. place_from can then go back by restoring the geometry alone and fitting
    // the others to it again.
    apply_to_body(geometry, {}, 0);
    for (const small_array<link_end *, 3> &choice : choices_of(contacts, count))
        if (place_from({choice.begin(), choice.end()}))
            return;
    // There were enough contacts, yet no choice gave a reliable place, so nothing found at this
    // geometry is pruned. place_node bars the body from further tries only if it had learnt
    // something in this visit.
    found.contradicted = true;
}

/// False, with the body where it was, when these links do not determine it.
bool rigid_placement::place_from(std::span<link_end *const> links) {
    // Saved before the side is recorded, and for every choice that is tried, including those that
    // fail later.
    for (const link_end *end : links)
        saved_sides_.emplace_back(end->connection()->value_access(), end->connection()->access->offset_side);

    g_node &geometry = *links[0]->owner_node();
    const int orientation = links.size() == 2
                                ? record_side_by_pair_class(*links[0], *links[1], {})
                                : record_side_from_three(geometry, *links[0], *links[1], *links[2], {});
    if (orientation == NOT_RECORDABLE)
        return false;
    transform motion;
    const placement_request request{.orientation = orientation};
    if ((links.size() == 2 ? place_pair(*links[0], *links[1], request, motion)
                           : place_from_three(geometry, *links[0], *links[1], *links[2], request, motion)) ==
        LEVEL_NOT_PLACED)
        return false;

    const transform before = geometry.shape->selected_transform();
    // Nothing is claimed yet. The tests below read the shapes where the trial has put them, so the
    // move has to come before them, and the knowledge only after they pass.
    apply_to_body(geometry, motion, 0);
    const auto holds = [](const link_end *end) { return end->connection()->check_satisfied(); };
    if (!std::ranges::all_of(links, holds) || !determine_place(links)) {
        geometry.shape->set_current_transform(before);
        apply_to_body(geometry, {}, 0);
        return false;
    }
    // The body already lies where it should; this call only adds the knowledge to each member.
    apply_to_body(geometry, {}, KNOWN_IDENTITY);
    for (const link_end *end : links)
        used_.insert(end->dimension());
    return true;
}

// Runs once placing is over, so contacts that served it are marked as used and only the spare ones
// are compared. A shared distance without a value cannot be tested yet; between two known
// geometries it supplies the value instead.
void rigid_placement::test_connection(link_end &end, findings &found) {
    d_node &connection = *end.dimension();
    const g_node &geometry = *end.owner_node();
    if (hub_node *hub = end.far_node()->as_symmetric_hub())
        test_symmetry(*hub, found);
    else if (connection.type == GRX_PATTERN_SPOKE)
        test_pattern_relation(*connection.hub_of(), found);
    else if (is_open_contact(end) && is_fully_known(geometry))
        found.note(connection, connection.check_satisfied());
    else if (is_open_contact(end) && geometry.kind() == GRX_ELLIPSE && knows_place(geometry))
        test_ellipse_contact(end, found);
    else if (connection.is_shared_distance() && is_fully_known(geometry) && is_fully_known(*end.far_node()))
        settle_value_node(connection);
}

void rigid_placement::test_symmetry(hub_node &hub, findings &found) const {
    const g_node &first = *hub.end_1_geometry(), &second = *hub.end_2_geometry(),
                 &axis = *hub.third_geometry();
    // The two parts are judged apart, so one can be released while the other stays because it was
    // used for placing.
    if (has_unused(hub, HUB_DIRECTIONS) && knows_bearing(first) && knows_bearing(second) &&
        knows_bearing(axis))
        found.note(hub, HUB_DIRECTIONS, directions_symmetric(*first.shape, *second.shape, *axis.shape));
    if (has_unused(hub, HUB_POSITIONS) && knows_place(first) && knows_place(second) && is_fully_known(axis))
        found.note(hub, HUB_POSITIONS, positions_symmetric(*first.shape, *second.shape, *axis.shape));

    // The places of two held curves have told the direction of their axis as well. What relates it to held
    // geometry serves nothing else.
    if (!(hub.number & HUB_POSITIONS) || !first.is_ellipse_like() || !first.is_held() || !second.is_held() ||
        !is_fully_known(axis) || !lie_apart(first, second))
        return;
    for (const link_end *end : axis.links.enabled())
        if (d_node &relation = *end->dimension();
            relation.has_aspect(ASPECT_DIRECTION) && end->far_node()->is_held())
            found.note(relation, relation.check_satisfied());
}

void rigid_placement::test_ellipse_contact(link_end &end, findings &found) {
    g_node &ellipse = *end.owner_node(), &far = *end.far_node();
    // A contact that measures a semi-axis ends here either way. If that radius is still unknown,
    // nothing can be said about the contact, and it is not noted.
    if (const std::optional<semi_axis> axis = semi_axis_from(end)) {
        if (knows(ellipse, axis->aspect))
            found.note(*end.dimension(),
                       std::abs(axis->length - length_of(ellipse, axis->aspect)) < linear_resolution());
        return;
    }
    const vector2 centre = ellipse.shape->position();
    if (end.type() == GRX_TANGENT && far.is_circle_kind()) {
        // Only a contact at the vertex is independent of the other radius.
        const std::optional<known_aspect> axis = point_on_ellipse_axis(ellipse, far);
        // At the vertex the centres lie one circle radius nearer or farther than the semi-axis.
        // With a semi-axis of 5 and a radius of 2, both 7 and 3 apart give a difference of 2. A
        // mismatch is no contradiction, as the circle may touch elsewhere, so only success is
        // noted.
        const double apart = (far.shape->position() - centre).length(), radius = far.shape->circle_radius();
        if (axis && knows(ellipse, *axis) && knows_bearing(ellipse) && end.connection()->check_satisfied() &&
            std::abs(std::abs(apart - length_of(ellipse, *axis)) - radius) < linear_resolution())
            found.note(*end.dimension(), true);
    } else if (end.type() == GRX_COINCIDENT) {
        // An ellipse through a point passes through the opposite one.
        for (const auto [point, on_ellipse] : few_points_on(ellipse)) {
            // The partner must itself stay: one already noted as implied cannot support this
            // contact. Points are opposite when their sum is twice the centre, as (3, 2) and (-1,
            // 0) are about (1, 1).
            if (is_open_contact(on_ellipse) && lie_apart(point, far) &&
                !found.implied.contains(on_ellipse.dimension()) &&
                (point.shape->position() + far.shape->position()).equals(2.0 * centre)) {
                // Marking the partner as used keeps it from being found implied by this contact in
                // turn, which would drop both.
                used_.insert(on_ellipse.dimension());
                return found.note(*end.dimension(), true);
            }
        }
    }
}

/// The first pair that is known gives the value to all that share it.
void rigid_placement::settle_value_node(d_node &distance) {
    value_node &shared = *distance.value_node();
    if (knows(shared, KNOWN_STEP_OR_VALUE) || !distance.is_fully_enabled() ||
        shared.value_links.active() > budget_)
        return;
    // Without a measure, or with a negative one, the node stays unsettled and another pair may
    // still give the value.
    const std::optional<double> measured = distance.measure(false);
    if (!measured || *measured < 0.0)
        return;
    touch(shared);
    // Status and value are overwritten below for the tests of the other pairs, and the destructor
    // puts them back.
    saved_values_.push_back({&shared, shared.status, shared.value});
    shared.number = KNOWN_STEP_OR_VALUE;
    shared.status = RESOLVED;
    shared.value = *measured;
    // The pair that gave the value agrees with it by construction, which proves nothing, so it
    // must not be counted as implied.
    used_.insert(&distance);
    budget_ -= shared.value_links.active();
    for (const link_end *link : shared.value_links.enabled()) {
        g_node &first = *link->dimension()->first_end_node(), &second = *link->dimension()->second_end_node();
        // With one end known, the other is woken because the distance has become a usable contact.
        // With both known, the second is woken so that place_node tests the pair against the
        // value.
        if (is_fully_known(first) || is_fully_known(second))
            wake(is_fully_known(first) ? second : first);
    }
}

} // namespace sketch_solver
