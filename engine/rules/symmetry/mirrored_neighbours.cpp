/*
 * Derives further relations from the symmetries in a mirror map: images of chord ends, of
 * concentric circles and of lines that meet on the axis, and parallel, perpendicular or coincident
 * links that follow from them. Geometry is matched by integer labels, where a negated direction
 * label means perpendicular and the absolute value covers both directions. A candidate found by
 * label goes to the map to be added, and the map's answer is gathered into the result. Lookup
 * tables are built afresh in each call, so nothing is remembered here from one call to the next.
 */
#include "engine/rules/symmetry/mirrored_neighbours.h"

#include "engine/base/solving_context.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/symmetry/mirror_searches.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

namespace sketch_solver {

namespace {

// ---- Chords ----

bool same_side_of_centre(const g_node &first, const g_node &second, const g_node &circle,
                         const g_node &line) {
    // Measures both points along the line from the centre's foot on it. Ends at -4 and 4 give -16
    // and lie on opposite sides; two points at 4 give 16.
    const vector2 centre = circle.shape->position(), along = line.shape->direction();
    return dot(first.shape->position() - centre, along) * dot(second.shape->position() - centre, along) > 0.0;
}

class chord_search {
public:
    explicit chord_search(mirror_map &mirrors) : mirrors_(mirrors) {}

    bool run() {
        // Diameters must be complete before the circles are visited, since the second pass looks
        // up both tables. Any point on such a line is noted, as it may turn out to be the centre
        // of a circle.
        for (g_node *line : distinct_geometries(mirrors_.graph(), &g_node::is_line))
            if (mirrors_.is_axis(*line) || line->group_has_fixed_member())
                for (const auto [centre, link] : points_on(*line))
                    note_diameter(centre, *line);
        bool changed = false;
        for (g_node *circle : distinct_geometries(mirrors_.graph(), &g_node::is_circle_kind))
            if (centres_.contains(circle->centre_label))
                changed |= chord_symmetries_of(*circle);
        return changed;
    }

private:
    void note_diameter(const g_node &centre, g_node &line) {
        centres_.insert(centre.centre_label);
        g_node *&known = diameters_[{centre.centre_label, line.direction_label}];
        // An axis, once noted, stays; a line that is merely fixed gives way to the next one found.
        if (!known || !mirrors_.is_axis(*known))
            known = &line;
    }

    bool chord_symmetries_of(g_node &circle) {
        bool changed = false;
        std::unordered_map<int, g_node *> first_ends;
        for (const auto [point, on_circle] : points_on(circle))
            for (const auto [chord, on_chord] : few_lines_through(point)) {
                // The negated label asks for a diameter square to the chord: a chord of direction
                // 7 looks up -7. A tangent is left out, as it meets the circle in one point and
                // has no two ends.
                const auto diameter = diameters_.find({circle.centre_label, -chord.direction_label});
                if (diameter == diameters_.end() || is_or_was_linked(chord, circle, GRX_TANGENT))
                    continue;
                // The first point seen on a chord stands for it and is at first paired with
                // itself, which relate_ends turns down. Later points are compared with that one.
                g_node &other = *first_ends.try_emplace(chord.rigid_label, &point).first->second;
                changed |= relate_ends(other, point, circle, chord, *diameter->second);
            }
        return changed;
    }

    bool relate_ends(g_node &first, g_node &second, const g_node &circle, const g_node &chord, g_node &axis) {
        if (first.same_set(second) || is_or_was_linked(first, axis, GRX_COINCIDENT) ||
            is_or_was_linked(second, axis, GRX_COINCIDENT) ||
            mirrors_.is_or_was_mirrored(first, second, axis))
            return false;
        // Ends that a ring relates are left to it.
        if (current_solving_context().patterned_count > 0 && circular_pattern_link(first, second))
            return false;
        // A line cuts a circle at two places equally far from the foot of the centre. Two points
        // on the same side are therefore one, and points on opposite sides are images in the
        // diameter.
        return same_side_of_centre(first, second, circle, chord)
                   ? mirrors_.relate(first, GRX_IDENTICAL, second)
                   : lie_apart(first, second) && mirrors_.add_symmetry_for_ties(first, second, axis);
    }

    mirror_map &mirrors_;
    std::unordered_set<int> centres_;
    label_map<g_node *> diameters_; ///< by centre and direction
};

// ---- Classes ----

bool has_links_beyond_centre(g_node &geometry) {
    return *find_group_link(
        geometry, link_scope::enabled, std::numeric_limits<int>::max(),
        [](const link_end &end) { return !end.dimension()->has_aspect(ASPECT_POSITION); });
}

/// The points and circles that have something to carry over, by centre and by radius.
class concentric_members {
public:
    explicit concentric_members(const mirror_map &mirrors) {
        for (g_node *geometry : distinct_geometries(mirrors.graph()))
            if (geometry->is_point_or_circle() && has_links_beyond_centre(*geometry))
                members_.push_back(geometry);
        // Both lookups search by bisection and rely on this order, centre first and then radius.
        // Labels of the members must not change while the list is in use.
        std::ranges::stable_sort(members_, {}, key_of);
    }

    auto at(const g_node &geometry) const {
        return std::ranges::equal_range(members_, geometry.centre_label, {}, &g_node::centre_label);
    }
    /// The one like `geometry` about `centre`; null when there is none.
    g_node *find(const g_node &geometry, const g_node &centre) const {
        // For a circle with centre label 4 and radius label 9, whose image has its centre at label
        // 6, this looks for (6, 9). The kind is checked because labels alone do not tell it.
        const auto found = std::ranges::equal_range(
            members_, std::pair(centre.centre_label, geometry.radius_label), {}, key_of);
        return !found.empty() && found.front()->same_kind(geometry) ? found.front() : nullptr;
    }

private:
    static std::pair<int, int> key_of(const g_node *member) {
        return {member->centre_label, member->radius_label};
    }

    std::vector<g_node *> members_;
};

/// Remembers the first symmetry of each class.
class class_images {
public:
    /// The one that came before `later` under that key; null when there is none.
    const symmetry *earlier(const label_key &key, const symmetry &later) {
        const auto [entry, is_new] = first_.try_emplace(key, later);
        return is_new ? nullptr : &entry->second;
    }

private:
    label_map<symmetry> first_;
};

// Two geometries about one centre, mirrored in the same axis, must have images about one centre.
// The earlier pair serves as the model for those that follow.
bool mirror_concentric_class(mirror_map &mirrors, const symmetry &pair, class_images &known) {
    const symmetry *earlier = known.earlier({pair.first.centre_label, pair.axis.rigid_label}, pair);
    return earlier && earlier->first.same_position_label(pair.first) &&
           mirrors.relate(earlier->second, GRX_CONCENTRIC, pair.second);
}

bool mirror_direction_class(mirror_map &mirrors, const symmetry &pair, class_images &known) {
    const auto relate_like = [&](const g_node &model, g_node &model_image) {
        return mirrors.relate(pair.second,
                              pair.first.same_direction_label(model) ? GRX_PARALLEL : GRX_PERPENDICULAR,
                              model_image);
    };
    // The axis itself can be the model here: a line parallel to it has a parallel image, and a
    // line square to it a square one.
    if (share_direction_class(pair.first, pair.axis))
        return relate_like(pair.axis, pair.axis);
    // Absolute labels let square axes share an entry, because they give the same image direction:
    // a line at 30 degrees goes to 150 in an axis at 90, and to -30, the same direction, in one at
    // 0.
    const symmetry *earlier =
        known.earlier({std::abs(pair.first.direction_label), std::abs(pair.axis.direction_label)}, pair);
    return earlier && share_direction_class(earlier->first, pair.first) &&
           share_direction_class(earlier->axis, pair.axis) && relate_like(earlier->first, earlier->second);
}

// ---- Lines that meet ----

bool symmetric_lines_at_axis_point(mirror_map &mirrors, const symmetry &points) {
    bool changed = false;
    for (const auto [line, link] : few_lines_through(points.first)) {
        if (mirrors.image_of(line, points.axis))
            continue;
        const auto on_axis = uncrowded_common_point(line, points.axis);
        // Two points apart determine the line. If the point on the axis fell on the mirrored
        // point, the image line would not be settled.
        if (!on_axis || !lie_apart(*on_axis->node, points.first))
            continue;
        const auto image = common_line_of(points.second, *on_axis->node);
        if (image && !mirrors.own_image(*image->node, points.axis))
            changed |= mirrors.add_symmetry_for_ties(line, *image->node, points.axis);
    }
    return changed;
}

/// All four meet where the axes cross.
bool complete_bisector_incidences(mirror_map &mirrors, const std::array<g_node *, 4> &lines) {
    bool changed = false;
    for (auto one = lines.begin(); one != lines.end(); ++one)
        for (auto other = lines.begin(); other != one; ++other) {
            const auto common = uncrowded_common_point(**one, **other);
            // Lines that overlap may share a point that is no crossing, so a common point alone is
            // not enough.
            if (common && lines_cross(**one, **other))
                for (g_node *line : lines)
                    changed |= mirrors.relate(*common->node, GRX_COINCIDENT, *line);
        }
    return changed;
}

} // namespace

bool symmetric_chord_points(mirror_map &mirrors) {
    return current_solving_context().circle_count > 0 && chord_search(mirrors).run();
}

bool symmetric_concentric_partners(mirror_map &mirrors) {
    if (current_solving_context().circle_count + current_solving_context().ellipse_count == 0)
        return false;
    const concentric_members members(mirrors);
    label_set done;
    return mirrors.for_each([&](const symmetry &pair) {
        // Several concentric pairs can lead to the same two centres. The unordered key lets such a
        // group through once per axis, from whichever side it is met first.
        if (!pair.first.has_position_kind() || pair.first.same_position_label(pair.second) ||
            !done.insert(
                     unordered_key(pair.first.centre_label, pair.second.centre_label, pair.axis.rigid_label))
                 .second)
            return false;
        bool changed = false;
        for (g_node *member : members.at(pair.first))
            if (g_node *image = members.find(*member, pair.second);
                image && !mirrors.image_of(*member, pair.axis))
                changed |= mirrors.add_symmetry(*member, *image, pair.axis);
        return changed;
    });
}

bool symmetric_lines_through_axis_point(mirror_map &mirrors) {
    return mirrors.for_each([&](const symmetry &pair) {
        return pair.first.is_point() && !mirrors.is_or_was_own_image(pair.first, pair.axis) &&
               symmetric_lines_at_axis_point(mirrors, pair);
    });
}

bool mirror_concentric_and_direction_classes(mirror_map &mirrors) {
    class_images centres, directions;
    return mirrors.for_each([&](const symmetry &pair) {
        bool changed = false;
        for (const symmetry &each : pair.both_ways()) {
            if (each.first.has_position_kind())
                changed |= mirror_concentric_class(mirrors, each, centres);
            if (each.first.has_direction_kind(true))
                changed |= mirror_direction_class(mirrors, each, directions);
        }
        return changed;
    });
}

bool perpendicular_images_of_diagonal_symmetry(mirror_map &mirrors) {
    // The key is unordered because 45 degrees is mutual: a line at 45 in an axis at 90 goes to
    // 135, and a line at 90 in an axis at 45 goes to 0, both square to where they began.
    const auto classes_of = [](const symmetry &pair) {
        return unordered_key(std::abs(pair.first.direction_label), std::abs(pair.axis.direction_label));
    };
    label_set diagonals;
    // The first walk just collects classes in which one pair is already known to be perpendicular.
    // The second carries this to the other pairs of those classes, tried by either member.
    mirrors.for_each([&](const symmetry &pair) {
        if (pair.first.opposite_direction_label(pair.second) && !share_direction_class(pair.first, pair.axis))
            diagonals.insert(classes_of(pair));
        return false;
    });
    return !diagonals.empty() && mirrors.for_each([&](const symmetry &pair) {
        return (diagonals.contains(classes_of(pair)) || diagonals.contains(classes_of(pair.reversed()))) &&
               mirrors.relate(pair.first, GRX_PERPENDICULAR, pair.second);
    });
}

bool coincidences_at_bisector_intersection(mirror_map &mirrors) {
    return mirrors.for_each([&](const symmetry &lines) {
        if (!lines.first.is_line() || lines.first.same_direction_label(lines.second))
            return false;
        bool changed = false;
        // Lines that cross have two bisectors, square to each other. Both must be known as axes of
        // this same pair.
        for (const symmetry &other : mirrors.of(lines.first))
            if (other.second.same_set(lines.second) && other.axis.opposite_direction_label(lines.axis))
                changed |= complete_bisector_incidences(
                    mirrors, {&lines.first, &lines.second, &lines.axis, &other.axis});
        return changed;
    });
}

} // namespace sketch_solver
