#include "tests/solver/host_sketch.h"

namespace sketch_solver::testing_host {
namespace {

class deduction : public host_sketch {
protected:
    /// A step profile, drawn by hand: no two ends meet, no line is quite level or upright.
    void draw_outline() {
        const QEBQZMathPoint corners[] = {{10, 10},   {90, 10.1}, {90.1, 30},
                                          {50, 30.1}, {49.9, 60}, {10.1, 60.1}};
        for (int i = 0; i < 6; ++i)
            sides.Append(line(corners[i] + QEBQZMathVector(0.02, -0.03), corners[(i + 1) % 6]));
    }

    int count(const QEBQZType &type) { return static_cast<int>(members_of(model, type).size()); }

    void expect_square_and_closed() {
        for (int i = 1; i <= 6; ++i) {
            const QEBQZLineBdH side = sides[i], next = sides[i % 6 + 1];
            const QEBQZMathVector run = side->GetEnd() - side->GetBegin();
            EXPECT_NEAR(i % 2 ? run.GetY() : run.GetX(), 0, 1e-6) << i;
            EXPECT_TRUE(is_near(side->GetEnd(), next->GetBegin())) << i;
        }
    }

    QEBListValQEBQZGeometryH sides;
    const double tolerance = 0.2, angular_tolerance = 0.02;
};

TEST_F(deduction, closes_and_squares_a_rough_outline) {
    draw_outline();
    circle(30, 30, 5);
    const int points_before = count(QEBQZCartesianPoint_Type), limits_before = count(QEBQZRelimit_Type);
    EXPECT_EQ(editor().DeduceConstraints(&tolerance, &angular_tolerance), S_OK);
    EXPECT_EQ(count(QEBQZCartesianPoint_Type) - points_before, 6);
    EXPECT_EQ(count(QEBQZRelimit_Type) - limits_before, 12);

    double width = 120;
    QEBQZConstraintFactory::Create(model, sides[2], sides[6], NULL_handler, Distance, &width);
    EXPECT_EQ(solve(), S_OK);
    expect_square_and_closed();
    EXPECT_NEAR(QEBQZLineBdH(sides[1])->GetBegin().DistanceTo(QEBQZLineBdH(sides[1])->GetEnd()), 120, 1e-6);
}

TEST_F(deduction, finds_nothing_within_a_tolerance_that_is_too_fine) {
    draw_outline();
    const int points_before = count(QEBQZCartesianPoint_Type);
    const double none = -1;
    EXPECT_EQ(editor().DeduceConstraints(&none, nullptr), S_OK);
    EXPECT_EQ(count(QEBQZCartesianPoint_Type) - points_before, 12);
    EXPECT_EQ(count(QEBQZParallel_Type), 0);

    QEBListValQEBQZGeometryH chain{line({0, 100}, {10, 100}), line({50, 100}, {60, 110})};
    editor().DeduceConstraints({}, {}, chain, nullptr, nullptr, DEDUCE_LIMITS | DEDUCE_CHAINED);
    EXPECT_EQ(chain.Size(), 5);
}

TEST_F(deduction, relates_and_dimensions_a_drawing_until_it_is_defined) {
    draw_outline();
    const QEBQZCircleBdH hole = circle(30, 30, 5), rim = circle(30.05, 30, 19.9);
    QEBListValQEBQZGeometryH targets = sides;
    targets.Append(hole);
    targets.Append(rim);
    EXPECT_EQ(
        editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, targets, &tolerance, &angular_tolerance,
                                   DEDUCE_LIMITS | DEDUCE_DIRECTIONS | DEDUCE_PAIRS | DEDUCE_DIMENSIONS),
        S_OK);
    EXPECT_FALSE(QEBQZConstraintIterator::Find(hole, rim, Concentricity).IsNull());
    EXPECT_FALSE(QEBQZConstraintIterator::Find(sides[1], rim, Tangency).IsNull());
    expect_all_well_defined();
    EXPECT_TRUE(is_near(hole->GetCenter(), {30, 30}, 0.5));

    EXPECT_EQ(change(QEBQZConstraintIterator::Find(rim, Radius), 18), S_OK);
    expect_all_well_defined();
    expect_square_and_closed();
    EXPECT_NEAR(hole->GetCenter().GetY() - QEBQZLineBdH(sides[1])->GetBegin().GetY(), 18, 1e-6);
}

TEST_F(deduction, leaves_the_references_where_they_are) {
    const QEBQZCartesianPointH left = point(0, 0), right = point(40, 0), top = point(40, 20);
    const QEBQZLineBdH base = side(left, right), wall = side(right, top);
    relate(Parallelism, base, horizontal());
    relate(Parallelism, wall, vertical());
    const QEBQZCircleBdH drawn_by_hand = circle(20, 5.03, 5);
    QEBListValQEBQZGeometryH targets{drawn_by_hand};
    EXPECT_EQ(
        editor().DeduceConstraints({base, wall}, {}, targets, &tolerance, &angular_tolerance, DEDUCE_PAIRS),
        S_OK);
    EXPECT_TRUE(is_near(drawn_by_hand->GetCenter(), {20, 5}));
    EXPECT_TRUE(is_near(left->GetPoint(), {0, 0}));
    EXPECT_TRUE(is_near(top->GetPoint(), {40, 20}));
}

TEST_F(deduction, dimensions_a_slanted_triangle_and_finds_its_mirror_points) {
    const QEBQZCartesianPointH left = point(-20, 10), right = point(20.05, 10), top = point(7, 40);
    QEBListValQEBQZGeometryH targets{left, right, top, side(left, right), side(right, top), side(top, left)};
    EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {vertical()}, targets, &tolerance,
                                         &angular_tolerance, 0),
              S_OK);
    EXPECT_EQ(count(QEBQZSymmetry_Type), 1);
    EXPECT_EQ(editor().DeduceConstraints({model->GetAbsoluteAxis()}, {}, targets, &tolerance,
                                         &angular_tolerance, DEDUCE_REFERENCES_FIRST | DEDUCE_DIMENSIONS),
              S_OK);
    model->MarkForRebuild();
    EXPECT_EQ(solve(), S_OK);
    expect_all_well_defined();
    EXPECT_TRUE(is_near(top->GetPoint(), {7, 40}, 0.1));
}

} // namespace
} // namespace sketch_solver::testing_host
