/*
 * Decides whether the two lines of a diamond are one, or its two points are, from fixed geometry,
 * directions, distances and mirror images. The lines and the points are judged apart, and
 * analyse_zero_diamond combines the two verdicts into a choice, a contradiction or no answer.
 * Tests that take a proof list add the connections they rest on; with a null list they answer yes
 * or no. Crowded geometry is passed over in many of the searches, so a negative answer means that
 * nothing was found, not that the two coincide. The line measures are built once, at first need,
 * and serve all later diamonds.
 */
#include "engine/rules/identity/line_diamond_evidence.h"

#include "engine/graph/searching_functors.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/figure_searches.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

void note(evidence_list *proof, const link_end &link) {
    if (proof)
        proof->push(link.dimension());
}

void note_path(evidence_list &proof, const ptr_stack<link_end> &path) {
    for (const link_end *step : path)
        proof.push(step->dimension());
}

/// What makes the two concentric.
void trace_position_path(g_node &start, const g_node &target, evidence_list &proof) {
    ptr_stack<link_end> path;
    position_path_search search(target, false, &path);
    start.run_network_walk(search);
    start.end_network_walk(search);
    note_path(proof, path);
}

/// What settles the angle of the two: a chain from one to the other, or from each to fixed geometry.
void angular_path_search(g_node &start, g_node &target, evidence_list &proof) {
    ptr_stack<link_end> path;
    direction_path_search search(target, true, &path);
    start.run_network_walk(search);
    start.end_network_walk(search);
    note_path(proof, path);
    // Without a chain between the two, the angle of each has to come from fixed geometry, so both
    // ways there belong to the proof.
    if (!search.found)
        for (g_node *line : {&start, &target})
            find_fixed_through_angles(*line, proof);
}

/// A distance between the lines, or two statements about their angle, are the application's own business.
bool are_stated_against_each_other(g_node &first, g_node &second) {
    const auto find = [&](auto accepts) {
        return find_link_between_groups(first, second, link_scope::enabled, accepts);
    };
    if (find([](const d_node &link) { return link.type == GRX_DISTANCE; }))
        return true;
    const link_end *angular = find([](const d_node &link) { return link.is_angular_type(); });
    // A second link of the same type repeats the first and does not count, except for GRX_ANGLE,
    // where two links may state different values.
    return angular && find([one = angular->dimension()](const d_node &link) {
               return &link != one && link.is_angular_type() &&
                      (link.type != one->type || link.type == GRX_ANGLE);
           });
}

/// The direction that two fixed points on the line give it.
std::optional<vector2> two_fixed_points_on_line(g_node &line) {
    // For a crowded line the answer is the same as for one without two fixed points: no direction.
    if (is_crowded(line))
        return std::nullopt;
    std::optional<vector2> first;
    for (const auto [point, link] : points_on(line)) {
        if (!point.is_plainly_fixed())
            continue;
        // Points that coincide with the first one give no usable direction and are skipped. Fixed
        // points at (0, 0), (0, 0) and (3, 4) give (0.6, 0.8).
        if (!first)
            first = place_of(point);
        else if ((place_of(point) - *first).length() > linear_resolution())
            return unit_vector(place_of(point) - *first);
    }
    return std::nullopt;
}

bool fixed_points_turn_apart(g_node &first, g_node &second) {
    const std::optional<vector2> one = two_fixed_points_on_line(first);
    const std::optional<vector2> other = one ? two_fixed_points_on_line(second) : std::nullopt;
    // The cross product of unit vectors is the sine of the angle between them. Its absolute value
    // makes opposite directions count as parallel, since the order of the two points on a line
    // means nothing.
    return other && std::abs(cross(*one, *other)) >= angular_resolution();
}

/// `point` lies on a curve that cannot pass through `other`.
bool lies_on_curve_that_misses(g_node &point, g_node &other, evidence_list *proof) {
    if (is_crowded(point))
        return false;
    // May be null; the test against fixed curves is then left out, and the one by position still
    // runs.
    const g_node *fixed_other = other.fixed_member_of_group();
    for (const auto [curve, link] : neighbours(point, GRX_COINCIDENT)) {
        // Here `other` has the position of the curve itself, as the centre of a circle has, so a
        // point on the curve is kept away from it. The proof needs the contact and also what makes
        // the two concentric.
        if (curve.has_position_kind() && curve.same_position_label(other)) {
            note(proof, link);
            if (proof)
                trace_position_path(other, curve, *proof);
            return true;
        }
        // What a curve of the diamond itself demands is no evidence against the diamond.
        if (fixed_other && curve.is_plainly_fixed() && !incidence_of(other, curve) &&
            !are_incident(*curve.shape, *fixed_other->shape)) {
            note(proof, link);
            return true;
        }
    }
    return false;
}

/// Two points, and the pairs that mirrors make of them: where one of these is held apart, all are.
class mirrored_pairs {
public:
    struct pair {
        g_node *one, *other;
        int origin;                              ///< the pair of which it is the image
        const link_end *one_spoke, *other_spoke; ///< to that; null for a point on the axis
    };

    // The pair to be judged has index 0 and no origin; every other pair leads back to it.
    mirrored_pairs(g_node &first, g_node &second) : pairs_{{&first, &second, -1, nullptr, nullptr}} {}

    int count() const { return pairs_.size(); }
    const pair &operator[](int index) const { return pairs_[index]; }

    // A mirror keeps distances, so the image of a pair is apart exactly when the pair is. An image
    // needs both points carried over by one axis: each has a spoke to it, or one has a spoke and
    // the other lies on the axis and is its own image.
    void add_images_of(int index) {
        g_node &one = *pairs_[index].one, &other = *pairs_[index].other;
        if (is_crowded(one) || is_crowded(other))
            return;
        const neighbours of_other(other, GRX_SYMMETRIC_SPOKE);
        for (const auto [hub, spoke] : neighbours(one, GRX_SYMMETRIC_SPOKE)) {
            g_node &axis = *spoke.dimension()->third_geometry();
            if (incidence_of(other, axis))
                add({spoke.other_node(), &other, index, &spoke, nullptr});
            for (const auto [other_hub, other_spoke] : of_other)
                if (other_spoke.dimension()->third_geometry()->same_set(axis))
                    add({spoke.other_node(), other_spoke.other_node(), index, &spoke, &other_spoke});
        }
        // The case left over from the loop above: `one` lies on the axis and `other` is mirrored.
        for (const auto [hub, spoke] : of_other)
            if (incidence_of(one, *spoke.dimension()->third_geometry()))
                add({&one, spoke.other_node(), index, nullptr, &spoke});
    }

    void note_way_to(int index, evidence_list *proof) const {
        // Follows the origins back to pair 0. If pair 3 came from pair 1, and that from pair 0,
        // the spokes of 3 are noted and then those of 1.
        for (int step = index; step > 0; step = pairs_[step].origin)
            for (const link_end *spoke : {pairs_[step].one_spoke, pairs_[step].other_spoke})
                if (spoke)
                    note(proof, *spoke);
    }

private:
    // Images have images of their own, and crossing axes can go on making them, so the number is
    // bounded. Pairs beyond it are not tried, which can lose evidence but not invent any.
    static constexpr int most_pairs = 16;

    void add(const pair &image) {
        const auto is_known = [&image](const pair &known) {
            return known.one->same_set(*image.one) && known.other->same_set(*image.other);
        };
        // A pair that is already in one set cannot be held apart, and a known pair would only be
        // searched twice.
        if (pairs_.size() < most_pairs && !image.one->same_set(*image.other) &&
            std::ranges::none_of(pairs_, is_known))
            pairs_.push_back(image);
    }

    small_array<pair, most_pairs> pairs_;
};

} // namespace

// The first call adds up the measures of the whole graph; later calls return the same object.
line_measures &diamond_evidence::measures() { return measures_ ? *measures_ : measures_.emplace(graph_); }

// Each point lies on one of two lines that keep a distance from each other, so the points cannot
// meet. Both contacts go into the proof.
bool diamond_evidence::lie_on_offset_lines(g_node &first, g_node &second, evidence_list *proof) {
    if (is_crowded(first) || is_crowded(second))
        return false;
    const neighbours through_second = lines_through(second);
    for (const auto [line, link] : lines_through(first))
        for (const auto [other, other_link] : through_second)
            if (line.same_extra_label(other) && !line.same_set(other) && measures().are_offset(line, other)) {
                note(proof, link);
                note(proof, other_link);
                return true;
            }
    return false;
}

bool diamond_evidence::directly_held_apart(g_node &first, g_node &second, evidence_list *proof) {
    if (const link_end *distance =
            find_link_between_groups(first, second, link_scope::enabled, [](const d_node &d) {
                // Counts a distance with a value of its own that is clearly not zero. One whose
                // value is linked or computed proves nothing here, as it may still change.
                return d.type == GRX_DISTANCE && !d.value_node_link() && !d.value_end &&
                       !d.computes_value() && std::abs(d.value()) > linear_resolution();
            })) {
        note(proof, *distance);
        return true;
    }
    // The tests stop at the first that succeeds, and each notes links just before it answers yes,
    // so the proof holds one reason and not a mixture.
    return lies_on_curve_that_misses(first, second, proof) ||
           lies_on_curve_that_misses(second, first, proof) || lie_on_offset_lines(first, second, proof);
}

bool diamond_evidence::points_held_apart(g_node &first, g_node &second, evidence_list *proof) {
    mirrored_pairs pairs(first, second);
    // The list grows inside the loop: the images of each pair are added behind it and examined in
    // their turn, nearest images first. The count is therefore read anew each time.
    for (int index = 0; index < pairs.count(); ++index) {
        // A copy, so that it does not depend on the list, which grows below.
        const mirrored_pairs::pair points = pairs[index];
        if (directly_held_apart(*points.one, *points.other, proof)) {
            pairs.note_way_to(index, proof);
            return true;
        }
        pairs.add_images_of(index);
    }
    return false;
}

/// A point of the first lies on a line at a distance from the second.
bool diamond_evidence::lines_held_apart_from(g_node &first, g_node &second) {
    if (is_crowded(first))
        return false;
    // Such a point cannot lie on the second line, so the two lines are not one.
    for (const auto [point, link] : points_on(first))
        if (!is_crowded(point))
            for (const auto [line, other_link] : lines_through(point))
                if (line.same_extra_label(second) && !line.same_set(first) &&
                    measures().are_offset(line, second))
                    return true;
    return false;
}

diamond_evidence::diamond_verdict diamond_evidence::judge_lines(const diamond &lines) {
    g_node &x = lines.x(), &y = lines.y();
    // The less crowded line is asked for a fixed member first; if it has none, the other need not
    // be searched.
    const bool y_is_smaller = is_more_crowded(x, y);
    const g_node *one_fixed = (y_is_smaller ? y : x).fixed_member_of_group();
    if (const g_node *other_fixed = one_fixed ? (y_is_smaller ? x : y).fixed_member_of_group() : nullptr) {
        const std::optional<vector2> crossing = line_intersection(*one_fixed->shape, *other_fixed->shape);
        const g_node *fixed_p = lines.p().fixed_member_of_group(),
                     *fixed_q = lines.q().fixed_member_of_group();
        const g_node *fixed = fixed_p ? fixed_p : fixed_q;
        // Two different fixed lines have one point in common, so the points can be united there
        // and nowhere else. With lines along both axes a fixed point at (0, 0) fits, while one at
        // (2, 0) does not. Where there is no crossing, or both points are fixed as well, uniting
        // would settle nothing, and the diamond is left alone.
        if (!crossing || (fixed_p && fixed_q) ||
            (fixed && (place_of(*fixed) - *crossing).length() > linear_resolution()))
            return LEAVE_ALONE;
        return THEY_DIFFER;
    }
    // In one direction class the labels decide at once. Lines of equal direction that meet the
    // same points are one.
    if (share_direction_class(x, y))
        return x.same_direction_label(y) ? THEY_ARE_ONE : THEY_DIFFER;
    // The sine treats an angle of 180 degrees like 0, as lines have no sense of direction; 90
    // degrees gives 1, and the lines differ.
    if (const std::optional<double> angle = measures().angle_between(x, y))
        return std::abs(std::sin(*angle)) < angular_resolution() ? THEY_ARE_ONE : THEY_DIFFER;
    // Fixed points are used to show that the directions differ; if they do not, the question stays
    // open.
    return fixed_points_turn_apart(x, y) ? THEY_DIFFER : NOT_KNOWN;
}

diamond_evidence::diamond_verdict diamond_evidence::judge_points(const diamond &lines) {
    // The lines of the diamond may be common tangents of two circles; such circles are never
    // offered for merging here, which leaves the lines.
    if (lines.p().is_circle_kind())
        return THEY_DIFFER;
    const g_node *p = lines.p().fixed_member_of_group();
    const g_node *q = p ? lines.q().fixed_member_of_group() : nullptr;
    if (!q)
        return points_held_apart(lines.p(), lines.q()) ? THEY_DIFFER : NOT_KNOWN;
    if (p->same_position_label(*q))
        return LEAVE_ALONE;
    // With both points fixed and apart, a fixed line has to run along their connection. For (0, 0)
    // and (4, 0) a line in direction (1, 0) gives 0 and fits; one in direction (0, 1) gives 1, and
    // the diamond is left alone.
    const vector2 along = unit_vector(place_of(*p) - place_of(*q));
    for (g_node *line : {&lines.x(), &lines.y()})
        if (const g_node *fixed = line->fixed_member_of_group();
            fixed && std::abs(cross(along, fixed->shape->line_direction())) > angular_resolution())
            return LEAVE_ALONE;
    return THEY_DIFFER;
}

diamond_analysis diamond_evidence::analyse_zero_diamond(const diamond &lines, evidence_list &contradiction) {
    g_node &x = lines.x(), &y = lines.y();
    if (are_stated_against_each_other(x, y))
        return {};
    const diamond_verdict of_lines = judge_lines(lines), of_points = judge_points(lines);
    if (of_lines == LEAVE_ALONE || of_points == LEAVE_ALONE)
        return {};
    // Neither pair can be united. The proof is gathered now, by repeating the search for the
    // points with a list to fill. Circles have no such search, so the proof for them comes from
    // the angle.
    if (of_lines == THEY_DIFFER && of_points == THEY_DIFFER) {
        angular_path_search(x, y, contradiction);
        if (lines.p().is_point())
            points_held_apart(lines.p(), lines.q(), &contradiction);
        // A contradiction is reported only if there are connections to show for it.
        return {std::nullopt, !contradiction.empty()};
    }
    // Lines known to be one settle the diamond even if nothing is known of the points; points that
    // are held apart leave no answer but the lines.
    if (of_lines == THEY_ARE_ONE || of_points == THEY_DIFFER)
        return {GRX_ZD_LINES};
    // Reached when nothing holds the points apart, so a proof that the lines differ, from either
    // side, makes the points one.
    if (of_lines == THEY_DIFFER || lines_held_apart_from(x, y) || lines_held_apart_from(y, x))
        return {GRX_ZD_POINTS};
    return {GRX_ZD_DEFAULT};
}

} // namespace sketch_solver
