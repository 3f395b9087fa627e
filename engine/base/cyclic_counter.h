#pragma once

namespace sketch_solver {

/// Counts 1, 2, ... `modulus`, 1, ... It varies the nudges of neighbouring geometries, which would keep
/// their accidental relations if all were moved alike.
class cyclic_counter {
public:
    /// A modulus of 0 stands for as many steps as the current resolutions can tell apart, at least 10.
    explicit cyclic_counter(int modulus = 0);

    int value() const { return value_; }
    int modulus() const { return modulus_; }
    /// In (0, 1], or beyond 1 until the first `step` where the start lies beyond the modulus.
    double ratio() const { return static_cast<double>(value_) / modulus_; }

    /// Answers the new value.
    int step() { return value_ = value_ % modulus_ + 1; }
    void restart() { value_ = start_; }
    void set_start(int start) { start_ = start; }

private:
    int value_ = 1;
    int modulus_;
    int start_ = 1;
};

} // namespace sketch_solver
