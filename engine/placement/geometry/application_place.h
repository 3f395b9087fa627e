#pragma once

#include "engine/base/vector2.h"

namespace sketch_solver {

class solve_geometry;
class transform;

/// The numbers of a point, line, circle or ellipse, bit for bit as the application has them; zero where the
/// kind has none.
struct application_place {
    vector2 position;
    vector2 direction;
    double radius = 0.0; ///< the major one of an ellipse
    double minor_radius = 0.0;
};

application_place read_application_place(const solve_geometry &shape);

/// Whether `motion` takes `from` to `to`, within the linear resolution.
bool leads_to(const transform &motion, const application_place &from, const application_place &to);

/// Brings the application's geometry to `wanted`, where its current transform takes it to within rounding.
///
/// Radii are set. Position and direction can only be reached through matrices, which the application applies
/// with roundings of its own, so the geometry is read back and corrected by motions of a few units in the
/// last place. That always settles a position, unless the application keeps it in another form; a direction
/// may stay off in its last bit.
void restore_application_place(const solve_geometry &shape, const application_place &wanted);

} // namespace sketch_solver
