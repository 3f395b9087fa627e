#pragma once

// Where a drawing, as it stands, nearly has two geometries touch or cross at a right angle.

#include "engine/curves/point_pair_list.h"

namespace sketch_solver {

class g_node;

struct drawing_tolerances {
    double linear;
    double angular;
};

/// The ends of the common normals that are shorter than `tolerance`.
point_pair_list touching_points(const g_node &first, const g_node &second, double tolerance);

/// The crossings at which the cosine between the two tangents is below `tolerance`.
point_pair_list right_angle_crossings(const g_node &first, const g_node &second, double tolerance);

} // namespace sketch_solver
