/*
 * Tests the node that stands for the parameter of a point on a curve, through the public interface
 * of the engine. The fixture puts a point on a fixed Bezier curve and registers a callback that
 * writes each reported status to the place the application attached to the node. The tests follow
 * the node from its making through fixing, solving and undoing to the erasure of its dimension.
 */
#include "tests/support/sketch.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

namespace sketch_solver::test {
namespace {

class a_parameter_node : public testing::Test {
protected:
    a_parameter_node() {
        frustum_functions table = sketch::callbacks();
        // The pointer attached to the parameter node is the address of told, so the callback needs
        // no capture to find it.
        table.p_status = [](g_status_code, g_status_code to, void *p) {
            *static_cast<g_status_code *>(p) = to;
        };
        engine.register_frustum_functions(&table);
    }

    // Declared ahead of drawing and thus destroyed after it, so a status told while the drawing is
    // torn down still has a place to go.
    g_status_code told = G_UNKNOWN;
    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &curve = drawing.fix(drawing.add(bezier_chain({{0, 0}, {2, 4}, {4, 4}, {6, 0}})));
    geometry &point = drawing.point({1.0, 2.0});
    dimension &on_curve = drawing.add(GRX_COINCIDENT, {&point, &curve});
};

TEST_F(a_parameter_node, exists_once_for_an_end_with_help_and_goes_with_its_dimension) {
    geometry &ellipse = drawing.add({GRX_ELLIPSE, {}, {1.0, 0.0}, 5.0, 3.0});
    const dimension &without_help = drawing.add(GRX_COINCIDENT, {&point, &ellipse});
    // Three ends without a parameter: a curve whose dimension has no help, the point's end, and a
    // curve that is not part of the dimension at all.
    EXPECT_EQ(engine.parameter_node(&told, ellipse.handle, without_help.handle), nullptr);
    EXPECT_EQ(engine.parameter_node(&told, point.handle, on_curve.handle), nullptr);
    EXPECT_EQ(engine.parameter_node(&told, curve.handle, without_help.handle), nullptr);

    p_node *parameter = engine.parameter_node(nullptr, curve.handle, on_curve.handle);
    ASSERT_NE(parameter, nullptr);
    // A second request returns the same node and gives it the application pointer that was null
    // the first time.
    EXPECT_EQ(engine.parameter_node(&told, curve.handle, on_curve.handle), parameter);
    EXPECT_EQ(engine.application_pointer_p(parameter), &told);

    p_node *listed = nullptr;
    g_node *its_curve = nullptr;
    d_node *its_dimension = nullptr;
    EXPECT_EQ(engine.list_p_nodes(1, &listed, nullptr), 1);
    EXPECT_EQ(listed, parameter);
    // With a size of 0 and null arrays, these calls just count.
    EXPECT_EQ(engine.get_p_of_g(curve.handle, 0, nullptr, nullptr), 1);
    EXPECT_EQ(engine.get_p_of_d(on_curve.handle, 0, nullptr, nullptr), 1);
    engine.get_g_of_p(parameter, &its_curve, nullptr);
    engine.get_d_of_p(parameter, 1, &its_dimension, nullptr);
    EXPECT_EQ(its_curve, curve.handle);
    EXPECT_EQ(its_dimension, on_curve.handle);

    engine.fix_p(parameter);
    engine.evaluate();
    // The node was fixed and evaluated before this, and must still go with its dimension. The old
    // handle then answers with null.
    drawing.erase(on_curve);
    EXPECT_EQ(engine.list_p_nodes(0, nullptr, nullptr), 0);
    EXPECT_EQ(engine.application_pointer_p(parameter), nullptr);
}

TEST_F(a_parameter_node, holds_the_point_only_while_it_is_fixed) {
    p_node *parameter = engine.parameter_node(&told, curve.handle, on_curve.handle);
    engine.fix_p(parameter);
    EXPECT_EQ(told, G_FIXED);
    engine.evaluate();
    // At parameter 0.5 a cubic with these four control points gives x = (0 + 3*2 + 3*4 + 6) / 8 =
    // 3 and y = (0 + 3*4 + 3*4 + 0) / 8 = 3.
    EXPECT_LT((point.position - vector2{3.0, 3.0}).length(), 1e-9);
    EXPECT_EQ(drawing.status(point), G_WELL_DEFINED);

    // The second call releases what the first one fixed. The status falls back to unknown until an
    // evaluation classifies it again.
    engine.fix_p(parameter);
    EXPECT_EQ(told, G_UNKNOWN);
    engine.evaluate();
    EXPECT_EQ(drawing.status(point), G_UNDER_DEFINED);
    EXPECT_EQ(told, G_UNDER_DEFINED);

    engine.fix_p(parameter);
    engine.evaluate();
    // The node is erased while fixed, so a hold that outlived it would keep the point at (3, 3)
    // and the drag could not take it past x = 3.9.
    engine.erase_p(parameter);
    drawing.drag(point, motion({1.0, -0.3}));
    EXPECT_GT(point.position.x, 3.9);
    EXPECT_EQ(drawing.breach_after_solve(), "");
}

TEST_F(a_parameter_node, reads_as_its_point_does_where_nothing_is_classified) {
    p_node *parameter = engine.parameter_node(&told, curve.handle, on_curve.handle);
    // With the curve, this distance leaves the point no freedom, so a full evaluation can call it
    // well defined.
    drawing.distance(point, drawing.fix(drawing.point({-3.0, 0.0})), 5.0);
    const auto expect_as_point = [&](g_status_code expected) {
        EXPECT_EQ(drawing.status(point), expected);
        EXPECT_EQ(engine.status_p(parameter), expected);
        EXPECT_EQ(told, expected);
    };
    engine.evaluate();
    expect_as_point(G_WELL_DEFINED);
    // With false as its last argument the call leaves the point reading as under-defined, and the
    // parameter has to say the same, as it does after the drag below.
    engine.re_evaluate(0, nullptr, false);
    expect_as_point(G_UNDER_DEFINED);
    engine.re_evaluate();
    expect_as_point(G_WELL_DEFINED);
    drawing.drag(point, motion({0.5, 0.0}));
    expect_as_point(G_UNDER_DEFINED);
}

TEST_F(a_parameter_node, shares_the_fate_of_its_dimension_and_is_undone_with_it) {
    p_node *parameter = engine.parameter_node(&told, curve.handle, on_curve.handle);
    dimension &reach = drawing.distance(point, drawing.fix(drawing.point({-3.0, 0.0})), 5.0);
    engine.evaluate();
    EXPECT_EQ(told, G_WELL_DEFINED);

    // The curve comes no nearer to (-3, 0) than 3, at its end in (0, 0), so a distance of 1 cannot
    // be met.
    drawing.set_value(reach, 1.0);
    engine.re_evaluate();
    // The two statuses belong to different enumerations, so they are compared as numbers.
    EXPECT_EQ(static_cast<int>(told), static_cast<int>(drawing.status(on_curve)));
    EXPECT_EQ(engine.status_p(parameter), told);
    EXPECT_NE(told, G_WELL_DEFINED);
    // Undoing must also tell the application the old status again, since told is written by the
    // callback alone.
    drawing.undo(GRX_UNDO_TO_PREVIOUS);
    EXPECT_EQ(told, G_WELL_DEFINED);
}

} // namespace
} // namespace sketch_solver::test
