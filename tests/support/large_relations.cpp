/*
 * Draws geometries one at a time and ties each to what is already there, so that a change of the
 * answered dimension is passed on from one to the next or spreads from a shared one. Places are
 * worked out exactly and then shifted by `slip`, at most 0.03 each way, while the dimensions get
 * the exact values. `equal_to` decides whether equal sizes refer to the one before or all to the
 * first.
 */
#include "tests/support/large_relations.h"

#include <cmath>
#include <numbers>

namespace sketch_solver::test {

namespace {

/// How far the geometry with this index is drawn off.
vector2 slip(int index) { return {0.03 * std::sin(1.7 * index), 0.03 * std::cos(2.3 * index)}; }

} // namespace

dimension &draw_mirrored_points(sketch &drawing, int count) {
    geometry &base = drawing.fix(drawing.line({}, {0.0, 1.0}));
    geometry &origin = drawing.fix(drawing.point({}));
    geometry &axis = drawing.line({}, {1.0, 0.0});
    drawing.add(GRX_COINCIDENT, {&origin, &axis});
    dimension &angle = drawing.add(GRX_ANGLE, {&axis, &base}, 0.5 * std::numbers::pi);

    const auto place = [](int index) { return vector2{0.5 * index, 2.0 + index % 2}; };
    std::vector<std::array<geometry *, 2>> pairs;
    // The loop counts pairs, so an odd `count` is rounded up: 5 gives three pairs.
    for (int i = 0; 2 * i < count; ++i) {
        geometry &upper = drawing.point(place(i) + slip(2 * i));
        geometry &lower = drawing.point(vector2{place(i).x, -place(i).y} + slip(2 * i + 1));
        drawing.add(GRX_SYMMETRIC, {&upper, &lower, &axis});
        if (i == 0) {
            drawing.distance(upper, axis, place(0).y);
            drawing.distance(lower, drawing.fix(drawing.point({-2.0, -2.0})), 2.0);
        } else {
            drawing.distance(upper, *pairs[i - 1][0], (place(i) - place(i - 1)).length());
            // The symmetry leaves a pair two freedoms. The upper point's distance to the one
            // before takes one; the lower point's distance to the one two before, 2 * 0.5 = 1
            // away, takes the other. Pair 1 has no such point and uses its distance of 3 to the
            // axis.
            drawing.distance(lower, i > 1 ? *pairs[i - 2][1] : axis, i > 1 ? 1.0 : place(1).y);
        }
        pairs.push_back({&upper, &lower});
    }
    return angle;
}

dimension &draw_equal_circles(sketch &drawing, int count, equal_to pattern) {
    geometry &floor = drawing.fix(drawing.line({}, {1.0, 0.0}));
    geometry *touched = &drawing.fix(drawing.line({}, {0.0, 1.0}));
    geometry *model = nullptr;
    dimension *radius = nullptr;
    for (int i = 0; i < count; ++i) {
        geometry &circle = drawing.circle(vector2{0.4 + 0.8 * i, 0.4} + slip(i), 0.4 + slip(i).x);
        drawing.add(GRX_TANGENT, {&circle, &floor});
        drawing.add(GRX_TANGENT, {&circle, touched});
        if (model)
            drawing.add(GRX_EQUAL_RADIUS, {model, &circle});
        else
            radius = &drawing.add(GRX_RADIUS, {&circle}, 0.4);
        touched = &circle;
        // `model` is null only in the first pass, which states the radius. With `first` it then
        // stays at circle 0; with `previous` it moves on with every circle.
        if (!model || pattern == equal_to::previous)
            model = &circle;
    }
    return *radius;
}

dimension &draw_equal_steps(sketch &drawing, int count, equal_to pattern) {
    geometry &rail = drawing.fix(drawing.line({}, {1.0, 0.0}));
    std::vector<geometry *> points{&drawing.fix(drawing.point({}))};
    for (int i = 1; i < count; ++i) {
        points.push_back(&drawing.point(vector2{0.5 * i, 0.0} + slip(i)));
        drawing.add(GRX_COINCIDENT, {points[i], &rail});
        // At i = 4, `previous` compares step 2-3 with step 3-4, and `first` compares 0-1 with 3-4.
        // At i = 1 `model` can be -1, but it is not used then.
        if (const int model = pattern == equal_to::first ? 0 : i - 2; i > 1)
            drawing.add(GRX_EQUAL_DISTANCE, {points[model], points[model + 1], points[i - 1], points[i]});
    }
    return drawing.distance(*points[0], *points[1], 0.5);
}

dimension &draw_circles_in_a_wedge(sketch &drawing, int count) {
    constexpr double half_angle = 0.3;
    geometry &floor = drawing.fix(drawing.line({}, {1.0, 0.0}));
    geometry &roof = drawing.line({}, {std::cos(2.0 * half_angle), std::sin(2.0 * half_angle)});
    drawing.add(GRX_COINCIDENT, {&drawing.fix(drawing.point({})), &roof});
    for (int i = 0; i < count; ++i) {
        // The centre lies on the bisector, where the height over the floor equals the distance to
        // the roof: 5 * tan(0.3), about 1.55, for the first circle.
        const double x = 5.0 + 0.25 * i, radius = x * std::tan(half_angle);
        geometry &circle = drawing.circle(vector2{x, radius} + slip(i), radius);
        geometry &centre = drawing.point(circle.position);
        geometry &upright = drawing.line({x, 0.0}, {0.0, 1.0});
        drawing.add(GRX_CONCENTRIC, {&centre, &circle});
        // The upright is fixed, so the centre can only move up and down when the roof turns.
        drawing.add(GRX_COINCIDENT, {&centre, &drawing.fix(upright)});
        drawing.add(GRX_TANGENT, {&circle, &floor});
        drawing.add(GRX_TANGENT, {&circle, &roof});
    }
    return drawing.add(GRX_ANGLE, {&floor, &roof}, 2.0 * half_angle);
}

} // namespace sketch_solver::test
