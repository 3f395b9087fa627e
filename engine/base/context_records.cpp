/*
 * Starts and resets the records behind the operation at work, and decides when that operation must
 * stop. A resolution_context begins with its resolutions and the default callbacks, while the
 * census counts what a partition contains. The file also derives the default modulus of
 * cyclic_counter from the resolutions.
 */
#include "engine/base/abort_check.h"
#include "engine/base/callback_dispatch.h"
#include "engine/base/cyclic_counter.h"
#include "engine/base/resolution_context.h"
#include "engine/base/solving_context.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

/// A length is known no better than to this share of itself: a few roundings.
constexpr double least_resolvable_share = 4.0 * std::numeric_limits<double>::epsilon();

// Takes the scarcer of the linear and angular steps and uses a tenth of them. With an angular
// resolution of 1e-11 the angular side allows about 4.55 million, so at most some 455,000 remain.
int distinguishable_steps() {
    constexpr double fewest = 10.0;
    constexpr double most = 1e9;
    constexpr double angular_step = 21959.04834; // in angular resolutions

    const double nudge = nudge_length();
    const double linear_steps = nudge / linear_resolution();
    const double angular_steps = 1.0 / (angular_step * angular_resolution());
    const double steps = std::min(linear_steps, angular_steps) / 10.0;
    // Written so that a NaN fails the comparison and gives 10; the cap keeps the cast within int.
    return static_cast<int>(steps > fewest ? std::min(steps, most) : fewest);
}

} // namespace

constinit process_state current_state;

// With resolutions 1e-8 and 1e-11 the divisor is the share, about 8.9e-16, and the largest length
// about 1.1e7.
resolution_context::resolution_context(double linear, double angular, void *application_pointer)
    : application(application_pointer), linear_resolution(linear), angular_resolution(angular),
      largest_length(linear / std::min(least_resolvable_share, angular)) {
    set_default_frustum_functions(callbacks, true);
}

void partition_census::count_geometry_kind(geometry_type_code kind) {
    // clang-format off
    switch (kind) {
    case GRX_CIRCLE:            ++circle_count;       break;
    case GRX_ELLIPSE:           ++ellipse_count;      break;
    case GRX_PARAMETRIC:        ++parametric_count;   break;
    case GRX_SPLINE:            ++spline_count;       break;
    case GRX_SCALABLE_SET:      ++scalable_set_count; break;
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE: ++offset_count;       break;
    default:                                          break;
    }
    // clang-format on
}

void partition_census::count_special_dimension(dimension_type_code type) {
    // clang-format off
    switch (type) {
    case GRX_TANGENT:         ++tangent_count;         break;
    case GRX_SYMMETRIC:       ++symmetric_count;       break;
    case GRX_EQUAL_RADIUS:    ++equal_radius_count;    break;
    case GRX_EQUAL_DISTANCE:  ++equal_distance_count;  break;
    case GRX_EQUAL_PARAMETER: ++equal_parameter_count; break;
    case GRX_PATTERNED:       ++patterned_count;       break;
    case GRX_MIDPOINT_SPOKE:  ++midpoint_spoke_count;  break;
    case GRX_NORMAL:          ++normal_count;          break;
    default:                                           break;
    }
    // clang-format on
}

void solving_context::reset() {
    // Assigns only the census part, so other members keep their values.
    static_cast<partition_census &>(*this) = {};
    conflicts.clear();
}

// Once set, the flag stays until a call with reset, and the application is not asked again. The
// thrown exception is read after the poll, so one thrown by the abort callback itself also counts.
bool check_abort(bool reset) {
    if (reset || !current_state.aborted)
        current_state.aborted =
            (current_options().poll_abort && frustum::abort() != 0) || current_context().thrown;
    return current_state.aborted;
}

cyclic_counter::cyclic_counter(int modulus) : modulus_(modulus > 0 ? modulus : distinguishable_steps()) {}

} // namespace sketch_solver
