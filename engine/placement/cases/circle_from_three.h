#pragma once

// A circle with a free radius from three connections to known points, circles and lines: the ten problems of
// Apollonius with distances in place of contacts, and those in which one connection holds the centre.

#include "engine/placement/cases/pair_move.h"
#include "engine/placement/cases/placement_request.h"

#include <array>

namespace sketch_solver {

class transform;

/// A rim record has the dimension's own value and its chirality code; a centre record the distance of the
/// centre. Recording and placement must be given the records in the same order.
struct three_connections {
    std::array<pair_move, 3> records;
    /// The last record acts on the centre; all others act on the rim.
    bool last_holds_centre = false;
};

/// Composes onto `motion` the move and the change of radius that take the first geometry of the first record
/// to the solution that `orientation` names, or without one to the nearest. A failure leaves `motion` alone.
placement_level place_circle_from_three(const three_connections &connections, int orientation,
                                        transform &motion);

/// The orientation of the circle as it stands; the values of the records are not read. `NOT_RECORDABLE` for
/// known geometry that is drawn degenerate: concentric, three centres in a row, two lines as one.
int record_circle_from_three(const three_connections &connections);

} // namespace sketch_solver
