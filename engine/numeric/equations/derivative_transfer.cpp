/*
 * Turns derivatives by the components of a geometry into entries in the columns of the cluster's
 * unknowns. One traversal lists the free components of a row_geometry with column, rate and step
 * bound; first derivatives are multiplied by one rate, second derivatives by the rates of both
 * components. A set member has no columns of its own here, so its components are first expressed
 * through those of its set. That relation is curved, and add_arc supplies the extra second-order
 * term, for which the first derivatives of the row must already be in the member. Entries are
 * added up, since several components may lead to one column.
 */
#include "engine/numeric/equations/derivative_transfer.h"

#include "engine/base/resolution_context.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/set_transfer.h"
#include "engine/numeric/linear/dense_matrix.h"
#include "engine/numeric/linear/sparse_matrix.h"
#include "engine/numeric/variables/term_equations.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// One way in which a component depends on an unknown of the cluster.
struct free_component {
    // Position in the derivative array of the geometry and in a derivative_block.
    std::size_t index;
    int column;
    double rate; ///< by how much the component changes for a unit step of the unknown
    // For a set member this is the bound of the set's component, not of the member's own.
    double step_bound;
};

/// Each component of a member depends on several unknowns of its set.
template <class Action>
void for_each_set_component(const row_geometry &member, Action action) {
    const member_record &record = member.record;
    geometry_vars set = record.vars;
    set.init_var_scales();
    for (const auto &[index, component, rate] : transfer_to_set(member, set))
        if (record.has_component(component) && record.columns[component] >= 0 &&
            !var_fixed(record, component))
            action(free_component{static_cast<std::size_t>(index), record.columns[component],
                                  rate * record.rate(component), set.step_bound[component]});
}

template <class Action>
void for_each_own_component(const row_geometry &geometry, Action action) {
    const member_record &record = geometry.record;
    for (int component = 0; component < record.roles.count; ++component) {
        const int column = var_column(record, component);
        if (column < 0 || var_fixed(record, component))
            continue;
        // The record counts its components from 0, the derivative arrays from `skipped` on: with 2
        // skipped, component 1 has index 3.
        const auto index = static_cast<std::size_t>(record.roles.skipped + component);
        action(free_component{index, column, record.rate(component), geometry.step_bound[index]});
    }
}

/// Both orders of derivatives reach the columns through this alone.
template <class Action>
void for_each_free_component(const row_geometry &geometry, Action action) {
    if (geometry.record.node->is_set_node())
        for_each_set_component(geometry, action);
    else
        for_each_own_component(geometry, action);
    // The unknown is the parameter times its scale, so with a scale of 4 a unit step of the
    // unknown moves the parameter by 0.25.
    if (geometry.parameter_column >= 0)
        action(free_component{COMPONENT_PARAMETER, geometry.parameter_column, 1.0 / geometry.parameter_scale,
                              geometry.step_bound[COMPONENT_PARAMETER]});
}

// Bounds only ever go down: a bound of 5 met by 2 becomes 2, and a later 3 leaves it there. A
// derivative no larger than the angular resolution changes nothing, so that numerical noise cannot
// shorten steps.
void bound_step(dense_vector &step_bounds, const free_component &unknown, double derivative) {
    if (std::abs(derivative) > angular_resolution())
        step_bounds[unknown.column] = std::min(step_bounds[unknown.column], unknown.step_bound);
}

// Where both geometries lead to one column, the entry and its mirror image land on the same
// diagonal element. That is right, because the second derivative of f(u, u) contains the mixed
// derivative twice.
void add_block(curvature_sum &sum, const row_geometry &first, const row_geometry &second,
               const derivative_block &block, bool with_mirror_image) {
    for_each_free_component(first, [&](const free_component &down) {
        for_each_free_component(second, [&](const free_component &across) {
            // A block entry of 2 with rates 0.5 and -1 gives -1; a weight of 3 then adds -3 to the
            // matrix.
            const double derivative = block[down.index][across.index] * down.rate * across.rate;
            if (derivative == 0.0)
                return;
            sum.hessian.accumulate(down.column, across.column, sum.weight * derivative);
            if (with_mirror_image)
                sum.hessian.accumulate(across.column, down.column, sum.weight * derivative);
            // The bounds are judged by the derivative without the weight, so a small weight does
            // not hide a dependence.
            bound_step(sum.step_bounds, down, derivative);
            bound_step(sum.step_bounds, across, derivative);
        });
    });
}

} // namespace

row_geometry::row_geometry(numeric_cluster &cluster, const g_node &node)
    : geometry_vars(*numeric_cluster::vars_of(&node)), record(*cluster.record_of(&node)) {
    init_var_scales();
}

void add_record_row(sparse_matrix &jacobian, dense_vector &step_bounds, int row,
                    const row_geometry &geometry) {
    for_each_free_component(geometry, [&](const free_component &unknown) {
        const double derivative = geometry.derivative[unknown.index] * unknown.rate;
        jacobian(row, unknown.column) += derivative;
        // Judged for each contribution alone: 1 and -1 in one column cancel in the Jacobian, yet
        // both lower the bound.
        bound_step(step_bounds, unknown, derivative);
    });
}

void add_shared_distance_column(numeric_cluster &cluster, const d_node &connection, sparse_matrix &jacobian,
                                int row) {
    add_value_variable_column(cluster, connection, jacobian, row,
                              connection.is_angular_type() ? current_mode_record().angular_row_factor : 1.0);
    if (!connection.is_shared_distance())
        return;
    // Without a record, or with a fixed component, the value is a constant for this cluster and
    // the row gets no entry for it.
    const member_record *record = cluster.record_of(connection.value_node());
    if (record && !var_fixed(*record, 0) && var_column(*record, 0) >= 0)
        jacobian(row, var_column(*record, 0)) -= 1.0;
}

// No mirror image here: the double traversal already meets both (i, j) and (j, i), so the block
// must be filled on both sides of its diagonal.
void curvature_sum::add_record_block(const row_geometry &geometry, const derivative_block &block) {
    add_block(*this, geometry, geometry, block, false);
}

void curvature_sum::add_record_block(const row_geometry &first, const row_geometry &second,
                                     const derivative_block &block) {
    add_block(*this, first, second, block, true);
}

// This is the second term of the chain rule, slope times the second derivative of the component. A
// slope of 2, a curvature of -5 and two record rates of 0.5 give -2.5 at weight 1.
void curvature_sum::add_arc(const row_geometry &member) {
    const member_record &record = member.record;
    if (!record.node->is_set_node())
        return;
    const auto is_free = [&record](int component) {
        return record.has_component(component) && record.columns[component] >= 0 &&
               !var_fixed(record, component);
    };
    for (const auto &[index, first, second, rate] : transfer_curvatures(member, record.vars)) {
        const double slope = member.derivative[static_cast<std::size_t>(index)];
        if (slope == 0.0 || !is_free(first) || !is_free(second))
            continue;
        const double derivative = weight * slope * rate * record.rate(first) * record.rate(second);
        hessian.accumulate(record.columns[first], record.columns[second], derivative);
        if (first != second)
            hessian.accumulate(record.columns[second], record.columns[first], derivative);
    }
}

// For f(a - b) the mixed derivatives are the negative of the pure ones: (a - b)² has 2 for a and
// for b, and -2 between them. The temporary sum refers to the same matrix and bounds, and only its
// weight is reversed.
void curvature_sum::add_difference_block(const row_geometry &first, const row_geometry &second,
                                         const derivative_block &block) {
    add_record_block(first, block);
    add_record_block(second, block);
    curvature_sum{hessian, step_bounds, -weight}.add_record_block(first, second, block);
}

void curvature_sum::add_angle_and_position(const row_geometry &line, const row_geometry &point,
                                           vector2 derivatives) {
    derivative_block block{};
    block[COMPONENT_LINE_ANGLE][COMPONENT_X] = derivatives.x;
    block[COMPONENT_LINE_ANGLE][COMPONENT_Y] = derivatives.y;
    add_record_block(line, point, block);
}

void curvature_sum::add_angle(const row_geometry &line, double derivative) {
    derivative_block block{};
    block[COMPONENT_LINE_ANGLE][COMPONENT_LINE_ANGLE] = derivative;
    add_record_block(line, block);
}

} // namespace sketch_solver
