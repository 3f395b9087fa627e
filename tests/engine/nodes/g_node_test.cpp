/*
 * Builds small sketches of points, lines and circles through the fixture and checks how a geometry
 * node behaves: which status it keeps, how it sorts, what erasing it takes along, and how
 * finishing, failing and refining change it. The fixture's `nodes` and `connections` lists hold
 * what is built, and sorting and the sweeps over all members work on them. `join` ties two nodes,
 * while `place_from` makes its first node depend on its second. Tests of the later solve stages
 * set statuses by hand and then call the method in question directly, so the hand-set state must
 * be complete before that call.
 */
#include "engine/graph/r_node.h"
#include "engine/graph/sort_digest.h"
#include "engine/nodes/splitting/split_copy_node.h"
#include "tests/engine/nodes/node_fixture.h"

#include <limits>

namespace sketch_solver {
namespace {

using g_node_test = node_fixture;

TEST_F(g_node_test, the_more_severe_public_status_is_kept) {
    // Each row gives the recorded status, the offered one and the one kept. Either side can win:
    // G_UNDER_DEFINED does not replace G_WELL_DEFINED, but G_NOT_CHANGED does. Among the failures,
    // G_OVER_DEFINED outranks G_NOT_CONSISTENT_OTHER, which outranks G_NOT_CONSISTENT_DIMENSIONS.
    const std::array<g_status_code, 3> cases[] = {
        {G_UNKNOWN, G_UNDER_DEFINED, G_UNDER_DEFINED},
        {G_WELL_DEFINED, G_UNDER_DEFINED, G_WELL_DEFINED},
        {G_WELL_DEFINED, G_NOT_CHANGED, G_NOT_CHANGED},
        {G_OVER_DEFINED, G_NOT_CONSISTENT_OTHER, G_OVER_DEFINED},
        {G_NOT_CONSISTENT_DIMENSIONS, G_NOT_CONSISTENT_OTHER, G_NOT_CONSISTENT_OTHER},
        {G_NOT_CHANGED, G_UNKNOWN, G_NOT_CHANGED},
    };
    g_node &geometry = point();
    for (const auto &[recorded, offered, kept] : cases) {
        geometry.public_status = recorded;
        geometry.record_status(offered);
        EXPECT_EQ(geometry.public_status, kept) << recorded << " then " << offered;
    }
    // The node still holds G_NOT_CHANGED from the last row. Once it is frozen, it reports G_FROZEN
    // even when a failure is offered.
    geometry.fix_state = FIX_FROZEN;
    geometry.record_status(G_OVER_DEFINED);
    EXPECT_EQ(geometry.public_status, G_FROZEN);
}

TEST_F(g_node_test, only_enabled_radii_and_equal_radii_determine_a_circle) {
    g_node &round = circle({}, 1.0);
    EXPECT_TRUE(round.is_free_circle());

    auto *radius = new r_node(nullptr, round, &connections, GRX_RADIUS);
    EXPECT_FALSE(round.is_free_circle());
    EXPECT_TRUE(round.is_point_like());
    // The radius connection still exists after this, but a disabled link no longer counts, so the
    // circle is free again.
    radius->first_end->disable_link();
    EXPECT_TRUE(round.is_free_circle());

    // The radius link is still disabled, so the equal radius acts alone. It ties the size to
    // another circle without giving it a value, which makes the circle neither free nor
    // point-like.
    join(GRX_EQUAL_RADIUS, round, circle({}, 2.0));
    EXPECT_FALSE(round.is_free_circle());
    EXPECT_FALSE(round.is_point_like());
}

TEST_F(g_node_test, nodes_sort_by_fixing_kind_links_and_place) {
    g_node &linked = point(9.0, 0.0), &left = point(1.0, 0.0), &free_line = line(), &fixed_line = line(),
           &right = point(2.0, 0.0), &above_left = point(1.0 + 1e-8, 5.0);
    fixed_line.fix_state = FIX_FIXED;
    join(GRX_COINCIDENT, linked, free_line);

    nodes.sort();
    std::vector<g_node *> sorted;
    for (g_node *member : nodes.members<g_node>())
        sorted.push_back(member);
    // Fixing ranks first, so the fixed line precedes even the points. `linked` has the largest x,
    // 9.0, yet its one link puts it behind the three points that have none. Those run from larger
    // to smaller x: 2.0, 1.00000001, 1.0. `free_line` has one link as well and follows `linked` by
    // its kind.
    EXPECT_EQ(sorted, (std::vector{&fixed_line, &right, &above_left, &left, &linked, &free_line}));
}

TEST_F(g_node_test, a_digest_never_contradicts_the_node) {
    // Some places are equal, some within a resolution of each other, and some just beyond it.
    for (const double x : {0.0, 0.4 * linear_resolution(), 1.5 * linear_resolution(), 1.0})
        for (const double y : {0.0, 1.5 * linear_resolution(), 1.0}) {
            g_node &corner = point(x, y), &round = circle({x, y}, 1.0 + y), &straight = line();
            // The turn is as many angular resolutions as x is linear ones, so x = 0.4 resolutions
            // turns the line by 0.4 angular resolutions. Directions thus get the same near-equal
            // cases as places.
            straight.shape->rotate_current_by_angle(angular_resolution() * x / linear_resolution());
            join(GRX_COINCIDENT, corner, straight);
            join(GRX_TANGENT, round, straight);
            join(GRX_DISTANCE, corner, round);
        }
    int decided = 0, pairs = 0;
    for (const node_list *list : {&nodes, &connections})
        for (const node *one : list->members())
            for (const node *other : list->members()) {
                // Zero means that the digests leave the order open and the full comparison has to
                // decide. Any other result must equal what `compare_to` returns, or a sort that
                // relies on digests would order nodes differently.
                const int order = compare_digests(digest_of(*one), digest_of(*other));
                ++pairs;
                decided += order != 0;
                if (order != 0) {
                    EXPECT_EQ(order, one->compare_to(*other));
                }
            }
    // A digest that always answered zero would pass the check above, so more than half of the
    // pairs have to be decided. The count includes each node paired with itself, which can never
    // be decided.
    EXPECT_GT(decided, pairs / 2);
}

TEST_F(g_node_test, erasing_takes_enabled_and_disabled_connections_along) {
    g_node &erased = circle({}, 1.0), &neighbour = line();
    join(GRX_TANGENT, erased, neighbour);
    // Together with the tangency and the radius, this gives `erased` three sorts of connection: an
    // ordinary one, one that another node is placed by, and one without a second geometry. None
    // may survive, since it would refer to an erased node.
    place_from(GRX_DISTANCE, neighbour, erased);
    new r_node(nullptr, erased, &connections, GRX_RADIUS);

    erased.erase();
    EXPECT_TRUE(connections.empty());
    EXPECT_TRUE(neighbour.has_no_references());
}

TEST_F(g_node_test, a_split_copy_and_its_source_can_be_erased_in_either_order) {
    g_node &source = line(), &on_line = point();
    auto *folded = new split_copy_node(source, nodes);
    auto *survivor = new split_copy_node(source, nodes);
    source.add_split_copy(*folded);
    source.add_split_copy(*survivor);
    d_node &incidence = join(GRX_COINCIDENT, on_line, *folded);
    folded->add_reference(incidence);

    // Erasing a node takes its connections along, so the links have to be handed over first. Both
    // the link end and `end_node_2` must then name the source, or the incidence would keep
    // pointing at the erased copy.
    folded->hand_over_links(source);
    folded->erase();
    EXPECT_EQ(source.split_copies, std::vector<g_node *>{survivor});
    EXPECT_EQ(incidence.second_end_node(), &source);
    EXPECT_EQ(incidence.end_node_2, &source);
    EXPECT_EQ(source.enquire_d_nodes(), std::vector{&incidence});

    // Now the source goes first. The surviving copy must forget it, because erasing the copy later
    // would otherwise reach back to a node that is gone.
    source.erase();
    EXPECT_EQ(survivor->source(), nullptr);
    survivor->erase();
}

// ---- Rigid motion ----

class rigid_motion : public node_fixture {
protected:
    /// The trial solve is the final one, turned and shifted, and with the last node moved by `slip`
    /// beforehand.
    static bool is_rigid(std::initializer_list<g_node *> members, const transform &slip) {
        const evaluation_mode_scope trial(MODE_TRIAL);
        ptr_stack<g_node> all;
        for (g_node *member : members) {
            // Setting the transform on every member also discards what an earlier call left on
            // these shared nodes. Passing an identity as `slip` therefore tests a pure motion.
            member->shape->set_current_transform(member == members.end()[-1] ? slip : transform());
            // The two factors are a sine and cosine pair: 0.28² + 0.96² = 0.0784 + 0.9216 = 1, so
            // the turn adds no scaling. Turning about a point away from the origin shifts the
            // nodes as well.
            member->shape->rotate_current_about({7.0, -3.0}, 0.28, 0.96);
            all.push(member);
        }
        return is_rigid_motion(all);
    }
};

TEST_F(rigid_motion, a_slip_of_one_node_is_told_from_a_motion_of_all) {
    g_node *origin = &point(), *twin = &point(), *east = &point(4.0, 0.0), *north = &point(1.0, 3.0);
    g_node *level = &line({0.0, 1.0}), *higher = &line({5.0, 2.0}), *slanted = &line({2.0, 0.0}, {1.0, 1.0});
    g_node *round = &circle({2.0, 2.0}, 1.0);
    const transform along = transform().set_translation({0.001, 0.0});
    const transform across = transform().set_translation({0.0, 0.001});
    const transform turn = transform().set_rotation_about({2.0, 0.0}, 0.001, 1.0);
    transform growth;
    growth.offset_1 = 0.001;

    // Every set is tried twice, since a check that always refused would pass the second
    // expectation alone.
    const auto expect_deformed_by = [](std::initializer_list<g_node *> members, const transform &slip) {
        EXPECT_TRUE(is_rigid(members, transform()));
        EXPECT_FALSE(is_rigid(members, slip));
    };
    expect_deformed_by({origin, east}, along);
    // The two points start at the same place, so their distance grows from 0 to 0.001 and there is
    // no initial direction between them to compare.
    expect_deformed_by({origin, twin}, along);
    // The first two points coincide and give no direction, so the slip of `north` has to be
    // measured with the help of `east`.
    expect_deformed_by({origin, twin, east, north}, across);
    expect_deformed_by({origin, level}, across);
    expect_deformed_by({level, higher}, across);
    // The turn is about (2, 0), a point on `slanted`, so the line still passes through it and only
    // the angle to `level` tells.
    expect_deformed_by({level, slanted}, turn);
    // `north` moves parallel to `level` and keeps its distance from it. Only its distance from
    // `slanted` changes.
    expect_deformed_by({level, slanted, north}, along);
    expect_deformed_by({origin, east, slanted}, along);
    // A single circle has no partner to be measured against, so its own radius must be compared,
    // here 1.0 with 1.001.
    expect_deformed_by({round}, growth);

    // A line that slides along itself is the same line.
    EXPECT_TRUE(is_rigid({origin, east, level}, along));
    // Two parallel lines fix no position along themselves: neither their gap of 1 nor their angle
    // changes.
    EXPECT_TRUE(is_rigid({level, higher}, along));
}

// ---- Failure ----

TEST_F(g_node_test, a_radius_that_is_no_number_leaves_the_circle_alone_and_is_not_solved) {
    for (const double value :
         {std::numeric_limits<double>::infinity(), std::numeric_limits<double>::quiet_NaN()}) {
        g_node &round = circle({}, 2.0);
        auto *radius =
            new r_node(std::make_unique<dimension_item>(GRX_RADIUS, value), round, &connections, GRX_RADIUS);
        radius->access->init_flags();
        radius->update_value_access(false);
        radius->set_state(RESOLVED);
        round.status = RESOLVED;

        // A NaN makes every ordered comparison false, so a tolerance test alone can let it
        // through. Both the circle and its radius must end as inconsistent, and the old radius of
        // 2.0 must stay.
        round.finish_solution({.report = true});
        EXPECT_EQ(round.shape->circle_radius(), 2.0);
        EXPECT_EQ(round.status, NOT_CONSISTENT_UNKNOWN);
        EXPECT_EQ(radius->state, NOT_CONSISTENT_UNKNOWN);
    }
}

TEST_F(g_node_test, a_neighbour_that_is_nowhere_places_nothing) {
    g_node &placed = point(1.0, 2.0);
    place_from(GRX_COINCIDENT, placed, point(std::numeric_limits<double>::quiet_NaN(), 0.0));
    placed.status = RESOLVED;

    // The exact comparison below also shows that no NaN was written, as a NaN coordinate equals
    // nothing.
    EXPECT_FALSE(placed.finish_solution({}));
    EXPECT_EQ(placed.shape->point(), (vector2{1.0, 2.0}));
}

TEST_F(g_node_test, a_failure_blames_the_dimensions_back_to_where_the_branches_meet) {
    // A triangle whose first corner is placed from another point.
    g_node &root = point(-5.0, 0.0), &first = point(), &second = point(9.0, 1.0), &apex = point(3.0, 6.0);
    const d_node &outside = place_from(GRX_DISTANCE, first, root);
    const d_node *sides[] = {&place_from(GRX_DISTANCE, second, first), &place_from(GRX_DISTANCE, apex, first),
                             &place_from(GRX_DISTANCE, apex, second)};
    for (g_node *member : nodes.members<g_node>()) {
        member->status = member == &apex ? RESOLVED : UNDER_DEF;
        member->state_flags = G_DIAGNOSE;
    }
    // `second` is moved from (9, 1) to (10, 1) in both modes, so that the failure has something to
    // undo. The loop ends in MODE_RESULT, which is where the position is read afterwards.
    for (const evaluation_mode stage : {MODE_TRIAL, MODE_RESULT}) {
        set_evaluation_mode(stage);
        second.shape->translate_current({1.0, 0.0});
    }

    // `apex` depends on `first` directly and through `second`, so the two branches meet at
    // `first`. The three sides up to there are blamed. The distance from `root` lies behind the
    // meeting point and is only marked as not changed.
    apex.spread_failure();
    EXPECT_EQ(apex.status, NOT_CONSISTENT_DIMENSIONS);
    EXPECT_EQ(second.status, NOT_CHANGED);
    EXPECT_EQ(second.shape->point(), (vector2{9.0, 1.0}));
    for (const d_node *side : sides)
        EXPECT_EQ(side->state, NOT_CONSISTENT_DIMENSIONS);
    EXPECT_EQ(outside.state, NOT_CHANGED);
    EXPECT_FALSE(any_mark_left());
}

// ---- Definedness ----

class definedness : public node_fixture {
protected:
    static g_node &loose(g_node &geometry) {
        geometry.status = UNDER_DEF;
        geometry.underdefined_word = GRX_POSITION_UNDERDEFINED;
        return geometry;
    }
    static g_node &defined(g_node &geometry) {
        geometry.status = WELL_DEF;
        geometry.underdefined_word = 0;
        return geometry;
    }
};

TEST_F(definedness, a_promotion_travels_along_a_long_strip_against_the_order_of_the_list) {
    g_node *older = &defined(point(0.0, 0.0));
    g_node *newer = &defined(point(1.0, 1.0));
    for (int count = 2; count < 50000; ++count) {
        g_node &next = loose(point(count, count % 2));
        place_from(GRX_DISTANCE, next, *older);
        place_from(GRX_DISTANCE, next, *newer);
        // The window moves on by one: `older` takes the previous `newer`, and `newer` becomes the
        // point just made. Each point thus hangs on the two before it.
        older = std::exchange(newer, &next);
    }
    g_node &dangling = loose(point(0.0, 9.0));
    place_from(GRX_DISTANCE, dangling, *newer);

    // Each node is refined just once, so a promotion has to carry on by itself to dependents that
    // were visited too early. Recursion would go nearly 50,000 levels deep here. `dangling` has
    // one distance only and must stay loose.
    for (g_node *member : nodes.members<g_node>())
        member->refine_definedness();
    EXPECT_EQ(newer->status, WELL_DEF);
    EXPECT_EQ(newer->underdefined_word, 0);
    EXPECT_EQ(dangling.status, UNDER_DEF);
    EXPECT_FALSE(any_mark_left());
}

TEST_F(definedness, connections_that_say_the_same_count_once) {
    const auto status_when_placed_from = [&](g_node &geometry, dimension_type_code type, g_node &first,
                                             g_node &second) {
        place_from(type, loose(geometry), defined(first));
        place_from(type, geometry, defined(second));
        // The radius settles the size of a circle, so that only the place of its centre is in
        // question.
        if (geometry.is_circle_kind())
            new r_node(nullptr, geometry, &connections, GRX_RADIUS);
        geometry.refine_definedness();
        return geometry.status;
    };
    const vector2 up{0.0, 1.0};
    EXPECT_EQ(status_when_placed_from(point(1, 1), GRX_DISTANCE, point(), point()), UNDER_DEF);
    // Both distances are measured along y, which leaves the point free to slide along x. The
    // upright second line in the next case stops that.
    EXPECT_EQ(status_when_placed_from(point(1, 1), GRX_DISTANCE, line(), line(3.0 * up)), UNDER_DEF);
    EXPECT_EQ(status_when_placed_from(point(1, 1), GRX_DISTANCE, line(), line({}, up)), WELL_DEF);
    EXPECT_EQ(status_when_placed_from(line(), GRX_PARALLEL, line(up), line(2.0 * up)), UNDER_DEF);
    EXPECT_EQ(status_when_placed_from(line(), GRX_COINCIDENT, point(), point(1, 0)), WELL_DEF);
    // Point and circle share a centre, so the line can roll around it at a constant distance.
    EXPECT_EQ(status_when_placed_from(line(up), GRX_DISTANCE, point(), circle({}, 1)), UNDER_DEF);
    // The circle lies between y = 0 and y = 2 and can slide along them. With the line x = 1 as the
    // second tangent it cannot.
    EXPECT_EQ(status_when_placed_from(circle(up, 1), GRX_TANGENT, line(), line(2.0 * up)), UNDER_DEF);
    EXPECT_EQ(status_when_placed_from(circle(up, 1), GRX_TANGENT, line(), line({1, 0}, up)), WELL_DEF);
    EXPECT_EQ(status_when_placed_from(circle(2.0 * up, 1), GRX_DISTANCE, point(), circle({}, 1)), UNDER_DEF);
    EXPECT_EQ(status_when_placed_from(circle(2.0 * up, 1), GRX_DISTANCE, point(), point(1, 0)), WELL_DEF);
}

TEST_F(definedness, a_line_at_a_zero_angle_to_a_fixed_one_can_still_be_shifted) {
    g_node &fixed = defined(line()), &parallel = defined(line({0.0, 1.0}));
    fixed.fix_state = FIX_FIXED;
    place_from(GRX_ANGLE, parallel, fixed);

    // Refining can also take a status back: the angle settles the direction only, so the line
    // given as well defined is demoted.
    parallel.refine_definedness();
    EXPECT_EQ(parallel.status, UNDER_DEF);
    EXPECT_EQ(parallel.underdefined_word, GRX_POSITION_UNDERDEFINED);
}

} // namespace
} // namespace sketch_solver
