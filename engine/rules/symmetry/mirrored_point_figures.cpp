// Figures of mirrored points: midlines, parallelograms, the diagonal of a rectangle.

#include "engine/rules/symmetry/mirror_figures.h"

#include "engine/base/solving_context.h"
#include "engine/rules/symmetry/mirror_searches.h"

namespace sketch_solver {

namespace {

// Lets the rules below speak of the first end alone, as the reversed chord covers the other.
std::array<bisected_chord, 2> from_both_ends(const bisected_chord &chord) {
    return {chord, chord.reversed()};
}

// One search serves both modes. When adding, it looks for figures that lack a relation and
// supplies it; when pruning, it wants the relation present and offers a link that follows from it.
class chord_figures {
public:
    chord_figures(mirror_map &mirrors, rule_mode mode) : mirrors_(mirrors), chords_(mirrors), mode_(mode) {}

    /// Answers whether it has added anything.
    bool run() {
        for (const bisected_chord &given : chords_.all())
            for (const bisected_chord &chord : from_both_ends(given)) {
                for_each_joined_chord(chord);
                relate_perpendicular_diagonals(chord);
                // These rules remove links and have nothing to add, so they are kept out of the
                // adding mode.
                if (mode_ == rule_mode::prune_only) {
                    prune_parallel_through_midpoint(chord);
                    prune_axis_through_midpoint(chord);
                }
            }
        if (mode_ == rule_mode::prune_only)
            mirrors_.for_each([this](const symmetry &pair) { return prune_double_point_symmetry(pair); });
        // Set through add alone, so a pruning run answers false whatever it has retired.
        return has_added_;
    }

private:
    /// Two chords, and a line through the first end of each.
    struct joined_chords {
        const bisected_chord &one;
        const bisected_chord &other;
        g_node &side;
        link_end &one_on_side;
        link_end &other_on_side;
    };

    void add(g_node &first, dimension_type_code type, g_node &second) {
        has_added_ |= mirrors_.relate(first, type, second);
    }

    // Walks from the chord's first end along a side to another point, and takes the chords that
    // start there. Whether the two middles are one point decides which figure is tried.
    void for_each_joined_chord(const bisected_chord &one) {
        for (const auto [side, one_on_side] : few_lines_through(one.ends.first)) {
            if (side.same_direction_label(one.line))
                continue;
            for (const auto [corner, other_on_side] : few_points_on(side))
                for (const bisected_chord &other : chords_.from(corner)) {
                    // Without two separate corners, or with a chord that runs along the other or
                    // along the side, there is no figure to speak of.
                    if (!lie_apart(corner, one.ends.first) || other.line.same_set(one.line) ||
                        other.line.same_set(side))
                        continue;
                    const joined_chords figure{one, other, side, one_on_side, other_on_side};
                    if (one.middle.node->same_set(*other.middle.node))
                        relate_parallelogram_sides(figure);
                    else
                        relate_point_symmetry_pair(figure);
                }
        }
    }

    /// Chords that halve each other are the diagonals of a parallelogram.
    void relate_parallelogram_sides(const joined_chords &figure) {
        // Chords (0, 0) to (4, 2) and (3, 0) to (1, 2) share the middle (2, 1). The side runs
        // along y = 0, and the line through the second ends along y = 2.
        const auto opposite = common_line_of(figure.one.ends.second, figure.other.ends.second);
        if (!opposite || opposite->node->same_set(figure.side))
            return;
        if (mode_ == rule_mode::add)
            add(figure.side, GRX_PARALLEL, *opposite->node);
        else if (figure.side.same_direction_label(*opposite->node))
            retire_one_of({opposite->second, opposite->first},
                          {figure.one, figure.other, figure.one_on_side, figure.other_on_side});
    }

    /// A circle touches both chords, through their middles or their other ends, and a parallel of the side
    /// passes through the remaining two. If the chords are parallel or one is square to the side, all is.
    void relate_point_symmetry_pair(const joined_chords &figure) {
        // For example, upright chords from (0, 0) to (0, 4) and from (6, 0) to (6, 4) have their
        // middles at (0, 2) and (6, 2). A circle of radius 3 about (3, 2) touches both there, and
        // y = 4 passes through the remaining ends.
        const auto &[one, other, side, one_on_side, other_on_side] = figure;
        const bool are_parallel = one.line.same_direction_label(other.line);
        const bool is_square =
            side.opposite_direction_label(one.line) || side.opposite_direction_label(other.line);
        // Adding needs exactly one of the two facts: with both there is nothing left to add, with
        // neither nothing to start from. Pruning needs both.
        if (mode_ == rule_mode::add ? are_parallel == is_square : !are_parallel || !is_square)
            return;
        std::pair on_line(&one.ends.second, &other.ends.second),
            on_circle(one.middle.node, other.middle.node);
        // The first turn has the line through the second ends and the circle through the middles;
        // the second turn exchanges them.
        for (int turn = 0; turn < 2; ++turn, std::swap(on_line, on_circle)) {
            const auto circle = find_common_neighbour(*on_circle.first, *on_circle.second, GRX_COINCIDENT,
                                                      &g_node::is_circle_kind);
            const auto parallel = circle ? common_line_of(*on_line.first, *on_line.second) : std::nullopt;
            if (!parallel || !parallel->node->same_direction_label(side))
                continue;
            // The circle already passes through a point of each chord, so a tangency to the
            // chord's line makes that point the contact.
            link_end *touches_one = tangency_of(*circle->node, one.line);
            link_end *touches_other = tangency_of(*circle->node, other.line);
            if (!touches_one || !touches_other)
                continue;
            if (mode_ == rule_mode::prune_only)
                retire_one_of({circle->second, circle->first, &one_on_side, &other_on_side, parallel->second,
                               parallel->first},
                              {one, other, *touches_one, *touches_other});
            else if (is_square)
                add(one.line, GRX_PARALLEL, other.line);
            else
                add(one.line, GRX_PERPENDICULAR, side);
        }
    }

    /// `across` joins the middles of two sides at a right-angled corner. The line from that corner through
    /// its middle is the diagonal of a rectangle, so a second right angle on it is the opposite corner.
    void relate_perpendicular_diagonals(const bisected_chord &across) {
        // Looks for two chords that start at one corner, are square to each other and have the
        // ends of `across` as their middles. Either end of the first may be the corner, hence both
        // directions.
        for (const bisected_chord &given : chords_.about(across.ends.first))
            for (const bisected_chord &one : from_both_ends(given))
                for (const bisected_chord &other : chords_.from(one.ends.first))
                    if (other.middle.node->same_set(across.ends.second) &&
                        one.line.opposite_direction_label(other.line))
                        relate_opposite_corner(across, one, other);
    }

    void relate_opposite_corner(const bisected_chord &across, const bisected_chord &one,
                                const bisected_chord &other) {
        // With the corner at (0, 0) and chords to (4, 0) and (0, 2), the middles are (2, 0) and
        // (0, 1), and `across` has its middle at (1, 0.5). The diagonal through it leads to (4,
        // 2).
        const auto diagonal = common_line_of(one.ends.first, *across.middle.node);
        if (!diagonal)
            return;
        for (const auto [corner, on_diagonal] : few_points_on(*diagonal->node)) {
            const auto third = common_line_of(one.ends.second, corner);
            const auto fourth = common_line_of(other.ends.second, corner);
            // A right angle over the ends (4, 0) and (0, 2) puts its corner on the circle about
            // (2, 1) through both. The diagonal meets that circle at (0, 0) and (4, 2); asking for
            // a place apart from the first corner leaves the second.
            if (!third || !fourth || !third->node->opposite_direction_label(*fourth->node) ||
                third->node->same_direction_label(one.line) || !lie_apart(corner, one.ends.first))
                continue;
            // The opposite corner makes the third line square to the first chord. Where this is
            // already known, a link of that chord's middle is offered instead.
            if (mode_ == rule_mode::add)
                add(one.line, GRX_PERPENDICULAR, *third->node);
            else if (one.line.opposite_direction_label(*third->node))
                retire_if_implied(*one.middle.first,
                                  {across, other, one.ends, one.end_on_line, *one.middle.second, *diagonal,
                                   on_diagonal, *third, *fourth});
        }
    }

    /// The midline of a trapezoid or a triangle passes through the middle of the other side.
    void prune_parallel_through_midpoint(const bisected_chord &one) {
        // The base passes through the chord's first end and the midline, parallel to it, through
        // the middle. Another chord that starts on the base has its middle on the midline too if
        // its second end is as high as the first chord's.
        for (const auto [base, one_on_base] : few_lines_through(one.ends.first)) {
            if (base.same_set(one.line))
                continue;
            for (const auto [midline, one_on_midline] : few_lines_through(*one.middle.node)) {
                if (!midline.same_direction_label(base) || midline.same_set(base))
                    continue;
                for (const auto [corner, other_on_base] : few_points_on(base))
                    for (const bisected_chord &other : chords_.from(corner))
                        if (link_end *implied = incidence_of(*other.middle.node, midline))
                            prune_on_midline(*implied, one, other, base,
                                             {one_on_base, one_on_midline, other_on_base});
            }
        }
    }

    static void prune_on_midline(link_end &implied, const bisected_chord &one, const bisected_chord &other,
                                 const g_node &base, const reasons &because) {
        // Equal height is shown by a shared second end, as in a triangle, or by a line through
        // both ends parallel to the base, as in a trapezoid. With the base at height 0 and the
        // ends at 4, both middles are at 2. Otherwise nothing is pruned.
        if (one.ends.second.same_set(other.ends.second))
            retire_if_implied(implied, {one, other, because});
        else if (const auto top = common_line_of(one.ends.second, other.ends.second);
                 top && top->node->same_direction_label(base))
            retire_if_implied(implied, {one, other, because, *top});
    }

    /// A chord between two mirrored parallels has its middle on their axis.
    void prune_axis_through_midpoint(const bisected_chord &chord) {
        for (const auto [line, end_on_line] : few_lines_through(chord.ends.first))
            for (const symmetry &rails : mirrors_.of(line)) {
                // Between lines that lean, the middle need not be on the axis. Between parallels
                // at x = -2 and x = 2 it is at x = 0, wherever the ends lie along them.
                if (!line.same_direction_label(rails.axis))
                    continue;
                link_end *end_on_image = incidence_of(chord.ends.second, rails.second);
                link_end *implied = end_on_image ? incidence_of(*chord.middle.node, rails.axis) : nullptr;
                if (implied)
                    retire_if_implied(*implied, {chord, rails, end_on_line, *end_on_image});
            }
    }

    /// Two chords with mirrored middles: if two of their ends lie level, so do the other two.
    bool prune_double_point_symmetry(const symmetry &middles) {
        // Level means square to the axis of the middles.
        const auto level_line = [&](g_node &first, g_node &second) {
            const auto line = common_line_of(first, second);
            return line && line->node->opposite_direction_label(middles.axis) ? line : std::nullopt;
        };
        // Mirrored middles are equally far along the axis. With both at height 3 and one end of
        // each chord at 5, the other ends are both at 1. Reversing one chord is enough, since
        // reversing both merely exchanges upper and lower.
        for (const bisected_chord &one : chords_.about(middles.first))
            for (const bisected_chord &given : chords_.about(middles.second))
                for (const bisected_chord &other : from_both_ends(given)) {
                    const auto upper = level_line(one.ends.first, other.ends.first);
                    const auto lower = level_line(one.ends.second, other.ends.second);
                    // If upper and lower are one line, both chords lie along it and the four links
                    // do not describe two levels.
                    if (upper && lower && !upper->node->same_set(*lower->node))
                        retire_one_of({lower->second, upper->second, lower->first, upper->first},
                                      {middles, one, other});
                }
        return false;
    }

    mirror_map &mirrors_;
    bisected_chords chords_;
    rule_mode mode_;
    bool has_added_ = false;
};

void prune_mirrored_ellipse_incidence(const mirror_map &mirrors, const symmetry &points) {
    // An ellipse that is its own image carries the incidence of a point over to the point's image.
    // Incidences flagged D_PARAMETER_NODES are left standing.
    for (const auto [ellipse, on_ellipse] :
         few_neighbours(points.first, GRX_COINCIDENT, &g_node::is_ellipse_like))
        if (const mirror_image itself = mirrors.own_image(ellipse, points.axis))
            if (link_end *implied = incidence_of(points.second, ellipse);
                implied && !implied->dimension()->has_flag(D_PARAMETER_NODES))
                retire_if_implied(*implied, {points, itself, on_ellipse});
}

/// A circle that touches a line in a point.
struct contact_circle {
    g_node &centre;
    reasons because;
};

// Needs the point on the circle and the circle tangent to the line; both links are kept as
// reasons. Circles without a centre point are left out, as the caller works on centres.
std::vector<contact_circle> circles_touching_at(g_node &point, g_node &line) {
    std::vector<contact_circle> found;
    for (const auto [circle, on_circle] : few_circles_through(point))
        if (link_end *touch = tangency_of(circle, line))
            if (g_node *centre = find_centre_point(circle))
                found.push_back({*centre, {on_circle, *touch}});
    return found;
}

/// Circles touch a line across the axis in mirrored points, so their centres lie on mirrored uprights.
void prune_mirrored_tangent_circle_centre(const mirror_map &mirrors, const symmetry &points) {
    // With points at (-3, 0) and (3, 0) and the axis x = 0, circles that touch y = 0 there have
    // their centres on x = -3 and x = 3. The radii may differ, so the centres themselves need not
    // be images.
    const auto floor = common_line_of(points.first, points.second);
    if (!floor || !floor->node->opposite_direction_label(points.axis))
        return;
    for (const contact_circle &one : circles_touching_at(points.first, *floor->node))
        for (const auto [upright, centre_on_upright] : few_lines_through(one.centre)) {
            const mirror_image image = mirrors.image_of(upright, points.axis);
            // The upright must be parallel to the axis and have a known image. On the axis itself
            // it would be its own image and say nothing of a second line.
            if (!image || !upright.same_direction_label(points.axis) || upright.same_set(points.axis))
                continue;
            for (const contact_circle &other : circles_touching_at(points.second, *floor->node))
                // Between images the mirror takes more away than this.
                if (link_end *implied = incidence_of(other.centre, *image.node);
                    implied && !mirrors.find_by_place(one.centre, other.centre, points.axis))
                    retire_if_implied(*implied,
                                      {points, *floor, image, one.because, other.because, centre_on_upright});
        }
}

} // namespace

bool relate_point_symmetries(mirror_map &mirrors) { return chord_figures(mirrors, rule_mode::add).run(); }

// Chord figures go first, through a search of their own; the walk over mirrored points then
// handles ellipses and tangent circles, where the drawing has any. It adds nothing, hence the
// false.
void prune_symmetric_connections(mirror_map &mirrors) {
    chord_figures(mirrors, rule_mode::prune_only).run();
    const bool has_ellipses = current_solving_context().ellipse_count > 0;
    const bool has_tangents = current_solving_context().tangent_count > 0;
    mirrors.for_each([&](const symmetry &pair) {
        if (pair.first.is_point() && has_ellipses)
            prune_mirrored_ellipse_incidence(mirrors, pair);
        if (pair.first.is_point() && has_tangents)
            prune_mirrored_tangent_circle_centre(mirrors, pair);
        return false;
    });
}

} // namespace sketch_solver
