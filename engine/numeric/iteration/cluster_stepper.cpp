#include "engine/numeric/iteration/cluster_stepper.h"

#include "engine/base/current.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/resolution_context.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/curves/dependence_equation.h"
#include "engine/numeric/equations/change_equation.h"
#include "engine/numeric/iteration/inequality_entry.h"
#include "engine/numeric/iteration/iteration_storage.h"

#include <algorithm>
#include <cassert>
#include <cmath>

namespace sketch_solver {
namespace {

/// The angular resolution as the length that it is in an angular row.
double angular_row_resolution() { return current_mode_record().angular_row_factor * angular_resolution(); }

double smallest_radius() { return 2.0 * linear_resolution(); }

double row_length(const sparse_matrix &matrix, int row) {
    double squares = 0.0;
    for (const sparse_matrix::element &stored : matrix.row(row))
        squares += stored.value * stored.value;
    return std::sqrt(squares);
}

/// Calls `action(record, component, radius)` for every radius that is an unknown.
template <class Action>
void for_each_free_radius(numeric_cluster &cluster, Action action) {
    for (member_record &record : cluster.members) {
        const auto offer = [&](int component, double radius) {
            if (record.has_component(component) && !var_fixed(record, component))
                action(record, component, radius);
        };
        const solve_geometry &shape = *record.node->shape;
        if (shape.kind == GRX_CIRCLE) {
            offer(COMPONENT_RADIUS, shape.circle_radius());
        } else if (shape.kind == GRX_ELLIPSE) {
            offer(COMPONENT_MAJOR_RADIUS, shape.ellipse_major_radius());
            offer(COMPONENT_MINOR_RADIUS, shape.ellipse_minor_radius());
        }
    }
}

/// How much of `change` a radius may take. One that would collapse goes most of the way towards a cushion
/// above its lower bound; only from within that cushion does it go to the bound itself.
double allowed_fraction(double radius, double change) {
    constexpr double margin = 1.01;
    constexpr double most_of_the_way = 0.8;
    const double cushion = 10.0 * linear_resolution();
    if (change >= 0.0 || radius + change >= margin * smallest_radius())
        return 1.0;
    if (radius < margin * cushion)
        return (smallest_radius() - radius) / change;
    return most_of_the_way * (cushion - radius) / change;
}

/// Calls `action` for all equations and inequalities that have rows in the system.
template <class Action>
void for_each_row_owner(numeric_cluster &cluster, Action action) {
    for (equation *member : cluster.equations.members<equation>())
        if (member->has_rows())
            action(*member);
    for (inequality_entry *entry : cluster.inequalities.members<inequality_entry>())
        if (entry->is_active())
            action(*entry);
}

/// Asks every equation, also after the first that says yes.
template <class Question>
bool ask_all(numeric_cluster &cluster, Question question) {
    bool any = false;
    for (equation *member : cluster.equations.members<equation>())
        any |= question(*member);
    return any;
}

} // namespace

cluster_stepper::cluster_stepper(numeric_cluster &solved_cluster)
    : cluster(solved_cluster), jacobian(cluster.storage().jacobian), residuals(cluster.work_size()),
      step(cluster.work_size()), step_bounds(cluster.unknowns),
      weights(cluster.changes_least ? weights_of_change(cluster) : dense_vector()),
      linear_tolerance(std::min(epsilon * cluster.scale_with_origin, linear_resolution())),
      angular_tolerance(std::min(epsilon * cluster.scale_with_origin, angular_row_resolution())),
      solver(cluster.storage().newton_solver) {}

void cluster_stepper::begin_iteration() {
    for (equation *member : cluster.equations.members<equation>())
        member->start();
    refresh_equations();
    any_changed();
    merit();
}

void cluster_stepper::linearise() {
    if (ask_all(cluster, [](equation &member) { return member.snap_parameters(); }))
        merit();
    fill_step_jacobian();
}

step_outcome cluster_stepper::take_whole_step(step_options options) {
    return take_step(options, [this](double) {
        apply_step();
        merit();
        return true;
    });
}

double cluster_stepper::merit() {
    residuals.resize(cluster.work_size());
    residuals.zero();
    for_each_row_owner(cluster, [&](equation &owner) { owner.add_residuals(residuals); });
    return last_merit = residuals.squared_norm();
}

void cluster_stepper::fill_jacobian() {
    jacobian.reshape(cluster.rows, cluster.unknowns);
    step_bounds.fill(std::min(model_size(), 2.0 * cluster.scale_with_origin));
    for_each_row_owner(cluster, [&](equation &owner) { owner.add_derivatives(jacobian, step_bounds); });
    if (cluster.dependences)
        cluster.dependences->add_derivatives(cluster.equations, jacobian);
}

void cluster_stepper::fill_step_jacobian() {
    const scoped_value for_a_step(cluster.stepping, true);
    fill_jacobian();
}

rank_result cluster_stepper::rank_test(std::vector<bool> *row_flags, rank_options options) {
    fill_jacobian();
    return find_rank(jacobian, row_flags, options);
}

bool cluster_stepper::has_independent_rows() {
    fill_jacobian();
    return solver.has_independent_rows(jacobian);
}

bool cluster_stepper::converged(accuracy wanted) const {
    // A drag does not wait for more than the application may be able to give in a regenerated curve.
    const bool to_rounding = wanted == accuracy::rounding && !(cluster.drag && cluster.dependences);
    const double linear = to_rounding ? linear_tolerance : linear_resolution();
    const double angular = to_rounding ? angular_tolerance : angular_row_resolution();
    for (const equation *member : cluster.equations.members<equation>())
        if ((member->has_rows() && !member->is_satisfied(residuals, linear, angular)) ||
            !member->accepts_solution())
            return false;
    for (const equation *entry : cluster.inequalities.members<equation>())
        if (!entry->is_satisfied(residuals, linear_tolerance, angular_tolerance))
            return false;
    return true;
}

/// Along a branch the rows of the Jacobian turn gradually, and pass no singular place, as it lies between a
/// solution and its mirror image. The products of the rows with the earlier ones begin as a positive definite
/// matrix, whose determinant changes its sign only through such a place.
bool cluster_stepper::is_on_branch_of(const sparse_matrix &earlier) {
    // A row whose gradient turns by more than 45 degrees in one step is no longer described by it.
    constexpr double least_turn_cosine = 0.7;
    fill_step_jacobian();
    for (int row = 0; row < cluster.rows; ++row) {
        double overlap = 0.0;
        for (const auto [column, now] : jacobian.row(row))
            overlap += now * earlier(row, column);
        if (overlap < least_turn_cosine * row_length(jacobian, row) * row_length(earlier, row))
            return false;
    }
    return !solver.has_opposite_orientation(jacobian, earlier);
}

bool cluster_stepper::step_check() {
    double fraction = 1.0;
    for_each_free_radius(cluster, [&](const member_record &record, int component, double radius) {
        if (record.alias == 0)
            fraction = std::min(fraction, allowed_fraction(radius, step[record.columns[component]]));
    });
    for (equation *member : cluster.equations.members<equation>())
        fraction = std::min(fraction, member->step_limit(step));
    if (fraction < epsilon)
        return false;
    step.scale(fraction);
    return true;
}

void cluster_stepper::move_by(const dense_vector &increments) {
    assert(increments.length() >= cluster.unknowns);
    cluster.moved = true;
    for (const member_record &record : cluster.members) {
        if (record.roles.count == 0)
            continue;
        std::array<double, max_components> shifts{};
        for (int component = 0; component < record.roles.count; ++component)
            if (!var_fixed(record, component))
                shifts[component] =
                    (record.reversed[component] ? -1.0 : 1.0) * increments[record.columns[component]];
        record.node->shift_freedom(std::span(shifts).first(record.roles.count));
    }
    cluster.regenerate_curves();
    for (equation *member : cluster.equations.members<equation>())
        member->apply_step(increments);
}

void cluster_stepper::undo_step() {
    step.scale(-1.0);
    apply_step();
    step.scale(-1.0);
}

bool cluster_stepper::backtrack(double previous, int tries) {
    for (int attempt = 0; attempt < tries; ++attempt) {
        apply_step();
        if (merit() <= previous)
            return true;
        // The first retry turns back, and each goes half the remaining way to the start.
        step.scale(attempt == 0 ? -0.5 : 0.5);
    }
    return false;
}

void cluster_stepper::after_step(bool step_taken, step_options options) {
    constexpr double margin = 1.1;
    if (options.holds_radii)
        for_each_free_radius(cluster, [this](member_record &record, int component, double radius) {
            // One that is on its way up from the bound stays free, however short that step was.
            if (radius < margin * smallest_radius() && !(step[record.columns[component]] > 0.0))
                set_var_fixed(record, component, component_fix::at_lower_bound);
        });
    const bool wrapped =
        ask_all(cluster, [&](equation &member) { return member.wrap_parameters(step, step_taken); });
    refresh_equations();
    if (any_changed() || wrapped)
        merit();
}

double cluster_stepper::slight_length() const {
    return cluster.scale / std::max(100.0, static_cast<double>(cluster.members.size()));
}

/// One for each unknown, of up to half a slight length.
dense_vector cluster_stepper::irregular_offsets() const {
    constexpr double first_phase = 0.2;
    constexpr double phase_step = 0.179238475;
    const double amplitude = slight_length();
    dense_vector offsets(cluster.unknowns);
    double phase = first_phase;
    for (double &offset : offsets) {
        offset = phase * amplitude;
        phase += phase_step;
        if (phase > 0.5)
            phase -= 1.0;
    }
    return offsets;
}

void cluster_stepper::perturb(double factor) {
    dense_vector offsets = irregular_offsets().scaled(factor);
    for (equation *member : cluster.equations.members<equation>())
        member->perturb(offsets);

    // A radius may be far smaller than the cluster, so it only ever grows.
    for_each_free_radius(cluster, [&](const member_record &record, int component, double) {
        double &offset = offsets[record.columns[component]];
        offset = std::abs(offset);
    });
    move_by(offsets);
}

void cluster_stepper::step_aside(double factor) {
    constexpr double share_of_way_back = 10.0;
    perturb(factor);
    const dense_vector way = last_way();
    if (const double length = std::sqrt(way.squared_norm()); length > 0.0)
        move_by(way.scaled(-share_of_way_back * factor * slight_length() / length));
}

void cluster_stepper::commit(accuracy reached) {
    for (equation_list *list : {&cluster.equations, &cluster.inactive, &cluster.inequalities})
        for (equation *member : list->members<equation>())
            member->commit();
    placement_level level = LEVEL_EXACT;
    for (const member_record &record : cluster.referred)
        level = std::min(level, record.node->mode_word());
    const bool all_are_exact = reached == accuracy::rounding;
    const bool some_are_exact = all_are_exact || finds_double_root();
    for (const member_record &record : cluster.members) {
        const bool is_exact =
            all_are_exact || (some_are_exact && longest_part_of_step(record) < rounding_of_free_step());
        record.node->lower_mode_word(is_exact ? level : limited_to(level, LEVEL_APPROXIMATE));
    }
}

// Of two equal wheels one may touch the ceiling at a point that is known, and the other one just at its top.
// The first is exact all the same, and shows how loosely a line lies against it.
bool cluster_stepper::finds_double_root() {
    merit();
    if (!converged(accuracy::rounding))
        return false;
    fill_jacobian();
    return find_free_step(false);
}

void cluster_stepper::abandon() {
    for (const member_record &record : cluster.members)
        record.node->reset_current_transform(true);
    cluster.regenerate_curves();
    for (equation *member : cluster.equations.members<equation>())
        member->finish();
}

void cluster_stepper::refresh_equations() {
    for (equation *member : cluster.equations.members<equation>())
        member->refresh();
}

bool cluster_stepper::any_changed() {
    return ask_all(cluster, [](equation &member) { return member.take_changed(); });
}

bool cluster_stepper::hold_loose_radii() {
    std::vector<bool> is_radius(cluster.unknowns);
    for_each_free_radius(cluster, [&](const member_record &record, int component, double) {
        is_radius[record.columns[component]] = true;
    });
    if (std::ranges::count(is_radius, true) == 0)
        return false;

    begin_iteration();
    linearise();
    std::vector<bool> is_loose = is_radius;
    for (int row = 0; row < cluster.rows; ++row)
        if (std::ranges::all_of(jacobian.row(row), [&](const sparse_matrix::element &entry) {
                return entry.value == 0.0 || is_radius[entry.column];
            }))
            for (const auto [column, value] : jacobian.row(row))
                is_loose[column] = is_loose[column] && value == 0.0;

    bool any = false;
    for_each_free_radius(cluster, [&](member_record &record, int component, double) {
        if (is_loose[record.columns[component]]) {
            set_var_fixed(record, component, component_fix::keeps_size);
            any = true;
        }
    });
    return any;
}

bool cluster_stepper::release_radii(component_fix reason) {
    bool any = false;
    for (member_record &record : cluster.members)
        for (component_fix &fix : record.fixed)
            if (fix == reason) {
                fix = component_fix::free;
                any = true;
            }
    return any;
}

bool cluster_stepper::try_fallbacks() {
    return ask_all(cluster, [](equation &member) { return member.release_held(); });
}

} // namespace sketch_solver
