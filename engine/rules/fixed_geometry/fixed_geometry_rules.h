#pragma once

// The relations that fixed geometry happens to satisfy, recorded as internal connections that take no
// freedoms. They let the rules treat two fixed lines that lie on each other as one, for example.
//
// Geometry that stays and geometry that a drag moves by one matrix are related each among themselves; what is
// dragged in any other way is related to nothing. No pass tests every pair, and none changes the order of
// `geometries`.

#include "engine/base/type_codes.h"

#include <array>
#include <vector>

namespace sketch_solver {

class d_node;
class g_node;
class node_list;

/// COINCIDENT, and for lines PARALLEL too, from one of some identical geometries to each of the others.
void relate_coincident_fixed_geometry(const node_list &geometries, node_list &relations);

/// CONCENTRIC, PARALLEL and PERPENDICULAR in the same way. Of identical geometries only one takes part.
void relate_fixed_directions_and_centres(const node_list &geometries, node_list &relations);

/// COINCIDENT for points on lines and circles, and TANGENT, where one of the two has a dimension to solve.
void relate_fixed_incidences(const node_list &geometries, node_list &relations);

// not handled yet: members of sets, among which alone equal radii are looked for

/// The two groups of fixed geometry within which relations last, each from the back of the list to its front.
std::array<std::vector<g_node *>, 2> fixed_groups(const node_list &geometries);

d_node &add_flagged_internal_d(g_node &first, g_node &second, dimension_type_code type, node_list &relations);

} // namespace sketch_solver
