// Where a symmetry meets other symmetries, incidences and parallels.

#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/base/abort_check.h"
#include "engine/base/angles.h"
#include "engine/base/solving_context.h"
#include "engine/graph/duplicate_connections.h"
#include "engine/graph/replacement_angle_d_node.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/identity/identity_choices.h"
#include "engine/rules/identity/turns_of_lines.h"
#include "engine/rules/symmetry/angle_equations.h"
#include "engine/rules/symmetry/mirror_figures.h"
#include "engine/rules/symmetry/mirror_searches.h"
#include "engine/rules/symmetry/mirror_tests.h"
#include "engine/rules/symmetry/mirrored_neighbours.h"
#include "engine/rules/symmetry/mirrored_relations.h"
#include "engine/rules/symmetry/mirrored_splines.h"
#include "engine/rules/symmetry/symmetric_pairs.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace sketch_solver {

namespace {

/// Otherwise what is tied to both members need not be symmetric.
bool has_two_members(const mirror_map &mirrors, const symmetry &pair) {
    return !share_place(pair.first, pair.second) && !mirrors.is_or_was_own_image(pair.first, pair.axis) &&
           !mirrors.is_or_was_own_image(pair.second, pair.axis) &&
           (pair.first.is_line() || lie_apart(pair.first, pair.second));
}

/// Across the axis a line is its own image.
bool are_one_line(const symmetry &pair, double least_cosine = 1.0 / 16.0) {
    return pair.first.is_line() && (pair.first.opposite_direction_label(pair.axis) ||
                                    std::abs(dot(pair.first.shape->line_direction(),
                                                 pair.axis.shape->line_direction())) < least_cosine);
}

bool are_drawn_as_one_circle(const symmetry &pair) {
    constexpr double least_share = 1.0 / 16.0;
    return pair.first.is_circle_kind() &&
           (pair.first.shape->position() - pair.second.shape->position()).length() <
               least_share * pair.first.shape->circle_radius();
}

// ---- Two axes for one pair ----

bool angles_lead_to(g_node &line, const g_node &target) {
    visited_set<g_node> reached;
    reached.insert(&line);
    return walk_links(line, {}, [&](link_end &end) {
        if (!is_angular_type(end.type()) && !is_identity_link(end))
            return link_step::pass;
        return share_direction_class(*end.far_node(), target) ? link_step::stop : follow_once(end, reached);
    });
}

/// Whether two axes that mirror one centre alike must cross, so that it lies on both.
bool axes_must_cross(g_node &first, g_node &second) {
    if (share_direction_class(first, second))
        return first.opposite_direction_label(second);
    if (first.group_has_fixed_member() && second.group_has_fixed_member())
        return true;
    // The angles between them may add up to nothing.
    constexpr double least_sine = 0.1;
    return std::abs(cross(first.shape->direction(), second.shape->direction())) > least_sine &&
           angles_lead_to(first, second);
}

/// Two lines that are images in two parallel axes are one line across both, unless it takes less of a move to
/// make the axes one than to turn the lines.
bool are_one_across(const symmetry &pair, const g_node &other_axis) {
    if (!are_one_line(pair))
        return false;
    const auto crossing = line_intersection(*pair.first.shape, *pair.axis.shape);
    const double gap = crossing ? distance_to_geometry(*crossing, *other_axis.shape) : 0.0;
    return are_one_line(pair, (gap + linear_resolution()) / current_mode_record().box.largest_side());
}

/// Whether it takes less of a move to bring the two members together than to make the axes one.
bool are_nearer_than_axes(const symmetry &pair, g_node &other_axis, fixed_directions &fixed) {
    const solve_geometry &axis = *pair.axis.shape;
    const vector2 first = pair.first.shape->position(), second = pair.second.shape->position();
    const vector2 on_axis = project_point_on_line(interpolate(first, second, 0.5), axis);
    return (first - second).length() < way_of_turn(pair.axis, other_axis, on_axis, fixed) +
                                           distance_to_geometry(on_axis, *other_axis.shape);
}

/// Either the axes are one or the members are.
bool relate_axes(mirror_map &mirrors, identity_choices &choices, fixed_directions &fixed,
                 const symmetry &pair, g_node &other_axis) {
    const auto &[first, second, axis, hub] = pair;
    if (mirrors.is_or_was_own_image(first, axis) || mirrors.is_or_was_own_image(first, other_axis))
        return false;
    if (axis.same_direction_label(other_axis))
        return are_one_across(pair, other_axis) ? mirrors.relate(first, GRX_PERPENDICULAR, axis)
                                                : mirrors.relate(axis, GRX_IDENTICAL, other_axis);
    // Two lines have two bisectors.
    if (first.is_line())
        return are_nearer_perpendicular(axis, other_axis) &&
               mirrors.relate(axis, GRX_PERPENDICULAR, other_axis);

    const std::array points{std::min(first.sort_key(), second.sort_key()),
                            std::max(first.sort_key(), second.sort_key())};
    const bool must_cross = axes_must_cross(axis, other_axis);
    const bool makes_axes_one =
        !must_cross && are_nearer_than_axes(pair, other_axis, fixed) == choices.is_needless(points);
    const bool changed =
        makes_axes_one
            ? mirrors.relate(axis, GRX_IDENTICAL, other_axis)
            : first.has_position_kind() &&
                  mirrors.relate(first, first.folded_kind() == GRX_POINT ? GRX_IDENTICAL : GRX_CONCENTRIC,
                                 second);
    if (changed && !must_cross && points[0] != 0)
        choices.made.push_back(
            {points, makes_axes_one ? std::array{&first, &second} : std::array{&axis, &other_axis}});
    return changed;
}

bool relate_double_symmetry_axes(mirror_map &mirrors, identity_choices &choices, fixed_directions &fixed,
                                 const symmetry &pair) {
    bool changed = false;
    for (const symmetry &other : mirrors.of(pair.first))
        if (other.second.same_set(pair.second) && !other.axis.same_set(pair.axis))
            changed |= relate_axes(mirrors, choices, fixed, pair, other.axis);
    return changed;
}

// ---- Directions ----

/// Symmetries that share directions may leave others no choice: the axis between two parallels is parallel to
/// them or crosses them at right angles, and two axes between the same directions do so with each other.
bool relate_directions(mirror_map &mirrors) {
    angle_equations stated;
    mirrors.for_each([&](const symmetry &pair) {
        if (pair.first.has_direction_kind(true) && pair.first.direction_label != 0 &&
            pair.second.direction_label != 0)
            stated.implies_or_adds(pair);
        return false;
    });
    bool changed = false;
    for (const auto &[first, type, second] : stated.implied_relations())
        changed |= mirrors.relate(*first, type, *second);
    return changed;
}

// ---- What is tied alike to both members is its own image ----

class self_symmetric_geometry {
public:
    explicit self_symmetric_geometry(mirror_map &mirrors) : mirrors_(mirrors) {}

    bool relate_shared_incidences(const symmetry &given) {
        if (!has_two_members(mirrors_, given))
            return false;
        const symmetry pair = is_more_crowded(given.first, given.second) ? given.reversed() : given;
        bool changed = false;
        for (link_end *link : outside_links(pair.first)) {
            const dimension_type_code type = link->type();
            g_node &tied = *link->far_node();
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
        // What touches one line or circle twice may lie anywhere.
        if (are_one_line(pair) || are_drawn_as_one_circle(pair))
            return false;
        const bool is_admissible =
            pair_sides_admissible(*pair.first.shape, *pair.second.shape, *tied.shape, *pair.axis.shape);
        if (tied.is_point())
            return is_admissible && mirrors_.put_centre_on(tied, pair.axis);
        if (tied.is_line())
            return is_admissible && relate_line(pair, tied);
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
        if (axis_anchor) {
            const vector2 along = anchored_direction(line, *anchor);
            const vector2 axis = anchored_direction(pair.axis, *axis_anchor);
            if (std::abs(is_the_axis ? cross(along, axis) : dot(along, axis)) >= angular_resolution())
                return false;
        }
        if (is_the_axis)
            return pair.first.is_point() && mirrors_.relate(line, GRX_IDENTICAL, pair.axis);
        return turns_less_than_members_move(line, pair) &&
               mirrors_.relate(line, GRX_PERPENDICULAR, pair.axis);
    }

    /// Unless it stands across the axis, a line that is tied alike to two images makes them one.
    static bool turns_less_than_members_move(const g_node &line, const symmetry &pair) {
        const double lean = std::abs(dot(line.shape->line_direction(), pair.axis.shape->line_direction()));
        const double gap = (pair.first.shape->position() - pair.second.shape->position()).length();
        return lean * current_mode_record().box.largest_side() < gap;
    }

    static vector2 anchored_direction(const g_node &line, const g_node &anchor) {
        const vector2 direction = anchor.shape->direction();
        return line.opposite_direction_label(anchor) ? direction.perpendicular() : direction;
    }

    const g_node *fixed_direction_anchor(g_node &line) {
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
            if (image && (far_image == &far ? pair_inside_circle_alike(ties, *far.shape)
                                            : pairs_inside_alike(ties, {get_connection_key(*link),
                                                                        get_connection_key(*image)})))
                return true;
        }
        return false;
    }

    mirror_map &mirrors_;
    std::unordered_map<int, const g_node *> anchors_; ///< by direction class
};

bool relate_symmetry_members(mirror_map &mirrors) {
    self_symmetric_geometry shared(mirrors);
    return relate_directions(mirrors) | mirrors.for_each([&](const symmetry &pair) {
        return !check_abort() && shared.relate_shared_incidences(pair);
    });
}

// ---- Further symmetries ----

/// The images of a geometry in two axes are images in a third that mirrors these, when it is its own there.
bool symmetry_through_axis_image(mirror_map &mirrors, const symmetry &pair) {
    bool changed = false;
    for (const symmetry &axes : mirrors.of(pair.axis)) {
        const mirror_image other = mirrors.own_image(pair.first, axes.axis)
                                       ? mirrors.image_of(pair.first, axes.second)
                                       : mirror_image{};
        if (other && !other.node->same_set(pair.first))
            changed |= mirrors.add_symmetry(pair.second, *other.node, axes.axis);
    }
    return changed;
}

/// Two tangents of a circle are images in a diameter on which a second circle that touches both is centred.
bool symmetric_tangent_pair(mirror_map &mirrors, g_node &first, g_node &second, g_node &diameter,
                            const g_node &circle) {
    for (const auto [other, link] : few_tangent_circles(first)) {
        g_node *centre = other.same_position_label(circle) ? nullptr : find_centre_point(other);
        if (centre && tangency_of(second, other) && incidence_of(*centre, diameter) &&
            pair_sides_admissible(*first.shape, *second.shape, *circle.shape, *diameter.shape))
            return mirrors.add_symmetry_for_ties(first, second, diameter);
    }
    return false;
}

/// The tangents of a circle that are images or parallel to these make a rhombus.
bool symmetric_tangent_lines(mirror_map &mirrors, const symmetry &lines) {
    if (!lines.first.is_line() || lines.first.same_direction_label(lines.second))
        return false;
    bool changed = false;
    for (const auto [circle, link] : few_tangent_circles(lines.first)) {
        if (!mirrors.own_image(circle, lines.axis) || !tangency_of(lines.second, circle))
            continue;
        for (const auto [diameter, through_centre] : few_lines_through(*find_centre_point(circle)))
            if (diameter.opposite_direction_label(lines.axis))
                for (const auto [third, touch] : few_tangent_lines(circle))
                    for (const symmetry &each : lines.both_ways())
                        if (third.same_direction_label(each.first) && !third.same_set(each.first))
                            changed |= symmetric_tangent_pair(mirrors, each.second, third, diameter, circle);
    }
    return changed;
}

bool derive_symmetries(mirror_map &mirrors) {
    return mirrors.for_each([&](const symmetry &pair) {
        return symmetry_through_axis_image(mirrors, pair) |
               symmetry_through_axis_image(mirrors, pair.reversed()) |
               symmetric_tangent_lines(mirrors, pair) | symmetric_spline_points(mirrors, pair) |
               derive_symmetry_consequences(mirrors, pair);
    });
}

// ---- Angles with a value ----

/// How many right angles lie between two lines, if the value says so and the drawing does not show them
/// turned round: from there the relation would hold, but not the angle.
std::optional<int> right_angles_of(const d_node &angle) {
    if (angle.value_end || angle.computes_value() || angle.is_out_of_play() ||
        !angle.first_end_node()->is_line() || !angle.second_end_node()->is_line())
        return std::nullopt;
    const double value = angle.value();
    const int count = static_cast<int>(std::lround(value / quarter_turn));
    const bool is_turned_round =
        std::abs(std::remainder(*angle.measure(false) - value, full_turn)) > quarter_turn;
    return is_turned_round || std::abs(value - count * quarter_turn) > angular_resolution()
               ? std::nullopt
               : std::optional(count);
}

} // namespace

bool rule_symmetry_combinations(graph_contents &graph, identity_choices &choices) {
    mirror_map mirrors(graph);
    fixed_directions fixed(graph.unknown_list);
    // Lines that run across their two axes leave a doubt whether those are one. Points leave none.
    for (const bool are_lines : {false, true})
        if (mirrors.for_each([&](const symmetry &pair) {
                return pair.first.is_line() == are_lines &&
                       relate_double_symmetry_axes(mirrors, choices, fixed, pair);
            }))
            return true;
    if (relate_symmetry_members(mirrors))
        return true;

    bool changed = false;
    for (const auto sub_rule :
         {derive_symmetries, symmetric_chord_points, symmetric_concentric_partners,
          mirror_concentric_and_direction_classes, propagate_relations_through_symmetries,
          symmetric_lines_through_axis_point, perpendicular_images_of_diagonal_symmetry,
          coincidences_at_bisector_intersection, relate_point_symmetries}) {
        changed |= sub_rule(mirrors);
        const bool has_none =
            sub_rule == symmetric_chord_points && current_solving_context().symmetric_count == 0;
        if (mirrors.has_merged() || has_none)
            break;
    }
    return changed;
}

bool rule_right_angles_of_mirrors(graph_contents &graph) {
    std::vector<d_node *> angles = enabled_connections(graph, GRX_ANGLE);
    std::erase_if(angles, [](const d_node *angle) { return !right_angles_of(*angle); });
    if (angles.empty())
        return false;
    std::unordered_set<int> related;
    for (const symmetry &pair : enabled_symmetries(graph))
        for (const g_node *each : {&pair.first, &pair.second, &pair.axis})
            if (each->is_line())
                related.insert(std::abs(each->direction_label));

    bool changed = false;
    for (d_node *angle : angles) {
        const g_node &first = *angle->first_end_node(), &second = *angle->second_end_node();
        if (share_direction_class(first, second) || !related.contains(std::abs(first.direction_label)) ||
            !related.contains(std::abs(second.direction_label)))
            continue;
        new replacement_angle_d_node(*angle,
                                     *right_angles_of(*angle) % 2 == 0 ? GRX_PARALLEL : GRX_PERPENDICULAR,
                                     graph.internal_d_list);
        changed = true;
    }
    return changed;
}

} // namespace sketch_solver
