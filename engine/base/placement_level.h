#pragma once

#include <algorithm>

namespace sketch_solver {

/// How well a placement succeeded. Levels combine by taking the smaller one: a node keeps the worst level
/// that went into its position in its mode word.
enum placement_level : short {
    LEVEL_NOT_PLACED = 0,
    LEVEL_APPROXIMATE = 1, ///< on a double root, or good to the resolution only
    LEVEL_EXACT = 2,       ///< good to rounding
};

/// The level that is left when it depends on something known only at `limit`.
constexpr placement_level limited_to(placement_level level, placement_level limit) {
    return std::min(level, limit);
}

/// The smaller of two levels, where LEVEL_NOT_PLACED stands for "not set" and is passed over.
constexpr placement_level level_min(placement_level first, placement_level second) {
    const placement_level known = first == LEVEL_NOT_PLACED ? LEVEL_EXACT : first;
    return second == LEVEL_NOT_PLACED ? known : std::min(known, second);
}

} // namespace sketch_solver
