/*
 * Draws small sketches, has the engine behind them add, solve or erase, and compares its answers
 * with what the sketch objects hold. The callbacks capture nothing, so whatever they observe
 * travels through static variables that a test sets up beforehand and reads afterwards. The
 * circles_on_a_line fixture hands over a drawing that is already evaluated, and tests that alter
 * it evaluate again to see the solved outcome. The name functions are checked on their own,
 * without an engine.
 */
#include "engine/base/enumeration_names.h"
#include "tests/support/sketch.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

#include <set>

namespace sketch_solver::test {
namespace {

TEST(callback_table, defaults_read_as_empty_and_registering_replaces_everything) {
    dimension_system engine;
    // The table starts as a copy of the sketch's callbacks, so the null entries expected after the
    // enquiry must have been written by the engine.
    frustum_functions table = sketch::callbacks();
    engine.enquire_frustum_functions(&table);
    EXPECT_TRUE(!table.g_identify && !table.g_status && !table.abort && !table.debug_message);

    const frustum_functions own = sketch::callbacks();
    engine.register_frustum_functions(&own);
    engine.enquire_frustum_functions(&table);
    EXPECT_TRUE(table.g_identify == own.g_identify && table.g_status == own.g_status && !table.debug_message);
}

TEST(dimension_system, stands_for_itself_without_an_application_pointer) {
    // Static because a lambda without captures can still reach it.
    static void *seen = nullptr;
    frustum_functions table;
    // The comma operator first stores the pointer in force while the callback runs, then yields
    // the geometry type to return.
    table.g_identify = [](void *) { return seen = current_application_pointer(), GRX_SPLINE; };
    dimension_system engine;
    engine.register_frustum_functions(&table);
    // The callback ignores its argument, so the address of the table can stand in as the
    // application pointer of the new geometry.
    engine.add_g(&table);
    EXPECT_EQ(seen, &engine);
}

TEST(dimension_system, resolutions_out_of_range_fall_back_to_a_fine_one) {
    // Whether a triangle that misses closing by 1e-5 counts as solved shows the resolution in force.
    const auto closes = [](double resolution, double size) {
        sketch drawing(resolution, size);
        geometry &apex = drawing.point({1, 0.1});
        drawing.distance(drawing.fix(drawing.point({0, 0})), apex, 1);
        // Two sides of length 1 reach 2 at most, and the fixed points are 2.00001 apart, which
        // leaves the gap of 1e-5.
        drawing.distance(drawing.fix(drawing.point({2.00001, 0})), apex, 1);
        drawing.engine().evaluate();
        return drawing.is_solved();
    };
    EXPECT_TRUE(closes(1e-3, 1e4));
    // Taken at face value, 1e-3 and 1e20 would both let a gap of 1e-5 pass. The sketch staying
    // unsolved shows that something finer than 1e-5 has replaced them.
    EXPECT_FALSE(closes(1e-3, 1e10));
    EXPECT_FALSE(closes(1e20, 1e4));
}

/// The fewest geometries and variables that callbacks have found, each of which also writes a transmit file.
struct callback_enquiries {
    static inline const dimension_system *asked = nullptr;
    static inline int geometries = 0, variables = 0;

    static void begin(const dimension_system &engine) {
        asked = &engine;
        // 1000 lies above the counts expected here, so the first enquiry lowers it. If no callback
        // ever asked, 1000 would remain and the comparisons would fail.
        geometries = variables = 1000;
    }
    static void ask() {
        // Taking the pointer out while asking keeps this from recursing: a callback raised by the
        // enquiries below finds null and returns at once. The pointer is put back at the end.
        if (const dimension_system *engine = std::exchange(asked, nullptr)) {
            // A size of 0 with null arrays asks for the count alone.
            geometries = std::min(geometries, engine->list_g_nodes(0, nullptr, nullptr));
            variables = std::min(variables, engine->list_v_nodes(0, nullptr, nullptr));
            void *dimensions[9];
            engine->list_d_nodes(9, nullptr, nullptr, dimensions);
            EXPECT_TRUE(engine->debug_xmit("/dev/null", 0));
            asked = engine;
        }
    }
};

TEST(dimension_system, a_callback_finds_all_nodes) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    // Static so that the lambdas below, which capture nothing, can pass their calls on to the
    // original callbacks.
    static const frustum_functions plain = sketch::callbacks();
    frustum_functions table = plain;
    table.equation_coefficient_value = [](void *e, void *v, void *term) {
        callback_enquiries::ask();
        return plain.equation_coefficient_value(e, v, term);
    };
    table.transform = [](const double *m, void *g) {
        callback_enquiries::ask();
        plain.transform(m, g);
    };
    // Unlike the others, this one passes nothing on to plain, so a dimension that is offered is
    // only a moment to ask.
    table.automatic_dimension = [](dimension_type_code, double, g_node *, g_node *, void *, void *,
                                   const vector2 *, const vector2 *, double,
                                   double) { callback_enquiries::ask(); };
    table.dimension_point = [](vector2 *help, void *d, void *g) {
        callback_enquiries::ask();
        return plain.dimension_point(help, d, g);
    };
    engine.register_frustum_functions(&table);

    sketch_variable &one = drawing.variable(drawing.add(GRX_RADIUS, {&drawing.circle({20, 0}, 3)}, 4));
    sketch_variable &other = drawing.variable(drawing.add(GRX_RADIUS, {&drawing.circle({40, 0}, 3)}, 5));
    // Demands one - 2 * other = 0, so the first radius must become twice the second, which the
    // drawn values 4 and 5 are not.
    drawing.equation(0, {{1, {&one}}, {-2, {&other}}});
    callback_enquiries::begin(engine);
    engine.evaluate();
    engine.autodimension();
    // Since the smallest count is kept, 2 means that no callback saw fewer than both circles at
    // any moment of the evaluation or the automatic dimensioning.
    EXPECT_EQ(callback_enquiries::geometries, 2);
    EXPECT_EQ(callback_enquiries::variables, 2);
    callback_enquiries::begin(engine);
    drawing.distance(drawing.geometries()[0], drawing.geometries()[1],
                     10); // still being added when it is asked for
    EXPECT_EQ(callback_enquiries::geometries, 2);

    // Once a drag is known to move only a part, it solves no more than that.
    sketch chain;
    chain.engine().register_frustum_functions(&table);
    geometry *last = &chain.fix(chain.point({0, 0}));
    for (int i = 1; i < 50; ++i) {
        // The points zigzag between y 0 and 1, so neighbours start sqrt(101), about 10.0499, apart
        // and nearly meet the distance of 10.05.
        geometry &next = chain.point({10.0 * i, i % 2 * 1.0});
        chain.distance(*last, next, 10.05);
        last = &next;
    }
    chain.engine().evaluate();
    callback_enquiries::begin(chain.engine());
    for (int step = 1; step < 8; ++step)
        chain.drag(*last, motion({0.0, 0.3 * step}), GRX_DT_TRANSLATION);
    // One fixed point and 49 chained ones: callbacks must still find the whole chain while a drag
    // solves only part of it.
    EXPECT_EQ(callback_enquiries::geometries, 50);
    // The pointer is static and outlives the chain, so it is cleared before the sketch it refers
    // to is torn down.
    callback_enquiries::asked = nullptr;
}

TEST(dimension_system, a_variable_names_the_curves_that_follow_it) {
    sketch drawing;
    dimension_system &engine = drawing.engine();
    dimension &tied = drawing.distance(drawing.point({0, 0}), drawing.point({5, 0}), 5);
    sketch_variable &height = drawing.variable(tied);
    dimension follows;
    follows.type = GRX_DEPENDENCE;
    follows.ends = {&drawing.add(bezier_chain({{0, 0}, {2, 4}, {4, 4}, {6, 0}}))};
    // The same variable now stands for the value of the distance and for the height of the control
    // point, so both dimensions have to be listed for it.
    follows.height = &height;
    follows.control_point = 1;
    const dimension &dependence = drawing.add(follows);
    d_node *found[2] = {};
    EXPECT_EQ(engine.get_d_of_v(height.handle, 2, found, nullptr), 2);
    EXPECT_EQ(found[0], tied.handle);
    EXPECT_EQ(found[1], dependence.handle);
}

TEST(dimension_system, statuses_are_told_in_the_version_asked_for) {
    // Each row gives a version option and the statuses expected under it for the apex, for a side
    // that cannot be met and for the dimension between two fixed points.
    const struct {
        option_code version;
        int apex, impossible, between_fixed;
    } cases[] = {
        {GRX_OP_STATUS_400, G_NOT_CONSISTENT, D_NOT_CONSISTENT, D_NOT_CHANGED},
        {GRX_OP_STATUS_410, G_NOT_CONSISTENT_DIMENSIONS, D_NOT_CONSISTENT_DIMENSIONS, D_NOT_CHANGED},
        {GRX_OP_STATUS_CURRENT, G_NOT_CONSISTENT_DIMENSIONS, D_NOT_CONSISTENT_DIMENSIONS, D_BETWEEN_FIXED},
    };
    for (const auto &expected : cases) {
        sketch drawing;
        drawing.engine().set_option(expected.version);
        geometry &a = drawing.fix(drawing.point({0, 0})), &b = drawing.fix(drawing.point({3, 0}));
        geometry &apex = drawing.point({1, 1});
        // The base is 3 long and the sides add up to 2, so the triangle cannot close, while the
        // base itself is already met by its fixed ends.
        const dimension &base = drawing.distance(a, b, 3), &side = drawing.distance(a, apex, 1);
        drawing.distance(b, apex, 1);
        drawing.engine().evaluate();

        EXPECT_EQ(drawing.status(apex), expected.apex);
        // The status the engine answers and the one kept in the sketch object must agree in every
        // version.
        EXPECT_EQ(apex.told_status, expected.apex);
        EXPECT_EQ(drawing.status(side), expected.impossible);
        EXPECT_EQ(side.told_status, expected.impossible);
        EXPECT_EQ(drawing.status(base), expected.between_fixed);
    }
}

/// Thirty circles that touch one fixed line. They are solved in several partitions, each with a copy of the
/// line.
class circles_on_a_line : public testing::Test {
protected:
    static constexpr int count = 30;

    // The members below are initialised first, in their declared order, so the drawing, its engine
    // and the line exist when this body runs.
    circles_on_a_line() {
        for (int i = 0; i < count; ++i) {
            // Each circle is drawn at y 3 with radius 1 but is to have radius 2 and touch the line
            // y = 0. Solving therefore lowers its centre to y 2 and grows its radius by 1.
            circles.push_back(&drawing.circle({5.0 * i, 3}, 1));
            tangents.push_back(&drawing.add(GRX_TANGENT, {circles.back(), &base}));
            radii.push_back(&drawing.add(GRX_RADIUS, {circles.back()}, 2));
        }
        engine.evaluate();
    }

    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &base = drawing.fix(drawing.line({0, 0}, {1, 0}));
    std::vector<geometry *> circles;
    std::vector<dimension *> tangents, radii;
};

TEST_F(circles_on_a_line, enquiries_show_the_line_once_and_never_a_copy) {
    // Radii are listed apart from the other dimensions, so 30 tangencies and 30 radii give 30 in
    // each list rather than 60 in one.
    EXPECT_EQ(engine.list_d_nodes(0, nullptr, nullptr, nullptr), count);
    EXPECT_EQ(engine.list_r_nodes(0, nullptr, nullptr, nullptr), count);
    EXPECT_EQ(engine.get_d_of_g(base.handle, 0, nullptr, nullptr), count);

    g_node *nodes[count + 2] = {};
    void *applications[count + 2] = {};
    // The full count, 31, is returned even when the arrays have room for only three, and the
    // fourth entry stays untouched.
    EXPECT_EQ(engine.list_g_nodes(3, nodes, applications), count + 1);
    EXPECT_EQ(nodes[3], nullptr);
    ASSERT_EQ(engine.list_g_nodes(count + 2, nodes, applications), count + 1);
    // The set drops duplicates, so a copy of the line reported under the same handle would make it
    // smaller than 31.
    EXPECT_EQ(std::set(nodes, nodes + count + 1).size(), count + 1u);
    for (int i = 0; i <= count; ++i)
        EXPECT_EQ(static_cast<geometry *>(applications[i])->handle, nodes[i]);

    for (int i = 0; i < count; ++i) {
        ASSERT_EQ(engine.get_g_of_d(tangents[i]->handle, 2, nodes, nullptr), 2);
        // Compared as sets because the order of the two ends does not matter here.
        EXPECT_EQ(std::set(nodes, nodes + 2), (std::set{circles[i]->handle, base.handle}));
        ASSERT_EQ(engine.get_g_of_r(radii[i]->radius_handle, nodes, nullptr), 1);
        EXPECT_EQ(nodes[0], circles[i]->handle);
    }
}

TEST_F(circles_on_a_line, a_replaced_application_pointer_reaches_every_copy) {
    geometry raised = base;
    // With the line at y 1 and a radius of 2, the centres must come to rest at y 3. A partition
    // still using the old pointer would leave its circles at y 2.
    raised.position.y = 1;
    engine.change_g_pointer(base.handle, &raised);
    EXPECT_EQ(engine.application_pointer_g(base.handle), &raised);
    engine.evaluate();
    for (const geometry *circle : circles)
        EXPECT_NEAR(circle->position.y, 3, 1e-9);
    // The replacement is local to this test while the drawing lives on in the fixture, so the
    // original pointer is restored before the replacement goes out of scope.
    engine.change_g_pointer(base.handle, &base);
}

TEST_F(circles_on_a_line, a_freed_line_ties_the_partitions_together_again) {
    // The line is already fixed, and fixing it a second time releases it.
    drawing.fix(base);
    drawing.fix(*circles.front());
    drawing.fix(*circles.back());
    // The two held circles have equal radii but now differ in height, so the free line has to tilt
    // to touch both, and the circles between them must follow.
    drawing.redraw(*circles.back(), {GRX_CIRCLE, {145, 30}, {1, 0}, 2});
    engine.evaluate();
    EXPECT_EQ(drawing.breach_after_solve(), "");
    EXPECT_EQ(drawing.status(base), G_WELL_DEFINED);
    for (const dimension *tangent : tangents)
        EXPECT_EQ(drawing.status(*tangent), D_SOLVED);
}

TEST_F(circles_on_a_line, erasing_the_line_reports_it_once_with_all_its_dimensions) {
    drawing.records_calls = true;
    drawing.erase(base);
    // Thirty tangencies and the line itself make 31 calls. The radii belong to the circles and
    // stay.
    EXPECT_EQ(drawing.calls.size(), count + 1u);
    engine.evaluate();
    EXPECT_TRUE(drawing.is_solved());
    EXPECT_EQ(drawing.breach_after_solve(), "");
}

TEST_F(circles_on_a_line, the_last_evaluation_type_tells_which_parts_kept_their_plan) {
    drawing.set_value(*radii.front(), 3);
    EXPECT_EQ(engine.re_evaluate(), GRX_FULLY_INCREMENTAL_EVAL);

    // Resetting one circle discards the plan of its part only, so the evaluation as a whole is
    // partly incremental while the last tangency keeps its plan.
    engine.reset_g(circles.front()->handle);
    EXPECT_EQ(engine.re_evaluate(), GRX_PARTIALLY_INCREMENTAL_EVAL);
    EXPECT_EQ(engine.last_evaluation_type_g(circles.front()->handle), GRX_FULL_EVAL);
    EXPECT_EQ(engine.last_evaluation_type_d(tangents.back()->handle), GRX_FULLY_INCREMENTAL_EVAL);
    // This point is added after the evaluation, so it has not taken part in one.
    EXPECT_EQ(engine.last_evaluation_type_g(drawing.point({0, 0}).handle), GRX_NOT_EVAL);
}

TEST_F(circles_on_a_line, the_transform_of_the_last_evaluation_can_be_read_back) {
    double matrix[9], grown = 0;
    EXPECT_EQ(engine.enquire_transform(circles[1]->handle, matrix, &grown, nullptr, nullptr),
              GRX_NON_IDENTITY_TRANSFORM_MATRIX | GRX_NON_ZERO_RADIUS_OFFSET1);
    // Element 5 is the shift in y. The circle sinks from y 3 to 2, hence -1, and its radius grows
    // from 1 to 2, hence 1.
    EXPECT_NEAR(matrix[5], -1, 1e-12);
    EXPECT_NEAR(grown, 1, 1e-12);
}

TEST(dimension_system, an_erased_circle_reports_its_dimensions_then_its_radius_then_itself) {
    sketch drawing;
    geometry &ring = drawing.circle({0, 0}, 1);
    const dimension &radius = drawing.add(GRX_RADIUS, {&ring}, 1);
    const dimension &centred = drawing.add(GRX_CONCENTRIC, {&ring, &drawing.point({0, 0})});
    drawing.records_calls = true;
    drawing.erase(ring);
    std::vector<const sketch_object *> reported;
    for (const callback_record &call : drawing.calls)
        reported.push_back(call.object);
    // The radius was added first but is reported after the concentric dimension. The circle comes
    // last, and the point at its centre, which survives, is not reported.
    EXPECT_EQ(reported, (std::vector<const sketch_object *>{&centred, &radius, &ring}));
}

TEST(enumeration_names, name_what_applications_see_and_nothing_else) {
    EXPECT_STREQ(g_status_name(G_FIXED), "G_FIXED");
    EXPECT_STREQ(g_status_name(G_FIXED, true), "G_FIXD");
    EXPECT_STREQ(node_status_name(PRUNED, true), "PRUNED");
    EXPECT_EQ(dimension_type_name(GRX_SYMMETRIC_SPOKE), nullptr);
    // Unnamed values give a null pointer here, which a caller has to test for before printing,
    // whereas the mask names below answer with a text.
    EXPECT_EQ(autodim_geometry_name(static_cast<autodim_geometry>(5)), nullptr);
    EXPECT_STREQ(bs_mask_name(static_cast<bs_data_mask>(3)), "(unknown)");
}

} // namespace
} // namespace sketch_solver::test
