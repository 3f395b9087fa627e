#pragma once

// A dimension that ends on a curved geometry does not say where on it: the application may give a help
// point or parameter near the place that it means. These operations turn such help into touch points, the
// places where the dimension meets its ends as they stand now. `first` and `second` are always the
// dimension's ends in its own order, and `code` is its chirality.

#include "engine/base/vector2.h"
#include "engine/placement/sides/side_codes.h"

#include <array>
#include <optional>

namespace sketch_solver {

class curve_handle;
class dimension_value_access;
class solve_geometry;

/// Puts `touch` on the closest point of `shape`; on a curve that has none, it stays.
void set_to_foot(curve_handle &touch, vector2 point, const solve_geometry &shape);

/// Puts the help for `shape`, moved with the shape and projected onto it, into `touch`. Without help the
/// handle takes the shape's position and the answer is false.
bool resolve_help_point(const solve_geometry &shape, const dimension_value_access &access,
                        curve_handle &touch);

/// The point of `resolve_help_point`. `access` may be null.
vector2 help_point_of(const solve_geometry &shape, const dimension_value_access *access);

/// Finds both touch points, from help where there is some, and says how they stand to the code.
touch_match help_point_case(const solve_geometry &first, const solve_geometry &second,
                            const dimension_value_access &access, side_code code, curve_handle &on_first,
                            curve_handle &on_second);

/// The side code of the present configuration: direct with help points, a `circle_pair` without, and zero
/// when neither end is curved.
int help_side_code(const solve_geometry &first, const solve_geometry &second,
                   const dimension_value_access &access);

/// Whether a direct code means the closest points of the two ends. True for every other code.
bool side_code_consistent(const solve_geometry &first, const solve_geometry &second, side_code code,
                          const dimension_value_access &access);

/// Where the normal of one end of a NORMAL dimension touches the other: searched from the help, and without
/// any the nearest such pair. When there is none the answer is false, and the handles hold a start.
bool normal_points(const solve_geometry &first, const solve_geometry &second,
                   const dimension_value_access &access, curve_handle &on_first, curve_handle &on_second);

// After a solve

/// Looks for touch points that lie `value` apart, trying the other sides of circles too. Answers whether
/// there are any; only then are the handles written.
bool fit_help_points_to_value(const solve_geometry &first, const solve_geometry &second,
                              const dimension_value_access &access, side_code code, double value,
                              curve_handle &on_first, curve_handle &on_second);

/// Looks for touch points that agree with the code, or failing that with its reverse.
touch_match refit_help_points_any_side(const solve_geometry &first, const solve_geometry &second,
                                       const dimension_value_access &access, side_code code,
                                       curve_handle &on_first, curve_handle &on_second);

/// Moves the help of `access` to where the dimension touches now: to touch points that give `value`, or
/// without one to those that keep the code.
void update_help_points(const solve_geometry &first, const solve_geometry &second,
                        dimension_value_access &access, side_code code, std::optional<double> value);

} // namespace sketch_solver
