/*
 * Builds the rows that equations, inequalities and held bounds add to the numeric solve of a
 * cluster. Each row writes its residual at its own index and adds slopes in the columns of the
 * unknowns: variables, freedoms of geometry and parameters on curves. A connection that only gives
 * a bounded variable its value is set aside in the prepass, and the variable is measured from the
 * geometry instead. When a bound is exceeded or reached, the functions at the end enter it in the
 * cluster's held bounds, which the tests on serving connections read.
 */
#include "engine/numeric/variables/term_equations.h"

#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/curves/curve_parameter.h"
#include "engine/numeric/equations/dimension_equation.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_matrix.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <unordered_set>

namespace sketch_solver {
namespace {

/// The record of a variable that is an unknown of the cluster; else null.
const member_record *unknown_record(numeric_cluster &cluster, const v_node &variable) {
    const member_record *record = cluster.record_of(&variable);
    // A negative column means that the variable has no place in the matrix. Callers can therefore
    // index by the column of a record they get from here.
    return record && !var_fixed(*record, 0) && var_column(*record, 0) >= 0 ? record : nullptr;
}

/// An angle must not skip a solution, and the size of the cluster says nothing about a free variable.
void bound_step(const v_node &variable, const member_record &record, dense_vector &step_bounds) {
    // Bounds are in column units, and one unit changes the variable by its rate. An angle may turn
    // by pi / 8, so at a rate of 0.5 its column may step by pi / 4. A variable without a direction
    // but with a dimension keeps the bound already in the vector.
    double &bound = step_bounds[var_column(record, 0)];
    if (variable.has_direction())
        bound = std::numbers::pi / 8.0 / record.rate(0);
    else if (!variable.dimension())
        bound = std::numeric_limits<double>::max();
}

/// The unknown that the equation of the parameter's dimension keeps for it; null when the cluster has none.
const curve_parameter *foot_of(const d_node &dimension, const g_node &curve) {
    const constraint_record *record = dimension.cluster_record();
    return record && record->equation ? record->equation->find_parameter(curve) : nullptr;
}

void add_foot_derivative(const curve_parameter *foot, double slope, int row, sparse_matrix &jacobian,
                         dense_vector &step_bounds) {
    if (!foot || !foot->is_free())
        return;
    // The column counts the parameter times its scale, so a slope of 6 at a scale of 2 adds 3. It
    // is added because several terms can meet in one column.
    jacobian(row, foot->column) += slope / foot->scale();
    // The limit is only ever tightened here, since another row may have set a smaller one.
    step_bounds[foot->column] = std::min(step_bounds[foot->column], foot->step_bound());
}

/// The row of a bound is in the unit of the variable's column.
double bound_residual(const v_node &variable, double bound) {
    // An infinite bound gives 0 and so asks for nothing. With a value of 12, a bound of 10 and a
    // rate of 2 the residual is 1. A finite bound needs a variable that has a cluster record.
    return std::isfinite(bound) ? (variable.value() - bound) / variable.cluster_record->rate(0) : 0.0;
}

void add_bound_derivative(numeric_cluster &cluster, const v_node &variable, int row, sparse_matrix &jacobian,
                          dense_vector &step_bounds) {
    if (const member_record *record = unknown_record(cluster, variable)) {
        // The residual is already divided by the rate, so one unit of the column changes it by
        // exactly one.
        jacobian(row, var_column(*record, 0)) += 1.0;
        bound_step(variable, *record, step_bounds);
    }
}

/// Of the dimension that the variable is tied to.
std::vector<const g_node *> movable_ends(const v_node &variable) {
    std::vector<const g_node *> ends;
    const connector *tied = variable.dimension();
    if (const d_node *dimension = tied ? tied->as_d_node() : nullptr)
        for (const g_node *end : {dimension->end_node_1, dimension->end_node_2})
            if (!end->is_plainly_fixed())
                ends.push_back(end);
    return ends;
}

/// The connection that says nothing but what the variable is until its bound is reached; null when there is
/// none. A distance along a direction has another that acts for it.
const connector *connection_serving(const v_node &variable) {
    const link_end *link = variable.bounded_link();
    if (!link)
        return nullptr;
    // When the bounded link belongs to the variable's own dimension, the acting dimension is the
    // one whose equation matters.
    return link->connection() == variable.dimension() ? variable.acting_dimension() : link->connection();
}

/// Of those that are not held yet; the one that is exceeded most comes first.
std::vector<const inequality_node *> exceeded_bounds(const numeric_cluster &cluster) {
    std::vector<std::pair<double, const inequality_node *>> exceeded;
    // An inequality whose residual cannot be evaluated counts as 0 and is left out. The cast
    // relies on the test for an inequality before it.
    for (const constraint_record &record : cluster.constraints)
        if (const e_node *stated = record.connection->as_e_node(); stated && stated->is_inequality() &&
                                                                   !cluster.held_bounds.contains(stated) &&
                                                                   !stated->check_satisfied())
            if (const double beyond = stated->residual().value_or(0.0); beyond > 0.0)
                exceeded.emplace_back(beyond, static_cast<const inequality_node *>(stated));
    // Equal excesses keep the order of the cluster's constraints, so the choice does not vary
    // between runs: 0.2, 0.5, 0.5 becomes the first 0.5, the second 0.5, then 0.2.
    std::ranges::stable_sort(exceeded, std::greater(), &std::pair<double, const inequality_node *>::first);
    std::vector<const inequality_node *> bounds;
    for (const auto &[beyond, bound] : exceeded)
        bounds.push_back(bound);
    return bounds;
}

} // namespace

bool only_serves_a_bound(const connector &connection) {
    const auto is_bounded_link = [](const link_end *end) {
        const v_node *variable = end->owner_node()->as_v_node();
        return variable && variable->bounded_link() == end;
    };
    if (!connection.needs_numeric_solving)
        return false;
    // An equation can serve a bound through any of its terms, other connections only through the
    // end that carries their value.
    if (const e_node *stated = connection.as_e_node())
        return std::ranges::any_of(stated->terms(), is_bounded_link);
    return connection.value_end && is_bounded_link(connection.value_end);
}

bool serves_held_bound(const numeric_cluster &cluster, const connector &connection) {
    return std::ranges::any_of(cluster.held_bounds, [&](const auto &held) {
        // Connections are compared by address. A held variable without a serving connection yields
        // null, which matches nothing.
        return connection_serving(*static_cast<const inequality_node *>(held.first)->variable()) ==
               &connection;
    });
}

void measure_bounded_variables(const numeric_cluster &cluster) {
    for (const constraint_record &record : cluster.constraints) {
        const e_node *stated = record.connection->as_e_node();
        if (!stated || !stated->is_inequality())
            continue;
        v_node &variable = *static_cast<const inequality_node *>(stated)->variable();
        const connector *serving = connection_serving(variable);
        const constraint_record *served = serving ? serving->cluster_record() : nullptr;
        // Only an equation on the inactive list was left out of the solve, so only its variable
        // still needs a value. A serving connection exists only where there is a bounded link, so
        // the link can be dereferenced.
        if (served && served->equation && served->equation->owner() == &cluster.inactive)
            variable.take_value_from(*variable.bounded_link());
    }
}

void add_value_variable_column(numeric_cluster &cluster, const connector &dimension, sparse_matrix &jacobian,
                               int row, double row_factor) {
    const v_node *variable = variable_of(dimension);
    // The value is subtracted in the dimension's row, hence the minus. The rate turns the slope by
    // value into one by column: with factor 1, sign 1 and rate 2 the entry falls by 2.
    if (const member_record *record = variable ? unknown_record(cluster, *variable) : nullptr)
        jacobian(row, var_column(*record, 0)) -= row_factor * variable->sign() * record->rate(0);
}

// ---- Equations ----

term_equation::term_equation(int row, e_node &stated, equation_list &list)
    : equation(row, list, 1), connection(stated) {
    register_for(connection);
}

double term_equation::row_factor() const {
    // Residual, slopes and tolerance must all use this same factor, or the row would no longer
    // agree with its derivatives.
    return connection.has_angular_term() ? current_mode_record().angular_row_factor : 1.0;
}

void term_equation::add_residuals(dense_vector &residuals) {
    // No step may gain by going to where the equation cannot be evaluated.
    const double beyond_any_residual = model_size() * model_size();
    // With a model size of 1000, an equation without a value counts as 1,000,000 before the row
    // factor.
    residuals[first_row] = row_factor() * connection.residual().value_or(beyond_any_residual);
}

void term_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    const double factor = row_factor();
    // What others imply has no foot among the unknowns: its parameter is measured on the geometry.
    const bool measures_a_parameter =
        std::ranges::any_of(connection.parameter_terms(), [](const parameter_term &term) {
            return !term.parameter->acting_dimension().cluster_record();
        });
    // Terms without a variable act through their geometry. A carrier is skipped there unless some
    // parameter is measured on the geometry, as its effect otherwise comes through the parameter
    // terms below. Variables that are not unknowns add nothing.
    for (const term_link *term : connection.terms()) {
        const v_node *variable = term->variable();
        if (!variable) {
            if (!term->is_carrier || measures_a_parameter)
                add_geometry_derivatives(*term->node_or_set(), jacobian);
            if (!term->is_carrier && term->owner_node()->is_ellipse_like())
                add_help_derivatives(*term->owner_node(), jacobian, step_bounds);
        } else if (const member_record *record = unknown_record(cluster, *variable)) {
            // The slope by value times the rate is the slope by column: a derivative of 3 at a
            // rate of 2 adds 6 when the factor is 1.
            jacobian(first_row, var_column(*record, 0)) +=
                factor * term->derivative().value_or(0.0) * record->rate(0);
            bound_step(*variable, *record, step_bounds);
        }
    }
    for (const parameter_term &term : connection.parameter_terms())
        add_foot_derivative(foot_of(term.parameter->acting_dimension(), term.parameter->curve),
                            factor * term.derivative(connection).value_or(0.0), first_row, jacobian,
                            step_bounds);
}

/// The application may also ask where another geometry of the equation meets the curve.
void term_equation::add_help_derivatives(const g_node &curve, sparse_matrix &jacobian,
                                         dense_vector &step_bounds) {
    for (const link_end *end : curve.links.all()) {
        const d_node &contact = *end->dimension();
        if (!contact.cluster_record())
            continue;
        const term_link *other = connection.term_of(*end->far_node());
        const bool is_named =
            std::ranges::any_of(connection.parameter_terms(), [&](const parameter_term &term) {
                return &term.parameter->acting_dimension() == &contact;
            });
        // The far geometry must itself be a term and no carrier. Contacts named by a parameter
        // term are excluded because add_derivatives adds their slope itself, and it would count
        // twice.
        if (other && !other->is_carrier && !is_named && contact.access->has_help(*curve.shape))
            add_foot_derivative(foot_of(contact, curve),
                                help_parameter_slope(connection, contact, *curve.shape).value_or(0.0),
                                first_row, jacobian, step_bounds);
    }
}

/// The application gives no derivatives by geometry. Moving it as a step would yields those by the unknowns.
void term_equation::add_geometry_derivatives(const g_node &geometry, sparse_matrix &jacobian) {
    const member_record *record = geometry.cluster_record;
    for (int component = 0; record && component < record->roles.count; ++component) {
        // Fixed components and those without a column are no unknowns, so their slope is not worth
        // measuring.
        if (var_fixed(*record, component) || record->columns[component] < 0)
            continue;
        double displaced = 0.0;
        // Offsets are counted from the starting place, but the shift is relative to the current
        // one, so the difference is applied. Offsets 0.01, -0.01 and 0 shift by 0.01, -0.02 and
        // 0.01. The geometry is back in place only after an offset of 0.
        const auto displace = [&](double offset) {
            std::array<double, max_components> shifts{};
            shifts[component] = offset - std::exchange(displaced, offset);
            record->node->shift_freedom(std::span(shifts).first(record->roles.count));
        };
        // The square root makes the trial offset much larger than the resolution: 1e-8 gives 1e-4.
        // An equation that yields no slope adds 0.
        const double slope =
            row_factor() * residual_slope(connection, std::sqrt(linear_resolution()), displace).value_or(0.0);
        // A reversed column runs against the freedom that was shifted, so its slope changes sign.
        jacobian(first_row, record->columns[component]) += record->reversed[component] ? -slope : slope;
    }
}

bool term_equation::is_satisfied(const dense_vector &residuals, double linear_tolerance,
                                 double angular_tolerance) const {
    const double wanted = connection.has_angular_term() ? angular_tolerance : linear_tolerance;
    // The stricter limit decides. A scale of 100 and a wanted 1e-8 allow 1e-6, but a tolerance of
    // 1e-7 at factor 1 lowers that to 1e-7. The tolerance takes the row factor because the
    // residual already contains it.
    return std::abs(residuals[first_row]) <
           std::min(connection.magnitude_scale() * wanted, row_factor() * connection.tolerance());
}

void term_equation::mark_over_defined() {
    connection.set_state(OVER_DEF);
    for (const term_link *term : connection.terms())
        if (cluster.has_member(term->node_or_set()))
            set_solve_state(*term->node_or_set(), OVER_DEF);
}

// An equation of the engine's own stands for a relation, which others may imply.

bool term_equation::counts_in_mode(trial_pass pass) const {
    // Internal equations are left out of the pass for shared values alone; the application's own
    // count in every pass.
    return !can_drop() || pass != trial_pass::shared_values;
}

bool term_equation::can_drop() const { return connection.is_internal(); }

void term_equation::drop(bool redundant) { drop_constraint(connection, redundant); }

prepass_role term_equation::role_in_prepass() const {
    // This test comes first, so a connection that serves a bound is set aside even when it has no
    // fixed value.
    if (only_serves_a_bound(connection))
        return prepass_role::set_aside;
    return connection.has_no_fixed_value() ? prepass_role::takes_part : prepass_role::joins_later;
}

// ---- Inequalities ----

inequality_term_equation::inequality_term_equation(inequality_node &stated, equation_list &list)
    : inequality_entry(list), connection(stated), variable(*stated.variable()) {
    register_for(connection);
}

void inequality_term_equation::add_residuals(dense_vector &residuals) {
    // Without a nearest bound the variable is compared with itself, which gives a residual of 0.
    residuals[first_row] = bound_residual(variable, connection.nearest_bound().value_or(variable.value()));
}

void inequality_term_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    add_bound_derivative(cluster, variable, first_row, jacobian, step_bounds);
}

void inequality_term_equation::mark_over_defined() {
    connection.set_state(OVER_DEF);
    set_solve_state(variable, OVER_DEF);
}

bool inequality_term_equation::exceeds_bound() const {
    // Rounding grows with the larger of the two magnitudes, the variable's value and its scalar's.
    const double rounding =
        std::max(zero_tolerance(),
                 epsilon * std::max(std::abs(variable.value()), std::abs(variable.scalar().value(false))));
    const std::optional<double> beyond = connection.residual();
    // An inequality that cannot be evaluated counts as exceeded. The cap at half the tolerance
    // keeps large values from hiding a real excess: a tolerance of 1e-6 allows at most 5e-7.
    return !beyond || *beyond > std::min(rounding, 0.5 * connection.tolerance());
}

equation *inequality_term_equation::bounded_equation() const {
    const connector *serving = connection_serving(variable);
    const constraint_record *record = serving ? serving->cluster_record() : nullptr;
    return record ? record->equation : nullptr;
}

// The variable must have a bounded link, which is dereferenced here.
void inequality_term_equation::measure_variable() { variable.take_value_from(*variable.bounded_link()); }

// ---- Bounds in a drag ----

void held_bound_equation::add_residuals(dense_vector &residuals) {
    // The bound was fixed when the row was made, whereas an inequality's row looks up the nearest
    // bound each time.
    residuals[first_row] = bound_residual(variable, held_at);
}

void held_bound_equation::add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) {
    add_bound_derivative(cluster, variable, first_row, jacobian, step_bounds);
}

const connector *hold_exceeded_bounds(numeric_cluster &cluster) {
    const std::vector<const inequality_node *> exceeded = exceeded_bounds(cluster);
    if (exceeded.empty())
        return nullptr;
    // The list of exceeded bounds was made before this, so a bound released here is not chosen
    // again at once. If nothing is exceeded, the held bounds stay as they are.
    if (cluster.gives_way_to_bounds)
        cluster.held_bounds.clear();

    const bool holds_one = cluster.drag || cluster.gives_way_to_bounds;
    std::unordered_set<const g_node *> moved;
    for (const inequality_node *bound : exceeded) {
        const std::vector<const g_node *> ends = movable_ends(*bound->variable());
        const auto is_moved = [&moved](const g_node *end) { return moved.contains(end); };
        // Bounds that share movable geometry wait for a later call. If the first lies between p
        // and q, the second between q and r and the third between s and t, the first and third are
        // entered. A variable without such ends conflicts with nothing.
        if (std::ranges::any_of(ends, is_moved))
            continue;
        cluster.held_bounds.emplace(bound, *bound->nearest_bound());
        moved.insert(ends.begin(), ends.end());
        if (holds_one)
            break;
    }
    // The worst bound is the first one tried, when nothing has moved yet, so it has been entered
    // in every case.
    return exceeded.front();
}

bool hold_reached_bound(numeric_cluster &cluster) {
    for (const constraint_record &record : cluster.constraints) {
        const e_node *stated = record.connection->as_e_node();
        if (!stated || !stated->is_inequality())
            continue;
        const auto &inequality = static_cast<const inequality_node &>(*stated);
        const std::optional<double> bound = inequality.nearest_bound();
        // Either side of the bound will do. With a bound of 10 and a tolerance of 0.01, 9.995
        // stands at it and 9.98 does not. The answer is true only if the bound was not held
        // before.
        if (bound && std::abs(inequality.variable()->value() - *bound) < inequality.tolerance())
            return cluster.held_bounds.emplace(&inequality, *bound).second;
    }
    return false;
}

} // namespace sketch_solver
