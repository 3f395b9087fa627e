/*
 * Checks which constraint types the analysis offers for one, two or three elements, what it
 * measures, which limit points it makes, and how existing constraints are found again. Each test
 * draws elements in the model of the host sketch, ties some of them with relate, and queries the
 * static functions of the two classes; nothing is solved here. The lists are compared whole, so
 * the order of the offers is part of what is expected.
 */
#include "tests/solver/host_sketch.h"

#include <cmath>

namespace sketch_solver::testing_host {
namespace {

using analysis = host_sketch;
using search = host_sketch;
using Analysis = QEBQZConstraintAnalysis;
using Iterator = QEBQZConstraintIterator;
using types = std::vector<QEB2DCstType>;

template <class... Elements>
types offered(const Elements &...elements) {
    // Starts with an entry that is no answer, so that an analysis that fails to clear the list
    // does not pass for one that offers nothing.
    QEBRawCollint codes{-1};
    EXPECT_EQ(Analysis::Analyse(elements..., codes), S_OK);
    types found;
    for (const int code : codes)
        found.push_back(QEB2DCstType(code));
    return found;
}

TEST_F(analysis, offers_what_fits_with_the_nearest_first) {
    const auto along = [&](double degrees) {
        return line({0, 1}, {std::cos(degrees * QEBPI / 180), 1 + std::sin(degrees * QEBPI / 180)});
    };
    const auto start = point(0, 0), apart = point(5, 5);
    const auto bar = side(start, point(3, 4));
    const auto ring = circle(9, 9, 1);
    QEBQZEllipseBdH oval;
    oval.Create(model);

    EXPECT_EQ(offered(along(30)), (types{Vertical, Horizontal, Reference}));
    // The same slope drawn the opposite way gets the two directions in the other order: the sense
    // of the line counts.
    EXPECT_EQ(offered(along(210)), (types{Horizontal, Vertical, Reference}));
    EXPECT_EQ(offered(bar), (types{Length, Vertical, Horizontal, Reference}));
    EXPECT_EQ(offered(ring), (types{Radius, Reference}));
    EXPECT_EQ(offered(oval), (types{MajorRadius, MinorRadius, Horizontal, Vertical, Reference}));
    EXPECT_EQ(offered(horizontal()), types{});

    // At 180 degrees to each other the lines get Distance first, and Parallelism before
    // Perpendicularity; at 80 degrees, below, Angle leads and those two change places.
    EXPECT_EQ(offered(along(10), along(190)),
              (types{Distance, Angle, Parallelism, Perpendicularity, Coincidence}));
    EXPECT_EQ(offered(along(10), along(90)),
              (types{Angle, Distance, Perpendicularity, Parallelism, Coincidence}));
    EXPECT_EQ(offered(bar, horizontal()), (types{Angle, Distance, Coincidence}));
    EXPECT_EQ(offered(apart, bar), (types{Distance, MidPoint, Coincidence}));
    // The point already limits the bar, so nothing is left to offer.
    EXPECT_EQ(offered(bar, start), types{});
    EXPECT_EQ(offered(ring, apart), (types{Distance, Concentricity, Coincidence}));
    EXPECT_EQ(offered(ring, oval), (types{Distance, Concentricity, Tangency}));
    EXPECT_EQ(offered(start, apart, bar), types{Symmetry});
    EXPECT_EQ(offered(start, apart, point(1, 1)), types{EquidistantPoint});

    // Existing relations shorten the list: the touching pair keeps only Distance, and so do the
    // circle and the point once both are fixed.
    relate(Tangency, ring, bar);
    EXPECT_EQ(offered(bar, ring), types{Distance});
    relate(Reference, ring);
    relate(Reference, apart);
    EXPECT_EQ(offered(ring, apart), types{Distance});
}

TEST_F(analysis, measures_nothing_on_elements_of_the_wrong_kind) {
    const auto dot = point(1, 1);
    for (const QEB2DCstType type : {Distance, Angle, Radius, MinorRadius, Length})
        EXPECT_EQ(Analysis::Measure(type, dot, model), 0);
}

TEST_F(analysis, makes_only_the_missing_limit_points) {
    const auto bar = line({0, 0}, {3, 4});
    const auto given = point(0, 0);
    // Only the begin gets a point. With 1 as the last argument the missing end stays null, with 0
    // it is made at (3, 4).
    relate(RelimitBegin, bar, given);
    QEBQZCartesianPointH start, end;
    EXPECT_EQ(Analysis::GetLimits(bar, start, end, 1), S_OK);
    EXPECT_TRUE(end.IsNull());
    EXPECT_EQ(Analysis::GetLimits(bar, start, end, 0), S_OK);
    EXPECT_EQ(start, given);
    EXPECT_TRUE(is_at(end, 3, 4));
    EXPECT_TRUE(Iterator::AreEndPointsOfSameLine(end, start));

    // An axis has no limits: the call fails and also clears the points left in both handles by the
    // call before.
    EXPECT_EQ(Analysis::GetLimits(horizontal(), start, end, 0), E_FAIL);
    EXPECT_TRUE(start.IsNull() && end.IsNull());
}

TEST_F(analysis, lists_the_ordinary_constraints_that_elements_share) {
    const auto left = point(-1, 0), right = point(1, 0);
    // Also ties both points to a line, yet those relimitations must not appear in the lists below.
    side(left, right);
    const QEBQZElementH distance = relate(Distance, left, right);
    const QEBQZElementH symmetry = relate(Symmetry, left, right, vertical());
    QEBListValQEBQZElementH found;
    const auto listed = [&] { return std::vector(found.begin(), found.end()); };

    Analysis::Find(left, found);
    EXPECT_EQ(listed(), (std::vector{distance, symmetry}));
    Analysis::Find(left, vertical(), found);
    EXPECT_EQ(listed(), std::vector{symmetry});
    Analysis::Find(vertical(), right, left, found);
    EXPECT_EQ(listed(), std::vector{symmetry});
    // A repeated element must not match the symmetry, which holds this point once.
    Analysis::Find(left, right, right, found);
    EXPECT_EQ(found.Size(), 0);
    EXPECT_EQ(Analysis::Find(left, {}, found), E_INVALIDARG);
}

TEST_F(search, never_takes_the_axis_of_a_symmetry_for_one_of_its_pair) {
    const auto left = point(-1, 0), right = point(1, 0);
    const auto symmetry = relate(Symmetry, left, right, vertical());
    EXPECT_EQ(Iterator::Find(vertical(), left, Symmetry), symmetry);
    // The order of the arguments counts: the axis is accepted in the first place, not in the
    // second.
    EXPECT_TRUE(Iterator::Find(left, vertical(), Symmetry).IsNull());
    EXPECT_TRUE(Iterator::Find(left, right, horizontal(), Symmetry).IsNull());
    EXPECT_FALSE(Iterator::AreConstrained(left, vertical()));
}

TEST_F(search, follows_chains_that_imply_a_direction) {
    const auto first = line({0, 0}, {1, 0}), second = line({0, 0}, {0, 1}), third = line({2, 0}, {2, 1});
    relate(Perpendicularity, first, second);
    relate(Distance, second, third);
    // First is perpendicular to second, and the distance keeps second and third parallel. The
    // answer is true although the ends of the chain stand at right angles: it says that their
    // relative direction is settled.
    EXPECT_TRUE(Iterator::ImplicitConstraint(first, third, Parallelism));
    EXPECT_FALSE(Iterator::ImplicitConstraint(first, third, Distance));
    EXPECT_FALSE(Iterator::ImplicitConstraint(first, horizontal(), Parallelism));
}

TEST_F(search, sorts_constraints_into_those_inside_a_group_and_those_that_leave_it) {
    const auto left = point(-1, 0), right = point(1, 0);
    const auto inside = relate(Distance, left, right), leaving = relate(Symmetry, left, right, vertical());
    QEBListValQEBQZElementH internal, external;
    // The group names one point twice, and the distance can be reached from both points, yet it
    // must be listed once.
    Iterator::ListConstraints({left, right, left}, internal, external);
    ASSERT_EQ(internal.Size(), 1);
    ASSERT_EQ(external.Size(), 1);
    EXPECT_EQ(internal[1], inside);
    EXPECT_EQ(external[1], leaving);
}

} // namespace
} // namespace sketch_solver::testing_host
