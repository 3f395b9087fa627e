// Spreads the knowledge of images from the stated symmetries, along connections that leave no choice.

#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/base/abort_check.h"
#include "engine/base/drawn_difference.h"
#include "engine/graph/duplicate_connections.h"
#include "engine/nodes/planning/two_link_measure.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/connection_order.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/mirror_tests.h"
#include "engine/rules/symmetry/symmetric_pairs.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>

namespace sketch_solver {

namespace {

/// A geometry with thousands of ties is determined by its first few, if by any.
constexpr int most_ties = 8;

/// From a circle there is more than one distance. Lines are left to their directions.
bool is_plain_distance(const link_end &end) {
    return end.owner_node()->is_point() && end.far_node()->is_kind(GRX_POINT, GRX_LINE);
}

// The answer depends on the end asked: a distance between a point and a line counts from the point
// but not from the line.
bool is_mirrorable(const link_end &end) {
    const d_node &connection = *end.dimension();
    return connection.is_shared_distance()
               ? is_plain_distance(end)
               : is_incidence_type(connection.type) && help_sides_settled(connection);
}

/// A connection of a geometry, or of the centre of a circle, to something whose image is known.
struct image_tie {
    // Its owner is the geometry whose image is sought, or the centre of that circle.
    link_end *link;
    g_node *far_image;
    // Null until find_mirrored_link_pairs has found the connection; keys() must not be called
    // before that.
    link_end *image_link = nullptr; ///< the like connection of the geometry that may be the image

    dimension_type_code type() const { return link->type(); }
    g_node &near() const { return *link->owner_node(); }
    g_node &far() const { return *link->far_node(); }
    mirrored_keys keys() const { return {get_connection_key(*link), get_connection_key(*image_link)}; }
};

using image_ties = small_array<image_tie, most_ties>;

/// Other connections may make two geometries parallel or concentric without the labels knowing.
bool are_drawn_alike(const image_tie &one, const image_tie &other) {
    const g_node &first = one.far(), &second = other.far();
    if (first.is_line() && second.is_line())
        return std::abs(cross(first.shape->direction(), second.shape->direction())) < least_meant_difference;
    // A line and a circle, or anything with an ellipse, is never taken as alike.
    if (!first.is_point_or_circle() || !second.is_point_or_circle())
        return false;
    // Seen from a line there is no distance to a centre that could serve as a scale, so only fars
    // drawn in one place count as alike.
    if (one.near().is_line())
        return !lie_apart(first, second);
    return !are_drawn_apart(first, second, (place_of(first) - place_of(one.near())).length());
}

// Likeness is tested before touching, and at most one of the two is reported. What is known on
// either side of the axis is enough, because the images stand to each other as the originals do.
far_relation relation_of_fars(const image_tie &one, const image_tie &other) {
    const auto touch = [](g_node &first, g_node &second) {
        return is_or_was_linked(first, second,
                                first.is_point() || second.is_point() ? GRX_COINCIDENT : GRX_TANGENT);
    };
    const bool both_are_points = one.far().is_point() && other.far().is_point();
    if (one.far().same_set(other.far()) || one.far().same_class_for_kind(other.far()) ||
        one.far_image->same_class_for_kind(*other.far_image) || are_drawn_alike(one, other))
        return {.are_alike = true};
    // Two points or two lines cannot touch without being alike in place or direction, so they are
    // not asked.
    const bool may_touch = !both_are_points && !(one.far().is_line() && other.far().is_line());
    if (may_touch && (touch(one.far(), other.far()) || touch(*one.far_image, *other.far_image)))
        return {.touch = true};
    return {};
}

// Counts how much freedom the ties take away: a concentric tie fixes a centre and takes 2, any
// other takes 1. With 2 freedoms one concentric tie is enough, or two others that agree under the
// mirror. With 3, as for a circle of unknown radius, it takes a concentric tie and one at the rim,
// 2 + 1; two tangencies give only 2 and fail.
bool any_pair_determines(const image_ties &ties, const g_node &axis, int freedoms) {
    const auto taken = [](const image_tie &tie) { return tie.type() == GRX_CONCENTRIC ? 2 : 1; };
    for (int one = 0; one < ties.size(); ++one) {
        if (taken(ties[one]) == freedoms)
            return true;
        for (int other = 0; other < one; ++other) {
            const image_tie &a = ties[one], &b = ties[other];
            // Only the rim tells the radius.
            const auto is_at_rim = [&](const image_tie &tie) {
                return taken(tie) == 1 && tie.near().is_circle_kind();
            };
            if (taken(a) + taken(b) == freedoms && (freedoms == 2 || is_at_rim(a) || is_at_rim(b)) &&
                mirrored_pair_consistent(a.keys(), b.keys(), *axis.shape, relation_of_fars(a, b)))
                return true;
        }
    }
    return false;
}

/// A circle that touches something in a given point can still grow, with its centre on the normal there. That
/// the centre lies on this normal tells nothing new.
bool repeats_contact(const image_tie &centre, const image_tie &one, const image_tie &other) {
    const bool is_first_at_point = one.far().is_point();
    const g_node &point = (is_first_at_point ? one : other).far();
    const g_node &touched = (is_first_at_point ? other : one).far();
    // Only a tie of the centre to a line can repeat a contact, and the contact needs a point and
    // something that touches it.
    if (centre.near().is_circle_kind() || !centre.far().is_line() || !point.is_point() ||
        !relation_of_fars(one, other).touch)
        return false;
    // The normal of a line is known from the labels; for a curve it is taken from the drawing, as
    // the direction from the contact point to the centre.
    if (touched.is_line())
        return centre.far().opposite_direction_label(touched);
    const vector2 normal = place_of(centre.near()) - place_of(point);
    // Multiplying by the length of the normal makes this a limit on the angle, independent of the
    // size of the drawing.
    return std::abs(cross(normal, centre.far().shape->direction())) <
           least_meant_difference * normal.length();
}

/// Whether one of the three follows from the other two.
bool repeat_each_other(const image_tie &a, const image_tie &b, const image_tie &c) {
    return repeats_contact(a, b, c) || repeats_contact(b, c, a) || repeats_contact(c, a, b);
}

// Serves circles whose radius is not known to be equal, where three ties of one freedom each must
// fix centre and radius. The pointers run downwards, so each set of three is tried once.
bool any_triple_determines(const image_ties &ties, const g_node &axis) {
    for (const image_tie *a = ties.begin(); a != ties.end(); ++a)
        for (const image_tie *b = ties.begin(); b != a; ++b)
            for (const image_tie *c = ties.begin(); c != b; ++c) {
                // Only the first tie has its type tested, but the calls go round in a cycle, so
                // all three types and all three pairs of fars are covered.
                const auto is_plain = [](const image_tie *one, const image_tie *other) {
                    return one->type() != GRX_CONCENTRIC && !one->far().same_set(other->far());
                };
                if (is_plain(a, b) && is_plain(b, c) && is_plain(c, a) && !repeat_each_other(*a, *b, *c) &&
                    mirrored_triple_consistent(a->keys(), b->keys(), c->keys(), *axis.shape,
                                               relation_of_fars(*a, *b), relation_of_fars(*a, *c),
                                               relation_of_fars(*b, *c)))
                    return true;
            }
    return false;
}

/// Whether the gap between two parallel or concentric geometries gives both circles one radius.
bool gap_gives_radius(const image_tie &at_rim, const image_tie &other, const g_node &axis) {
    g_node &first = at_rim.far(), &second = other.far();
    if (!at_rim.near().is_circle_kind() || at_rim.type() == GRX_CONCENTRIC ||
        other.type() == GRX_CONCENTRIC || other.type() == GRX_DISTANCE || first.same_set(second) ||
        !first.same_class_for_kind(second) || (first.is_point() && second.is_point()))
        return false;
    // Between concentric circles of radius 20 and 30 a touching circle can have radius 5, or 25 if
    // it encloses the inner one. The radii are therefore equal only if each tie and its image
    // touch in the same way.
    if (!first.is_line())
        return circles_touch_alike(at_rim.keys()) && circles_touch_alike(other.keys());
    // A centre on a line has no side to compare, so the second test is needed only for a tie at
    // the rim.
    return near_sides_mirrored(at_rim.keys(), *axis.shape) &&
           (other.near().is_point() || near_sides_mirrored(other.keys(), *axis.shape));
}

// Works through a queue of geometries that may have an image in some axis. Each symmetry found
// gives the neighbours of its two members one more tie with a known image, so they are queued in
// turn, until nothing is left or an abort is asked for.
class image_search {
public:
    explicit image_search(graph_contents &graph) : mirrors_(graph) {}

    bool run() {
        mirrors_.for_each([this](const symmetry &known) { return take_note(known); });
        bool changed = false;
        for (; !waiting_.empty() && !check_abort(); waiting_.pop_front()) {
            const auto [geometry, axis] = waiting_.front();
            // The key is removed before the attempt, so that a geometry without enough ties now
            // can be offered again when another neighbour gets its image.
            offered_.erase({geometry->rigid_label, axis->rigid_label});
            // The image may have been found since the offer, for instance from the other member of
            // the pair, so this is asked again.
            changed |= lacks_image(*geometry, *axis) && symmetric_images(*geometry, *axis);
        }
        return changed;
    }

private:
    // Called for the symmetries present at the start and for those added later. It answers false
    // because taking note changes nothing in the graph.
    bool take_note(const symmetry &known) {
        if (known.first.is_line())
            mirrored_directions_.insert(direction_key(known.first, known.second, known.axis));
        for (g_node *member : {&known.first, &known.second})
            for (const link_end *link : outside_links(*member))
                if (is_mirrorable(*link->partner_end()))
                    offer(*link->far_node(), known.axis);
        return false;
    }

    void offer(g_node &geometry, g_node &axis) {
        // The bisector of a MIDPOINT has no more ties than it needs. With an image it would only carry
        // symmetries from one midpoint to the next, more than can be taken away again.
        if (geometry.is_temporary() && mirrors_.is_axis(geometry))
            return;
        // The key is inserted last, so a geometry refused for its kind or its known image leaves
        // no mark that would block a later offer.
        if (!geometry.is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE) || !lacks_image(geometry, axis) ||
            !offered_.insert({geometry.rigid_label, axis.rigid_label}).second)
            return;
        waiting_.emplace_back(&geometry, &axis);
        // The ties of a centre count for its circles too, as symmetric_images gathers both. The
        // inner call goes no deeper, since a circle is not a point.
        if (geometry.is_point())
            for (const auto [circle, link] :
                 few_neighbours(geometry, GRX_CONCENTRIC, &g_node::is_circle_kind))
                offer(circle, axis);
    }

    // A geometry on its own axis needs no second member, so it does not count as lacking one.
    bool lacks_image(g_node &geometry, const g_node &axis) const {
        return !mirrors_.image_of(geometry, axis) && !mirrors_.is_or_was_own_image(geometry, axis);
    }

    // Adds to what the list already holds. For a circle this runs a second time for the centre,
    // and the limit of 8 covers both together, with the ties of the circle itself coming first.
    // The size is tested before adding, since the list may be full on entry.
    void gather_ties(g_node &geometry, const g_node &axis, image_ties &ties) const {
        find_group_link(geometry, link_scope::enabled, std::numeric_limits<int>::max(), [&](link_end &end) {
            if (ties.size() < most_ties && is_mirrorable(end) && !end.far_node()->same_set(geometry))
                if (const mirror_image far_image = mirrors_.image_of(*end.far_node(), axis))
                    ties.push_back({&end, far_image.node});
            return ties.size() == most_ties;
        });
    }

    /// Those of the ties that `candidate` has to the images.
    static image_ties find_mirrored_link_pairs(const image_ties &ties, g_node &candidate) {
        image_ties mirrored;
        // Each tie is copied, because the link found belongs to this candidate only and the
        // gathered ties serve the next one as well.
        for (image_tie tie : ties) {
            // A tie that came from the centre of a circle must be matched at the centre of the
            // candidate. A candidate without a centre point loses such ties but keeps those at its
            // rim.
            g_node *near = tie.near().same_kind(candidate) ? &candidate : find_centre_point(candidate);
            const d_node &original = *tie.link->dimension();
            d_node *image = near ? find_duplicate(original, *near, *tie.far_image) : nullptr;
            // If both circles have the same centre point, its tie says nothing about a mirrored
            // pair. A different help choice would put the image in another of the possible places.
            if (!image || near->same_set(tie.near()) || !same_help_choice(original, *image))
                continue;
            tie.image_link =
                image->first_end_node()->same_set(*near) ? image->first_end : image->second_end();
            if (!is_mirrorable(*tie.image_link))
                continue;
            mirrored.push_back(tie);
        }
        return mirrored;
    }

    // An image must be tied to the images of the fars, so only their neighbours are looked at.
    // Ties of a centre point are left out for a circle, since they lead to points.
    ptr_stack<g_node> candidates(const g_node &geometry, const image_ties &ties) const {
        visited_set<g_node> found;
        const auto take = [&](const neighbours &tied) {
            for (const auto [candidate, link] : tied)
                if (candidate.same_kind(geometry) && !share_place(candidate, geometry))
                    found.insert(&candidate);
        };
        for (const image_tie &tie : ties)
            if (tie.near().same_kind(geometry))
                take(few_neighbours(*tie.far_image, tie.type()));
        // However crowded two curves are, few points lie on both.
        if (found.empty() && geometry.is_point() && ties.size() > 1 &&
            !ties[0].far().same_class_for_kind(ties[1].far()) && is_crowded(*ties[0].far_image))
            take(neighbours(*ties[0].far_image, ties[0].type()));
        return found.members();
    }

    // Labels settle it when both lines are parallel to the axis; otherwise a symmetry noted
    // earlier must have said it.
    bool lines_mirror_directions(const g_node &line, const g_node &image, const g_node &axis) const {
        return (line.same_direction_label(axis) && image.same_direction_label(axis)) ||
               mirrored_directions_.contains(direction_key(line, image, axis));
    }

    /// The ties leave more than one place where what they tie to touches: a board on two wheels touches them
    /// as the wall between two others does.
    static bool are_drawn_mirrored(const g_node &geometry, const g_node &image, const g_node &axis) {
        if (geometry.is_line()) {
            const vector2 mirrored = mirror_in_line(geometry.shape->direction(), *axis.shape);
            // For unit directions the limit of 0.5 allows 30 degrees of error, and the absolute
            // value ignores which way along the line a direction points.
            return std::abs(cross(mirrored, image.shape->direction())) < 0.5;
        }
        const vector2 mirrored = mirror_point_in_line(place_of(geometry), *axis.shape);
        const double between = (place_of(image) - place_of(geometry)).length();
        // With the axis at 0, a point at -10 is mirrored to 10. A candidate at 8 misses by 2, less
        // than half of the 18 between the two, and passes; one at 3 misses by 7, more than half of
        // 13, and is refused.
        return (mirrored - place_of(image)).length() < between / 2.0;
    }

    bool are_images(const g_node &geometry, const g_node &image, const g_node &axis,
                    const image_ties &ties) const {
        if (!are_drawn_mirrored(geometry, image, axis))
            return false;
        // With the directions settled a line can only shift sideways, so a single tie on the
        // mirrored side fixes it.
        if (geometry.is_line() && lines_mirror_directions(geometry, image, axis))
            return std::ranges::any_of(
                ties, [&](const image_tie &tie) { return swapped_sides_mirrored(tie.keys(), *axis.shape); });
        // Points, lines and circles of equal radius have two freedoms left; only a circle of
        // unknown radius needs a third tie.
        if (geometry.kind() != GRX_CIRCLE || geometry.same_radius_label(image))
            return any_pair_determines(ties, axis, 2);
        return any_pair_determines(ties, axis, 3) || any_triple_determines(ties, axis);
    }

    // Trades a touch of the image for an equal radius: once the gap has given both circles one
    // radius, the retired touch follows from that and the remaining tie. One trade ends the
    // search.
    bool equal_radius_images(g_node &circle, g_node &image, const g_node &axis, const image_ties &ties) {
        for (const image_tie &at_rim : ties)
            for (const image_tie &other : ties)
                if (!at_rim.image_link->dimension()->is_out_of_play() &&
                    gap_gives_radius(at_rim, other, axis) && mirrors_.relate(circle, GRX_EQUAL_RADIUS, image))
                    return at_rim.image_link->dimension()->retire(PRUNED);
        return false;
    }

    // Tries the candidates in turn and stops at the first that is proved an image, since a
    // geometry has one image in an axis. Where the proof fails, two circles may still get equal
    // radii.
    bool symmetric_images(g_node &geometry, g_node &axis) {
        image_ties ties;
        gather_ties(geometry, axis, ties);
        if (g_node *centre = geometry.is_circle_kind() ? find_centre_point(geometry) : nullptr)
            gather_ties(*centre, axis, ties);

        bool changed = false;
        for (g_node *candidate : candidates(geometry, ties)) {
            if (mirrors_.is_or_was_own_image(*candidate, axis))
                continue;
            const image_ties mirrored = find_mirrored_link_pairs(ties, *candidate);
            if (are_images(geometry, *candidate, axis, mirrored) &&
                mirrors_.add_symmetry_for_ties(geometry, *candidate, axis)) {
                // The new symmetry is noted at once, which queues the neighbours of both members
                // for this axis.
                take_note(*mirrors_.find(geometry, *candidate, axis));
                return true;
            }
            if (geometry.is_circle_kind())
                changed |= equal_radius_images(geometry, *candidate, axis, mirrored);
        }
        return changed;
    }

    mirror_map mirrors_;
    // Pairs of lines with the axis that mirrors their directions, filled by take_note and read by
    // lines_mirror_directions.
    label_set mirrored_directions_;
    std::deque<std::pair<g_node *, g_node *>> waiting_; ///< a geometry and an axis
    label_set offered_;                                 ///< the same, by their rigid labels
};

} // namespace

// The queue and the noted directions last for this one call; the next starts again from the
// symmetries in the graph.
bool rule_symmetric_circles(graph_contents &graph) { return image_search(graph).run(); }

} // namespace sketch_solver
