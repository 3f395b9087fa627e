// Whether some nodes have the same shape in the result and in the trial.

#include "engine/nodes/g_node/g_node.h"

#include "engine/nodes/curves/curve_dependences.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// One node, or a frame made from two, in both solves.
struct frame_pair {
    // `solved` is read from the result motion and `trial` from the trial motion. A measure is
    // taken within one solve and then compared with the other, so a common shift or turn of all
    // nodes drops out.
    rigid_frame solved;
    rigid_frame trial;
};

frame_pair frames_of(g_node &geometry) {
    return {geometry.rigid_record(RESULT_MOTION), geometry.rigid_record(TRIAL_MOTION)};
}

/// Whether `measure`, of a frame of each pair, is the same in both solves.
template <class Measure>
bool is_kept(const frame_pair &first, const frame_pair &second, double tolerance, Measure measure) {
    return std::abs(measure(first.solved, second.solved) - measure(first.trial, second.trial)) <= tolerance;
}

// The sign tells the side of the line, so a change of side counts as a change. A point 3 away on
// one side in the trial and 3 away on the other in the result gives values that differ by 6.
double signed_distance(const rigid_frame &line, const rigid_frame &point) {
    return cross(point.point - line.point, unit_vector(line.direction));
}

double point_distance(const rigid_frame &first, const rigid_frame &second) {
    return (second.point - first.point).length();
}

double cosine_between(const rigid_frame &first, const rigid_frame &second) {
    return dot(unit_vector(first.direction), unit_vector(second.direction));
}

/// From the origin of `frame` to a point, or to its foot on a line.
vector2 reach(const rigid_frame &frame, const rigid_frame &target) {
    // For a line the part along its heading is taken off, so the answer does not depend on which
    // of its points is recorded. From the origin to a line through (5, 2) with heading (1, 0),
    // this leaves (5, 2) - 5 * (1, 0) = (0, 2).
    const vector2 to_point = target.point - frame.point;
    if (target.kind != FRAME_LINE)
        return to_point;
    const vector2 heading = unit_vector(target.direction);
    return to_point - dot(to_point, heading) * heading;
}

bool same_place(const g_node &first, const g_node &second) {
    if (first.is_point_or_circle() && second.is_point_or_circle())
        return same_position(*first.shape, *second.shape);
    return are_identical(*first.shape, *second.shape);
}

bool same_line_direction(const g_node &first, const g_node &second) {
    return first.is_line() && second.is_line() && are_parallel(*first.shape, *second.shape);
}

enum class pair_relation { coincident, parallel, spans_frame };

pair_relation relation_between(const g_node &first, const g_node &second) {
    // Place is asked first because identical lines are parallel as well; they count as coincident
    // and need no check of their offset.
    if (same_place(first, second))
        return pair_relation::coincident;
    return same_line_direction(first, second) ? pair_relation::parallel : pair_relation::spans_frame;
}

/// Nothing when the two solves disagree.
std::optional<pair_relation> classify_pair(const g_node &first, const g_node &second) {
    // Each relation is evaluated within a mode scope of its own. Whether the modes count from the
    // start is read from the caller's mode before either scope is opened.
    const auto relation_in = [&](evaluation_mode mode) {
        const evaluation_mode_scope scope(mode);
        return relation_between(first, second);
    };
    const bool from_start = counts_from_start(current_evaluation_mode());
    const pair_relation solved = relation_in(from_start ? MODE_RESULT_FROM_START : MODE_RESULT);
    return solved == relation_in(from_start ? MODE_TRIAL_FROM_START : MODE_TRIAL) ? std::optional(solved)
                                                                                  : std::nullopt;
}

bool pair_relation_kept(const frame_pair &first, const frame_pair &second) {
    const double linear = linear_resolution();
    const bool first_is_line = first.solved.kind == FRAME_LINE;
    const bool second_is_line = second.solved.kind == FRAME_LINE;
    if (first_is_line && second_is_line) {
        // The tolerance grows with the larger cosine and is kept above zero by `linear`. Cosines
        // near 0.5 may differ by 2 * 0.5 * linear = linear, while for perpendicular lines, with
        // both cosines zero, 2 * linear * linear is left.
        const double size = std::max({std::abs(cosine_between(first.solved, second.solved)),
                                      std::abs(cosine_between(first.trial, second.trial)), linear});
        return is_kept(first, second, 2.0 * size * linear, cosine_between);
    }
    if (first_is_line)
        return is_kept(first, second, linear, signed_distance);
    // `signed_distance` takes the line first, so the pair is exchanged when only the second is a
    // line.
    return second_is_line ? is_kept(second, first, linear, signed_distance)
                          : is_kept(first, second, linear, point_distance);
}

/// The frame that two points or lines span; they neither coincide nor are parallel.
rigid_frame make_rigid_frame(const rigid_frame &first, const rigid_frame &second) {
    if (first.kind != FRAME_LINE)
        return {first.point, second.kind == FRAME_LINE ? second.direction : second.point - first.point};
    if (second.kind != FRAME_LINE)
        return {second.point, first.direction};
    // Solves for the crossing of the two lines, measured in lengths of `first.direction`. For a
    // line through (0, 0) along (1, 0) and one through (3, 2) along (0, 1) this is 3 / 1, which
    // gives the origin (3, 0). Parallel lines would make the divisor zero, so callers ask for
    // `spans_frame` first.
    const double along =
        cross(second.point - first.point, second.direction) / cross(first.direction, second.direction);
    return {first.point + along * first.direction, first.direction};
}

bool frame_relation_kept(const frame_pair &frame, const frame_pair &member) {
    if (member.solved.kind == FRAME_LINE && !is_kept(frame, member, angular_resolution(), cosine_between))
        return false;
    const auto length = [](const rigid_frame &from, const rigid_frame &to) {
        return reach(from, to).length();
    };
    const auto projection = [](const rigid_frame &from, const rigid_frame &to) {
        return dot(reach(from, to), unit_vector(from.direction));
    };
    // Length and projection stay the same when frame and member move together. A point 3 along the
    // heading and 4 across it has length 5 and projection 3 in both solves, however the whole has
    // been turned.
    return is_kept(frame, member, linear_resolution(), length) &&
           is_kept(frame, member, linear_resolution(), projection);
}

/// `first` and `second` are the nodes that the frame was made from.
bool all_keep_to(const frame_pair &frame, const ptr_stack<g_node> &nodes, const g_node *first,
                 const g_node *second = nullptr) {
    // The nodes that made the frame are left out, since `pair_relation_kept` compares them with
    // each other. With a single curve as the frame `second` is null and matches no member.
    return std::ranges::all_of(nodes, [&](g_node *member) {
        return member == first || member == second || frame_relation_kept(frame, frames_of(*member));
    });
}

bool rigid_from_pair(g_node &first, g_node &second, const ptr_stack<g_node> &nodes) {
    const frame_pair of_first = frames_of(first);
    const frame_pair of_second = frames_of(second);
    // The frame is built separately in each solve. `classify_pair` has found that the pair spans
    // one in both, so neither construction divides by zero.
    const frame_pair frame{make_rigid_frame(of_first.solved, of_second.solved),
                           make_rigid_frame(of_first.trial, of_second.trial)};
    return pair_relation_kept(of_first, of_second) && all_keep_to(frame, nodes, &first, &second);
}

// Reached only when nothing spans a frame with the first line, so the offsets from it are all that
// can differ. The first line compared with itself gives zero in both solves.
bool parallel_offsets_kept(const ptr_stack<g_node> &lines) {
    const frame_pair reference = frames_of(*lines[0]);
    return std::ranges::all_of(lines, [&](g_node *line) {
        return is_kept(reference, frames_of(*line), linear_resolution(), signed_distance);
    });
}

/// What a derived curve follows in the end, also through other derived curves. These may follow each other.
ptr_stack<g_node> sources_of(g_node &curve) {
    visited_set<g_node> followed;
    ptr_stack<g_node> sources;
    followed.insert(&curve);
    // The set grows during the loop and refuses duplicates, so curves that follow each other do
    // not keep it running. If they follow nothing else, the result is empty.
    for (int next = 0; next < followed.size(); ++next)
        if (followed[next]->curve_has_dependence())
            for (g_node *defining : defining_nodes_of(*followed[next]))
                followed.insert(defining);
        else
            sources.push(followed[next]);
    return sources;
}

} // namespace

bool is_rigid_motion(const ptr_stack<g_node> &nodes) {
    ptr_stack<g_node> placed;
    for (g_node *member : nodes) {
        // Size is checked for auxiliary nodes too, though they take no part in the comparison of
        // places below.
        if (!member->size_unchanged())
            return false;
        if (!member->is_auxiliary_node())
            placed.push(member);
    }
    // A single node has no relative place that could change, and its size has been checked
    // already.
    if (placed.size() < 2)
        return true;

    // A curve or a set is a frame by itself.
    for (g_node *member : placed)
        if (!member->is_simple_or_value_kind())
            return all_keep_to(frames_of(*member), placed, member);

    // What spans no frame with the first node spans none with the others that are like it.
    bool has_parallel = false;
    for (int index = 1; index < placed.size(); ++index) {
        const std::optional<pair_relation> relation = classify_pair(*placed[0], *placed[index]);
        // The pair relates differently in the two solves, for instance two points that meet in one
        // and stand apart in the other, so the motion cannot be rigid.
        if (!relation)
            return false;
        // One spanning pair is enough, as every other placed node is then measured against its
        // frame.
        if (relation == pair_relation::spans_frame)
            return rigid_from_pair(*placed[0], *placed[index], placed);
        has_parallel |= relation == pair_relation::parallel;
    }
    // If everything coincides with the first node in both solves, there is no offset left to
    // compare.
    return !has_parallel || parallel_offsets_kept(placed);
}

// This and `is_rigid_motion` call each other, but only one level deep: `sources_of` returns nodes
// without a dependence, and these compare their own radii.
bool g_node::size_unchanged() {
    return curve_has_dependence() ? is_rigid_motion(sources_of(*this)) : shape->radii_unchanged();
}

// A derived curve has no motion record of its own to rely on, so its frame is put together from
// its sources. A source with both point and direction is taken at once; otherwise the first source
// and the next one that spans a frame with it are used.
rigid_frame g_node::rigid_record(transform_slot slot) {
    if (!curve_has_dependence())
        return shape->frame_record(slot);

    ptr_stack<g_node> defining;
    for (g_node *member : sources_of(*this)) {
        if (member->is_auxiliary_node())
            continue;
        if (const rigid_frame frame = member->rigid_record(slot); frame.kind == FRAME_POINT_AND_DIRECTION)
            return frame;
        defining.push(member);
    }
    for (int index = 1; index < defining.size(); ++index)
        if (relation_between(*defining[0], *defining[index]) == pair_relation::spans_frame)
            return make_rigid_frame(defining[0]->rigid_record(slot), defining[index]->rigid_record(slot));
    // Reached when there are no usable sources, or when all of them coincide with or are parallel
    // to the first.
    return {};
}

} // namespace sketch_solver
