#include "engine/base/angles.h"
#include "engine/curves/curve_handle.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/anchoring.h"
#include "engine/numeric/cluster/cluster_builder.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/iteration/cluster_stepper.h"
#include "engine/numeric/iteration/damped_descent.h"
#include "engine/numeric/iteration/drag_driver.h"
#include "engine/numeric/iteration/newton_driver.h"
#include "engine/numeric/iteration/solution_search.h"
#include "engine/numeric/iteration/start_values.h"
#include "engine/numeric/variables/drag_holds.h"
#include "engine/numeric/variables/term_equations.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

struct stage_outcome {
    iteration_result result = iteration_result::failed;
    /// Freedoms of a lone curve were held that a second stage may let go.
    bool held_lone_curve = false;
};

/// How far an ellipse has gone since this was made. Any other shape, and none, counts as staying.
class ellipse_move {
public:
    explicit ellipse_move(const solve_geometry *shape)
        : ellipse_(shape && shape->kind == GRX_ELLIPSE ? shape : nullptr) {
        for (std::size_t i = 0; ellipse_ && i < vertices_.size(); ++i)
            vertices_[i] = vertex(i);
    }

    double length() const {
        double longest = 0.0;
        for (std::size_t i = 0; ellipse_ && i < vertices_.size(); ++i)
            longest = std::max(longest, (vertex(i) - vertices_[i]).length());
        return longest;
    }

    bool is_leap() const {
        constexpr double share_of_major_axis = 0.1;
        return length() > share_of_major_axis * (vertices_[0] - vertices_[2]).length();
    }

private:
    vector2 vertex(std::size_t index) const {
        return ellipse_->evaluate(0.25 * full_turn * static_cast<double>(index)).point;
    }

    const solve_geometry *ellipse_;
    std::array<vector2, 4> vertices_{};
};

iteration_result run_driver(numeric_cluster &cluster, newton_options options) {
    cluster_stepper stepper(cluster);
    const iteration_result result =
        cluster.drag ? drag_driver(stepper).run() : search_solution(stepper, options);
    if (has_converged(result))
        stepper.commit(result == iteration_result::converged ? accuracy::rounding : accuracy::resolution);
    else
        stepper.abandon();
    return result;
}

/// Builds one set of equations, solves it and takes it down again.
stage_outcome run_stage(numeric_cluster &cluster, bool hold_lone_curve, bool allow_partial) {
    stage_outcome outcome;
    cluster_builder builder(cluster);
    if (builder.build_stage_equations(hold_lone_curve)) {
        outcome.held_lone_curve = builder.held_lone_curve();
        outcome.result =
            run_driver(cluster, {.allow_partial = allow_partial,
                                 .last_stage = !outcome.held_lone_curve && !cluster.holds_curve_ends});
    }
    cluster.clear_equations();
    cluster.release_records();
    return outcome;
}

bool misses_dropped_constraint(const numeric_cluster &cluster) {
    return std::ranges::any_of(cluster.constraints, [](const constraint_record &record) {
        return record.state == constraint_state::redundant && record.connection->is_d_node() &&
               !record.connection->check_satisfied(CHECK_IN_CLUSTER);
    });
}

/// Puts the constraints that were dropped as redundant back in force while it lives.
class all_constraints_in_force {
public:
    explicit all_constraints_in_force(numeric_cluster &cluster) {
        for (constraint_record &record : cluster.constraints)
            if (record.state == constraint_state::redundant) {
                record.state = constraint_state::in_force;
                dropped_.push_back(&record);
            }
    }
    all_constraints_in_force(const all_constraints_in_force &) = delete;
    all_constraints_in_force &operator=(const all_constraints_in_force &) = delete;
    ~all_constraints_in_force() {
        for (constraint_record *record : dropped_)
            record->state = constraint_state::redundant;
    }

private:
    std::vector<constraint_record *> dropped_;
};

/// What the others imply at one solution need not hold at each that they have. Where it does not, all have to
/// be solved together, although they depend on each other.
iteration_result solve_with_dropped_constraints(numeric_cluster &cluster) {
    const all_constraints_in_force scope(cluster);
    iteration_result result = iteration_result::failed;
    cluster_builder builder(cluster);
    if (builder.build_stage_equations(false)) {
        cluster_stepper stepper(cluster);
        if (settle_dependent_rows(stepper))
            result = iteration_result::converged;
        else if (stepper.converged(accuracy::resolution))
            result = iteration_result::within_resolution;
        if (has_converged(result))
            stepper.commit(result == iteration_result::converged ? accuracy::rounding : accuracy::resolution);
        else
            stepper.abandon();
    }
    cluster.clear_equations();
    cluster.release_records();
    return result;
}

} // namespace

iteration_result numeric_cluster::iterate(iteration_options options) {
    use_angular_factor();
    detect_drag();
    analysing = false;

    // A curve on its own first tries to get by without turning or changing its size, and a foot that has come
    // to the end of its curve tries to stay there.
    const bool is_lone_curve = is_offset_family(*this);
    const bool has_feet_at_ends = !drag && std::ranges::any_of(help_on_curves(), [](const curve_help &foot) {
        return foot.help->tag() != END_NONE;
    });
    drag_holds holds(*this);
    start_values start;
    if (options.restore || drag || !holds.empty() || is_lone_curve || has_feet_at_ends)
        start.save(*this);
    const auto stage = [&](bool hold_lone_curve, bool hold_ends) {
        // A drag goes on from its last place, and every call of it counts as a move.
        moved = drag;
        holds_curve_ends = hold_ends;
        if (options.pre_move && !drag)
            follow_referred_geometry(*this);
        return run_stage(*this, hold_lone_curve, options.allow_partial);
    };
    const auto stages = [&](bool hold_lone_curve) {
        if (has_feet_at_ends) {
            if (const stage_outcome at_ends = stage(hold_lone_curve, true); has_converged(at_ends.result))
                return at_ends;
            start.restore(*this);
        }
        return stage(hold_lone_curve, false);
    };

    const ellipse_move move(is_lone_curve ? members.front().node->offset_base()->shape.get() : nullptr);
    stage_outcome outcome = stages(is_lone_curve);
    if (outcome.held_lone_curve && !drag) {
        if (!has_converged(outcome.result)) {
            start.restore(*this);
            outcome = stages(false);
        } else if (move.is_leap()) {
            // It may have gone a long way to spare itself a slight turn or stretch.
            constexpr double much_nearer = 0.2;
            const double leap = move.length();
            start_values found;
            found.save(*this);
            start.restore(*this);
            if (const stage_outcome free = stages(false);
                has_converged(free.result) && move.length() < much_nearer * leap)
                outcome = free;
            else
                found.restore(*this);
        }
    }
    if (!drag && !holds.empty() && !has_converged(outcome.result)) {
        gives_way_to_bounds = true;
        start.restore(*this);
        outcome = stages(false);
    }
    const auto stages_at_bounds = [&] {
        holds.let_go();
        start.restore(*this);
        return stages(is_lone_curve);
    };
    // Every call starts without them, and so a bound is left as soon as the pull leads away from it.
    for (std::size_t left = constraints.size(); (drag || gives_way_to_bounds) && left > 0; --left) {
        const connector *exceeded = has_converged(outcome.result) ? hold_exceeded_bound(*this) : nullptr;
        if (!exceeded)
            break;
        outcome = stages_at_bounds();
        // Of two that an equation relates, only the one that is reached first can be held.
        if (!has_converged(outcome.result) && held_bounds.size() > 1) {
            held_bounds = {{exceeded, held_bounds.at(exceeded)}};
            outcome = stages_at_bounds();
        }
    }
    // Far beyond a bound there may be no solution at all to tell it by.
    if ((drag || gives_way_to_bounds) && !has_converged(outcome.result)) {
        held_bounds.clear();
        start.restore(*this);
        if (hold_reached_bound(*this))
            outcome = stages_at_bounds();
    }
    if (!drag && has_converged(outcome.result) && misses_dropped_constraint(*this)) {
        start_values found;
        found.save(*this);
        if (const iteration_result result = solve_with_dropped_constraints(*this); has_converged(result))
            outcome.result = result;
        else
            found.restore(*this);
    }
    held_bounds.clear();
    gives_way_to_bounds = false;
    if (options.restore && !has_converged(outcome.result))
        start.restore(*this);
    for (g_node *curve : dependent_curves)
        reload_curve_help(*curve->source_node(), this);
    trim_storage();
    return outcome.result;
}

} // namespace sketch_solver
