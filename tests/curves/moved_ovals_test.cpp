// Where the walls beside an oval are moved as one, however far, the oval comes along.

#include "tests/support/random_construction.h"
#include "tests/support/sketch.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace sketch_solver::test {
namespace {

// Draws a hundred random ellipses, each beside a level and an upright wall, solves, moves both
// walls by changing their distances from fixed lines, and solves again. The centre must have moved
// by exactly that shift. An oval that had gone over to the other side of a wall would be solved
// too, but would lie elsewhere.
TEST(moved_ovals, stay_on_their_side_of_both_walls) {
    dice random(1);
    for (int i = 0; i < 100; ++i) {
        const double major = random.between(2, 6), minor = major * random.between(0.3, 0.9);
        const double angle = random.between(0, std::numbers::pi);
        const vector2 axis{std::cos(angle), std::sin(angle)},
            centre{random.between(60, 80), random.between(60, 80)};
        const vector2 gap{random.between(0, 3), random.between(0, 3)};
        // From the centre to the walls. The oval reaches this far along the axes of the sketch.
        vector2 reach = gap + vector2{std::hypot(major * axis.x, minor * axis.y),
                                      std::hypot(major * axis.y, minor * axis.x)};
        // The signs are chosen apart from each other, so the walls may meet at any of the four
        // corners around the oval.
        reach = {random.one_in(2) ? reach.x : -reach.x, random.one_in(2) ? reach.y : -reach.y};
        // The centre is at least 60 along each axis, the reach at most 6 + 3 and the shift at most
        // 40, so the walls stay at coordinates of at least 11 and their distances from the fixed
        // lines stay positive.
        const vector2 walls = centre + reach, shift = random.within(40);

        sketch drawing;
        geometry &level = drawing.fix(drawing.line({}, {1, 0})),
                 &upright = drawing.fix(drawing.line({}, {0, 1}));
        geometry &floor = drawing.line(walls, {1, 0}), &wall = drawing.line(walls, {0, 1});
        geometry &oval = drawing.add({GRX_ELLIPSE, centre, axis, major, minor});
        drawing.add(GRX_PARALLEL, {&floor, &level});
        drawing.add(GRX_PARALLEL, {&wall, &upright});
        dimension &height = drawing.distance(floor, level, walls.y);
        dimension &width = drawing.distance(wall, upright, walls.x);
        // The angle and both radii leave the oval nothing but its position. The two gaps settle
        // that only up to the side of each wall, so the side has to come from where the oval was
        // before.
        drawing.add(GRX_ANGLE, {&level, &oval}, angle);
        drawing.add(GRX_MAJOR_RADIUS, {&oval}, major);
        drawing.add(GRX_MINOR_RADIUS, {&oval}, minor);
        drawing.distance(oval, wall, gap.x);
        drawing.distance(oval, floor, gap.y);
        drawing.engine().evaluate();

        drawing.set_value(height, walls.y + shift.y);
        drawing.set_value(width, walls.x + shift.x);
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved()) << i;
        EXPECT_LT((oval.position - centre - shift).length(), 1e-6) << i;
    }
}

} // namespace
} // namespace sketch_solver::test
