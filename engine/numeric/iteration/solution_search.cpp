#include "engine/numeric/iteration/solution_search.h"

#include "engine/base/abort_check.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/start_values.h"
#include "engine/numeric/variables/drag_holds.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <vector>

namespace sketch_solver {
namespace {

/// A move is a leap when it is this share of the cluster's size, twice that of a nudge, and this many times
/// the way to the nearest solution.
constexpr double suspicious_share = 0.02;
constexpr double suspicious_ratio = 10.0;

/// Nobody means a solution that is this many times as far. A wedge of 1 in 100 slides a hundred times as far
/// as its slot opens, but where a rail with edges drawn by hand would fit between two lines is mere chance.
constexpr double absurd_ratio = 1000.0;

/// Two points that go apart mend an error of twice the way that each of them goes.
constexpr double error_per_way = 2.0;

/// Points that show where a geometry is; of a curve also how it is turned.
void add_positions(g_node &geometry, std::vector<vector2> &positions) {
    const solve_geometry &shape = *geometry.shape;
    if (geometry.has_position_kind() || geometry.is_line())
        positions.push_back(shape.position());
    if (geometry.is_ellipse_like()) {
        const parameter_range range = shape.seen_range();
        positions.push_back(shape.evaluate(range.lower).point);
        positions.push_back(shape.evaluate(range.upper).point);
    }
    if (geometry.is_set_node())
        for (g_node *member : geometry.member_list()->members<g_node>())
            add_positions(*member, positions);
}

std::vector<vector2> positions_of(const numeric_cluster &cluster) {
    std::vector<vector2> positions;
    for (const member_record &record : cluster.members)
        add_positions(*record.node, positions);
    return positions;
}

double longest_move(const std::vector<vector2> &from, const std::vector<vector2> &to) {
    double longest = 0.0;
    for (std::size_t i = 0; i < from.size(); ++i)
        longest = std::max(longest, (to[i] - from[i]).length_squared());
    return std::sqrt(longest);
}

class solution_search {
public:
    solution_search(cluster_stepper &cluster_steps, newton_options settings)
        : stepper(cluster_steps), cluster(stepper.cluster), options(settings) {
        start.save(cluster);
    }

    iteration_result run() {
        // A drag has its own ways to keep to a branch, and no time for a long search.
        if (is_in_drag(cluster))
            return newton() || descend() ? result : iteration_result::failed;

        const std::vector<vector2> drawn = positions_of(cluster);
        if (!(newton_with_sizes(drawn) || newton_if_near() || newton_from_new_place() || descend() ||
              newton() || descend_from_aside(drawn)))
            return iteration_result::failed;
        if (has_converged(result))
            prefer_a_nearer_solution(drawn);
        // A chord that becomes a diameter, or a contact that two circles share, is a double root: what is
        // left of the error moves it by the root of that, which shows in the drawing.
        constexpr double enough = 1e-3;
        if (result == iteration_result::within_resolution &&
            stepper.merit() >= std::pow(enough * linear_resolution(), 2))
            refine_singular_solution(stepper);
        assert(!has_converged(result) || stepper.converged(accuracy::resolution));
        return result;
    }

private:
    // Each answers whether the search is over; if not, it has put the members back.

    bool settle(iteration_result reached) {
        result = reached;
        if (result != iteration_result::failed || check_abort())
            return true;
        start.restore(cluster);
        return false;
    }

    bool newton() { return settle(newton_driver(stepper, options).run()); }

    bool newton_if_near() {
        newton_options near = options;
        near.only_if_near = true;
        return settle(newton_driver(stepper, near).run());
    }

    /// The shortest step shares a change between places and radii, and a rounding would vanish halfway to the
    /// edge that it touches. So radii that nothing asks for stay, unless the places would have to go far for
    /// that, as along a sharp wedge.
    bool newton_with_sizes(const std::vector<vector2> &drawn) {
        constexpr double longest_detour = 5.0;
        if (cluster.rows >= cluster.unknowns)
            return false;
        // The step is still that of the system in which nothing is held.
        if (!stepper.hold_loose_radii() || !stepper.find_newton_step())
            return settle(iteration_result::failed);
        double shortest_way = 0.0;
        for (const member_record &record : cluster.members)
            shortest_way = std::max(shortest_way, stepper.longest_part_of_step(record));

        newton_options near = options;
        near.only_if_near = true;
        near.last_stage = false;
        const iteration_result reached = newton_driver(stepper, near).run();
        stepper.release_radii(component_fix::keeps_size);
        const bool is_near = longest_move(drawn, positions_of(cluster)) <= longest_detour * shortest_way;
        return settle(reached == iteration_result::converged && is_near ? reached : iteration_result::failed);
    }

    /// A new value may say where the figure lies, and not what it looks like. The shortest step would bend it
    /// all the same, so it is first carried there as one body.
    bool newton_from_new_place() {
        constexpr double most_left = 0.1;
        stepper.begin_iteration();
        const double merit = stepper.last_merit;
        stepper.linearise();
        if (stepper.find_translation_step() &&
            stepper.take_whole_step({.holds_radii = false}) == step_outcome::taken &&
            stepper.last_merit < most_left * merit)
            return newton_if_near();
        start.restore(cluster);
        return false;
    }

    /// On top of a circle, and wherever else the way can only lead aside, the equations do not say so. From
    /// a trace beside it they do, and what is loose still stays where it is drawn.
    bool descend(double way_aside = 1e-6) {
        stepper.step_aside(way_aside);
        if (!descend_to_solution(stepper))
            return settle(iteration_result::failed);
        // Newton's method adds the last digits, but from a singular solution it may run away.
        start_values reached;
        reached.save(cluster);
        result = newton_driver(stepper, options).run();
        if (result == iteration_result::failed && !check_abort()) {
            reached.restore(cluster);
            stepper.begin_iteration();
            result = iteration_result::within_resolution;
        }
        return true;
    }

    /// Where a curve touches another that has to be left, a trace does not lead off one before the descent
    /// has come to its end along the other.
    bool descend_from_aside(const std::vector<vector2> &drawn) {
        constexpr double aside = 0.1;
        stepper.begin_iteration();
        // Twice the way aside that leads down by the error from the top of a circle of the cluster's size.
        const double longest_way = 2.0 * std::sqrt(largest_error() * cluster.scale);
        return descend(aside) &&
               (longest_move(drawn, positions_of(cluster)) < longest_way || settle(iteration_result::failed));
    }

    /// Constraints that repeat each other in the figure as drawn need not do so elsewhere. Newton's method
    /// then runs to where they all hold for another reason, mostly because the figure has shrunk to a point.
    /// The solution next to the drawing is a singular one, and only a descent stops there. With none there,
    /// an absurd leap is a failure.
    void prefer_a_nearer_solution(const std::vector<vector2> &drawn) {
        const double leap = longest_move(drawn, positions_of(cluster));
        if (leap < suspicious_share * cluster.scale)
            return;
        start_values found;
        found.save(cluster);
        start.restore(cluster);
        stepper.begin_iteration();
        const double way = largest_error() / error_per_way;
        if (leap > suspicious_ratio * way && descend_to_solution(stepper) &&
            suspicious_ratio * longest_move(drawn, positions_of(cluster)) < leap) {
            result = iteration_result::within_resolution;
            return;
        }
        if (leap > std::max(cluster.scale, absurd_ratio * way)) {
            result = iteration_result::failed;
            return;
        }
        found.restore(cluster);
        stepper.begin_iteration();
    }

    double largest_error() const {
        double largest = 0.0;
        for (int row = 0; row < cluster.rows; ++row)
            largest = std::max(largest, std::abs(stepper.residuals[row]));
        return largest;
    }

    cluster_stepper &stepper;
    numeric_cluster &cluster;
    const newton_options options;
    start_values start;
    iteration_result result = iteration_result::failed;
};

} // namespace

iteration_result solve_dependent_rows(cluster_stepper &stepper) {
    if (settle_dependent_rows(stepper))
        return iteration_result::converged;
    if (!stepper.converged(accuracy::resolution))
        return iteration_result::failed;
    refine_singular_solution(stepper);
    return iteration_result::within_resolution;
}

iteration_result search_solution(cluster_stepper &stepper, newton_options options) {
    const numeric_cluster &cluster = stepper.cluster;
    if (cluster.has_dependent_rows && cluster.inequalities.empty())
        return solve_dependent_rows(stepper);
    // A descent knows no inequalities, and a stage that is not the last leaves the hard cases to the next.
    if (!options.last_stage || !cluster.inequalities.empty() || cluster.rows > cluster.unknowns)
        return newton_driver(stepper, options).run();
    return solution_search(stepper, options).run();
}

} // namespace sketch_solver
