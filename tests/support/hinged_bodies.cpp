/*
 * Draws sketches whose solution is known beforehand. Dimensions are taken from the solved places
 * while figures are drawn beside them, so a solver has some way to go. Each new part is linked to
 * a running predecessor: the last lower body in one sketch, the last pin and stay in the other.
 */
#include "tests/support/hinged_bodies.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver::test {
namespace {

/// A point of the sketch with its place in the solution.
struct hinge {
    geometry *point;
    vector2 solved;
};

} // namespace

void draw_hinged_bodies(sketch &drawing, unsigned seed, int pairs, bool anchored, bool with_curves,
                        double offset) {
    constexpr double size = 100.0, hinge_radius = 2.0;
    std::mt19937 random(seed);
    const auto add_body = [&](vector2 corner, bool is_held) {
        // Braced initialisers are evaluated from left to right, so the seed is drawn before the
        // number of points (6 to 8) and the order of random draws stays fixed.
        framework body({.seed = static_cast<unsigned>(random()),
                        .points = 6 + static_cast<int>(random() % 3),
                        .with_curves = with_curves,
                        .anchored = is_held,
                        .corner = corner});
        const std::vector<geometry *> drawn = body.draw(drawing, offset);
        std::vector<hinge> points;
        for (std::size_t i = 0; i < drawn.size(); ++i)
            if (drawn[i]->kind == GRX_POINT)
                points.push_back({drawn[i], body.solution[i].position});
        return points;
    };
    const auto tie = [&](const hinge &one, const hinge &other) {
        // A distance to a circle is measured from its rim: with solved places 50 apart it is
        // stated as 48.
        const double size = one.point->kind == GRX_CIRCLE ? hinge_radius : 0.0;
        drawing.distance(*one.point, *other.point, (one.solved - other.solved).length() - size);
    };
    // A new point that two distances make part of a body.
    const auto attach = [&](const hinge &joint, const std::vector<hinge> &body) {
        // The distance of body[0] from the line through the joint and `other`. The largest one
        // brings the two ties closest to a right angle; body[0] itself scores 0.
        const auto firmness = [&](const hinge &other) {
            const vector2 first = body[0].solved - joint.solved, second = other.solved - joint.solved;
            return std::abs(first.x * second.y - first.y * second.x) / second.length();
        };
        tie(joint, body[0]);
        tie(joint, std::ranges::max(body, {}, firmness));
    };
    const auto add_hinge = [&](vector2 place, const std::vector<hinge> &one,
                               const std::vector<hinge> &other) {
        const vector2 drawn = place + offset * vector2{size, -size};
        const hinge joint{with_curves ? &drawing.circle(drawn, hinge_radius) : &drawing.point(drawn), place};
        if (with_curves)
            drawing.add(GRX_RADIUS, {joint.point}, hinge_radius);
        attach(joint, one);
        attach(joint, other);
    };

    std::vector<hinge> last = add_body({}, anchored);
    // Two rigid bodies bring 2 * 3 freedoms. Each hinge brings 2 unknowns and 4 distances, so
    // three hinges take away the same 6.
    for (int pair = 0; pair < pairs; ++pair) {
        const double left = 2.0 * size * (pair + 1);
        const std::vector<hinge> upper = add_body({left, 2.0 * size}, false),
                                 lower = add_body({left, 0.0}, false);
        add_hinge({left - size, 2.0 * size}, last, upper);
        add_hinge({left - 0.5 * size, -0.5 * size}, last, lower);
        add_hinge({left + 1.5 * size, 1.5 * size}, upper, lower);
        last = lower;
    }
}

void draw_chain_of_sets(sketch &drawing, int count) {
    geometry *pin = &drawing.fix(drawing.point({0.0, 0.0})), *stay = &drawing.fix(drawing.point({-5.0, 4.0}));
    for (int number = 0; number < count; ++number) {
        const vector2 origin{10.0 * number, 0.05 * std::sin(number)};
        geometry &eye = drawing.point(origin), &tip = drawing.point(origin + vector2{10.0, 0.0});
        geometry &horn = drawing.point(origin + vector2{5.0, 4.0});
        drawing.add_set(GRX_SET, {&eye, &tip, &horn, &drawing.line(origin, {1.0, 0.0})});
        // A rigid set has three freedoms: the pin takes two and the distance to `stay` the third.
        drawing.add(GRX_COINCIDENT, {pin, &eye});
        drawing.distance(*stay, horn, 10.0);
        pin = &tip;
        stay = &horn;
    }
}

} // namespace sketch_solver::test
