// The engine's lists of feet, crossings and common normals against dense sampling of the same curves.

#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "engine/placement/geometry/point_pairs.h"
#include "tests/engine/curves/drawn_curve.h"
#include "tests/support/engine_test.h"
#include "tests/support/random_construction.h"
#include "tests/support/sketch_patterns.h"

#include <algorithm>
#include <numbers>

namespace sketch_solver::test {
namespace {

using places = std::vector<vector2>;

// Draws random curves and compares two independent answers about each. One figure is turned both
// into a shape for the engine, by shape_of, and into a track, along which scanned looks for the
// zeros of a function that the test supplies. The answers are compared as places and not as
// parameters, so the two ends of a closed curve count as one.
class dense_scan : public engine_test {
protected:
    // Three ellipses and four chains. The arrays in curve_of_kind are indexed without a check, so
    // a new kind has to be added there and here.
    static constexpr int curve_kinds = 7;

    vector2 any_direction() {
        const double angle = random.between(-std::numbers::pi, std::numbers::pi);
        return {std::cos(angle), std::sin(angle)};
    }

    /// An ordinary, a nearly circular or a very flat ellipse, or a free-form curve.
    figure curve_of_kind(int kind) {
        // The order of the draws is part of the test: one draw more or less changes the curves
        // that come after it.
        const vector2 centre = random.within(3.0), heading = any_direction();
        const double radius = random.between(2.0, 6.0);
        // With a radius of 5 the minor radius becomes 3, 4.9995 or 0.1 for the kinds 0, 1 and 2.
        if (kind < 3)
            return {GRX_ELLIPSE, centre, heading, radius, radius * std::array{0.6, 0.9999, 0.02}[kind]};
        figure chain =
            std::array{arch(), oval(), lens(), bezier_chain({{-4, 0}, {-1, 6}, {1, -6}, {4, 0}})}[kind - 3];
        // The chains reach 4 from their origin along x, so the factor 0.25 brings their ends to
        // one radius from the centre: for a radius of 6, (4, 0) lands 6 away along the heading.
        for (vector2 &control : chain.control_points)
            control = centre + 0.25 * radius * (control.x * heading - control.y * heading.perpendicular());
        return chain;
    }

    static std::unique_ptr<solve_geometry> shape_of(const figure &f) {
        if (f.kind == GRX_ELLIPSE)
            return std::make_unique<solve_ellipse>(f.position, f.direction, f.radius, f.minor_radius);
        return std::make_unique<drawn_curve>(f);
    }

    static places scanned(const figure &curve, const std::function<double(const track_point &)> &f) {
        const track path = track_of(curve);
        places found;
        for (const double t : zeros_along(path, f))
            found.push_back(path.at(t).point);
        return found;
    }

    static places scanned(const figure &first, const figure &second,
                          const std::function<vector2(const track_point &, const track_point &)> &f) {
        const track path = track_of(first);
        places found;
        // Only the place on the first curve is kept, to be compared with on_first of the engine's
        // pairs.
        for (const auto &[t, other] : zeros_along(path, track_of(second), f))
            found.push_back(path.at(t).point);
        return found;
    }

    static places on_first(const point_pair_list &pairs) {
        places found;
        for (const point_pair &pair : pairs)
            found.push_back(pair.on_first.point());
        return found;
    }

    // Works in one direction only: every wanted place needs a neighbour in the list within 1e-3,
    // while surplus or repeated entries of the list go unnoticed. An empty wanted list passes.
    static void expect_among(const places &wanted, const places &list, const char *fault) {
        for (const vector2 place : wanted)
            EXPECT_TRUE(
                std::ranges::any_of(list, [&](vector2 other) { return (other - place).length() < 1e-3; }))
                << fault << ' ' << place.x << ' ' << place.y;
    }

    /// Apart from the corners of the curves, at which the scan of two curves is blind.
    static void expect_same(const point_pair_list &pairs, const places &scan) {
        // All pairs count here, those on corners included, so that a corner which the scan does
        // find must be in the engine's list. Only the opposite check below leaves corners out.
        expect_among(scan, on_first(pairs), "missed");
        point_pair_list smooth = pairs;
        std::erase_if(smooth, [](const point_pair &pair) {
            return is_on_corner(pair.on_first) || is_on_corner(pair.on_second);
        });
        expect_among(on_first(smooth), scan, "invented");
    }

    static bool is_on_corner(const curve_handle &handle) {
        // The plane point is ruled out first, so that shape() is not dereferenced for a handle
        // that lies on no curve.
        return !handle.is_plane_point() && domain_of(*handle.shape()).corner_at(handle.parameter());
    }

    /// Runs `check` on `rounds` curves of each kind.
    void for_many_curves(int rounds,
                         const std::function<void(const figure &, const solve_geometry &)> &check) {
        // The kinds take turns, so 60 rounds make 420 curves with 60 of each kind.
        for (int count = 0; count < rounds * curve_kinds; ++count) {
            SCOPED_TRACE(testing::Message() << "curve " << count << " of kind " << count % curve_kinds);
            const figure curve = curve_of_kind(count % curve_kinds);
            // The shape is a temporary that lives until the check returns; a check must not keep a
            // reference to it.
            check(curve, *shape_of(curve));
        }
    }

    // The test framework builds a new fixture for each test, so each starts with the same dice,
    // whatever other tests have drawn.
    dice random{14};
};

TEST_F(dense_scan, feet_of_a_point) {
    for_many_curves(60, [&](const figure &curve, const solve_geometry &shape) {
        const solve_point point(random.within(6.0));
        // Half the derivative of the squared distance along the curve, which is zero at a foot and
        // negative where the distance still falls.
        const auto along = [&](const track_point &at) {
            return dot(at.point - point.position(), at.tangent());
        };
        places feet = scanned(curve, along);
        // A corner is a foot only where it is nearer than its neighbours.
        const track path = track_of(curve);
        // The scan also reports corners at which the sign changes the other way. A negative value
        // at the joint means that going on from it leads nearer to the point, so such a corner is
        // struck from the list.
        for (const double joint : path.joints)
            if (const track_point corner = path.at(joint); along(corner) < 0.0)
                std::erase_if(feet, [&](vector2 foot) { return (foot - corner.point).length() < 1e-6; });
        expect_same(extremal_point_pairs(shape, point), feet);
    });
}

TEST_F(dense_scan, tangents_along_a_line_and_crossings_with_it) {
    for_many_curves(60, [&](const figure &curve, const solve_geometry &shape) {
        const vector2 through = random.within(4.0), heading = any_direction();
        const solve_line line(through, heading);
        // The extremal pairs of a curve and a line are sought where the tangent is parallel to the
        // line, whatever the distance.
        expect_same(extremal_point_pairs(shape, line),
                    scanned(curve, [&](const track_point &at) { return cross(heading, at.tangent()); }));
        // As the heading has length one, this is the signed distance from the line, which changes
        // sign at a crossing.
        expect_same(intersection_point_pairs(shape, line), scanned(curve, [&](const track_point &at) {
                        return cross(heading, at.point - through);
                    }));
    });
}

TEST_F(dense_scan, turning_points_along_a_direction) {
    for_many_curves(60, [&](const figure &curve, const solve_geometry &shape) {
        const vector2 heading = any_direction();
        const solve_point point({0, 0});
        // The places wanted are those where the curve runs square to the heading. On the
        // undisplaced oval and with the heading (1, 0), one is (4, 0), where the tangent points
        // along y. The position of the point does not enter into the scanned function.
        expect_same(direction_point_pairs(shape, point, heading),
                    scanned(curve, [&](const track_point &at) { return dot(heading, at.tangent()); }));
    });
}

TEST_F(dense_scan, crossings_with_a_circle) {
    for_many_curves(60, [&](const figure &curve, const solve_geometry &shape) {
        const solve_circle circle(random.within(4.0), random.between(1.0, 6.0));
        // The distance from the circle is negative inside and positive outside. Where curve and
        // circle do not meet the scan is empty, and then the engine may report no smooth pair
        // either.
        expect_same(intersection_point_pairs(shape, circle), scanned(curve, [&](const track_point &at) {
                        return (at.point - circle.circle_centre()).length() - circle.circle_radius();
                    }));
    });
}

TEST_F(dense_scan, a_line_or_a_circle_that_only_touches_is_met) {
    for_many_curves(400, [&](const figure &curve, const solve_geometry &shape) {
        const track path = track_of(curve);
        const track_point touch = path.at(random.between(path.lower, path.upper));
        // At a mere touch the distance need not change sign, so no scan is used; the touching
        // place is built instead. The circle's centre lies 1.5 along the normal and its radius is
        // 1.5, so it passes through the place with the same tangent. Further crossings may exist,
        // hence the one-sided check.
        const solve_line line(touch.point, touch.tangent());
        const solve_circle circle(touch.point + 1.5 * touch.tangent().perpendicular(), 1.5);
        expect_among({touch.point}, on_first(intersection_point_pairs(shape, line)), "line");
        expect_among({touch.point}, on_first(intersection_point_pairs(shape, circle)), "circle");
    });
}

TEST_F(dense_scan, another_curve_that_only_touches_is_met) {
    for_many_curves(60, [&](const figure &curve, const solve_geometry &shape) {
        const figure unplaced = curve_of_kind(static_cast<int>(random.below(curve_kinds)));
        const auto any_place_on = [&](const figure &f) {
            return track_of(f).at(random.between(track_of(f).lower, track_of(f).upper));
        };
        const track_point touch = any_place_on(curve), own = any_place_on(unplaced);
        // The angle that turns the other curve's tangent to the opposite of this one. For the
        // tangents (1, 0) here and (0, 1) there it is a quarter turn, which takes (0, 1) to (-1,
        // 0).
        const double turn =
            std::atan2(cross(touch.tangent(), own.tangent()), -dot(touch.tangent(), own.tangent()));
        // The turn is made about own.point, so it leaves that point where it is, and the shift
        // then brings it onto the touching place.
        const auto other = shape_of(moved_figure(unplaced, touch.point - own.point, turn, own.point));
        expect_among({touch.point}, on_first(intersection_point_pairs(shape, *other)), "crossing");
        // Where two curves touch their tangents are parallel and their distance is zero, so the
        // place is a common normal as well as a crossing.
        expect_among({touch.point}, on_first(extremal_point_pairs(shape, *other)), "normal");
    });
}

TEST_F(dense_scan, crossings_of_two_curves) {
    for_many_curves(15, [&](const figure &curve, const solve_geometry &shape) {
        const figure other = curve_of_kind(static_cast<int>(random.below(curve_kinds)));
        const auto other_shape = shape_of(other);
        expect_same(intersection_point_pairs(shape, *other_shape),
                    scanned(curve, other,
                            [](const track_point &a, const track_point &b) { return a.point - b.point; }));
    });
}

TEST_F(dense_scan, common_normals_of_two_curves) {
    for_many_curves(15, [&](const figure &curve, const solve_geometry &shape) {
        const figure other = curve_of_kind(static_cast<int>(random.below(curve_kinds)));
        const auto other_shape = shape_of(other);
        const point_pair_list pairs = extremal_point_pairs(shape, *other_shape);
        // The first component asks that the connection be square to the first tangent, the second
        // that the tangents be parallel; together they make it square to both.
        const auto misses = [](const track_point &a, const track_point &b) {
            return vector2{dot(a.point - b.point, a.tangent()), cross(a.tangent(), b.tangent())};
        };
        expect_among(scanned(curve, other, misses), on_first(pairs), "missed");
        // Each smooth pair is put into the equations at its own two parameters and need not be
        // near a scanned place. At a corner there are two tangents, so a single one need not
        // satisfy them.
        for (const auto &[here, there] : pairs)
            if (!is_on_corner(here) && !is_on_corner(there)) {
                EXPECT_LT(misses(track_of(curve).at(here.parameter()), track_of(other).at(there.parameter()))
                              .length(),
                          1e-6);
            }
    });
}

} // namespace
} // namespace sketch_solver::test
