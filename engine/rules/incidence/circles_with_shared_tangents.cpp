/*
 * Takes out tangencies and incidences around circles that follow from other connections. Each
 * exported function starts from one circle or line, gathers neighbours that form a certain figure,
 * checks it by labels and partly by the drawing, and then retires one connection on the strength
 * of the rest. A circle without a known centre takes no part. The two functions for equal circles
 * collect rows and leave the choice to one shared helper. Nothing is kept here between calls; what
 * must be remembered travels in the sets that the caller passes.
 */
#include "engine/rules/incidence/circles_with_shared_tangents.h"

#include "engine/rules/connections/connection_pruning.h"

#include <algorithm>
#include <limits>
#include <tuple>

namespace sketch_solver {

namespace {

// A connection disabled for another reason, and not listed in the set, does not count.
bool counts_as_present(const d_node &connection, const just_pruned &earlier) {
    return connection.first_end->is_enabled() || earlier.contains(&connection);
}

ptr_stack<link_end> collect_links_with_pruned(g_node &geometry, dimension_type_code type, kind_test is_wanted,
                                              const just_pruned &earlier) {
    ptr_stack<link_end> found;
    // The visitor returns false throughout, so the search does not stop at a match but collects
    // them all, and the largest possible limit keeps crowded geometries in. Disabled links are
    // visited too and then sorted out by counts_as_present.
    find_group_link(geometry, link_scope::all, std::numeric_limits<int>::max(), [&](link_end &end) {
        if (end.type() == type && (end.far_node()->*is_wanted)() && !end.far_node()->same_set(geometry) &&
            counts_as_present(*end.dimension(), earlier))
            found.push(&end);
        return false;
    });
    return found;
}

link_end *find_link_with_pruned(g_node &near, g_node &far, dimension_type_code type,
                                const just_pruned &earlier) {
    return find_link_between_groups(near, far, link_scope::all, [&](const d_node &connection) {
        return connection.type == type && counts_as_present(connection, earlier);
    });
}

std::optional<common_neighbour> common_line_with_pruned(g_node &first, g_node &second,
                                                        const just_pruned &earlier) {
    // Starts at the less crowded of the two, so that fewer lines have to be looked up at the
    // other. The result is turned back, so its first link belongs to the first argument whichever
    // side the search began on.
    const bool from_second = is_more_crowded(first, second);
    g_node &start = from_second ? second : first, &other = from_second ? first : second;
    for (link_end *end : collect_links_with_pruned(start, GRX_COINCIDENT, &g_node::is_line, earlier))
        if (link_end *match = find_link_with_pruned(other, *end->far_node(), GRX_COINCIDENT, earlier))
            return common_neighbour{end->far_node(), from_second ? match : end, from_second ? end : match};
    return std::nullopt;
}

/// One of several circles that lie alike when their traits are equal. `premise` is what each of them needs,
/// and `consequence` what only the first needs.
struct circle_in_row {
    // What the three numbers mean is up to the caller. Equal traits must be enough to make the
    // consequence of one circle hold for the next.
    std::tuple<int, int, int> traits;
    link_end *premise, *consequence;
};

void prune_all_but_first(std::vector<circle_in_row> &row) {
    // Within equal traits, a consequence that is out of play sorts to the front, because false
    // comes before true. If it is still enabled it becomes the reference, and those in play are
    // retired on its account.
    std::ranges::stable_sort(row, {}, [](const circle_in_row &circle) {
        return std::pair(circle.traits, !circle.consequence->dimension()->is_out_of_play());
    });
    const circle_in_row *first = nullptr;
    for (const circle_in_row &next : row) {
        if (next.consequence->is_disabled())
            continue;
        // A new reference is taken when the traits change or when the old one has itself been
        // disabled. With traits (3,7,0), (3,7,0) and (3,8,0), the second circle is pruned by the
        // first and the third starts afresh.
        if (!first || first->traits != next.traits || first->consequence->is_disabled())
            first = &next;
        else if (next.consequence != first->consequence)
            prune_with_duplicates(*next.consequence, {first->consequence, first->premise, next.premise});
    }
}

bool touch_from_outside(const link_end &tangency) {
    return way_of_touching(*tangency.owner_node(), *tangency.far_node()) == TOUCHES_OUTSIDE;
}

std::optional<common_neighbour> centre_line(const g_node &first, const g_node &second,
                                            const concentric_classes &centres) {
    g_node *one = centres.centre_of(first), *other = centres.centre_of(second);
    // Centres that coincide would lie on many common lines and give no direction, so both the
    // points and the drawing must keep them apart.
    if (!one || !other || one == other || !are_drawn_apart(first, second, radius_of(first)))
        return std::nullopt;
    return common_line_of(*one, *other);
}

} // namespace

void prune_common_tangent_circles(g_node &circle, const concentric_classes &centres,
                                  const just_pruned &earlier, just_pruned &pruned) {
    g_node *centre = centres.centre_of(circle);
    if (!centre)
        return;
    for (link_end *touch : collect_links_with_pruned(circle, GRX_TANGENT, &g_node::is_circle_kind, earlier)) {
        g_node &other = *touch->far_node(), *other_centre = centres.centre_of(other);
        // The line of centres may have lost one of its incidences earlier in the pass and is still
        // found.
        const auto axis = other_centre && other_centre != centre
                              ? common_line_with_pruned(*centre, *other_centre, earlier)
                              : std::nullopt;
        if (!axis)
            continue;
        for (const auto [line, first, second] :
             common_neighbours({circle, GRX_TANGENT}, {other, GRX_TANGENT}, &g_node::is_line)) {
            const std::array parts{touch, axis->first, axis->second};
            // Of the touch and the two incidences on the axis, one follows from the others. With
            // the line y = 0 and centres (0,2) and (0,5), radii 2 and 5 differ by the centre
            // distance 3, so the circles touch. If two of the three are already disabled, a third
            // must not follow.
            if (!line->opposite_direction_label(*axis->node) ||
                std::ranges::count_if(parts, &link_end::is_disabled) > 1)
                continue;
            // The result is dereferenced without a test, which relies on the check above: with at
            // most one part disabled, one outside the earlier set remains. The touch comes first
            // in the array and is preferred.
            link_end *implied = *std::ranges::find_if(
                parts, [&earlier](const link_end *part) { return !earlier.contains(part->dimension()); });
            if (prune_with_duplicates(*implied, {touch, axis->first, axis->second, first, second}))
                pruned.insert(implied->dimension());
        }
    }
}

void prune_equal_circles_about_circle(g_node &circle, const concentric_classes &centres,
                                      const just_pruned &earlier) {
    std::vector<circle_in_row> row;
    for (link_end *touch : collect_links_with_pruned(circle, GRX_TANGENT, &g_node::is_circle_kind, earlier)) {
        const g_node &ball = *touch->far_node();
        g_node *centre = centres.centre_of(ball);
        // Circles with radius label 0 are left out, or they would all pass for equal.
        if (!centre || ball.radius_label == 0 || is_crowded(*centre))
            continue;
        // Around a circle of radius 10, balls of radius 2 have their centres at distance 12
        // outside and 8 inside, hence the way of touching among the traits. The first ball fixes
        // the size of the concentric circle, and the others need only their touch.
        for (const auto [pitch, link] : circles_through(*centre))
            if (pitch.same_position_label(circle))
                row.push_back(
                    {{ball.radius_label, pitch.rigid_label, way_of_touching(ball, circle)}, touch, &link});
    }
    prune_all_but_first(row);
}

void prune_equal_circles_along_line(g_node &line, const concentric_classes &centres,
                                    const just_pruned &earlier) {
    const neighbours touching = tangent_circles(line);
    if (touching.size() < 2)
        return;
    std::vector<circle_in_row> row;
    for (const auto [circle, touch] : touching) {
        g_node *centre = centres.centre_of(circle);
        if (!centre || circle.radius_label == 0 || is_crowded(*centre))
            continue;
        // Here the roles are reversed: the incidence on the parallel is the premise and the touch
        // the consequence. If one circle of radius 3 centred on y = 3 touches y = 0, so does each
        // equal circle centred there.
        for (link_end *link : collect_links_with_pruned(*centre, GRX_COINCIDENT, &g_node::is_line, earlier))
            if (link->far_node()->same_direction_label(line))
                row.push_back({{circle.radius_label, link->far_node()->rigid_label, 0}, link, &touch});
    }
    prune_all_but_first(row);
}

void prune_circle_through_centre(g_node &circle, const concentric_classes &centres) {
    g_node *centre = centres.centre_of(circle);
    if (!centre || is_crowded(*centre))
        return;
    for (const auto [other, through_centre] : circles_through(*centre)) {
        g_node *contact = centres.centre_of(other);
        // The centre of the other circle must lie on this one, as it is to be the point of
        // contact.
        const link_end *on_circle = contact ? incidence_of(*contact, circle) : nullptr;
        if (!on_circle)
            continue;
        for (const auto [line, touch, on_line] :
             common_neighbours({circle, GRX_TANGENT}, {*contact, GRX_COINCIDENT}, &g_node::is_line))
            for (const auto [parallel, implied, on_parallel] :
                 common_neighbours({other, GRX_TANGENT}, {*centre, GRX_COINCIDENT}, &g_node::is_line))
                if (parallel->same_direction_label(*line))
                    prune_given(implied, {&through_centre, on_circle, touch, on_line, on_parallel});
    }
}

void prune_tangent_circle_ring(g_node &circle, const concentric_classes &centres) {
    if (!centres.centre_of(circle) || is_crowded(circle))
        return;
    for (const auto [left, to_left] : tangent_circles(circle)) {
        if (!touch_from_outside(to_left) || is_crowded(left))
            continue;
        // The starting circle turns up here as well, but centre_line rejects it because both
        // centres are the same point. The same holds for left among the candidates for right.
        for (const auto [opposite, from_left] : tangent_circles(left)) {
            const auto diagonal = opposite.same_radius_label(circle) && touch_from_outside(from_left)
                                      ? centre_line(circle, opposite, centres)
                                      : std::nullopt;
            if (!diagonal)
                continue;
            for (const auto [right, to_right, implied] :
                 common_neighbours({circle, GRX_TANGENT}, {opposite, GRX_TANGENT}, &g_node::is_circle_kind)) {
                const auto across =
                    right->same_radius_label(left) ? centre_line(left, *right, centres) : std::nullopt;
                // Perpendicular diagonals make the sums of the squares of opposite sides equal.
                // With radii 2 and 3 touching from outside, three sides are 5, so the fourth is 5
                // too, which is just the sum of its radii.
                if (across && across->node->opposite_direction_label(*diagonal->node) &&
                    touch_from_outside(*to_right) && touch_from_outside(*implied))
                    prune_given(implied, {&to_left, &from_left, to_right, diagonal->first, diagonal->second,
                                          across->first, across->second});
            }
        }
    }
}

void prune_mirrored_tangency(g_node &circle, const concentric_classes &centres) {
    g_node *centre = centres.centre_of(circle);
    if (!centre)
        return;
    for (const auto [line, touch] : tangent_lines(circle)) {
        if (touch.dimension()->help_case() != HELP_CHOICE_NONE || is_crowded(line))
            continue;
        for (const auto [hub, spoke] : neighbours(line, GRX_SYMMETRIC_SPOKE)) {
            g_node &axis = *spoke.dimension()->third_geometry();
            link_end *implied = tangency_of(circle, *spoke.other_node());
            // The test on touch keeps a line and its image from retiring each other: when the loop
            // comes to the image, its tangency may already be gone. With the axis y = 0 and a
            // tangent y = 3, a circle centred on the axis has radius 3 and reaches y = -3 as well.
            if (implied && implied != &touch && touch.is_enabled() && line.same_direction_label(axis) &&
                incidence_of(*centre, axis))
                implied->dimension()->retire(PRUNED);
        }
    }
}

} // namespace sketch_solver
