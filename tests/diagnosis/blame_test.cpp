// Which dimensions a bad sketch blames, and what becomes of the others.

#include "tests/support/frameworks.h"
#include "tests/support/random_construction.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <set>

namespace sketch_solver::test {
namespace {

using names = std::set<std::string>;

// The test of surplus distances runs through all of these, because the blame must not depend on
// the mode. Two of its checks are dropped for relaxation.
constexpr solve_mode all_modes[] = {GRX_STANDARD_SOLVE, GRX_MINIMUM_MOVE_SOLVE, GRX_RELAXATION_SOLVE,
                                    GRX_WEIGHTED_STANDARD_SOLVE};

// Erased dimensions stay in the list and have to be passed over. The statuses are those of the
// last evaluation, so the drawing has to be evaluated first.
names with_status(sketch &drawing, d_status_code status) {
    names found;
    for (const dimension &d : drawing.dimensions())
        if (!d.erased && drawing.status(d) == status)
            found.insert(d.name);
    return found;
}

/// A dimension that ties a geometry to fixed geometry shares its status.
names anchors_of_over_defined_geometry(sketch &drawing) {
    // Of two ends the one that is not fixed is looked at: the second if the first is fixed,
    // otherwise the first.
    names found;
    for (const dimension &d : drawing.dimensions())
        if (d.ends.size() == 2 && (d.ends[0]->fixed_at || d.ends[1]->fixed_at) &&
            drawing.status(*d.ends[d.ends[0]->fixed_at ? 1 : 0]) == G_OVER_DEFINED)
            found.insert(d.name);
    return found;
}

// With no excess the twin only repeats the original; with any other it contradicts it.
dimension &add_twin(sketch &drawing, const dimension &original, double excess) {
    return drawing.add(original.type, original.ends, original.value + excess);
}

/// A strip of triangles, drawn a little off: each point has a distance from each of the two before it.
struct strip : sketch {
    // Anchored, the first two points are fixed and have no distance between them; otherwise the
    // second is tied to the first. A strip of 24 points has 2 * 22 = 44 distances when anchored
    // and 45 when not, just enough to make it rigid.
    strip(int count, bool anchored) {
        for (int i = 0; i < count; ++i) {
            // Distances are taken from these places and not from the points, which are drawn aside
            // from the third on. They therefore all agree, and solving has something to move.
            places.push_back(vector2{5.0 * i, 8.0 * (i % 2)} + random.within(1.0));
            points.push_back(&point(places.back() + (i < 2 ? vector2{} : random.within(0.2))));
            if (anchored && i < 2)
                fix(*points.back());
            else
                for (int earlier = std::max(i - 2, 0); earlier < i; ++earlier)
                    tie(earlier, i);
        }
    }

    // Without excess a further distance between any two points agrees with the rest, so it is
    // surplus but not contradictory.
    dimension &tie(int a, int b, double excess = 0.0) {
        return distance(*points[a], *points[b], (places[a] - places[b]).length() + excess);
    }

    /// The dimensions between the points from `first` to `last`.
    names among(int first, int last) {
        // The last point is included, and a dimension counts only if both its ends are inside.
        // Surplus distances added before the call are found too.
        const std::set<geometry *> inside(points.begin() + first, points.begin() + last + 1);
        names found;
        for (const dimension &d : dimensions())
            if (inside.contains(d.ends[0]) && inside.contains(d.ends[1]))
                found.insert(d.name);
        return found;
    }

    dice random{1};
    std::vector<vector2> places;
    std::vector<geometry *> points;
};

TEST(blame, a_surplus_distance_takes_the_rigid_part_that_it_spans_and_no_more) {
    for (const solve_mode mode : all_modes) {
        for (const bool anchored : {false, true}) {
            for (const int span : {1, 3, 6}) {
                for (const double excess : {0.0, 0.5}) {
                    SCOPED_TRACE(testing::Message()
                                 << mode << ' ' << anchored << ' ' << span << ' ' << excess);
                    strip drawing(24, anchored);
                    // With span 1 it doubles a distance that is there already, so two are blamed.
                    // With span 3 the points 10 to 13 have five distances among them, and the
                    // surplus makes six.
                    dimension &surplus = drawing.tie(10, 10 + span, excess);
                    drawing.engine().evaluate(0, nullptr, mode);
                    EXPECT_EQ(with_status(drawing, D_OVER_DEFINED), drawing.among(10, 10 + span));
                    EXPECT_EQ(drawing.breach_after_solve(), "");

                    // Whatever can be constructed from the culprits as they are drawn is solved.
                    if (mode != GRX_RELAXATION_SOLVE) {
                        // Sets are sorted, as std::ranges::includes needs. With span 6 the
                        // distances among the points 17 to 23 must all be solved although they
                        // hang on the blamed part.
                        const names solved = with_status(drawing, D_SOLVED);
                        EXPECT_TRUE(std::ranges::includes(solved, drawing.among(10 + span + 1, 23)));
                        EXPECT_TRUE(anchored || with_status(drawing, D_NOT_SOLVED).empty());
                    }
                    // The drawing must be solvable again once the surplus is gone, so nothing of
                    // the failed attempt may linger.
                    drawing.erase(surplus);
                    drawing.engine().evaluate(0, nullptr, mode);
                    EXPECT_TRUE(drawing.is_solved());
                }
            }
        }
    }
}

TEST(blame, is_as_narrow_in_a_large_sketch) {
    for (const int count : {150, 2000}) {
        strip drawing(count, true);
        // Two separate faults at once: here one that agrees, over five points near the end, and
        // below one that contradicts an existing distance by 1. Eight dimensions and two are to be
        // blamed, whatever the size of the strip.
        drawing.tie(count - 20, count - 16);
        drawing.tie(40, 41, 1.0);
        drawing.engine().evaluate();
        names culprits = drawing.among(count - 20, count - 16);
        culprits.merge(drawing.among(40, 41));
        EXPECT_EQ(with_status(drawing, D_OVER_DEFINED), culprits);
    }
}

TEST(blame, an_impossible_triangle_is_named_and_nothing_tied_to_it_moves) {
    for (const bool anchored : {false, true}) {
        for (const int apex : {3, 12, 23}) {
            SCOPED_TRACE(testing::Message() << anchored << ' ' << apex);
            strip drawing(24, anchored);
            // tie() puts the earlier point first, so comparing the ends in this order finds the
            // distance. The other two sides of the triangle are about 10 long or less, far too
            // short to span 100.
            for (dimension &d : drawing.dimensions())
                if (d.ends == std::vector{drawing.points[apex - 2], drawing.points[apex]})
                    drawing.set_value(d, 100.0);
            // Copied before the evaluation, and before the two points apart are added, so it holds
            // just the strip as drawn.
            const std::vector<figure> drawn(drawing.geometries().begin(), drawing.geometries().end());
            const dimension &apart = drawing.distance(drawing.point({0, 50}), drawing.point({9, 50}), 10.0);

            drawing.engine().evaluate();
            EXPECT_EQ(with_status(drawing, D_NOT_CONSISTENT_DIMENSIONS), drawing.among(apex - 2, apex));
            // All but four: the three sides of the impossible triangle and the distance apart.
            // Without anchors that is 46 - 4 = 42.
            EXPECT_EQ(with_status(drawing, D_NOT_SOLVED).size(), drawing.dimensions().size() - 4);
            EXPECT_EQ(with_status(drawing, D_SOLVED), names{apart.name});
            // Compared exactly and not within a tolerance, since these must not have been moved at
            // all.
            for (std::size_t i = 0; i < drawn.size(); ++i)
                EXPECT_EQ(drawing.geometries()[i], drawn[i]);
        }
    }
}

TEST(blame, in_a_cluster_only_the_twins_are_over_defined) {
    for (unsigned seed = 0; seed < 40; ++seed) {
        SCOPED_TRACE(seed);
        // Curves follow the seed by twos, anchors by threes and agreement by fours, so twelve
        // seeds in a row meet every combination.
        framework frame({.seed = seed,
                         .points = 6 + static_cast<int>(seed % 10),
                         .with_curves = seed % 2 == 0,
                         .anchored = seed % 3 == 0});
        sketch drawing;
        frame.draw(drawing, 0.01);
        // The frame must hold a distance between two points, since what is found is used at once.
        // It is read again after the twin is added, so the list must keep its elements in place.
        const dimension &original = *std::ranges::find_if(drawing.dimensions(), [](const dimension &d) {
            return d.type == GRX_DISTANCE && d.ends[0]->kind == GRX_POINT && d.ends[1]->kind == GRX_POINT;
        });
        const bool agrees = seed % 4 < 2;
        const dimension &twin = add_twin(drawing, original, agrees ? 0.0 : 1.0);

        drawing.engine().evaluate();
        // A twin that agrees adds nothing to the blame. One that contradicts also brings in the
        // ties of its ends to fixed geometry, which can be told only after the evaluation.
        names expected = agrees ? names() : anchors_of_over_defined_geometry(drawing);
        expected.insert({original.name, twin.name});
        EXPECT_EQ(with_status(drawing, D_OVER_DEFINED), expected);
        // Asked both ways: the free ends of the twin must be over-defined, and no other geometry
        // may be.
        for (const geometry &g : drawing.geometries())
            EXPECT_EQ(drawing.status(g) == G_OVER_DEFINED,
                      !g.fixed_at && (&g == twin.ends[0] || &g == twin.ends[1]));
        EXPECT_EQ(drawing.breach_after_solve(), "");
    }
}

TEST(blame, falls_on_equal_distances_that_leave_no_place) {
    sketch drawing;
    const auto fixed_point = [&](vector2 place) { return &drawing.fix(drawing.point(place)); };
    geometry *left = fixed_point({0, 0}), *right = fixed_point({2, 0}), *top = fixed_point({1, 1});
    geometry *centre = &drawing.point({1.1, 0.2}), *nowhere = &drawing.point({4, 3});
    // Equally far from (0, 0), (2, 0) and (1, 1), the centre has to come to (1, 0), at distance 1
    // from each.
    for (geometry *other : {right, top})
        drawing.add(GRX_EQUAL_DISTANCE, {centre, left, centre, other});
    names expected;
    // This point would have to be as far from (0, 0) and from (9, 0) as the centre is from the
    // left point, which is 1. Circles of radius 1 whose centres are 9 apart do not meet, so these
    // two are to blame and the first two are not.
    for (geometry *end : {left, fixed_point({9, 0})})
        expected.insert(drawing.add(GRX_EQUAL_DISTANCE, {nowhere, end, centre, left}).name);

    drawing.engine().evaluate();
    EXPECT_EQ(with_status(drawing, D_NOT_CONSISTENT_DIMENSIONS), expected);
}

/// Gives a triangle its sides, two of its altitudes and their crossing, and answers the third altitude's
/// incidence with that.
dimension &add_altitudes(strip &drawing, int first_corner) {
    // The index wraps round, so the loop can ask for corners i + 1 and i + 2 without care for the
    // end.
    const auto corner = [&](int i) -> geometry & { return *drawing.points[first_corner + i % 3]; };
    // Drawn at the centroid, which in general is not where altitudes cross, so solving has to move
    // it.
    geometry &crossing = drawing.point((corner(0).position + corner(1).position + corner(2).position) / 3.0);
    for (int i = 0; i < 3; ++i) {
        const vector2 along = corner(i + 1).position - corner(i).position;
        geometry &side = drawing.line(corner(i).position, along);
        geometry &altitude = drawing.line(corner(i + 2).position, along.perpendicular());
        drawing.add(GRX_COINCIDENT, {&corner(i), &side});
        drawing.add(GRX_COINCIDENT, {&corner(i + 1), &side});
        drawing.add(GRX_COINCIDENT, {&corner(i + 2), &altitude});
        drawing.add(GRX_PERPENDICULAR, {&side, &altitude});
        // Two altitudes settle the crossing, and the third passes through it by geometry alone.
        // That makes the last of these surplus but true. It must stay the last dimension added,
        // because the function answers the back of the list.
        drawing.add(GRX_COINCIDENT, {&crossing, &altitude});
    }
    return drawing.dimensions().back();
}

TEST(blame, an_implied_relation_is_solved_where_a_contradicting_one_is_not) {
    for (const int count : {8, 300}) {
        SCOPED_TRACE(count);
        strip drawing(count, true);
        // The triangle is made of the last three points of the strip.
        dimension &implied = add_altitudes(drawing, count - 3);
        drawing.engine().evaluate();
        EXPECT_TRUE(drawing.is_solved());
        EXPECT_EQ(drawing.breach_after_solve(), "");

        // Asks the crossing to be 1 away from the third altitude, where the geometry makes it 0.
        // The ends are taken from the implied relation, so this comes before that is erased.
        const dimension &contradicting = drawing.distance(*implied.ends[0], *implied.ends[1], 1.0);
        drawing.erase(implied);
        drawing.engine().evaluate();
        const names blamed = with_status(drawing, D_OVER_DEFINED);
        EXPECT_TRUE(blamed.contains(contradicting.name));
        // The strip up to the first corner of the triangle shares only that corner with it and
        // must stay out of the blame.
        for (const std::string &innocent : drawing.among(0, count - 3))
            EXPECT_FALSE(blamed.contains(innocent)) << innocent;
    }
}

TEST(failure, is_not_moved_again_by_the_group_around_a_cluster_that_it_has_taken_back) {
    sketch drawing;
    geometry &end = drawing.point({0, 1}), &other_end = drawing.point({3, 1}),
             &middle = drawing.point({0, 2});
    geometry &line = drawing.line({2, 3}, {0, -1}), &on_line = drawing.point({4, 1});
    geometry &small = drawing.circle({1, 0}, 1), &large = drawing.circle({1, 2}, 2),
             &top = drawing.point({0, 3});
    drawing.add(GRX_EQUAL_RADIUS, {&small, &large});
    drawing.add(GRX_EQUAL_DISTANCE, {&top, &small, &small, &on_line});
    drawing.add(GRX_MIDPOINT, {&other_end, &end, &middle});
    // These two are drawn 3 apart and made to coincide, while other relations hold them as well.
    drawing.add(GRX_COINCIDENT, {&other_end, &end});
    drawing.add(GRX_EQUAL_DISTANCE, {&other_end, &end, &line, &on_line});
    drawing.add(GRX_COINCIDENT, {&on_line, &line});
    drawing.add(GRX_EQUAL_DISTANCE, {&top, &small, &middle, &large});
    drawing.engine().evaluate(0, nullptr, GRX_MINIMUM_MOVE_SOLVE);
    // Whether anything is solved is not asked. What counts is that no geometry reported as not
    // changed has been moved.
    for (const geometry &each : drawing.geometries())
        EXPECT_FALSE(drawing.status(each) == G_NOT_CHANGED && each.was_moved);
}

} // namespace
} // namespace sketch_solver::test
