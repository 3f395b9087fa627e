#pragma once

#include "engine/evaluation/evaluation_request.h"

#include <vector>

namespace sketch_solver {

/// Everything about a drag call but its geometries.
struct drag_settings {
    drag_request request = GRX_DRAG_POSSIBLE;
    solve_mode mode = GRX_STANDARD_SOLVE;
    bool one_matrix = false;       ///< all geometries move by the same matrix, so they keep their relations
    bool full_preparation = false; ///< the matrices are the total since the drag began, not the last step
    bool is_single_step = false;   ///< a move, which no further step will follow

    bool operator==(const drag_settings &) const = default;
};

/// The arguments of a partition's last drag call. While they stay the same, the plan made for them is kept.
class drag_cache {
public:
    void store(listed_geometries listed, const drag_settings &settings);
    bool same_arguments(listed_geometries listed, const drag_settings &settings) const;
    const drag_settings &settings() const { return settings_; }
    int dragged_count() const { return static_cast<int>(dragged_.size()); }

private:
    std::vector<dragged_identity> dragged_;
    drag_settings settings_;
};

} // namespace sketch_solver
