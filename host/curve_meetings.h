#pragma once

// Where two sets of curves meet, and where they come nearest. A curve that is not finite raises a `QEBError`.
// Only the library itself uses this.

#include "host/plane_curves.h"

#include <span>

namespace sketch_solver {

/// A place on one of a list of ranges.
struct range_place {
    std::size_t range = 0;
    double param = 0.0;
    QEBSurParam point;
};

struct place_pair {
    range_place first;
    range_place second;

    double gap() const { return (second.point - first.point).Norm(); }
};

/// A point where curves cross or touch, or a stretch that they share. A stretch rises on the first curve and
/// stays within one range of each side.
struct curve_meeting {
    place_pair start;
    std::optional<place_pair> end;
};

/// In the order of `first`. Curves that stay within `tolerance` of each other from one crossing to the next
/// meet once, where they run parallel; and neither the ends of a stretch nor the seam of a closed curve are
/// listed again.
std::vector<curve_meeting> meetings_of(std::span<const QEBCurveRange> first,
                                       std::span<const QEBCurveRange> second, double tolerance);

place_pair nearest_places(std::span<const QEBCurveRange> first, std::span<const QEBCurveRange> second);

} // namespace sketch_solver
