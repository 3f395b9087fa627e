#pragma once

// Takes away the freedoms of a cluster that no constraint can settle. All of these need its records prepared.

#include "engine/numeric/equations/gauge_equation.h"

#include <optional>

namespace sketch_solver {

class numeric_cluster;

/// A constraint holds a direction in the plane, so that turning all members together would break it.
bool constraints_keep_from_turning(const numeric_cluster &cluster);

/// When the cluster refers to nothing known, holds the first position and the first direction among its
/// members. A local cluster is left free.
void anchor_rigid_motion(numeric_cluster &cluster);

/// Points have no direction to hold. In a piece that was cut off, and is turned into place afterwards, a
/// second position does instead, which leaves a system without surplus unknowns.
void anchor_turn_of_cut_piece(numeric_cluster &cluster);

/// When nothing gives the cluster a size, holds a radius. False when it needs that and has none: a gauge row
/// must then keep it from shrinking.
bool anchor_scale(numeric_cluster &cluster);

/// The two members whose places scaling changes most, each by one free unknown; none when nothing moves.
std::optional<gauge> find_gauge(const numeric_cluster &cluster);

/// Whether the members are one curve that can be held, with any of its offsets. Needs no records.
bool is_lone_curve(const numeric_cluster &cluster);

/// Holds the radii, the direction and the offset distances of such a cluster as far as its constraints are
/// too few to determine them; answers whether the solve is restricted by that.
bool fix_lone_curve(numeric_cluster &cluster);

/// An equation names a member, and so may depend on where in the plane that is.
bool equations_name_geometry(const numeric_cluster &cluster);

} // namespace sketch_solver
