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

    void begin_plan() {
        if (earlier_)
            earlier_->begin_plan();
    }
    /// The application has heard of no solution, so there is none to undo.
    void forget_earlier() { earlier_.reset(); }

    /// To be called with every solution, also one that leaves the number as it is.
    void tell(hand_over occasion, double solved) {
        memory().exchange(occasion, now_);
        now_ = solved;
    }
    /// The next undo of the same kind takes this one back.
    void undo(hand_over occasion) { now_ = *memory().exchange(occasion, now_); }

private:
    undo_memory<double> &memory() { return earlier_ ? *earlier_ : earlier_.emplace(now_); }

    double now_;
    std::optional<undo_memory<double>> earlier_;
};

} // namespace sketch_solver
