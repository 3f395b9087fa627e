// What a drag must leave where it is, however much is drawn.

#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

namespace sketch_solver::test {
namespace {

// The counter advances in the initialiser of the if, for geometries of every kind, so that it
// stays in step with `before` although only points are measured. It needs the order and number of
// geometries that places_of saw.
double farthest_way(sketch &drawing, const std::vector<vector2> &before) {
    double farthest = 0.0;
    std::size_t i = 0;
    for (const geometry &now : drawing.geometries())
        if (const vector2 start = before[i++]; now.kind == GRX_POINT)
            farthest = std::max(farthest, (now.position - start).length());
    return farthest;
}

std::vector<vector2> places_of(sketch &drawing) {
    std::vector<vector2> places;
    for (const geometry &drawn : drawing.geometries())
        places.push_back(drawn.position);
    return places;
}

/// A surveyed line: each leg has its length and its angle to the one before, but every seventh value is still
/// missing. Laid out anew leg by leg, it would throw its corners far away.
TEST(drag_in_a_large_figure, leaves_a_surveyed_line_near) {
    // Values are counted over lengths and angles together. Leg 4 asks for values 7 and 8 and so
    // lacks its length; leg 7 asks for 13 and 14 and lacks its angle.
    constexpr int legs = 100;
    for (const solve_mode mode : {GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE})
        for (const int dragged : {legs / 4, legs / 2, legs}) {
            sketch drawing;
            std::vector<geometry *> corners{&drawing.fix(drawing.point({0, 0}))};
            geometry *before = &drawing.fix(drawing.line({0, 0}, {1, 0}));
            double heading = 0.0;
            for (int leg = 1, values = 0; leg <= legs; ++leg) {
                geometry &from = *corners.back();
                const vector2 way = 24.0 * vector2{std::cos(heading), std::sin(heading)};
                // Each leg adds its corner first and its line second, after one fixed point and
                // one fixed line. Corner n is therefore geometry 2 * n, which the index into
                // `start` relies on.
                geometry &to = drawing.point(from.position + way), &line = drawing.line(from.position, way);
                drawing.add(GRX_COINCIDENT, {&from, &line});
                drawing.add(GRX_COINCIDENT, {&to, &line});
                if (++values % 7)
                    drawing.distance(from, to, 24.0);
                if (++values % 7)
                    drawing.add(GRX_ANGLE, {before, &line}, leg == 1 ? 0.0 : leg % 2 ? -0.27 : 0.3);
                corners.push_back(&to);
                before = &line;
                // The turns must be those given as angles above, or the drawing would not fit its
                // own values. Two legs turn by 0.3 - 0.27 = 0.03, so the line bends slowly.
                heading += leg % 2 ? 0.3 : -0.27;
            }
            drawing.engine().evaluate();
            ASSERT_EQ(drawing.breach_after_solve(), "");
            const std::vector<vector2> start = places_of(drawing);
            for (int step = 1; step <= 6; ++step)
                drawing.drag(*corners[dragged], motion({0.1 * step, 0.07 * step}), GRX_DT_TRANSLATION, mode);
            EXPECT_EQ(drawing.breach_after_solve(), "");
            // Motions count from the start of the drag, not from the step before. The last one
            // alone, (0.6, 0.42), is what the corner has gone.
            EXPECT_NEAR((corners[dragged]->position - start[2 * dragged]).length(), std::hypot(0.6, 0.42),
                        1e-6);
            EXPECT_LT(farthest_way(drawing, start), 3.0) << "corner " << dragged << ", mode " << mode;
        }
}

} // namespace
} // namespace sketch_solver::test
