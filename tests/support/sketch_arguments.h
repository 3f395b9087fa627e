#pragma once

// Reading and writing what several statements of a sketch file have in common.

#include "tests/support/sketch_objects.h"
#include "tests/support/sketch_statement.h"

namespace sketch_solver::test {

inline constexpr int printed_digits = 12;
inline constexpr int exact_digits = 17;

/// Each number with a space before it.
std::string text_of(const std::vector<double> &numbers, int digits = printed_digits);
/// What a 1 in a file stands for: angles are written in degrees.
double unit_of(const dimension &d);

vector2 take_vector(statement &next);
figure take_figure(statement &next, geometry_type_code kind);

/// Whether the statement adds to a dimension that an earlier one has made.
bool describes_dimension(const statement &next);
/// Fails the running statement unless `breach` is empty.
void throw_if_any(const std::string &breach);

} // namespace sketch_solver::test
