#include "tests/support/sketch_offsets.h"

#include <cmath>

namespace sketch_solver::test {

figure offset_of(const geometry &parent, double distance) {
    figure made{base_of(parent).kind == GRX_ELLIPSE ? GRX_OFFSET_OF_ELLIPSE : GRX_OFFSET_OF_CURVE};
    made.parent = &parent;
    made.offset = distance;
    return made;
}

const figure &base_of(const figure &f) { return f.parent ? base_of(*f.parent) : f; }

double distance_from_base(const figure &f) {
    return f.parent ? f.offset + distance_from_base(*f.parent) : 0.0;
}

std::optional<double> gap_within_family(const figure &first, const figure &second) {
    if ((!first.parent && !second.parent) || &base_of(first) != &base_of(second))
        return std::nullopt;
    return std::abs(distance_from_base(first) - distance_from_base(second));
}

track offset_track(const figure &offset) {
    track path = track_of(base_of(offset));
    // It keeps the derivatives of its base. Only their direction is asked for, and that is the same but for
    // its sense, which must not jump where an offset deeper than the curvature doubles back.
    path.at = [on_base = path.at, distance = distance_from_base(offset)](double t) {
        track_point at = on_base(t);
        if (at.first != vector2{} || at.second != vector2{})
            at.point += distance * at.tangent().perpendicular();
        return at;
    };
    return path;
}

} // namespace sketch_solver::test
