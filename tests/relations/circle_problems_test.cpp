// A circle with a free radius that three conditions hold, as whole solves. Every problem is made around a
// known solution, so the solutions of all regions get their turn.

#include "tests/support/measures.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_runner.h"

#include <gtest/gtest.h>

#include <cmath>
#include <numbers>

namespace sketch_solver::test {
namespace {

// The order carries meaning: choose_normals takes everything before centre_on_line as a condition
// on the rim, and has_construction takes everything up to touches_line as a point or a line. A new
// enumerator has to go into the group it belongs to, and into add() and one of the arrays below.
enum condition {
    // On the rim
    through_point,
    touches_line,
    touches_circle_outside,
    touches_enclosing_circle,
    touches_enclosed_circle,
    clears_point,
    clears_line,
    clears_circle,
    // On the centre
    centre_on_line,
    centre_off_line,
    centre_off_point,
    centre_on_circle,
    centre_between_points,
    centre_between_lines,
    centre_as_far_as_point,
};

using conditions = std::array<condition, 3>;

constexpr std::array contacts{through_point, touches_line, touches_circle_outside, touches_enclosing_circle,
                              touches_enclosed_circle};
constexpr std::array clearances{clears_point, clears_line, clears_circle};
constexpr std::array centre_conditions{centre_on_line,        centre_off_line,       centre_off_point,
                                       centre_on_circle,      centre_between_points, centre_between_lines,
                                       centre_as_far_as_point};

constexpr double radius = 10.0;

vector2 heading(double angle) { return {std::cos(angle), std::sin(angle)}; }

// One random problem: a solution is chosen first, the circle is drawn near it, and fixed figures
// are then laid out so that all three conditions hold there exactly. Another circle that meets the
// conditions in a different region counts as a failure.
class circle_problem {
public:
    /// The circle is drawn up to `reach` off its solution.
    circle_problem(const conditions &wanted, double reach, dice &random)
        : random_(random), solution_{GRX_CIRCLE, random.within(50.0), {1.0, 0.0}, radius},
          circle_(drawing.add(disturbed(solution_, reach, random))) {
        const std::array<vector2, 3> normals = choose_normals(wanted);
        // Starts at a random one of the three and goes round, so the order in which the conditions
        // reach the drawing varies. With first = 2 they are added as 2, 0, 1.
        const std::size_t first = random.below(3);
        for (std::size_t i = first; i < first + 3; ++i)
            add(wanted[i % 3], normals[i % 3]);
    }

    testing::AssertionResult solves() {
        // Taken before evaluate() moves the circle, so that a failure prints the problem as it was
        // drawn.
        const std::string drawn = sketch_text(drawing);
        drawing.engine().evaluate();
        if (drawing.is_solved() && drawing.breach_after_solve().empty() &&
            difference(circle_, solution_) < drawing.tolerance() && drawing.status(circle_) == G_WELL_DEFINED)
            return testing::AssertionSuccess();
        return testing::AssertionFailure() << drawn << "evaluate\nexpect g1 " << solution_.position.x << ' '
                                           << solution_.position.y << ' ' << radius;
    }

    sketch drawing;

private:
    /// Each condition measures along its normal. They must cross well, or two solutions would lie close
    /// together.
    std::array<vector2, 3> choose_normals(const conditions &wanted) {
        for (;;) {
            std::array<vector2, 3> normals;
            for (vector2 &normal : normals)
                normal = heading(random_.between(0.0, 2.0 * std::numbers::pi));
            // This is the determinant of three rows (normal, e), with e = 1 for a rim condition,
            // which changes with the radius, and e = 0 for one on the centre. Three rim conditions
            // with normals 120 degrees apart give 3 * 0.866 = 2.6, and with equal normals 0.
            // Without a rim condition the sum stays 0 and the loop never ends, so at least one is
            // needed.
            double determinant = 0.0;
            for (int i = 0; i < 3; ++i)
                if (wanted[i] < centre_on_line)
                    determinant += cross(normals[(i + 1) % 3], normals[(i + 2) % 3]);
            if (std::abs(determinant) > 0.8)
                return normals;
        }
    }

    // Puts each known figure where its condition holds exactly at the solution; the contacts all
    // meet the rim at out(radius). With gap = 6 the enclosing circle has its centre at -12 and
    // radius 22, so it reaches 22 - 12 = 10 along the normal, which is the rim.
    void add(condition wanted, vector2 normal) {
        const auto out = [&](double distance) { return solution_.position + distance * normal; };
        const auto point_at = [](vector2 place) { return figure{GRX_POINT, place}; };
        const auto circle_at = [](vector2 place, double size) {
            return figure{GRX_CIRCLE, place, {1.0, 0.0}, size};
        };
        const auto line_at = [&](vector2 place, vector2 across) {
            const vector2 along = random_.one_in(2) ? across.perpendicular() : -across.perpendicular();
            return figure{GRX_LINE, place + random_.between(-radius, radius) * along, along};
        };
        const double gap = random_.between(0.4, 1.0) * radius;
        const double size = random_.between(0.3, 0.55) * radius;
        // Two directions that are mirror images in the line of which `normal` is the normal.
        const vector2 slant = normal + random_.between(-1.0, 1.0) * normal.perpendicular();
        // With normal = (1, 0) and a slant of (1, 0.5), one is (0.894, 0.447) and other (-0.894,
        // 0.447). The slant stays within 45 degrees of the normal, so the two never fall together.
        const vector2 one = unit_vector(slant), other = one - 2.0 * dot(one, normal) * normal;

        switch (wanted) {
        case through_point:
            return tie(GRX_COINCIDENT, circle_, point_at(out(radius)));
        case touches_line:
            return tie(GRX_TANGENT, circle_, line_at(out(radius), normal));
        case touches_circle_outside:
            return tie(GRX_TANGENT, circle_, circle_at(out(radius + 2.0 * size), 2.0 * size));
        case touches_enclosing_circle:
            return tie(GRX_TANGENT, circle_, circle_at(out(-2.0 * gap), radius + 2.0 * gap));
        case touches_enclosed_circle:
            return tie(GRX_TANGENT, circle_, circle_at(out(radius - size), size));
        case clears_point:
            return tie(GRX_DISTANCE, circle_, point_at(out(radius + gap)), gap);
        case clears_line:
            return tie(GRX_DISTANCE, circle_, line_at(out(radius + gap), normal), gap);
        case clears_circle:
            return tie(GRX_DISTANCE, circle_, circle_at(out(radius + gap + size), size), gap);
        case centre_on_line:
            return tie(GRX_COINCIDENT, centre(), line_at(out(0.0), normal));
        case centre_off_line:
            return tie(GRX_DISTANCE, centre(), line_at(out(gap), normal), gap);
        case centre_off_point:
            return tie(GRX_DISTANCE, centre(), point_at(out(2.0 * gap)), 2.0 * gap);
        case centre_on_circle:
            return tie(GRX_COINCIDENT, centre(), circle_at(out(2.0 * gap), 2.0 * gap));
        // GRX_MIDPOINT serves here as equal distance from the third geometry to the first two: the
        // centre is gap away from both points but need not be halfway between them. It may move
        // along their bisector, which is at right angles to normal.
        case centre_between_points:
            drawing.add(GRX_MIDPOINT, {&known(point_at(out(0.0) + gap * one)),
                                       &known(point_at(out(0.0) + gap * other)), &centre()});
            return;
        case centre_between_lines:
            drawing.add(GRX_MIDPOINT, {&known(line_at(out(0.0) + gap * one, one)),
                                       &known(line_at(out(0.0) + gap * other, other)), &centre()});
            return;
        // The roles change: the point at out(2.0 * gap) comes third, 2 * gap away from both the
        // centre and the other point, so the centre is held on a circle about it.
        case centre_as_far_as_point:
            drawing.add(GRX_MIDPOINT, {&centre(), &known(point_at(out(2.0 * gap) + 2.0 * gap * one)),
                                       &known(point_at(out(2.0 * gap)))});
            return;
        }
    }

    geometry &known(const figure &shape) { return drawing.fix(drawing.add(shape)); }

    void tie(dimension_type_code type, geometry &sought, const figure &shape, double value = 0.0) {
        geometry &given = known(shape);
        drawing.add(type, random_.one_in(2) ? std::vector{&sought, &given} : std::vector{&given, &sought},
                    value);
    }

    // Made on first use and shared after that, so two conditions on the centre act on one point.
    // It starts at the disturbed place of the circle, not at the solution.
    geometry &centre() {
        if (!centre_) {
            centre_ = &drawing.point(circle_.position);
            drawing.add(GRX_CONCENTRIC, {centre_, &circle_});
        }
        return *centre_;
    }

    dice &random_;
    figure solution_;
    geometry &circle_;
    geometry *centre_ = nullptr;
};

enum class means { construction, any };

// The dice start afresh at 1, so every triple is repeatable by itself. Even problems are drawn up
// to 0.1 off, odd ones up to 1. A failed ASSERT_TRUE ends only this call; the caller's loops go on
// with the next triple.
void expect_solutions(const conditions &wanted, int count, means allowed) {
    dice random(1);
    for (int i = 0; i < count; ++i) {
        circle_problem problem(wanted, (i % 2 == 0 ? 0.01 : 0.1) * radius, random);
        // With non-algebraic solving switched off, a pass shows that the problem did not need it.
        if (allowed == means::construction)
            problem.drawing.engine().set_option(GRX_OP_SOLVE_NON_ALGEBRAIC_OFF);
        ASSERT_TRUE(problem.solves()) << testing::PrintToString(wanted);
    }
}

TEST(circle_problems, the_ten_classical_ones_are_constructed_in_the_region_of_the_drawing) {
    for (const condition first : contacts)
        for (const condition second : contacts)
            for (const condition third : contacts)
                expect_solutions({first, second, third}, 8, means::construction);
}

TEST(circle_problems, distances_may_take_the_place_of_contacts) {
    for (const condition first : clearances)
        for (const condition second : contacts)
            for (const condition third : {through_point, touches_line, touches_enclosed_circle, clears_point,
                                          clears_line, clears_circle})
                expect_solutions({first, second, third}, 4, means::construction);
}

/// About a point, the centre is constructed only for circles through points and on lines.
bool has_construction(condition on_centre, condition first, condition second) {
    const bool circles_a_point =
        on_centre == centre_off_point || on_centre == centre_on_circle || on_centre == centre_as_far_as_point;
    // Relies on through_point and touches_line being the two lowest enumerators: one circle among
    // the contacts lifts the maximum to at least 2.
    return !circles_a_point || std::max(first, second) <= touches_line;
}

TEST(circle_problems, a_condition_on_the_centre_goes_with_any_two_contacts) {
    for (const condition on_centre : centre_conditions)
        for (const condition first : contacts)
            for (const condition second : contacts)
                expect_solutions({first, second, on_centre}, 4,
                                 has_construction(on_centre, first, second) ? means::construction
                                                                            : means::any);
}

TEST(circle_problems, a_condition_on_the_centre_goes_with_distances_from_the_rim) {
    for (const condition on_centre : centre_conditions)
        for (const condition first : clearances)
            for (const condition second : {through_point, touches_line, touches_circle_outside, clears_line})
                expect_solutions({first, second, on_centre}, 2, means::any);
}

// Both centre conditions act on the one point from centre(). With a single rim condition the
// determinant is just the cross product of their normals, so these cross at more than about 53
// degrees.
TEST(circle_problems, two_conditions_on_the_centre_leave_the_radius_to_a_contact) {
    for (const condition first : centre_conditions)
        for (const condition second : centre_conditions)
            for (const condition on_rim : contacts)
                expect_solutions({first, second, on_rim}, 2, means::any);
}

} // namespace
} // namespace sketch_solver::test
