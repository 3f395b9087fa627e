// Whatever a caller gets wrong: it gets a refusal, its geometry stays as it is, and the instance goes on
// working.

#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <functional>
#include <limits>
#include <stdexcept>
#include <utility>

namespace sketch_solver::test {
namespace {

constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();
constexpr double infinity = std::numeric_limits<double>::infinity();

/// A point held from two fixed ones and a circle around it, all drawn a little off.
class bad_input : public testing::Test {
protected:
    // The hook is static and may hold references to locals of a test that has ended, so it goes
    // before closing can trigger callbacks. The drawing is checked after it has closed.
    ~bad_input() override {
        hook = nullptr;
        drawing.close();
        EXPECT_EQ(drawing.breach(), "");
    }

    // Copies the values, so a later comparison shows whether the engine moved something in
    // between.
    std::vector<figure> figures() { return {drawing.geometries().begin(), drawing.geometries().end()}; }

    void expect_to_solve() {
        EXPECT_EQ(engine.evaluate(), GRX_FULL_EVAL);
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");
        // (6.4, 4.8) is 8 from (0, 0), as 40.96 + 23.04 = 64, and 6 from (10, 0), as 12.96 + 23.04
        // = 36. The mirror solution lies below the line from a to b; c is drawn above it.
        EXPECT_NEAR((c.position - vector2{6.4, 4.8}).length(), 0.0, 1e-9);
    }

    // Callers pass local or temporary tables, so the engine has to keep the contents and not the
    // address.
    void use(const frustum_functions &table) { engine.register_frustum_functions(&table); }

    /// Asks for every change that takes one of these handles, and expects all to be refused.
    void expect_changes_refused(g_node *g, d_node *d, r_node *r) {
        const motion_matrix shift = motion({1, 0});
        const double *matrix = shift.data();
        const double direction[] = {1, 0};
        const int type = GRX_DT_GENERAL;
        // Starts as a success so that the refusal has to overwrite it.
        int result = GRX_DRAG_SUCCEEDED;

        // The other handles in these calls are good, so a refusal can come just from the one under
        // test.
        EXPECT_EQ(engine.add_d(&ac, g, c.handle), nullptr);
        EXPECT_EQ(engine.add_d3(&ac, a.handle, b.handle, g), nullptr);
        EXPECT_EQ(engine.add_d4(&ac, a.handle, b.handle, c.handle, g), nullptr);
        EXPECT_EQ(engine.add_r(&radius, g), nullptr);
        EXPECT_EQ(engine.evaluate(1, &g), GRX_NOT_EVAL);
        EXPECT_EQ(engine.re_evaluate(1, &g), GRX_NOT_EVAL);
        EXPECT_EQ(engine.move_and_evaluate(1, &g, &matrix, nullptr, nullptr, GRX_STANDARD_SOLVE),
                  GRX_M_AND_E_FAILED);
        EXPECT_EQ(engine.dynamic_evaluate(1, &g, &matrix, nullptr, &type, &result, GRX_DRAG_POSSIBLE,
                                          GRX_STANDARD_SOLVE),
                  GRX_NOT_EVAL);
        EXPECT_EQ(result, GRX_DRAG_FAILED);
        EXPECT_EQ(engine.check_type(GRX_DISTANCE, g, c.handle), GRX_CHECK_UNKNOWN);
        EXPECT_EQ(engine.check_directed(g, c.handle, direction), GRX_CHECK_UNKNOWN);
        EXPECT_EQ(engine.check_dimension(d, a.handle, c.handle), GRX_CHECK_UNKNOWN);
        EXPECT_EQ(engine.change_chirality(d, nullptr, nullptr), GRX_CHIRALITY_NO_CHANGE);
        // These calls return nothing. Whether they were ignored shows in the callers, which go on
        // to solve the drawing.
        engine.fix(g);
        engine.freeze(g);
        engine.changed_g(g, CHANGED_UNTIL_EVALUATE);
        engine.changed_d(d, CHANGED_UNTIL_EVALUATE);
        engine.changed_r(r, CHANGED_UNTIL_EVALUATE);
        engine.reset_g(g);
        engine.reset_d(d);
        engine.reset_r(r);
        // Erasing stands last: had it got through, the handles would be dead and the refusals
        // above would prove nothing.
        engine.erase_r(r);
        engine.erase_d(d);
        engine.erase_g(g);
    }

    void expect_unknown_handles(g_node *g, d_node *d, r_node *r) {
        const std::vector<figure> before = figures();
        // Callbacks are written down from here on, and the list has to be empty still when the
        // refusals are over.
        drawing.records_calls = true;
        expect_changes_refused(g, d, r);
        // Kept out of expect_changes_refused because changing a pointer is allowed from inside a
        // callback, where that function is used too.
        engine.change_g_pointer(g, nullptr);
        engine.change_d_pointer(d, nullptr);
        engine.change_r_pointer(r, nullptr);
        EXPECT_EQ(engine.status_g(g), G_UNKNOWN);
        EXPECT_EQ(engine.status_d(d), D_UNKNOWN);
        EXPECT_EQ(engine.status_r(r), D_UNKNOWN);
        EXPECT_EQ(engine.enquire_transform(g, nullptr, nullptr, nullptr, nullptr), 0);
        EXPECT_EQ(engine.get_d_of_g(g, 0, nullptr, nullptr), 0);
        EXPECT_EQ(engine.get_g_of_d(d, 0, nullptr, nullptr), 0);
        EXPECT_EQ(engine.get_g_of_r(r, nullptr, nullptr), 0);
        EXPECT_EQ(engine.application_pointer_g(g), nullptr);
        EXPECT_TRUE(drawing.calls.empty());
        EXPECT_EQ(figures(), before);
        // Comes after the check of the recorded calls, because solving calls back into the
        // application.
        expect_to_solve();
    }

    /// Makes `entry` run `hook` before it does its work.
    template <auto Entry>
    void intercept() {
        frustum_functions table = sketch::callbacks();
        table.*Entry = [](auto... arguments) {
            if (hook)
                hook();
            // Goes on to the ordinary callback of the sketch, so the hook adds to its work without
            // replacing it.
            return (sketch::callbacks().*Entry)(arguments...);
        };
        use(table);
    }
    // Static because the lambda above has no object through which to reach it.
    static inline std::function<void()> hook;

    sketch drawing;
    dimension_system &engine = drawing.engine();
    geometry &a = drawing.fix(drawing.point({0, 0}));
    geometry &b = drawing.fix(drawing.point({10, 0}));
    geometry &c = drawing.point({3, 6});
    geometry &ring = drawing.circle({3, 5}, 1);
    // With a and b 10 apart, 8 and 6 make a right angle at c. The drawn place (3, 6) meets neither
    // distance, so the first evaluation has something to move.
    dimension &ac = drawing.distance(a, c, 8);
    dimension &bc = drawing.distance(b, c, 6);
    dimension &centred = drawing.add(GRX_CONCENTRIC, {&ring, &c});
    dimension &radius = drawing.add(GRX_RADIUS, {&ring}, 2);
};

TEST_F(bad_input, null_handles) { expect_unknown_handles(nullptr, nullptr, nullptr); }

TEST_F(bad_input, handles_of_another_instance) {
    // Lives until the end of the test, so the foreign handles are valid ones that merely belong
    // elsewhere.
    sketch other;
    geometry &circle = other.circle({0, 0}, 1);
    dimension &gap = other.distance(circle, other.point({5, 0}), 2),
              &size = other.add(GRX_RADIUS, {&circle}, 2);
    expect_unknown_handles(circle.handle, gap.handle, size.radius_handle);
    // The attempts include erase_g with this handle, which must not reach the other instance
    // either.
    EXPECT_FALSE(circle.erased);
}

TEST_F(bad_input, handles_of_erased_nodes_stay_invalid_when_new_nodes_follow) {
    geometry &circle = drawing.circle({0, 0}, 1);
    dimension &gap = drawing.distance(circle, b, 2), &size = drawing.add(GRX_RADIUS, {&circle}, 2);
    // Takes the distance and the radius with it, so three handles go stale at once.
    drawing.erase(circle);
    EXPECT_TRUE(gap.erased && size.erased);

    // New nodes of the same kinds may be given the storage of the erased ones. The old handles
    // must be refused even then.
    geometry &successor = drawing.circle({0, 0}, 1);
    drawing.distance(successor, b, 2);
    drawing.add(GRX_RADIUS, {&successor}, 2);
    expect_unknown_handles(circle.handle, gap.handle, size.radius_handle);
}

TEST_F(bad_input, handles_of_the_wrong_class) {
    // All three are live handles of this very instance, passed as a class they do not have. An
    // address that is known to the instance is thus not enough to be accepted.
    expect_unknown_handles(reinterpret_cast<g_node *>(ac.handle),
                           reinterpret_cast<d_node *>(radius.radius_handle),
                           reinterpret_cast<r_node *>(c.handle));
}

TEST_F(bad_input, meaningless_arguments_of_a_solve) {
    const std::vector<figure> before = figures();
    // A negative count, a count without an array and a mode outside the enumeration, each with the
    // other arguments in order.
    EXPECT_EQ(engine.evaluate(-1, &c.handle), GRX_NOT_EVAL);
    EXPECT_EQ(engine.evaluate(1, nullptr), GRX_NOT_EVAL);
    EXPECT_EQ(engine.evaluate(0, nullptr, static_cast<solve_mode>(9)), GRX_NOT_EVAL);
    EXPECT_EQ(drawing.drag(c, motion({1, 0}), GRX_DT_OLD_GENERAL), GRX_NOT_EVAL);
    EXPECT_EQ(drawing.drag(c, motion({not_a_number, 0})), GRX_NOT_EVAL);
    EXPECT_EQ(drawing.drag(c, motion_matrix{}), GRX_NOT_EVAL);
    // The motion shifts nothing and the type suits a circle, so the refusal is due to the infinite
    // last argument.
    EXPECT_EQ(drawing.drag(ring, motion({}), GRX_DT_RADIUS, GRX_STANDARD_SOLVE, infinity), GRX_NOT_EVAL);
    EXPECT_EQ(drawing.move(c, motion({infinity, 0})), GRX_M_AND_E_FAILED);
    EXPECT_FALSE(engine.register_frustum_functions(nullptr));
    // Returns nothing, so the comparison of figures shows that it was ignored.
    engine.undo_evaluation(static_cast<undo_mode>(2));
    EXPECT_EQ(figures(), before);
    expect_to_solve();
}

TEST_F(bad_input, dimensions_that_do_not_fit_their_geometry) {
    geometry &line = drawing.line({0, 0}, {1, 0});
    // The cases include an end used twice, a kind the type cannot take, too few or too many ends,
    // and numbers outside the enumeration. SYMMETRIC on a, c and b, for instance, has three ends
    // but a point where the line should be.
    const std::pair<dimension_type_code, std::vector<geometry *>> cases[] = {
        {GRX_DISTANCE, {&c, &c}},
        {GRX_PARALLEL, {&c, &line}},
        {GRX_TANGENT, {&c, &ring}},
        {GRX_RADIUS, {&line}},
        {GRX_DISTANCE, {&ring}},
        {GRX_RADIUS, {&ring, &c}},
        {GRX_SYMMETRIC, {&a, &c}},
        {GRX_SYMMETRIC, {&a, &c, &b}},
        {GRX_DISTANCE, {&a, &c, &line}},
        {GRX_DISTANCE, {&a, &c, &b, &c}},
        {GRX_EQUAL_DISTANCE, {&c, &c, &a, &b}},
        {GRX_DISPLACEMENT, {&a, &c}},
        {static_cast<dimension_type_code>(-1), {&a, &c}},
        {static_cast<dimension_type_code>(99), {&a, &c}},
    };
    // The sketch hands back its record even for a refused dimension and marks it as erased, which
    // is what is tested.
    for (const auto &[type, ends] : cases)
        EXPECT_TRUE(drawing.add(type, ends, 1).erased) << "type " << type << " on " << ends.size();
    expect_to_solve();
}

TEST_F(bad_input, geometry_of_no_known_kind) {
    // Spline and hub are named codes, yet they are refused here just like the numbers outside the
    // enumeration.
    for (const int kind : {-1, int{GRX_SPLINE}, int{GRX_HUB}, 99})
        EXPECT_TRUE(drawing.add({static_cast<geometry_type_code>(kind)}).erased) << kind;
    expect_to_solve();
}

TEST_F(bad_input, geometry_without_an_application_pointer_takes_no_part) {
    frustum_functions table = sketch::callbacks();
    // The node below has a null application pointer, and its erasure is reported with that null.
    // The usual callback is called just when there is a record behind the pointer.
    table.erased_node = [](node_type type, void *node, void *application) {
        if (application)
            sketch::callbacks().erased_node(type, node, application);
    };
    use(table);
    g_node *const shapeless = engine.add_g(nullptr);
    ASSERT_NE(shapeless, nullptr);
    EXPECT_EQ(engine.add_d(&ac, shapeless, c.handle), nullptr);
    // Solved twice, so that a node without a shape can upset neither the first evaluation nor one
    // that follows it.
    for (int time = 0; time < 2; ++time)
        expect_to_solve();
    EXPECT_EQ(engine.application_pointer_g(shapeless), nullptr);
    // The handle is valid, so naming it is not an error as it is for an unknown handle, although
    // the node has nothing to solve.
    EXPECT_NE(engine.evaluate(1, &shapeless, GRX_MINIMUM_MOVE_SOLVE), GRX_NOT_EVAL);
    engine.erase_g(shapeless);
    expect_to_solve();
}

TEST_F(bad_input, numbers_that_are_not_finite_are_refused_when_added) {
    // Each number is refused while the item is being added, so the existing sketch still solves
    // afterwards.
    for (const double bad : {not_a_number, infinity, -infinity}) {
        EXPECT_TRUE(drawing.point({bad, 0}).erased);
        EXPECT_TRUE(drawing.line({0, 0}, {1, bad}).erased);
        EXPECT_TRUE(drawing.circle({0, 0}, bad).erased);
        EXPECT_TRUE(drawing.distance(a, c, bad).erased);
        EXPECT_TRUE(drawing.add(GRX_RADIUS, {&ring}, bad).erased);
    }
    expect_to_solve();
}

TEST_F(bad_input, numbers_that_stop_being_finite_move_nothing_and_solve_nothing_wrongly) {
    // Solving first makes the figures compared below those of a solved sketch.
    expect_to_solve();
    const std::function<void()> solves[] = {
        [&] { engine.re_evaluate(); },
        [&] { engine.evaluate(); },
        [&] { engine.evaluate(0, nullptr, GRX_RELAXATION_SOLVE); },
        [&] {
            drawing.drag(c, motion({1, 0}));
        },
        [&] {
            drawing.move(c, motion({1, 0}), GRX_MINIMUM_MOVE_SOLVE);
        },
    };
    // These are numbers the application holds and the engine reads when it solves, so they can go
    // bad after they were accepted.
    for (double *number : {&ac.value, &radius.value, &c.position.x, &ring.radius, &ring.position.y}) {
        for (const double bad : {not_a_number, infinity}) {
            for (const auto &solve : solves) {
                // Taken before the bad number goes in and compared after the good one is back: a
                // NaN is unequal even to itself, and the figure holding it would differ in any
                // case.
                const std::vector<figure> before = figures();
                const double good = std::exchange(*number, bad);
                solve();
                EXPECT_FALSE(drawing.is_solved());
                // A failed solve is acceptable here; a dimension reported as solved without
                // holding is not.
                EXPECT_EQ(drawing.breach_after_solve(), "");
                *number = good;
                EXPECT_EQ(figures(), before);
                // Shows that nothing of the bad number lingers in the instance before the next
                // turn.
                expect_to_solve();
            }
        }
    }
}

TEST_F(bad_input, signs_of_distances_and_radii_are_ignored) {
    ac.value = -8;
    radius.value = -2;
    // Here the drawn size is negative too, not just the wanted one; the solved radius still has to
    // come out as +2.
    ring.radius = -1;
    expect_to_solve();
    EXPECT_DOUBLE_EQ(ring.radius, 2);
}

TEST_F(bad_input, geometry_of_size_zero) {
    EXPECT_TRUE(drawing.line({0, 1}, {0, 0}).erased);
    // The heading of length 1e-200 is not zero, but its square, 1e-400, is below the smallest
    // double and becomes 0. Twin lies exactly on a, so the two points give no direction for their
    // distance of 3.
    geometry &line = drawing.line({0, 1}, {1e-200, 0}), &dot = drawing.circle({5, 5}, 0),
             &twin = drawing.point(a.position);
    drawing.add(GRX_COINCIDENT, {&c, &line});
    drawing.add(GRX_TANGENT, {&dot, &line});
    drawing.distance(a, twin, 3);
    drawing.set_value(radius, 0);
    engine.evaluate();
    EXPECT_EQ(drawing.breach_after_solve(), "");
    // The degenerate items must not pull the ordinary distance from a to c down with them.
    EXPECT_EQ(drawing.status(ac), D_SOLVED);
}

TEST_F(bad_input, a_missing_callback_is_reported_and_leaves_the_sketch_alone) {
    // Static so that the capture-free callback can write to it. It keeps the last name between
    // calls, but the four names differ, so a report that failed to come would show.
    static std::string reported;
    // Generic because the entries are members of different types; the label is the name the engine
    // is expected to report.
    const auto without = [&](auto entry, const char *label) {
        frustum_functions table = sketch::callbacks();
        table.*entry = nullptr;
        table.debug_message = [](debug_message_code, const char *, const char *name) { reported = name; };
        use(table);
        const std::vector<figure> before = figures();
        engine.evaluate();
        EXPECT_EQ(reported, label);
        EXPECT_FALSE(drawing.is_solved()) << label;
        // Holds for a missing transform as well: without a way to hand over a motion, the sketch
        // must not be called solved.
        EXPECT_EQ(figures(), before) << label;
    };
    without(&frustum_functions::point_point, "GRX_point_point");
    without(&frustum_functions::circle_radius, "GRX_circle_radius");
    without(&frustum_functions::dimension_value, "GRX_dimension_value");
    without(&frustum_functions::transform, "GRX_transform");

    // An empty table cannot describe geometry, so even adding is refused until the full one
    // returns.
    use({});
    EXPECT_TRUE(drawing.point({1, 1}).erased);
    EXPECT_TRUE(drawing.distance(a, ring, 1).erased);
    use(sketch::callbacks());
    expect_to_solve();
}

TEST_F(bad_input, a_missing_callback_can_be_registered_when_it_is_reported) {
    frustum_functions table = sketch::callbacks();
    table.point_point = nullptr;
    table.debug_message = [](debug_message_code, const char *, const char *) {
        const frustum_functions complete = sketch::callbacks();
        // Reaches the sketch through the current application pointer, having no capture. The table
        // is a local, and the evaluation that reported the gap must go on with its contents and
        // succeed.
        static_cast<sketch *>(current_application_pointer())->engine().register_frustum_functions(&complete);
    };
    use(table);
    expect_to_solve();
}

TEST_F(bad_input, changes_from_inside_a_callback_are_refused_and_enquiries_answered) {
    int calls = 0;
    hook = [&] {
        // Taking the hook out stops it from calling itself; it is put back at the end for the next
        // callback.
        const auto self = std::exchange(hook, nullptr); // An enquiry may call back in its turn.
        ++calls;
        expect_changes_refused(ring.handle, ac.handle, radius.radius_handle);
        EXPECT_EQ(engine.add_g(&c), nullptr);
        // Neither call returns anything. If one took effect, the evaluation under way could not
        // reach its usual result.
        engine.undo_evaluation(GRX_UNDO_TO_INITIAL);
        engine.reset(true);
        EXPECT_EQ(engine.status_g(a.handle), G_FIXED);
        // The three are the distances to a and b and the concentric ring; the radius hangs on the
        // ring.
        EXPECT_EQ(engine.get_d_of_g(c.handle, 0, nullptr, nullptr), 3);
        engine.enquire_transform(c.handle, nullptr, nullptr, nullptr, nullptr);
        engine.change_d_pointer(ac.handle, &bc);
        EXPECT_EQ(engine.application_pointer_d(ac.handle), &bc);
        // Put back at once, because the engine passes this pointer to the callbacks of the
        // distance.
        engine.change_d_pointer(ac.handle, &ac);
        hook = self;
    };
    const std::function<void()> installs[] = {[&] { intercept<&frustum_functions::point_point>(); },
                                              [&] { intercept<&frustum_functions::dimension_value>(); },
                                              [&] { intercept<&frustum_functions::transform>(); }};
    for (const auto &install : installs) {
        calls = 0;
        // Moves c off its solution, so that each evaluation has to send a transform and not just
        // read.
        c.position = {3, 6};
        install();
        expect_to_solve();
        // Without this the test would pass even if the hook had not run.
        EXPECT_GT(calls, 0);
    }
}

TEST_F(bad_input, erasing_from_inside_an_erasure_is_refused) {
    expect_to_solve();
    intercept<&frustum_functions::erased_node>();
    hook = [&] {
        expect_changes_refused(c.handle, ac.handle, radius.radius_handle);
        // During an erasure the enquiry answers with no geometry, whereas enquiries from a
        // callback of an evaluation are answered in full.
        EXPECT_EQ(engine.list_g_nodes(0, nullptr, nullptr), 0);
    };
    drawing.erase(ring);
    // The ring takes its concentric relation and its radius along; c was merely the other end and
    // stays.
    EXPECT_TRUE(centred.erased && radius.erased && !c.erased);
    expect_to_solve();
    // Closes while the hook is still in place, so the refusals are tested during the final erasure
    // too. The destructor of the fixture calls close again.
    drawing.close();
}

TEST_F(bad_input, a_callback_may_solve_another_sketch) {
    intercept<&frustum_functions::transform>();
    hook = [&] {
        // Has its own callbacks without the hook, so its transforms do not lead back here.
        sketch other(1e-3, 10);
        geometry &end = other.point({1, 0});
        other.distance(other.fix(other.point({0, 0})), end, 2);
        other.engine().evaluate();
        // The point keeps its direction from the fixed one and goes from (1, 0) to (2, 0).
        EXPECT_NEAR(end.position.x, 2, 1e-9);
        // The inner evaluation has set the pointer to its own sketch and must restore the outer
        // one when it ends. Outside all evaluations it is null.
        EXPECT_EQ(current_application_pointer(), &drawing);
    };
    expect_to_solve();
    EXPECT_EQ(current_application_pointer(), nullptr);
}

TEST_F(bad_input, an_exception_from_a_callback_passes_and_leaves_a_working_instance) {
    // Turns the polling of the abort callback on, which adds more places to throw from.
    engine.set_option(GRX_OP_ABORT_ON);
    frustum_functions table = sketch::callbacks();
    // The comma runs the hook first and then yields 0, the answer for going on.
    table.abort = [] { return hook(), 0; };
    table.dimension_value = [](void *d) { return hook(), sketch::callbacks().dimension_value(d); };
    table.transform = [](const double *matrix, void *g) { hook(), sketch::callbacks().transform(matrix, g); };
    use(table);

    // Throw from each of these callbacks in turn, until an evaluation needs no more of them.
    for (int countdown = 1, fatal_call = 1; countdown <= 0 || fatal_call == 1; ++fatal_call) {
        c.position = {3, 6};
        // Counts down to the callback that throws. A count still above 0 after an evaluation means
        // it needed fewer callbacks than that, and this ends the loop; the test for 1 lets the
        // first turn in.
        countdown = fatal_call;
        hook = [&] {
            if (--countdown == 0)
                throw std::runtime_error("from the application");
        };
        try {
            engine.evaluate();
        } catch (const std::runtime_error &) {
        }
        // An empty function and not null, because the callbacks of this table call the hook
        // without looking whether there is one.
        hook = [] {};
        expect_to_solve();
    }
}

TEST(search, sorts_within_its_list_when_a_place_goes_missing) {
    // A negative count switches the throwing off, since counting further down does not meet 0.
    static int readings_left = -1;
    frustum_functions table = sketch::callbacks();
    table.point_point = [](vector2 *place, void *g) {
        // Compares before it counts down: with 2, two readings succeed and the third throws.
        if (readings_left-- == 0)
            throw std::runtime_error("from the application");
        sketch::callbacks().point_point(place, g);
    };
    int exceptions = 0;
    // Goes on as long as each run so far has thrown, so it ends with the first search that needs
    // no more readings than it is granted.
    for (int readings = 0; readings == exceptions; ++readings) {
        // A drag leaves the points in the order of their age; the search sorts them from right to left.
        sketch drawing;
        drawing.engine().register_frustum_functions(&table);
        // With the cache off, the search has to ask the application for places and so meets the
        // exception.
        drawing.engine().set_option(GRX_OP_CACHE_FRUSTUM_OFF);
        geometry &right = drawing.point({3, 0});
        drawing.point({2, 0});
        drawing.point({1, 0});
        drawing.drag(right, motion({1, 0}));
        // Set after the drag, so that the readings of the drag are not counted.
        readings_left = readings;
        try {
            drawing.engine().deduce_constraints0(1e-3, 1e-3, GRX_COINCIDENT);
        } catch (const std::runtime_error &) {
            ++exceptions;
        }
        // Switched off before the drawing is destroyed and the next one is built, where an
        // exception would not be caught.
        readings_left = -1;
    }
    EXPECT_GT(exceptions, 0);
}

TEST_F(bad_input, an_abort_at_any_poll_moves_nothing) {
    static int polls_left = 0;
    engine.set_option(GRX_OP_ABORT_ON);
    frustum_functions table = sketch::callbacks();
    // Says yes exactly once, at the poll whose index is the starting count, and no before and
    // after it.
    table.abort = [] { return int{polls_left-- == 0}; };
    use(table);

    int aborts = 0;
    // Aborts at the first poll, then at the second, and so on, until an evaluation ends before its
    // turn to abort comes.
    for (;; ++aborts) {
        c.position = {3, 6};
        // Taken after c is put back off its solution, so an aborted evaluation that had already
        // moved something would show.
        const std::vector<figure> before = figures();
        polls_left = aborts;
        if (engine.evaluate() != GRX_EVAL_ABORTED)
            break;
        EXPECT_EQ(engine.last_evaluation_type(), GRX_EVAL_ABORTED);
        EXPECT_EQ(figures(), before);
        // The count is below 0 by now, so this evaluation runs to its end on the same instance.
        expect_to_solve();
    }
    // Makes sure that the evaluation polls at several points, at least three, and not just on
    // entry.
    EXPECT_GT(aborts, 2);
}

} // namespace
} // namespace sketch_solver::test
