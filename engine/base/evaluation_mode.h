#pragma once

#include "engine/base/bounding_box.h"
#include "engine/base/current.h"
#include "engine/base/resolution_context.h"

namespace sketch_solver {

/// Which of its three transforms every shape shows. Solving writes the third transform in the modes that
/// name it, and the first in the others.
enum evaluation_mode : int {
    MODE_UNMOVED = 0,
    MODE_FIRST = 1,
    MODE_THIRD = 2,
    MODE_FIRST_ON_SECOND = 3,
    MODE_THIRD_ON_SECOND = 4,
    MODE_THIRD_AGAINST_FIRST = 5,
};

constexpr bool writes_third_transform(evaluation_mode mode) {
    return mode == MODE_THIRD || mode == MODE_THIRD_ON_SECOND || mode == MODE_THIRD_AGAINST_FIRST;
}

constexpr bool composes_second_transform(evaluation_mode mode) {
    return mode == MODE_FIRST_ON_SECOND || mode == MODE_THIRD_ON_SECOND;
}

/// How the geometry of one partition is looked at just now.
struct evaluation_mode_record {
    /// Lengths below this are rounding noise at the extent of the partition's geometry.
    double zero_tolerance = 0.0;
    evaluation_mode mode = MODE_UNMOVED;
    /// The mode of the last finished solution, for enquiries made between evaluations.
    evaluation_mode saved_mode = MODE_UNMOVED;
    /// The length that stands for one radian in the angular rows of a numeric cluster.
    double angular_row_factor = 1.0;
    /// Around the geometry at the last fresh preparation.
    bounding_box box;
    /// A re-evaluation is running that started from a kept solution.
    bool from_saved_solution = false;
};

inline evaluation_mode_record &current_mode_record() { return *current_state.mode; }
inline evaluation_mode current_evaluation_mode() { return current_mode_record().mode; }
inline double zero_tolerance() { return current_mode_record().zero_tolerance; }
/// The geometric mean of the resolution and the size of the sketch: far above the one, far below the other.
inline double nudge_length() { return std::sqrt(linear_resolution() * zero_tolerance() / epsilon); }

inline void set_evaluation_mode(evaluation_mode mode) { current_mode_record().mode = mode; }
inline void set_saved_mode(evaluation_mode mode) { current_mode_record().saved_mode = mode; }
inline void clear_evaluation_mode() { set_evaluation_mode(MODE_UNMOVED); }

/// Looks at the current partition in another mode until the end of the scope.
class evaluation_mode_scope : scoped_value<evaluation_mode> {
public:
    explicit evaluation_mode_scope(evaluation_mode mode) : scoped_value(current_mode_record().mode, mode) {}
};

} // namespace sketch_solver
