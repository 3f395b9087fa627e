// The last pass over the statuses. Comparing two solves takes some determined geometry for under-defined,
// through rounding or on a double root. Counting the freedoms that well-defined neighbours take puts that
// right.

#include "engine/base/evaluation_mode.h"
#include "engine/graph/p_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/straight_stretches.h"
#include "engine/nodes/g_node/link_walk.h"
#include "engine/placement/geometry/geometry_changes.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sketch_solver {

namespace {

bool is_well_defined(const g_node *geometry) { return geometry->status == WELL_DEF; }

bool has_defined_aspect(const g_node &geometry, underdefined_bits aspect) {
    return status_is_resolved(geometry.status) && !(geometry.underdefined_word & aspect);
}

/// The identity group of a node, and those of all that its members own.
class node_family {
public:
    explicit node_family(g_node &start) {
        add_group_of(start);
        group_size = members.size();
        for (int next = 0; next < members.size(); ++next)
            for (g_node *owned : members[next]->owned_nodes)
                add_group_of(*owned);
    }

    auto begin() const { return members.begin(); }
    auto end() const { return members.end(); }

    bool group_has_well_defined() const {
        return std::any_of(begin(), begin() + group_size, is_well_defined);
    }

    void set_definedness(node_status status, int underdefined_word) const {
        for (g_node *member : members) {
            set_solve_state(*member, status);
            member->underdefined_word = underdefined_word;
        }
    }

private:
    void add_group_of(g_node &member) {
        spread_over_links(member, link_scope::enabled, members, is_identity_link);
    }

    visited_set<g_node> members;
    int group_size = 0;
};

// ---- What one connection contributes ----

bool connection_not_counted(const connector &connection) {
    if (connection.state == PRUNED || connection.state == REDUNDANT || connection.computes_value())
        return true;
    const d_node *dimension = connection.as_d_node();
    return dimension && (dimension->is_identity_link() ||
                         (dimension->type == GRX_DISTANCE && dimension->representative() != dimension));
}

bool has_defined_variable(const connector &connection) {
    const g_node *variable = connection.value_node_object();
    return !variable || is_well_defined(variable);
}

/// A shared value is defined when the pair that gives it is, or has a distance of its own.
bool shared_distance_defined(const d_node &shared) {
    const link_end *free_link = shared.value_node()->single_free_link();
    if (!free_link)
        return false;
    const g_node *first = free_link->dimension()->first_end_node();
    const g_node *second = free_link->dimension()->second_end_node();
    if (is_well_defined(first) && is_well_defined(second))
        return true;

    bool is_dimensioned = false;
    for (const link_end *end : first->links.enabled()) {
        const d_node &connection = *end->dimension();
        if (connection.type == GRX_DISTANCE && !connection.is_shared_distance() && end->far_node() == second)
            is_dimensioned = has_defined_variable(connection);
    }
    return is_dimensioned;
}

/// Whether all that the dimension at `end` places its node from is well defined.
bool has_defined_sources(const link_end &end) {
    const d_node &connection = *end.dimension();
    const g_node &far = *end.far_node();
    if (connection.is_dimension_like())
        return is_well_defined(&far) && (connection.is_shared_distance() ? shared_distance_defined(connection)
                                                                         : has_defined_variable(connection));
    switch (connection.type) {
    case GRX_SYMMETRY_AXIS_SPOKE:
    case GRX_MIDPOINT_SPOKE:
        return is_well_defined(connection.hub_first_geometry()) &&
               is_well_defined(connection.hub_second_geometry());
    case GRX_SYMMETRIC_SPOKE:
    case GRX_MIDPOINT_END_SPOKE: {
        const g_node *opposite = connection.other_node_of(end.owner_node());
        return opposite && is_well_defined(opposite) && is_well_defined(connection.hub_third_geometry());
    }
    case GRX_PARALLEL:
    case GRX_PERPENDICULAR:
        return has_defined_aspect(far, GRX_ANGLE_UNDERDEFINED);
    case GRX_EQUAL_RADIUS:
        return has_defined_aspect(far, GRX_RADIUS_UNDERDEFINED);
    case GRX_PARAMETER_LINK:
        return connection.parameter_nodes[0] && connection.parameter_nodes[0]->status == WELL_DEF &&
               is_well_defined(&far);
    default:
        return is_well_defined(&far);
    }
}

/// Whether an equation says something of the geometry alone, given where it meets its curves.
bool has_defined_terms(const e_node &equation, const g_node &geometry) {
    return !equation.is_inequality() && std::ranges::all_of(equation.terms(), [&](const term_link *term) {
        return in_one_rigid_group(*term->owner_node(), geometry);
    }) && std::ranges::all_of(equation.parameter_terms(), [](const parameter_term &term) {
        return term.parameter->status == WELL_DEF;
    });
}

/// The freedoms that the connection at `end` takes from its node for good.
int defined_freedoms(const link_end &end) {
    const connector &connection = *end.connection();
    if (connection_not_counted(connection))
        return 0;
    if (connection.is_r_node())
        return has_defined_variable(connection) ? 1 : 0;
    if (const e_node *equation = connection.as_e_node())
        return has_defined_terms(*equation, *end.owner_node()) ? 1 : 0;
    if (!has_defined_sources(end))
        return 0;
    return connection.type == GRX_DEPENDENCE ? end.owner_node()->freedoms : end.dimension()->freedoms_taken;
}

// ---- Connections that say the same ----

bool is_spoke_type(dimension_type_code type) {
    return type == GRX_SYMMETRIC_SPOKE || type == GRX_PATTERN_SPOKE || type == GRX_MIDPOINT_END_SPOKE ||
           type == GRX_MIDPOINT_SPOKE;
}

bool same_set_or_identical(const g_node &first, const g_node &second) {
    if (in_one_rigid_group(first, second))
        return true;
    return !first.is_auxiliary_node() && !second.is_auxiliary_node() &&
           are_identical(*first.shape, *second.shape);
}

bool parallel_lines(const g_node &first, const g_node &second) {
    return first.is_line() && second.is_line() &&
           (first.same_direction_label(second) || are_parallel(*first.shape, *second.shape));
}

/// Distances from two such geometries put a point on one circle, and let a line turn about one place.
bool have_one_centre(const g_node &first, const g_node &second) {
    return first.is_point_or_circle() && second.is_point_or_circle() &&
           (first.same_position_label(second) || same_position(*first.shape, *second.shape));
}

/// Whether a directed distance is measured across `line`, and so fixes what a distance from the line fixes.
bool measures_across(const d_node &distance, const g_node &line) {
    if (!line.is_line() || distance.type != GRX_DISTANCE)
        return false;
    const measuring_direction direction = distance.distance_direction();
    switch (direction.kind) {
    case GRX_FIXED_DIRECTION:
        return std::abs(dot(unit_vector(direction.vector), line.shape->line_direction())) <
               angular_resolution();
    case GRX_PERPENDICULAR_TO_LINE:
        return direction.line && direction.line->same_direction_label(line);
    case GRX_PARALLEL_TO_LINE:
        return direction.line && direction.line->opposite_direction_label(line);
    default:
        return false;
    }
}

/// Whether two dimensions fix the same thing on the geometry that holds the ends.
bool connections_equivalent(const link_end &new_end, const link_end &known_end) {
    const d_node *first = new_end.dimension();
    const d_node *second = known_end.dimension();
    if (!first || !second || is_spoke_type(first->type) || is_spoke_type(second->type))
        return false;
    const g_node &geometry = *new_end.owner_node()->source_node();
    if (!in_one_rigid_group(*known_end.owner_node()->source_node(), geometry))
        return false;

    const g_node &first_far = *new_end.far_node()->source_node();
    const g_node &second_far = *known_end.far_node()->source_node();
    if (first->is_angular_type() && second->is_angular_type())
        return true;
    if (first->type == second->type && same_set_or_identical(first_far, second_far))
        return true;

    switch (geometry.kind()) {
    case GRX_POINT:
        return parallel_lines(first_far, second_far) || have_one_centre(first_far, second_far) ||
               measures_across(*second, first_far) || measures_across(*first, second_far) ||
               curve_straight_along_line(first_far, second_far, *second) ||
               curve_straight_along_line(second_far, first_far, *first);
    case GRX_LINE:
        return have_one_centre(first_far, second_far);
    case GRX_CIRCLE:
        // Once its radius is known, a circle can still slide between parallels, and roll about one centre.
        return first->freedoms_taken == 1 && second->freedoms_taken == 1 &&
               !(geometry.underdefined_word & GRX_RADIUS_UNDERDEFINED) &&
               (parallel_lines(first_far, second_far) || have_one_centre(first_far, second_far));
    default:
        return false;
    }
}

// ---- Counting ----

/// What distinct connections fix on one geometry. An aspect counts once, however often it is fixed.
class aspect_count {
public:
    void add(const link_end &end, int taken) {
        const connection_aspect aspect = aspect_of(*end.connection());
        if (aspect == ASPECT_NONE)
            other_freedoms += taken;
        else
            aspects |= 1u << aspect;
    }

    bool covers(const g_node &geometry) const {
        const int whole = has(ASPECT_IDENTITY) ? geometry.freedoms : 0;
        const int centre = 2 * has(ASPECT_POSITION);
        const int taken = whole + other_freedoms;
        switch (geometry.kind()) {
        case GRX_POINT:
            return taken + centre >= geometry.freedoms;
        case GRX_LINE:
        case GRX_PARAMETRIC:
        case GRX_SPLINE:
            return taken + has(ASPECT_DIRECTION) >= geometry.freedoms;
        case GRX_CIRCLE:
            return taken + centre + has(ASPECT_RADIUS) >= geometry.freedoms;
        case GRX_ELLIPSE:
            return taken + centre + has(ASPECT_MAJOR_RADIUS) + has(ASPECT_MINOR_RADIUS) >= geometry.freedoms;
        default:
            return geometry.freedoms <= 0;
        }
    }

private:
    static connection_aspect aspect_of(const connector &connection) {
        switch (connection.type) {
        case GRX_RADIUS:
            return ASPECT_RADIUS;
        case GRX_MAJOR_RADIUS:
            return ASPECT_MAJOR_RADIUS;
        case GRX_MINOR_RADIUS:
            return ASPECT_MINOR_RADIUS;
        case GRX_ANGLE:
            return ASPECT_DIRECTION;
        default:
            if (connection.as_e_node())
                return ASPECT_NONE;
            // A distance between two lines fixes a line as wholly as being identical does.
            const connection_aspect aspect = connection.as_d_node()->pair_class();
            return aspect == ASPECT_LINE_DISTANCE ? ASPECT_IDENTITY : aspect;
        }
    }

    int has(connection_aspect aspect) const { return static_cast<int>(aspects >> aspect & 1u); }

    unsigned aspects = 0;
    int other_freedoms = 0;
};

/// The quick test: what the family was placed from, counted without asking whether some of it is the same.
int defined_freedom_count(const node_family &family) {
    int count = 0;
    for (const g_node *member : family)
        for (const link_list *list : {&member->links, &member->radius_links, &member->term_links})
            for (const link_end *end : list->enabled())
                count += defined_freedoms(*end);
    return count;
}

bool aspects_covered(const g_node &geometry, const node_family &family) {
    aspect_count count;
    ptr_stack<const link_end> defining;
    for (const g_node *member : family)
        for (const link_list *list : {&member->links, &member->radius_links, &member->term_links})
            for (const link_end *end : list->all()) {
                const int taken = defined_freedoms(*end);
                const auto says_the_same = [end](const link_end *known) {
                    return known->connection() == end->connection() || connections_equivalent(*end, *known);
                };
                if (taken == 0 || std::ranges::any_of(defining, says_the_same))
                    continue;
                defining.push(end);
                count.add(*end, taken);
                // More connections can only add to the count, and a line may have thousands.
                if (count.covers(geometry))
                    return true;
            }
    return count.covers(geometry);
}

/// An angle of 0 or 180 degrees leaves the position of a line free, but turns it about no point, so that both
/// solves may leave it in one place.
bool is_only_held_parallel(const g_node &line) {
    if (!line.is_line() || line.links.active() != 1)
        return false;
    const link_end &end = *line.links.first();
    const d_node &connection = *end.dimension();
    return connection.type == GRX_ANGLE && !connection.computes_value() &&
           end.far_node()->is_plainly_fixed_or_frozen() &&
           std::abs(std::sin(connection.value())) < angular_resolution();
}

/// Whether the two solves differ by more than any noise. Then the count is wrong: the connections say less
/// than they seem to, or a neighbour is loose and only happens to lie at a pivot.
bool has_plainly_moved(const g_node &geometry) {
    // On a double root the noise is the square root of a rounding error, well below the turn of a nudge.
    // Elsewhere a slight motion may be all that a freedom shows at the end of its range.
    const double least_turn = std::ranges::min(geometry.mode_words) == LEVEL_APPROXIMATE ? 3e-6 : 1e-7;
    const double least_shift =
        std::max(least_turn * current_mode_record().box.largest_side(), linear_resolution());
    return change_mask(*geometry.shape, least_shift, std::max(least_turn, angular_resolution())) != 0;
}

// ---- The pass ----

/// Tests nodes in the order in which they are offered. A promotion offers the neighbours again; one that
/// waits already is not offered twice, so a line is not tested once for each of the points on it.
class definedness_pass {
public:
    void offer(g_node &geometry) {
        if (is_waiting.is_on(geometry))
            return;
        is_waiting.set(geometry);
        queue.push(&geometry);
    }

    void run() {
        for (int next = 0; next < queue.size(); ++next) {
            is_waiting.clear(*queue[next]);
            refine(*queue[next]);
        }
    }

private:
    void refine(g_node &geometry) {
        if (geometry.is_auxiliary_node() || geometry.is_plainly_fixed() ||
            curve_tree_has_dependence(geometry))
            return;
        if (geometry.status == UNDER_DEF && !promoted.contains(&geometry))
            try_to_promote(geometry);
        else if (geometry.status == WELL_DEF && is_only_held_parallel(geometry))
            node_family(geometry).set_definedness(UNDER_DEF, GRX_POSITION_UNDERDEFINED);
    }

    void try_to_promote(g_node &geometry) {
        const node_family family(geometry);
        if (!family.group_has_well_defined() &&
            (has_plainly_moved(geometry) || defined_freedom_count(family) < geometry.freedoms ||
             !aspects_covered(geometry, family)))
            return;

        // The neighbours of a member that was well defined before have seen it so, or have yet to be tested.
        for (const g_node *member : family)
            if (!is_well_defined(member))
                offer_neighbours_of(*member);
        family.set_definedness(WELL_DEF, 0);
        promoted.insert(&geometry);
    }

    void offer_neighbours_of(const g_node &member) {
        for (const link_end *end : member.links.all())
            if (!connection_not_counted(*end->connection()))
                offer(*end->far_node()->source_node());
    }

    ptr_stack<g_node> queue;
    visit_mark is_waiting;
    /// Promoted once and no more, or lines that are demoted again could keep the pass going.
    visited_set<g_node> promoted;
};

} // namespace

void g_node::refine_definedness() {
    definedness_pass pass;
    pass.offer(*this);
    pass.run();
}

void g_node::refine_definedness_of(std::span<node *const> geometries) {
    definedness_pass pass;
    for (node *member : geometries)
        if (auto &geometry = static_cast<g_node &>(*member); !geometry.is_temporary())
            pass.offer(geometry);
    pass.run();
}

} // namespace sketch_solver
