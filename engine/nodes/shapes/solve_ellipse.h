#pragma once

#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

/// An ellipse that keeps its raw values. Its parameter is the angle in
/// `centre + cos(angle) * major axis + sin(angle) * minor axis`, counter-clockwise over [0, 2 pi).
class solve_ellipse final : public solve_geometry {
public:
    /// Bound to application geometry; holds placeholder values until `read_from_application`.
    explicit solve_ellipse(void *application_geometry);
    /// Detached. `heading` runs along the major axis and need not be a unit vector.
    solve_ellipse(vector2 centre, vector2 heading, double major_radius, double minor_radius);
    solve_ellipse(const solve_ellipse &) = default;
    /// Stands for `application_geometry` but has the given values. Nothing here calls it.
    static solve_ellipse from_values(void *application_geometry, vector2 centre, vector2 heading,
                                     double major_radius, double minor_radius);

    vector2 ellipse_centre(bool current = true) const override;
    vector2 ellipse_direction(bool current = true) const override;
    double ellipse_major_radius(bool current = true) const override;
    double ellipse_minor_radius(bool current = true) const override;
    double parameter_tolerance() const override;
    void read_from_application() override;
    void take_current_values() override;

private:
    vector2 raw_centre{0.0, 0.0};
    vector2 raw_direction{1.0, 0.0}; ///< a unit vector
    double raw_major_radius = 2.0;
    double raw_minor_radius = 1.0;
};

/// The half axes of an ellipse; the minor one lies a quarter turn counter-clockwise from the major one.
struct ellipse_half_axes {
    vector2 major_axis;
    vector2 minor_axis;
};

// These take any shape that answers the ellipse queries, and use its current values.

vector2 ellipse_major_axis(const solve_geometry &ellipse);
vector2 ellipse_minor_axis(const solve_geometry &ellipse);
ellipse_half_axes ellipse_axes(const solve_geometry &ellipse);
vector2 ellipse_point_at(const solve_geometry &ellipse, double angle);
/// The parameter in [0, 2 pi) at which the ray from the centre along `offset` meets the ellipse; 0 for an
/// offset below the linear resolution. On a needle, the parameter of the nearest point.
double ellipse_angle_of(const solve_geometry &ellipse, vector2 offset);

} // namespace sketch_solver
