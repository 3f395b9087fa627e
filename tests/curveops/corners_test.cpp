// Fillets and chamfers.

#include "tests/model/curve_zoo.h"

#include "curveops/chamfer.h"
#include "curveops/corner.h"

namespace sketch_solver::testing_host {
namespace {

constexpr double degree = QEBPI / 180;
using value = std::optional<double>;

// A size that is left out becomes a null pointer, which leaves it to the call to find one. The
// pointer leads into the argument, so that must outlive the call.
const double *given(const value &number) { return number ? &*number : nullptr; }

std::vector<double> data_of(const QEBQZGeometryH &geometry) {
    std::vector<double> data(static_cast<std::size_t>(geometry->GetSizeOfData()));
    geometry->GetData(data.data());
    return data;
}

// Builds crossings of two curves at the origin, and keeps the curves that the tests share. The
// fillet and the bevel are the output of one call after another, so a test must copy what it wants
// to compare before it calls again.
class corners : public curve_zoo {
protected:
    /// Two curves that cross at the origin, and a point near it in one of their four sectors.
    struct crossing {
        QEBQZCurveBdH curves[2];
        // Unit tangents at the origin that bound the picked sector. The curve itself may run
        // against its leg.
        QEBQZMathDirection legs[2];
        QEBQZMathPoint picked;

        double sector() const { return std::acos(legs[0] * legs[1]); }
    };

    /// Bends gently, and passes the origin along `direction` or against it.
    QEBQZCurveBdH through_origin(int kind, const QEBQZMathDirection &direction) {
        // Two tosses, one for the sense in which the curve runs and one for the side to which it
        // bends, so that no check can lean on either.
        const QEBQZMathDirection along = between(-1, 1) < 0 ? -direction : direction,
                                 aside = between(-1, 1) < 0 ? -along.Normal() : along.Normal();
        const double size = between(25, 60);
        if (kind == 0)
            return line(-3 * along, 8 * along);
        if (kind == 1)
            return circle(size * aside.GetX(), size * aside.GetY(), size);
        if (kind == 2)
            return ellipse(size * aside, size, size * between(0.9, 1.4), aside);
        return spline({-16 * along + 3 * aside,
                       -8 * along + 0.6 * aside,
                       {0, 0},
                       8 * along + 0.6 * aside,
                       16 * along + 3 * aside});
    }

    template <class Check>
    void for_many_crossings(Check check) {
        // All 16 pairs of kinds come up, 12 times each. An ASSERT inside the check only leaves the
        // check, so the loop itself must look for a failure.
        for (int round = 0; round < 16 * 12 && !HasFailure(); ++round) {
            const double start = between(0, QEB2PI),
                         opening = between(50, 130) * degree * (between(-1, 1) < 0 ? -1 : 1);
            crossing made;
            made.legs[0] = {std::cos(start), std::sin(start)};
            made.legs[1] = {std::cos(start + opening), std::sin(start + opening)};
            made.curves[0] = through_origin(round % 4, made.legs[0]);
            made.curves[1] = through_origin(round / 4 % 4, made.legs[1]);
            // Positive shares of both legs lie between them. The pick keeps at least 0.2 * sin(50)
            // = 0.15 from either leg, several times what the curves bend away from them so near
            // the origin.
            made.picked = between(0.2, 0.5) * made.legs[0] + between(0.2, 0.5) * made.legs[1];
            SCOPED_TRACE(name_of(made.curves[0]) + " and " + name_of(made.curves[1]) + " in round " +
                         std::to_string(round));
            check(made);
        }
    }

    /// The tangent of the support at `place`, which must lie on it, ahead of the corner.
    static QEBQZMathDirection expect_on_leg(const crossing &corner, int side, const QEBQZMathPoint &place) {
        double param = 0;
        const QEBQZCurveH support = corner.curves[side]->GetSupport();
        support->EvalDistance(place, param);
        EXPECT_TRUE(is_near(support->PointAt(param), place));
        // The curve bends, so a place on it lies only nearly along the leg: up to acos(0.95),
        // about 18 degrees, is allowed. On the far side of the origin the product would be close
        // to -1.
        EXPECT_GT(QEBQZMathDirection(place) * corner.legs[side], 0.95);
        // Runs in the sense of the support, which may be towards the corner.
        return tangent_at(support, param);
    }

    QEBQZCurveBdH x_axis = line({0, 0}, {10, 0}), y_axis = line({0, 0}, {0, 10}), round = circle(0, 0, 5);
    QEBQZCircleBdH fillet = make<QEBQZCircleBd>();
    QEBQZLineBdH bevel = make<QEBQZLineBd>();
};

TEST_F(corners, known_fillets) {
    const QEBQZCurveBdH oval = ellipse({0, 0}, 5, 3);
    // Before mirroring, each fillet touches the x axis from above, so the centre's height is the
    // radius. Inside the circle of radius 5 a fillet of radius 1 has its centre 4 from the origin,
    // at x = sqrt(16 - 1) = 3.872983; outside it is 6 away, at sqrt(36 - 1) = 5.916080. Between
    // the axes, circles of radius 1 and 5 pass through (1, 2), but only the larger does so with
    // the arc that faces the corner.
    const struct {
        QEBQZCurveBdH other;
        QEBQZMathPoint picked;
        value radius;
        QEBQZMathPoint centre;
    } cases[] = {{y_axis, {1, 2}, 1, {1, 1}},
                 {y_axis, {1, 2}, {}, {5, 5}},
                 {y_axis, {1, 2}, 20, {20, 20}},
                 {round, {4, 1}, 1, {3.872983, 1}},
                 {round, {4, 1}, {}, {2.279241, 1.980506}},
                 {round, {4, 1}, 2.4, {1, 2.4}},
                 {round, {5.5, 1}, 1, {5.916080, 1}},
                 {round, {5.5, 1}, {}, {8.272542, 4.343496}},
                 {oval, {5.5, 0.5}, 0.5, {5.445329, 0.5}},
                 {oval, {5.5, 0.5}, {}, {7.402994, 3.871385}}};
    for (const auto &asked : cases) {
        for (const QEBQZMathVector mirror : {QEBQZMathVector(1, 1), {-1, 1}, {-1, -1}, {1, -1}}) {
            SCOPED_TRACE(&asked - cases);
            const auto mirrored = [&](const QEBQZMathPoint &place) {
                return QEBQZMathPoint(place.GetX() * mirror.GetX(), place.GetY() * mirror.GetY());
            };
            ASSERT_EQ(Corner(x_axis, asked.other, mirrored(asked.picked), given(asked.radius), fillet), S_OK);
            EXPECT_TRUE(is_near(fillet->GetCenter(), mirrored(asked.centre), 2e-6));
            EXPECT_NEAR(fillet->GetRadius(), asked.centre.GetY(), 2e-6);
            // The contacts also bound a second arc, of more than half a turn, on the side away
            // from the corner.
            EXPECT_LT(extents(fillet).high - extents(fillet).low, QEBPI);
        }
    }
}

TEST_F(corners, a_round_ellipse_takes_the_fillets_of_a_circle) {
    const QEBQZCurveBdH wheel = circle(0, 3, 5), oval = ellipse({0, 3}, 5, 5);
    for (const QEBQZMathPoint &picked :
         {QEBQZMathPoint(1.25, 0.25), {2.25, 0.75}, {3.25, 2.75}, {4.5, 0.1}, {4.25, -2.75}}) {
        ASSERT_EQ(Corner(wheel, x_axis, picked, nullptr, fillet), S_OK);
        // Copied, since the next call writes to the same fillet.
        const QEBQZMathPoint centre = fillet->GetCenter();
        ASSERT_EQ(Corner(oval, x_axis, picked, nullptr, fillet), S_OK) << picked.GetX();
        EXPECT_TRUE(is_near(fillet->GetCenter(), centre)) << picked.GetX();
    }
}

TEST_F(corners, fillets_between_parallels_and_concentric_circles) {
    // The gap of 2 fixes the radius at 1, and the pick only the place along the lines: 3 - sqrt(1
    // - 0.5 * 0.5) = 2.133975.
    ASSERT_EQ(Corner(x_axis, line({0, 2}, {10, 2}), {3, 0.5}, nullptr, fillet), S_OK);
    EXPECT_TRUE(is_near(fillet->GetCenter(), {2.133975, 1}));
    ASSERT_EQ(Corner(circle(1, 0, 1), circle(1, 0, 3), {2.7, 0}, nullptr, fillet = make<QEBQZCircleBd>()),
              S_OK);
    // Two mirror images pass through a pick on the x axis, with their centres 30 degrees to either
    // side of it as seen from (1, 0), so only the radius and the distance are checked.
    EXPECT_NEAR(fillet->GetRadius(), 1, 1e-9);
    EXPECT_NEAR(fillet->GetCenter().DistanceTo({1, 0}), 2, 1e-9);
}

TEST_F(corners, a_fillet_touches_both_curves_in_the_sector_that_was_picked) {
    for_many_crossings([&](const crossing &corner) {
        for (const value &radius : {value(between(0.2, 2)), value()}) {
            ASSERT_EQ(Corner(corner.curves[0], corner.curves[1], corner.picked, given(radius), fillet), S_OK)
                << radius.value_or(0);
            // The arc is expected to begin on the first curve, save when a radius is to be found
            // for a line followed by a circle: then it begins on the circle.
            const bool from_circle = !radius && corner.curves[0]->IsA(QEBQZLineBd_Type) &&
                                     corner.curves[1]->IsA(QEBQZCircleBd_Type);
            for (const int side : {0, 1}) {
                const QEBQZMathPoint contact =
                    (side == 0) != from_circle ? fillet->GetBegin() : fillet->GetEnd();
                EXPECT_NEAR(expect_on_leg(corner, side, contact) *
                                QEBQZMathDirection(contact - fillet->GetCenter()),
                            0, 1e-6);
            }
            EXPECT_NEAR(radius ? fillet->GetRadius() - *radius
                               : brute_distance(fillet, corner.picked).distance,
                        0, 1e-6);
            EXPECT_LT(point_along(fillet, 0.5).Norm(), fillet->GetCenter().Norm()) << "it faces the corner";
        }
    });
}

TEST_F(corners, a_fillet_that_fails_leaves_the_arc_as_it_was) {
    fillet->Set3PointsArc({1, 0}, {0, -1}, {-1, 0}, 1);
    const std::vector<double> before = data_of(fillet);
    const QEBQZCurveBdH parallel = line({0, 2}, {10, 2}), erased = line({0, 0}, {1, 1});
    erased.Erase();
    // A request that no fillet can meet fails, while arguments that make no sense are refused.
    // With radius 2.6 the centre would have to be 5 - 2.6 = 2.4 from the origin and yet 2.6 above
    // the axis, so 2.5 is the limit.
    const struct {
        QEBQZCurveBdH other;
        QEBQZMathPoint picked;
        value radius;
        HRESULT status;
    } cases[] = {{y_axis, {1, 2}, 0, E_FAIL},
                 {y_axis, {3, 0}, {}, E_FAIL},
                 {round, {4, 1}, 2.6, E_FAIL},
                 {parallel, {1, 1}, 3, E_FAIL},
                 {parallel, {1, 3}, {}, E_FAIL},
                 {line({0, 0}, {10, 0.001}), {-5, 3}, 1, E_FAIL},
                 {make<QEBQZSplineBd>(), {1, 2}, 1, E_FAIL},
                 {y_axis, {1, 2}, -1, E_INVALIDARG},
                 {y_axis, {1, 2}, NAN, E_INVALIDARG},
                 {y_axis, {NAN, 2}, 1, E_INVALIDARG},
                 {x_axis, {1, 2}, 1, E_INVALIDARG},
                 {erased, {1, 2}, 1, E_INVALIDARG},
                 {{}, {1, 2}, 1, E_INVALIDARG}};
    for (const auto &asked : cases) {
        EXPECT_EQ(Corner(x_axis, asked.other, asked.picked, given(asked.radius), fillet), asked.status)
            << &asked - cases;
        EXPECT_EQ(data_of(fillet), before);
    }
    EXPECT_EQ(Corner(x_axis, y_axis, {1, 2}, nullptr, {}), E_INVALIDARG);
}

TEST_F(corners, known_chamfers) {
    // The steep line climbs at 60 degrees. On its obtuse side the sector is 120, so a chamfer at
    // 30 degrees cuts both legs at 2.232051; on the other side 60 degrees make an equilateral
    // triangle with sides of 1.961880.
    const QEBQZCurveBdH steep = line({0, 0}, {1, std::sqrt(3)}), parallel = line({0, 2}, {10, 2});
    // Mode 1 takes the chamfer's length and its angle to the first curve, mode 2 a distance from
    // the corner on each curve, mode 3 a distance on the first and the angle. Distances are
    // straight: (4.9, 0.994987) is 1 from the corner (5, 0). Length 2 at 30 degrees gives 2 *
    // cos(30) = 1.732051 and 2 * sin(30) = 1. Parallels have no corner, so distances count from an
    // end of the segment, as from (10, 0) back to (9, 0).
    const struct {
        QEBQZCurveBdH other;
        QEBQZMathPoint picked;
        int mode;
        value first, second;
        QEBQZMathPoint from, to;
    } cases[] = {{y_axis, {1, 1}, 1, {}, {}, {2, 0}, {0, 2}},
                 {y_axis, {1, 1}, 1, std::sqrt(2), {}, {1, 0}, {0, 1}},
                 {y_axis, {1, 1}, 1, {}, 30 * degree, {2.732051, 0}, {0, 1.577350}},
                 {y_axis, {1, 1}, 1, 2, 30 * degree, {1.732051, 0}, {0, 1}},
                 {y_axis, {1, 1}, 2, 1, 3, {1, 0}, {0, 3}},
                 {y_axis, {1, 1}, 2, 3, {}, {3, 0}, {0, 1.5}},
                 {y_axis, {1, 1}, 2, {}, 3, {1.5, 0}, {0, 3}},
                 {y_axis, {1, 1}, 3, 2, 30 * degree, {2, 0}, {0, 1.154701}},
                 {y_axis, {-1, -1}, 3, 2, {}, {-2, 0}, {0, -2}},
                 {steep, {-0.5, 1}, 1, {}, 30 * degree, {-2.232051, 0}, {1.116025, 1.933013}},
                 {steep, {1.5, 0.8}, 1, {}, 60 * degree, {1.961880, 0}, {0.980940, 1.699038}},
                 {round, {4.5, 0.5}, 2, 1, 1, {4, 0}, {4.9, 0.994987}},
                 {round, {4.5, 0.5}, 2, 1, {}, {4, 0}, {4.915476, 0.915476}},
                 {round, {4.5, 0.5}, 3, 1, 30 * degree, {4, 0}, {4.968627, 0.559237}},
                 {parallel, {3, 1}, 1, 2, {}, {3, 0}, {3, 2}},
                 {parallel, {3, 1}, 1, {}, 45 * degree, {2, 0}, {4, 2}},
                 {parallel, {3, 1}, 2, 1, 2, {1, 0}, {2, 2}},
                 {parallel, {8, 1}, 3, 1, 45 * degree, {9, 0}, {7, 2}},
                 {parallel, {4.5, 1}, 3, 1, 45 * degree, {9, 0}, {7, 2}},
                 {parallel, {9.5, 1}, 3, 1, 45 * degree, {11, 0}, {9, 2}}};
    for (const auto &asked : cases) {
        SCOPED_TRACE(&asked - cases);
        ASSERT_EQ(Chamfer(x_axis, asked.other, asked.picked, given(asked.first), given(asked.second),
                          asked.mode, bevel),
                  S_OK);
        EXPECT_TRUE(is_near(bevel->GetBegin(), asked.from));
        EXPECT_TRUE(is_near(bevel->GetEnd(), asked.to));
    }
}

TEST_F(corners, a_chamfer_has_the_sizes_asked_for_in_each_of_its_forms) {
    for_many_crossings([&](const crossing &corner) {
        // The angles of the triangle that is cut off sum to half a turn, so the one at the start
        // must stay below that minus the sector, or the chamfer would miss the second leg. A
        // sector of 60 degrees gives angles from 42 to 72.
        const double size = between(1.6, 2.2), other_size = between(1.6, 2.2),
                     angle = (QEBPI - corner.sector()) * between(0.35, 0.6);
        const struct {
            chamfer_mode mode;
            value first, second;
        } forms[] = {{LENGTH_AND_ANGLE, {}, {}},        {LENGTH_AND_ANGLE, size, {}},
                     {LENGTH_AND_ANGLE, {}, angle},     {LENGTH_AND_ANGLE, size, angle},
                     {TWO_DISTANCES, size, other_size}, {TWO_DISTANCES, size, {}},
                     {TWO_DISTANCES, {}, other_size},   {DISTANCE_AND_ANGLE, size, angle}};
        for (const auto &form : forms) {
            SCOPED_TRACE(&form - forms);
            const auto &[mode, first, second] = form;
            ASSERT_EQ(Chamfer(corner.curves[0], corner.curves[1], corner.picked, given(first), given(second),
                              mode, bevel),
                      S_OK);
            const QEBQZMathPoint from = bevel->GetBegin(), to = bevel->GetEnd();
            const QEBQZMathDirection tangent = expect_on_leg(corner, 0, from), along = to - from;
            expect_on_leg(corner, 1, to);
            if (first) {
                EXPECT_NEAR(mode == LENGTH_AND_ANGLE ? from.DistanceTo(to) : from.Norm(), *first, 1e-6);
            }
            // An angle counts from the corner's tangent, but with a distance from that at the chamfer's
            // start.
            const QEBQZMathDirection back = mode == LENGTH_AND_ANGLE ? -corner.legs[0]
                                            : tangent * from > 0     ? -tangent
                                                                     : tangent;
            if (second) {
                EXPECT_NEAR(mode == TWO_DISTANCES ? to.Norm() : std::acos(along * back), *second, 1e-6);
            }
            // A length without an angle does not bring the chamfer to the pick: sqrt(2) with the
            // pick (1, 1) between the axes runs from (1, 0) to (0, 1). That form is therefore left
            // out.
            if (mode == TWO_DISTANCES ? !first || !second : !first) {
                EXPECT_NEAR(along ^ (corner.picked - from), 0, 1e-6);
            }
        }
    });
}

TEST_F(corners, a_chamfer_that_fails_leaves_the_line_as_it_was) {
    const std::vector<double> before = data_of(bevel);
    const QEBQZCurveBdH parallel = line({0, 2}, {10, 2});
    // From (1, 0) through the pick (1, 1) the chamfer runs parallel to the y axis, and from (0.5,
    // 0) it meets that axis at y = -1, behind the corner. No point of the circle of radius 5 is 11
    // away from (5, 0).
    const struct {
        QEBQZCurveBdH other;
        int mode;
        value first, second;
        HRESULT status;
    } cases[] = {{y_axis, 2, 1, {}, E_FAIL},        {y_axis, 2, 0.5, {}, E_FAIL},
                 {parallel, 1, 3, {}, E_FAIL},      {parallel, 3, 1, {}, E_FAIL},
                 {round, 2, 1, 11, E_FAIL},         {y_axis, 0, {}, {}, E_INVALIDARG},
                 {y_axis, 4, {}, {}, E_INVALIDARG}, {y_axis, 3, 1, 90 * degree, E_INVALIDARG},
                 {y_axis, 1, 0, {}, E_INVALIDARG},  {y_axis, 2, 1, -1, E_INVALIDARG},
                 {y_axis, 2, NAN, 1, E_INVALIDARG}, {x_axis, 1, {}, {}, E_INVALIDARG},
                 {{}, 1, {}, {}, E_INVALIDARG}};
    for (const auto &asked : cases) {
        EXPECT_EQ(
            Chamfer(x_axis, asked.other, {1, 1}, given(asked.first), given(asked.second), asked.mode, bevel),
            asked.status)
            << &asked - cases;
        EXPECT_EQ(data_of(bevel), before);
    }
}

} // namespace
} // namespace sketch_solver::testing_host
