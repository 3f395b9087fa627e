#pragma once

// Where connections touch their geometries as these lie now. The connections alone often leave a choice of
// sides; with these tests a rule asks the drawing. A *key* is a connection seen from one of its ends: `first`
// is the near geometry and `second` the far one.

#include "engine/curves/parameter_window.h"
#include "engine/placement/cases/pair_move.h"

namespace sketch_solver {

class link_end;

pair_move get_connection_key(const link_end &end);

/// The help point, or else the point closest to the other geometry.
vector2 near_contact_point(const pair_move &key);
vector2 far_contact_point(const pair_move &key);
/// The same as `near_contact_point`, on a curve with its parameter.
curve_handle near_contact(const pair_move &key);
/// The unit vector from the centre of the near geometry to its contact.
vector2 contact_direction(const pair_move &key);

/// Of two connections at one geometry.
bool contacts_opposite_at_centre(const pair_move &a, const pair_move &c);
/// The contact directions make no obtuse angle.
bool same_side_tangencies(const pair_move &a, const pair_move &b);
/// On one side of the line through the two near centres; false when these coincide.
bool near_contacts_same_side(const pair_move &a, const pair_move &b);

/// Of two tangent circles: neither lies inside the other.
bool touch_from_outside(const solve_geometry &first, const solve_geometry &second);

bool radius_matches_distance(const solve_geometry &circle, const solve_geometry &from,
                             const solve_geometry &to);

/// The two connections touch corresponding geometries at the same places.
bool connections_touch_alike(const pair_move &a, const pair_move &b);
/// The near contact of `b` is that of `a`, or would slide into it.
bool contact_within_window(const pair_move &a, const pair_move &b);

// Two connections between the same two rigid groups, seen from the same side: do they mean one contact?

bool same_tangency_place(const pair_move &a, const pair_move &b);
/// The near geometry is the point.
bool same_incidence_place(const pair_move &a, const pair_move &b);

/// On a closed curve, modulo its period. An empty range overlaps nothing.
bool parameter_ranges_overlap(const solve_geometry &curve, parameter_interval a, parameter_interval b);

} // namespace sketch_solver
