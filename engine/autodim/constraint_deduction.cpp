/*
 * Finds the relations of one type that the drawing satisfies and reports them to the application.
 * The number of given geometries decides the route: if they leave part of the relation open, the
 * whole sketch is gathered and searched for the rest, otherwise only the given ones are read and
 * tested. Both routes fill the same analyser, with classes for relations that hold throughout a
 * group and with single relations for the others. Classes are reported before single relations.
 */
#include "engine/autodim/constraint_deduction.h"

#include "engine/autodim/class_report.h"
#include "engine/autodim/drawn_relations.h"
#include "engine/autodim/proposal_session.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/placement/geometry/dimension_kinds.h"

#include <algorithm>

namespace sketch_solver {

namespace {

using geometry_array = std::vector<g_node *>;

bool has_third_geometry(dimension_type_code type) { return type == GRX_SYMMETRIC || type == GRX_MIDPOINT; }

/// Collects what one deduction finds. Of identical geometries only the first stands for all.
class identical_analyser {
public:
    identical_analyser(dimension_type_code type, drawing_tolerances tolerances)
        : type_(type), tolerances_(tolerances) {}

    std::vector<geometry_array> classes;
    std::vector<candidate> relations;

    void search_whole(const geometry_array &all) {
        if (type_ == GRX_IDENTICAL)
            return keep_classes(group_relation(type_, all));
        // Without this step, a relation to one geometry would be found again for each geometry
        // identical to it.
        const geometry_array distinct = leaders(GRX_IDENTICAL, all);
        if (forms_classes(type_))
            return keep_classes(group_relation(type_, distinct));

        // One line of each parallel class is enough. With a parallel to b and c perpendicular to
        // both, only the pair of c and the first of a and b is tested.
        if (type_ == GRX_PERPENDICULAR)
            test_all_pairs(leaders(GRX_PARALLEL, distinct));
        else
            test_all_pairs(distinct);
    }

    /// `given` is one of the pair, or the axis or the middle.
    void search_around(g_node &given, const geometry_array &all) {
        // Identity itself must search the full list, because reducing it to leaders would remove
        // the very geometries that are sought.
        const geometry_array distinct = type_ == GRX_IDENTICAL ? all : leaders(GRX_IDENTICAL, all);
        for (auto a = distinct.begin(); a != distinct.end(); ++a) {
            // Here the given geometry is the axis or the middle. Partners are taken only from
            // behind `a`, so no pair comes up twice.
            if (has_third_geometry(type_))
                search_partners(given, **a, {a + 1, distinct.end()});
            else
                test_pair(given, **a);
        }
    }

    /// For the types of three and four geometries, the rest of which is sought.
    void search_rest(g_node &first, g_node &second, const geometry_array &all) {
        const geometry_array distinct = leaders(GRX_IDENTICAL, all);
        // The first given geometry is the axis or the middle and the second is one of the pair, so
        // only its partner is sought. For equal distances the two form a complete pair, and
        // another pair is sought.
        if (has_third_geometry(type_))
            search_partners(first, second, distinct);
        else
            search_equal_distances(first, second, distinct);
    }

    /// The axis or the middle comes first in `given`, and last in the report.
    void test_given(std::span<g_node *const> given) {
        const auto shape = [given](std::size_t index) -> const solve_geometry & {
            return *given[index]->shape;
        };
        // A count that fits no branch finds nothing, for example three geometries for a type
        // without an axis or a middle.
        if (given.size() == 2)
            test_pair(*given[0], *given[1]);
        else if (given.size() == 3 && has_third_geometry(type_) &&
                 d3_kinds_allowed(type_, shape(1), shape(2), shape(0)))
            test_triple(*given[1], *given[2], *given[0]);
        else if (given.size() == 4 && given[0] != given[1] && given[2] != given[3] &&
                 equal_distance_pairs_allowed(type_, shape(0), shape(1), shape(2), shape(3)))
            test({given[0], given[1], given[2], given[3]});
    }

private:
    /// Each geometry joins the first class whose leader it is like.
    std::vector<geometry_array> group_relation(dimension_type_code type,
                                               const geometry_array &geometries) const {
        // Likeness within a tolerance does not carry over from one neighbour to the next, so only
        // the leader is compared. With a tolerance of 1 and points at 0, 0.8 and 1.6, the second
        // joins the first, but the third starts a group of its own although it is within 0.8 of
        // the second. The order of the input therefore affects the grouping.
        std::vector<geometry_array> groups;
        for (g_node *geometry : geometries) {
            const auto group = std::ranges::find_if(groups, [&](const geometry_array &members) {
                return deduction_pair_allowed(type, *members[0], *geometry) &&
                       is_drawn_so(type, {members[0], geometry}, tolerances_);
            });
            (group == groups.end() ? groups.emplace_back() : *group).push_back(geometry);
        }
        return groups;
    }

    geometry_array leaders(dimension_type_code type, const geometry_array &geometries) const {
        geometry_array found;
        for (const geometry_array &group : group_relation(type, geometries))
            found.push_back(group.front());
        return found;
    }

    void keep_classes(std::vector<geometry_array> groups) {
        // A group of one says nothing about any other geometry and would be counted as a report.
        std::erase_if(groups, [](const geometry_array &members) { return members.size() < 2; });
        classes = std::move(groups);
    }

    void test(const candidate_ends &ends) {
        if (is_drawn_so(type_, ends, tolerances_))
            relations.push_back({dimension_item(type_), ends});
    }

    void test_pair(g_node &a, g_node &b) {
        // One pair may yield several relations, so the result is a list to be appended.
        std::ranges::move(deduce_pair(type_, a, b, tolerances_), std::back_inserter(relations));
    }

    void test_all_pairs(const geometry_array &geometries) {
        for (std::size_t a = 0; a < geometries.size(); ++a)
            for (std::size_t b = a + 1; b < geometries.size(); ++b)
                test_pair(*geometries[a], *geometries[b]);
    }

    void test_triple(g_node &a, g_node &b, g_node &third) {
        // The searched lists can contain the given geometries themselves, and this is where such
        // triples drop out.
        if (&a != &b && &a != &third && &b != &third)
            test({&a, &b, &third});
    }

    void search_partners(g_node &third, g_node &a, std::span<g_node *const> partners) {
        // The axis of a symmetry has to be a line, and the middle a point; with any other geometry
        // in that place nothing is found.
        if (type_ == GRX_SYMMETRIC ? third.is_line() : third.is_point())
            for (g_node *b : partners)
                if (deduction_pair_allowed(type_, a, *b))
                    test_triple(a, *b, third);
    }

    /// A pair of like geometries is taken once, a point and a line in both orders.
    void search_equal_distances(g_node &from, g_node &to, const geometry_array &geometries) {
        if (!deduction_pair_allowed(type_, from, to))
            return;
        for (g_node *c : geometries)
            for (g_node *d : geometries) {
                // The given pair turns up in the lists too, in either order, and would equal
                // itself.
                const bool is_given = (c == &from && d == &to) || (c == &to && d == &from);
                // For two points with sort keys 4 and 9 only the order 4, 9 is tested. A point and
                // a line are of different kinds, so the sort keys do not exclude either order.
                if (!is_given && deduction_pair_allowed(type_, *c, *d) &&
                    !(c->same_kind(*d) && d->sort_key() < c->sort_key()))
                    test({&from, &to, c, d});
            }
    }

    const dimension_type_code type_;
    const drawing_tolerances tolerances_;
};

/// Reads a few geometries from the application without touching their partitions.
void read_shapes(std::span<g_node *const> geometries) {
    for (g_node *geometry : geometries) {
        // An offset curve is read through its base, but the cache to be reset belongs to its own
        // shape, which may hold values from before the reading.
        geometry->offset_base()->shape->read_from_application();
        geometry->shape->reset_evaluation_cache();
    }
}

// Expects at most two geometries in `given`; any beyond the second would be ignored here.
void search_sketch(dimension_system_impl &instance, identical_analyser &analyser,
                   std::span<g_node *const> given) {
    node_graph &whole = gather_sketch(instance);
    const partition_frame frame(whole);
    const geometry_array all = drawn_geometries(whole);
    if (given.empty())
        analyser.search_whole(all);
    else if (given.size() == 1)
        analyser.search_around(*given[0], all);
    else
        analyser.search_rest(*given[0], *given[1], all);
    whole.end_parametric_pass();
}

} // namespace

int deduce_constraints(dimension_system_impl &instance, drawing_tolerances tolerances,
                       dimension_type_code type, std::span<g_node *const> given) {
    const bool has_more_ends = has_third_geometry(type) || type == GRX_EQUAL_DISTANCE;
    // Too little is given to start from: an axis, a middle or a complete first pair is needed.
    // Nothing has been read from the application at this point.
    if ((given.empty() && has_more_ends) || (given.size() == 1 && type == GRX_EQUAL_DISTANCE))
        return 0;

    // Set before any geometry is read and in force until the return, so it also covers the
    // reports.
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    identical_analyser analyser(type, tolerances);
    // Two lines given for parallelism are tested alone, whereas two geometries given for symmetry
    // still lack a partner and need the whole sketch.
    if (given.size() < 2 || (given.size() == 2 && has_more_ends)) {
        search_sketch(instance, analyser, given);
    } else {
        read_shapes(given);
        analyser.test_given(given);
    }

    for (const geometry_array &members : analyser.classes)
        report_class(instance, frustum::deduced_class, type, members);
    // Each class report sets this activity for itself; the single relations share this one.
    const scoped_value proposing(instance.doing, dimension_system_impl::activity::proposing);
    for (const candidate &relation : analyser.relations)
        relation.item.report_deduced(relation.ends);
    // A class counts once whatever its size: one class of five and two single relations answer 3.
    return static_cast<int>(analyser.classes.size() + analyser.relations.size());
}

} // namespace sketch_solver
