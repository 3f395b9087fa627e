// Each test draws a symmetric figure, takes one part of it away, and lets a case bring that back.

#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/mirror_moves.h"
#include "engine/placement/cases/mirror_spoke_cases.h"
#include "engine/placement/cases/symmetric_pair_cases.h"
#include "tests/engine/placement/placement_fixture.h"

#include <functional>

namespace sketch_solver {
namespace {

// Holds one symmetric figure at a time and the connections that the cases are fed with. A test
// calls draw() first, then takes side codes from the undisturbed drawing, and only then lets one
// of the expect functions move shapes away and compare what the case makes of them. The three node
// pointers are valid until the next draw(), which clears the lists they point into.
class mirror_cases : public placement_fixture {
protected:
    enum class figure { points, crossing_lines, nearly_parallel_lines, parallel_lines };

    void draw(figure kind) {
        clear();
        axis = &line(any_place(), any_direction());
        const vector2 place = any_place();
        const vector2 mirrored = reflected(place, *axis->shape);
        if (kind == figure::points) {
            partner = &point(place);
            image = &point(mirrored);
            return;
        }
        const vector2 axis_direction = axis->shape->direction();
        // The images then cross too far away to tell where the axis lies.
        const double lean = kind == figure::nearly_parallel_lines ? 2.0 * angular_resolution() : 0.0;
        // Parallel lines run with or against the axis at random. The nearly parallel ones are
        // tilted from it by about twice the angular resolution.
        const vector2 along = kind == figure::crossing_lines ? any_direction()
                                                             : (coin() ? 1.0 : -1.0) * axis_direction +
                                                                   lean * axis_direction.perpendicular();
        // Reflects a second point of the line and subtracts, since a direction on its own cannot
        // be reflected about an axis that does not pass through the origin.
        const vector2 mirrored_along = reflected(place + along, *axis->shape) - mirrored;
        partner = &line(place, along);
        // Slides the base point along the line and may reverse the sense. The figure stays
        // symmetric, but a case cannot get by with reflecting the partner's base point and
        // direction.
        image =
            &line(mirrored + uniform(-9.0, 9.0) * mirrored_along, coin() ? mirrored_along : -mirrored_along);
        // Runs last because spoke() reads all three nodes.
        side_case_mirror_direction(spoke());
    }

    // The image is the shape to place; the partner and the axis are known.
    pair_move spoke() {
        return {image->shape.get(),
                partner->shape.get(),
                &symmetry,
                true,
                0,
                mirror_value(*partner->shape, *axis->shape),
                axis->shape.get()};
    }
    // The same symmetry seen from the axis: the axis is to be placed, and the image takes the
    // extra slot.
    pair_move axis_spoke() {
        return {axis->shape.get(), partner->shape.get(), &symmetry, true, 0, 0.0, image->shape.get()};
    }

    // Joins two nodes by a dimension whose value is measured from the figure as it stands, so the
    // figure already satisfies it. Call this before anything is disturbed.
    pair_move drawn(g_node &own, g_node &known, dimension_type_code type) {
        const bool own_first = coin();
        // An angle runs from the first geometry of the dimension to the second, so it depends on
        // which end `own` takes. With the ends swapped, 90 degrees becomes 270. A distance needs
        // no such choice.
        const double value = type == GRX_DISTANCE ? gap(*own.shape, *known.shape)
                             : own_first          ? angle_between(*own.shape, *known.shape)
                                                  : angle_between(*known.shape, *own.shape);
        return {own.shape.get(),
                known.shape.get(),
                join(own, known, type, value, own_first).connection()->value_access(),
                own_first,
                0,
                value};
    }
    pair_move distance_from_point(g_node &own) { return drawn(own, point(any_place()), GRX_DISTANCE); }
    pair_move angle_to_line(g_node &own) { return drawn(own, line(any_place(), any_direction()), GRX_ANGLE); }

    /// An axis has no sense of its own to recover, so it is turned by less than a quarter turn.
    void expect_comes_back(g_node &own, const std::function<placement_level(transform &)> &place) {
        // The solution has to be copied before the shape is moved, as it is the only record of the
        // target.
        const solve_geometry_copy solution(*own.shape);
        own.shape->rotate_current_by_angle(&own == axis ? uniform(-1.5, 1.5) : uniform(-3.0, 3.0));
        own.shape->translate_current(any_place());
        transform motion;
        EXPECT_TRUE(place(motion));
        // The case only fills in a motion and the shape itself stays where it was put, so the
        // motion is applied to a copy for the comparison.
        EXPECT_TRUE(coincide(moved_copy(*own.shape, motion), solution));
        // Back to the drawn pose, so that the next check or measurement in the same trial starts
        // from the figure again.
        own.shape->reset_transforms();
    }

    symmetric_pair pair() { return {*image->shape, *partner->shape, *axis->shape, symmetry.offset_side}; }

    // Unlike expect_comes_back, this expects the case to move the shapes themselves, as it gets no
    // motion to fill in. Nothing is reset, so the pair stays where the case put it.
    void expect_pair_comes_back(const std::function<placement_level()> &place) {
        const solve_geometry_copy image_solution(*image->shape), partner_solution(*partner->shape);
        image->shape->transform_by_current(any_motion());
        partner->shape->transform_by_current(any_motion());
        EXPECT_TRUE(place());
        EXPECT_TRUE(coincide(*image->shape, image_solution));
        EXPECT_TRUE(coincide(*partner->shape, partner_solution));
    }

    g_node *axis = nullptr;
    g_node *partner = nullptr;
    g_node *image = nullptr;
    // One record serves each figure of a test: both spokes hand out its address, and pair() reads
    // the offset side from it.
    dimension_value_access symmetry{nullptr, nullptr, GRX_SYMMETRIC};
};

TEST_F(mirror_cases, points_and_their_axis) {
    // Stops at the first failing trial, which keeps one fault from filling the log with hundreds
    // of messages.
    for (int trial = 0; trial < trials && !HasFailure(); ++trial) {
        draw(figure::points);
        expect_comes_back(*image, [&](transform &motion) { return mirror_place_position(spoke(), motion); });
        expect_comes_back(*axis,
                          [&](transform &motion) { return axis_place_position(axis_spoke(), motion); });

        const pair_move distance =
            drawn(*image, coin() ? point(any_place()) : line(any_place(), any_direction()), GRX_DISTANCE);
        // The side is read off while the image still stands in its solution. After the disturbance
        // it would describe a different figure.
        const int orientation = side_case_mirror_distance(spoke(), distance, {});
        expect_comes_back(*image, [&](transform &motion) {
            return place_case_distance_mirror(spoke(), distance, orientation, motion);
        });

        const solve_line second_axis(any_place(), any_direction());
        // Built backwards from the image: its reflection in the second axis becomes the second
        // partner, so mirroring that partner leads to the same image again.
        const solve_point second_partner(reflected(image->shape->position(), second_axis));
        // Only the geometries are named; the remaining members keep their defaults.
        const pair_move second_spoke{
            .first = image->shape.get(), .second = &second_partner, .extra = &second_axis};
        expect_comes_back(*image, [&](transform &motion) {
            return place_case_two_mirrors(spoke(), second_spoke, NO_ORIENTATION, motion);
        });
    }
}

TEST_F(mirror_cases, lines_and_their_axis) {
    for (const figure kind : {figure::crossing_lines, figure::parallel_lines})
        for (int trial = 0; trial < trials && !HasFailure(); ++trial) {
            draw(kind);
            expect_comes_back(*image, [&](transform &motion) { return mirror_place_line(spoke(), motion); });
            expect_comes_back(*axis,
                              [&](transform &motion) { return axis_place_line(axis_spoke(), motion); });

            const pair_move distance = distance_from_point(*image);
            // Parallel to the image but opposite in sense. A distance between two lines can only
            // be drawn when they are parallel, since gap() looks at a single point of one of them.
            const pair_move from_parallel =
                drawn(*image, line(any_place(), -image->shape->direction()), GRX_DISTANCE);
            for (const pair_move &each : {distance, from_parallel})
                expect_comes_back(*image, [&](transform &motion) {
                    // No side is passed here, so the case must find the line from the mirror and
                    // the distance alone. The call below gets a side that was read from the
                    // drawing.
                    return place_case_distance_mirror(spoke(), each, NO_ORIENTATION, motion);
                });
            const int orientation = side_case_mirror_distance_line(spoke(), distance, {});
            expect_comes_back(*image, [&](transform &motion) {
                return place_case_distance_mirror_line(spoke(), distance, orientation, motion);
            });
        }
}

TEST_F(mirror_cases, a_line_or_an_axis_from_half_of_its_symmetry_and_one_more_connection) {
    for (const figure kind :
         {figure::points, figure::crossing_lines, figure::nearly_parallel_lines, figure::parallel_lines})
        for (int trial = 0; trial < trials && !HasFailure(); ++trial) {
            draw(kind);
            // A point has no direction that an angle could hold, so with points only the axis is
            // tried.
            if (kind != figure::points) {
                const pair_move to_line = angle_to_line(*image);
                expect_comes_back(*image, [&](transform &motion) {
                    return place_case_angle_mirror(spoke(), to_line, motion);
                });
            }
            // The angle fixes how the axis is turned, which leaves its offset to come from the
            // symmetric pair.
            const pair_move angle = angle_to_line(*axis);
            expect_comes_back(
                *axis, [&](transform &motion) { return place_case_angle_axis(axis_spoke(), angle, motion); });
            // Here the axis has a distance to a point instead of an angle. The nearly parallel
            // lines matter most for this, as their crossing is no help in locating the axis.
            const pair_move distance = distance_from_point(*axis);
            expect_comes_back(*axis, [&](transform &motion) {
                return place_case_angular_axis(axis_spoke(), distance, motion);
            });
        }
}

TEST_F(mirror_cases, a_pair_of_points_from_their_distance_and_an_outer_one) {
    for (int trial = 0; trial < trials && !HasFailure(); ++trial) {
        draw(figure::points);
        const pair_move joining = drawn(*image, *partner, GRX_DISTANCE);
        // The outer distance may hang on either point, so the case has to cope with both ends of
        // the pair.
        const pair_move outer = distance_from_point(coin() ? *image : *partner);
        const int orientation = side_symmetric_pair_two_distances(pair(), joining, outer);
        expect_pair_comes_back(
            [&] { return place_symmetric_pair_two_distances(pair(), joining, outer, orientation); });

        // From here on there is no outer distance, so the pair is free to slide along the axis.
        side_symmetric_pair_distance(pair(), joining);
        // What must survive is the signed offset. With points 6 apart it is 3 or -3, and a change
        // of side would fail the test. The position along the axis is left unchecked.
        const double offset = right_of(image->shape->position(), *axis->shape);
        image->shape->transform_by_current(any_motion());
        place_symmetric_pair_distance(pair(), joining);
        EXPECT_NEAR(right_of(image->shape->position(), *axis->shape), offset, tolerance);
        // The partner is compared with the mirror image of wherever the image point ended up, not
        // with its drawn place.
        EXPECT_TRUE(
            coincide(*partner->shape, solve_point(reflected(image->shape->position(), *axis->shape))));
    }
}

TEST_F(mirror_cases, a_pair_of_lines_from_their_angle_and_a_point) {
    for (const figure kind : {figure::crossing_lines, figure::parallel_lines})
        for (int trial = 0; trial < trials && !HasFailure(); ++trial) {
            draw(kind);
            // The value is measured before the small error is applied, so it is the exact angle of
            // the figure.
            const pair_move joining = drawn(*image, *partner, GRX_ANGLE);
            const pair_move outer = distance_from_point(coin() ? *image : *partner);
            // Drawn a little off, parallel lines show an angle on either side of a full turn.
            const double error = uniform(-1e-4, 1e-4);
            image->shape->rotate_current_by_angle(error);
            const int orientation = side_symmetric_pair_angle(pair(), joining);
            // Without this the next call would read the side from the tilted line. The side must
            // be the same from the tilted and from the exact figure.
            image->shape->reset_transforms();
            EXPECT_EQ(side_symmetric_pair_angle_and_point(pair(), joining, outer), orientation);
            expect_pair_comes_back(
                [&] { return place_symmetric_pair_angle_and_point(pair(), joining, outer, orientation); });
        }
}

TEST_F(mirror_cases, a_pair_of_parallels_from_their_distance_and_an_angle) {
    for (int trial = 0; trial < trials && !HasFailure(); ++trial) {
        // Only parallel lines will do, since the joining dimension is a distance between two
        // lines.
        draw(figure::parallel_lines);
        const pair_move joining = drawn(*image, *partner, GRX_DISTANCE);
        // The distance says nothing about how the pair is turned; the angle at one of the two
        // lines supplies that.
        const pair_move outer = angle_to_line(coin() ? *image : *partner);
        const int orientation = side_symmetric_pair_distance_angle(pair(), joining, outer);
        expect_pair_comes_back(
            [&] { return place_symmetric_pair_distance_angle(pair(), joining, outer, orientation); });
    }
}

} // namespace
} // namespace sketch_solver
