#pragma once

#include "engine/base/vector2.h"

#include <algorithm>

namespace sketch_solver {

/// The smallest upright rectangle around the points added so far; the origin while there are none.
struct bounding_box {
    int count = 0;
    vector2 low;
    vector2 high;

    void reset() { *this = {}; }
    void extend(vector2 point) {
        if (count++ == 0)
            low = high = point;
        low = {std::min(low.x, point.x), std::min(low.y, point.y)};
        high = {std::max(high.x, point.x), std::max(high.y, point.y)};
    }

    double largest_side() const { return std::max(high.x - low.x, high.y - low.y); }
    vector2 centre() const { return 0.5 * (low + high); }
    bool count_above_one() const { return count > 1; }
};

} // namespace sketch_solver
