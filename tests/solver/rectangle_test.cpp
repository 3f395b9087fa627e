// A rectangle, from opening the model to closing it.

#include "solver/QEBQZConstraintManager.h"
#include "tests/solver/host_sketch.h"

#include <algorithm>
#include <string>

namespace sketch_solver::testing_host {
namespace {

// The corners run counterclockwise from the origin and side i runs from corner i to the next, so
// this fits only a rectangle with corner 0 at the origin and side 0 along the x axis.
void expect_rectangle(const QEBQZCartesianPointH (&corners)[4], const QEBQZLineBdH (&sides)[4], double width,
                      double height) {
    const QEBQZMathPoint expected[4] = {{0, 0}, {width, 0}, {width, height}, {0, height}};
    // Corner 0 carries the reference, so the solver may not move it at all and the tolerance is
    // zero.
    EXPECT_TRUE(is_near(corners[0]->GetPoint(), expected[0], 0.0));
    for (int i = 0; i < 4; ++i) {
        SCOPED_TRACE(i);
        EXPECT_TRUE(is_near(corners[i]->GetPoint(), expected[i]));
        EXPECT_TRUE(is_near(sides[i]->GetBegin(), expected[i], 1e-5));
        // The remainder closes the loop: side 3 ends at corner 0.
        EXPECT_TRUE(is_near(sides[i]->GetEnd(), expected[(i + 1) % 4], 1e-5));
        EXPECT_EQ(sides[i]->GetSense(), 1);
        EXPECT_EQ(corners[i]->GetDiagnostic(), WellDefined);
        EXPECT_EQ(sides[i]->GetDiagnostic(), WellDefined);
    }
}

// This test spells out the host's calls without the fixture: create geometry, constrain it, solve
// and change it through an editor, close the model.
TEST(host_program, draws_solves_and_widens_a_rectangle) {
    QEBQZModelH model = QEBQZOpenModel(1500, 1500, nullptr);

    // Drawn askew on purpose: corner 1 starts at (90, 5) and has to reach (100, 0), so a solve
    // that does nothing fails.
    const double corner[4][2] = {{0, 0}, {90, 5}, {95, 60}, {4, 55}};
    QEBQZCartesianPointH p[4];
    for (int i = 0; i < 4; ++i) {
        p[i].Create(model);
        p[i]->SetPointData(corner[i]);
    }

    QEBQZLineBdH side[4]; // bottom, right, top, left
    for (int i = 0; i < 4; ++i) {
        side[i].Create(model);
        // The side receives coordinates, not the points themselves. What ties it to its corners
        // are the limits created below.
        side[i]->SetEndPoints(p[i]->GetPoint(), p[(i + 1) % 4]->GetPoint());
    }

    // Dimensions pass the address of their value; relations without a value leave it null.
    auto constrain = [&](const QEBQZElementH &a, const QEBQZElementH &b, int type, double *value = nullptr) {
        return QEBQZConstraintFactory::Create(model, a, b, NULL_handler, QEB2DCstType(type), value, nullptr,
                                              nullptr);
    };
    for (int i = 0; i < 4; ++i) {
        // Two limits for each side make eight, and each corner ends one side and starts the next.
        constrain(side[i], p[i], 104);           // the side starts at this corner
        constrain(side[i], p[(i + 1) % 4], 105); // and ends at the next one
    }

    QEBQZAxisH axis(model->GetAbsoluteAxis());
    double width = 100, height = 50;
    constrain(p[0], NULL_handler, 11); // reference: corner 0 stays where it is
    constrain(side[0], axis->GetHorizontal(), 5);
    constrain(side[0], side[1], 6);
    constrain(side[0], side[2], 5);
    constrain(side[1], side[3], 5);
    QEBQZConstraintH w = constrain(p[0], p[1], 1, &width);
    QEBQZConstraintH h = constrain(p[1], p[2], 1, &height);

    {
        // The block ends the editor's life before the model is closed below.
        QEBQZEditor editor(model);
        QEBListValQEBQZGeometryH none;
        HRESULT solved = editor.Evaluate(none, 0, QEB2DSolvingMode(0));
        EXPECT_EQ(solved, S_OK);
        expect_rectangle(p, side, 100, 50);
        // Modify takes the new value through a pointer, so the variable is set first. Corner 0 is
        // held, so the right side moves out by 20 and the height stays.
        width = 120;
        HRESULT changed = editor.Modify(w, &width, 0, QEB2DSolvingMode(0));
        EXPECT_EQ(changed, S_OK);
        expect_rectangle(p, side, 120, 50);
        EXPECT_EQ(h->GetValue(), 50);
    }
    QEBQZCloseModel(model);
    // Closing also clears the caller's model handle, while handles to elements, such as p[0],
    // remain and report that their element is erased.
    EXPECT_TRUE(model.IsNull());
    EXPECT_TRUE(p[0].Erased());
}

// Holds the same rectangle as the test above, drawn through the fixture's helpers, with a log of
// the engine's callbacks for tests that ask in which order things happen or whether they happen at
// all.
class rectangle : public host_sketch {
protected:
    void draw() {
        const double drawn[4][2] = {{0, 0}, {90, 5}, {95, 60}, {4, 55}};
        for (int i = 0; i < 4; ++i)
            corners[i] = point(drawn[i][0], drawn[i][1]);
        for (int i = 0; i < 4; ++i)
            sides[i] = line(corners[i]->GetPoint(), corners[(i + 1) % 4]->GetPoint());
        for (int i = 0; i < 4; ++i)
            limited(sides[i], corners[i], corners[(i + 1) % 4]);
        // The relations follow the corners, sides and limits; the test of the engine's order
        // spells out this sequence, so a change here changes the string expected there.
        reference = relate(Reference, corners[0]);
        relate(Parallelism, sides[0], horizontal());
        relate(Perpendicularity, sides[0], sides[1]);
        relate(Parallelism, sides[0], sides[2]);
        relate(Parallelism, sides[1], sides[3]);
        width = dimension(Distance, 100, corners[0], corners[1]);
        dimension(Distance, 50, corners[1], corners[2]);
    }

    /// From now on `calls` gets a letter for each geometry (g) and dimension (d) that the engine adds, each
    /// point that it reads (r), each motion (t) and each status (G, D) that it reports.
    void trace_engine() {
        editor();
        // The log and the list are static and outlive a test, so they are emptied before each
        // trace.
        calls.clear();
        moved.clear();
        QEBQZConstraintManager::FillCallbacks(real);
        // The table starts as a copy of the host's own callbacks, so entries that are not replaced
        // below work as before.
        frustum_functions table = real;
        // The comma operator logs first and then returns what the real callback returns, so the
        // engine gets the same answer as without the trace.
        table.g_identify = [](void *g) { return calls += 'g', real.g_identify(g); };
        table.dimension_type = [](void *d) { return calls += 'd', real.dimension_type(d); };
        table.point_point = [](vector2 *place, void *g) { calls += 'r', real.point_point(place, g); };
        table.transform = [](const double *matrix, void *g) {
            calls += 't';
            // The pointer that the engine hands back is the host's element, which lets a test
            // compare this list with Get() of the handles.
            moved.push_back(g);
            real.transform(matrix, g);
        };
        // The two status callbacks log without forwarding, so elements do not hear of statuses
        // while the trace is on. Tests that trace ask the engine itself or look at the log, not at
        // GetDiagnostic.
        table.g_status = [](g_status_code, g_status_code, void *) { calls += 'G'; };
        table.d_status = [](d_status_code, d_status_code, void *) { calls += 'D'; };
        engine().register_frustum_functions(&table);
    }
    dimension_system &engine() { return *model->GetConstraintManager()->GetEngine(); }

    // Static because the callbacks are lambdas without captures, which can become plain function
    // pointers but cannot reach a fixture object.
    static inline frustum_functions real;
    static inline std::string calls;
    static inline std::vector<void *> moved;
    QEBQZCartesianPointH corners[4];
    QEBQZLineBdH sides[4];
    QEBQZConstraintH reference, width;
};

TEST_F(rectangle, has_diagnostics_only_where_the_engine_has_nodes) {
    EXPECT_EQ(members_of(model).size(), 6U);
    draw();
    // Drawing adds 27 elements to the 6 of an empty model: 4 corners, 4 sides, the 4 supports of
    // the sides, 8 limits, the reference, 4 relations and 2 dimensions.
    EXPECT_EQ(members_of(model).size(), 33U);
    EXPECT_EQ(corners[1]->GetDiagnostic(), UnderDefined);
    // Before the first solve the reference alone counts as well defined.
    for (const QEBQZElementH &constraint : members_of(model, QEBQZConstraint_Type))
        EXPECT_EQ(constraint->GetDiagnostic(), constraint == reference ? WellDefined : NotSolved);

    ASSERT_EQ(solve(), S_OK);
    int with_node = 0;
    for (const QEBQZElementH &element : members_of(model)) {
        with_node += element->HasNode();
        EXPECT_EQ(element->GetDiagnostic(), element->HasNode() ? WellDefined : UnderDefined);
    }
    EXPECT_EQ(with_node, 26);
    // Starts with a flag set, so that the zero below proves that the call has written to it.
    unsigned long freedoms = FREE_POSITION;
    EXPECT_EQ(corners[1]->GetUnderDefinedStatus(&freedoms), S_FALSE);
    EXPECT_EQ(freedoms, 0U);
}

TEST_F(rectangle, comes_out_the_same_when_drawn_under_an_open_editor_and_changed_incrementally) {
    // Opening the editor before drawing makes every element arrive while the editor is already
    // there, unlike in the other tests of this fixture.
    editor();
    draw();
    ASSERT_EQ(solve(), S_OK);
    expect_rectangle(corners, sides, 100, 50);
    // One change widens the rectangle from 100 and the next narrows it to less than a third of
    // that.
    for (const double wanted : {120.0, 30.0}) {
        ASSERT_EQ(change(width, wanted, 1), S_OK);
        expect_rectangle(corners, sides, wanted, 50);
    }
}

TEST_F(rectangle, enters_the_engine_in_the_order_in_which_it_was_drawn) {
    draw();
    trace_engine();
    ASSERT_EQ(solve(), S_OK);

    // Reads of points are dropped because their number and place are not part of the order under
    // test.
    std::erase(calls, 'r');
    // The axis, corners and sides, their limits, the reference, the rest. Fixing reports a status at once.
    const std::string building =
        "gGgGgG" + std::string(8, 'g') + std::string(8, 'd') + "G" + std::string(6, 'd');
    ASSERT_EQ(calls.substr(0, building.size()), building);
    // With the building phase cut off, the searches below see only what the solve itself reports.
    calls.erase(0, building.size());
    // All motions come before any status of a geometry, and those before any status of a
    // dimension. Without a single motion rfind gives npos, the largest value, and the check fails.
    EXPECT_LT(calls.rfind('t'), calls.find('G'));
    EXPECT_LT(calls.rfind('G'), calls.find('D'));
    const std::vector<void *> loose{corners[1].Get(), corners[2].Get(), corners[3].Get(), sides[0].Get(),
                                    sides[1].Get(),   sides[2].Get(),   sides[3].Get()};
    // Every geometry that is not fixed is moved exactly once, in any order. Corner 0 is missing
    // from the list because the reference holds it.
    EXPECT_TRUE(std::ranges::is_permutation(moved, loose));

    int fixed = 0;
    for (const QEBQZElementH &geometry : members_of(model, QEBQZGeometry_Type))
        fixed += engine().status_g(static_cast<g_node *>(geometry->GetNode())) == G_FIXED;
    // The three geometries of the axis and corner 0.
    EXPECT_EQ(fixed, 4);
}

TEST_F(rectangle, is_not_solved_again_while_nothing_changes) {
    draw();
    ASSERT_EQ(solve(), S_OK);
    const unsigned long stamp = model->GetTimeStamp();
    EXPECT_NE(stamp, 0U);

    // The trace starts after the first solve, so the log holds only what the repeated calls cause.
    trace_engine();
    EXPECT_EQ(solve(), S_OK);
    EXPECT_EQ(change(width, 100), S_FALSE);
    // Reads are not filtered out here: the engine may not even ask for a point.
    EXPECT_EQ(calls, "");
    EXPECT_EQ(model->GetTimeStamp(), stamp);
}

TEST_F(rectangle, tells_the_host_once_and_leaves_the_events_on_the_elements) {
    using enum QEBQZEventType;
    int notices = 0;
    watch(model);
    draw();
    // Set after drawing, so the count starts with the solve.
    on_notice = [&](const QEBQZElementH &element) {
        ++notices;
        EXPECT_EQ(element, model);
    };
    ASSERT_EQ(solve(), S_OK);
    EXPECT_EQ(notices, 1);

    for (int i = 0; i < 4; ++i) {
        // Corner 0 is fixed and gets a new diagnostic only, while the others have moved as well.
        EXPECT_EQ(corners[i]->GetEvent(), i == 0 ? DiagnosticChanged : DiagnosticAndModified);
        EXPECT_EQ(sides[i]->GetEvent(), DiagnosticAndModified);
        // A support moves with its side but has no change of diagnostic to report.
        EXPECT_EQ(sides[i]->GetSupport()->GetEvent(), Modified);
    }
    for (const QEBQZElementH &constraint : members_of(model, QEBQZConstraint_Type))
        EXPECT_EQ(constraint->GetEvent(), constraint == reference ? None : DiagnosticAndModified);

    // A solve that finds nothing to do still sends its one notice.
    solve();
    EXPECT_EQ(notices, 2);
    change(width, 120);
    EXPECT_EQ(notices, 3);
}

TEST_F(rectangle, balances_its_freedoms) {
    draw();
    int freedoms = 0, constrained = 0, rigid = -1;
    ASSERT_EQ(editor().GetConstraintBalance(freedoms, constrained, rigid), S_OK);
    // Three loose corners and four lines with two freedoms each: 6 + 8 = 14. Corner 0 has none
    // left.
    EXPECT_EQ(freedoms, 14);
    // Eight limits, four relations and two distances take one freedom each: 8 + 4 + 2 = 14.
    EXPECT_EQ(constrained, 14);
}

} // namespace
} // namespace sketch_solver::testing_host
