// Lengths that equal circles repeat between their centres.

#include "engine/rules/shared_distances/shared_distance_figures.h"

namespace sketch_solver {

namespace {

// Finds lengths that equal circles repeat, and the pairs of circles from which other rules draw
// such lengths. name_centres_of_fillets looks for equal circles about the two ends that touch a
// common line on one side, and name_by_walls turns their walls into a key. tangent_segments and
// circles_shifted_along only collect candidates for a segment and leave the radii to their
// callers. The sign of the offset from a line decides the side throughout.
bool lies_left_of(const g_node &line, const g_node &circle) {
    return offset_from_line(place_of(circle), *line.shape) < 0.0;
}

/// Two equal circles that touch `floor` on one side. Their centres are as far apart as those of any other two
/// in the corners of the same two parallel walls and a parallel of the floor.
void name_by_walls(equal_lengths &lengths, int id, const g_node &first, const g_node &second,
                   const g_node &floor) {
    const auto side = [](const g_node &wall, const g_node &circle) {
        // The sign of the label records the side, because a circle on the other side of a wall has
        // its centre two radii away.
        return lies_left_of(wall, circle) ? wall.rigid_label : -wall.rigid_label;
    };
    const contact_facts::geometry_list second_walls = lengths.facts.meeting(second, &g_node::is_line);
    for (const g_node *wall : lengths.facts.meeting(first, &g_node::is_line))
        for (const g_node *other : second_walls)
            if (wall->same_direction_label(*other) && lines_cross(*wall, floor)) {
                // Sorted, so that swapping the circles changes nothing: left of wall 3 and right
                // of wall 7 gives -7, 3 in either order.
                const int one_side = side(*wall, first), other_side = side(*other, second);
                lengths.equate(
                    id, lengths.named({CENTRES_OF_FILLETS, first.radius_label, floor.direction_label,
                                       std::min(one_side, other_side), std::max(one_side, other_side)}));
            }
}

} // namespace

bool tangent_segment::has_circles_on_one_side() const {
    // The ends may be bare points, which have no side, so such a segment yields false.
    return first->is_circle_kind() && second->is_circle_kind() &&
           lies_left_of(*line, *first) == lies_left_of(*line, *second);
}

small_array<tangent_segment, 4> tangent_segments(const contact_facts &facts, g_node &first, g_node &second) {
    small_array<tangent_segment, 4> found;
    g_node *line = facts.line_of(first, second);
    if (!line)
        return found;
    // The point itself is added to the circles that touch there. With one circle at each end that
    // makes four pairs, less those in one position.
    const auto ends_at = [&](g_node &point) {
        contact_facts::geometry_list ends = facts.meeting_both(point, *line, &g_node::is_circle_kind);
        ends.push_back(&point);
        return ends;
    };
    const contact_facts::geometry_list second_ends = ends_at(second);
    for (g_node *one : ends_at(first))
        for (g_node *other : second_ends)
            if (!one->same_position_label(*other))
                found.push_back({line, one, other});
    return found;
}

// Radii are not compared here, since one caller requires them to be equal and another concludes
// that they are.
small_array<shifted_circles, 2> circles_shifted_along(const contact_facts &facts, g_node &first,
                                                      g_node &second) {
    small_array<shifted_circles, 2> found;
    const g_node *line = facts.line_of(first, second);
    if (!line)
        return found;
    for (g_node *one : facts.meeting(first, &g_node::is_circle_kind))
        for (g_node *other : facts.meeting(second, &g_node::is_circle_kind)) {
            const g_node *start = facts.centres().centre_of(*one), *end = facts.centres().centre_of(*other);
            const g_node *centres = start && end ? facts.line_of(*start, *end) : nullptr;
            // The centres must follow in the same sense as the points. For points at 0 and 5,
            // centres at 1 and 6 give 25 and pass, while 6 and 1 give -25. A circle paired with
            // itself gives 0 and is dropped.
            if (centres && centres->same_direction_label(*line) &&
                dot(place_of(second) - place_of(first), place_of(*other) - place_of(*one)) > 0.0)
                found.push_back({one, other});
        }
    return found;
}

void name_centres_of_fillets(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    const contact_facts &facts = lengths.facts;
    const auto about_first = facts.centres().circles_about(first),
               about_second = facts.centres().circles_about(second);
    // The product is the number of pairs the loops below would visit, so crowded centres are given
    // up before the search for common tangents.
    if (about_first.size() * about_second.size() > CROWDED_LINK_COUNT)
        return;
    for (const g_node *one : about_first)
        for (const g_node *other : about_second)
            if (one->same_radius_label(*other))
                for (const g_node *floor : facts.meeting_both(*one, *other, &g_node::is_line))
                    if (lies_left_of(*floor, *one) == lies_left_of(*floor, *other))
                        name_by_walls(lengths, id, *one, *other, *floor);
}

} // namespace sketch_solver
