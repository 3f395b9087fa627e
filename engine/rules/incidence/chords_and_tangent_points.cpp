// Figures in and around a circle that close by themselves.

#include "engine/graph/shared_distances.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/incidence/closing_figures.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace sketch_solver {

namespace {

// Circles that touch

/// A line through a centre and one point of contact is the line of centres, and so passes through the contact
/// of another two circles about the same centres.
void prune_tangency_point_on_centre_line(const figure &tangency, g_node &circle, g_node &other,
                                         g_node &contact) {
    for (const auto [line, on_line] : few_lines_through(contact)) {
        figure centre_line = tangency;
        if (!centre_line.through_centre(&line, &circle))
            continue;
        for (const auto [point, point_on_line] : few_points_on(line)) {
            if (point.same_set(contact) || !lie_apart(point, circle))
                continue;
            const neighbours circles = few_circles_through(point);
            for (const auto [first, on_first] : circles)
                for (const auto [second, on_second] : circles)
                    if (figure f = centre_line; first.same_position_label(circle) &&
                                                second.same_position_label(other) &&
                                                f.tangency(&first, &second)) {
                        f.use({&point_on_line, &on_first, &on_second});
                        f.prune(&on_line);
                    }
        }
    }
}

/// Circles with their centres on one line touch the circle at one of two points.
void prune_tangent_circle_points(const figure &tangency, g_node &circle, g_node &other, g_node &contact) {
    for (const auto [third, on_third] : few_circles_through(contact)) {
        figure f = tangency;
        const link_end *touch = third.same_set(other) ? nullptr : f.tangency(&circle, &third);
        if (!touch || !lie_apart(circle, third))
            continue;
        // A circle that lies round this one touches it on the side away from its own centre.
        const bool lies_round = !touch_from_outside(*circle.shape, *third.shape) &&
                                third.shape->circle_radius() > circle.shape->circle_radius();
        const vector2 centre = circle.shape->position();
        if ((dot(third.shape->position() - centre, contact.shape->position() - centre) < 0.0) == lies_round &&
            f.through_centre(f.line_through(find_centre_point(circle), find_centre_point(other)), &third))
            f.prune(&on_third);
    }
}

/// A parallelogram round a circle is a rhombus, whose diagonals pass through the centre.
void prune_rhombus_diagonals(g_node &circle) {
    const neighbours sides = few_tangent_lines(circle);
    if (sides.size() < 4)
        return;
    const auto opposite_side = [&](figure &f, link_end &touch) -> g_node * {
        for (const auto [side, other_touch] : sides)
            if (side.same_direction_label(*touch.far_node()) &&
                contacts_opposite_at_centre(get_connection_key(touch), get_connection_key(other_touch)))
                return f.use(&other_touch)->far_node();
        return nullptr;
    };
    for (const auto [first, first_touch] : sides) {
        for (const auto [second, second_touch] : sides) {
            figure f{&first_touch, &second_touch};
            g_node *corner = first.same_direction_label(second) ? nullptr : f.crossing(&first, &second);
            g_node *opposite =
                corner ? f.crossing(opposite_side(f, first_touch), opposite_side(f, second_touch)) : nullptr;
            if (g_node *diagonal = f.line_through(corner, opposite); f.through_centre(diagonal, &circle))
                f.prune(find_link_into_set(*opposite, *diagonal, GRX_COINCIDENT));
        }
    }
}

// Chords

struct chord {
    std::array<g_node *, 2> ends;
    g_node *line;
    figure reasons;
};

/// Whether the line from an end of a chord leads straight across, or else through the centre; none for
/// others.
std::optional<bool> leads_across(figure &f, g_node &line, const chord &from, g_node &circle) {
    if (line.same_set(*from.line))
        return std::nullopt;
    if (line.opposite_direction_label(*from.line))
        return true;
    return f.through_centre(&line, &circle) ? std::optional(false) : std::nullopt;
}

/// The two chords are the opposite sides of a rectangle, in which the first end of each is joined by a side.
void prune_chord_end_lines(const figure &rectangle, g_node &circle, const chord &first,
                           std::array<g_node *, 2> opposite, const g_node &witness) {
    for (std::size_t end = 0; end < 2; ++end) {
        for (const auto [line, on_line] : few_lines_through(*first.ends[end])) {
            figure f = rectangle;
            f.use(&on_line);
            if (const std::optional<bool> across = leads_across(f, line, first, circle);
                across && !line.same_set(witness))
                f.prune(find_link_into_set(*opposite[*across ? end : 1 - end], line, GRX_COINCIDENT));
        }
    }
}

/// One line between two parallel chords that is a side or a diagonal of a rectangle makes them that
/// rectangle.
void prune_parallel_chord_ends(g_node &circle, const chord &first) {
    for (const auto [witness, on_witness] : few_lines_through(*first.ends[0])) {
        figure f = first.reasons;
        f.use(&on_witness);
        const std::optional<bool> across = leads_across(f, witness, first, circle);
        g_node *reached = across ? f.crossing(&witness, &circle, first.ends[0]) : nullptr;
        g_node *other = f.crossing(f.parallel_through(reached, first.line), &circle, reached);
        if (are_distinct({first.ends[0], first.ends[1], reached, other}))
            prune_chord_end_lines(f, circle, first,
                                  *across ? std::array{reached, other} : std::array{other, reached}, witness);
    }
}

/// The image of the point in a whole symmetry whose axis passes through the centre.
g_node *image_through_centre(figure &f, link_end &spoke, g_node &circle) {
    const bool is_whole = spoke.dimension()->hub_of()->code == HUB_POSITIONS_AND_DIRECTIONS;
    return is_whole && f.through_centre(spoke.dimension()->third_geometry(), &circle)
               ? f.use(&spoke)->other_node()
               : nullptr;
}

/// Another point of the circle as far from the axis as `image`, on its side: its image in the other diameter.
g_node *partner_at_shared_distance(figure &f, g_node &image, g_node &axis, g_node &circle) {
    link_end *own = f.use(find_link_into_set(image, axis, GRX_DISTANCE));
    if (!own || !own->dimension()->is_shared_distance())
        return nullptr;
    const vector2 along = axis.shape->direction(), centre = circle.shape->position(),
                  spoke = image.shape->position() - centre;
    for (const auto [point, on_circle] : few_points_on(circle)) {
        const vector2 other = point.shape->position() - centre;
        link_end *theirs = find_link_into_set(point, axis, GRX_DISTANCE);
        if (theirs && theirs->dimension()->value_node() == own->dimension()->value_node() &&
            dot(spoke, along) * dot(other, along) < 0.0 && cross(spoke, along) * cross(other, along) > 0.0)
            return f.use(theirs)->owner_node();
    }
    return nullptr;
}

/// The point at the other end of the diameter; null when none is known.
g_node *antipode_of(figure &reasons, g_node &point, g_node &circle) {
    const auto accept = [&](figure &f, g_node *found) {
        const bool is_found = are_distinct({found, &point}) && f.incidence(found, &circle);
        if (is_found)
            reasons = f;
        return is_found;
    };
    for (const auto [line, on_line] : few_lines_through(point))
        if (figure f = reasons; f.use(&on_line) && f.through_centre(&line, &circle))
            if (g_node *found = f.crossing(&line, &circle, &point); accept(f, found))
                return found;

    for (const auto [hub, spoke] : few_neighbours(point, GRX_SYMMETRIC_SPOKE)) {
        figure once = reasons;
        g_node *image = image_through_centre(once, spoke, circle);
        if (!image)
            continue;
        g_node &axis = *spoke.dimension()->third_geometry();
        for (const auto [second_hub, second_spoke] : few_neighbours(*image, GRX_SYMMETRIC_SPOKE))
            if (figure f = once; second_spoke.dimension()->third_geometry()->opposite_direction_label(axis))
                if (g_node *found = image_through_centre(f, second_spoke, circle); accept(f, found))
                    return found;
        if (g_node *found = partner_at_shared_distance(once, *image, axis, circle); accept(once, found))
            return found;
    }
    return nullptr;
}

/// The chord between the antipodes of a chord's ends is parallel to it.
void prune_related_chord_pairs(g_node &circle, const chord &first) {
    figure f = first.reasons;
    g_node *from = antipode_of(f, *first.ends[0], circle);
    g_node *line = f.parallel_through(from, first.line);
    if (g_node *to = line ? antipode_of(f, *first.ends[1], circle) : nullptr;
        are_distinct({from, to, first.ends[0], first.ends[1]}))
        f.prune(find_link_into_set(*to, *line, GRX_COINCIDENT));
}

/// Going round a polygon in a circle from side to side mirrors a corner in the diameters across the sides. It
/// comes home when the directions of every second side add up to those of the others.
void prune_inscribed_polygon(g_node &circle, const neighbours &points) {
    std::vector<link_end *> corners;
    for (const auto [point, on_circle] : points)
        corners.push_back(&on_circle);
    if (corners.size() != 6 && corners.size() != 12)
        return;
    std::ranges::stable_sort(corners, {}, [centre = circle.shape->position()](const link_end *corner) {
        const vector2 spoke = corner->far_node()->shape->position() - centre;
        return std::atan2(spoke.y, spoke.x);
    });

    std::map<int, int> turns_by_class;
    int right_angles = 0;
    for (std::size_t index = 0; index < corners.size(); ++index) {
        const g_node *side = figure().line_through(corners[index]->far_node(),
                                                   corners[(index + 1) % corners.size()]->far_node());
        if (!side)
            return;
        turns_by_class[std::abs(side->direction_label)] += index % 2 == 0 ? 1 : -1;
        right_angles += side->direction_label < 0 ? 1 : 0;
    }
    if (right_angles % 2 == 0 &&
        std::ranges::all_of(turns_by_class, [](const auto &entry) { return entry.second == 0; }))
        for (const link_end *corner : corners)
            if (corner->dimension()->retire(PRUNED))
                return;
}

} // namespace

void prune_circle_figures_at(g_node &circle) {
    for (const auto [other, touch] : tangent_circles(circle)) {
        figure tangency{&touch};
        if (g_node *contact = lie_apart(circle, other) ? tangency.crossing(&circle, &other) : nullptr) {
            prune_tangency_point_on_centre_line(tangency, circle, other, *contact);
            prune_tangent_circle_points(tangency, circle, other, *contact);
        }
    }
    prune_rhombus_diagonals(circle);

    const neighbours points = points_on(circle);
    if (points.size() < 4)
        return;
    for (const auto prune_from_chord : {prune_parallel_chord_ends, prune_related_chord_pairs})
        for (const auto [point, on_circle] : points)
            for (const auto [line, on_line] : few_lines_through(point))
                if (figure f{&on_circle, &on_line}; g_node *other = f.crossing(&line, &circle, &point))
                    prune_from_chord(circle, {{&point, other}, &line, f});
    prune_inscribed_polygon(circle, points);
}

} // namespace sketch_solver
