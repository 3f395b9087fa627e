// Side recording and placement together, from link ends: a geometry that is drawn where its connections hold
// must come back to that solution from anywhere, and wherever its partners have gone.

#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/numeric/cluster/placement_by_connections.h"
#include "engine/placement/drivers/connection_placement.h"
#include "engine/placement/drivers/side_recording.h"
#include "tests/engine/placement/placement_fixture.h"

namespace sketch_solver {
namespace {

/// What a geometry is tied to, and how.
enum class tie {
    // The three `far_from_` ties hold a measured distance above 0.1, the three `on_` ties a
    // contact of value zero, and the last three fix only how a line is turned.
    far_from_point,
    far_from_line,
    far_from_circle,
    on_point,
    on_line,
    on_circle,
    angle,
    parallel,
    perpendicular
};

// These six fix a distance. The angular ties are left out because they need a line on both sides.
constexpr tie distance_ties[] = {tie::far_from_point, tie::far_from_line, tie::far_from_circle,
                                 tie::on_point,       tie::on_line,       tie::on_circle};

class connection_placement : public placement_fixture {
protected:
    // A kind that is neither line nor point ends up as a circle.
    g_node &any(geometry_type_code kind) {
        if (kind == GRX_LINE)
            return line(any_place(), any_direction());
        return kind == GRX_POINT ? point(any_place()) : circle(any_place(), uniform(1.0, 15.0));
    }

    /// Whether the tie takes exactly one freedom from the kind.
    static bool fits(geometry_type_code kind, tie how) {
        // Two lines have a distance only while they are parallel, so such a tie would take the
        // turn of the line as well as its shift.
        if (kind == GRX_LINE)
            return how != tie::far_from_line && how != tie::on_line;
        // A point on a point loses both freedoms, whereas a circle through a point loses one.
        return kind == GRX_CIRCLE || how != tie::on_point;
    }

    /// Makes a known geometry to which `own` stands in the tie already.
    link_end &tie_up(g_node &own, tie how) {
        // Works backwards from the drawing: it picks a spot on the outline of `own`, builds the
        // known geometry through that spot or measures it where it lies, and joins the two. `own`
        // itself never moves, so a second call keeps the first tie true. The angular ties read its
        // direction and therefore need a line.
        const solve_geometry &shape = *own.shape;
        // The order of the two ends is drawn at random, since a solver that mixed them up could
        // still pass with one fixed order.
        const bool own_first = coin();
        const vector2 normal = own.is_line() ? shape.direction().perpendicular() : any_direction();
        // For a line this is a spot up to 20 either way along it, otherwise the spot on the rim in
        // the direction of `normal`.
        const vector2 touch = shape.position() + (own.is_line() ? uniform(-20.0, 20.0) * shape.direction()
                                                                : radius_of(shape) * normal);
        const dimension_type_code contact = own.is_point() ? GRX_COINCIDENT : GRX_TANGENT;
        const double either_way = coin() ? 1.0 : -1.0;
        switch (how) {
        case tie::on_point:
            return join(own, point(touch), GRX_COINCIDENT, 0.0, own_first);
        case tie::on_line:
            return join(own, line(touch, either_way * normal.perpendicular()), contact, 0.0, own_first);
        case tie::on_circle: {
            const double radius = uniform(1.0, 15.0);
            // The known rim passes through `touch` on either side. With `own` at the origin,
            // radius 2, normal (1, 0) and a known radius of 5, the centre is (7, 0) for circles
            // that touch from outside, or (-3, 0) for one that encloses `own`.
            return join(own, circle(touch + either_way * radius * normal, radius), contact, 0.0, own_first);
        }
        case tie::angle: {
            g_node &known = any(GRX_LINE);
            const double angle = angle_between(shape, *known.shape);
            // The angle runs from the first end to the second, so swapping the ends turns a
            // quarter turn into three quarters.
            return join(own, known, GRX_ANGLE, own_first ? angle : full_turn - angle, own_first);
        }
        case tie::parallel:
            return join(own, line(any_place(), either_way * shape.direction()), GRX_PARALLEL, 0.0, own_first);
        case tie::perpendicular:
            return join(own, line(any_place(), either_way * normal), GRX_PERPENDICULAR, 0.0, own_first);
        default:
            // Draws again until the gap is clearly positive. Close to zero the solutions on both
            // sides of the partner run together, and the test could not tell which one was found.
            for (;;) {
                g_node &known = any(how == tie::far_from_point  ? GRX_POINT
                                    : how == tie::far_from_line ? GRX_LINE
                                                                : GRX_CIRCLE);
                if (const double distance = gap(shape, *known.shape); distance > 0.1)
                    return join(own, known, GRX_DISTANCE, distance, own_first);
            }
        }
    }

    /// Moves the whole sketch, then takes `own` somewhere else. Answers where it belongs.
    solve_geometry_copy carry_off(g_node &own) {
        // The common motion comes first and keeps all the ties true, so the copy taken next is a
        // solution away from where the sides were recorded. Only then does `own` leave it by a
        // second motion. With the copy taken any earlier or later, the placement would be compared
        // with a wrong spot.
        const transform motion = any_motion();
        for (g_node *geometry : geometries.members<g_node>())
            geometry->shape->transform_by_current(motion);
        const solve_geometry_copy solution(*own.shape);
        own.shape->transform_by_current(any_motion());
        return solution;
    }

    // Contacts are joined with the value zero, so one comparison of gap and value serves both
    // distances and contacts.
    static void expect_holds(const link_end &end) {
        EXPECT_NEAR(gap(*end.owner_node()->shape, *end.far_node()->shape), end.dimension()->value(),
                    linear_resolution());
    }

    /// Now and then a random figure is within the resolution of a double root, and goes to that root.
    static testing::AssertionResult is_at(const solve_geometry &solution, const g_node &own,
                                          placement_level level) {
        // The failure is reported apart from a wrong position, so that the log tells them apart. A
        // placement at any level other than exact gets the wide margin of 0.05.
        if (level == LEVEL_NOT_PLACED)
            return testing::AssertionFailure() << "not placed";
        return coincide(*own.shape, solution, level == LEVEL_EXACT ? tolerance : 0.05);
    }

    // The sides must be recorded before `carry_off`, while `own` still stands in the drawn
    // solution. They are stored on the node because the placement is handed only the two ends. The
    // assertions here merely leave this helper, which is why callers wrap it in
    // `ASSERT_NO_FATAL_FAILURE`.
    void expect_drawn_solution_found(g_node &own, link_end &first, link_end &second) {
        own.orientation = record_two_connection_sides(first, second, true, nullptr);
        ASSERT_NE(own.orientation, NOT_RECORDABLE);
        const solve_geometry_copy solution = carry_off(own);
        ASSERT_TRUE(is_at(solution, own, place_by_two_connections(first, second, coin(), true)));
    }

    // The hub is read only after `begin_evaluation` and then `make_hub` have run. Its spokes
    // follow the order of the arguments: 0 and 1 belong to the ends, 2 to the middle.
    hub_node &midpoint(g_node &first, g_node &second, g_node &middle) {
        auto *constraint = new midpoint_d_node(nullptr, first, second, middle, &connections);
        constraint->begin_evaluation();
        constraint->make_hub(geometries, connections);
        return *constraint->hub;
    }

    /// Two points or two lines that are equally far from `middle`.
    std::array<g_node *, 2> two_equally_far(geometry_type_code kind, const g_node &middle) {
        const double distance = uniform(1.0, 10.0);
        // For a line, `place` is the foot of the perpendicular from `middle`, so its distance is
        // exact whichever sense the coin gives it.
        const auto end = [&]() -> g_node & {
            const vector2 outwards = any_direction();
            const vector2 place = middle.shape->position() + distance * outwards;
            return kind == GRX_POINT ? point(place)
                                     : line(place, (coin() ? 1.0 : -1.0) * outwards.perpendicular());
        };
        // Both calls share one distance but draw their own directions.
        return {&end(), &end()};
    }

    // The ends are equally far from the middle but need not lie opposite each other. That is all
    // these relations ask for in the drawing.
    hub_node &any_midpoint(geometry_type_code kind, g_node &middle) {
        const auto [first, second] = two_equally_far(kind, middle);
        return midpoint(*first, *second, middle);
    }
};

// All ordered pairs are tried, so each mixed pair also runs with its ties swapped. A tie that does
// not fit the kind ends the innermost loop before its first trial.
TEST_F(connection_placement, two_distances_find_the_drawn_solution_again) {
    for (const geometry_type_code kind : {GRX_POINT, GRX_LINE, GRX_CIRCLE})
        for (const tie first : distance_ties)
            for (const tie second : distance_ties)
                for (int trial = 0; trial < trials && fits(kind, first) && fits(kind, second); ++trial) {
                    SCOPED_TRACE(testing::Message() << "kind " << kind << ", ties " << static_cast<int>(first)
                                                    << ' ' << static_cast<int>(second));
                    clear();
                    g_node &own = any(kind);
                    link_end &first_end = tie_up(own, first);
                    ASSERT_NO_FATAL_FAILURE(expect_drawn_solution_found(own, first_end, tie_up(own, second)));
                }
}

// The angular tie settles the direction, which leaves the distance only a shift to decide. Of the
// six distance ties, `fits` lets four through for a line.
TEST_F(connection_placement, a_line_finds_its_side_and_sense_from_an_angle_and_a_distance) {
    for (const tie angular : {tie::angle, tie::parallel, tie::perpendicular})
        for (const tie distance : distance_ties)
            for (int trial = 0; trial < trials && fits(GRX_LINE, distance); ++trial) {
                clear();
                g_node &own = any(GRX_LINE);
                std::array ends{&tie_up(own, angular), &tie_up(own, distance)};
                // Swapped at random, because recording and placement must not depend on which end
                // comes first.
                if (coin())
                    std::swap(ends[0], ends[1]);
                ASSERT_NO_FATAL_FAILURE(expect_drawn_solution_found(own, *ends[0], *ends[1]));
            }
}

// Both connections lead to the same known line, so the distance can be measured only because the
// parallel holds already.
TEST_F(connection_placement, a_line_keeps_its_side_of_a_parallel) {
    for (int trial = 0; trial < trials; ++trial) {
        clear();
        g_node &own = any(GRX_LINE);
        link_end &parallel = tie_up(own, tie::parallel);
        g_node &known = *parallel.far_node();
        link_end &distance = join(own, known, GRX_DISTANCE, gap(*own.shape, *known.shape), coin());
        // Alone, a distance between two lines has no side to record, but together with the
        // parallel it must have one.
        EXPECT_EQ(record_connection_side(distance), NOT_RECORDABLE);
        ASSERT_NO_FATAL_FAILURE(expect_drawn_solution_found(own, parallel, distance));
    }
}

TEST_F(connection_placement, what_one_distance_leaves_free_travels_with_the_partner) {
    for (const geometry_type_code kind : {GRX_POINT, GRX_LINE, GRX_CIRCLE})
        for (const tie how : distance_ties)
            for (int trial = 0; trial < trials && fits(kind, how); ++trial) {
                clear();
                g_node &own = any(kind);
                link_end &end = tie_up(own, how);
                ASSERT_EQ(record_connection_side(end), NO_ORIENTATION);
                // Only the partner moves, and `own` stays behind. `carried` is where it would be
                // had it gone along.
                const transform motion = any_motion();
                end.far_node()->shape->transform_by_current(motion);
                const solve_geometry_copy carried = moved_copy(*own.shape, motion);

                const bool follow = coin();
                ASSERT_EQ(place_by_one_connection(end, follow), LEVEL_EXACT);
                expect_holds(end);
                // When it need not follow, any position that satisfies the connection will do, so
                // just the check above applies.
                ASSERT_TRUE(!follow || coincide(*own.shape, carried));
            }
}

// Both partners get the same motion while `own` stays, so the carried circle, with its old radius,
// is sure to be a solution. The radius is free here, as the `false` in both calls says, yet it has
// to come back unchanged.
TEST_F(connection_placement, a_free_circle_keeps_its_radius_and_place_while_they_fit) {
    for (const tie first : distance_ties)
        for (const tie second : distance_ties)
            for (int trial = 0; trial < trials; ++trial) {
                SCOPED_TRACE(testing::Message()
                             << static_cast<int>(first) << ' ' << static_cast<int>(second));
                clear();
                g_node &own = any(GRX_CIRCLE);
                link_end &one = tie_up(own, first);
                link_end &other = tie_up(own, second);
                own.orientation = record_two_connection_sides(one, other, false, nullptr);
                const transform motion = any_motion();
                const solve_geometry_copy carried = moved_copy(*own.shape, motion);
                one.far_node()->shape->transform_by_current(motion);
                other.far_node()->shape->transform_by_current(motion);
                ASSERT_TRUE(is_at(carried, own, place_by_two_connections(one, other, true, false)));
            }
}

// A random radius from 0.1 to 30 may have no solution with these partners. The test therefore
// doesn't expect the drawn circle back, only that both connections hold for whatever radius is
// found.
TEST_F(connection_placement, a_free_circle_finds_a_radius_when_its_own_has_no_solution) {
    for (const tie first : {tie::on_point, tie::on_line, tie::on_circle, tie::far_from_line})
        for (const tie second : {tie::on_point, tie::on_line, tie::on_circle, tie::far_from_line})
            for (int trial = 0; trial < trials; ++trial) {
                SCOPED_TRACE(testing::Message()
                             << static_cast<int>(first) << ' ' << static_cast<int>(second));
                clear();
                g_node &own = any(GRX_CIRCLE);
                link_end &one = tie_up(own, first);
                link_end &other = tie_up(own, second);
                own.orientation = record_two_connection_sides(one, other, false, nullptr);
                carry_off(own);
                own.shape->set_circle_radius(uniform(0.1, 30.0));
                ASSERT_TRUE(place_by_two_connections(one, other, false, false));
                expect_holds(one);
                expect_holds(other);
            }
}

TEST_F(connection_placement, a_concentric_circle_takes_its_radius_from_the_rim) {
    for (const tie how : distance_ties)
        for (int trial = 0; trial < trials; ++trial) {
            clear();
            g_node &own = any(GRX_CIRCLE);
            // The known point sits at the centre and fixes it, which leaves the rim nothing but
            // the radius to decide. Hence no orientation is expected, in either order.
            std::array ends{&join(own, point(own.shape->position()), GRX_CONCENTRIC, 0.0, coin()),
                            &tie_up(own, how)};
            if (coin())
                std::swap(ends[0], ends[1]);
            ASSERT_EQ(record_two_connection_sides(*ends[0], *ends[1], false, nullptr), NO_ORIENTATION);
            const solve_geometry_copy solution = carry_off(own);
            // Overwritten after the copy was taken, so a match below shows that the radius came
            // from the rim and was not simply kept.
            own.shape->set_circle_radius(uniform(0.1, 30.0));
            ASSERT_EQ(place_by_two_connections(*ends[0], *ends[1], false, false), LEVEL_EXACT);
            ASSERT_TRUE(coincide(*own.shape, solution));
        }
}

// The distance belongs to a separate point at the centre, not to the circle. It lifts that point
// from y = 3 to y = 4, and the tangent at y = 9 then gives a radius of 9 - 4 = 5. The rim is
// passed first on purpose: the order of the arguments must not decide what is solved first.
TEST_F(connection_placement, a_group_places_its_centre_first_and_then_fits_the_radius) {
    g_node &own = circle({0.0, 3.0}, 2.0);
    link_end &centre = join(point({0.0, 3.0}), line({0.0, 0.0}, {1.0, 0.0}), GRX_DISTANCE, 4.0);
    link_end &rim = join(own, line({9.0, 9.0}, {1.0, 0.0}), GRX_TANGENT);
    const placement_request request{
        record_entry_pair(placement_mode::with_free_circle, rim, centre, false, &own, nullptr)};
    transform motion;
    ASSERT_EQ(place_entry_pair(placement_mode::with_free_circle, rim, centre, request, &own, motion),
              LEVEL_EXACT);
    EXPECT_TRUE(coincide(moved_copy(*own.shape, motion), solve_circle({0.0, 4.0}, 5.0)));
}

// The radius grows from 2 to 5 before the tangent is met, so the centre rises to y = 5. With the
// old radius it would sink to y = 2. The empty request records no side, and the circle stays above
// the line, where it is drawn.
TEST_F(connection_placement, a_group_meets_a_tangent_with_the_radius_that_it_takes_over) {
    g_node &own = circle({0.0, 3.0}, 2.0);
    link_end &equal = join(own, circle({20.0, 0.0}, 5.0), GRX_EQUAL_RADIUS);
    link_end &rim = join(own, line({0.0, 0.0}, {1.0, 0.0}), GRX_TANGENT);
    transform motion;
    ASSERT_EQ(place_entry_pair(placement_mode::with_free_circle, equal, rim, {}, &own, motion), LEVEL_EXACT);
    // The answer is handed back in `motion` alone, and the shape itself must not have moved.
    EXPECT_TRUE(own.shape->selected_transform().is_full_identity());
    EXPECT_TRUE(coincide(moved_copy(*own.shape, motion), solve_circle({0.0, 5.0}, 5.0)));
}

TEST_F(connection_placement, impossible_distances_leave_the_geometry_alone) {
    g_node &own = point({4.0, 1.0});
    link_end &first = join(own, point({0.0, 0.0}), GRX_DISTANCE, 1.0);
    link_end &second = join(own, point({8.0, 0.0}), GRX_DISTANCE, 1.0);
    // The centres are now 7.5 apart, while two distances of 1 can bridge 2 at most.
    first.far_node()->shape->translate_current({0.5, 0.0});
    own.orientation = record_two_connection_sides(first, second, true, nullptr);
    EXPECT_EQ(place_by_two_connections(first, second, true, true), LEVEL_NOT_PLACED);
    EXPECT_TRUE(own.shape->selected_transform().is_full_identity());
}

TEST_F(connection_placement, a_spoke_of_a_midpoint_and_a_second_connection_find_the_drawn_solution_again) {
    for (const geometry_type_code kind : {GRX_POINT, GRX_LINE})
        for (const int spoke : {0, 1, 2})
            for (const tie how :
                 {tie::far_from_point, tie::far_from_line, tie::on_line, tie::on_circle, tie::angle})
                for (int trial = 0; trial < trials / 4; ++trial) {
                    SCOPED_TRACE(testing::Message() << kind << ' ' << spoke << ' ' << static_cast<int>(how));
                    clear();
                    link_end &end = *any_midpoint(kind, any(GRX_POINT)).spokes[spoke]->first_end;
                    g_node &own = *end.owner_node();
                    // Neither condition changes from one trial to the next, so the whole
                    // combination is dropped. Spoke 2 is always a point, even when the ends are
                    // lines.
                    if (!fits(own.shape->kind, how) || (how == tie::angle && !own.is_line()))
                        break;
                    std::array ends{&end, &tie_up(own, how)};
                    if (coin())
                        std::swap(ends[0], ends[1]);
                    ASSERT_NO_FATAL_FAILURE(expect_drawn_solution_found(own, *ends[0], *ends[1]));
                }
}

TEST_F(connection_placement, spokes_of_two_midpoints_find_the_drawn_solution_again) {
    for (int trial = 0; trial < trials; ++trial) {
        clear();
        // The geometry is an end or the middle of the first relation, and the middle of the second.
        const bool is_end = coin();
        // An end has to be a point here, since the same geometry serves as the middle of the
        // second relation. Only when it is the middle may the ends be lines.
        hub_node &first = any_midpoint(is_end || coin() ? GRX_POINT : GRX_LINE, any(GRX_POINT));
        link_end &one = *first.spokes[is_end ? 0 : 2]->first_end;
        // Built around the geometry where it already stands, so the drawing satisfies both
        // relations at once.
        link_end &other =
            *any_midpoint(coin() ? GRX_POINT : GRX_LINE, *one.owner_node()).spokes[2]->first_end;
        ASSERT_NO_FATAL_FAILURE(expect_drawn_solution_found(*one.owner_node(), other, one));
    }
}

TEST_F(connection_placement, an_end_on_the_line_through_the_other_end_goes_opposite_to_it) {
    g_node &own = point({-4.0, 0.5}); // drawn next to the other end, which would satisfy both connections too
    link_end &spoke = *midpoint(own, point({-3.0, 0.0}), point({1.0, 0.0})).spokes[0]->first_end;
    link_end &on_line = join(own, line({0.0, 0.0}, {1.0, 0.0}), GRX_COINCIDENT);
    // The other end is 4 from the middle at x = 1, so the line offers x = -3 and x = 5. The first
    // is where the other end lies, which leaves 5.
    own.orientation = record_two_connection_sides(spoke, on_line, true, nullptr);
    ASSERT_EQ(place_by_two_connections(spoke, on_line, true, true), LEVEL_EXACT);
    EXPECT_TRUE(coincide(*own.shape, solve_point({5.0, 0.0})));
}

// The other end is 3 from the middle, so the centre moves from x = 4 to x = 3. The tangent at x =
// 5 then asks for a radius of 5 - 3 = 2.
TEST_F(connection_placement, a_free_circle_whose_centre_is_an_end_keeps_its_distance_from_the_middle) {
    g_node &own = circle({4.0, 0.0}, 1.0);
    link_end &spoke =
        *midpoint(point({4.0, 0.0}), point({-3.0, 0.0}), point({0.0, 0.0})).spokes[0]->first_end;
    link_end &rim = join(own, line({5.0, 0.0}, {0.0, 1.0}), GRX_TANGENT);
    ASSERT_EQ(record_circle_pair_sides(own, spoke, rim, {}), NO_ORIENTATION);
    transform motion;
    ASSERT_EQ(place_pair_circles(own, spoke, rim, {}, motion), LEVEL_EXACT);
    EXPECT_TRUE(coincide(moved_copy(*own.shape, motion), solve_circle({3.0, 0.0}, 2.0)));
}

// Each pair shares one unknown distance, which says only that the point is equally far from two
// partners. The two pairs together fix its position.
TEST_F(connection_placement, two_pairs_of_shared_distances_put_a_point_on_both_bisectors) {
    for (int trial = 0; trial < trials; ++trial) {
        clear();
        g_node &own = any(GRX_POINT);
        // Must start out all null, because each new end goes into the first null slot.
        four_links links{};
        for (const int pair : {0, 1}) {
            auto &shared = *new d4_value_node(geometries, pair + 1);
            for (g_node *known : two_equally_far(coin() ? GRX_POINT : GRX_LINE, own)) {
                d_node &distance = *new shared_distance_d_node(own, *known, shared, connections);
                distance.begin_evaluation();
                *std::ranges::find(links, nullptr) = distance.first_end;
            }
        }
        // Runs through the three ways to interleave the pairs: a remainder of 0 leaves them as 1 1
        // 2 2, 1 gives 1 2 1 2, and 2 gives 1 2 2 1.
        std::swap(links[1], links[1 + trial % 3]);
        own.orientation = record_four_connection_sides(links);
        const solve_geometry_copy solution = carry_off(own);
        ASSERT_TRUE(is_at(solution, own, place_by_four_connections(links)));
    }
}

} // namespace
} // namespace sketch_solver
