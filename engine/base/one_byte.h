#pragma once

namespace sketch_solver {

/// An enumerator kept in one byte, whatever the type below its enumeration. Passes over all nodes take as
/// long as their nodes are large. Unlike a bit-field it can be referred to.
template <class Enumeration>
class one_byte {
public:
    constexpr one_byte(Enumeration value) : value_(static_cast<signed char>(value)) {}
    constexpr operator Enumeration() const { return static_cast<Enumeration>(value_); }

private:
    signed char value_;
};

} // namespace sketch_solver
