/*
 * Checks the text file that debug_xmit writes for whole sketches. The first test draws many kinds
 * of element and compares all records with a stored file, so a change in the drawing, its order or
 * the format needs a new every_kind.xmt. The second changes the application's own data after the
 * engine has received it and expects the new values in the file.
 */
#include "tests/journal/journal_fixture.h"
#include "tests/support/sketch_splines.h"
#include "tests/support/track.h"

namespace sketch_solver::test {
namespace {

using transmit_file = journal_fixture;

TEST_F(transmit_file, lists_a_sketch_record_by_record) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    draw_triangle(drawing);
    geometry &circle = name(drawing.circle({20, 0}, 3), "K");
    dimension &radius = name(drawing.add(GRX_RADIUS, {&circle}, 3), "R");
    name(drawing.add({GRX_ELLIPSE, {0, 20}, {1, 0}, 10, 5}), "O");
    name(drawing.add_spline(uniform_spline(2, {{10, 10}, {12, 14}, {14, 10}}), {GRX_BS_RIGIDITY_RIGID}),
         "SP");
    sketch_variable &tied = drawing.variable(radius);
    sketch_variable &x = drawing.variable(1.5);
    name(x, x.handle, "X");
    e_node *equation = engine.add_e_value(0);
    name(equation, equation, "E");
    engine.add_v_to_e_value(1, equation, tied.handle);
    engine.add_v_to_e_value(-2, equation, x.handle);

    ASSERT_TRUE(engine.debug_xmit("x.xmt", 0));
    // Comparison starts at the first CLASS, behind the header. If no record was written, find
    // gives npos and substr throws, so an empty file cannot pass.
    const std::string written = named(contents("x.xmt"));
    // The header holds the date of the build.
    EXPECT_EQ(written.substr(written.find("CLASS")),
              contents(project_folder / "tests/journal/every_kind.xmt"));
}

TEST_F(transmit_file, shows_what_the_application_has_changed_since) {
    sketch drawing;
    geometry &circle = drawing.circle({1, 1}, 2);
    geometry &curve = drawing.add(bezier_chain({{0, 0}, {1, 1}, {2, 1}, {3, 0}}));
    drawing.add_pattern(circle);
    sketch_variable &x = drawing.variable(5);

    circle.position = {100, 100};
    // Four control points make one cubic piece and seven make two, (7 - 1) / 3, hence MAX
    // PARAMETER 2. The engine is not told of these changes; the values must be fetched while the
    // file is written.
    curve.control_points = {{0, 0}, {1, 1}, {2, 1}, {3, 0}, {4, -1}, {5, -1}, {6, 0}};
    x.value = 7;
    ASSERT_TRUE(drawing.engine().debug_xmit("x.xmt", 0));
    const std::string written = contents("x.xmt");
    // The closing blank and line break keep FVALUE 7 from matching a longer number such as 70.
    for (const char *line : {"FPOSITION 100 100 \n", "MAX PARAMETER 2 \n", "FVALUE 7 \n"})
        EXPECT_NE(written.find(line), std::string::npos) << line;
}

} // namespace
} // namespace sketch_solver::test
