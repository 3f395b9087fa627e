/*
 * Answers whether a proposed dimension on one to four geometries could be added, without adding
 * it. The question passes through ever more costly stages: the form of the request, the state of
 * the ends, what their labels already imply, whether the kinds fit, and last a trial in the
 * partition of the first end. The first stage that knows the answer ends the check, while
 * GRX_CHECK_POSSIBLE passes it on to the next. For the trial the ends are gathered as guests in
 * one partition and put back afterwards. A positive answer is weakened to unknown where a
 * partition of the ends has no trial solution.
 */
#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/node_graph.h"
#include "engine/evaluation/trial_dimensions.h"
#include "engine/graph/d_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/groups/group_node.h"
#include "engine/nodes/splitting/node_version_set.h"
#include "engine/placement/geometry/dimension_kinds.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// Two to four geometries, in the order of the dimension's ends.
using checked_geometries = std::span<g_node *const>;

/// Labels are numbered per partition and say nothing across two.
bool labelled_alike(const g_node &a, const g_node &b, bool (g_node::*same)(const g_node &) const) {
    // The partitions are compared first. False therefore means "not known to be alike", not "known
    // to differ", and whoever negates the answer must allow for that.
    return &partition_of(a) == &partition_of(b) && (a.*same)(b);
}

bool known_parallel(const g_node &a, const g_node &b) {
    return labelled_alike(a, b, &g_node::same_direction_label);
}

bool known_perpendicular(const g_node &a, const g_node &b) {
    return labelled_alike(a, b, &g_node::opposite_direction_label);
}

bool known_identical(const g_node &a, const g_node &b) { return labelled_alike(a, b, &g_node::same_set); }

// Lines in different partitions count as unrelated here even if they happen to lie parallel.
bool are_unrelated_lines(const g_node &a, const g_node &b) {
    return a.is_line() && b.is_line() && !known_parallel(a, b);
}

// A line is held when it is fixed or frozen itself, or when a single angle ties it to such
// geometry. Longer chains of angles are not followed.
bool direction_is_held(const g_node &line) {
    if (line.is_plainly_fixed_or_frozen())
        return true;
    for (const link_end *end : line.links.all())
        if (end->type() == GRX_ANGLE && end->far_node()->is_plainly_fixed_or_frozen())
            return true;
    return false;
}

/// Whether fixed lines among the two families lie parallel, or else perpendicular, to each other.
bool fixed_lines_related(const ptr_stack<g_node> &first, const ptr_stack<g_node> &second, bool parallel) {
    // Both lines of a matching pair must have a fixed member in their group, since only then is
    // the way they lie to each other certain to last.
    for (g_node *a : first) {
        if (!a->group_has_fixed_member())
            continue;
        for (g_node *b : second) {
            const vector2 u = a->shape->direction(), v = b->shape->direction();
            // The cross product vanishes for parallel directions and the dot product for
            // perpendicular ones. For u = (1, 0) and v = (0, 1), dot is 0 and cross is 1, so they
            // match only when `parallel` is false. The absolute value makes opposite directions
            // count as parallel.
            if (std::abs(parallel ? cross(u, v) : dot(u, v)) < angular_resolution() &&
                b->group_has_fixed_member())
                return true;
        }
    }
    return false;
}

// Collects for each line the lines along it and those across it, then looks for a fixed pair that
// settles how the two lie to each other.
bool lines_related_through_fixed(g_node &a, g_node &b, bool parallel) {
    ptr_stack<g_node> along_a, across_a, along_b, across_b;
    collect_parallel_lines(a, along_a, false, true);
    collect_parallel_lines(a, across_a, true, false);
    collect_parallel_lines(b, along_b, false, true);
    collect_parallel_lines(b, across_b, true, false);
    // When both families stand in the same relation to their line, the fixed lines must show the
    // wanted relation itself. When one runs along and the other across, it flips: if `a` is
    // parallel to f and `b` perpendicular to g, then `a` is parallel to `b` exactly when f is
    // perpendicular to g.
    return fixed_lines_related(along_a, along_b, parallel) ||
           fixed_lines_related(across_a, across_b, parallel) ||
           fixed_lines_related(along_a, across_b, !parallel) ||
           fixed_lines_related(across_a, along_b, !parallel);
}

/// The geometries of one kind that are COINCIDENT with `geometry`.
ptr_stack<g_node> incident_with(g_node &geometry, geometry_type_code kind) {
    ptr_stack<link_end> ends;
    collect_active_links_of_type(geometry, GRX_COINCIDENT, ends);
    ptr_stack<g_node> found;
    for (const link_end *end : ends)
        if (end->far_node()->kind() == kind)
            found.push(end->far_node());
    return found;
}

/// Whether `a` runs through a point that two other lines hold, of which one is already parallel (or
/// perpendicular) to `b` and at a known distance from the other.
bool lines_already_related(g_node &a, g_node &b, bool parallel) {
    if (!a.is_line() || !b.is_line())
        return false;
    // Only points on `a` are searched, so the answer can change when `a` and `b` are swapped;
    // check_labels asks both ways.
    for (g_node *point : incident_with(a, GRX_POINT)) {
        const ptr_stack<g_node> lines = incident_with(*point, GRX_LINE);
        for (g_node *line : lines) {
            const bool is_related = (parallel ? known_parallel(*line, b) : known_perpendicular(*line, b)) ||
                                    lines_related_through_fixed(*line, b, parallel);
            // Lines are told apart by their set and not by their address, so one that coincides
            // with `line` or with `a` does not pass for the second line.
            const auto is_chained_to_line = [&](g_node *other) {
                return !known_identical(*other, *line) && !known_identical(*other, a) &&
                       line_chain_reaches(*other, *line);
            };
            if (!known_identical(*line, a) && is_related && std::ranges::any_of(lines, is_chained_to_line))
                return true;
        }
    }
    return false;
}

// An autoconstrain partition need not be in the evaluated state, but the geometry must be settled
// in either case.
bool is_evaluated(const g_node *geometry) {
    const node_graph &partition = partition_of(*geometry);
    return (partition.state() == STATE_EVALUATED || partition.kind() == KIND_AUTOCONSTRAIN) &&
           geometry->is_settled();
}

// When this holds for all the ends, nothing is left that a new dimension could move, and
// check_geometries answers that it is not possible.
bool is_determined(const g_node *geometry) {
    return geometry->status == WELL_DEF || geometry->is_plainly_fixed();
}

/// Where a dimension touches a curve depends on help points, which only a real dimension has.
bool depends_on_help_points(dimension_type_code type, const g_node &a, const g_node &b) {
    // A distance or tangency is affected by a curve at either end. A coincidence is affected only
    // by ellipse-like curves other than a true ellipse, so a point on a circle can still be tried.
    const auto is_curved = [](const g_node &g) { return g.is_ellipse_like() || g.is_circle_kind(); };
    const auto is_free_form = [](const g_node &g) { return g.is_ellipse_like() && g.kind() != GRX_ELLIPSE; };
    if (type == GRX_DISTANCE || type == GRX_TANGENT)
        return is_curved(a) || is_curved(b);
    return type == GRX_COINCIDENT && (is_free_form(a) || is_free_form(b));
}

check_result check_line_distance(const g_node &a, const g_node &b) {
    if (!are_unrelated_lines(a, b))
        return GRX_CHECK_POSSIBLE;
    // A distance between lines needs them parallel. Lines known to be perpendicular, or both held
    // while not known to be parallel, cannot be turned that way; if one of two such lines is free
    // to turn, the answer is unknown.
    const bool cannot_turn = known_perpendicular(a, b) || (direction_is_held(a) && direction_is_held(b));
    return cannot_turn ? GRX_CHECK_NOT_POSSIBLE : GRX_CHECK_UNKNOWN;
}

/// What the labels say about a dimension of `type`; GRX_CHECK_POSSIBLE leaves the answer to a trial. The
/// coincidence of two parallel lines is tried as their distance, and `type` then says so.
check_result check_labels(dimension_type_code &type, checked_geometries ends) {
    g_node &a = *ends[0], &b = *ends[1];
    // A dimension that already follows from the others would add nothing, so it is answered as not
    // possible.
    const auto unless_implied = [](bool implied, check_result otherwise) {
        return implied ? GRX_CHECK_NOT_POSSIBLE : otherwise;
    };

    switch (type) {
    case GRX_CONCENTRIC:
        return unless_implied(labelled_alike(a, b, &g_node::same_position_label), GRX_CHECK_UNKNOWN);
    // Parallel lines leave this case with `type` changed to a distance, and the caller's later
    // stages see that change. Ends of the same kind never reach a trial here otherwise: they are
    // either known to be one, or the answer is unknown.
    case GRX_COINCIDENT:
        if (a.is_line() && b.is_line() && known_parallel(a, b))
            type = GRX_DISTANCE;
        else if (a.same_kind(b) || (a.is_ellipse_like() && b.is_ellipse_like()))
            return unless_implied(known_identical(a, b), GRX_CHECK_UNKNOWN);
        return GRX_CHECK_POSSIBLE;
    case GRX_DISTANCE:
        return check_line_distance(a, b);
    case GRX_SYMMETRIC:
        // About an axis across them, parallel lines are images only where they are one.
        return a.is_line() && known_parallel(a, b) && known_parallel(a, *ends[2]) ? GRX_CHECK_POSSIBLE
                                                                                  : GRX_CHECK_UNKNOWN;
    // A single pair of lines not known to be parallel is enough to prevent a trial, as it has no
    // distance to compare yet.
    case GRX_EQUAL_DISTANCE:
        return are_unrelated_lines(a, b) || (ends.size() == 4 && are_unrelated_lines(*ends[2], *ends[3]))
                   ? GRX_CHECK_UNKNOWN
                   : GRX_CHECK_POSSIBLE;
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR: {
        const bool parallel = type == GRX_PARALLEL;
        // The labels are the cheapest evidence and come first; the searches through points and
        // fixed lines run only if the labels do not settle it.
        return unless_implied((parallel ? known_parallel(a, b) : known_perpendicular(a, b)) ||
                                  lines_already_related(a, b, parallel) ||
                                  lines_already_related(b, a, parallel),
                              GRX_CHECK_POSSIBLE);
    }
    case GRX_EQUAL_RADIUS:
        return unless_implied(labelled_alike(a, b, &g_node::same_radius_label), GRX_CHECK_POSSIBLE);
    default:
        return GRX_CHECK_POSSIBLE;
    }
}

/// The answers that need no trial.
check_result check_geometries(trial_request &request, checked_geometries ends) {
    // The order matters: statuses and labels tell something only once the ends have been
    // evaluated.
    if (!std::ranges::all_of(ends, is_evaluated))
        return GRX_CHECK_NOT_EVALUATED;
    if (std::ranges::all_of(ends, is_determined))
        return GRX_CHECK_NOT_POSSIBLE;
    // `item` may be null, and then the question of help points is not asked.
    if (request.item && request.item->direction_kind() == GRX_NOT_DIRECTED &&
        depends_on_help_points(request.type, *ends[0], *ends[1]))
        return GRX_CHECK_UNKNOWN;
    return check_labels(request.type, ends);
}

/// Whether the type goes with this many geometries, and these differ where they must.
bool is_well_formed(dimension_type_code type, checked_geometries ends) {
    // Compares addresses, which works because check has already replaced the ends by their
    // versions. Expects at least two ends. With four, only the members of a pair must differ, so
    // {p, q, p, r} is accepted for an equal distance.
    if (ends[0] == ends[1])
        return false;
    if (ends.size() == 3)
        return (type == GRX_SYMMETRIC || type == GRX_MIDPOINT) && ends[2] != ends[0] && ends[2] != ends[1];
    return ends.size() == 2 || (type == GRX_EQUAL_DISTANCE && ends[2] != ends[3]);
}

bool kinds_fit(dimension_type_code type, checked_geometries ends) {
    const auto shape = [ends](std::size_t index) -> const solve_geometry & { return *ends[index]->shape; };
    if (ends.size() == 2)
        return dimension_kinds_allowed(type, shape(0), &shape(1));
    if (ends.size() == 3)
        return d3_kinds_allowed(type, shape(0), shape(1), shape(2));
    // Does not pass `type` on: is_well_formed has let four ends through for an equal distance
    // only.
    return equal_distance_pairs_allowed(type, shape(0), shape(1), shape(2), shape(3));
}

bool lacks_trial_solution(const node_graph &partition) {
    for (const g_node *planned : partition.resolved_list.members<g_node>())
        if (const solved_group_node *cluster = as_solved_group(*planned);
            cluster && cluster->lacks_trial_solution())
            return true;
    return false;
}

/// Where the trial has found no solution, things have moved that a solution might have left as they are.
check_result unless_trial_failed(check_result answer, checked_geometries ends) {
    // Only a positive answer is put in doubt; the others are returned unchanged.
    const auto is_doubtful = [](const g_node *end) { return lacks_trial_solution(partition_of(*end)); };
    return answer == GRX_CHECK_POSSIBLE && std::ranges::any_of(ends, is_doubtful) ? GRX_CHECK_UNKNOWN
                                                                                  : answer;
}

/// Holds the geometries of a trial in one partition, and returns each to its old place in its own.
class guests {
public:
    // Moves whole rigid bodies, not single geometries. A body that is already in the host is
    // skipped, which also covers two ends that share one body.
    guests(node_graph &host, checked_geometries ends) {
        for (g_node *geometry : ends) {
            g_node *body = geometry->rigid_body();
            if (&partition_of(*body) == &host)
                continue;
            // The place has to be noted before the move, which changes both the owner and the
            // neighbours.
            places_.push_back({body, body->owner(), body->owner()->first() == body ? nullptr : body->next()});
            body->move_to_list(&host.unknown_list);
        }
    }
    // A copy would put the same guests back a second time.
    guests(const guests &) = delete;
    guests &operator=(const guests &) = delete;
    // Guests return in reverse order, so that a noted neighbour is back before it is needed. If x
    // and then y leave the list w, x, y, z, x has noted y and y has noted z; y goes back before z
    // first, and only then can x go back before y.
    ~guests() {
        // The order of a list may be the order of solving.
        for (; !places_.empty(); places_.pop_back())
            places_.back().guest->move_to_list(places_.back().list, places_.back().successor);
    }

private:
    struct place {
        node *guest;
        node_list *list;
        node *successor; ///< null for the front of the list
    };
    small_array<place, 4> places_;
};

} // namespace

// Needs at least one geometry, and the others must follow without gaps. A single geometry is a
// question about its radius and skips the stages for several ends.
check_result dimension_system_impl::check(const trial_request &request, std::array<g_node *, 4> geometries) {
    drop_evaluation_caches();
    const node_version_set versions(geometries[0], geometries[1], geometries[2], geometries[3]);
    // A view into the local array: replacing the ends through it also replaces the entries of
    // `geometries` that the trial uses below.
    const std::span ends(geometries.begin(), std::ranges::find(geometries, nullptr));
    for (g_node *&end : ends)
        end = versions.version_of(end);

    node_graph &partition = partition_of(*ends[0]);
    const partition_frame frame(partition);
    if (ends.size() == 1)
        return unless_trial_failed(check_radius(partition, request, *ends[0]), ends);
    if (!is_well_formed(request.type, ends))
        return GRX_CHECK_NOT_POSSIBLE;

    // A copy, because check_labels may rewrite the type. The kinds and the trial below must then
    // go by the rewritten one.
    trial_request trial = request;
    if (const check_result quick = check_geometries(trial, ends); quick != GRX_CHECK_POSSIBLE)
        return quick;
    if (!kinds_fit(trial.type, ends))
        return GRX_CHECK_UNKNOWN;

    // Runs before any guests move, so that each partition is solved with its own geometry in
    // place.
    for (const g_node *end : ends) {
        const partition_frame end_frame(partition_of(*end));
        partition_of(*end).perturb_solve();
    }
    // The guests live only as long as this call. They are home again before unless_trial_failed
    // asks for the partition of each end, which would otherwise be the host for all of them.
    const auto try_out = [&] {
        const guests gathered(partition, ends);
        return trial_d_node(partition, trial, *geometries[0], *geometries[1], geometries[2], geometries[3]);
    };
    return unless_trial_failed(try_out(), ends);
}

} // namespace sketch_solver
