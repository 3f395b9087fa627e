/*
 * Solves sketches, undoes the solves and checks that the application's numbers return to what they
 * were. One snapshot type gathers the figures, help points and statuses and compares itself with a
 * later state of the same drawing. The test over the sketch files takes one snapshot before a
 * solve and one after it, then calls undo twice per mode, so that the second call has to work as a
 * redo. The tests on a single rod check undo after long runs of steps and after the application
 * has moved a point itself.
 */
#include "tests/dragging/sketch_files.h"
#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_sets.h"

#include <limits>

namespace sketch_solver::test {
namespace {

/// All that a solve may change in the application.
struct application_numbers {
    // Runs parallel to the drawing's geometries. A geometry that is not finite is stored as a
    // default figure, since a NaN would compare unequal even to itself.
    std::vector<figure> figures;
    std::vector<vector2> help_points;
    // The statuses of the geometries come first, then those of the dimensions, so both snapshots
    // must be taken from the same set of each.
    std::vector<int> statuses;

    explicit application_numbers(sketch &drawing) {
        for (const geometry &g : drawing.geometries()) {
            figures.push_back(g.is_finite() ? figure(g) : figure());
            statuses.push_back(g.told_status);
        }
        for (const dimension &d : drawing.dimensions()) {
            statuses.push_back(d.told_status);
            for (const help_point &help : d.help)
                help_points.push_back(help.point.is_finite() ? help.point : vector2());
        }
    }

    /// Bit for bit, but for the last bit of a direction.
    void expect_in(sketch &drawing) const {
        application_numbers found(drawing);
        for (std::size_t i = 0; i < figures.size(); ++i) {
            // A free-form curve goes back by a matrix or is computed afresh, and the application rounds at
            // that.
            if (!figures[i].control_points.empty()) {
                EXPECT_LT(difference(found.figures[i], figures[i]), 1e-12) << drawing.geometries()[i].name;
                continue;
            }
            // A set has no numbers that the engine could hand back.
            if (is_set(figures[i]))
                continue;
            // The expected direction is swapped in, so that the exact comparison below covers
            // everything else while the direction found gets its own tolerance.
            const vector2 direction = std::exchange(found.figures[i].direction, figures[i].direction);
            EXPECT_LE((direction - figures[i].direction).length(),
                      2.0 * std::numeric_limits<double>::epsilon() * direction.length());
            EXPECT_TRUE(found.figures[i] == figures[i]) << drawing.geometries()[i].name;
        }
        EXPECT_TRUE(found.help_points == help_points);
        EXPECT_EQ(found.statuses, statuses);
    }
};

/// With `spread` 0.01 the sketch mostly solves, with 10 mostly not.
void change_values(sketch &drawing, dice &random, double spread) {
    // A value of 10 ends between 10 and 10.1 with spread 0.01 and between 10 and 110 with spread
    // 10; a zero stays zero.
    for (dimension &d : drawing.dimensions())
        if (!d.erased && d.has_value())
            drawing.set_value(d, d.value * (1.0 + random.between(0.0, spread)));
}

TEST(undo, of_solves_good_and_failed_puts_back_every_number_of_every_sketch_file) {
    // The fixed seed and the sorted file list give a file the same choices on each run.
    dice random(1);
    for (const std::filesystem::path &file : sketch_files()) {
        SCOPED_TRACE(file.string());
        std::istringstream text = read_sketch(file, random.one_in(2));
        sketch_runner runner(text);
        if (runner.run())
            continue;
        sketch &drawing = runner.drawing();

        for (const double spread : {0.01, 10.0}) {
            change_values(drawing, random, spread);
            const application_numbers initial(drawing);
            drawing.engine().evaluate();
            const application_numbers solved(drawing);
            for (const undo_mode mode : {GRX_UNDO_TO_PREVIOUS, GRX_UNDO_TO_INITIAL}) {
                // The first call must bring back the state before the solve and the second the
                // solved one, which is also where the next mode has to start.
                drawing.undo(mode);
                initial.expect_in(drawing);
                drawing.undo(mode);
                solved.expect_in(drawing);
            }
        }
    }
}

struct pendulum : sketch {
    // Drawn about 1.28 from the fixed point, so a rod of 2 forces the first solve to move it.
    geometry &bob = point({0.3, 0.1});
    dimension &rod = distance(fix(point({-0.7, 0.9})), bob, 2.0);
};

TEST(undo, leaves_nothing_of_thousands_of_steps) {
    pendulum drawing;
    const vector2 drawn = drawing.bob.position;
    drawing.engine().evaluate();
    for (int step = 1; step <= 2000; ++step) {
        // The length stays between 1 and 3 and so never reaches zero.
        drawing.set_value(drawing.rod, 2.0 + std::sin(step));
        drawing.engine().re_evaluate();
    }
    drawing.undo(GRX_UNDO_TO_INITIAL);
    EXPECT_EQ(drawing.bob.position, drawn);

    drawing.engine().evaluate();
    const vector2 solved = drawing.bob.position;
    for (int step = 1; step <= 2000; ++step)
        drawing.drag(drawing.bob, motion({100.0 * std::sin(step), 100.0 * std::cos(step)}));
    // This must end at the solved position, not the drawn one: the drags count from where they
    // began.
    drawing.undo(GRX_UNDO_TO_INITIAL);
    EXPECT_EQ(drawing.bob.position, solved);
}

TEST(undo, takes_back_only_the_solvers_motion_from_what_the_application_has_moved_since) {
    pendulum drawing;
    drawing.engine().evaluate();
    drawing.bob.position += {5.0, 0.0};
    // Undo subtracts the solver's displacement from the present position, so the 5 added by hand
    // survives: 0.3 + 5 = 5.3.
    drawing.undo(GRX_UNDO_TO_INITIAL);
    EXPECT_LT((drawing.bob.position - vector2{5.3, 0.1}).length(), 1e-12);
}

} // namespace
} // namespace sketch_solver::test
