#pragma once

#include "tests/support/jacobian.h"
#include "tests/support/random_construction.h"

#include <functional>

namespace sketch_solver::test {

/// An arch, an oval or a lens of Bezier pieces about the origin. All run anticlockwise and bend one way; the
/// lens has two corners.
figure any_free_form(dice &random);

/// In what the free geometry of a `contact_drawing` is caught.
enum class contact_setting { alone, in_set, with_mirror_image, in_pattern, in_cluster };

/// Free geometry of any kind rests on fixed geometry of any kind, which is made to fit it at random places:
/// touches it, crosses it at a right angle, or lies at a distance, plain or in a direction, also from a
/// corner. Then the free geometry is drawn a little aside.
class contact_drawing {
public:
    contact_drawing(unsigned seed, contact_setting setting, double roughness);

    sketch drawing;
    dice random;

    /// How the free geometry lies when every contact holds, in the order of its adding.
    std::vector<figure> intended() const;
    std::vector<figure> present() const;
    geometry &first() { return *bodies_.front().drawn; }
    const std::vector<dimension *> &valued() const { return valued_; }
    /// How much of the drawing's loosest motion is one of the first free geometry; 0 when it is determined.
    double looseness_of_first() const;

private:
    /// Where a figure is met: the parameter of a curve, how far along a line, or the direction of the tangent
    /// at a point.
    struct spot {
        double along = 0.0;
        bool reversed = false;
    };
    /// A convex figure lies to the left of its tangents.
    struct site {
        vector2 point;
        vector2 tangent;
        double curvature = 0.0;
    };
    struct body {
        geometry *drawn;
        figure intended;
        /// Moved along one of its freedoms, each measured as a length.
        std::function<figure(int freedom, double by)> moved;
        int first_column;
        int freedoms;
    };

    static site site_at(const figure &shape, spot where);
    static figure moved_along(const figure &shape, int freedom, double by);

    void place_in_set();
    void place_with_mirror_image();
    void place_in_pattern();
    void place_in_cluster();
    body &add_body(const figure &shape);
    void add_companion(const std::function<figure(const figure &)> &image);
    void hold_some_numbers();
    bool join(const body &round, const body &other);
    bool add_contact();
    site corner_of(const figure &curve, spot &where);

    figure any_figure(geometry_type_code kind);
    figure any_figure();
    spot any_spot(const figure &shape);
    figure drawn_aside(const figure &shape);
    geometry &fixed(const figure &shape) { return drawing.fix(drawing.add(shape)); }
    void measure_in_a_direction(dimension &distance, const site &own);
    void give_help(dimension &contact, const geometry &on, vector2 point, double parameter);

    matrix_row gradient(const body &own, const std::function<double(const figure &)> &value) const;
    bool is_new(matrix_row row);

    contact_setting setting_;
    double roughness_;
    std::vector<body> bodies_;
    std::vector<dimension *> valued_;
    row_space known_;
    int freedoms_ = 0;
};

} // namespace sketch_solver::test
