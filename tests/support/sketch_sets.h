#pragma once

// Sets in a `sketch`. The figure of a set is a frame that its callbacks move: an origin, an x axis, and as
// the radius its scale. Every member remembers its figure in that frame, and must keep it.

#include "tests/support/sketch_objects.h"

#include <cmath>
#include <limits>

namespace sketch_solver::test {

inline bool is_set(const figure &any) { return any.kind == GRX_SET || any.kind == GRX_SCALABLE_SET; }
inline const char *set_word(const figure &set) { return set.kind == GRX_SET ? "set" : "scalable_set"; }
inline figure empty_set(geometry_type_code kind) { return {kind, {}, {1.0, 0.0}, 1.0}; }

/// Where a figure that is given in the frame of a set lies in the plane.
figure placed_in(const figure &frame, const figure &in_set);
/// Where a member lies with its set at `frame`: without any rounding, if the set has not moved since the
/// member was drawn.
figure place_with_set(const geometry &member, const figure &frame);
/// Takes the present figure of a member as the one that it is to keep.
void note_place_in_set(geometry &member);
/// What rounding may do to a vector that several motions have led to.
inline double rounding_of(vector2 place) {
    constexpr double few = 4.0;
    return few * std::numeric_limits<double>::epsilon() * (std::abs(place.x) + std::abs(place.y));
}
/// How far a member is from where the reported motion of its set puts it, beyond rounding; 0 for any other
/// geometry.
double departure_from_set(const geometry &member);

} // namespace sketch_solver::test
