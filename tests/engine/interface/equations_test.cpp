// What sketch files cannot say about variables and equations.

#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

namespace sketch_solver::test {
namespace {

// Describes an equation whose linear terms and extra function together must come to zero. The
// function may return no value at all. It is kept in the equation, so whatever it captures by
// reference must outlive the evaluations.
sketch_equation &add_function(sketch &drawing, std::vector<summand> terms,
                              std::function<std::optional<double>()> extra_term) {
    sketch_equation described;
    described.terms = std::move(terms);
    described.extra_term = std::move(extra_term);
    return drawing.add(std::move(described));
}

/// Where the engine has the point just now.
vector2 tried_place(sketch &drawing, const geometry &point) {
    double m[9];
    drawing.engine().enquire_transform(point.handle, m, nullptr, nullptr, nullptr);
    const vector2 drawn = point.position;
    return {m[0] * drawn.x + m[1] * drawn.y + m[2], m[3] * drawn.x + m[4] * drawn.y + m[5]};
}

TEST(equations, a_residual_that_cannot_be_had_leaves_the_rest_solved) {
    // Three ways of having no usable residual: no value, not a number and infinity.
    for (const std::optional<double> answer : {std::optional<double>(), {NAN}, {INFINITY}}) {
        for (const bool in_cluster : {false, true}) {
            sketch drawing;
            geometry &origin = drawing.fix(drawing.point({0, 0}));
            geometry &tied = drawing.point({3, 0}), &other = drawing.point({0, 3});
            dimension &plain = drawing.distance(origin, other, 5);
            sketch_variable &v = drawing.variable(drawing.distance(origin, tied, 1)),
                            &x = drawing.variable(2);
            sketch_equation &faulty = add_function(drawing, {{1, {&v}}, {1, {&x}}}, [=] { return answer; });
            // The added equation v - x = 0 shares both unknowns with the faulty one, so the
            // failure is also tried where two equations have to be solved together.
            if (in_cluster)
                drawing.equation(0, {{1, {&v}}, {-1, {&x}}});
            drawing.engine().evaluate();

            EXPECT_NE(drawing.status(faulty), D_SOLVED);
            EXPECT_EQ(drawing.status(plain), D_SOLVED);
            // Compared exactly, because the point and the variable that the faulty equation ties
            // are to keep their drawn values, not merely come close to them.
            EXPECT_EQ(tied.position, (vector2{3, 0}));
            EXPECT_EQ(drawing.value(x), 2.0);
            EXPECT_EQ(drawing.breach_after_solve(), "");
        }
    }
}

TEST(equations, a_term_that_is_added_twice_is_gone) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    sketch_variable &x = drawing.variable(1), &y = drawing.variable(1);
    // The constant is the part without unknowns, so with the terms added below the equation starts
    // as -6 + 2x + 5y = 0.
    e_node *equation = engine.add_e_value(-6);
    EXPECT_TRUE(engine.add_v_to_e_value(2, equation, x.handle));
    EXPECT_TRUE(engine.add_v_to_e_value(5, equation, y.handle));
    // Adding a term that is already present takes it out again and returns false. That leaves -6 +
    // 2x = 0, and so x = 3.
    EXPECT_FALSE(engine.add_v_to_e_value(5, equation, y.handle));
    // By now y is no longer in the equation, so a factor that is not a number would be a fresh
    // term. It is refused and must not bring y back.
    EXPECT_FALSE(engine.add_v_to_e_value(NAN, equation, y.handle));
    EXPECT_FALSE(engine.add_g_to_e(nullptr, equation, drawing.point({0, 0}).handle));
    engine.evaluate();

    v_node *found = nullptr;
    EXPECT_EQ(engine.get_v_of_e(equation, 1, &found, nullptr), 1);
    EXPECT_EQ(found, x.handle);
    EXPECT_EQ(engine.get_e_of_v(y.handle, 0, nullptr, nullptr), 0);
    EXPECT_EQ(engine.status_e(equation), D_SOLVED);
    EXPECT_EQ(x.value, 3.0);
    EXPECT_EQ(drawing.status(y), G_UNDER_DEFINED);
}

TEST(equations, everything_can_be_erased_in_any_order) {
    // next_permutation has to start from the sorted order to pass through all 120 orders. It
    // reports found as false once it wraps round, which ends the loop.
    std::array order{0, 1, 2, 3, 4};
    do {
        sketch drawing;
        geometry &centre = drawing.point({0, 0}), &circle = drawing.circle({5, 0}, 1);
        dimension &distance = drawing.distance(centre, circle, 4);
        sketch_variable &gap = drawing.variable(distance);
        sketch_variable &radius = drawing.variable(drawing.add(GRX_RADIUS, {&circle}, 1));
        // Asks for gap = 1 + 2 * radius. The distance, the radius, both variables and the equation
        // thus hang together, and each erasure leaves the others to be put right.
        sketch_equation &equation = drawing.equation(-1, {{1, {&gap}}, {-2, {&radius}}});
        // Erasing the circle also takes its distance and radius with it, so some of these run on
        // objects that an earlier erasure has already removed, and have to cope with that.
        const std::array<std::function<void()>, 5> erasures{
            [&] { drawing.erase(circle); }, [&] { drawing.erase(distance); }, [&] { drawing.erase(gap); },
            [&] { drawing.erase(radius); }, [&] { drawing.erase(equation); }};
        for (const int next : order) {
            // Solving before each erasure checks every partly erased state, not just the final
            // one.
            drawing.engine().evaluate();
            ASSERT_EQ(drawing.breach_after_solve(), "");
            erasures[next]();
        }
        EXPECT_EQ(drawing.engine().list_v_nodes(0, nullptr, nullptr), 0);
        EXPECT_EQ(drawing.engine().list_e_nodes(0, nullptr, nullptr), 0);
        // Closing comes before the last check, so what is left after the fifth erasure is examined
        // as well.
        drawing.close();
        ASSERT_EQ(drawing.breach(), "");
    } while (std::ranges::next_permutation(order).found);
}

TEST(equations, one_on_geometry_puts_a_point_on_a_parabola) {
    sketch drawing;
    geometry &point = drawing.point({1, 1.5});
    // The residual x * x - y is zero on the parabola. At the drawn place (1, 1.5) it is -0.5, so
    // the point has to move.
    sketch_equation &parabola = add_function(drawing, {}, [&] {
        const vector2 place = tried_place(drawing, point);
        return std::optional(place.x * place.x - place.y);
    });
    // The engine cannot see what the function reads, so the geometry it depends on must be
    // attached by hand.
    ASSERT_TRUE(drawing.engine().add_g_to_e(nullptr, parabola.handle, point.handle));
    drawing.engine().evaluate();
    EXPECT_NEAR(point.position.y, point.position.x * point.position.x, 1e-6);
    // One equation takes away one of the point's two freedoms, and it can still slide along the
    // parabola.
    EXPECT_EQ(drawing.status(point), G_UNDER_DEFINED);

    // On the parabola the squared distance from the origin is x^2 + x^4, which is 20 at x = 2,
    // where 4 + 16 = 20. Starting from a positive x, the point reaches (2, 4) and not (-2, 4).
    drawing.distance(drawing.fix(drawing.point({0, 0})), point, std::sqrt(20.0));
    drawing.engine().evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_NEAR(point.position.x, 2.0, 1e-6);
    EXPECT_EQ(drawing.status(point), G_WELL_DEFINED);
}

TEST(equations, one_that_touches_a_line_leaves_the_point_well_defined) {
    sketch drawing;
    geometry &point = drawing.point({1, 0.5});
    sketch_equation &parabola = add_function(drawing, {}, [&] {
        const vector2 place = tried_place(drawing, point);
        return std::optional(place.x * place.x - place.y);
    });
    ASSERT_TRUE(drawing.engine().add_g_to_e(nullptr, parabola.handle, point.handle));
    // The line is y = 0, which the parabola touches at the origin without crossing it.
    drawing.add(GRX_COINCIDENT, {&point, &drawing.fix(drawing.line({5, 0}, {1, 0}))});
    drawing.engine().evaluate();
    EXPECT_TRUE(drawing.is_solved());
    // Near the touching place the residual is x * x, so an x of 0.01 already brings it down to
    // 1e-4. The position can therefore only be held to a loose tolerance.
    EXPECT_NEAR(point.position.x, 0.0, 1e-2);
    // The slope of the residual vanishes here, so to first order the point still seems free to
    // slide. The status must nevertheless say that it is well defined.
    EXPECT_EQ(drawing.status(point), G_WELL_DEFINED);
}

TEST(equations, one_on_a_parameter_slides_a_point_along_its_curve) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &ellipse = drawing.fix(drawing.add({GRX_ELLIPSE, {0, 0}, {1, 0}, 10, 5}));
    geometry &point = drawing.point({8, 3});
    dimension described;
    described.type = GRX_COINCIDENT;
    described.ends = {&point, &ellipse};
    // Gives the place along the ellipse from which the contact's parameter starts.
    described.help = {{&ellipse, point.position}};
    dimension &on = drawing.add(described);
    p_node *parameter = engine.parameter_node(&on, ellipse.handle, on.handle);

    sketch_variable &t = drawing.variable(0.0);
    // States parameter - t = 0, so t takes over the parameter. The point (8, 3) is (10 * 0.8, 5 *
    // 0.6), which makes it atan2(0.6, 0.8), about 0.6435.
    sketch_equation &follows = add_function(drawing, {{-1, {&t}}}, [&] {
        return std::optional(engine.help_parameter(ellipse.handle, on.handle));
    });
    ASSERT_TRUE(engine.add_p_to_e(nullptr, follows.handle, parameter));
    engine.evaluate();
    EXPECT_NEAR(t.value, std::atan2(0.6, 0.8), 1e-6);

    // Fixing t at 1.2 now works the other way: the parameter follows t, and the point slides along
    // the ellipse to x = 10 * cos(1.2), about 3.62.
    drawing.equation(-1.2, {{1, {&t}}});
    engine.evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_NEAR(point.position.x, 10 * std::cos(1.2), 1e-6);
    for (const double parameter_then : {std::atan2(0.6, 0.8), 1.2, std::atan2(0.6, 0.8), 1.2}) {
        // Undoing to the previous state is itself undone by the next undo, so the parameter
        // alternates between the two solutions.
        drawing.undo(GRX_UNDO_TO_PREVIOUS);
        EXPECT_NEAR(engine.help_parameter(ellipse.handle, on.handle), parameter_then, 1e-6);
    }
    EXPECT_EQ(engine.get_e_of_p(parameter, 0, nullptr, nullptr), 1);
    // Only the parameter was attached to the equation, so the curve it runs along is not listed
    // among the equation's geometries.
    EXPECT_EQ(engine.get_g_of_e(follows.handle, 0, nullptr, nullptr), 0);
    engine.erase_p(parameter);
    EXPECT_EQ(engine.get_p_of_e(follows.handle, 0, nullptr, nullptr), 0);
}

/// Linear equations and bounds on the places of points along an ellipse.
class parameters_on_an_ellipse : public testing::Test {
protected:
    parameters_on_an_ellipse() {
        frustum_functions table = sketch::callbacks();
        // A factor equal to the equation itself marks a term of the sketch, whose coefficient the
        // usual callback finds. Any other factor is read as a pointer to a double, so a parameter
        // added by hand must come with the address of one.
        table.equation_coefficient_value = [](void *equation, void *unknown, void *factor) {
            return factor == equation
                       ? sketch::callbacks().equation_coefficient_value(equation, unknown, factor)
                       : *static_cast<double *>(factor);
        };
        engine.register_frustum_functions(&table);
    }

    static vector2 place_at(double angle) { return {10 * std::cos(angle), 5 * std::sin(angle)}; }
    // Inverts place_at, but only within one turn: the answer lies between -pi and pi, so
    // differences hold only where neither angle passes that seam.
    static double angle_of(const geometry &point) {
        return std::atan2(point.position.y / 5, point.position.x / 10);
    }
    // Every call adds a new coincidence to the drawing, so it is to be called once for each point
    // and the node kept.
    p_node *parameter_of(geometry &point) {
        dimension on;
        on.type = GRX_COINCIDENT;
        on.ends = {&point, &ellipse};
        on.help = {{&ellipse, point.position}};
        dimension &added = drawing.add(on);
        return engine.parameter_node(&added, ellipse.handle, added.handle);
    }

    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &ellipse = drawing.fix(drawing.add({GRX_ELLIPSE, {0, 0}, {1, 0}, 10, 5}));
    // Passed by address as factors and read each time the callback runs, so they have to live as
    // long as the equations using them are evaluated.
    double plus = 1, minus = -1;
};

TEST_F(parameters_on_an_ellipse, are_taken_by_linear_equations_and_bounds) {
    geometry &first = drawing.point({8, 3}), &second = drawing.point({0, 5});
    p_node *of_first = parameter_of(first), *of_second = parameter_of(second);
    // Starts without terms. The two parameters added next make it second - first = 0.5, whereas
    // the drawn points are about 1.571 - 0.644 = 0.927 apart.
    sketch_equation &apart = drawing.equation(-0.5, {});
    ASSERT_TRUE(engine.add_p_to_e(&plus, apart.handle, of_second));
    ASSERT_TRUE(engine.add_p_to_e(&minus, apart.handle, of_first));
    engine.evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_NEAR(angle_of(second) - angle_of(first), 0.5, 1e-6);

    sketch_equation described;
    described.is_inequality = true;
    described.maximum = 0.4;
    sketch_equation &bound = drawing.add(described);
    ASSERT_TRUE(engine.add_p_to_e(&plus, bound.handle, of_first));
    // A bound holds a single unknown, so a second one is refused, be it another parameter or a
    // variable.
    EXPECT_FALSE(engine.add_p_to_e(&plus, bound.handle, of_second));
    EXPECT_FALSE(engine.add_v_to_e(&plus, bound.handle, drawing.variable(1).handle));
    engine.evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_LT(angle_of(first), 0.4 + 1e-6);
    EXPECT_NEAR(angle_of(second) - angle_of(first), 0.5, 1e-6);
    // The one variable is the one created for the refused call above. Parameters do not count as
    // variables, neither here nor for the bound.
    EXPECT_EQ(engine.list_v_nodes(0, nullptr, nullptr), 1);
    EXPECT_EQ(engine.get_v_of_e(bound.handle, 0, nullptr, nullptr), 0);
    EXPECT_TRUE(engine.debug_xmit("/dev/null", 0));

    const auto drag_to = [&](double angle) {
        // Copied before the drag, since the motion is measured from where the point stands now.
        const vector2 start = first.position;
        drawing.drag(first, motion(place_at(angle) - start));
        EXPECT_NEAR(angle_of(second) - angle_of(first), 0.5, 1e-6);
    };
    drag_to(0.1);
    EXPECT_NEAR(angle_of(first), 0.1, 1e-6);
    // 0.7 lies beyond the maximum of 0.4, so the point must stop at the bound and not follow the
    // drag all the way, with the second point still 0.5 ahead.
    drag_to(0.7);
    EXPECT_LT(angle_of(first), 0.4 + 1e-6);
    EXPECT_EQ(drawing.breach(), "");
}

TEST_F(parameters_on_an_ellipse, go_round_and_round) {
    geometry &driven = drawing.point(place_at(5.3)), &follower = drawing.point(place_at(5.9));
    p_node *of_driven = parameter_of(driven), *of_follower = parameter_of(follower);
    sketch_variable &crank = drawing.variable(5.3);
    sketch_equation &drives = drawing.equation(0, {{-1, {&crank}}}), &ahead = drawing.equation(-0.5, {});
    // Sets the crank outright. The first equation makes the driven parameter equal to it, and the
    // second keeps the follower 0.5 ahead.
    sketch_equation &turns = drawing.equation(0, {{1, {&crank}}});
    ASSERT_TRUE(engine.add_p_to_e(&plus, drives.handle, of_driven));
    ASSERT_TRUE(engine.add_p_to_e(&plus, ahead.handle, of_follower));
    ASSERT_TRUE(engine.add_p_to_e(&minus, ahead.handle, of_driven));
    // A turn is about 6.283. At 6.1 the follower passes the start of the ellipse while the driven
    // point has not, at 6.7 both have, and the step to 13.0 covers more than a whole turn.
    for (const double angle : {5.5, 6.1, 6.7, 13.0}) {
        // The constant is changed directly in the sketch object, and the next evaluation has to
        // pick it up without being told.
        turns.constant = -angle;
        engine.evaluate();
        EXPECT_EQ(drawing.status(drives), D_SOLVED);
        EXPECT_EQ(drawing.status(ahead), D_SOLVED);
        // Places are compared rather than angles, because angle_of would fold 6.7 back into a
        // single turn.
        EXPECT_LT((driven.position - place_at(angle)).length(), 1e-5);
        EXPECT_LT((follower.position - place_at(angle + 0.5)).length(), 1e-5);
    }
}

TEST_F(parameters_on_an_ellipse, equal_a_length_without_a_turn_more) {
    geometry &point = drawing.point(place_at(1.5)), &vertex = drawing.fix(drawing.point({-10, 0}));
    p_node *parameter = parameter_of(point);
    sketch_variable &length = drawing.variable(drawing.distance(point, vertex, 12));
    sketch_equation &equal = drawing.equation(0, {{-1, {&length}}});
    ASSERT_TRUE(engine.add_p_to_e(&plus, equal.handle, parameter));
    engine.evaluate();
    EXPECT_EQ(drawing.status(equal), D_SOLVED);
    // The length shrinks as the point nears the vertex: about 2.95 at angle 2.6 and 2.64 at 2.65,
    // so the two meet just before 2.65. Since angle_of stays within one turn, a solution whose
    // parameter had gained 2 * pi would fail here.
    EXPECT_NEAR((point.position - vertex.position).length(), angle_of(point), 1e-5);
}

TEST(equations, one_that_places_a_point_holds_wherever_it_is_named) {
    for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE, GRX_RELAXATION_SOLVE}) {
        for (const int listed : {0, 1}) {
            sketch drawing;
            geometry &placed = drawing.point({1, 1}), &neighbour = drawing.point({4, 1});
            drawing.distance(placed, neighbour, 3);
            sketch_equation &at_five =
                add_function(drawing, {}, [&] { return std::optional(tried_place(drawing, placed).x - 5); });
            ASSERT_TRUE(drawing.engine().add_g_to_e(nullptr, at_five.handle, placed.handle));
            // Only one geometry is named, first the placed point and then its neighbour. Naming
            // the neighbour must still bring in the equation on the other point.
            drawing.engine().evaluate(1, &drawing.geometries()[listed].handle, mode);
            EXPECT_TRUE(drawing.is_solved());
            EXPECT_NEAR(placed.position.x, 5, 1e-6);
        }
    }
}

TEST(equations, one_on_a_point_counts_for_all_that_coincide_with_it) {
    sketch drawing;
    geometry &placed = drawing.point({4, 3}), &middle = drawing.point({4, 3}), &last = drawing.point({4, 3});
    drawing.add(GRX_COINCIDENT, {&placed, &middle});
    drawing.add(GRX_COINCIDENT, {&middle, &last});
    drawing.distance(last, drawing.fix(drawing.point({0, 0})), 5);
    sketch_equation &at_three =
        add_function(drawing, {}, [&] { return std::optional(tried_place(drawing, placed).x - 3); });
    // The equation is attached to the first point only, while the distance holds the last. They
    // meet through the two coincidences.
    ASSERT_TRUE(drawing.engine().add_g_to_e(nullptr, at_three.handle, placed.handle));
    drawing.engine().evaluate();
    EXPECT_TRUE(drawing.is_solved());
    // With x = 3 and a distance of 5 from the origin, y is 4, because 9 + 16 = 25. Starting from
    // (4, 3) leads to the upper of the two solutions.
    EXPECT_LT((last.position - vector2{3, 4}).length(), 1e-6);
}

TEST(equations, one_on_a_point_and_its_curve_may_ask_where_they_meet) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &ellipse = drawing.fix(drawing.add({GRX_ELLIPSE, {0, 0}, {1, 0}, 10, 5}));
    geometry &point = drawing.point({8, 3});
    dimension described;
    described.type = GRX_COINCIDENT;
    described.ends = {&point, &ellipse};
    described.help = {{&ellipse, point.position}};
    dimension &on = drawing.add(described);
    // Asks for the contact's parameter in the middle of the solve, so the answer has to go with
    // the places being tried. The residual is zero at parameter 1.2.
    sketch_equation &placed = add_function(
        drawing, {}, [&] { return std::optional(engine.help_parameter(ellipse.handle, on.handle) - 1.2); });
    ASSERT_TRUE(engine.add_g_to_e(nullptr, placed.handle, ellipse.handle));
    ASSERT_TRUE(engine.add_g_to_e(nullptr, placed.handle, point.handle));
    engine.evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_NEAR(point.position.x, 10 * std::cos(1.2), 1e-6);
}

TEST(equations, parameters_that_are_equal_have_a_status_each) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &ellipse = drawing.fix(drawing.add({GRX_ELLIPSE, {0, 0}, {1, 0}, 10, 5}));
    geometry &held = drawing.fix(drawing.point({6, 4}));
    geometry &free = drawing.point({8, 3.1});
    // Returns a reference to the drawing's own dimension, because its address is kept in the
    // equality below.
    const auto put_on_ellipse = [&](geometry &point) -> dimension & {
        dimension described;
        described.type = GRX_COINCIDENT;
        described.ends = {&point, &ellipse};
        described.help = {{&ellipse, point.position}};
        return drawing.add(described);
    };
    dimension equality;
    equality.type = GRX_EQUAL_PARAMETER;
    equality.ends = {&ellipse};
    // Braces are evaluated from left to right, so the first contact belongs to the held point and
    // the second to the free one.
    equality.meeting = {&put_on_ellipse(held), &put_on_ellipse(free)};
    drawing.add(equality);
    const auto status_of = [&](dimension *contact) {
        return engine.status_p(engine.parameter_node(contact, ellipse.handle, contact->handle));
    };

    engine.evaluate();
    // The held point at (6, 4) and the ellipse are both fixed, so nothing can move that parameter.
    // The other one is determined through the equality.
    EXPECT_EQ(status_of(equality.meeting[0]), G_NOT_CHANGED);
    EXPECT_EQ(status_of(equality.meeting[1]), G_WELL_DEFINED);

    // Fixing the held point again releases it. The two points can then slide along the ellipse
    // together, which leaves both parameters under-defined.
    drawing.fix(held);
    engine.evaluate();
    EXPECT_EQ(status_of(equality.meeting[0]), G_UNDER_DEFINED);
    EXPECT_EQ(status_of(equality.meeting[1]), G_UNDER_DEFINED);
}

} // namespace
} // namespace sketch_solver::test
