/*
 * Adds temporary rows that keep an ellipse-like curve at its starting angle to the chord between
 * two points attached to it. The constructor looks for such curves, saves the state of the cluster
 * and appends one row for each. let_go takes the rows out again, and start_without also returns
 * the cluster to the saved state, so that a solution can be tried without them. The row count is
 * simply set back, so the held rows have to be the last ones when they are released.
 */
#include "engine/numeric/iteration/chord_hold.h"

#include "engine/base/angles.h"
#include "engine/base/evaluation_mode.h"
#include "engine/graph/d_node.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/equations/derivative_transfer.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {
namespace {

struct curve_between_points {
    const g_node *curve;
    const g_node *from;
    const g_node *to;
};

// Collects the other end of each dimension at the geometry. A geometry connected by two dimensions
// is listed twice.
std::vector<const g_node *> neighbours_of(const g_node &geometry, const numeric_cluster &cluster) {
    std::vector<const g_node *> neighbours;
    for (const constraint_record &record : cluster.constraints)
        if (const d_node *dimension = record.connection->as_d_node()) {
            const g_node *first = dimension->first_end_node(), *second = dimension->second_end_node();
            if (first == &geometry || second == &geometry)
                neighbours.push_back(first == &geometry ? second : first);
        }
    return neighbours;
}

std::vector<curve_between_points> find_curves(const numeric_cluster &cluster) {
    std::vector<curve_between_points> found;
    for (const member_record &record : cluster.members) {
        const g_node &curve = *record.node;
        if (!curve.is_ellipse_like() || curve.is_offset() || !curve.shape->runs_on())
            continue;
        const std::vector<const g_node *> neighbours = neighbours_of(curve, cluster);
        // A single neighbour gives no chord, and one neighbour that is not a point rules the curve
        // out.
        if (neighbours.size() < 2 || !std::ranges::all_of(neighbours, &g_node::is_point))
            continue;
        // Orders the points by their position across the curve's direction and takes the two
        // extremes. For direction (1, 0) and points at heights 2, -1 and 5 the chord runs from the
        // one at -1 to the one at 5.
        const auto [from, to] = std::ranges::minmax(neighbours, {}, [&curve](const g_node *point) {
            return cross(curve.shape->direction(), point->shape->position());
        });
        // Extremes that share a position label would make a chord without a direction.
        if (!from->same_position_label(*to))
            found.push_back({&curve, from, to});
    }
    return found;
}

/// From the drawing to where a drag has begun, to which it may come back.
transform way_to_start(const g_node &geometry) {
    return counts_from_start(current_evaluation_mode()) ? geometry.shape->way_back() : transform();
}

class chord_equation final : public equation {
public:
    // The starting turn is computed from the ends, so `ends_` has to stay declared ahead of
    // `first_turn_`.
    chord_equation(int row, equation_list &list, const curve_between_points &held)
        : equation(row, list, 1), ends_(held), first_turn_(first_turn()) {}

    equation_kind kind() const override { return equation_kind::chord; }

    void add_residuals(dense_vector &residuals) override {
        residuals[first_row] =
            current_mode_record().angular_row_factor *
            normalise_angle(turn_between(chord(), ends_.curve->shape->direction()) - first_turn_);
    }

    void add_derivatives(sparse_matrix &jacobian, dense_vector &step_bounds) override {
        const double factor = current_mode_record().angular_row_factor;
        const vector2 along = chord();
        // The lower limit keeps the division finite when the two points meet.
        const double length = std::max(along.length(), linear_resolution());
        const vector2 slope = factor / (length * length) * along.perpendicular();
        row_geometry curve(cluster, *ends_.curve), from(cluster, *ends_.from), to(cluster, *ends_.to);
        curve.derivative[COMPONENT_ROTATION] = -factor;
        from.add_position_derivative(-slope);
        to.add_position_derivative(slope);
        for (const row_geometry *geometry : {&curve, &from, &to})
            add_record_row(jacobian, step_bounds, first_row, *geometry);
    }

private:
    static double turn_between(vector2 from, vector2 to) {
        return std::atan2(cross(from, to), dot(from, to));
    }

    vector2 chord() const { return ends_.to->shape->position() - ends_.from->shape->position(); }

    // Measures the turn at the starting place and not at the present one: the raw position and
    // direction are carried there by way_to_start, which is the identity unless the evaluation
    // mode counts from the start.
    double first_turn() const {
        const auto first_place = [](const g_node &point) {
            return way_to_start(point).apply_to_point(point.shape->raw_position());
        };
        return turn_between(
            first_place(*ends_.to) - first_place(*ends_.from),
            way_to_start(*ends_.curve).rotate_direction(ends_.curve->shape->direction(false)));
    }

    const curve_between_points ends_;
    /// From the chord to the axis of the curve.
    const double first_turn_;
};

} // namespace

bool has_curve_between_points(const numeric_cluster &cluster) { return !find_curves(cluster).empty(); }

chord_hold::chord_hold(numeric_cluster &cluster) : cluster_(cluster), rows_(cluster.rows) {
    // Nothing is held if there are inequalities, whose rows would have to follow the regular ones,
    // if rows are already dependent, or if there is no room: with 8 unknowns and 7 rows one curve
    // fits, two do not. `held_` then stays empty, which the other methods take as nothing to do.
    const std::vector<curve_between_points> curves = find_curves(cluster);
    if (curves.empty() || !cluster.inequalities.empty() || cluster.has_dependent_rows ||
        rows_ + std::ssize(curves) > cluster.unknowns)
        return;
    // The state is saved before the first row is added, so that a restore goes back to the cluster
    // as it was found.
    start_.save(cluster);
    for (const curve_between_points &curve : curves)
        held_.push_back(new chord_equation(cluster.rows++, cluster.equations, curve));
    cluster.regular_rows = cluster.rows;
}

void chord_hold::let_go() {
    if (held_.empty())
        return;
    for (equation *held : held_)
        held->remove();
    held_.clear();
    // Both counts return to one number, which is right because the constructor holds nothing when
    // there are inequalities.
    cluster_.regular_rows = cluster_.rows = rows_;
}

// Answers whether there was anything to undo; false leaves the cluster untouched. The rows go
// first, so the state is restored into a cluster with the rows it had when saved.
bool chord_hold::start_without() {
    if (held_.empty())
        return false;
    let_go();
    start_.restore(cluster_);
    return true;
}

} // namespace sketch_solver
