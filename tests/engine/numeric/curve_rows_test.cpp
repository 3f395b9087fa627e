/*
 * Compares the derivatives that curve equations report with differences of their residuals. Each
 * test draws figures, joins them and calls expect_exact_derivatives(), which builds the real
 * cluster equations, moves away from the drawing, checks the rows and then clears everything for
 * the next case. The figures lie in general position by default, because a symmetric placement
 * could make a wrong term vanish. The contact test places its figures by hand instead, since its
 * equations need a contact that nearly holds.
 */
#include "engine/curves/parameter_domain.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "engine/numeric/cluster/cluster_builder.h"
#include "engine/numeric/curves/curve_parameter.h"
#include "tests/engine/numeric/equation_fixture.h"
#include "tests/engine/numeric/exact_rows.h"

#include <cmath>
#include <set>

namespace sketch_solver {
namespace {

/// (t, sin t) from -3 to 3, moved by `origin`: none of its derivatives vanishes.
class wave : public solve_geometry {
public:
    explicit wave(vector2 at) : solve_geometry(GRX_PARAMETRIC), origin(at) {
        domain = parameter_domain::value_interval_domain(-3.0, 3.0);
    }

    curve_values evaluate(double t, bool current) const override {
        // Without `current` the motion is the identity and the curve is given as drawn. The point
        // takes the whole motion but the derivatives just its rotation, since a shift does not
        // change them.
        const transform motion = current ? current_transform() : transform();
        return {motion.apply_to_point(origin + vector2{t, std::sin(t)}),
                motion.rotate_direction({1.0, std::cos(t)}), motion.rotate_direction({0.0, -std::sin(t)})};
    }
    vector2 curve_direction(bool current) const override { return mapped_direction({0.6, 0.8}, current); }
    // Must agree with the interval that the constructor gives to `domain`; both describe the same
    // ends.
    parameter_range parameter_limits() const override { return {-3.0, 3.0, true}; }
    bool is_bounded() const override { return true; }
    parameter_domain *curve_function() const override { return &domain; }

private:
    vector2 origin;
    // Mutable because the const curve_function() hands out a pointer through which it may be
    // changed.
    mutable parameter_domain domain;
};

class curve_rows : public equation_fixture {
protected:
    enum figure_kind { a_point, a_line, a_circle, an_ellipse, a_wave };

    /// Each one somewhere else, and all in general position.
    g_node &draw(figure_kind kind) {
        // The counter spreads the figures: the first lies at (0.3, -0.2), the second at (0.7,
        // 3.8). It is raised while `heading` is computed, so the slopes run 0.3, 0.1, -0.1, and
        // the ellipse below already sees the raised value: major radius 2.1 when drawn first, 2.2
        // when drawn second.
        const vector2 at{0.3 + 0.4 * drawn, 4.0 * drawn - 0.2};
        const vector2 heading = unit_vector({1.0, 0.3 - 0.2 * drawn++});
        switch (kind) {
        case a_point:
            return point(at.x, at.y);
        case a_line:
            return line(at, heading);
        case a_circle:
            return circle(at, 0.8);
        case an_ellipse:
            return add(std::make_unique<solve_ellipse>(at, heading, 2.0 + 0.1 * drawn, 1.2));
        case a_wave:
            break;
        }
        return add(std::make_unique<wave>(at));
    }

    /// Compares all first and second derivatives with differences, away from any solution.
    void expect_exact_derivatives(equation_kind expected) {
        // Needs all figures and constraints of the case in place. On return they are gone, so node
        // references that a test got from draw() must not be used afterwards.
        cluster->set_scale();
        cluster->analysing = true;
        ASSERT_TRUE(cluster_builder(*cluster).build_equations(false));
        cluster_stepper stepper(*cluster);
        stepper.perturb(20.0);

        exact_rows rows(stepper);
        rows.expect_first_derivatives();
        std::set<equation_kind> kinds;
        for (equation *each : cluster->equations.members<equation>()) {
            kinds.insert(each->kind());
            if (each->kind() != equation_kind::gauge)
                rows.expect_second_derivatives(*each);
        }
        // Without this a case would pass even if the factory had chosen another kind of equation
        // and the intended one had never been checked.
        EXPECT_TRUE(kinds.contains(expected));
        cluster->release_records();
        clear();
        // Starts the placement over, so that each case has the same figures whatever ran before
        // it.
        drawn = 0;
    }

private:
    int drawn = 0;
};

TEST_F(curve_rows, of_a_distance_have_exact_derivatives) {
    for (const figure_kind curve : {an_ellipse, a_wave}) {
        for (const figure_kind other : {a_point, a_line, a_circle, an_ellipse, a_wave}) {
            for (const bool curve_is_first : {true, false}) {
                SCOPED_TRACE(testing::Message() << curve << ' ' << other << ' ' << curve_is_first);
                // Two statements keep the order of drawing fixed. As arguments of one call they
                // could be evaluated in either order and trade places.
                g_node &first = draw(curve_is_first ? curve : other);
                g_node &second = draw(curve_is_first ? other : curve);
                const int rims = other == a_circle ? encode_side_code(true, {-1, 1, 1}) : 0;
                // The side changes sign with the order of the ends, so both signs are covered for
                // each pair.
                join(first, second, GRX_DISTANCE, 0.7, rims, curve_is_first ? SIDE_NEGATIVE : SIDE_POSITIVE);
                expect_exact_derivatives(equation_kind::curve_distance);
            }
        }
    }
}

TEST_F(curve_rows, of_a_relation_have_exact_derivatives) {
    struct relation {
        figure_kind first, second;
        dimension_type_code type;
    };
    // The first element names its type so that the list can be deduced; the others are converted
    // to it.
    for (const auto [first, second, type] : {relation{an_ellipse, a_point, GRX_CONCENTRIC},
                                             {a_circle, an_ellipse, GRX_CONCENTRIC},
                                             {an_ellipse, a_line, GRX_ANGLE},
                                             {a_line, a_wave, GRX_ANGLE},
                                             {a_wave, an_ellipse, GRX_ANGLE},
                                             {an_ellipse, an_ellipse, GRX_EQUAL_MAJOR_RADIUS},
                                             {an_ellipse, an_ellipse, GRX_EQUAL_MINOR_RADIUS},
                                             {an_ellipse, an_ellipse, GRX_COINCIDENT},
                                             {a_wave, a_wave, GRX_COINCIDENT}}) {
        SCOPED_TRACE(testing::Message() << first << ' ' << second << ' ' << type);
        g_node &one = draw(first);
        join(one, draw(second), type, 0.4);
        draw(a_point);
        expect_exact_derivatives(equation_kind::general);
    }
}

TEST_F(curve_rows, of_a_symmetry_have_exact_derivatives) {
    for (const figure_kind curve : {an_ellipse, a_wave}) {
        g_node &first = draw(curve);
        g_node &axis = draw(a_line);
        // The axis is drawn between the two curves and so takes the second place, and the mirrored
        // curve the third. The curves are not mirror images of each other, which leaves residuals
        // that are not zero.
        symmetry(first, draw(curve), axis, curve == a_wave ? SIDE_POSITIVE : SIDE_NEGATIVE);
        expect_exact_derivatives(equation_kind::symmetry_spoke);
    }
}

TEST_F(curve_rows, of_a_contact_point_have_exact_derivatives) {
    for (const figure_kind kind : {a_line, a_circle, an_ellipse}) {
        SCOPED_TRACE(kind);
        // The top of this ellipse is (0, -1 + 1) = (0, 0). The other figure comes closest at a
        // height of 0.1: the line at y = 0.1, the circle at 1.1 - 1.0 and the second ellipse at
        // 1.6 - 1.5. The contact starts at (0.05, 0.05), between the two, so all three constraints
        // nearly hold.
        g_node &ellipse =
            add(std::make_unique<solve_ellipse>(vector2{0.0, -1.0}, vector2{1.0, 0.0}, 2.0, 1.0));
        g_node &other =
            kind == a_line ? line({0.0, 0.1}, {1.0, 0.0})
            : kind == a_circle
                ? circle({0.1, 1.1}, 1.0)
                : add(std::make_unique<solve_ellipse>(vector2{0.1, 1.6}, vector2{1.0, 0.0}, 3.0, 1.5));
        g_node &contact = point(0.05, 0.05);
        const int rim = kind == a_circle ? encode_side_code(true, {-1, 1, 1}) : 0;
        join(ellipse, other, GRX_TANGENT, 0.0, rim);
        join(contact, other, GRX_COINCIDENT, 0.0, rim);
        join(contact, ellipse, GRX_COINCIDENT);
        // One of the incidences has to turn into a contact equation; which kind depends on whether
        // one or both of the touching figures are general curves.
        expect_exact_derivatives(kind == an_ellipse ? equation_kind::curve_pair_contact_point
                                                    : equation_kind::curve_contact_point);
    }
}

} // namespace
} // namespace sketch_solver
