#pragma once

#include "engine/base/placement_level.h"
#include "engine/placement/cases/pair_move.h"

// An ellipse whose centre is given and whose radii are free meets a distance from a point, a circle or a line
// by changing its size.

namespace sketch_solver {

enum class ellipse_resizing {
    scale, ///< both radii change in proportion
    snap,  ///< the distance acts at the end of an axis, and only that radius changes
};

/// Composes onto `motion` the turn for `angle`, if there is one, the shift of the centre to the known
/// position of `concentric`, and the change of size. A failure leaves `motion` alone.
placement_level resize_ellipse_to_constraint(const pair_move &concentric, const pair_move &distance,
                                             const pair_move *angle, ellipse_resizing how, transform &motion);

} // namespace sketch_solver
