/*
 * Tests relations among three or four geometries, which the engine breaks down into hubs, spokes
 * and shared values. The fixture makes each relation and carries out the step that follows its
 * making, so that hubs and value nodes exist when a test looks at them. Queries by label need
 * label to be called first; checks of satisfaction work directly on the drawn positions. The last
 * test turns a solved distance over through a stored request.
 */
#include "engine/graph/chirality_request.h"
#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/graph/symmetry_queries.h"
#include "engine/graph/value_linked_d_nodes.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/auxiliary/value_node.h"
#include "engine/placement/sides/side_codes.h"
#include "tests/engine/graph/graph_fixture.h"

namespace sketch_solver {
namespace {

class relations_test : public graph_fixture {
protected:
    // The axis is the line x = 0, so the mirror image of (x, y) is (-x, y).
    symmetric_d_node &mirror(g_node &first, g_node &second) {
        return started(new symmetric_d_node(nullptr, first, second, axis, &graph.internal_d_list));
    }

    midpoint_d_node &halve(g_node &first, g_node &second, g_node &middle) {
        midpoint_d_node &midpoint =
            started(new midpoint_d_node(nullptr, first, second, middle, &graph.internal_d_list));
        // The constructor does not make the hub; the tests that read or convert it rely on this
        // call.
        midpoint.make_hub(graph.unknown_list, graph.internal_d_list);
        return midpoint;
    }

    equal_distance_d_node &equate(g_node &first, g_node &second, g_node &third, g_node &fourth) {
        equal_distance_d_node &equality =
            started(new equal_distance_d_node(nullptr, first, second, third, fourth, &graph.internal_d_list));
        // Links the two pairs to a value node, which has to be in place before a test asks for
        // value_node.
        equality.prepare_links(graph);
        return equality;
    }

    g_node &axis = line({0, 0}, {0, 1});
};

TEST_F(relations_test, spokes_carry_a_symmetry_and_hold_when_it_does) {
    g_node &left = point({-2, 1});
    const symmetric_d_node &holding = mirror(left, point({2, 1}));
    // The image of (-2, 1) is (2, 1), so a partner at (2, 3) breaks this symmetry, while both
    // symmetries share left and axis.
    const symmetric_d_node &failing = mirror(left, point({2, 3}));
    // The relation itself is out of play because the spokes of its hub do the work.
    EXPECT_TRUE(holding.is_retired());
    EXPECT_TRUE(holding.check_satisfied());
    EXPECT_FALSE(failing.check_satisfied());
    for (int spoke = 0; spoke < 3; ++spoke) {
        EXPECT_EQ(holding.hub->spokes[spoke]->freedoms_taken, 2);
        EXPECT_TRUE(holding.hub->spokes[spoke]->check_satisfied());
        EXPECT_FALSE(failing.hub->spokes[spoke]->check_satisfied());
    }

    // Left and axis take part in both symmetries, yet after one spoke of the first hub is retired
    // each of them is down to one active link.
    holding.hub->spokes[1]->retire(PRUNED);
    EXPECT_EQ(left.links.active(), 1);
    EXPECT_EQ(axis.links.active(), 1);
}

TEST_F(relations_test, mirrored_circles_keep_equal_radii_unless_neither_can_change) {
    g_node &left = circle({-3, 0}, 1);
    g_node &right = circle({3, 0}, 1);
    mirror(left, right);
    // A symmetry of circles must match sizes as well as centres, so an equal-radius link comes
    // with it.
    EXPECT_NE(left.find_link_of_type_to(GRX_EQUAL_RADIUS, right), nullptr);

    g_node &fixed_left = fixed(circle({-3, 5}, 1));
    g_node &fixed_right = fixed(circle({3, 5}, 1));
    mirror(fixed_left, fixed_right);
    // Two fixed circles cannot change their radii, so the link would have nothing to do.
    EXPECT_EQ(fixed_left.find_link_of_type_to(GRX_EQUAL_RADIUS, fixed_right), nullptr);
}

TEST_F(relations_test, a_relation_whose_hub_was_not_solved_is_not_reported_solved) {
    // Both drawings satisfy their relation exactly, but no hub has been solved. A claim of
    // D_SOLVED must therefore come out as D_OVER_DEFINED.
    EXPECT_EQ(mirror(point({-1, 0}), point({1, 0})).merge_d_status(D_SOLVED), D_OVER_DEFINED);
    EXPECT_EQ(halve(point({-1, 0}), point({1, 0}), point({0, 0})).merge_d_status(D_SOLVED), D_OVER_DEFINED);
}

TEST_F(relations_test, mirror_images_are_found_through_identical_geometry) {
    g_node &left = point({-2, 1});
    g_node &twin = point({-2, 1});
    g_node &right = point({2, 1});
    g_node &on_axis = point({0, 4});
    g_node &around = circle({0, 4}, 1);
    join(GRX_COINCIDENT, left, twin);
    join(GRX_CONCENTRIC, around, on_axis);
    d_node &incidence = join(GRX_COINCIDENT, on_axis, axis);
    mirror(left, right);
    // Has to follow the joins, since the queries below recognise identical and concentric geometry
    // by labels.
    label();

    // The symmetry names left; twin coincides with left, so right is its image too.
    EXPECT_EQ(internal_link_between(twin, axis, false), &right);
    // Around shares its centre with a point on the axis and is thus its own image.
    EXPECT_EQ(internal_link_between(around, axis, false), &around);

    incidence.retire(PRUNED);
    // The incidence is now pruned, and the last argument decides whether it still counts.
    EXPECT_FALSE(coincident_with(around, axis, false));
    EXPECT_TRUE(coincident_with(around, axis, true));
}

TEST_F(relations_test, a_midpoint_becomes_a_symmetry_about_the_bisector) {
    g_node &first = point({1, 1});
    g_node &second = point({5, 1});
    // Six above the segment, yet equally far from both ends, since each offset is 2 across and 6
    // up. It lies on the bisector x = 3, which is what the check asks for.
    g_node &middle = point({3, 7});
    midpoint_d_node &midpoint = halve(first, second, middle);
    EXPECT_TRUE(midpoint.check_satisfied());
    label();

    midpoint.convert_to_symmetric();
    EXPECT_EQ(midpoint.hub, nullptr);
    // After the conversion middle has a single link, to the line that serves as the axis of the
    // new symmetry.
    ASSERT_EQ(middle.links.total(), 1);
    const d_node *symmetry = first.find_link_of_type_to(GRX_SYMMETRIC, second);
    ASSERT_NE(symmetry, nullptr);
    EXPECT_EQ(symmetry->third_geometry(), middle.links.first()->far_node());
    EXPECT_TRUE(symmetry->check_satisfied());
}

TEST_F(relations_test, equalities_that_meet_in_a_pair_share_one_value) {
    std::vector<g_node *> ends;
    for (double x : {1.0, 2.0, 3.0, 4.0, 5.0})
        ends.push_back(&point({x, 0}));
    const equal_distance_d_node &first = equate(*ends[0], *ends[1], *ends[1], *ends[2]);
    const equal_distance_d_node &second = equate(*ends[2], *ends[3], *ends[3], *ends[4]);
    // The two equalities have no pair in common yet, so each has a value of its own.
    EXPECT_NE(first.value_node(), second.value_node());

    // Names pair 1-2 and pair 2-3 with their ends swapped. It shares one pair with each earlier
    // equality, so all three must end up with one value.
    const equal_distance_d_node &bridge = equate(*ends[2], *ends[1], *ends[3], *ends[2]);
    EXPECT_EQ(first.value_node(), bridge.value_node());
    EXPECT_EQ(second.value_node(), bridge.value_node());
    // Four distinct pairs, not the six named in the three equalities: shared pairs are linked
    // once.
    EXPECT_EQ(bridge.value_node()->value_links.total(), 4);
    EXPECT_TRUE(bridge.check_satisfied());
}

TEST_F(relations_test, a_shared_distance_places_from_the_rim_once_its_value_is_known) {
    g_node &wheel = circle({0, 0}, 2);
    g_node &pin = point({9, 0});
    value_node &shared = *equate(wheel, pin, point({0, 5}), point({3, 5})).value_node();
    const d_node &distance = *shared.link_between(&wheel, &pin);
    // While the shared value is unknown, there is no number to place by.
    EXPECT_FALSE(distance.placement_value());

    shared.value = 3.0;
    shared.status = RESOLVED;
    ASSERT_TRUE(distance.placement_value());
    // The distance of 3 is measured from the rim of a circle of radius 2, so the pin stands 3 + 2
    // = 5 from the centre. The sign is left open here.
    EXPECT_DOUBLE_EQ(std::abs(distance.placement_value()->value), 5.0);
}

TEST_F(relations_test, a_distance_that_is_unknown_does_not_glue_two_lines) {
    g_node &other = line({4, 0}, {0, 1});
    const value_node &shared = *equate(axis, other, point({0, 5}), point({3, 5})).value_node();
    label();
    // A distance between two lines makes them parallel whatever its value, but their spacing is
    // not known, so they do not form one rigid piece.
    EXPECT_TRUE(axis.same_direction_label(other));
    EXPECT_FALSE(axis.same_extra_label(other));
    EXPECT_FALSE(shared.link_between(&axis, &other)->query(VARIANT_LINE_DISTANCE));
}

TEST_F(relations_test, a_chirality_request_turns_a_solved_distance_over) {
    d_node &distance = join(GRX_DISTANCE, point({2, 0}), axis, 2);
    // An angle is refused at once and leaves no request, which the count of one below confirms.
    EXPECT_EQ(graph.change_chirality(join(GRX_ANGLE, axis, line({0, 0}, {1, 1}), 1), nullptr, nullptr),
              GRX_CHIRALITY_NO_CHANGE);
    EXPECT_EQ(graph.change_chirality(distance, nullptr, nullptr), GRX_CHIRALITY_UNKNOWN);
    ASSERT_EQ(graph.chirality_requests.count(), 1);
    chirality_request &request = *graph.chirality_requests.members<chirality_request>().front();

    // Side is a reference that follows the connection; drawn is a copy of the value at this
    // moment.
    const int &side = distance.access->offset_side, drawn = side;
    // Between fixed geometries nothing can be turned over, so the request must have no effect.
    distance.set_state(BETWEEN_FIXED);
    request.apply();
    EXPECT_EQ(side, drawn);
    distance.set_state(RESOLVED);
    request.apply();
    // Taking one of the two codes from their sum leaves the other, whichever side was drawn.
    EXPECT_EQ(side, SIDE_POSITIVE + SIDE_NEGATIVE - drawn);
}

} // namespace
} // namespace sketch_solver
