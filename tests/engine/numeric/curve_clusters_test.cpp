/*
 * Makes curves whose solution is known, draws them a little away from it and checks what the
 * engine does with them. A seed picks the solution, draw() adds a displaced copy, and the fixed
 * supports are placed against the undisplaced solution, so they alone carry the answer that the
 * result is compared with. The later tests read a triangle on a curve from text, then swap the
 * curve callbacks for ones that return unusable values. There the solve has to end without a
 * solution and leave the drawing as it was.
 */
#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch.h"
#include "tests/support/sketch_runner.h"
#include "tests/support/track.h"

#include <gtest/gtest.h>

#include <cmath>
#include <sstream>

namespace sketch_solver::test {
namespace {

vector2 turned_by(vector2 v, double angle) {
    // Turns counter-clockwise, because perpendicular() is the right-hand side here: a quarter turn
    // takes {1, 0} to minus its right, which is {0, 1}.
    return std::cos(angle) * v - std::sin(angle) * v.perpendicular();
}

/// A free ellipse or curve that is held only by fixed supports of all kinds, made from a known solution.
class supported_curve {
public:
    // The solution is assigned in the body because it is declared before `random`; a member
    // initialiser for it would draw from dice that are not constructed yet. Even seeds give an
    // ellipse, odd ones an arch.
    explicit supported_curve(unsigned seed) : random(seed) {
        const double major = random.between(4.0, 9.0);
        solution =
            seed % 2 == 0
                ? figure{GRX_ELLIPSE, random.within(20.0), turned_by({1.0, 0.0}, random.between(0.0, 6.0)),
                         major, major * random.between(0.3, 0.8)}
                : arch(random.within(20.0), turned_by({1.0, 0.0}, random.between(0.0, 6.0)), 6.0);
    }

    /// Draws it `offset` of its size away from the solution, with so many supports fewer than it has
    /// freedoms.
    geometry &draw(sketch &drawing, double offset, int lacking) {
        // This reference is used while supports are added and is then returned, so it relies on
        // `add` leaving earlier geometries at their address.
        geometry &curve = drawing.add(displaced(offset));
        // An ellipse has five freedoms (two of position, one of direction, two radii), while the
        // arch moves as a rigid body with three. `lacking` must not be negative, or an arch would
        // index past its three places.
        const int count = (solution.kind == GRX_ELLIPSE ? 5 : 3) - lacking;
        const track path = track_of(solution);
        // Spread evenly over an arch, three normals would meet in one point and let it rock.
        constexpr std::array arch_places{0.05, 0.3, 0.9};
        // On a closed curve each support stays in the middle of its own slice, so neighbours are
        // at least 0.6 of a slice apart: with five supports, the first lies between 0.06 and 0.14
        // of the range and the second between 0.26 and 0.34.
        for (int i = 0; i < count; ++i)
            add_support(drawing, curve,
                        path.closed ? path.upper * (i + random.between(0.3, 0.7)) / count
                                    : arch_places[i] + random.between(0.0, 0.04));
        return curve;
    }

    figure solution;

private:
    /// Bulges to the right of `along`, which is its direction in the middle, at `apex`.
    static figure arch(vector2 apex, vector2 along, double size) {
        // Measured along `out`, the control points lie at -1.5, 0.5, 0.5 and -1.5 times the size.
        // At t = 0.5 a cubic weighs them 1, 3, 3, 1, which sums to zero, so the curve passes
        // through `apex` exactly.
        const vector2 out = along.perpendicular();
        return bezier_chain({apex - size * (along + 1.5 * out), apex - size * (0.6 * along - 0.5 * out),
                             apex + size * (0.6 * along + 0.5 * out), apex + size * (along - 1.5 * out)});
    }

    figure displaced(double offset) {
        figure moved = solution;
        // With an offset of 0.03 the curve turns by up to 0.03 radians and a radius of 9 ends
        // between 8.73 and 9.27.
        const double angle = random.between(-offset, offset);
        const vector2 shift = random.within(5.0 * offset);
        moved.position += shift;
        moved.direction = turned_by(moved.direction, angle);
        moved.radius *= 1.0 + random.between(-offset, offset);
        moved.minor_radius *= 1.0 + random.between(-offset, offset);
        // Control points are absolute, so they are turned about the old position and set down at
        // the new one. The position therefore has to be shifted before this loop, and `solution`
        // has to stay unchanged.
        for (vector2 &control : moved.control_points)
            control = moved.position + turned_by(control - solution.position, angle);
        return moved;
    }

    /// On the outside, which is the right of both kinds of curve.
    void add_support(sketch &drawing, geometry &curve, double t) {
        // Taken from the solution, not from the displaced curve that was drawn; otherwise the
        // supports would hold the curve in the wrong place.
        const track_point at = track_of(solution).at(t);
        const vector2 out = at.tangent().perpendicular();
        const double gap = random.one_in(2) ? 0.0 : random.between(1.0, 3.0);
        const vector2 near = at.point + gap * out;
        // Whichever is picked, its boundary passes through `near`. The circle's centre is one
        // radius (2.0) further out and the ellipse's one minor radius (1.5). The small arch runs
        // against the tangent, which makes it bulge back towards the curve.
        const std::array<figure, 5> supports{
            {{GRX_POINT, near},
             {GRX_LINE, near, random.one_in(2) ? at.tangent() : -at.tangent()},
             {GRX_CIRCLE, near + 2.0 * out, {1.0, 0.0}, 2.0},
             {GRX_ELLIPSE, near + 1.5 * out, at.tangent(), 2.5, 1.5},
             arch(near, -at.tangent(), 2.0)}};
        geometry &support = drawing.fix(drawing.add(random.pick(supports)));

        dimension holding;
        // A zero gap means contact, which is a coincidence for a point and a tangency for the
        // other kinds. A positive gap becomes a distance with the gap as its value.
        holding.type = gap > 0.0 ? GRX_DISTANCE : support.kind == GRX_POINT ? GRX_COINCIDENT : GRX_TANGENT;
        holding.value = gap;
        holding.ends = random.one_in(2) ? std::vector{&curve, &support} : std::vector{&support, &curve};
        // A parametric curve always gets a help parameter, an ellipse in about half of the cases.
        // The parameter is up to 0.02 off, so the solver gets a start and not the answer.
        if (curve.kind == GRX_PARAMETRIC || random.one_in(2))
            holding.help.push_back({&curve, at.point, t + random.between(-0.02, 0.02)});
        drawing.add(holding);
    }

    dice random;
};

TEST(a_curve_on_supports, returns_to_its_place) {
    for (unsigned seed = 0; seed < 120; ++seed) {
        SCOPED_TRACE(seed);
        supported_curve made(seed);
        sketch drawing;
        const geometry &curve = made.draw(drawing, 0.03, 0);
        // Halving the seed first keeps the mode independent of the curve kind, which hangs on the
        // seed's parity: seeds 0 and 1 run mode 0 with an ellipse and an arch, seeds 2 and 3 run
        // mode 1.
        drawing.engine().evaluate(0, nullptr, static_cast<solve_mode>(seed / 2 % 4));
        EXPECT_EQ(drawing.breach_after_solve(), "");
        EXPECT_EQ(drawing.status(curve), G_WELL_DEFINED);
        EXPECT_LT(difference(curve, made.solution), 1e-5);
    }
}

TEST(a_curve_on_supports, that_lacks_one_stays_near_and_can_be_dragged) {
    for (unsigned seed = 0; seed < 40; ++seed) {
        SCOPED_TRACE(seed);
        supported_curve made(seed);
        sketch drawing;
        // One support fewer leaves a single freedom, so the curve may slide away from the
        // solution. That is why the bound below is 3.0 and not 1e-5.
        geometry &curve = made.draw(drawing, 0.02, 1);
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.status(curve), G_UNDER_DEFINED);
        EXPECT_LT(difference(curve, made.solution), 3.0);

        for (int step = 1; step <= 4; ++step) {
            // A copy, because `curve` refers to the geometry that the drag is about to change.
            const figure before = curve;
            drawing.drag(curve, motion({0.05 * step, 0.02 * step}));
            EXPECT_TRUE(drawing.is_solved());
            EXPECT_EQ(drawing.breach_after_solve(), "");
            EXPECT_LT(difference(curve, before), 3.0);
        }
    }
}

/// A triangle with a corner on a curve, which only a cluster can solve.
constexpr const char *triangle_on_a_curve = R"(
bezier K 0 0 2 4 4 4 6 0 fixed
point S -4 7 fixed
point T 10 7 fixed
point A 3.2 3.1
point B -0.2 7.3
point C 6.3 6.8
a: coincident A K
help a K 0.55
distance A B 5
distance A C 5
distance B C 6
distance B S 4.2
distance C T 4.2
)";

// Each evaluator spoils one thing: the parameter, the first derivative (zero, then infinite) or
// the point. The coincidence must stay unsolved after a solve and after a drag, with the corner
// back where it was drawn. A solve with the sound callbacks must then succeed, so a failure may
// leave nothing behind that blocks the next one.
TEST(a_bad_evaluator, in_a_cluster_ends_unsolved) {
    using evaluator = decltype(frustum_functions::parametric_evaluator);
    // Static, so that the lambdas can use it without a capture; one with a capture would not
    // convert to the plain function pointer that the table holds.
    static const evaluator sound = sketch::callbacks().parametric_evaluator;
    const std::array<evaluator, 4> evaluators{
        [](vector2 *point, vector2 *first, vector2 *second, void *g, double t) {
            sound(point, first, second, g, t > 0.0 && t < 1.0 ? NAN : t);
        },
        [](vector2 *point, vector2 *first, vector2 *second, void *g, double t) {
            sound(point, first, second, g, t);
            if (first)
                *first = {};
        },
        [](vector2 *point, vector2 *first, vector2 *second, void *g, double t) {
            sound(point, first, second, g, t);
            if (first && t > 0.0)
                first->x = INFINITY;
        },
        // The points say nothing of what the derivatives promise.
        [](vector2 *point, vector2 *first, vector2 *second, void *g, double t) {
            sound(point, first, second, g, t);
            if (point)
                *point = {0.0, 100.0};
        }};
    for (const evaluator bad : evaluators) {
        std::istringstream text(triangle_on_a_curve);
        sketch_runner runner(text);
        ASSERT_FALSE(runner.run());
        sketch &drawing = runner.drawing();
        frustum_functions table = sketch::callbacks();
        table.parametric_evaluator = bad;
        // Registered after the script has run, so that just the calls from here on meet the bad
        // evaluator.
        drawing.engine().register_frustum_functions(&table);

        geometry &corner = drawing.geometries()[3];
        const figure drawn = corner;
        drawing.engine().evaluate();
        EXPECT_NE(drawing.status(drawing.dimensions().front()), D_SOLVED);
        drawing.drag(corner, motion({0.5, 0.0}));
        EXPECT_NE(drawing.status(drawing.dimensions().front()), D_SOLVED);
        EXPECT_EQ(drawing.breach(), "");
        EXPECT_LT(difference(corner, drawn), 1e-9);

        table = sketch::callbacks();
        drawing.engine().register_frustum_functions(&table);
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved());
    }
}

// Covers both forms of the limits callback: an open range whose ends coincide, and a closed one
// that writes just its lower end. Near 1e20 neighbouring doubles are 16384 apart, so adding a
// small period gives the same number and the range is empty again.
TEST(a_curve_without_a_range, in_a_cluster_ends_unsolved) {
    for (const bool is_closed : {false, true}) {
        std::istringstream text(triangle_on_a_curve);
        sketch_runner runner(text);
        ASSERT_FALSE(runner.run());
        sketch &drawing = runner.drawing();
        frustum_functions table = sketch::callbacks();
        table.parametric_limits = [](double *upper, double *lower, void *) {
            *upper = *lower = 1e20;
            return 1;
        };
        // So far out the period is lost in rounding.
        if (is_closed)
            table.parametric_limits = [](double *, double *lower, void *) {
                *lower = 1e20;
                return 0;
            };
        drawing.engine().register_frustum_functions(&table);
        // Has to follow the registration and precede the solve, so that whatever the reset curve
        // asks for again comes from the new limits.
        drawing.engine().reset_g(drawing.geometries().front().handle);

        drawing.engine().evaluate();
        EXPECT_NE(drawing.status(drawing.dimensions().front()), D_SOLVED) << is_closed;
        EXPECT_EQ(drawing.breach(), "");
    }
}

} // namespace
} // namespace sketch_solver::test
