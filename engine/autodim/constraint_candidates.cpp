/*
 * Searches for places where the drawing already satisfies a constraint of one type, and returns
 * them as weighted candidates. The search object first records which constraints of that type the
 * application has stated. It then either compares pairs of distances taken from the request, or
 * thins the geometries out to representatives and tests them two by two, with an axis for
 * symmetry. Whatever the drawing satisfies passes through one queueing step, which drops what the
 * solved session rules out and adds the weight.
 */
#include "engine/autodim/constraint_candidates.h"

#include "engine/autodim/drawn_relations.h"
#include "engine/base/abort_check.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/placement/geometry/dimension_kinds.h"

#include <algorithm>
#include <set>
#include <unordered_set>

namespace sketch_solver {

namespace {

using geometry_array = std::vector<g_node *>;

/// A set stands for its members.
geometry_array spread_list(const geometry_array &listed) {
    geometry_array spread;
    for (g_node *geometry : listed) {
        if (const node_list *members = geometry->member_list())
            for_each_node(*members, [&](g_node &member) { spread.push_back(&member); });
        else
            spread.push_back(geometry);
    }
    // Applies to geometries listed directly as well as to members of sets, so a list may come back
    // empty.
    std::erase_if(spread, [](const g_node *geometry) {
        return geometry->is_temporary() || !geometry->is_simple_kind();
    });
    return spread;
}

/// The considered geometries: those of the focus first, then the preferred ones.
geometry_array in_order_of_priority(const autoconstrain_request &request, node_graph &partition) {
    const geometry_array considered =
        request.considered.empty() ? drawn_geometries(partition) : spread_list(request.considered);
    // Erasing on the first hit gives a geometry one place only, even if several lists name it, and
    // skips those that are not considered. With a, b, c considered, focus c and preferred a and x,
    // the order becomes c, a, b.
    std::unordered_set<g_node *> waiting(considered.begin(), considered.end());
    geometry_array ordered;
    for (const geometry_array &list : {spread_list(request.focus), request.preferred, considered})
        for (g_node *geometry : list)
            if (waiting.erase(geometry))
                ordered.push_back(geometry);
    return ordered;
}

/// The first of each identity group, and where labels speak of `type`, of each class.
geometry_array choose_representatives(geometry_array geometries, dimension_type_code type) {
    const bool goes_by_class = type == GRX_PARALLEL || type == GRX_PERPENDICULAR || type == GRX_CONCENTRIC ||
                               type == GRX_EQUAL_RADIUS;
    std::set<int> groups, classes;
    std::erase_if(geometries, [&](const g_node *geometry) {
        // The insertion fails for a later member of a group already seen, so the order of the
        // input decides which one stays. That is why the lists are put in order of priority before
        // this call. Labels below 1 are dropped altogether.
        if (geometry->rigid_label < 1 || !groups.insert(geometry->rigid_label).second)
            return true;
        // A line perpendicular to one of several parallel lines is perpendicular to them all, so
        // that type goes by the parallel classes. Label 0 stands for no class and never causes a
        // removal: class labels 3, 3, 0, 0 keep the first, third and fourth geometry.
        const int label =
            goes_by_class ? geometry->label(type == GRX_PERPENDICULAR ? GRX_PARALLEL : type) : 0;
        return label != 0 && !classes.insert(label).second;
    });
    return geometries;
}

/// `second` is the end of the higher kind. Two points are made identical, not concentric; and an offset curve
/// gets no contacts.
bool autoconstrain_kinds_allowed(dimension_type_code type, const g_node &second) {
    if (type == GRX_CONCENTRIC)
        return !second.is_point();
    return (type != GRX_TANGENT && type != GRX_NORMAL) || !second.is_offset();
}

/// The identity groups of the ends, in an order that does not depend on how the constraint was written.
std::array<int, 3> key_of(const g_node &a, const g_node &b, const g_node *axis) {
    // Ends labelled 7 and 2 give {2, 7, 0} in either order. The axis keeps its own slot, because
    // exchanging it with an end would state a different constraint.
    return {std::min(a.rigid_label, b.rigid_label), std::max(a.rigid_label, b.rigid_label),
            axis ? axis->rigid_label : 0};
}

// Holds references to the session and the request, so both must outlive it. Meant for a single
// run, which moves the found candidates out.
class constraint_search {
public:
    constraint_search(const proposal_session &session, const autoconstrain_request &request,
                      dimension_type_code type)
        : session_(session), request_(request), type_(type) {
        // The keys are made of identity groups, not nodes, so a constraint stated on one geometry
        // also counts for those identical to it.
        for (const d_node *dimension : session.partition().application_d_list.members<d_node>())
            if (dimension->type == type)
                stated_.insert(
                    key_of(*dimension->end_node_1, *dimension->end_node_2, dimension->third_geometry()));
    }

    constraint_candidates run() {
        if (type_ == GRX_EQUAL_DISTANCE) {
            search_equal_distances();
            return {std::move(found_), {}};
        }
        const geometry_array tested =
            choose_representatives(in_order_of_priority(request_, session_.partition()), type_);
        // Chosen apart from the tested ones, since a focus geometry need not be among those
        // considered. It also leads the classes in the result.
        const geometry_array focus = choose_representatives(spread_list(request_.focus), type_);
        // The single null makes the loop run once for types without an axis. Symmetry without any
        // axes in the request finds nothing.
        for (g_node *axis : type_ == GRX_SYMMETRIC ? request_.axes : geometry_array{nullptr})
            search_pairs(request_.focus.empty() ? tested : focus, tested, axis);
        return {std::move(found_), focus.empty() ? request_.preferred : focus};
    }

private:
    void search_pairs(const geometry_array &firsts, const geometry_array &tested, g_node *axis) {
        for (g_node *a : firsts) {
            if (check_abort())
                return;
            // Starting behind its own place keeps a geometry from meeting itself and, when both
            // lists are the same, takes each pair once: of a, b, c, a meets b and c, then b meets
            // c. A geometry that is not in the tested list meets all of it.
            const auto own_place = std::ranges::find(tested, a);
            for (auto b = own_place == tested.end() ? tested.begin() : own_place + 1; b != tested.end(); ++b)
                if (is_worth_testing(*a, **b, axis))
                    axis ? test_symmetry(*a, **b, *axis) : test_pair(*a, **b);
        }
    }

    bool is_worth_testing(const g_node &a, const g_node &b, const g_node *axis) const {
        // If every geometry involved has another status than UNDER_DEF, the constraint is not
        // proposed. Nor is it between members of one set; with an axis, that must belong to the
        // same set too for the pair to be skipped.
        const bool any_loose =
            a.status == UNDER_DEF || b.status == UNDER_DEF || (axis && axis->status == UNDER_DEF);
        const g_node *set = a.owning_set();
        const bool in_one_set = set && set == b.owning_set() && (!axis || set == axis->owning_set());
        return any_loose && !in_one_set && &a != axis && &b != axis && !stated_.contains(key_of(a, b, axis));
    }

    void test_pair(g_node &a, g_node &b) {
        // The kind check looks only at the second end, so the higher kind has to be there. Ends of
        // equal kind keep their order.
        g_node &first = b.kind() < a.kind() ? b : a, &second = b.kind() < a.kind() ? a : b;
        if (autoconstrain_kinds_allowed(type_, second))
            for (candidate &entry : deduce_pair(type_, first, second, request_.tolerances))
                queue_constraint_candidate(std::move(entry));
    }

    void test_symmetry(g_node &a, g_node &b, g_node &axis) {
        if (axis.is_line() && a.same_kind(b) && d3_kinds_allowed(type_, *a.shape, *b.shape, *axis.shape))
            test({&a, &b, &axis});
    }

    void search_equal_distances() {
        // Both lists are flat, two entries to a pair, and an odd entry at the end is ignored.
        // Without separate references the pairs are compared among themselves, each two once: for
        // six entries, the pairs starting at 0 and 2, 0 and 4, 2 and 4.
        const geometry_array &pairs = request_.pairs;
        const geometry_array &references =
            request_.reference_pairs.empty() ? pairs : request_.reference_pairs;
        for (std::size_t p = 0; p + 1 < references.size() && !check_abort(); p += 2)
            for (std::size_t q = &references == &pairs ? p + 2 : 0; q + 1 < pairs.size(); q += 2) {
                g_node *a = references[p], *b = references[p + 1], *c = pairs[q], *d = pairs[q + 1];
                // Ordering both pairs by address makes a, b and b, a count as the same distance,
                // which would trivially equal itself.
                if (a != b && c != d && std::minmax(a, b) != std::minmax(c, d) &&
                    equal_distance_pairs_allowed(type_, *a->shape, *b->shape, *c->shape, *d->shape))
                    test({a, b, c, d});
            }
    }

    void test(const candidate_ends &ends) {
        if (is_drawn_so(type_, ends, request_.tolerances))
            queue_constraint_candidate({dimension_item(type_), ends});
    }

    void queue_constraint_candidate(candidate entry) {
        if (!is_possible_constraint(session_, entry))
            return;
        // Added to the weight the candidate already has. Unused ends are null and add nothing as
        // long as the preferred list has no null in it.
        if (type_ != GRX_EQUAL_DISTANCE)
            for (const g_node *end : entry.ends)
                entry.weight += candidate_priority(end, request_.preferred);
        found_.push_back(std::move(entry));
    }

    const proposal_session &session_;
    const autoconstrain_request &request_;
    const dimension_type_code type_;
    std::set<std::array<int, 3>> stated_; ///< what the application has said already
    std::vector<candidate> found_;
};

} // namespace

constraint_candidates find_constraint_candidates(const proposal_session &session,
                                                 const autoconstrain_request &request,
                                                 dimension_type_code type) {
    return constraint_search(session, request, type).run();
}

bool is_possible_constraint(const proposal_session &session, const candidate &entry) {
    // Only this one answer rejects; any other result of the check lets the candidate through.
    return session.instance().check(entry.request(), entry.ends) != GRX_CHECK_NOT_POSSIBLE;
}

int candidate_priority(const g_node *geometry, std::span<g_node *const> order) {
    // In a list of three the first gets 3 and the last 1. For a missing geometry the search
    // returns the end, and the difference is 0.
    return static_cast<int>(order.end() - std::ranges::find(order, geometry));
}

} // namespace sketch_solver
