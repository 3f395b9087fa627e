// Lengths that are mirror images of each other.

#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/shared_distances/shared_distance_figures.h"

namespace sketch_solver {

namespace {

// An image by symmetry settles the matter alone, and a line that is its own image does not count.
// The drawing is asked just where all three lines are fixed.
bool mirror_lines_about(const contact_facts &facts, const g_node &one, const g_node &other,
                        const g_node &axis) {
    if (const g_node *image = facts.image_of(one, axis))
        return image->same_set(other) && !one.same_set(other);
    return facts.is_fixed(one) && facts.is_fixed(other) && facts.is_fixed(axis) &&
           are_parallel(*one.shape, *axis.shape) && are_symmetric(*one.shape, *other.shape, *axis.shape);
}

/// Two centres that the centre `middle` on `axis` is equally far from are then mirror images: the axis is
/// perpendicular to their line, or they lie on mirrored lines and are drawn so.
bool become_images(const contact_facts &facts, const g_node &first, const g_node &second, const g_node &axis,
                   const g_node &middle) {
    const g_node *one = facts.centres().centre_of(first), *other = facts.centres().centre_of(second);
    const vector2 across = place_of(second) - place_of(first);
    const vector2 image = mirror_point_in_line(place_of(first), *axis.shape);
    // The second centre has to be drawn within a quarter of their distance from the image of the
    // first: within 2 for centres 8 apart. Centres drawn at one place fail, since 0 is not less
    // than 0.
    if (!one || !other || !((image - place_of(second)).length() < across.length() / 4.0))
        return false;
    if (const g_node *line = facts.line_of(*one, *other); line && line->opposite_direction_label(axis))
        return true;
    // A line has two places as far from the middle.
    const auto shows_image = [&](const g_node &line) {
        // With the middle at (0, 0) and the line y = 3, a centre 5 away may be at (-4, 3) or (4,
        // 3), so the image shows which is meant.
        return lean_to_one_side(line.shape->line_direction(), image - place_of(middle),
                                place_of(second) - place_of(middle));
    };
    const contact_facts::geometry_list through_other = facts.meeting(*other, &g_node::is_line);
    return std::ranges::any_of(facts.meeting(*one, &g_node::is_line), [&](const g_node *line) {
        return std::ranges::any_of(through_other, [&](const g_node *next) {
            return mirror_lines_about(facts, *line, *next, axis) && shows_image(*next);
        });
    });
}

} // namespace

// Reflection keeps lengths, so the images of both ends in one axis are as far apart as the ends:
// places 2 and 5 to the right of the axis give 3, as do 2 and 5 to its left. What is found joins
// the class `id`.
void shared_distance_mirrored(equal_lengths &lengths, int id, g_node &first, g_node &second,
                              measured_from ends) {
    const contact_facts &facts = lengths.facts;
    for (const auto &[near, far] : {std::pair(&first, &second), {&second, &first}}) {
        for (const auto [axis, image] : facts.mirrorings(*near))
            if (const g_node *far_image = facts.image_of(*far, *axis))
                lengths.equate(id, ends == FROM_RIMS ? lengths.between_rims(*image, *far_image)
                                                     : lengths.between(*image, *far_image));
        // A MIDPOINT at 5 between ends at 0 and 10 is 5 from both. That is an equality of centres
        // and says nothing of radii, so lengths between rims are left out.
        if (ends == FROM_CENTRES)
            for (const g_node *other : facts.balanced_with(*near, *far))
                lengths.equate(id, lengths.between(*other, *far));
    }
}

/// The segment joins a point to its image. A second image of the point, in an axis that crosses the first
/// halfway to it, is as far from the first axis.
void shared_distance_symmetric_points(equal_lengths &lengths, int id, g_node &first, g_node &second) {
    const contact_facts &facts = lengths.facts;
    // Take the first axis x = 0, the point (3, 1) and its second image (-3, -1). Halfway is (0,
    // 0), on that axis, so both places are 3 from it and each is 6 from its own image.
    for (const auto &[point, far] : {std::pair(&first, &second), {&second, &first}})
        for (const auto [axis, image] : facts.mirrorings(*point)) {
            if (!image->same_set(*far))
                continue;
            for (const auto [other_axis, other] : facts.mirrorings(*point)) {
                const g_node *line = other_axis != axis ? facts.line_of(*point, *other) : nullptr;
                const g_node *other_image = line ? facts.image_of(*other, *axis) : nullptr;
                // The other axis crosses this line halfway between the point and its second image,
                // so a point that meets both is the middle. The crossing is not computed: without
                // such a point nothing is equated.
                if (other_image &&
                    std::ranges::any_of(
                        facts.meeting_both(*line, *other_axis, &g_node::is_point),
                        [&, through = axis](const g_node *middle) { return facts.meet(*middle, *through); }))
                    lengths.equate(id, lengths.between(*other, *other_image));
            }
        }
}

centre_distances::centre_distances(equal_lengths &lengths) : lengths_(lengths) {
    // Each reach is stored from both ends, so that the rules can group by `from` alone. The radii
    // change places with the ends, while the third entry of the shape reads the same both ways.
    const auto add_both_ways = [this](reach one) {
        reaches_.push_back(one);
        std::swap(one.from, one.to);
        std::swap(one.shape[0], one.shape[1]);
        reaches_.push_back(one);
    };
    for (const stated_distance &distance : lengths.distances()) {
        if (!distance.joins_points())
            continue;
        add_both_ways({distance.first, distance.second, distance.measure, distance.measure, {}});
        for (const tangent_segment &tangent :
             tangent_segments(lengths.facts, *distance.first, *distance.second)) {
            g_node &from = *tangent.first, &to = *tangent.second;
            if (from.is_point() && to.is_point())
                continue;
            // For radii 4 and 2 and centres 10 apart, a tangent that runs between the circles is 8
            // long and one with both on one side about 9.8, so the two must not share a key.
            const bool runs_between = from.same_kind(to) && !tangent.has_circles_on_one_side();
            add_both_ways({&from,
                           &to,
                           distance.measure,
                           {name_segment(lengths, from, to)},
                           {from.radius_label, to.radius_label, runs_between}});
        }
    }
}

void centre_distances::shared_distance_circle_points_tangent() {
    findings_by_key<5, const reach *> tangents;
    // Of the two copies the one with the larger label first is taken: labels 4 and 7 give 7, 4
    // from either end. Plain distances have 0 here and stay out.
    for (const reach &next : reaches_)
        if (next.shape[0] >= next.shape[1] && next.shape[0] != 0)
            tangents.add({next.shape[0], next.shape[1], next.shape[2], lengths_.value_id(next.stated),
                          lengths_.value_id(next.centres)},
                         &next);
    tangents.for_each_repetition([this](const reach *one, const reach *other) {
        // The radii and the side are alike by the key, so equal distances between the centres
        // already imply equal tangents.
        return lengths_.prune_equality({one->stated, other->stated}, {{one->centres, other->centres}});
    });
}

void centre_distances::shared_distance_line_chain() {
    findings_by_key<5, const reach *> from_one_centre;
    for (const reach &next : reaches_)
        from_one_centre.add({next.from->centre_label, lengths_.value_id(next.stated), next.shape[0],
                             next.shape[1], next.shape[2]},
                            &next);

    // Each says that one centre is equally far from two others.
    using balance = std::pair<const reach *, const reach *>;
    findings_by_key<2, balance> balances;
    from_one_centre.for_each_repetition([&balances](const reach *one, const reach *other) {
        // Two reaches to one centre balance nothing. Sorting the labels gives a pair of centres
        // one key, whichever reach came first.
        if (const auto [low, high] = std::minmax(one->to->centre_label, other->to->centre_label); low != high)
            balances.add({low, high}, {one, other});
        return false;
    });

    const contact_facts &facts = lengths_.facts;
    // Centres at (0, 12) and (0, -12) are both 13 from (-5, 0), which makes them mirror images in
    // the axis y = 0. They are then equally far from (9, 0) too, at 15, so the second equality
    // follows from the first.
    balances.for_each_repetition([&](balance known, balance next) {
        const g_node *first = facts.centres().centre_of(*known.first->from);
        const g_node *second = facts.centres().centre_of(*next.first->from);
        const g_node *axis = first && second ? facts.line_of(*first, *second) : nullptr;
        return axis && become_images(facts, *known.first->to, *known.second->to, *axis, *known.first->from) &&
               lengths_.prune_equality({next.first->stated, next.second->stated},
                                       {{known.first->stated, known.second->stated}});
    });
}

} // namespace sketch_solver
