// Chords, and tangents between their points of contact.

#include "engine/base/drawn_difference.h"
#include "engine/rules/shared_distances/shared_distance_figures.h"

#include <cmath>

namespace sketch_solver {

namespace {

/// The line from the centre of the curve to a point; null when there is none.
g_node *diameter_through(const contact_facts &facts, const g_node &curve, const g_node &point) {
    const g_node *centre = facts.centres().centre_of(curve);
    return centre ? facts.line_of(*centre, point) : nullptr;
}

/// Where else the line meets the circle; null when no point says so.
g_node *other_end_of_chord(const contact_facts &facts, const g_node &circle, const g_node *line,
                           const g_node &end) {
    if (line)
        for (g_node *point : facts.meeting_both(*line, circle, &g_node::is_point))
            if (are_drawn_apart(*point, end, radius_of(circle)))
                return point;
    return nullptr;
}

/// The half turn about the centre of a circle or an ellipse takes a chord between two diameters to an equal
/// one.
void shared_distance_circle_centre_points(equal_lengths &lengths, int id, const g_node &curve,
                                          const g_node &first, const g_node &second) {
    const g_node *one = diameter_through(lengths.facts, curve, first);
    const g_node *other = diameter_through(lengths.facts, curve, second);
    if (!one || !other || one == other)
        return;
    const bool lie_alike = dot(place_of(first) - place_of(curve), one->shape->line_direction()) *
                               dot(place_of(second) - place_of(curve), other->shape->line_direction()) >
                           0.0;
    const auto [low, high] = std::minmax(one->rigid_label, other->rigid_label);
    lengths.equate(id, lengths.named({CHORD_BETWEEN_DIAMETERS, curve.rigid_label, low, high, lie_alike}));
}

/// Parallel chords from the two ends of a diameter make a rectangle.
void shared_distance_circle_lines_a(equal_lengths &lengths, int id, const g_node &circle, const g_node &start,
                                    const g_node &end) {
    const contact_facts &facts = lengths.facts;
    const g_node *diameter = diameter_through(facts, circle, start);
    if (!diameter)
        return;
    const auto name = [&](length_kind kind, const g_node *chord) {
        if (chord && chord != diameter)
            lengths.equate(
                id, lengths.named({kind, circle.rigid_label, diameter->rigid_label, chord->direction_label}));
    };
    name(CHORD_FROM_DIAMETER, facts.line_of(start, end));
    if (const g_node *opposite = other_end_of_chord(facts, circle, diameter, start);
        opposite && are_drawn_apart(*opposite, end, radius_of(circle)))
        name(CHORD_CLOSING_SEMICIRCLE, facts.line_of(*opposite, end));
}

/// Of a right triangle in the circle, the diameter that is parallel to one leg bisects the other.
void shared_distance_circle_lines_b(equal_lengths &lengths, int id, const g_node &circle, const g_node &apex,
                                    const g_node &corner) {
    const contact_facts &facts = lengths.facts;
    const g_node *bisector = diameter_through(facts, circle, apex);
    const g_node *leg = bisector ? facts.line_through(corner, bisector->direction_label) : nullptr;
    const g_node *second = leg != bisector ? other_end_of_chord(facts, circle, leg, corner) : nullptr;
    if (!second)
        return;
    if (const g_node *third =
            other_end_of_chord(facts, circle, diameter_through(facts, circle, *second), *second))
        lengths.equate(id, lengths.between(apex, *third));
}

/// A line cuts equal chords from circles that touch a parallel of it, if they are equal or touch another one.
void shared_distance_four_line_points(equal_lengths &lengths, int id, const g_node &circle,
                                      const g_node &line) {
    const g_node *first_rail = nullptr;
    for (const g_node *rail : lengths.facts.meeting(circle, &g_node::is_line)) {
        if (rail == &line || !rail->same_direction_label(line))
            continue;
        if (circle.radius_label != 0)
            lengths.equate(id, lengths.named({CHORD_BELOW_TANGENT, line.rigid_label, rail->rigid_label, 0,
                                              circle.radius_label}));
        if (const g_node *other = std::exchange(first_rail, rail)) {
            const auto [low, high] = std::minmax(rail->rigid_label, other->rigid_label);
            lengths.equate(id, lengths.named({CHORD_BELOW_TANGENT, line.rigid_label, low, high}));
        }
    }
}

void name_chord(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    for (const g_node *curve : lengths.facts.meeting_both(first, second, &g_node::has_position_kind)) {
        shared_distance_circle_centre_points(lengths, id, *curve, first, second);
        if (!curve->is_circle_kind() || !are_drawn_apart(first, second, radius_of(*curve)))
            continue;
        for (const auto &[start, end] : {std::pair(&first, &second), {&second, &first}}) {
            shared_distance_circle_lines_a(lengths, id, *curve, *start, *end);
            shared_distance_circle_lines_b(lengths, id, *curve, *start, *end);
        }
        if (const g_node *line = lengths.facts.line_of(first, second))
            shared_distance_four_line_points(lengths, id, *curve, *line);
    }
}

/// A tangent touches circles at the feet of their centres.
void name_tangent(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    for (const tangent_segment &tangent : tangent_segments(lengths.facts, first, second)) {
        const auto [low, high] = std::minmax(tangent.first->centre_label, tangent.second->centre_label);
        lengths.equate(id,
                       lengths.named({CENTRES_ALONG_DIRECTION, tangent.line->direction_label, low, high}));
        if (tangent.has_circles_on_one_side() && tangent.first->same_radius_label(*tangent.second))
            lengths.equate(id, name_segment(lengths, *tangent.first, *tangent.second));
    }
}

/// A line cuts each of two equal circles twice. Whether the points are the same of the two at both. Of two
/// wheels that stand on the line the drawing does not tell that, and the points may be mirror images instead.
bool are_cut_alike(const g_node &first, const g_node &second, shifted_circles circles) {
    const vector2 along = unit_vector(place_of(second) - place_of(first));
    const double here = dot(along, place_of(first) - place_of(*circles.first));
    const double there = dot(along, place_of(second) - place_of(*circles.second));
    const double least = least_meant_difference * radius_of(*circles.first);
    return std::min(here, there) > least || std::max(here, there) < -least;
}

/// A perpendicular to the radius at the rim touches there. This names the radius, which is as long as the
/// other tangent of a right-angled corner.
void name_radii_to(equal_lengths &lengths, g_node &point) {
    for (g_node *circle : lengths.facts.meeting(point, &g_node::is_circle_kind))
        if (g_node *centre = lengths.facts.centres().centre_of(*circle);
            centre && !lengths.distance_between(*centre, point) && lengths.facts.line_of(*centre, point))
            name_segment(lengths, *centre, point);
}

} // namespace

void name_segment_on_circles(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    name_chord(lengths, id, first, second);
    name_tangent(lengths, id, first, second);
    for (const shifted_circles circles : circles_shifted_along(lengths.facts, first, second))
        if (circles.first->same_radius_label(*circles.second) && are_cut_alike(first, second, circles))
            lengths.equate(id, name_segment(lengths, *circles.first, *circles.second));
    name_radii_to(lengths, first);
    name_radii_to(lengths, second);
}

/// Four points with equal opposite sides and equal diagonals lie on one circle.
void shared_distance_four_circle_points(equal_lengths &lengths) {
    // The groups of lengths may rest on the very incidence that is to go, so only the classes count here.
    const auto declared_equal = [](const stated_distance *one, const stated_distance *other) {
        return one && other && one->connection->is_fully_enabled() && other->connection->is_fully_enabled() &&
               one->measure.value_class == other->measure.value_class;
    };
    for (const stated_distance &side : lengths.distances()) {
        if (!side.joins_points())
            continue;
        g_node &a = *side.first, &b = *side.second;
        for (g_node *circle : lengths.facts.meeting_both(a, b, &g_node::is_circle_kind))
            for (const stated_distance *a_x : lengths.distances_at(a))
                for (const stated_distance *b_y : lengths.distances_at(b)) {
                    g_node &x = a_x->other_end(a), &y = b_y->other_end(b);
                    if (a_x != &side && b_y != &side && a_x->joins_points() && b_y->joins_points() &&
                        declared_equal(a_x, b_y) && declared_equal(&side, lengths.distance_between(x, y)) &&
                        declared_equal(lengths.distance_between(b, x), lengths.distance_between(a, y)))
                        prune_given(
                            incidence_of(y, *circle),
                            {incidence_of(a, *circle), incidence_of(b, *circle), incidence_of(x, *circle)});
                }
    }
}

} // namespace sketch_solver
