#pragma once

#include <random>
#include <utility>
#include <vector>

namespace sketch_solver::test {

/// Random choices that are the same on every platform, which those of the standard distributions are not.
class figure_dice {
public:
    explicit figure_dice(unsigned seed) : source_(seed) {}

    /// Both ends included.
    int between(int low, int high) {
        return low + static_cast<int>(source_() % static_cast<unsigned>(high - low + 1));
    }
    double real(double low, double high) { return low + (high - low) * (source_() / 4294967296.0); }
    bool chance(double probability) { return real(0.0, 1.0) < probability; }

    template <class Value>
    Value one_of(const std::vector<Value> &values) {
        return values[source_() % values.size()];
    }
    template <class Value>
    Value one_of(std::initializer_list<Value> values) {
        return values.begin()[source_() % values.size()];
    }
    template <class Value>
    void shuffle(std::vector<Value> &values) {
        for (std::size_t left = values.size(); left > 1; --left)
            std::swap(values[left - 1], values[source_() % left]);
    }

private:
    std::mt19937 source_;
};

} // namespace sketch_solver::test
