// Lengths that are the radius or the diameter of a circle, and so of all that share its radius label.

#include "engine/rules/shared_distances/shared_distance_figures.h"

#include <cmath>

namespace sketch_solver {

namespace {

// Label 0 gives no name; otherwise all circles with that label would be merged into one length.
void name_as(equal_lengths &lengths, int id, length_kind kind, const g_node &circle) {
    if (circle.radius_label != 0)
        lengths.equate(id, lengths.named({kind, circle.radius_label}));
}

/// The circles about `centre` that touch `curve` have its distance for their radius.
void name_as_radius_of_touching(equal_lengths &lengths, int id, const g_node &centre, const g_node &curve) {
    // A crowded centre is skipped to bound the work. That only leaves some equal lengths unjoined;
    // it joins no unequal ones.
    const auto circles = lengths.facts.centres().circles_about(centre);
    if (circles.size() <= CROWDED_LINK_COUNT)
        for (const g_node *circle : circles)
            if (lengths.facts.meet(*circle, curve))
                name_as(lengths, id, LENGTH_OF_RADIUS, *circle);
}

// False as well when the circle has no known centre.
bool centre_lies_on(const contact_facts &facts, const g_node &circle, const g_node &curve) {
    const g_node *centre = facts.centres().centre_of(circle);
    return centre && facts.meet(*centre, curve);
}

/// What reaches across a circle is its diameter, unless both ends are drawn at one place.
void name_as_diameter(equal_lengths &lengths, int id, const g_node &circle, double drawn_length) {
    // The drawn length is either about 0 or about twice the radius, so the radius itself divides
    // the cases: for radius 5, 10 passes and 0 doesn't. The absolute value admits signed offsets.
    if (std::abs(drawn_length) > radius_of(circle))
        name_as(lengths, id, LENGTH_OF_DIAMETER, circle);
}

} // namespace

// Each end in turn is tried as the point on a circle about the other, which makes the segment a
// radius. The diameter cases further down need two points.
void radius_and_diameter_of_segment(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    const contact_facts &facts = lengths.facts;
    for (const auto &[point, centre] : {std::pair(&first, &second), {&second, &first}})
        if (const g_node *circle = point->is_point() ? facts.circle_through(*point, *centre) : nullptr)
            name_as(lengths, id, LENGTH_OF_RADIUS, *circle);
    if (!first.is_point() || !second.is_point())
        return;

    for (const g_node *circle : facts.meeting_both(first, second, &g_node::is_circle_kind)) {
        const g_node *line = facts.line_of(first, second);
        // Parallel tangents touch a circle at opposite points, so a tangent at `first` and another
        // parallel to it at `second` show a diameter even when no line joins the two. If both
        // points lie on the same tangent, that proves nothing, so that line is excluded.
        const auto has_parallel_at_second = [&](const g_node *tangent) {
            const g_node *parallel = facts.line_through(second, tangent->direction_label);
            return parallel && parallel != tangent && facts.meet(*parallel, *circle);
        };
        if ((line && centre_lies_on(facts, *circle, *line)) ||
            std::ranges::any_of(facts.meeting_both(first, *circle, &g_node::is_line), has_parallel_at_second))
            name_as_diameter(lengths, id, *circle, (place_of(first) - place_of(second)).length());
    }
}

// A circle about `centre` that touches the line has the height as its radius. The other cases need
// a perpendicular through the point, which is looked up by the negated direction label.
void radius_and_diameter_of_height(equal_lengths &lengths, int id, g_node &centre, g_node &line) {
    const contact_facts &facts = lengths.facts;
    name_as_radius_of_touching(lengths, id, centre, line);
    const g_node *upright = centre.is_point() ? facts.line_through(centre, -line.direction_label) : nullptr;
    if (!upright)
        return;
    // With the circle's centre on the perpendicular, the point is either the contact with the line
    // or the point opposite. For radius 5 the drawn height is 0 or 10, and only 10 is named a
    // diameter.
    for (g_node *circle : facts.meeting(centre, &g_node::is_circle_kind)) {
        if (facts.meet(*circle, line) && centre_lies_on(facts, *circle, *upright))
            name_as_diameter(lengths, id, *circle, offset_from_line(place_of(centre), *line.shape));
        // Where an upright touches a circle, it is as high as the centre.
        if (facts.meet(*circle, *upright))
            lengths.equate(id, lengths.between(*circle, line));
    }
}

// A circle may touch both lines, or touch one and have its centre on the other. The branches and
// the last loop cover both directions of the second case, so it is enough to walk the contacts of
// one line, and the one with fewer is cheaper.
void radius_and_diameter_of_gap(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    const contact_facts &facts = lengths.facts;
    const bool from_second = facts.has_fewer_contacts(second, first);
    const g_node &near = from_second ? second : first, &far = from_second ? first : second;
    for (const g_node *circle : facts.meeting(near, &g_node::is_circle_kind)) {
        if (facts.meet(*circle, far)) {
            // The foot of the centre on one line, measured to the other, gives the drawn gap.
            // Lines at heights 0 and 10 with a circle centred at 5 give 10; lines drawn on top of
            // each other give 0 and no diameter.
            const vector2 foot = project_point_on_line(place_of(*circle), *near.shape);
            name_as_diameter(lengths, id, *circle, offset_from_line(foot, *far.shape));
        } else if (centre_lies_on(facts, *circle, far)) {
            name_as(lengths, id, LENGTH_OF_RADIUS, *circle);
        }
    }
    for (const g_node *point : facts.meeting(near, &g_node::is_point))
        name_as_radius_of_touching(lengths, id, *point, far);
}

void radius_of_rim_distance(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    const bool is_ring =
        first.is_circle_kind() && second.is_circle_kind() && first.same_position_label(second);
    // The labels are sorted, so rings with the same two radii share a name whichever circle comes
    // first. An unlabelled circle gives no name.
    if (is_ring && first.radius_label != 0 && second.radius_label != 0) {
        const auto [low, high] = std::minmax(first.radius_label, second.radius_label);
        lengths.equate(id, lengths.named({WIDTH_OF_RING, low, high}));
    }
    for (const auto &[near, far] : {std::pair(&first, &second), {&second, &first}}) {
        // From the centre of a circle to its rim is the radius.
        if (near->is_point() && far->is_circle_kind() && near->same_position_label(*far))
            name_as(lengths, id, LENGTH_OF_RADIUS, *far);
        if (!is_ring && !(first.is_ellipse_like() && first.offset_base() == second.offset_base()))
            continue;
        // A circle that is centred on one edge of a band and touches the other, from within the band.
        for (const g_node *point : lengths.facts.meeting(*near, &g_node::is_point))
            for (const g_node *circle : lengths.facts.centres().circles_about(*point))
                if (lengths.facts.meet(*circle, *far) &&
                    (!is_ring || radius_of(*circle) < std::max(radius_of(first), radius_of(second))))
                    name_as(lengths, id, LENGTH_OF_RADIUS, *circle);
    }
}

} // namespace sketch_solver
