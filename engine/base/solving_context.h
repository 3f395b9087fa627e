#pragma once

#include "engine/base/current.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/pair_list.h"
#include "engine/base/type_codes.h"
#include <cassert>

namespace sketch_solver {

/// What a partition holds, counted at every fresh preparation, so that a pass which would find nothing
/// can be skipped.
struct partition_census {
    int fixed_count = 0;
    int frozen_count = 0;
    int circle_count = 0;
    int ellipse_count = 0;
    int parametric_count = 0;
    int spline_count = 0;
    int offset_count = 0;
    int scalable_set_count = 0;
    int tangent_count = 0;
    int symmetric_count = 0;
    int equal_radius_count = 0;
    int equal_distance_count = 0;
    int equal_parameter_count = 0;
    int patterned_count = 0;
    int midpoint_spoke_count = 0;
    int normal_count = 0;

    /// Kinds and types without a counter are ignored.
    void count_geometry_kind(geometry_type_code kind);
    void count_special_dimension(dimension_type_code type);
};

/// The state of one partition that its nodes reach without knowing the partition.
struct solving_context : partition_census {
    /// Pairs of direction labels that the constraints force to be both equal and different.
    pair_list conflicts;
    evaluation_mode_record mode_record;
    /// Local searches may be of any length, and some have been cut short: see `search_budget`.
    bool searches_unlimited = false;
    bool searches_postponed = false;

    /// Clears the census and the conflicts.
    void reset();
};

inline solving_context &current_solving_context() {
    assert(current_state.solving && "no partition_frame is open");
    return *current_state.solving;
}

} // namespace sketch_solver
