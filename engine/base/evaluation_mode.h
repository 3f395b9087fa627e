#pragma once

#include "engine/base/bounding_box.h"
#include "engine/base/current.h"
#include "engine/base/resolution_context.h"

namespace sketch_solver {

/// Which place every shape shows: where the application has drawn it, or where a solve has put it so far. The
/// trial solve starts from a nudged place, and what differs from the result is loose. Solving moves what is
/// shown.
///
/// A result is handed over, and is then the drawing. A mode "from start" counts from where the first
/// evaluation with this plan has started, the others count from the drawing.
enum evaluation_mode : int {
    MODE_DRAWN = 0,
    MODE_RESULT = 1,
    MODE_TRIAL = 2,
    MODE_RESULT_FROM_START = 3,
    MODE_TRIAL_FROM_START = 4,
    MODE_TRIAL_AGAINST_RESULT = 5, ///< the trial, once the result has been handed over
};

constexpr bool writes_trial(evaluation_mode mode) {
    return mode == MODE_TRIAL || mode == MODE_TRIAL_FROM_START || mode == MODE_TRIAL_AGAINST_RESULT;
}

constexpr bool counts_from_start(evaluation_mode mode) {
    return mode == MODE_RESULT_FROM_START || mode == MODE_TRIAL_FROM_START;
}

/// How the geometry of one partition is looked at just now.
struct evaluation_mode_record {
    /// Lengths below this are rounding noise at the extent of the partition's geometry.
    double zero_tolerance = 0.0;
    evaluation_mode mode = MODE_DRAWN;
    /// The mode of the last finished solution, for enquiries made between evaluations.
    evaluation_mode saved_mode = MODE_DRAWN;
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
inline void clear_evaluation_mode() { set_evaluation_mode(MODE_DRAWN); }

/// Looks at the current partition in another mode until the end of the scope.
class evaluation_mode_scope : scoped_value<evaluation_mode> {
public:
    explicit evaluation_mode_scope(evaluation_mode mode) : scoped_value(current_mode_record().mode, mode) {}
};

} // namespace sketch_solver
