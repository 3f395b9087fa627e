// The names that parallel and perpendicular lines give to a length.

#include "engine/rules/shared_distances/shared_distance_figures.h"

#include <cmath>

namespace sketch_solver {

namespace {

// Gives the length between two geometries an id and equates it with the names of figures that fix
// the same length, so that lengths which reach one key share a group. name_distance chooses by
// kind between segment, height, gap and rim distance. A segment at right angles to a line goes on
// to name_height, and a height with a parallel through its point goes on to name_gap. These three
// take their id first and stop if needs_names declines it. Outside the scope ALL_FIGURES, only
// figures of parallels and perpendiculars count. shared_distance_rhombi works separately, on the
// distances already stated, and prunes equalities.
bool wants_all_figures(const equal_lengths &lengths) { return lengths.scope == equal_lengths::ALL_FIGURES; }

/// Two fixed pairs in one class are a value that is stated twice, and are reported as that.
void name_if_fixed(equal_lengths &lengths, int id, const g_node &first, const g_node &second) {
    if (lengths.is_stated(id) || !lengths.facts.is_fixed(first) || !lengths.facts.is_fixed(second))
        return;
    // The offset has a sign for the side of the line, so -3 and 3 must both become 3 to get one
    // value. Only the second geometry is tested for being a line, so a caller with a point and a
    // line has to pass the line second.
    const double value = second.is_line() ? std::abs(offset_from_line(place_of(first), *second.shape))
                                          : (place_of(first) - place_of(second)).length();
    lengths.equate(id, lengths.of_fixed_value(value));
}

/// The point at the centre if there is one, since only that lies on lines.
g_node &centre_or_self(const contact_facts &facts, g_node &geometry) {
    g_node *centre = geometry.is_point() ? nullptr : facts.centres().centre_of(geometry);
    return centre ? facts.standing_for(*centre) : geometry;
}

/// A segment that stands on a line at right angles is a height over that line.
void name_perpendicular_segment(equal_lengths &lengths, int id, g_node &first, g_node &second,
                                const g_node &along) {
    // Either end may be the foot, so both orders are tried. A negated direction label stands for
    // the perpendicular direction: a segment along label 4 needs a base with label -4 through its
    // foot.
    for (const auto &[top, foot] : {std::pair(&first, &second), {&second, &first}})
        if (g_node *base = lengths.facts.line_through(*foot, -along.direction_label))
            lengths.equate(id, name_height(lengths, *top, *base));
}

/// Two parallels cut equal segments from all lines of one direction, and a rectangle has equal diagonals.
void shared_distance_parallel_line_points(equal_lengths &lengths, int id, g_node &first, g_node &second,
                                          const g_node *along) {
    const contact_facts &facts = lengths.facts;
    // The rails come in pairs, one through each point, so both starting points find the same
    // pairs. The one with fewer contacts makes the loop shorter.
    const bool from_second = facts.has_fewer_contacts(second, first);
    const g_node &start = from_second ? second : first, &end = from_second ? first : second;
    for (const g_node *rail : facts.meeting(start, &g_node::is_line)) {
        const g_node *other = facts.line_through(end, rail->direction_label);
        // If one rail holds both points, there is no strip between two parallels to cross.
        if (!other || other == rail)
            continue;
        // Sorted, so that the key does not depend on the end from which the loop started.
        const auto [low, high] = std::minmax(rail->rigid_label, other->rigid_label);
        // A segment of direction 5 between rails 3 and 8 gets the key 5, 3, 8, as does each other
        // segment of that direction between them.
        if (along && lines_cross(*along, *rail))
            lengths.equate(id, lengths.named({SIDE_OF_PARALLELOGRAM, along->direction_label, low, high}));

        const g_node *left = facts.line_through(start, -rail->direction_label);
        const g_node *right = facts.line_through(end, -rail->direction_label);
        if (rail->direction_label > 0 && left && right && left != right) {
            const auto [third, fourth] = std::minmax(left->rigid_label, right->rigid_label);
            lengths.equate(id, lengths.named({DIAGONAL_OF_RECTANGLE, low, high, third, fourth}));
        }
    }
}

} // namespace

int name_distance(equal_lengths &lengths, g_node &first, g_node &second) {
    if (first.is_line() && second.is_line())
        return name_gap(lengths, first, second);
    if (first.is_point() && second.is_point())
        return name_segment(lengths, first, second);
    // Pairs of one kind have returned above, so here one is a point and the other a line.
    // name_height needs the point first.
    if (first.is_kind(GRX_POINT, GRX_LINE) && second.is_kind(GRX_POINT, GRX_LINE))
        return first.is_line() ? name_height(lengths, second, first) : name_height(lengths, first, second);

    const int id = lengths.between_rims(first, second);
    if (wants_all_figures(lengths)) {
        radius_of_rim_distance(lengths, id, first, second);
        shared_distance_mirrored(lengths, id, first, second, FROM_RIMS);
    }
    return id;
}

int name_segment(equal_lengths &lengths, g_node &one_end, g_node &other_end) {
    g_node &first = centre_or_self(lengths.facts, one_end),
           &second = centre_or_self(lengths.facts, other_end);
    const int id = lengths.between(first, second);
    if (!lengths.needs_names(id) || first.same_position_label(second))
        return id;
    // A circle without a centre point stands for itself here, and the figures that need lines
    // through the ends are skipped for it.
    const bool joins_points = first.is_point() && second.is_point();
    if (joins_points) {
        const g_node *along = lengths.facts.line_of(first, second);
        if (along)
            name_perpendicular_segment(lengths, id, first, second, *along);
        shared_distance_parallel_line_points(lengths, id, first, second, along);
    }
    if (!wants_all_figures(lengths))
        return id;

    name_if_fixed(lengths, id, first, second);
    radius_and_diameter_of_segment(lengths, id, first, second);
    name_centres_of_fillets(lengths, id, first, second);
    shared_distance_mirrored(lengths, id, first, second, FROM_CENTRES);
    // These name further segments. Only stated ones may, or one name could lead on through the whole sketch.
    if (joins_points && lengths.is_stated(id)) {
        name_segment_on_circles(lengths, id, first, second);
        shared_distance_symmetric_points(lengths, id, first, second);
    }
    return id;
}

int name_height(equal_lengths &lengths, g_node &point_or_circle, g_node &line) {
    g_node &centre = centre_or_self(lengths.facts, point_or_circle);
    const int id = lengths.between(centre, line);
    if (!lengths.needs_names(id))
        return id;
    // Every point of a parallel is equally far from the line, so the height is the gap between the
    // two. A point on the line itself would yield the line again, which has no gap.
    if (g_node *parallel =
            centre.is_point() ? lengths.facts.line_through(centre, line.direction_label) : nullptr;
        parallel && !parallel->same_set(line))
        lengths.equate(id, name_gap(lengths, *parallel, line));
    if (wants_all_figures(lengths)) {
        name_if_fixed(lengths, id, centre, line);
        radius_and_diameter_of_height(lengths, id, centre, line);
        shared_distance_mirrored(lengths, id, centre, line, FROM_CENTRES);
    }
    return id;
}

int name_gap(equal_lengths &lengths, g_node &first, g_node &second) {
    const int id = lengths.between(first, second);
    if (lengths.needs_names(id) && wants_all_figures(lengths)) {
        name_if_fixed(lengths, id, first, second);
        radius_and_diameter_of_gap(lengths, id, first, second);
        shared_distance_mirrored(lengths, id, first, second, FROM_CENTRES);
    }
    return id;
}

/// A parallelogram whose two gaps are equal has four equal sides.
void shared_distance_rhombi(equal_lengths &lengths) {
    const contact_facts &facts = lengths.facts;
    for (const stated_distance &side : lengths.distances()) {
        const g_node *along = side.line;
        if (!along)
            continue;
        for (const g_node *corner : {side.first, side.second})
            for (const stated_distance *next : lengths.distances_at(*corner)) {
                // Comparing addresses takes each pair of sides once and leaves out the side
                // itself.
                const g_node *across = next > &side ? next->line : nullptr;
                if (!across || !lines_cross(*along, *across))
                    continue;
                // Side times gap is the area, whichever side is the base. With both gaps 4 and an
                // area of 20, both sides are 5, so the equality of the sides follows from that of
                // the gaps and need not be stated as well.
                const g_node *top = facts.line_through(next->other_end(*corner), along->direction_label);
                const g_node *far = facts.line_through(side.other_end(*corner), across->direction_label);
                const stated_distance *one = top ? lengths.distance_between(*along, *top) : nullptr;
                const stated_distance *other = far ? lengths.distance_between(*across, *far) : nullptr;
                if (one && other)
                    lengths.prune_equality({side.measure, next->measure}, {{one->measure, other->measure}});
            }
    }
}

} // namespace sketch_solver
