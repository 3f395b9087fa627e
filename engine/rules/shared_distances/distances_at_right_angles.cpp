// Equalities that others imply where lines are perpendicular.

#include "engine/rules/shared_distances/shared_distance_figures.h"

namespace sketch_solver {

/// Right triangles with equal legs have equal hypotenuses.
void shared_distance_right_triangles(equal_lengths &lengths) {
    struct triangle {
        length hypotenuse, first_leg, second_leg;
    };
    findings_by_key<3, triangle> triangles;
    for (const stated_distance &hypotenuse : lengths.distances()) {
        if (!hypotenuse.joins_points())
            continue;
        // One end is enough, since a triangle has the same two legs from either. An end with no
        // distances listed gives way to the other.
        const g_node &start =
            lengths.distances_at(*hypotenuse.first).empty() ? *hypotenuse.second : *hypotenuse.first;
        for (const stated_distance *leg : lengths.distances_at(start)) {
            const stated_distance *other =
                leg == &hypotenuse || !leg->line
                    ? nullptr
                    : lengths.distance_between(leg->other_end(start), hypotenuse.other_end(start));
            // The right angle is read from the direction labels of the two lines, not from the
            // drawing.
            if (!other || !other->line || !other->line->opposite_direction_label(*leg->line))
                continue;
            triangle found{hypotenuse.measure, leg->measure, other->measure};
            // Legs in classes 7 and 3 are put as 3 and 7, so triangles match whichever leg was met
            // first.
            if (lengths.value_id(found.first_leg) > lengths.value_id(found.second_leg))
                std::swap(found.first_leg, found.second_leg);
            triangles.add({lengths.value_id(found.hypotenuse), lengths.value_id(found.first_leg),
                           lengths.value_id(found.second_leg)},
                          found);
        }
    }
    // The key holds all three classes, so the hypotenuses that meet here are already in one class,
    // and the equal legs are the reason their equality can go.
    triangles.for_each_repetition([&lengths](const triangle &one, const triangle &other) {
        return lengths.prune_equality({one.hypotenuse, other.hypotenuse},
                                      {{one.first_leg, other.first_leg}, {one.second_leg, other.second_leg}});
    });
}

/// A segment and an equal parallel one that end on one perpendicular start on one as well. Two such pairs
/// that put the same point on the same perpendicular say one thing.
void shared_distance_point_lines(equal_lengths &lengths) {
    const contact_facts &facts = lengths.facts;
    struct segment {
        const g_node *start;
        vector2 run;
        length measure;
        int across_label;
    };
    findings_by_key<2, segment> by_end_line;
    for (const stated_distance &distance : lengths.distances())
        if (const g_node *along = distance.line)
            for (const g_node *end : {distance.first, distance.second})
                if (const g_node *across = facts.line_through(*end, -along->direction_label)) {
                    const g_node &start = distance.other_end(*end);
                    by_end_line.add({across->rigid_label, lengths.value_id(distance.measure)},
                                    {&start, place_of(*end) - place_of(start), distance.measure,
                                     across->direction_label});
                }

    findings_by_key<2, equality> by_start_line;
    const auto note = [&](const segment &one, const segment &other) {
        // The equality of the two lengths puts the start of `one` on this perpendicular, which
        // passes through the start of `other`.
        if (const g_node *across = facts.line_through(*other.start, other.across_label))
            by_start_line.add({one.start->rigid_label, across->rigid_label}, {one.measure, other.measure});
    };
    by_end_line.for_each_repetition([&](const segment &one, const segment &other) {
        // Runs that point opposite ways reach the perpendicular from its two sides: starts at -5
        // and 5 from it lie on no common parallel to it.
        if (dot(one.run, other.run) > 0.0) {
            note(one, other);
            note(other, one);
        }
        return false;
    });
    // Say a point is 5 from the line x = 0, and so is a point on x = 5; that puts the first on x =
    // 5 as well. Both are then 7 from x = 12, so a second equality that says so adds nothing.
    by_start_line.for_each_repetition(
        [&lengths](equality known, equality next) { return lengths.prune_equality(next, {known}); });
}

} // namespace sketch_solver
