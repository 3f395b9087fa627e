/*
 * Drags linkages, selections of several geometries and an arm on a long truss, and checks where
 * they end up. Bars are distances of the length drawn, so the sketches begin in a figure that fits
 * their constraints. Motions are totals since the start of the drag, not additions to the last
 * step, and most tests depend on this when they repeat, vary or reverse a way. The long drags also
 * compare a drag of many steps with a short one, and change the sketch between two steps.
 */
#include "tests/dragging/sketch_files.h"
#include "tests/support/measures.h"
#include "tests/support/sketch.h"
#include "tests/support/sketch_splines.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numbers>

namespace sketch_solver::test {
namespace {

constexpr double full_turn = 2.0 * std::numbers::pi;

// Takes the length from the present positions, so both ends must already be where the figure wants
// them. Returning the far end lets calls be nested into a chain of bars.
geometry &bar(sketch &drawing, geometry &from, geometry &to) {
    drawing.distance(from, to, (from.position - to.position).length());
    return to;
}

// Turns about the origin, counterclockwise for a positive angle: (1, 0) by a quarter turn gives
// (0, 1).
vector2 turned(vector2 arm, double angle) {
    return std::cos(angle) * arm + std::sin(angle) * vector2{-arm.y, arm.x};
}

/// Each adds to a crank about the origin what it drives.
void add_rocker(sketch &s, geometry &crank) {
    // Crank 1.80, coupler 9.18, rocker 6.08 and a base of 10: shortest and longest add up to
    // 11.80, less than the 15.26 of the others, so the crank can go all the way round. The pivot
    // is drawn in a statement of its own and the joint of the rocker after it, which leaves the
    // joint last in the sketch.
    geometry &pivot = s.fix(s.point({10.0, 0.0}));
    bar(s, pivot, bar(s, crank, s.point({9.0, 6.0})));
}

// The joint runs on the fixed line y = 0.5. The crank's end is at most 1.80 + 0.5 = 2.3 away from
// that line and the rod is 8.06 long, so it reaches the line at each angle.
void add_slider(sketch &s, geometry &crank) {
    s.add(GRX_COINCIDENT, {&bar(s, crank, s.point({9.0, 0.5})), &s.fix(s.line({0.0, 0.5}, {1.0, 0.0}))});
}

// The pivot is 6 from the origin and the crank's circle has a radius of 1.80, so the crank never
// meets the pivot and the lever only swings. The tip is held by a distance and a line, which would
// also allow the place on the other side of the pivot.
void add_slotted_lever(sketch &s, geometry &crank) {
    geometry &pivot = s.fix(s.point({0.0, -6.0}));
    geometry &lever = s.line(pivot.position, crank.position - pivot.position);
    geometry &tip = bar(s, pivot, s.point(pivot.position + 1.5 * lever.direction));
    for (geometry *on_lever : {&pivot, &crank, &tip})
        s.add(GRX_COINCIDENT, {on_lever, &lever});
}

/// A plate on three bars, which no construction places.
void add_plate(sketch &s, geometry &crank) {
    geometry &left = bar(s, crank, s.point({20.0, 1.0}));
    geometry &right = bar(s, s.fix(s.point({40.0, -20.0})), s.point({40.0, 0.0}));
    geometry &top = bar(s, s.fix(s.point({50.0, 30.0})), s.point({30.0, 20.0}));
    // From the inside outwards this draws left to right, right to top and top to left. As bar
    // returns its far end, the last call closes the triangle.
    bar(s, bar(s, bar(s, left, right), top), left);
}

TEST(linkage, comes_back_to_where_it_was_after_every_full_turn) {
    constexpr vector2 arm{1.0, 1.5};
    for (const auto add_driven : {add_rocker, add_slider, add_slotted_lever, add_plate}) {
        for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE, GRX_RELAXATION_SOLVE}) {
            // Three steps jump by 120 degrees each. The negative count turns the crank the other
            // way, with abs giving the number of steps.
            for (const int steps_per_turn : {3, -7, 100}) {
                sketch drawing;
                geometry &crank = bar(drawing, drawing.fix(drawing.point({})), drawing.point(arm));
                add_driven(drawing, crank);
                drawing.engine().evaluate();
                const std::vector<figure> start(drawing.geometries().begin(), drawing.geometries().end());
                SCOPED_TRACE(testing::Message() << start.size() << " geometries, mode " << mode << ", "
                                                << steps_per_turn << " steps");

                for (int step = 1; step <= 3 * std::abs(steps_per_turn); ++step) {
                    // The mouse runs outside the crank's circle.
                    const vector2 wanted = turned(arm, full_turn * step / steps_per_turn);
                    // The mouse is 1.3 times as far out as the crank can go, so the crank must
                    // come to rest at the point of its circle in the same direction. Subtracting
                    // `arm` makes the place a motion from the start.
                    drawing.drag(crank, motion(1.3 * wanted - arm), GRX_DT_TRANSLATION, mode);
                    ASSERT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED);
                    ASSERT_EQ(drawing.breach_after_solve(), "");
                    ASSERT_LT((crank.position - wanted).length(), 1e-6);
                    // Runs only when a turn is complete. The remainder by a negative number is
                    // zero at the same steps: 7 % -7 is 0 like 7 % 7.
                    for (std::size_t i = 0; step % steps_per_turn == 0 && i < start.size(); ++i)
                        ASSERT_LT(difference(drawing.geometries()[i], start[i]), 1e-6);
                }
            }
        }
    }
}

TEST(linkage, pulled_by_its_coupler_goes_round_the_coupler_curve) {
    constexpr vector2 arm{1.0, 1.5};
    // The order of drawing matters: the crank comes first and is found by front(), and the joint
    // of the rocker is the last that add_rocker draws and is found by back(). The coupler point at
    // (2, 5) is tied to both and is returned as the tracer.
    const auto draw = [&](sketch &s) -> geometry & {
        geometry &crank = s.point(arm);
        add_rocker(s, bar(s, s.fix(s.point({})), crank));
        geometry &rocker = s.geometries().back();
        return bar(s, rocker, bar(s, crank, s.point({2.0, 5.0})));
    };
    // One copy is cranked, and shows the other the way.
    sketch cranked, pulled;
    const geometry &tracer = draw(cranked);
    geometry &coupler = draw(pulled);
    const vector2 start = coupler.position;

    constexpr int steps_per_turn = 40;
    for (int step = 1; step <= 2 * steps_per_turn; ++step) {
        cranked.drag(cranked.geometries().front(),
                     motion(turned(arm, full_turn * step / steps_per_turn) - arm));
        // The pulled copy is given only the place of the tracer, and crank and rocker have to
        // follow from it. All geometries are compared, so reaching the point with the linkage
        // folded the other way fails.
        pulled.drag(coupler, motion(tracer.position - start));
        for (std::size_t i = 0; i < pulled.geometries().size(); ++i)
            ASSERT_LT(difference(pulled.geometries()[i], cranked.geometries()[i]), 1e-5) << step;
    }
    EXPECT_LT((coupler.position - start).length(), 1e-6);
}

// The bar holds the first two points 5 apart while they are pulled in opposite directions. At step
// 6 the first is at -6 as asked, the tied one at -1 although it was to go right, and the loose one
// at 6. The result is still a success.
TEST(drag_of_several, gives_the_first_its_way_and_the_others_theirs_where_they_can_have_it) {
    sketch drawing;
    geometry &first = drawing.point({0.0, 0.0}), &tied = bar(drawing, first, drawing.point({5.0, 0.0}));
    geometry &loose = drawing.point({0.0, 9.0});
    g_node *const pulled[] = {first.handle, tied.handle, loose.handle};
    const int types[] = {GRX_DT_TRANSLATION, GRX_DT_TRANSLATION, GRX_DT_TRANSLATION};
    for (int step = 1; step <= 6; ++step) {
        const motion_matrix left = motion({-1.0 * step, 0.0}), right = motion({1.0 * step, 0.0});
        const double *matrices[] = {left.data(), right.data(), right.data()};
        int result = -1;
        drawing.engine().dynamic_evaluate(3, pulled, matrices, nullptr, types, &result, GRX_DRAG_POSSIBLE,
                                          GRX_STANDARD_SOLVE);
        EXPECT_EQ(result, GRX_DRAG_SUCCEEDED);
        EXPECT_NEAR(first.position.x, -step, 1e-9);
        EXPECT_NEAR(tied.position.x, 5.0 - step, 1e-9);
        EXPECT_NEAR(loose.position.x, step, 1e-9);
    }
}

struct selection_drag {
    drag_type type = GRX_DT_GENERAL;
    drag_request request = GRX_DRAG_POSSIBLE;
    solve_mode mode = GRX_STANDARD_SOLVE;
};

/// One step in which all are to go by one motion.
drag_result drag_as_one(sketch &drawing, const std::vector<geometry *> &selected, const motion_matrix &by,
                        selection_drag how = {}) {
    std::vector<g_node *> nodes;
    std::ranges::transform(selected, std::back_inserter(nodes), &geometry::handle);
    const std::vector<const double *> matrices(selected.size(), by.data());
    const std::vector<int> types(selected.size(), how.type);
    int result = -1;
    drawing.engine().dynamic_evaluate(static_cast<int>(selected.size()), nodes.data(), matrices.data(),
                                      nullptr, types.data(), &result, how.request, how.mode);
    return static_cast<drag_result>(result);
}

/// Who selects an arc and its centre, or an edge and its middle, leaves out the ends, and means them too.
TEST(drag_of_several, takes_along_what_lies_on_a_selected_curve) {
    // The drawing functions are plain function pointers, so the lambdas given for them cannot
    // capture. Each returns only what is selected, and the unselected ends are found later through
    // the sketch.
    struct selection_case {
        const char *name;
        drag_type type;
        double turn; ///< about the origin. A translation leaves it out
        std::vector<geometry *> (*draw)(sketch &);
    };
    const auto arc = [](sketch &s) -> std::vector<geometry *> {
        geometry &centre = s.point({0, 0}), &curve = s.circle({0, 0}, 5);
        s.add(GRX_CONCENTRIC, {&centre, &curve});
        for (const vector2 end : {vector2{5, 0}, {-3, 4}})
            s.add(GRX_COINCIDENT, {&s.point(end), &curve});
        return {&curve, &centre};
    };
    const auto edge = [](sketch &s) -> std::vector<geometry *> {
        geometry &a = s.point({0, 0}), &b = s.point({10, 0}), &middle = s.point({5, 0});
        geometry &line = s.line({0, 0}, {1, 0});
        for (geometry *end : {&a, &b})
            s.add(GRX_COINCIDENT, {end, &line});
        s.add(GRX_MIDPOINT, {&a, &b, &middle});
        return {&line, &middle};
    };
    const double quarter = std::acos(0.0);
    for (const selection_case &each : {selection_case{"arc shifted", GRX_DT_GENERAL, 0.0, arc},
                                       {"edge turned", GRX_DT_GENERAL, quarter, edge},
                                       {"edge only shifted", GRX_DT_TRANSLATION, 0.5, edge}}) {
        SCOPED_TRACE(each.name);
        sketch drawing;
        const std::vector<geometry *> selected = each.draw(drawing);
        drawing.engine().evaluate();
        const std::vector<figure> start(drawing.geometries().begin(), drawing.geometries().end());

        const vector2 shift{3, 4};
        EXPECT_EQ(drag_as_one(drawing, selected, motion(shift, each.turn),
                              {.type = each.type, .request = GRX_DRAG_SPECIFIC}),
                  GRX_DRAG_SUCCEEDED);
        // The matrix carries the turn in any case. With GRX_DT_TRANSLATION only its shift is
        // expected to count, so the edge given 0.5 must arrive unturned.
        const double turn = each.type == GRX_DT_TRANSLATION ? 0.0 : each.turn;
        for (std::size_t i = 0; i < start.size(); ++i)
            if (const geometry &g = drawing.geometries()[i]; g.kind == GRX_POINT) {
                // The turn about the origin comes first and the shift after it: the end (10, 0) of
                // the edge goes by a quarter turn to (0, 10) and then to (3, 14).
                EXPECT_LT((g.position - turned(start[i].position, turn) - shift).length(), 1e-6) << i;
            }
    }
}

/// An arc of no given radius keeps its size, and takes along what it joins.
TEST(drag_of_several, resizes_no_rounding) {
    struct selection_case {
        const char *name;
        vector2 shift;
        bool with_edge; ///< beside it, or else the arc and its centre
        bool is_hung_up;
        solve_mode mode;
    };
    for (const selection_case &each :
         {selection_case{"rounding", {10.0, 5.0}, false, true, GRX_STANDARD_SOLVE},
          {"edge that is hung up", {10.0, -15.0}, true, true, GRX_STANDARD_SOLVE},
          {"loose edge", {10.0, -15.0}, true, false, GRX_MINIMUM_MOVE_SOLVE}}) {
        SCOPED_TRACE(each.name);
        sketch drawing;
        // The edge runs along y = 0 into the joint, where the arc around (100, 20) begins. With
        // the corner fixed, the edge can follow a selection only by turning about that corner.
        geometry &corner = drawing.point({0.0, 0.0}), &joint = drawing.point({100.0, 0.0});
        if (each.is_hung_up)
            drawing.fix(corner);
        geometry &edge = drawing.line({0.0, 0.0}, {1.0, 0.0});
        geometry &centre = drawing.point({100.0, 20.0}), &arc = drawing.circle({100.0, 20.0}, 20.0);
        drawing.add(GRX_CONCENTRIC, {&centre, &arc});
        for (geometry *end : {&corner, &joint})
            drawing.add(GRX_COINCIDENT, {end, &edge});
        for (geometry *end : {&joint, &drawing.point({100.0, 40.0})})
            drawing.add(GRX_COINCIDENT, {end, &arc});
        drawing.engine().evaluate();

        // The selection is either the edge and the joint or the arc and its centre. Neither
        // contains the corner or the other end of the arc.
        drag_as_one(drawing, each.with_edge ? std::vector{&edge, &joint} : std::vector{&arc, &centre},
                    motion(each.shift), {.mode = each.mode});
        // Resizing the arc would be an easy way to satisfy the constraints, so its radius may
        // change by a tenth at most.
        EXPECT_NEAR(arc.radius, 20.0, 2.0);
    }
}

TEST(drag_of_several, leaves_no_selected_spline_beside_a_fixed_point) {
    // A rigid spline turns about its one fixed point. The other follows its loose end.
    for (const auto &[rigidity, fixed] :
         {std::pair{GRX_BS_RIGIDITY_RIGID, 1u}, {GRX_BS_RIGIDITY_FLEXIBLE, 3u}}) {
        SCOPED_TRACE(rigidity);
        sketch drawing;
        std::vector<geometry *> selected;
        std::vector<const geometry *> points;
        for (const vector2 place : {vector2{0, 0}, {2, 3}, {5, 3}, {8, 0}}) {
            geometry &point = drawing.point(place);
            points.push_back(&point);
            // The point is already counted here, so the first `fixed` points are held. With 1 the
            // other three are selected, with 3 only the last one, and the spline joins them in
            // both cases.
            if (points.size() <= fixed)
                drawing.fix(point);
            else
                selected.push_back(&point);
        }
        geometry &spline = drawing.add_spline(uniform_spline(3, {}), {rigidity, points});
        selected.push_back(&spline);
        drawing.engine().evaluate();

        EXPECT_EQ(drag_as_one(drawing, selected, motion({1, 0})), GRX_DRAG_SUCCEEDED);
        // Two things are asked: the loose end has really moved, and each control point of the
        // spline is still on its point. Moving the points alone would fail the second.
        EXPECT_GT((points.back()->position - vector2{8, 0}).length(), 0.1);
        for (std::size_t i = 0; i < points.size(); ++i)
            EXPECT_LT((spline.control_points[i] - points[i]->position).length(), 1e-6) << i;
    }
}

/// Neither selection can turn. The first may not throw its middle away instead, nor the second resize its
/// ellipse.
TEST(drag_of_several, stays_near_and_whole_where_it_cannot_turn) {
    struct selection_case {
        const char *file;
        std::vector<std::string> names;
    };
    for (const selection_case &each :
         {selection_case{"mirrors/bisector_between_lines_drawn_nearly_parallel", {"left", "other", "middle"}},
          {"rules/two_tangents_in_one_point_of_an_ellipse", {"P", "t"}}}) {
        SCOPED_TRACE(each.file);
        // The path is relative, so the test has to run from a directory that contains
        // tests/sketches.
        std::istringstream text = read_sketch("tests/sketches/" + std::string(each.file) + ".sketch", true);
        sketch_runner runner(text);
        ASSERT_FALSE(runner.run());
        sketch &drawing = runner.drawing();
        std::vector<geometry *> selected;
        for (const std::string &name : each.names)
            selected.push_back(&*std::ranges::find(drawing.geometries(), name, &geometry::name));

        EXPECT_EQ(drag_as_one(drawing, selected, motion({2.0, 0.0}, 0.5)), GRX_DRAG_SUCCEEDED);
        EXPECT_TRUE(drawing.is_solved());
        // A middle thrown far away still satisfies its constraints, so being solved is not enough.
        // The bound of 30 around the origin catches it.
        for (const geometry &g : drawing.geometries())
            EXPECT_LT(g.position.length(), 30.0) << g.name;
    }
}

/// A two-bar arm on the end of a long rigid truss, which its steps have no need to look at.
struct arm_on_truss : sketch {
    // The sketch as base class is built before its members, so these initialisers can already draw
    // in it. The two fixed points carry all the rest.
    std::vector<geometry *> truss{&fix(point({0.0, 0.0})), &fix(point({1.0, 1.5}))};
    geometry *hand;

    arm_on_truss() {
        // Each new joint lies 2 to the right of the last but one and is tied to it and to the last
        // one. Two bars place a point, so the truss stays rigid. The 298 joints take 596 bars,
        // drawn before the two of the arm.
        while (truss.size() < 300) {
            geometry &before = *truss[truss.size() - 2];
            truss.push_back(
                &bar(*this, *truss.back(), bar(*this, before, point(before.position + vector2{2.0, 0.0}))));
        }
        // Two bars of 5 each, from (3, 4) and (3, -4). The hand starts 6 from the end of the truss
        // and can get 10 away from it, which leaves 4 to go in x.
        geometry &elbow = bar(*this, *truss.back(), point(truss.back()->position + vector2{3.0, 4.0}));
        hand = &bar(*this, elbow, point(truss.back()->position + vector2{6.0, 0.0}));
        engine().evaluate();
    }

    // Divides the way into equal steps, of which the last asks for the full reach. A second call
    // goes on from the same start: pull(5, 1.0) and then pull(1, 2.0) take the hand from 1 to 2.
    // Only the result of the last step is returned.
    drag_result pull(int steps, double reach) {
        for (int step = 1; step <= steps; ++step)
            drag(*hand, motion({reach * step / steps, 0.0}));
        return last_drag_result();
    }
};

TEST(long_drag, asks_the_application_only_for_the_geometry_that_moves) {
    // Static because the callback below is a lambda without captures, which can reach no local
    // variable.
    static int questions;
    arm_on_truss drawing;
    frustum_functions table = sketch::callbacks();
    table.point_point = [](vector2 *out, void *g) {
        ++questions;
        *out = static_cast<geometry *>(g)->position;
    };
    drawing.engine().register_frustum_functions(&table);
    drawing.pull(5, 1.0);
    // The first five steps may ask as much as they need. Only the one after them is counted, and
    // fewer than 20 questions are far below one for each of the 300 joints of the truss.
    questions = 0;
    EXPECT_EQ(drawing.pull(1, 2.0), GRX_DRAG_SUCCEEDED);
    EXPECT_LT(questions, 20);
}

TEST(long_drag, goes_as_far_late_as_early_and_comes_back) {
    arm_on_truss early, late;
    early.pull(1, 1.0);
    late.pull(8, 1.0);
    constexpr double length_of_arm = 10.0;
    double reached = 1.0;
    // A reach of 9 is more than the arm allows, so the hand stops at 10 - 6 = 4. The next reach of
    // 2 can be had in full.
    for (const auto &[reach, expected] : {std::pair{9.0, length_of_arm - 6.0}, {2.0, 2.0}}) {
        const vector2 start = early.hand->position;
        EXPECT_EQ(early.pull(1, reach), GRX_DRAG_SUCCEEDED);
        EXPECT_EQ(late.pull(1, reach), GRX_DRAG_SUCCEEDED);
        // `start` is where the hand was before this pull, hence the difference: 4 - 1 = 3 for the
        // first pull and 2 - 4 = -2 for the way back.
        EXPECT_NEAR(early.hand->position.x - start.x, expected - reached, 1e-6);
        EXPECT_NEAR((late.hand->position - early.hand->position).length(), 0.0, 1e-6);
        reached = expected;
        EXPECT_EQ(late.untold_status(), "");
        for (std::size_t i = 0; i < late.geometries().size(); ++i)
            ASSERT_EQ(late.status(late.geometries()[i]), early.status(early.geometries()[i]));
        for (std::size_t i = 0; i < late.dimensions().size(); ++i)
            ASSERT_EQ(late.status(late.dimensions()[i]), early.status(early.dimensions()[i]));
    }
}

TEST(long_drag, ends_in_the_same_figure_whichever_way_the_mouse_has_gone) {
    // The chain has three bars of 5 and its hand starts at (12, 3). The target (13, 4) is 13.6
    // from the origin and within the 15 it can stretch, while (32, 3) is not.
    constexpr vector2 target{1.0, 1.0}, on_the_way{0.5, 0.5}, across{-4.0, 3.0}, out_of_reach{20.0, 0.0};
    for (const solve_mode mode :
         {GRX_MINIMUM_MOVE_SOLVE, GRX_STANDARD_SOLVE, GRX_RELAXATION_SOLVE, GRX_WEIGHTED_STANDARD_SOLVE}) {
        std::vector<figure> direct;
        // The empty way has to come first, since its figure becomes the measure for the others.
        for (const std::vector<vector2> &way :
             {std::vector<vector2>{}, {on_the_way}, {across}, {out_of_reach}, {across, out_of_reach}}) {
            sketch drawing;
            geometry &elbow = bar(drawing, drawing.fix(drawing.point({})), drawing.point({4.0, 3.0}));
            geometry &hand =
                bar(drawing, bar(drawing, elbow, drawing.point({8.0, 0.0})), drawing.point({12.0, 3.0}));
            drawing.engine().evaluate();
            for (const vector2 place : way)
                drawing.drag(hand, motion(place), GRX_DT_TRANSLATION, mode);
            drawing.drag(hand, motion(target), GRX_DT_TRANSLATION, mode);

            const std::vector<figure> reached(drawing.geometries().begin(), drawing.geometries().end());
            if (direct.empty())
                direct = reached;
            // The elbows are compared too. The chain can hold its hand at the target in many ways,
            // and only one of them may come out.
            for (std::size_t i = 0; i < reached.size(); ++i)
                EXPECT_LT((reached[i].position - direct[i].position).length(), 1e-4)
                    << "mode " << mode << ", " << way.size() << " steps before, geometry " << i;
        }
    }
}

TEST(long_drag, notices_what_the_application_has_changed_without_a_word) {
    arm_on_truss with_new_value;
    with_new_value.pull(6, 1.0);
    // Written straight into the dimension, without set_value. The next step fails although the
    // hand is asked for the place where it already is, so the engine has to notice the new value
    // by itself.
    with_new_value.dimensions()[10].value *= 1.01;
    EXPECT_EQ(with_new_value.pull(1, 1.0), GRX_DRAG_FAILED);
    EXPECT_EQ(with_new_value.breach_after_solve(), "");

    arm_on_truss redrawn;
    // Set before the first pull, so that all steps run with this option. The joint is then moved
    // by hand, again without a call to the engine.
    redrawn.engine().set_option(GRX_OP_CACHE_FRUSTUM_OFF);
    redrawn.pull(6, 1.0);
    redrawn.truss[10]->position.x += 0.1;
    EXPECT_EQ(redrawn.pull(1, 1.0), GRX_DRAG_FAILED);
    EXPECT_EQ(redrawn.breach_after_solve(), "");
}

TEST(long_drag, follows_a_value_that_is_changed_on_the_way) {
    arm_on_truss drawing;
    // One of the last bars of the truss: its length shifts the end on which the arm stands,
    // although the drag itself moves only the arm.
    dimension &far_back = drawing.dimensions()[590];
    // The second round shows that the drag goes on properly after a change. The value ends at 1.01
    // * 1.01 = 1.0201 times the first one.
    for (int change = 0; change < 2; ++change) {
        drawing.pull(6, 1.0);
        // Here the change is made through set_value, and the step after it has to succeed, unlike
        // after a direct write to the value.
        drawing.set_value(far_back, 1.01 * far_back.value);
        EXPECT_EQ(drawing.pull(1, 1.0), GRX_DRAG_SUCCEEDED);
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }
}

TEST(long_drag, carries_a_set_as_exactly_at_last_as_at_first) {
    // Far from the origin, where neighbouring doubles are about 2e-12 apart. The limit of 1e-9
    // leaves room for a few hundred such roundings, but not for an error that grows with each of
    // the 300 steps.
    constexpr vector2 start{9000.0, 7000.0}, arm{20.0, 0.0};
    for (const geometry_type_code kind : {GRX_SET, GRX_SCALABLE_SET}) {
        for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE, GRX_RELAXATION_SOLVE}) {
            sketch drawing;
            geometry &near_end = drawing.point(start);
            geometry &far_end = drawing.point(start + arm);
            geometry &set = drawing.add_set(kind, {&near_end, &far_end});
            for (int step = 1; step <= 300; ++step) {
                const double angle = 0.1 * step;
                const vector2 shift{0.3 * step, std::sin(angle)};
                // The turn is about `start`, where the near end lies, so that end goes by the
                // shift alone. At the last step the angle is 30, almost five full turns, and the
                // shift in x is 90.
                drawing.drag(set, motion(shift, angle, start), GRX_DT_GENERAL, mode);
                ASSERT_EQ(drawing.last_drag_result(), GRX_DRAG_SUCCEEDED) << "step " << step;
                ASSERT_LT((near_end.position - start - shift).length(), 1e-9);
                // Compares the whole arm and not just its direction, so a scalable set that
                // changes its size on the way fails as well.
                ASSERT_LT((far_end.position - near_end.position - turned(arm, angle)).length(), 1e-9);
            }
        }
    }
}

} // namespace
} // namespace sketch_solver::test
