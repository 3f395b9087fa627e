/*
 * Walks the symmetries of a mirror_map and looks for geometry joined by the same type of incidence
 * to both members of a pair, which the axis must then map onto itself. relate_own_images passes
 * the pairs to one self_symmetric_geometry, which walks the ties of one member and looks each up
 * on the other. A point or curve found this way gets its centre put on the axis; a line is made
 * identical with the axis or perpendicular to it. Drawn sides, stated angles and fixed directions
 * are tested before the graph is touched.
 */
#include "engine/rules/symmetry/own_images.h"

#include "engine/base/abort_check.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/identity/turns_of_lines.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/mirror_tests.h"
#include "engine/rules/symmetry/symmetric_pairs.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace sketch_solver {

namespace {

/// Otherwise what is tied to both members need not be symmetric.
bool has_two_members(const mirror_map &mirrors, const symmetry &pair) {
    // A member that lies on the axis is its own partner, so a tie to both members would be one tie
    // counted twice.
    return !share_place(pair.first, pair.second) && !mirrors.is_or_was_own_image(pair.first, pair.axis) &&
           !mirrors.is_or_was_own_image(pair.second, pair.axis) &&
           (pair.first.is_line() || lie_apart(pair.first, pair.second));
}

// One object serves a whole pass, so that directions found for one pair are still known for the
// next. It holds the mirror_map by reference, and the map must outlive it.
class self_symmetric_geometry {
public:
    explicit self_symmetric_geometry(mirror_map &mirrors)
        : mirrors_(mirrors), fixed_(mirrors.graph().unknown_list) {}

    bool relate_shared_incidences(const symmetry &given) {
        if (!has_two_members(mirrors_, given))
            return false;
        // Walking the member with fewer links keeps this cheap: with 3 links against 500 there are
        // 3 lookups, not 500. The symmetry is the same read from either member.
        const symmetry pair = is_more_crowded(given.first, given.second) ? given.reversed() : given;
        bool changed = false;
        for (link_end *link : outside_links(pair.first)) {
            const dimension_type_code type = link->type();
            g_node &tied = *link->far_node();
            // Something concentric with both members would give them one centre, so such a tie
            // cannot belong to a true pair.
            if (!is_incidence_type(type) || type == GRX_CONCENTRIC || tied.same_set(pair.second) ||
                is_known_own_image(tied, pair))
                continue;
            if (const link_end *image = find_link_into_set(tied, pair.second, type))
                changed |= relate(pair, tied,
                                  {get_connection_key(*link->partner_end()), get_connection_key(*image)});
        }
        return changed;
    }

private:
    /// Its ties can be pruned only once, so one of two axes that may be the same is enough.
    bool is_known_own_image(const g_node &tied, const symmetry &pair) const {
        return mirrors_.is_or_was_own_image(tied, pair.axis) ||
               std::ranges::any_of(mirrors_.of(pair.first), [&](const symmetry &other) {
                   return other.second.same_set(pair.second) &&
                          mirrors_.is_or_was_own_image(tied, other.axis);
               });
    }

    bool relate(const symmetry &pair, g_node &tied, const mirrored_keys &ties) {
        // What touches one line twice may lie anywhere.
        if (pair.first.is_line() && are_one_across(pair, place_of(tied), fixed_))
            return false;
        // Ties to both members are not enough for a curve. With circles of radius 5 centred at -20
        // and 20, a circle of radius 20 centred at 5 touches the first from outside and encloses
        // the second, yet its centre is off the axis at 0.
        const bool is_admissible =
            pair_sides_admissible(*pair.first.shape, *pair.second.shape, *tied.shape, *pair.axis.shape);
        if (tied.is_point())
            return is_admissible && mirrors_.put_centre_on(tied, pair.axis);
        if (tied.is_line())
            return is_admissible && relate_line(pair, tied);
        // A slanted ellipse is not mapped onto itself even with its centre on the axis, so its
        // labels must already make it parallel or perpendicular to the axis.
        if (!tied.is_circle_kind() && !(tied.kind() == GRX_ELLIPSE && share_direction_class(tied, pair.axis)))
            return false;
        // The axis of a chord passes through the centre.
        return (is_admissible || pair.first.is_point() || has_second_mirrored_tie(pair, tied, ties)) &&
               mirrors_.put_centre_on(tied, pair.axis);
    }

    bool relate_line(const symmetry &pair, g_node &line) {
        if (angle_fixed_to_axis(line, pair.axis))
            return false;
        const bool is_the_axis = line.same_direction_label(pair.axis);
        const g_node *anchor = fixed_direction_anchor(line);
        const g_node *axis_anchor = anchor ? fixed_direction_anchor(pair.axis) : nullptr;
        // Directions are compared only when both lines depend on something fixed. A line fixed at
        // 30 degrees to the axis has a dot product of about 0.87 with it, so it is refused here
        // instead of being made perpendicular against its fixed direction.
        if (axis_anchor) {
            const vector2 along = anchored_direction(line, *anchor);
            const vector2 axis = anchored_direction(pair.axis, *axis_anchor);
            if (std::abs(is_the_axis ? cross(along, axis) : dot(along, axis)) >= angular_resolution())
                return false;
        }
        // A line parallel to the axis through two mirrored points can only be the axis. For
        // circles this fails: two circles of radius 5 centred on the axis share a tangent 5 away
        // from it.
        if (is_the_axis)
            return pair.first.is_point() && mirrors_.relate(line, GRX_IDENTICAL, pair.axis);
        return mirrors_.relate(line, GRX_PERPENDICULAR, pair.axis);
    }

    // The anchor may be parallel or perpendicular to the line, since both share one direction
    // class; the label tells whether a quarter turn is needed.
    static vector2 anchored_direction(const g_node &line, const g_node &anchor) {
        const vector2 direction = anchor.shape->direction();
        return line.opposite_direction_label(anchor) ? direction.perpendicular() : direction;
    }

    const g_node *fixed_direction_anchor(g_node &line) {
        // Parallel and perpendicular lines differ only in the sign of the label, so they share one
        // entry. A null result is stored too, which spares a second search for a class without a
        // fixed direction.
        const auto [entry, is_new] = anchors_.try_emplace(std::abs(line.direction_label));
        if (ptr_stack<d_node> path; is_new)
            entry->second = find_fixed_through_angles(line, path);
        return entry->second;
    }

    /// An ANGLE says it already, of the line or of its image.
    bool angle_fixed_to_axis(g_node &line, g_node &axis) const {
        const auto has_angle = [&](g_node *other) {
            return other && find_link_into_set(*other, axis, GRX_ANGLE);
        };
        if (has_angle(&line) || has_angle(mirrors_.image_of(line, axis).node))
            return true;
        g_node *last_image = nullptr;
        // Where the image of the line itself is not known, the line common to the images of two of
        // its points takes its place. Each image is paired only with the one found before it.
        for (const auto [point, link] : few_points_on(line)) {
            g_node *image = mirrors_.image_of(point, axis).node;
            if (!image)
                continue;
            const auto through = last_image ? common_line_of(*image, *last_image) : std::nullopt;
            if (through && has_angle(through->node))
                return true;
            last_image = image;
        }
        return false;
    }

    bool has_second_mirrored_tie(const symmetry &pair, g_node &curve, const mirrored_keys &ties) const {
        if (pair.first.is_line() || is_crowded(curve))
            return false;
        // With an ellipse on either side the touching places are too many to tell by sides.
        if ((!curve.is_circle_kind() || !pair.first.is_circle_kind()) &&
            distance_to_geometry(curve.shape->position(), *pair.axis.shape) >
                0.1 * (pair.first.shape->position() - pair.second.shape->position()).length())
            return false;
        for (link_end *link : outside_links(curve)) {
            const dimension_type_code type = link->type();
            g_node &far = *link->far_node();
            if ((type != GRX_COINCIDENT && type != GRX_TANGENT) || share_place(far, pair.first) ||
                share_place(far, pair.second))
                continue;
            g_node *far_image = mirrors_.image_of(far, pair.axis).node;
            const link_end *image = far_image ? find_link_into_set(curve, *far_image, type) : nullptr;
            // A far geometry that is its own image gives one link for both sides, so it is
            // compared by its shape; otherwise the two separate links are compared with the two
            // ties.
            if (image && (far_image == &far ? pair_inside_circle_alike(ties, *far.shape)
                                            : pairs_inside_alike(ties, {get_connection_key(*link),
                                                                        get_connection_key(*image)})))
                return true;
        }
        return false;
    }

    mirror_map &mirrors_;
    fixed_directions fixed_;
    std::unordered_map<int, const g_node *> anchors_; ///< by direction class
};

} // namespace

bool relate_own_images(mirror_map &mirrors) {
    self_symmetric_geometry shared(mirrors);
    // Once an abort is asked for, the remaining pairs are passed over without a change.
    return mirrors.for_each(
        [&](const symmetry &pair) { return !check_abort() && shared.relate_shared_incidences(pair); });
}

} // namespace sketch_solver
