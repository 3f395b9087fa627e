// Intersections, distances, projections and the inside test: known cases, and every pair of classes against
// brute force.

#include "tests/model/curve_zoo.h"

#include "curveops/geometry_distance.h"
#include "curveops/inside_test.h"
#include "curveops/intersections.h"
#include "curveops/projections.h"

namespace sketch_solver::testing_host {
namespace {

// One meeting of two curves: the parameter on the first, the parameter on the second, and its
// kind. A crossing or touch takes one entry and may leave the kind out; a shared stretch takes
// two, STRETCH_START and then STRETCH_END.
struct entry {
    double first;
    double second;
    int kind = CROSSING;
};
using listing = std::vector<entry>;

// Lists all intersections and checks on the way what holds for any listing: S_OK if something is
// listed and S_FALSE if not, and both parameters of an entry leading to the same place within
// 2e-4. With `bounded` 1 the curves end at their limits; with 0 their supports are met, so lines
// also cross beyond their ends.
listing list_of(const QEBQZCurveH &first, const QEBQZCurveH &second, int bounded) {
    QEBRawColldouble params1, params2;
    QEBRawCollint kinds;
    const HRESULT status = EvalIntersection(first, second, params1, params2, kinds, bounded);
    EXPECT_EQ(status, kinds.Size() > 0 ? S_OK : S_FALSE);
    listing found;
    for (int i = 1; i <= kinds.Size(); ++i) {
        found.push_back({params1[i], params2[i], kinds[i]});
        EXPECT_TRUE(is_near(first->PointAt(params1[i]), second->PointAt(params2[i]), 2e-4));
    }
    return found;
}

// Both ends are included, so 100 chords give 101 points. The points lie on the curve but the
// chords between them cut its bends, which is why callers allow some slack.
std::vector<QEBQZMathPoint> polygon_of(const QEBQZCurveH &curve, int chords) {
    const auto [low, high] = extents(curve);
    std::vector<QEBQZMathPoint> polygon;
    for (int i = 0; i <= chords; ++i)
        polygon.push_back(curve->PointAt(std::lerp(low, high, double(i) / chords)));
    return polygon;
}

// Tests each edge of `first` against each edge of `second`, by the side of the edge's line on
// which the vertices lie. For the edge (0, 0) to (10, 0) and the chord (5, -5) to (5, 5) the sides
// are -50 and 50, the share is -50 / -100 = 0.5 and the place is (5, 0). `second` must not be
// empty, as its first point is read without a check.
std::vector<QEBQZMathPoint> crossings_of(const std::vector<QEBQZMathPoint> &first,
                                         const std::vector<QEBQZMathPoint> &second) {
    std::vector<QEBQZMathPoint> crossings;
    for (std::size_t i = 1; i < first.size(); ++i) {
        const QEBQZMathVector chord = first[i] - first[i - 1];
        const double dx = chord.GetX(), dy = chord.GetY(), offset = chord ^ first[i];
        double before = dx * second[0].GetY() - dy * second[0].GetX() - offset;
        for (std::size_t j = 1; j < second.size(); ++j) {
            const double after = dx * second[j].GetY() - dy * second[j].GetX() - offset;
            // A vertex exactly on the line counts as not below zero, so a polygon passing through
            // it changes side once, and one that just touches there changes twice or not at all.
            // That keeps the parity right for the inside test, and unequal signs keep the divisor
            // below from being zero.
            if ((before < 0) != (after < 0)) {
                const QEBQZMathPoint place =
                    second[j - 1] + before / (before - after) * (second[j] - second[j - 1]);
                // `way` runs from 0 to the squared length of the chord; leaving out the upper end
                // gives a crossing at a joint of `first` to one edge, not to both.
                if (const double way = (place - first[i - 1]) * chord; 0 <= way && way < chord * chord)
                    crossings.push_back(place);
            }
            before = after;
        }
    }
    return crossings;
}

class curve_pairs : public curve_zoo {
protected:
    static void expect_listing(const listing &found, const listing &expected) {
        ASSERT_EQ(found.size(), expected.size());
        for (std::size_t i = 0; i < found.size(); ++i) {
            EXPECT_NEAR(found[i].first, expected[i].first, 1e-6);
            EXPECT_NEAR(found[i].second, expected[i].second, 1e-6);
            EXPECT_EQ(found[i].kind, expected[i].kind);
        }
    }

    /// CURVE_PAIR_ROUNDS asks for more than one pair of each two classes.
    template <class Check>
    void for_every_pair(Check check) {
        const char *asked = std::getenv("CURVE_PAIR_ROUNDS");
        for (int round = 0; round < (asked ? std::atoi(asked) : 1); ++round) {
            // One number runs through all ordered pairs: the quotient picks the first class and
            // the remainder the second, so two classes meet in both orders and a class also meets
            // itself. A failure ends the walk.
            for (int pair = 0; pair < number_of_species * number_of_species && !HasFailure(); ++pair) {
                const QEBQZCurveH first = draw(species(pair / number_of_species)),
                                  second = draw(species(pair % number_of_species));
                SCOPED_TRACE(name_of(first) + " and " + name_of(second) + " in round " +
                             std::to_string(round));
                check(first, second);
            }
        }
    }

    /// Moves `curve` rigidly, so that it passes `place` along `tangent` at `param`.
    static void lay(const QEBQZCurveH &curve, double param, const QEBQZMathPoint &place,
                    const QEBQZMathVector &tangent) {
        const QEBQZMathPoint from = curve->PointAt(param);
        // The turn about `from` leaves that point where it is, so the shift by place - from still
        // brings it onto `place`; a turn about another point would carry it away.
        QEBQZMathTransformation motion =
            QEBQZMathTransformation(place - from) *
            QEBQZMathTransformation(from, tangent_at(curve, param).AngleTo(tangent));
        curve->ApplyTransfo(motion);
    }
    static bool can_be_moved(const QEBQZCurveH &curve) { return curve->IsKindOf(QEBQZCurveBd_Type); }
    static long count_near(const QEBQZCurveH &curve, const listing &found, const QEBQZMathPoint &place,
                           double reach) {
        return std::ranges::count_if(found, [&](const entry &listed) {
            return curve->PointAt(listed.first).DistanceTo(place) <= reach;
        });
    }
};

TEST_F(curve_pairs, lines_and_circles_are_listed_with_their_kinds) {
    constexpr int S = STRETCH_START, E = STRETCH_END;
    // `front` runs through 2 pi instead of starting below 0, so its parameters reach from 5.497787
    // to 7.068583. The point (4, 3), at 0.643501 on the whole circle, is therefore expected at
    // 6.926686 on the bounded arc and at 0.643501 on its support.
    const QEBQZCurveH base = line({0, 0}, {10, 0}), round = circle(0, 0, 5), chord = line({-10, 3}, {10, 3}),
                      front = circular_arc({0, 0}, 5, -45, 45);
    const listing along = {{-1e6, -1e6, S}, {1e6, 1e6, E}}, around = {{0, 0, S}, {QEB2PI, QEB2PI, E}};
    // The line y = 3 cuts the circle of radius 5 at x = -4 and x = 4, at the angles acos(-0.8) =
    // 2.498092 and acos(0.8) = 0.643501. The circles of `lens`, 8 apart, cross at (4, 3) and (4,
    // -3), which gives the same two angles and their mirror images below the axis.
    const listing through = {{-4, 2.498092}, {4, 0.643501}},
                  lens = {{0.643501, 2.498092}, {5.639684, 3.785094}};
    // A row without `supports` expects the same listing from the supports as from the bounded
    // curves. A line's parameter is its signed way from the point nearest the origin, so the line
    // from (16, 0) to (6, 0) pairs 6 with -6. A gap of 0.00005 still counts as a meeting: a line
    // that ends at 10 and one that starts at 10.00005 list one point.
    const struct {
        QEBQZCurveH first, second;
        listing bounded;
        std::optional<listing> supports = std::nullopt;
    } cases[] = {
        {base, line({5, -5}, {5, 5}), {{5, 0}}},
        {base, line({12, -5}, {12, 5}), {}, {{{12, 0}}}},
        {base, line({6, 0}, {16, 0}), {{6, 6, S}, {10, 10, E}}, along},
        {base, line({6, 1e-6}, {16, 1e-6}), {{6, 6, S}, {10, 10, E}}, along},
        {base, line({16, 0}, {6, 0}), {{6, -6, S}, {10, -10, E}}, {{{-1e6, 1e6, S}, {1e6, -1e6, E}}}},
        {base, line({10, 0}, {20, 0}), {{10, 10}}, along},
        {base, line({10.00005, 0}, {20, 0}), {{10, 10.00005}}, along},
        {base, line({12, 0}, {20, 0}), {}, along},
        {base, line({0, 1}, {10, 1}), {}},
        {chord, round, through},
        {chord, circular_arc({0, 0}, 5, 90, 180), {through[0]}, through},
        {line({4, -10}, {4, 10}), front, {{-3, 5.639684}, {3, 6.926686}}, {{{-3, 5.639684}, {3, 0.643501}}}},
        {round, circle(8, 0, 5), lens},
        {circular_arc({0, 0}, 5, 90, 180), circular_arc({8, 0}, 5, 90, 180), {}, lens},
        {round, circle(10, 0, 5), {{0, QEBPI}}},
        {round, circle(10.00005, 0, 5), {{0, QEBPI}}},
        {round, circle(2, 0, 3), {{0, 0}}},
        {round, circle(1.99995, 0, 3), {{0, 0}}},
        {round, circle(0, 0, 5), around},
        {front, circular_arc({0, 0}, 5, 0, 90), {{QEB2PI, 0, S}, {7.068583, 0.785398, E}}, around},
        {line({3, -10}, {3, 10}), ellipse({0, 0}, 5, 3), {{-2.4, 5.355890}, {2.4, 0.927295}}},
        {line({5, -10}, {5, 10}), ellipse({0, 0}, 5, 3), {{0, 0}}},
        {ellipse({0, 0}, 5, 3), ellipse({0, 0}, 5, 3), around},
        {ellipse({0, 0}, 5, 3),
         ellipse({0, 0}, 5, 3, {-1, 0}),
         {{0, QEBPI, S}, {QEBPI, QEB2PI, E}, {QEBPI, 0, S}, {QEB2PI, QEBPI, E}},
         {{{0, QEBPI, S}, {QEB2PI, 3 * QEBPI, E}}}},
    };
    for (const auto &pair : cases) {
        SCOPED_TRACE(&pair - cases);
        expect_listing(list_of(pair.first, pair.second, 1), pair.bounded);
        expect_listing(list_of(pair.first, pair.second, 0), pair.supports.value_or(pair.bounded));
    }

    double param1 = 0, param2 = 0;
    ASSERT_EQ(EvalIntersection(chord, round, {-3, 4}, param1, param2), S_OK);
    expect_listing({{param1, param2}}, {through[0]});
    EXPECT_EQ(EvalIntersection(base, base->GetSupport(), {0, 0}, param1, param2), E_INVALIDARG);
    EXPECT_EQ(EvalIntersection(base, QEBQZCurveH(), {0, 0}, param1, param2), E_INVALIDARG);
    EXPECT_EQ(EvalIntersection(base, make<QEBQZSplineBd>(), {0, 0}, param1, param2), E_FAIL);
    // The three refused calls must leave the parameters of the last good answer in place.
    expect_listing({{param1, param2}}, {through[0]});
}

TEST_F(curve_pairs, every_crossing_is_listed_once_and_the_nearest_is_found) {
    for_every_pair([&](const QEBQZCurveH &first, const QEBQZCurveH &second) {
        const listing found = list_of(first, second, 1);
        // Where the curves cross flatly or near a corner, the polygons tell nothing.
        const auto is_clear = [&](const QEBQZMathPoint &place) {
            // The cross product of the two unit tangents is the sine of the angle between them, so
            // 0.2 leaves out crossings flatter than about 11.5 degrees.
            const double on_first = brute_distance(first, place).param,
                         on_second = brute_distance(second, place).param;
            return std::abs(tangent_at(first, on_first) ^ tangent_at(second, on_second)) > 0.2;
        };
        for (const QEBQZMathPoint &place : crossings_of(polygon_of(first, 300), polygon_of(second, 300)))
            EXPECT_TRUE(count_near(first, found, place, 0.15) >= 1 || !is_clear(place));
        // The loop above finds missing entries, this one repeated ones: an entry counts itself, so
        // exactly 1 within 1e-4 means that no other names the same place.
        for (const entry &listed : found) {
            EXPECT_EQ(count_near(first, found, first->PointAt(listed.first), 1e-4), 1);
            EXPECT_TRUE(extents(first).low <= listed.first && listed.first <= extents(first).high);
            EXPECT_TRUE(extents(second).low <= listed.second && listed.second <= extents(second).high);
        }

        const QEBQZMathPoint picked = somewhere();
        double param1 = 0, param2 = 0;
        const HRESULT status = EvalIntersection(first, second, picked, param1, param2);
        // S_FALSE is accepted only beside an empty listing, so a pair with listed crossings must
        // also give the one nearest to `picked`.
        ASSERT_TRUE(status == S_OK || (status == S_FALSE && found.empty()));
        for (const entry &listed : found)
            EXPECT_LE(picked.DistanceTo(first->PointAt(param1)),
                      picked.DistanceTo(first->PointAt(listed.first)) + 1e-4);
    });
}

TEST_F(curve_pairs, curves_that_touch_or_meet_in_an_end_meet_there_once) {
    for_every_pair([&](const QEBQZCurveH &first, const QEBQZCurveH &second) {
        if (!can_be_moved(second))
            return;
        const auto [low1, high1] = extents(first);
        // Read once, before any motion: the meetings rely on a rigid motion leaving the parameters
        // of `second` as they are.
        const auto [low2, high2] = extents(second);
        // `turn` is the angle in radians between the tangents. In order: a touch between the ends,
        // an end that runs into the middle, two ends that continue smoothly, the same with a bend
        // of 0.002, and two ends at a sharp corner.
        const struct {
            double on_first, on_second, turn;
        } meetings[] = {{std::lerp(low1, high1, 0.43), std::lerp(low2, high2, 0.57), 0},
                        {std::lerp(low1, high1, 0.43), low2, 1},
                        {high1, low2, 0},
                        {high1, low2, 0.002},
                        {low1, high2, 2}};
        for (const auto &[on_first, on_second, turn] : meetings) {
            const QEBQZMathDirection tangent = tangent_at(first, on_first);
            const QEBQZMathPoint place = first->PointAt(on_first);
            // The shift of up to 1e-6 across the tangent keeps the contact from being exact, so
            // the meeting has to be found within a tolerance.
            lay(second, on_second, place + between(-1e-6, 1e-6) * tangent.Normal(),
                std::cos(turn) * tangent + std::sin(turn) * tangent.Normal());
            const listing found = list_of(first, second, 1);
            // Curves that bend alike stay within the tolerance far from where they touch.
            if (std::abs(curvature_at(first, on_first) - curvature_at(second, on_second)) > 0.03 ||
                turn > 0.1) {
                // At a sharp angle the place is well fixed, hence 1e-3. In a touch the gap grows
                // as half the curvature difference times the squared way: with 0.03 it reaches
                // 1e-4 after sqrt(2e-4 / 0.03) = 0.082, which 0.09 still covers.
                EXPECT_EQ(count_near(first, found, place, turn > 0.1 ? 1e-3 : 0.09), 1)
                    << turn << " at " << on_first << " of " << high1;
            } else {
                EXPECT_FALSE(found.empty());
            }
        }
    });
}

TEST_F(curve_pairs, a_curve_shares_one_stretch_with_a_copy_of_a_part_of_it) {
    for (int round = 0; round < 3 * static_cast<int>(species::arc); ++round) {
        const QEBQZCurveBdH whole = draw(species(round / 3));
        SCOPED_TRACE(name_of(whole));
        const QEBQZCCVBdH part = composite_of(whole);
        const QEBQZMathPoint from = point_along(whole, 0.21), to = point_along(whole, 0.83);
        ASSERT_TRUE(part->SetBegin(from) == S_OK && part->SetEnd(to) == S_OK);
        // Asked in both orders, as the stretch has to start at `from` whichever curve comes first.
        for (const bool is_part_first : {false, true}) {
            const QEBQZCurveH first = is_part_first ? QEBQZCurveH(part) : QEBQZCurveH(whole);
            const listing found = list_of(first, is_part_first ? QEBQZCurveH(whole) : QEBQZCurveH(part), 1);
            ASSERT_EQ(found.size(), 2U);
            EXPECT_TRUE(found[0].kind == STRETCH_START &&
                        is_near(first->PointAt(found[0].first), from, 3e-4));
            EXPECT_TRUE(found[1].kind == STRETCH_END && is_near(first->PointAt(found[1].first), to, 3e-4));
        }
    }
}

TEST_F(curve_pairs, no_two_points_of_the_supports_are_nearer_than_their_distance) {
    for_every_pair([&](const QEBQZCurveH &first, const QEBQZCurveH &second) {
        // Lines and circles are measured as a constraint holds them, which their own tests check.
        const auto is_plain = [](const QEBQZCurveH &curve) {
            return curve->GetSupport()->IsKindOf(QEBQZLine_Type) ||
                   curve->GetSupport()->IsKindOf(QEBQZCircle_Type);
        };
        if (is_plain(first) && is_plain(second))
            return;
        QEBQZMathTransformation apart(somewhere(20));
        second->ApplyTransfo(apart);
        if (!can_be_moved(second) && !second->IsA(QEBQZExternalCurve_Type))
            return;
        double distance = 0, param1 = 0, param2 = 0;
        ASSERT_EQ(EvalDistance(first, second, nullptr, nullptr, nullptr, distance, param1, param2), S_OK);
        EXPECT_NEAR(distance, first->PointAt(param1).DistanceTo(second->PointAt(param2)), 1e-6);
        const std::vector<QEBQZMathPoint> on_second = polygon_of(second, 100);
        double least = HUGE_VAL;
        for (const QEBQZMathPoint &one : polygon_of(first, 100))
            for (const QEBQZMathPoint &other : on_second)
                least = std::min(least, one.DistanceTo(other));
        // The sampled points lie on the curves, so the least of their 101 * 101 distances can't be
        // below the true one. The check goes one way, since the samples may miss the nearest pair.
        EXPECT_LE(distance, least + 1e-6);
    });

    double distance = 0, param1 = 0, param2 = 0;
    // The point (5, 13) is 3 above the top side, which runs from (10, 10) to (0, 10). That is the
    // third side, and a side takes one unit of the parameter, so its middle is at 2.5.
    ASSERT_EQ(EvalDistance(polyline({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, true), point(5, 13), nullptr,
                           nullptr, nullptr, distance, param1, param2),
              S_OK);
    EXPECT_TRUE(is_near({distance, param1}, {3, 2.5}));
    EXPECT_EQ(
        EvalDistance(make<QEBQZCCVBd>(), point(5, 13), nullptr, nullptr, nullptr, distance, param1, param2),
        E_FAIL);
}

TEST_F(curve_pairs, projections_on_a_circle) {
    const QEBQZCurveH round = circle(0, 0, 5);
    const std::size_t members = members_of(model).size();
    model->SetUpToDate();
    double param = 0, way = 0, foot[2];
    ASSERT_EQ(EvalProjection(round, {6, 8}, &param, foot), S_OK);
    EXPECT_TRUE(is_near(QEBQZMathPoint(foot), {3, 4}));
    // `way` is signed along the direction, and EvalProjection2 takes the nearer crossing on either
    // side, while `ahead` is the parameter of the one that lies forwards. From (1, 1) the circle
    // is met at y = 4.898979 and y = -4.898979: going down, the nearer is still the upper one, at
    // -3.898979, and the one ahead has the parameter 4.913747. From (1, 6) upwards both lie
    // behind, so `ahead` is empty.
    const struct {
        QEBQZMathPoint point;
        QEBQZMathDirection direction;
        double param, way;
        std::optional<double> ahead;
    } cases[] = {{{1, 1}, {0, 1}, 1.369438, 3.898979, 1.369438},
                 {{1, 1}, {0, -1}, 1.369438, -3.898979, 4.913747},
                 {{1, 6}, {0, 1}, 1.369438, -1.101021, std::nullopt},
                 {{3, 4}, {1, 0}, 0.927295, 0, 0.927295}};
    for (const auto &asked : cases) {
        ASSERT_EQ(EvalProjection2(round, asked.point, asked.direction, &param, &way, nullptr), S_OK);
        EXPECT_TRUE(is_near({param, way}, {asked.param, asked.way}));
        // With both crossings behind, the two oriented forms answer differently, E_FAIL here and
        // S_FALSE from EvalOrientedProjection; `param` must then still hold what EvalProjection2
        // wrote.
        EXPECT_EQ(EvalOrientedProjection2(round, asked.point, asked.direction, param),
                  asked.ahead ? S_OK : E_FAIL);
        EXPECT_EQ(EvalOrientedProjection(round, asked.point, asked.direction, param),
                  asked.ahead ? S_OK : S_FALSE);
        EXPECT_NEAR(param, asked.ahead.value_or(asked.param), 1e-6);
    }
    // The upright line at x = 6 misses the circle of radius 5, which is an answer (S_FALSE) and
    // not an error. A call without outputs or with a NaN coordinate is refused as E_INVALIDARG, an
    // empty handle as E_FAIL.
    EXPECT_EQ(EvalProjection(round, {6, 1}, QEBQZMathJ, &param, nullptr, nullptr), S_FALSE);
    EXPECT_EQ(EvalOrientedProjection2(round, {6, 1}, QEBQZMathJ, param), S_FALSE);
    EXPECT_EQ(EvalProjection(round, {6, 1}, nullptr, nullptr), E_INVALIDARG);
    EXPECT_EQ(EvalProjection(round, {NAN, 1}, &param, nullptr), E_INVALIDARG);
    EXPECT_EQ(EvalProjection2({}, {6, 1}, QEBQZMathJ, &param, nullptr, nullptr), E_FAIL);
    EXPECT_TRUE(model->GetTimeStamp() != 0 && members_of(model).size() == members)
        << "a question changes nothing";
}

TEST_F(curve_pairs, nothing_is_measured_on_a_curve_that_lies_beyond_measure) {
    const QEBQZLineBdH edge = line({0, 0}, {40, 3});
    // Each value is tried once as the centre and once as the radius. Even the finite 1e15 must be
    // refused: doubles are 0.125 apart there, far coarser than the tolerances these tests ask for.
    for (const double lost : {double(NAN), HUGE_VAL, 1e300, 1e15})
        for (const auto &[centre, radius] : {std::pair(lost, 5.0), {0.0, lost}}) {
            SCOPED_TRACE(testing::Message() << centre << ", " << radius);
            const QEBQZCircleBdH round = circle(0, 0, 5);
            round->SetCircleData(std::array{centre, 0.0}.data(), radius, nullptr, nullptr);
            double param = 0, other = 0, distance = 0;
            EXPECT_EQ(EvalProjection(round, {1, 2}, &param, nullptr), E_FAIL);
            EXPECT_EQ(EvalIntersection(round, edge, {1, 2}, param, other), E_FAIL);
            EXPECT_EQ(EvalDistance(round, edge, nullptr, nullptr, nullptr, distance, param, other), E_FAIL);
        }
}

TEST_F(curve_pairs, no_projection_passes_over_a_nearer_point_of_the_curve) {
    for (int round = 0; round < 8 * number_of_species && !HasFailure(); ++round) {
        const QEBQZCurveH curve = draw(species(round / 8));
        SCOPED_TRACE(name_of(curve));
        // Aiming at a point of the curve ensures that the line meets it and that a crossing lies
        // ahead, so S_OK can be required of the projections below.
        const QEBQZMathPoint from = somewhere(), target = point_along(curve, between(0.05, 0.95));
        const QEBQZMathDirection direction = target - from;
        double param = 0, way = 0, foot[2];
        ASSERT_EQ(EvalProjection(curve, from, &param, foot), S_OK);
        EXPECT_LE(from.DistanceTo(curve->PointAt(param)), brute_distance(curve, from).distance + 1e-6);

        ASSERT_EQ(EvalProjection(curve, from, direction, &param, &way, foot), S_OK);
        EXPECT_TRUE(is_near(curve->PointAt(param), from + way * direction) &&
                    is_near(QEBQZMathPoint(foot), from + way * direction));
        ASSERT_EQ(EvalOrientedProjection(curve, from, direction, param), S_OK);
        const double ahead = (curve->PointAt(param) - from) * direction;
        EXPECT_TRUE(ahead >= std::abs(way) - 1e-6 &&
                    is_near(curve->PointAt(param), from + ahead * direction));
        // The line as a long segment, cut with a fine polygon, gives the crossings independently,
        // and 0.02 allows for the chords. Those behind `from`, or less than 0.02 in front of it,
        // say nothing about `ahead`.
        for (const QEBQZMathPoint &place :
             crossings_of({from - 50 * direction, from + 50 * direction}, polygon_of(curve, 2000))) {
            EXPECT_LE(std::abs(way), from.DistanceTo(place) + 0.02);
            EXPECT_TRUE((place - from) * direction < 0.02 || ahead <= from.DistanceTo(place) + 0.02);
        }
    }
}

TEST_F(curve_pairs, a_point_on_a_chain_is_outside_and_one_next_to_it_is_not) {
    const QEBQZCurveH chain[] = {line({0, 0}, {4, 0}), circle(4, 1, 1), line({4, 2}, {0, 2}),
                                 line({0, 2}, {0, 0})};
    // The half circle runs from 1.5 pi at (4, 0) over (5, 1) to 2.5 pi at (4, 2). The lines going
    // left and down end at their points nearest the origin, where a line's parameter is 0, so they
    // start at -4 and -2.
    const QEBRawColldouble starts{0, 1.5 * QEBPI, -4, -2}, ends{4, 2.5 * QEBPI, 0, 0};
    const auto is_inside = [&](double x, double y, int count = 4) {
        const double place[] = {x, y};
        // Starts at 1, so that the open chain, asked for with `count` 3, is seen to write 0.
        int inside = 1;
        EXPECT_EQ(EvalIsPtInside(place, count, chain, starts, ends, inside), count == 4 ? S_OK : S_FALSE);
        return inside;
    };
    EXPECT_TRUE(is_inside(2, 1) && is_inside(4.9, 1) && is_inside(4.99, 1.1) && is_inside(4.9997, 1.01));
    for (const QEBQZMathPoint place :
         {QEBQZMathPoint(6, 1), {5.01, 1}, {2, 0}, {2, 2}, {0, 0}, {4, 2}, {5, 1}, {-1, 0}, {-1, 2}})
        EXPECT_FALSE(is_inside(place.GetX(), place.GetY()));
    EXPECT_FALSE(is_inside(2, 1, 3));
}

TEST_F(curve_pairs, a_curve_of_any_class_and_its_chord_enclose_what_their_polygon_does) {
    for (int round = 2; round < 2 * number_of_species && !HasFailure(); ++round) {
        const QEBQZCurveH curve = draw(species(round / 2));
        SCOPED_TRACE(name_of(curve));
        const auto [low, high] = extents(curve);
        // Odd rounds run the curve backwards: a range of 0 to 10 is taken from 9.5 to 0.5, so a
        // start above its end has to be accepted too.
        const double from = std::lerp(low, high, round % 2 ? 0.95 : 0.05), to = low + high - from;
        const QEBQZCurveH chain[] = {curve, line(curve->PointAt(to), curve->PointAt(from))};
        std::vector<QEBQZMathPoint> polygon;
        for (int i = 0; i <= 1000; ++i)
            polygon.push_back(curve->PointAt(std::lerp(from, to, i / 1000.0)));
        polygon.push_back(polygon.front());

        for (int i = 0; i < 8; ++i) {
            // Near the curve, where a chord would tell wrong; or level with a vertex of the chain.
            const double param = std::lerp(from, to, between(0.1, 0.9));
            // Six places lie 0.01 to either side of the curve. The last two lie 1 to the left and
            // right of the vertex at `to`, where a level ray could run through the vertex itself.
            const QEBQZMathPoint place =
                i < 6 ? curve->PointAt(param) + (i % 2 ? 0.01 : -0.01) * tangent_at(curve, param).Normal()
                      : curve->PointAt(to) + QEBQZMathVector(i % 2 ? 1 : -1, 0);
            double coordinates[2];
            place.GetCoord(coordinates);
            int inside = 0;
            ASSERT_EQ(EvalIsPtInside(coordinates, 2, chain, {from, extents(chain[1]).low},
                                     {to, extents(chain[1]).high}, inside),
                      S_OK);
            const bool is_on_chain = brute_distance(chain[1], place).distance < 1e-4 ||
                                     brute_distance(curve, place).distance < 1e-4;
            // An odd number of crossings on the way to a far point means inside. A place on the
            // chain is expected to give 0 whatever the count says.
            EXPECT_EQ(inside, !is_on_chain && crossings_of({place, {731, 523}}, polygon).size() % 2 == 1);
        }
    }
}

} // namespace
} // namespace sketch_solver::testing_host
