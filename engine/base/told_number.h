#pragma once

#include "engine/base/undo_memory.h"

namespace sketch_solver {

/// A number as the application was last told it. An undo brings the earlier one back, whereas the solver only
/// knows the way back to where its plan has started.
class told_number {
public:
    explicit told_number(double start = 0.0) : now_(start) {}

    double now() const { return now_; }
    /// The application has changed it by itself.
    void replace(double given) { now_ = given; }

    void begin_plan() { is_undone_to_initial_ = false; }
    /// The application has heard of no solution, so there is none to undo.
    void forget_earlier() { earlier_.reset(); }

    /// To be called with every solution, also one that leaves the number as it is.
    void tell(hand_over occasion, double solved) {
        if (is_undone_to_initial_) {
            // The solution that was undone is still the one before this.
            undo(hand_over::undo_to_initial);
            occasion = hand_over::further_solution;
        }
        memory().exchange(occasion, now_);
        now_ = solved;
    }
    /// The next undo of the same kind takes this one back.
    void undo(hand_over occasion) {
        is_undone_to_initial_ = occasion == hand_over::undo_to_initial && !is_undone_to_initial_;
        now_ = *memory().exchange(occasion, now_);
    }

private:
    undo_memory<double> &memory() { return earlier_ ? *earlier_ : earlier_.emplace(now_); }

    double now_;
    std::optional<undo_memory<double>> earlier_;
    bool is_undone_to_initial_ = false; ///< and the plan still stands
};

} // namespace sketch_solver
