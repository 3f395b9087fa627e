#pragma once

#include "engine/base/callback_table.h"
#include "engine/base/current.h"
#include "engine/base/handle_table.h"
#include "engine/base/operation_codes.h"
#include "engine/base/vector2.h"

#include <cassert>
#include <cmath>
#include <exception>
#include <limits>
#include <memory>

namespace sketch_solver {

class journal_writer;

/// Below this a pure number is rounding noise: ten times the epsilon of a double.
inline constexpr double epsilon = 10.0 * std::numeric_limits<double>::epsilon();

/// The options of an instance, as `dimension_system::set_option` writes them.
struct option_record {
    /// Shapes keep a copy of the application's geometry instead of asking for it each time.
    bool cache_frustum = true;
    bool analyse_unsolved = true;
    bool analyse_overdefined = true;
    /// What no construction can place goes to numeric clusters.
    bool solve_non_algebraic = true;
    /// Long operations ask the `abort` callback whether to stop.
    bool poll_abort = false;
    bool allow_zero_radius = true;
    option_code status_version = GRX_OP_STATUS_420;
    bool solve_like_433c = false;
};

/// What all partitions of one engine instance share.
struct resolution_context {
    resolution_context(double linear, double angular, void *application_pointer = nullptr);

    /// The zero tolerance of a partition whose extent is not known yet.
    double initial_zero_tolerance() const { return 0.2 * epsilon * linear_resolution / angular_resolution; }

    void *application;
    /// Lengths and angles that differ by less than these are the same.
    double linear_resolution;
    double angular_resolution;
    /// Beyond this, rounding nears the linear resolution, so that no dimension can be shown to hold.
    double largest_length;
    option_record options;
    /// The instance's own table, with the defaults filled in.
    frustum_functions callbacks;
    handle_table handles;
    /// Null while the instance writes no journal. Several instances may share one.
    std::shared_ptr<journal_writer> journal;
    /// What a callback has thrown. The graph is not unwound half solved: no further callback is made, the
    /// operation winds down as after an abort, and the interface throws this on its way out.
    std::exception_ptr thrown;
};

inline resolution_context &current_context() {
    assert(current_state.context && "no instance_scope is open");
    return *current_state.context;
}
inline const option_record &current_options() { return current_context().options; }
inline double linear_resolution() { return current_context().linear_resolution; }
inline double angular_resolution() { return current_context().angular_resolution; }
/// The length over which the angular resolution adds up to the linear one.
inline double model_size() { return linear_resolution() / angular_resolution(); }

/// False for a coordinate or size that is too large to be resolved, or no number at all.
inline bool is_in_range(double length) { return std::abs(length) <= current_context().largest_length; }
inline bool is_in_range(vector2 point) { return is_in_range(point.x) && is_in_range(point.y); }

/// Whether a computed radius may be used: clearly positive, or about zero where the options allow that.
inline bool at_least_resolution(double radius) {
    return radius >= (current_options().allow_zero_radius ? -linear_resolution() : linear_resolution());
}

} // namespace sketch_solver
