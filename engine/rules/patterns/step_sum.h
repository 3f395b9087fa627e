#pragma once

#include "engine/graph/patterned_d_node.h"

#include <array>
#include <span>

namespace sketch_solver {

/// A translation, as so many steps of each of a few linear patterns. A sum over more patterns than it can
/// hold is unknown, and so is all that is computed from it.
class step_sum {
public:
    struct term {
        pattern_node *pattern;
        step_count steps;
    };

    step_sum() = default;
    step_sum(pattern_node &pattern, step_count steps) { add({&pattern, steps}); }

    bool is_zero() const { return is_known_ && count_ == 0; }
    /// None has zero steps. Empty when the sum is unknown.
    std::span<const term> terms() const { return {terms_.data(), is_known_ ? count_ : 0}; }

    step_sum operator+(const step_sum &other) const { return plus(other, 1); }
    step_sum operator-(const step_sum &other) const { return plus(other, -1); }

private:
    step_sum plus(const step_sum &other, int sign) const {
        step_sum sum = *this;
        sum.is_known_ = is_known_ && other.is_known_;
        for (const term &each : other.terms())
            sum.add({each.pattern, sign * each.steps});
        return sum;
    }

    void add(const term &added) {
        std::size_t index = 0;
        while (index < count_ && terms_[index].pattern != added.pattern)
            ++index;
        if (index == terms_.size())
            is_known_ = false;
        else if (index == count_)
            terms_[count_++] = added;
        else if ((terms_[index].steps += added.steps) == 0)
            terms_[index] = terms_[--count_];
    }

    std::array<term, 6> terms_{};
    std::size_t count_ = 0;
    bool is_known_ = true;
};

} // namespace sketch_solver
