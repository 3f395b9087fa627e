// Where a variable starts, when it can be taken out of the graph, and how it gets its value.

#include "engine/base/angles.h"
#include "engine/base/cyclic_counter.h"
#include "engine/graph/d_node.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/planning/refiling.h"
#include "engine/numeric/cluster/cluster_records.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/geometry_moves.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

bool is_inequality(const link_end *end) {
    const e_node *equation = end->connection()->as_e_node();
    return equation && equation->is_inequality();
}

bool has_inequality(const g_node &variable) {
    for (const link_end *end : variable.term_links.enabled())
        if (is_inequality(end))
            return true;
    return false;
}

/// The nodes on which the link ends of a dimension or radius stand now, each as the body that it moves with.
ptr_stack<g_node> bodies_at(const connector &dimension) {
    ptr_stack<g_node> bodies;
    for (const link_end *end : {dimension.first_end, dimension.first_end->partner_end()})
        if (end)
            bodies.push(end->node_or_set());
    return bodies;
}

/// The equation of a variable that has one besides its dimension, and no more; else null.
const connector *only_equation_of(const connector &dimension) {
    const v_node *variable = variable_of(dimension);
    if (!variable || variable->term_links.active() != 2 || dimension.value_end->is_disabled())
        return nullptr;
    const link_end *first = variable->term_links.first();
    return (first == dimension.value_end ? first->next_end() : first)->connection();
}

/// Geometry holds only within the resolution. A value that agrees with it has fulfilled its equations, of
/// which a product would magnify the difference.
void start_from(v_node &variable, double measured) {
    const double resolution = variable.has_direction() ? angular_resolution() : linear_resolution();
    if (std::abs(measured - variable.value()) > resolution)
        variable.scalar().set_base(measured);
}

} // namespace

ptr_stack<g_node> neighbours_through_variables(const g_node &start) {
    ptr_stack<g_node> found;
    for (const link_list *links : {&start.links, &start.radius_links})
        for (const link_end *end : links->all())
            if (v_node *variable = variable_of(*end->connection()))
                found.push(variable);
    for (const link_end *end : start.term_links.all()) {
        if (const e_node *equation = end->connection()->as_e_node()) {
            for (const term_link *term : equation->terms())
                found.push(term->owner_node());
        } else {
            for (g_node *body : bodies_at(*end->connection()))
                found.push(body);
        }
    }
    return found;
}

bool waits_for_an_equation(g_node &geometry) {
    if (const node_list *members = geometry.member_list();
        members &&
        !(geometry.top_owner()->application_e_list.empty() && geometry.top_owner()->internal_e_list.empty()))
        for (g_node *member : members->members<g_node>())
            if (member->source_node()->term_links.active() > 0)
                return true;
    return geometry.term_links.active() > 0;
}

bool links_share_an_equation(const ptr_stack<link_end> &links) {
    ptr_stack<const connector> equations;
    for (const link_end *end : links) {
        const connector *equation = only_equation_of(*end->connection());
        if (!equation || equation->as_e_node()->terms().size() != 2)
            continue;
        if (std::ranges::find(equations, equation) != equations.end())
            return true;
        equations.push(equation);
    }
    return false;
}

// ---- The start ----

/// With the sign of the variable. A proxy may hold the dimension, and be solved before its geometry is.
std::optional<double> v_node::measured_value() const {
    const connector &tied = *acting_dimension();
    const std::optional<double> measured =
        tied.is_r_node() ? radius_value_of(tied.type, *tied.first_end->owner_node()->shape)
                         : tied.current_value();
    if (!measured || !std::isfinite(*measured))
        return std::nullopt;
    // An angle keeps counting when it goes round: a jump by a whole turn would break its equations.
    if (has_direction() && has_started_)
        return *measured - full_turn * std::round((*measured - value()) / full_turn);
    return sign() * *measured;
}

void v_node::read_start_value() {
    if (is_temporary())
        return;
    if (!dimension()) {
        scalar().set_base(0.0);
        // What was too slight a change to be told is none that the application has made.
        if (const double given = scalar().value(false); !(std::abs(given - known_value_.now()) <= epsilon))
            known_value_.replace(given);
        return;
    }
    if (is_dimension_variable())
        scalar().read_start_sign();
    // The sides of the dimension are those of an earlier drawing.
    const double measured = measured_value().value_or(0.0);
    start_from(*this, has_direction() ? measured : sign() * std::abs(measured));
    has_started_ = true;
}

void v_node::measure_start_value() {
    if (const std::optional<double> measured = measured_value())
        start_from(*this, *measured);
}

void v_node::reset_solution() {
    g_node::reset_solution();
    known_value_.begin_plan();
    if (dimension_link_)
        dimension_link_->enable_link();
    read_start_value();
}

// ---- Planning ----

const link_end *v_node::bounded_link() const {
    if (term_links.active() != 2)
        return nullptr;
    const link_end *first = term_links.first(), *second = first->next_end();
    if (is_inequality(first) == is_inequality(second))
        return nullptr;
    const link_end *other = is_inequality(first) ? second : first;

    // Only what can be solved for the variable at any place, and has no unknowns of its own.
    if (const e_node *equation = other->connection()->as_e_node()) {
        const auto is_bounded_too = [other](const term_link *term) {
            return term != other && has_inequality(*term->owner_node());
        };
        return equation->is_linear() && std::ranges::none_of(equation->terms(), is_bounded_too) ? other
                                                                                                : nullptr;
    }
    const d_node *tied = acting_dimension()->as_d_node();
    return tied && (tied->first_end_node()->is_ellipse_like() || tied->second_end_node()->is_ellipse_like())
               ? nullptr
               : other;
}

double v_node::hold() const {
    constexpr std::size_t most_compared = 20; // of an equation that names thousands each is asked
    constexpr double firm = 1.0;
    const link_end *link = term_links.enabled().front();
    const e_node *equation = link ? link->connection()->as_e_node() : nullptr;
    if (!equation || equation->terms().size() > most_compared)
        return firm;
    double own = 0.0, steepest = 0.0;
    for (const term_link *term : equation->terms())
        if (term->variable()) {
            const double slope = std::abs(term->derivative().value_or(0.0));
            (term == link ? own : steepest) = std::max(term == link ? own : steepest, slope);
        }
    return own < steepest ? own / steepest : firm;
}

local_solve_code v_node::classify_local_solve(g_node **out_node, ptr_stack<link_end> *, bool) {
    if (out_node)
        *out_node = this;
    const link_end *link = term_links.enabled().front();
    // A curve that is derived from it is planned first, and so follows it.
    const bool is_ready = links.active() == 0 && term_links.active() <= 1 &&
                          !(link && link->connection()->needs_numeric_solving);
    return is_ready ? LOCAL_DIRECT : LOCAL_NONE;
}

/// Geometry that is ready goes first, and so is placed from the value rather than measured for it.
local_readiness v_node::local_solve(g_node **out_node, bool allow_centre_split) {
    local_code = classify_local_solve(out_node, nullptr, allow_centre_split);
    if (local_code == LOCAL_NONE)
        return READINESS_NOT_LOCAL;
    const link_end *link = term_links.enabled().front();
    if (!link)
        return READINESS_READY;
    const e_node *equation = link->connection()->as_e_node();
    return equation && !equation->is_linear() ? READINESS_FAR_UNKNOWN : READINESS_FAR_WAITING;
}

bool v_node::place_locally(node_list &resolved, node_list &candidates, node_list &) {
    local_code = classify_local_solve(nullptr, nullptr, true);
    if (local_code == LOCAL_NONE)
        return false;
    mark_resolved_into(resolved);
    const auto refile_bodies = [&candidates](const connector &tied) {
        for (g_node *body : bodies_at(tied))
            refile_node(body, candidates);
    };

    link_end *link = term_links.enabled().front();
    if (!link)
        return true;
    e_node *equation = link->connection()->as_e_node();
    if (!equation) {
        dimension()->prune();
        refile_bodies(*acting_dimension());
        return true;
    }

    // Of several roots, each stage is to find the one next to the last.
    if (!equation->is_linear())
        set_shape_flag(false);
    equation->retire(RESOLVED);
    link->enable_link();
    equation->refile_ends(candidates);
    for (const term_link *term : equation->terms())
        if (const v_node *other = term->variable(); other && other->dimension() &&
                                                    other->acting_dimension()->state == UNRESOLVED &&
                                                    other->term_links.active() <= 2)
            refile_bodies(*other->acting_dimension());
    return true;
}

// ---- Solving ----

bool v_node::take_value_from(const link_end &link) {
    const e_node *equation = link.connection()->as_e_node();
    const std::optional<double> implied =
        equation ? equation->implied_value(static_cast<const term_link &>(link)) : measured_value();
    if (!implied)
        return false;
    set_value(*implied);
    return true;
}

bool v_node::finish_solution(const finish_options &options) {
    if (status != RESOLVED || orientation == PLACED_BY_GROUP)
        return true;
    // A repeated solve leads from the drawing to here again, so what ends at rest has to take part too.
    const bool was_moved = !current_is_identity();
    const link_end *link = term_links.enabled().front();
    // What nothing determines stays as the geometry has it, and so moves none.
    if (!link)
        value_hook();
    else if (!take_value_from(*link))
        return false;

    const e_node *equation = link ? link->connection()->as_e_node() : nullptr;
    if (equation) {
        lower_mode_word(equation->is_linear() ? LEVEL_EXACT : LEVEL_APPROXIMATE);
        for (const term_link *term : equation->terms())
            lower_mode_word(term->owner_node()->mode_word());
    } else if (link) {
        for (const g_node *body : bodies_at(*acting_dimension()))
            lower_mode_word(body->mode_word());
    }

    if (options.refresh && (was_moved || !current_is_identity()))
        mark_scale_dependent();
    // Where a non-linear equation happens to be flat, a scan misses what it passes on.
    if (options.refresh && equation && !equation->is_linear())
        top_owner()->set_step_again();
    mark_under_defined();
    return true;
}

bool v_node::nudge(cyclic_counter &counter, double scale) {
    const transform motion = nudge_transform(counter.ratio(), scale).motion;
    const double length = motion.translation.length();
    // Only upwards, as a distance or a radius may be zero.
    set_value(value() + (has_direction() ? motion.angle() : sign() * length));
    counter.step();
    return true;
}

void v_node::shift_freedom(std::span<const double> increments) {
    set_value(value() + increments.front() * cluster_record->rate(0));
}

void v_node::value_hook() {
    if (dimension_link_)
        take_value_from(*dimension_link_);
}

} // namespace sketch_solver
