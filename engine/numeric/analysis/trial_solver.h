#pragma once

#include "engine/numeric/cluster/numeric_cluster.h"

#include <functional>
#include <vector>

namespace sketch_solver {

class cluster_stepper;

// The equations that have rows make up the system that is solved and ranked. The others wait, or have been
// set aside because they depend on those: dropped as implied, or held back for a while.

inline bool any_equation(const equation &) { return true; }
inline bool is_dropped(const equation &member) { return member.first_row == ROWS_DROPPED; }
inline bool is_held_back(const equation &member) { return member.first_row == ROWS_HELD_BACK; }
inline bool is_in_force(const equation &member) { return member.first_row >= ROWS_NONE; }

/// Appends the rows of the equations that pass the test; answers whether there were any.
template <class Test>
bool give_rows(numeric_cluster &cluster, Test test) {
    bool given = false;
    cluster.for_each_equation([&](equation &member) {
        if (std::invoke(test, member)) {
            cluster.append_rows(member);
            given = true;
        }
    });
    return given;
}

/// Makes a system of just the equations that pass the test. Those that were set aside stay so otherwise.
template <class Test>
void renumber_rows(numeric_cluster &cluster, Test test) {
    cluster.rows = 0;
    cluster.for_each_equation([&](equation &member) {
        if (std::invoke(test, member))
            cluster.append_rows(member);
        else if (member.has_rows())
            member.first_row = ROWS_NONE;
    });
}

/// Two rows that depend only on each other say the same twice. That is the user's to resolve.
bool are_twins(const std::vector<bool> &row_flags, int rows);

/// What a trial solve does when its system is singular.
enum class trial_mode {
    plain,        ///< gives up
    pass_by_pass, ///< admits the equations by kinds, and sets dependent ones aside as ROWS_DROPPED
    after_drop    ///< sets dependent ones aside as ROWS_HELD_BACK
};

struct dependent_equation {
    equation *member = nullptr; ///< null when none can go
    int deficiency = 0;
};

/// Finds out whether equations can hold together, and which of them depend on the others. Moves the members.
class trial_solver {
public:
    explicit trial_solver(cluster_stepper &cluster_steps);

    /// Whether the equations with rows, and in passes those that join them, can hold together.
    bool solve(trial_mode mode);
    /// From within the resolutions to the rounding level, which at a regular place takes a step or two.
    bool polish();

    /// Looks in the last Jacobian for the last equation that depends on others and may go. With `widen` a
    /// nearly singular system counts as singular.
    dependent_equation find_dependent_equation(bool widen) const;
    /// A constraint that has been set aside and does not hold, or null.
    const constraint_record *missed_set_aside() const;

private:
    bool solve_and_check(trial_mode mode);
    bool iterate(trial_mode mode);
    bool take_step();
    bool set_dependent_row_aside(trial_mode mode);
    equation *last_droppable(const std::vector<bool> &flags, int deficiency) const;

    cluster_stepper &stepper;
    numeric_cluster &cluster;
    /// The running trial solve has left a place where its steps came to nothing.
    bool escaped = false;
};

} // namespace sketch_solver
