// Finding a step, from the last residuals and Jacobian.

#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace sketch_solver {
namespace {

/// By how much a position component changes when the geometry is shifted.
double position_change(const g_node &geometry, int component, vector2 shift) {
    // A line has a single position component, its offset across its direction, so a shift along
    // the line changes nothing. With direction (1, 0) and shift (3, 2) the cross product gives 1 *
    // 2 - 0 * 3 = 2.
    if (geometry.is_line())
        return cross(geometry.shape->direction(), shift);
    return component == COMPONENT_X ? shift.x : shift.y;
}

/// How fast the equation of a row changes along `way`.
double change_along(const dense_vector &way, const sparse_matrix &jacobian, int row) {
    double change = 0.0;
    for (const auto [column, value] : jacobian.row(row))
        change += value * way[column];
    return change;
}

} // namespace

// Undamped, so it can fail where rows depend on each other. Callers then turn to
// find_least_squares_step(). Weights are handed over only when there are any.
bool cluster_stepper::find_newton_step() {
    return solver.solve_linear_system(jacobian, residuals, step, 0.0,
                                      weights.length() > 0 ? &weights : nullptr);
}

bool cluster_stepper::find_least_squares_step() {
    // The solver needs room behind the unknowns, so the step may be longer than cluster.unknowns.
    // Only that many leading entries are the step itself.
    step.resize(cluster.work_size());
    return solver.solve_least_squares(jacobian, residuals, step);
}

bool cluster_stepper::find_free_step(bool has_independent_rows, int choice) {
    // What the equations leave of a wave that runs through the unknowns. Freedoms often come in simple
    // proportions, as 1 to -2 to 1. To those no evenly spaced numbers are a match, but cosines of whole
    // numbers never cancel out.
    const double length = slight_length();
    dense_vector wish(cluster.unknowns);
    // Column 0 gets the full length for every choice, as cos 0 is 1. The + 1 keeps choice 0 from
    // wishing the same for all columns: it gives about 1, 0.54 and -0.42 times the length.
    for (int column = 0; column < cluster.unknowns; ++column)
        wish[column] = length * std::cos((choice + 1) * column);
    // This overwrites the stepper's own residuals. Whoever needs those of the equations afterwards
    // has to evaluate them again, as drag_driver::linearise() does through merit().
    residuals.zero();
    return find_step_along(wish, has_independent_rows);
}

bool cluster_stepper::find_step_along(const dense_vector &way, bool has_independent_rows) {
    for (int row = 0; row < cluster.rows; ++row)
        residuals[row] += change_along(way, jacobian, row);
    if (!(has_independent_rows ? find_newton_step() : find_least_squares_step()))
        return false;
    for (int column = 0; column < cluster.unknowns; ++column)
        step[column] += way[column];
    return true;
}

// Fixed components do not count, so a member with nothing free gives 0. note_freedoms() compares
// the result with the rounding level to tell whether a member stays.
double cluster_stepper::longest_part_of_step(const member_record &record) const {
    double longest = 0.0;
    for (int component = 0; component < record.roles.count; ++component)
        if (!var_fixed(record, component))
            longest = std::max(longest, std::abs(step[record.columns[component]]));
    return longest;
}

// Turns a shift for each shape into a change of the unknowns. Only free position components are
// written, so radii have to be added by the caller, as way_to_start() does.
template <class Way>
dense_vector cluster_stepper::step_along(Way way_of) const {
    dense_vector along(cluster.unknowns);
    for (const member_record &record : cluster.members) {
        const vector2 way = way_of(*record.node->shape);
        for (int component = 0; component < record.roles.positions; ++component)
            if (!var_fixed(record, component))
                along[record.columns[component]] =
                    record.rate(component) * position_change(*record.node, component, way);
    }
    return along;
}

bool cluster_stepper::leads_towards_drawing() const {
    const auto way = [](const solve_geometry &shape) { return shape.position() - shape.position(false); };
    // A negative product means that the step runs against the displacement since position(false).
    // Geometry that has not moved gives 0 and so false, and turn_away_from_drawing() then keeps
    // its way.
    return step_along(way).dot(step) < 0.0;
}

dense_vector cluster_stepper::way_to_start(const transform &motion) const {
    // The raw position is first taken back by way_back() and then carried along by the motion.
    // What is missing from the current position to there is the way.
    dense_vector way = step_along([&motion](const solve_geometry &shape) {
        return motion.apply_to_point(shape.way_back().apply_to_point(shape.raw_position())) -
               shape.position();
    });
    for (const member_record &record : cluster.members) {
        const int radius = record.roles.size;
        // The component has to exist before its fix and its column are looked up, so the order of
        // these tests matters.
        if (record.node->kind() == GRX_CIRCLE && record.has_component(radius) && !var_fixed(record, radius))
            way[record.columns[radius]] = -record.node->shape->selected_transform().offset_1;
    }
    return way;
}

dense_vector cluster_stepper::last_way() const {
    return step_along([](const solve_geometry &shape) { return shape.last_way(); });
}

bool cluster_stepper::find_damped_step(double damping) {
    return solver.solve_linear_system(jacobian, residuals, step, damping,
                                      weights.length() > 0 ? &weights : nullptr);
}

// Moves all free positions by one common shift. This reduces the unknowns to two, the parts of the
// shift along x and y, which are fitted to all rows at once.
bool cluster_stepper::find_translation_step() {
    constexpr std::array<vector2, 2> axes{vector2{1.0, 0.0}, vector2{0.0, 1.0}};
    // Without damping, rows that do not respond to one of the axes, or respond to both alike,
    // would leave the system singular.
    constexpr double damping = 1e-6;
    std::array<dense_vector, 2> along;
    sparse_matrix response(cluster.rows, 2);
    for (int axis = 0; axis < 2; ++axis) {
        along[axis] = step_along([&](const solve_geometry &) { return axes[axis]; });
        for (int row = 0; row < cluster.rows; ++row)
            response.append(row, axis, change_along(along[axis], jacobian, row));
    }
    dense_vector shift(static_cast<int>(axes.size()));
    if (!solver.solve_linear_system(response, residuals, shift, damping))
        return false;
    // The loop fills only the unknowns, so this also clears what an earlier solve left in the room
    // behind them.
    step.zero();
    for (int column = 0; column < cluster.unknowns; ++column)
        step[column] = shift[0] * along[0][column] + shift[1] * along[1][column];
    return true;
}

// Shortens the whole step by one factor, which keeps its direction. Parts of 6 and 4 with bounds
// of 2 each allow 1/3 and 1/2, so the step is scaled by 1/3 to 2 and 4/3. A step within its bounds
// returns 1, and a bound of 0 on a part that wants to move stops everything.
double cluster_stepper::bound_step() {
    double fraction = 1.0;
    for (int column = 0; column < cluster.unknowns; ++column)
        if (std::abs(step[column]) > step_bounds[column])
            fraction = std::min(fraction, step_bounds[column] / std::abs(step[column]));
    step.scale(fraction);
    return fraction;
}

} // namespace sketch_solver
