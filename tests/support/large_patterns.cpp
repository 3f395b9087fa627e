/*
 * Draws an original that is held completely and ties its images, one by one, to a pattern. A fixed
 * line is the base of a row, a fixed point that of a ring. Each image is drawn 2% short of its
 * travel from the original, so the error grows along the pattern. The one dimension for the step
 * is measured to the centre of the first image, and solving it has to move all the others too.
 */
#include "tests/support/large_patterns.h"

#include "tests/support/sketch_patterns.h"

#include <cmath>
#include <numbers>

namespace sketch_solver::test {

namespace {

constexpr double hole_radius = 0.1;
constexpr double row_step = 0.5;

/// Answers the first image. `drawn_at` gives the figure of so many steps.
template <class Drawer>
geometry &repeat(sketch &drawing, geometry &original, geometry &pattern, int count, Drawer drawn_at) {
    geometry *first = nullptr;
    // The original counts as step 0, so `count` instances need `count` - 1 images. With a `count`
    // below 2 there would be no first image to answer.
    for (int step = 1; step < count; ++step) {
        geometry &image = drawing.add(drawn_at(step));
        drawing.patterned(original, image, pattern, step);
        first = first ? first : &image;
    }
    return *first;
}

geometry &repeat_in_row(sketch &drawing, geometry &original, geometry &pattern, int count) {
    return repeat(drawing, original, pattern, count, [&](int step) {
        return moved_figure(original, {0.98 * row_step * step, 0.01});
    });
}

geometry &hole_at(sketch &drawing, geometry &centre) {
    geometry &hole = drawing.circle(centre.position, 1.1 * hole_radius);
    drawing.add(GRX_CONCENTRIC, {&centre, &hole});
    drawing.add(GRX_RADIUS, {&hole}, hole_radius);
    return hole;
}

dimension &distance_of_centres(sketch &drawing, geometry &centre, geometry &hole, double value) {
    // The distance is stated between two points, so the hole gets one of its own, which the
    // concentric relation keeps at its centre.
    geometry &other = drawing.point(hole.position);
    drawing.add(GRX_CONCENTRIC, {&other, &hole});
    return drawing.distance(centre, other, value);
}

} // namespace

dimension &draw_patterned_row(sketch &drawing, int count) {
    geometry &pattern = drawing.add_pattern(drawing.fix(drawing.line({0.0, -1.0}, {1.0, 0.0})));
    geometry &centre = drawing.fix(drawing.point({0.0, 0.0}));
    geometry &second = repeat_in_row(drawing, hole_at(drawing, centre), pattern, count);
    return distance_of_centres(drawing, centre, second, row_step);
}

dimension &draw_patterned_ring(sketch &drawing, int count) {
    constexpr double reach = 500.0;
    const double angle = 1.5 * std::numbers::pi / count;
    geometry &pattern = drawing.add_pattern(drawing.fix(drawing.point({0.0, 0.0})));
    geometry &centre = drawing.fix(drawing.point({reach, 0.0}));
    geometry &hole = hole_at(drawing, centre);
    geometry &second = repeat(drawing, hole, pattern, count,
                              [&](int step) { return moved_figure(hole, {}, 0.98 * angle * step); });
    // The value is the chord between neighbours: for a `count` of 90 the angle is 3 degrees and
    // the chord 1000 * sin(1.5 degrees), about 26.2.
    return distance_of_centres(drawing, centre, second, 2.0 * reach * std::sin(0.5 * angle));
}

dimension &draw_patterned_slots(sketch &drawing, int count) {
    geometry &pattern = drawing.add_pattern(drawing.fix(drawing.line({0.0, -1.0}, {1.0, 0.0})));
    geometry &centre = drawing.fix(drawing.point({0.0, 0.0}));
    geometry &lower = hole_at(drawing, centre);
    geometry &upper = hole_at(drawing, drawing.fix(drawing.point({0.0, 2.0})));
    for (const double side : {-1.1 * hole_radius, 1.1 * hole_radius}) {
        // Touches the circles as they are drawn, 0.11 from the middle; their radius dimensions ask
        // for 0.1.
        geometry &flank = drawing.line({side, 1.0}, {0.0, 1.0});
        drawing.add(GRX_TANGENT, {&flank, &lower});
        drawing.add(GRX_TANGENT, {&flank, &upper});
        repeat_in_row(drawing, flank, pattern, count);
    }
    repeat_in_row(drawing, upper, pattern, count);
    // The two flanks and both circles repeat along the same pattern, so this one distance sets the
    // step of all four rows.
    return distance_of_centres(drawing, centre, repeat_in_row(drawing, lower, pattern, count), row_step);
}

} // namespace sketch_solver::test
