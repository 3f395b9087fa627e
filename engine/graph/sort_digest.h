#pragma once

#include <array>
#include <limits>

namespace sketch_solver {

class node;

/// Compares with nothing.
inline constexpr double no_place = std::numeric_limits<double>::quiet_NaN();

/// What decides most comparisons of two nodes. A sort of a large sketch compares each node some twenty times;
/// with the digests side by side it need not fetch the geometry every time.
struct sort_digest {
    /// In order of importance; the smaller stands ahead.
    std::array<int, 5> ranks{};
    /// Coordinates in order of importance; the larger stands ahead.
    std::array<double, 3> place{no_place, no_place, no_place};
};

sort_digest digest_of(const node &member);

/// 1 when `node::compare_to` puts the first node ahead, -1 when it puts the second there, 0 when only it can
/// tell.
int compare_digests(const sort_digest &first, const sort_digest &second);

} // namespace sketch_solver
