// Moves what is selected by one motion, in every sketch file of points, lines, circles and ellipses, with its
// values and as it was before anybody gave them.

#include "tests/dragging/sketch_files.h"
#include "tests/support/large_sketches.h"
#include "tests/support/measures.h"

namespace sketch_solver::test {
namespace {

// Each drawing goes through all four modes in turn, so whatever a mode moves has to be undone
// before the next one starts.
constexpr std::array modes{GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE, GRX_RELAXATION_SOLVE,
                           GRX_WEIGHTED_STANDARD_SOLVE};
constexpr vector2 shift{3.0, 2.0};

// Erased geometries are copied too, so that an index means the same in the copy and in the
// drawing.
std::vector<figure> figures_of(sketch &drawing) {
    return {drawing.geometries().begin(), drawing.geometries().end()};
}

std::vector<figure> shifted(std::vector<figure> figures) {
    for (figure &each : figures)
        each.position += shift;
    return figures;
}

/// The first that lies elsewhere, in words.
std::string misplaced(sketch &drawing, const std::vector<figure> &expected, double tolerance) {
    // Figures and geometries are matched by index alone, so `expected` must come from this same
    // drawing, with no geometry added before it or taken out since. Erased ones keep their index
    // and are passed over.
    for (std::size_t i = 0; i < expected.size(); ++i)
        if (const geometry &g = drawing.geometries()[i]; !g.erased)
            if (const double off = difference(g, expected[i]); !(off <= tolerance))
                return g.name + " is off by " + std::to_string(off);
    return {};
}

// Every selected geometry is given the same motion: the list holds one pointer per node, and all
// of them point at the numbers of `by`. The engine thus gets a separate matrix entry for each node
// even though the selection is meant to move as one.
m_and_e_result move(sketch &drawing, const std::vector<geometry *> &selected, solve_mode mode,
                    const motion_matrix &by = motion(shift)) {
    std::vector<g_node *> nodes;
    for (const geometry *g : selected)
        nodes.push_back(g->handle);
    const std::vector<const double *> matrices(nodes.size(), by.data());
    return drawing.engine().move_and_evaluate(static_cast<int>(nodes.size()), nodes.data(), matrices.data(),
                                              nullptr, nullptr, mode);
}

// Members of a set rule a sketch out, as does any kind of geometry beyond the four named. Erased
// geometries do not count, but an equal-parameter dimension does even if it is erased.
bool is_plain(sketch &drawing) {
    return std::ranges::none_of(drawing.dimensions(),
                                [](const dimension &d) { return d.type == GRX_EQUAL_PARAMETER; }) &&
           std::ranges::all_of(drawing.geometries(), [](const geometry &g) {
               return g.erased || ((g.kind == GRX_POINT || g.kind == GRX_LINE || g.kind == GRX_CIRCLE ||
                                    g.kind == GRX_ELLIPSE) &&
                                   !g.set);
           });
}

/// Calls `test(drawing)` for every one that is solved.
template <class Test>
void for_each_plain_drawing(Test test) {
    for (const std::filesystem::path &file : sketch_files()) {
        std::istringstream text = read_sketch(file, true);
        sketch_runner runner(text);
        // `run()` hands back a failure if there is one, so a file whose own statements fail is
        // passed over here without failing the test.
        if (runner.run() || !is_plain(runner.drawing()))
            continue;
        sketch &drawing = runner.drawing();
        // The pass with values has to come first, because the other erases them from the same
        // drawing. The second pass also starts from whatever the first call of `test` has left
        // behind.
        for (const bool has_values : {true, false}) {
            if (!has_values)
                for (dimension &d : drawing.dimensions())
                    if (!d.erased && d.has_value())
                        drawing.erase(d);
            SCOPED_TRACE(file.string() + (has_values ? "" : " without values"));
            // The last evaluation may be out of date once dimensions are erased, and `is_solved()`
            // is asked right after it.
            drawing.engine().evaluate();
            if (drawing.is_solved())
                test(drawing);
        }
    }
}

TEST(move, of_everything_keeps_its_shape_and_is_undone_as_one) {
    for_each_plain_drawing([](sketch &drawing) {
        std::vector<geometry *> all;
        for (geometry &g : drawing.geometries()) {
            if (g.erased)
                continue;
            // Anything frozen or fixed would stay where it is, while the check below expects every
            // geometry to be shifted. The status is read from the last evaluation, which is why
            // another one follows the loop.
            if (drawing.status(g) == G_FROZEN)
                drawing.freeze(g);
            if (g.fixed_at)
                drawing.fix(g);
            all.push_back(&g);
        }
        drawing.engine().evaluate();
        if (!drawing.is_solved())
            return;
        for (const solve_mode mode : modes) {
            // Taken anew for each mode, so that what little an undo may leave over does not add up
            // from one mode to the next.
            const std::vector<figure> before = figures_of(drawing);
            const double rounding = drawing.tolerance();
            EXPECT_NE(move(drawing, all, mode), GRX_M_AND_E_FAILED) << mode;
            EXPECT_EQ(misplaced(drawing, shifted(before), rounding), "") << mode;
            // One step back must undo the whole move, however many geometries were in it. The
            // bound is a thousand times tighter than for the move, since the old places are to be
            // restored and not merely solved for again.
            drawing.undo(GRX_UNDO_TO_PREVIOUS);
            EXPECT_EQ(misplaced(drawing, before, 1e-3 * rounding), "") << mode << ", undone";
        }
    });
}

TEST(move, takes_a_point_to_where_a_drag_can_take_it) {
    for_each_plain_drawing([](sketch &drawing) {
        // The first point that still has freedom will do; a drawing without one has nothing to
        // show here.
        const auto loose = std::ranges::find_if(drawing.geometries(), [&](const geometry &g) {
            return !g.erased && g.kind == GRX_POINT && drawing.status(g) == G_UNDER_DEFINED;
        });
        if (loose == drawing.geometries().end())
            return;
        // Worked out once for all modes, which holds only because each drag and each move below is
        // undone to the initial state.
        const vector2 target = loose->position + shift;
        const auto is_there = [&] { return (loose->position - target).length() <= drawing.tolerance(); };
        for (const solve_mode mode : modes) {
            // The drag serves as the yardstick: it shows whether the target can be reached in this
            // mode, and is undone so that the move starts from the same place.
            drawing.drag(*loose, motion(shift), GRX_DT_GENERAL, mode);
            const bool is_possible = is_there();
            drawing.undo(GRX_UNDO_TO_INITIAL);
            move(drawing, {&*loose}, mode);
            // Fails only where the drag arrived and the move did not. A move that gets there when
            // the drag could not is welcome.
            EXPECT_TRUE(is_there() || !is_possible) << loose->name << ' ' << mode;
            drawing.undo(GRX_UNDO_TO_INITIAL);
        }
    });
}

/// Who selects many edges one by one leaves out the corners, and no point of an edge can be pulled.
TEST(move, takes_many_edges_along_without_their_corners) {
    sketch drawing;
    draw_staircase(drawing, 20);
    std::vector<geometry *> edges;
    for (geometry &g : drawing.geometries()) {
        if (g.fixed_at)
            drawing.fix(g);
        if (g.kind == GRX_LINE)
            edges.push_back(&g);
    }
    drawing.engine().evaluate();
    const std::vector<figure> before = figures_of(drawing);
    EXPECT_NE(move(drawing, edges, GRX_STANDARD_SOLVE), GRX_M_AND_E_FAILED);
    // The comparison covers every geometry, so the corners that were not selected must have come
    // along by the same shift.
    EXPECT_EQ(misplaced(drawing, shifted(before), drawing.tolerance()), "");
}

/// Also where both are so small that they are solved together.
TEST(move, turns_a_free_bar_beside_a_level_one) {
    for (const int more_points : {0, 8}) {
        sketch drawing;
        std::vector<geometry *> selected;
        // Each bar adds its line, its start and its end, in that order. The first bar is therefore
        // at 0 to 2 in `selected` and the second at 3 to 5.
        const auto draw_bar = [&](vector2 start) {
            geometry &line = drawing.line(start, {1.0, 0.0});
            geometry &from = drawing.point(start), &to = drawing.point(start + vector2{4.0, 0.0});
            drawing.add(GRX_COINCIDENT, {&from, &line});
            drawing.add(GRX_COINCIDENT, {&to, &line});
            drawing.distance(from, to, 4.0);
            selected.insert(selected.end(), {&line, &from, &to});
        };
        draw_bar({0.0, 0.0});
        draw_bar({6.0, 0.0});
        // Only the first bar is tied to the fixed level line, so it can be carried about but not
        // turned. The second has no such tie.
        drawing.add(GRX_PARALLEL, {selected[0], &drawing.fix(drawing.line({}, {1.0, 0.0}))});
        // Point number i lies 1 + i above the start of the first bar, at just the distance asked
        // for, so the extra points enlarge the sketch without pulling anything out of place.
        for (int i = 0; i < more_points; ++i)
            drawing.distance(*selected[1], drawing.point({0.0, 1.0 + i}), 1.0 + i);
        drawing.engine().evaluate();

        constexpr double quarter = std::numbers::pi / 2.0;
        // A quarter turn to the left about (5, 0).
        move(drawing, selected, GRX_STANDARD_SOLVE, motion({}, quarter, {5.0, 0.0}));
        EXPECT_TRUE(drawing.is_solved());
        // The middle of the first was 3 to the left, and ends 3 below.
        EXPECT_LE((selected[1]->position - vector2{3.0, -3.0}).length(), drawing.tolerance());
        EXPECT_LE((selected[2]->position - vector2{7.0, -3.0}).length(), drawing.tolerance());
        // The second bar takes the full turn: its start was 1 to the right of the centre and ends
        // 1 above it, its end was 5 to the right and ends 5 above.
        EXPECT_LE((selected[4]->position - vector2{5.0, 1.0}).length(), drawing.tolerance());
        EXPECT_LE((selected[5]->position - vector2{5.0, 5.0}).length(), drawing.tolerance());
    }
}

/// A derived curve goes where its points do, and keeps nothing from moving as one.
TEST(move, turns_a_sketch_with_a_derived_curve_upside_down) {
    std::istringstream text(R"(
line V 0 0 0 1 fixed
line edge 0 80 0 -1
circle wheel 20 20 20
parallel edge V
tangent edge wheel
point A 0 80
point B 20 90
point C 40 70
point D 50 90
coincident A edge
bezier barb 0 80 20 90 40 70 50 90
dependence barb A 0
dependence barb B 1
dependence barb C 2
dependence barb D 3
evaluate
)");
    sketch_runner runner(text);
    ASSERT_FALSE(runner.run());
    sketch &drawing = runner.drawing();
    const std::vector<figure> before = figures_of(drawing);
    std::vector<geometry *> selected;
    for (geometry &g : drawing.geometries())
        if (!g.fixed_at)
            selected.push_back(&g);
    // A half turn leaves `edge` parallel to the fixed line V, so nothing hinders the motion
    // although V itself is not selected.
    move(drawing, selected, GRX_STANDARD_SOLVE, motion({}, std::numbers::pi));
    for (std::size_t i = 0; i < before.size(); ++i)
        if (before[i].kind == GRX_POINT || before[i].kind == GRX_CIRCLE) {
            // A half turn about the origin takes each place to its negative, so old and new add up
            // to nothing: A goes from (0, 80) to (0, -80).
            EXPECT_LE((drawing.geometries()[i].position + before[i].position).length(), drawing.tolerance());
        }
}

} // namespace
} // namespace sketch_solver::test
