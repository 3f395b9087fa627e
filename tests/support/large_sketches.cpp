/*
 * Grows each sketch from fixed geometry, one element at a time, tying every new one only to what
 * stands before it, so that they can be placed in that order. Drawn places carry a `slip` of at
 * most 0.02 each way, while the dimensions hold exact values. The loops carry pointers to the
 * latest elements, which the next pass builds on.
 */
#include "tests/support/large_sketches.h"

#include <cmath>
#include <utility>

namespace sketch_solver::test {

namespace {

/// A small error of the drawing, different from one geometry to the next.
vector2 slip(int index) { return 0.02 * vector2{std::sin(1.7 * index), std::cos(2.3 * index)}; }

} // namespace

dimension &draw_point_chain(sketch &drawing, int count) {
    const auto place = [](int index) { return vector2{0.5 * index, index % 2 == 0 ? 0.0 : 0.8}; };
    geometry *second_last = &drawing.fix(drawing.point(place(0)));
    geometry *last = &drawing.fix(drawing.point(place(1)));
    dimension *first = nullptr;
    for (int i = 2; i < count; ++i) {
        geometry &next = drawing.point(place(i) + slip(i));
        // Lengths come from the exact places, 1 here and about 0.94 to the last point, so the
        // slips do not add up along the chain. `count` must be at least 3 for there to be a
        // dimension to answer.
        dimension &along = drawing.distance(*second_last, next, (place(i) - place(i - 2)).length());
        drawing.distance(*last, next, (place(i) - place(i - 1)).length());
        first = first ? first : &along;
        second_last = std::exchange(last, &next);
    }
    return *first;
}

dimension &draw_circle_strip(sketch &drawing, int count) {
    geometry &lower = drawing.fix(drawing.line({0, 0}, {1, 0}));
    geometry &upper = drawing.line({0, 1.02}, {1, 0});
    dimension &width = drawing.distance(lower, upper, 1.0);
    geometry *last = &drawing.fix(drawing.point({0, 0.5}));
    for (int i = 0; i < count; ++i) {
        // In the solution circle i has its centre at x = i + 0.5 and a radius of 0.5; it is drawn
        // smaller and further along.
        geometry &next = drawing.circle(vector2{i + (i == 0 ? 0.6 : 0.7), 0.5} + slip(i), 0.45);
        drawing.add(GRX_TANGENT, {&next, &lower});
        drawing.add(GRX_TANGENT, {&next, &upper});
        // `last` is at first the fixed point, which the first circle passes through; after that it
        // is a circle to touch.
        drawing.add(i == 0 ? GRX_COINCIDENT : GRX_TANGENT, {last, &next});
        last = &next;
    }
    return width;
}

dimension &draw_bends(sketch &drawing, int count) {
    constexpr double length = 2.0, radius = 1.0;
    vector2 place{}, along{1.0, 0.0}, across{0.0, 1.0};
    geometry *start = &drawing.fix(drawing.point(place));
    // Takes the place of a line before the first, so that the first, too, has something to be
    // perpendicular to.
    geometry *side = &drawing.fix(drawing.line(place, across)), *bend = nullptr;
    dimension *first = nullptr;
    for (int i = 1; i <= count; ++i) {
        place += length * along;
        geometry &end = drawing.point(place + slip(i));
        geometry &next = drawing.line(start->position, end.position - start->position);
        drawing.add(GRX_COINCIDENT, {start, &next});
        drawing.add(GRX_COINCIDENT, {&end, &next});
        drawing.add(GRX_PERPENDICULAR, {side, &next});
        dimension &reach = drawing.distance(*start, end, length);
        first = first ? first : &reach;
        if (bend)
            drawing.add(GRX_TANGENT, {bend, &next});
        bend = &drawing.circle(place + radius * across + slip(-i), radius);
        drawing.add(GRX_RADIUS, {bend}, radius);
        drawing.add(GRX_TANGENT, {bend, &next});
        drawing.add(GRX_COINCIDENT, {&end, bend});
        place += radius * (along + across);
        start = &drawing.point(place - slip(i));
        drawing.add(GRX_COINCIDENT, {start, bend});
        side = &next;
        std::swap(along, across);
    }
    return *first;
}

// The integer halves grow by turns: 1 gives (1, 0), 2 gives (1, 1) and 3 gives (2, 1), each plus
// its slip. Index 0 would give (0, 0.02), so `draw_staircase` places its first corner at the
// origin itself.
vector2 staircase_corner(int index) {
    return vector2{1.0 * ((index + 1) / 2), 1.0 * (index / 2)} + slip(index);
}

dimension &draw_staircase(sketch &drawing, int count) {
    geometry *corner = &drawing.fix(drawing.point({0, 0}));
    geometry *side = &drawing.fix(drawing.line({0, 0}, {0, 1}));
    dimension *first = nullptr;
    for (int i = 1; i <= count; ++i) {
        geometry &next_corner = drawing.point(staircase_corner(i));
        geometry &next_side = drawing.line(corner->position, next_corner.position - corner->position);
        drawing.add(GRX_COINCIDENT, {&next_side, corner});
        drawing.add(GRX_COINCIDENT, {&next_side, &next_corner});
        drawing.add(GRX_PERPENDICULAR, {side, &next_side});
        dimension &length = drawing.distance(*corner, next_corner, 1.0);
        first = first ? first : &length;
        corner = &next_corner;
        side = &next_side;
    }
    return *first;
}

} // namespace sketch_solver::test
