#pragma once

#include "engine/base/transform.h"

#include <optional>

// The motion that known geometry has already received. A placement starts from it, so that what the
// connections leave free travels with its neighbours instead of staying behind.

namespace sketch_solver {

class link_end;

/// The motion of the geometry at the far end, without changes of size; nothing when it has not moved or the
/// connection is angular. `one_of_several`: further connections place the same geometry.
std::optional<transform> far_geometry_motion(const link_end &end, bool one_of_several);
/// The mean of the far motions that exist; the identity when none does.
transform average_far_motion(const link_end &first, const link_end &second);

/// What keeps the end geometry at `spoke` opposite to the other end of its midpoint relation.
transform end_spoke_motion(const link_end &spoke);
/// The mean of that and of the motion that `other` suggests, if it suggests one.
transform end_spoke_motion(const link_end &spoke, const link_end &other);
/// What keeps the middle geometry at `spoke` between the two ends.
transform middle_spoke_motion(const link_end &spoke);

} // namespace sketch_solver
