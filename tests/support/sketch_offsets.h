#pragma once

// The test application's offset curves. An offset's figure holds its signed distance from its parent, and
// lies wherever that does.

#include "tests/support/track.h"

namespace sketch_solver::test {

inline bool is_offset(const figure &f) {
    return f.kind == GRX_OFFSET_OF_CURVE || f.kind == GRX_OFFSET_OF_ELLIPSE;
}

/// Positive is outside an ellipse, and on the right of any other curve. `parent` must outlive the figure.
figure offset_of(const geometry &parent, double distance);
/// The curve at the bottom of an offset; any other figure itself.
const figure &base_of(const figure &f);
/// Signed, and zero for what is no offset.
double distance_from_base(const figure &f);
/// The distance between two members of one family of offsets; empty for other figures.
std::optional<double> gap_within_family(const figure &first, const figure &second);
track offset_track(const figure &offset);

} // namespace sketch_solver::test
