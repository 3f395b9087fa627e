/*
 * Runs one set of plane curves, from a line to a spline whose speed drops to zero, through
 * evaluation, transformation and measurement. The expected values come from independent sources:
 * differences of neighbouring evaluations, a polygon of 7000 sides, or figures worked out by hand.
 * Lengths and parameters are checked as inverses of each other, also backwards and beyond a
 * curve's limits. The last test turns to the factories and to which of them may use or remove an
 * object.
 */
#include "host/curve_measures.h"
#include "host/errors.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

struct specimen {
    const char *name;
    std::unique_ptr<QEBPCurve> curve;
};

std::vector<specimen> specimens() {
    const QEBQuinticArc wave{{{0, 0}, {2, 6}, {4, 6}, {6, -6}, {8, -6}, {10, 0}}};
    const QEBQuinticArc loop{{{10, 0}, {20, -1}, {22, 8}, {9, 9}, {10, -3}, {18, -4}}};
    // Read as Bezier control points, their differences weighted 1 4 6 4 1 cancel at 0.5: 1.2 - 2.4
    // + 1.2 = 0 in u and -0.8 - 1.6 + 1.6 + 0.8 = 0 in v. The first derivative vanishes there, a
    // hard case for whatever relies on the speed.
    const QEBQuinticArc cusp{{{-1, 1}, {0.2, 0.2}, {0.2, -0.2}, {-0.2, -0.2}, {-0.2, 0.2}, {1, 1}}};
    std::vector<specimen> all;
    all.push_back({"line", QEBPLine({1, 2}, {7, 10}).Clone()});
    all.push_back({"arc", QEBPCircle({3, -1}, 4, 5, 9).Clone()});
    all.push_back({"ellipse", QEBPEllipse({1, 1}, 0.4, 5, 3, 1, 1 + QEB2PI).Clone()});
    all.push_back({"thin ellipse", QEBPEllipse({0, 0}, 0, 10, 0.05, 0.3, 0.3 + QEB2PI).Clone()});
    all.push_back({"hyperbola", QEBPHyperbola({-2, 0}, 1, 2, 0.5, {-2, 1.5}).Clone()});
    all.push_back({"parabola", QEBPParabola({0, 3}, 4, 0.7, {-3, 4}).Clone()});
    all.push_back({"spline with a corner and a loop", QEBPSpline({-1, 2, 2.5}, {wave, loop}).Clone()});
    all.push_back({"spline that stands still", QEBPSpline({0, 1}, {cusp}).Clone()});
    return all;
}

/// A fine polygon, against which the measures are checked.
std::vector<QEBSurParam> polygon_of(const QEBPCurve &curve) {
    // The spline runs from -1 to 2.5, so a side spans 0.0005 and the joint at 2 is corner 6000.
    constexpr int SIDES = 7000; // puts a corner on the spline's joint
    std::vector<QEBSurParam> corners;
    for (int i = 0; i <= SIDES; ++i)
        corners.push_back(
            curve.Eval(std::lerp(curve.GetLimits().low, curve.GetLimits().high, 1.0 * i / SIDES)).point);
    return corners;
}

TEST(plane_curves, derivatives_agree_with_differences) {
    for (const auto &[name, curve] : specimens()) {
        SCOPED_TRACE(name);
        // On the first spline these fractions give -0.65, 1.1 and 2.325, away from the joint at 2,
        // where a difference would mix two arcs.
        for (const double fraction : {0.1, 0.6, 0.95}) {
            const double t = std::lerp(curve->GetLimits().low, curve->GetLimits().high, fraction);
            const QEBCrvEvaluation before = curve->Eval(t - 1e-6), at = curve->Eval(t),
                                   after = curve->Eval(t + 1e-6);
            // Compares the slope of one member of the evaluation with the derivative one order
            // higher. The slack grows with the size of the derivative.
            const auto expect_derivative = [&](auto value, QEBMathVector2D derivative) {
                EXPECT_LE(((after.*value - before.*value) * 5e5 - derivative).Norm(),
                          1e-6 * (1 + derivative.Norm()));
            };
            expect_derivative(&QEBCrvEvaluation::point, at.first);
            expect_derivative(&QEBCrvEvaluation::first, at.second);
            expect_derivative(&QEBCrvEvaluation::second, at.third);
        }
    }
}

TEST(plane_curves, points_keep_their_parameters_under_a_mirroring_similarity) {
    // Both vectors are 2 long and perpendicular, and the determinant is -1.44 - 2.56 = -4, so the
    // map doubles lengths and mirrors.
    const QEBMathTransformation2D map{{1.2, 1.6}, {1.6, -1.2}, {5, -7}};
    for (const auto &[name, curve] : specimens()) {
        SCOPED_TRACE(name);
        const auto moved = curve->Clone();
        moved->Transform(map);
        for (const double t : {curve->GetLimits().low, 0.3, curve->GetLimits().high})
            EXPECT_LT((moved->Eval(t).point - map.MapPoint(curve->Eval(t).point)).Norm(), 1e-11);
        EXPECT_THROW(moved->Transform({{1, 2}, {2, 4}, {}}), QEBError);
    }

    QEBPCircle circle({1, 0}, 3, 0, 1);
    // Stretching one axis alone would make the circle an ellipse. The radius of 6 after the next
    // transformation, twice 3, shows that the refused one left it unchanged.
    EXPECT_THROW(circle.Transform({{2, 0}, {0, 1}, {}}), QEBError);
    circle.Transform(map);
    EXPECT_NEAR(circle.GetRadius(), 6, 1e-12);
    EXPECT_TRUE(circle.IsMirrored());
}

TEST(plane_curves, refuse_data_that_make_no_curve) {
    const double nan = std::nan("");
    const QEBQuinticArc arc{{{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}}};
    EXPECT_THROW(QEBPLine({1, 1}, {1, 1}), QEBError);
    EXPECT_THROW(QEBPLine({nan, 1}, {1, 1}), QEBError);
    EXPECT_THROW(QEBPCircle({}, 0, 0, 1), QEBError);
    EXPECT_THROW(QEBPCircle({}, 1, 1, 0), QEBError);
    EXPECT_THROW(QEBPEllipse({}, nan, 2, 1, 0, 1), QEBError);
    EXPECT_THROW(QEBPParabola({}, 0, -1, {0, 1}), QEBError);
    EXPECT_THROW(QEBPSpline({}, {}), QEBError);
    EXPECT_THROW(QEBPSpline({0, 0}, {arc}), QEBError);
    EXPECT_THROW(QEBPSpline({0, 1, 2}, {arc}), QEBError);
    // The counts fit here, but the first arc ends at (5, 0) while the second starts at (0, 0), so
    // they do not join.
    EXPECT_THROW(QEBPSpline({0, 1, 2}, {arc, arc}), QEBError);
}

TEST(curve_measures, length_and_box_agree_with_a_fine_polygon) {
    for (const auto &[name, curve] : specimens()) {
        SCOPED_TRACE(name);
        const std::vector<QEBSurParam> corners = polygon_of(*curve);
        double length = 0;
        for (std::size_t i = 1; i < corners.size(); ++i)
            length += (corners[i] - corners[i - 1]).Norm();
        const auto [low, high] = curve->GetLimits();
        // Measured from high to low, so the length comes out negative. A polygon is a little
        // shorter than its curve, hence the relative slack.
        EXPECT_NEAR(QEBMassProperties1D(*curve).GetLengthFromParams(high, low), -length, 1e-5 * length);

        const QEBSurLimits box = QEBBoxOfCurve(*curve, curve->GetLimits());
        for (const auto coordinate : {&QEBSurParam::u, &QEBSurParam::v}) {
            const auto [least, greatest] = std::ranges::minmax(corners, {}, coordinate);
            EXPECT_NEAR(box.low.*coordinate, least.*coordinate, 1e-4);
            EXPECT_NEAR(box.high.*coordinate, greatest.*coordinate, 1e-4);
        }
    }
}

TEST(curve_measures, a_length_leads_back_to_its_parameter) {
    for (const auto &[name, curve] : specimens()) {
        SCOPED_TRACE(name);
        const QEBMassProperties1D measure(*curve);
        const auto at = [&](double fraction) {
            return std::lerp(curve->GetLimits().low, curve->GetLimits().high, fraction);
        };
        // Fractions of the parameter range: forwards, backwards, standing still and, with 1.1,
        // beyond the end.
        for (const auto &[from, to] : {std::pair{0.0, 1.0}, {0.9, 0.1}, {0.5, 0.8}, {0.3, 0.3}, {0.2, 1.1}})
            EXPECT_NEAR(measure.GetParamFromLength(at(from), measure.GetLengthFromParams(at(from), at(to))),
                        at(to), 1e-9);
        EXPECT_THROW(measure.GetParamFromLength(0, std::nan("")), QEBError);
        EXPECT_THROW(measure.GetLengthFromParams(0, std::nan("")), QEBError);
    }
}

TEST(curve_measures, an_ellipse_is_measured_over_any_number_of_turns) {
    const double perimeter = 25.52699886339813;
    const QEBPEllipse ellipse({}, 0, 5, 3, 0, QEB2PI);
    const QEBMassProperties1D measure(ellipse);
    const double turn = ellipse.GetPeriod();
    EXPECT_NEAR(measure.GetLengthFromParams(1, 1 + turn), perimeter, 1e-11);
    // By symmetry a quarter turn that starts on an axis is a quarter of the perimeter, so 16 +
    // 1000.25 turns make 1016.25 perimeters.
    EXPECT_NEAR(measure.GetLengthFromParams(-16 * turn, 1000.25 * turn), 1016.25 * perimeter, 1e-7);
    EXPECT_NEAR(measure.GetParamFromLength(0, -1000.5 * perimeter), -1000.5 * turn, 1e-7);
}

TEST(curve_measures, a_spline_has_no_length_far_beyond_its_ends) {
    // Evenly spaced points make parameter and length advance alike, so 3 on from 8 is 11, one
    // beyond the end at 10. A length of 1e5 is out of reach in both directions and must be
    // refused.
    const QEBQuinticArc straight{{{0, 0}, {2, 0}, {4, 0}, {6, 0}, {8, 0}, {10, 0}}};
    const QEBPSpline spline({0, 10}, {straight});
    const QEBMassProperties1D measure(spline);
    EXPECT_NEAR(measure.GetParamFromLength(8, 3), 11, 1e-9);
    for (const double length : {1e5, -1e5})
        EXPECT_THROW(measure.GetParamFromLength(5, length), QEBError);
}

TEST(curve_measures, no_place_on_a_curve_is_nearer_than_the_nearest) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> spread(-1, 1);
    for (const auto &[name, curve] : specimens()) {
        SCOPED_TRACE(name);
        const std::vector<QEBSurParam> corners = polygon_of(*curve);
        for (int trial = 0; trial < 24; ++trial) {
            // Gives 0.01, 0.1, 1 and 10 in turn, so the points lie close to the curve as well as
            // far from it.
            const double reach = std::pow(10.0, trial % 4 - 2);
            const QEBSurParam point =
                corners[random() % corners.size()] + QEBSurParam{spread(random), spread(random)} * reach;
            const auto [distance, parameter] = QEBNearestOnCurve(*curve, point);
            EXPECT_NEAR((curve->Eval(parameter).point - point).Norm(), distance, 1e-12);
            EXPECT_TRUE(curve->GetLimits().low <= parameter && parameter <= curve->GetLimits().high);
            // Checked in one direction only: no corner may be nearer, but the nearest place itself
            // can lie between two corners.
            EXPECT_TRUE(std::ranges::none_of(
                corners, [&](QEBSurParam corner) { return (corner - point).Norm() < distance - 1e-12; }));
        }
    }
}

TEST(geometry_factory, owns_what_it_makes_and_nothing_else) {
    QEBGeoFactory factory;
    QEBGeoFactory other;
    QEBPlane *plane = factory.CreatePlane({});
    QEBPlane *wall = other.CreatePlane({{0, 0, 5}, {0, 1, 0}, {0, 0, 1}});
    const QEBPLine *line = factory.CreatePLine(plane, {1, 2}, {1, 6});
    EXPECT_THROW(factory.CreatePointOnSurface(wall, {}), QEBError);
    EXPECT_THROW(factory.CreatePointOnSurface(nullptr, {}), QEBError);

    const QEBPCurve *copy = other.CreateCopy(wall, *line);
    EXPECT_EQ(copy->GetFactory(), &other);
    EXPECT_TRUE(line->Clone()->IsUnusable());

    // The copy belongs to the other factory and a null pointer to none, so neither call changes
    // the count: plane and line remain. Removing the plane then takes its line along.
    factory.Remove(copy);
    factory.Remove(nullptr);
    EXPECT_EQ(factory.GetNumberOfObjects(), 2);
    factory.Remove(plane);
    EXPECT_EQ(factory.GetNumberOfObjects(), 0);
    // Parameter 4 is 4 along the line from (1, 2), at (1, 6), and the wall puts that at y = 1 and
    // z = 5 + 6 = 11.
    EXPECT_EQ(copy->EvalInSpace(4).SquareDistanceTo({0, 1, 11}), 0.0);
}

} // namespace
