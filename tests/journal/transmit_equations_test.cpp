/*
 * Checks how equations, and the variables, points and curve parameters in them, appear in the file
 * that debug_xmit writes. A helper turns the file into one long line, so that a single search can
 * cover several neighbouring lines and records. The first test follows a linear equation through
 * the tags of its variables; the second covers an inequality, a general function and two
 * parameters set equal. Expected tags depend on what is drawn and in which order, so an added
 * element can shift them.
 */
#include "tests/journal/journal_fixture.h"

namespace sketch_solver::test {
namespace {

class transmitted_equations : public journal_fixture {
protected:
    /// With a bar in place of each end of a line.
    std::string file_of(sketch &drawing) {
        // An ASSERT would not compile here, since it returns without a value; a failed write is
        // noted and the reading goes on.
        EXPECT_TRUE(drawing.engine().debug_xmit("x.xmt", 0));
        std::string joined;
        // The lines already end in a blank, so adding a bar and a blank gives the \" | \" seen in
        // the expected texts.
        for (const std::string &line : lines_of(named(contents("x.xmt"))))
            joined += line + "| ";
        return joined;
    }
};

#define EXPECT_HOLDS(text, part) EXPECT_NE((text).find(part), std::string::npos) << (text)

TEST_F(transmitted_equations, a_linear_one_names_the_records_of_its_variables) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    draw_triangle(drawing);
    geometry &circle = drawing.circle({20, 0}, 3);
    drawing.add({GRX_ELLIPSE, {0, 20}, {1, 0}, 10, 5});
    sketch_variable &tied = drawing.variable(name(drawing.add(GRX_RADIUS, {&circle}, 3), "R"));
    sketch_variable &x = drawing.variable(1.5);
    name(x, x.handle, "X");
    e_node *equation = engine.add_e_value(0);
    name(equation, equation, "E");
    // The two terms make 1 * tied - 2 * x = 0, written as v1-2*v2=0. TERMS 1 34 -2 14 pairs each
    // factor with a tag: 14 is the record of x, whose FNAME is v2, while v1 is the expression in
    // record 30 that the radius R refers to.
    engine.add_v_to_e_value(1, equation, tied.handle);
    engine.add_v_to_e_value(-2, equation, x.handle);

    const std::string file = file_of(drawing);
    EXPECT_HOLDS(
        file, "CLASS POINT 13 | FVALUE 100 128 | # | CLASS VARIABLE 14 | POSITION 7 | VISIBLE 2 | FVIS 1 | "
              "PICKING_TAG 7 | USER_LABEL %X | GRX_LABEL %x | STATUS G_UNKNOWN (UNKNOWN) | FNAME v2 | "
              "FPOINT TAG 13 | FVALUE 1.5 | FDEBUG_INT 8 | # | ");
    EXPECT_HOLDS(file, "CLASS EXPRESSION 30 | EXPRESSION v1 | # | CLASS POINT 31 | FVALUE 20 0 | # | "
                       "CLASS GRX_IDIMENSION 32 | TYPE 3 | VALUE 3 | ");
    EXPECT_HOLDS(
        file, "DISTANCE 3 | FEXPRESSION TAG 30 | USER_LABEL %R | GRX_LABEL %r | FDEBUG_INT 1 | "
              "FDEBUG_HR_INT 1 | FVAR_DEBUG_INT 1 | FPARTITION 1 | # | "
              "CLASS EQUATION 35 | POSITION 13 | VISIBLE 2 | FVIS 1 | PICKING_TAG 13 | "
              "STATUS D_UNKNOWN (UNKNOWN) | FPOSITION 100 122 | GRX_LABEL %e | TERMS 1 34 -2 14 | FCONST 0 | "
              "FSTRING v1-2*v2=0 | FGIVEN 1 | FDEBUG_INT 1 | FPARTITION 1 | # | # end of data | ");
}

TEST_F(transmitted_equations, bounds_functions_and_parameters) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &ellipse = drawing.add({GRX_ELLIPSE, {0, 0}, {1, 0}, 10, 5});
    std::vector<p_node *> parameters;
    // With half axes 10 and 5 both places lie on the ellipse, at the ends of its axes, so each
    // coincidence holds as drawn and its help point is the place itself.
    for (const vector2 place : {vector2{10, 0}, vector2{0, 5}}) {
        dimension on;
        on.type = GRX_COINCIDENT;
        on.ends = {&drawing.point(place), &ellipse};
        on.help = {{&ellipse, place}};
        dimension &added = drawing.add(on);
        parameters.push_back(engine.parameter_node(&added, ellipse.handle, added.handle));
    }
    dimension equal;
    ASSERT_TRUE(engine.add_dp(&equal, parameters[0], parameters[1]));

    sketch_variable &x = drawing.variable(1);
    sketch_equation bound;
    bound.is_inequality = true;
    bound.terms = {{1, {&x}}};
    bound.maximum = 4;
    drawing.add(bound);
    // The one term names x twice, yet the text lists v1 once. The point joined to the function
    // adds two arguments, p3.x and p3.y, and the parameter adds one, e2.t2.
    sketch_equation &function = drawing.equation(0, {{1, {&x, &x}}});
    ASSERT_TRUE(engine.add_g_to_e(nullptr, function.handle, drawing.geometries()[1].handle));
    ASSERT_TRUE(engine.add_p_to_e(nullptr, function.handle, parameters[1]));

    const std::string file = file_of(drawing);
    EXPECT_HOLDS(file, "FSTRING v1<=4 | ");
    EXPECT_HOLDS(file, "FSTRING f(v1,p3.x,p3.y,e2.t2)=0 | ");
    EXPECT_HOLDS(file, "VALUE e2.t2 | FMY_PRIMITIVE TAG 10 | ");
    EXPECT_HOLDS(file, "CLASS HELP_POINT_DATA 10 | STATUS G_UNKNOWN (UNKNOWN) | IS PNODE 1 | TMP FIXED 0 | ");
    // Tag 10 is the help point record behind e2.t2, the second parameter, so the order given to
    // add_dp is kept.
    EXPECT_HOLDS(file, "FPN_1 TAG 15 | FPN_2 TAG 10 | ");
    // The engine was handed the address of a local dimension declared after the sketch, which is
    // therefore destroyed before it. Closing here ends the sketch while that address is still
    // valid.
    drawing.close();
}

} // namespace
} // namespace sketch_solver::test
