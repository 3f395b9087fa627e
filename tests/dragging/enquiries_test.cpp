/*
 * Compares what the engine answers about a sketch with what the sketch itself records. Three of
 * the tests go through the sketch files by one helper, which runs and evaluates a file before
 * handing its drawing on; the other draws a wheel of its own. Listing answers are compared as
 * multisets of application pointers, so their order is free, but an entry listed twice is an
 * error. The structure is compared both before and after a drag, and trial checks of dimensions
 * must cause no calls to the application.
 */
#include "tests/dragging/sketch_files.h"
#include "tests/support/measures.h"
#include "tests/support/random_construction.h"

#include <set>

namespace sketch_solver::test {
namespace {

/// All that a listing enquiry answers, by application pointers. `ask(size, applications)` makes the call.
template <class Ask>
std::multiset<void *> answer_of(Ask ask) {
    // The first call offers no room and only learns the count. The second must fill exactly that
    // many places and give the same count again.
    std::vector<void *> found(static_cast<std::size_t>(ask(0, nullptr)));
    EXPECT_EQ(ask(static_cast<int>(found.size()), found.data()), static_cast<int>(found.size()));
    return {found.begin(), found.end()};
}

// The set drops a geometry that a dimension names twice, as an equal distance from one shared
// point does, because the engine is to list it once. The result is a multiset only to be
// comparable with answer_of.
std::multiset<void *> geometries_of(const dimension &d) {
    std::set<void *> named(d.ends.begin(), d.ends.end());
    // Only a distance between two positions is measured in a direction.
    if (d.direction_line && d.ends[0]->kind != GRX_LINE && d.ends[1]->kind != GRX_LINE)
        named.insert(const_cast<geometry *>(d.direction_line));
    return {named.begin(), named.end()};
}

// Derives the expected answers from the drawing alone, first by dimension and then by geometry.
// Erased entries are passed over while collecting, so an engine that still lists one fails the
// comparison.
void expect_structure_as_drawn(sketch &drawing) {
    const dimension_system &engine = drawing.engine();
    std::multiset<void *> geometries, dimensions, radii;
    std::map<void *, std::multiset<void *>> dimensions_on, radii_on;
    for (dimension &d : drawing.dimensions()) {
        if (d.erased)
            continue;
        (d.is_radius() ? radii : dimensions).insert(&d);
        // Fills the maps from geometry to dimension which the loop over the geometries reads, so
        // this loop has to be finished first.
        for (void *end : geometries_of(d))
            (d.is_radius() ? radii_on : dimensions_on)[end].insert(&d);
        EXPECT_EQ(answer_of([&](int size, void **out) {
                      return d.is_radius() ? engine.get_g_of_r(d.radius_handle, nullptr, out)
                                           : engine.get_g_of_d(d.handle, size, nullptr, out);
                  }),
                  geometries_of(d))
            << d.name;
    }
    for (geometry &g : drawing.geometries()) {
        if (g.erased)
            continue;
        geometries.insert(&g);
        // Two geometries are neighbours if they share a dimension other than a radius, or if one
        // is the set, parent, defining geometry or a recipe point of the other. A set collects
        // them, since one neighbour can be reached in several of these ways.
        std::set<void *> tied;
        for (void *d : dimensions_on[&g])
            tied.merge(geometries_of(*static_cast<dimension *>(d)));
        // Each dimension on g names g as well, and g is not its own neighbour.
        tied.erase(&g);
        for (geometry &other : drawing.geometries())
            if (!other.erased &&
                (other.set == &g || other.parent == &g || g.parent == &other || other.defining == &g ||
                 g.defining == &other || std::ranges::count(other.recipe.points, &g) > 0 ||
                 std::ranges::count(g.recipe.points, &other) > 0))
                tied.insert(&other);
        EXPECT_EQ(
            answer_of([&](int size, void **out) { return engine.get_g_of_g(g.handle, size, nullptr, out); }),
            std::multiset(tied.begin(), tied.end()))
            << g.name;
        EXPECT_EQ(
            answer_of([&](int size, void **out) { return engine.get_d_of_g(g.handle, size, nullptr, out); }),
            dimensions_on[&g])
            << g.name;
        EXPECT_EQ(
            answer_of([&](int size, void **out) { return engine.get_r_of_g(g.handle, size, nullptr, out); }),
            radii_on[&g])
            << g.name;
    }
    EXPECT_EQ(answer_of([&](int size, void **out) { return engine.list_g_nodes(size, nullptr, out); }),
              geometries);
    EXPECT_EQ(
        answer_of([&](int size, void **out) { return engine.list_d_nodes(size, nullptr, nullptr, out); }),
        dimensions);
    EXPECT_EQ(
        answer_of([&](int size, void **out) { return engine.list_r_nodes(size, nullptr, nullptr, out); }),
        radii);
}

template <class Action>
void for_each_evaluated_sketch(Action action) {
    // The constant seed makes the draws the same in each run.
    dice random(1);
    for (const std::filesystem::path &file : sketch_files()) {
        SCOPED_TRACE(file.string());
        std::istringstream text = read_sketch(file, random.one_in(2));
        // A file whose run returns true is passed over without a failure. The runner lives only as
        // long as this statement, so an action must not keep a reference to the drawing.
        if (sketch_runner runner(text); !runner.run()) {
            runner.drawing().engine().evaluate();
            action(runner.drawing(), file);
        }
    }
}

TEST(enquiries, show_nothing_of_what_solving_and_dragging_add_to_a_sketch) {
    for_each_evaluated_sketch([](sketch &drawing, const auto &) {
        expect_structure_as_drawn(drawing);
        // Whether this drag succeeds is not asked, only whether the enquiries still show the
        // sketch as drawn. An empty sketch has no back() to drag.
        if (!drawing.geometries().empty())
            drawing.drag(drawing.geometries().back(), motion({0.1, 0.2}));
        expect_structure_as_drawn(drawing);
    });
}

// The wheel stands on the fixed x axis, so its centre is as high as its radius is long. Six steps
// take the radius from 2 to 8: the last step alone adds 1, the whole drag 6, and after the undo
// nothing is left.
TEST(enquiries, tell_the_motion_of_the_last_step_and_of_the_whole_drag) {
    sketch drawing;
    geometry &wheel = drawing.circle({0.0, 2.0}, 2.0);
    drawing.add(GRX_TANGENT, {&wheel, &drawing.fix(drawing.line({0.0, 0.0}, {1.0, 0.0}))});
    for (int step = 1; step <= 6; ++step)
        drawing.drag(wheel, motion({}), GRX_DT_RADIUS, GRX_STANDARD_SOLVE, 2.0 + step);

    motion_matrix matrix;
    double growth = 0.0;
    // The enquiry is made in the first argument, so matrix and growth are filled before the body
    // reads them. A rise of zero must be answered with no parts at all.
    const auto expect_rise = [&](int parts, double rise) {
        EXPECT_EQ(parts, rise == 0.0 ? 0 : GRX_NON_IDENTITY_TRANSFORM_MATRIX | GRX_NON_ZERO_RADIUS_OFFSET1);
        EXPECT_NEAR(matrix[5], rise, 1e-12);
        EXPECT_NEAR(growth, rise, 1e-12);
    };
    dimension_system &engine = drawing.engine();
    expect_rise(engine.enquire_transform(wheel.handle, matrix.data(), &growth, nullptr, nullptr), 1.0);
    expect_rise(engine.enquire_transform_from_initial(wheel.handle, matrix.data(), &growth, nullptr, nullptr),
                6.0);
    EXPECT_EQ(engine.last_evaluation_type_g(wheel.handle), GRX_FULLY_INCREMENTAL_EVAL);
    drawing.undo(GRX_UNDO_TO_INITIAL);
    expect_rise(engine.enquire_transform_from_initial(wheel.handle, matrix.data(), &growth, nullptr, nullptr),
                0.0);
}

TEST(checks, never_offer_a_dimension_that_the_sketch_has_and_leave_no_trace) {
    for_each_evaluated_sketch([](sketch &drawing, const auto &) {
        const bool is_solved = drawing.is_solved();
        const std::vector<figure> before(drawing.geometries().begin(), drawing.geometries().end());
        // Forgets the calls made while evaluating, so that any found after the loop come from
        // check_type.
        drawing.calls.clear();
        for (const dimension &d : drawing.dimensions()) {
            if (d.erased || d.direction_kind != GRX_NOT_DIRECTED || d.type == GRX_EQUAL_PARAMETER ||
                drawing.variable_of(d))
                continue;
            // Places beyond the ends of the dimension stay null: a distance between two points
            // passes two handles and two nulls.
            std::array<g_node *, 4> ends{};
            std::ranges::transform(d.ends, ends.begin(), &geometry::handle);
            const check_result answer =
                drawing.engine().check_type(d.type, ends[0], ends[1], ends[2], ends[3]);
            // Only in a solved sketch is the answer judged. In the others the question is still
            // put, to see that it leaves no trace.
            EXPECT_TRUE(!is_solved || answer == GRX_CHECK_NOT_POSSIBLE || answer == GRX_CHECK_UNKNOWN)
                << d.name << " answers " << answer;
        }
        EXPECT_TRUE(drawing.calls.empty());
        EXPECT_EQ(drawing.untold_status(), "");
    });
}

TEST(balance, leaves_freedoms_exactly_where_a_solved_sketch_is_under_defined) {
    // In these a constraint depends on the others to the first order only, and takes a freedom all the same.
    // The count and the statuses may each miss that one.
    const std::set<std::string> at_a_double_root{"contact_point_opposite_a_fixed_one.sketch",
                                                 "image_of_a_point_on_a_tangent.sketch",
                                                 "contact_of_mirrored_circles.sketch"};
    for_each_evaluated_sketch([&](sketch &drawing, const std::filesystem::path &file) {
        const auto has_status = [&](g_status_code status) {
            return std::ranges::any_of(drawing.geometries(),
                                       [&](const geometry &g) { return drawing.status(g) == status; });
        };
        int freedoms = 0, taken = 0;
        drawing.engine().constraint_balance(&freedoms, &taken, nullptr);
        if (at_a_double_root.contains(file.filename().string())) {
            EXPECT_LE(freedoms - taken, 1);
        } else if (drawing.is_solved()) {
            // Both views must agree: with 10 freedoms and 10 taken no geometry may be
            // under-defined, with 9 taken at least one must be. Unsolved sketches that are not
            // named above are not judged.
            EXPECT_EQ(freedoms > taken, has_status(G_UNDER_DEFINED)) << freedoms << " against " << taken;
        }
    });
}

} // namespace
} // namespace sketch_solver::test
