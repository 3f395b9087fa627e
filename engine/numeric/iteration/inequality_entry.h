#pragma once

#include "engine/numeric/equations/equation.h"

namespace sketch_solver {

/// A bound on a value, as it stands on a cluster's list of inequalities. While it is active it has one row,
/// which holds the value at the bound; otherwise it has none.
class inequality_entry : public equation {
public:
    /// Whether the value lies beyond the bound by more than its tolerance.
    virtual bool exceeds_bound() const = 0;
    /// The equation that does nothing but give the bounded variable its value, and so is needed only while
    /// the inequality is active; null when there is no such equation.
    virtual equation *bounded_equation() const = 0;
    /// Gives the variable the value that the bounded equation measures on the present geometry.
    virtual void measure_variable() = 0;

    bool is_active() const { return row_count > 0; }
    bool is_violated() const { return forced || exceeds_bound(); }
    bool is_oscillating() const { return !forced && switch_count > most_switches; }

    /// Counts the changes of state in a row; answers whether this is one.
    bool note_state(bool violated) {
        const bool switched = violated != was_violated;
        switch_count = switched ? switch_count + 1 : 0;
        was_violated = violated;
        return switched;
    }

    void activate(int row) {
        first_row = row;
        row_count = 1;
    }
    void deactivate() {
        first_row = ROWS_NONE;
        row_count = 0;
    }

    /// Stays active for the rest of the solve.
    bool forced = false;

protected:
    explicit inequality_entry(equation_list &list) : equation(ROWS_NONE, list, 0) {}

private:
    static constexpr int most_switches = 10;

    int switch_count = 0;
    bool was_violated = false;
};

} // namespace sketch_solver
