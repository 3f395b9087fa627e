#pragma once

#include "model/QEBQZGeometry.h"

#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace sketch_solver {

/// A curve is built from all its parents after the solve. If the host has erased its ties to them, or taken
/// one out of the solver, it will not lie where the engine has satisfied its other constraints.
bool would_leave_constraints(QEBQZGeometry &geometry);

/// The procedural curves that take part in the solves of one model. While the engine runs they hold trial
/// shapes, and it does not tell them when it takes a result back; so each is computed once more from its
/// parents as they stand, whenever it or one of them has changed.
class procedural_curves {
public:
    /// `curves` take the place of the former ones.
    void replace(const std::vector<QEBQZGeometryH> &curves);
    /// Parents before their children. Erased ones stay until the next `replace`.
    std::vector<QEBQZGeometryH> in_order() const;

    /// Computes `curve` if it is out of date; answers whether it was.
    bool bring_up_to_date(const QEBQZGeometryH &curve);
    /// Has the present state of the curve count as up to date: only its limits have moved since.
    void accept(const QEBQZGeometryH &curve);
    /// The engine has had the curve regenerate itself.
    void note_trial(const QEBQZGeometry &curve, bool succeeded);

    /// A run begins.
    void note_solved();
    /// Those that were solved when the run began, and no longer are. Also those whose constraints the engine
    /// has measured on an outdated shape, because their last trial failed.
    std::vector<QEBQZElementH> broken() const;

private:
    struct state {
        unsigned long stamp;
        /// Changes when a parent is lost, which the stamp does not tell.
        int links;

        bool operator==(const state &) const = default;
    };
    static state state_of(const QEBQZGeometry &curve) {
        return {curve.GetTimeStamp(), curve.NumberOfLinks()};
    }

    bool is_up_to_date(const QEBQZGeometry &curve) const;

    std::vector<QEBQZGeometryH> curves_, solved_;
    /// Of each curve, when it was last computed here. Every key is one of `curves_`.
    std::unordered_map<const QEBQZGeometry *, state> states_;
    std::unordered_set<const QEBQZGeometry *> failed_trials_;
};

} // namespace sketch_solver
