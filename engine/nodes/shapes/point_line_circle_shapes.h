#pragma once

#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

// Shapes that keep their raw values. Made from values they are detached; made from application geometry they
// are bound to it and hold placeholder values until `read_from_application`.

class solve_point final : public solve_geometry {
public:
    explicit solve_point(vector2 place);
    explicit solve_point(void *application_geometry);
    solve_point(const solve_point &) = default;

    vector2 point(bool current = true) const override;
    vector2 position(bool current = true) const override { return point(current); }
    void read_from_application() override;
    void take_current_values() override;
    void take_values_from(const solve_geometry &other) override;

private:
    vector2 raw_point{0.0, 0.0};
};

class solve_line : public solve_geometry {
public:
    /// `heading` need not be a unit vector; (0, 0) stands for (1, 0).
    solve_line(vector2 place, vector2 heading);
    explicit solve_line(void *application_geometry);
    /// The mirror image of `line` in `mirror`, both as they currently lie.
    solve_line(const solve_geometry &line, const solve_geometry &mirror);
    solve_line(const solve_line &) = default;

    vector2 line_point(bool current = true) const final;
    vector2 line_direction(bool current = true) const final;
    vector2 position(bool current = true) const final { return line_point(current); }
    vector2 direction(bool current = true) const final { return line_direction(current); }
    void read_from_application() override;
    void take_current_values() override;
    void take_values_from(const solve_geometry &other) override;

private:
    vector2 raw_point{0.0, 0.0};
    vector2 raw_direction{1.0, 0.0}; ///< a unit vector
};

/// The line of a symmetry proxy: a scaled transform stays scaled on it.
class solve_line_variant final : public solve_line {
public:
    using solve_line::solve_line;

    void absorb_scale(transform &motion, bool raw) const override;
    bool keeps_scale() const override { return true; }
};

class solve_circle final : public solve_geometry {
public:
    solve_circle(vector2 centre, double radius);
    explicit solve_circle(void *application_geometry);
    solve_circle(const solve_circle &) = default;

    vector2 circle_centre(bool current = true) const override;
    double circle_radius(bool current = true) const override;
    vector2 position(bool current = true) const override { return circle_centre(current); }
    void read_from_application() override;
    void take_current_values() override;

private:
    vector2 raw_centre{0.0, 0.0};
    double raw_radius = 1.0;
};

} // namespace sketch_solver
