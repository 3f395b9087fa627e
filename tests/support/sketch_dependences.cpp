/*
 * Moves dependent curves after the geometries they follow, and measures how well a dimension keeps
 * to a place that is held on a curve. regenerate writes control points from what the engine has
 * now, whereas lag_of compares them with the stored figures, which must be up to date before it is
 * asked. For held places, held_place turns a help point into a place on its curve, and miss_at and
 * fixed_help_violation tell how far the other geometry is from meeting the curve there. Places
 * that rounding leaves too uncertain are left out of fixed_help_violation.
 */
#include "tests/support/sketch_dependences.h"

#include "tests/support/sketch_equations.h"
#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/sketch_splines.h"
#include "tests/support/track.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace sketch_solver::test {
namespace {

/// An offset lies with the curve at its bottom.
const geometry &followed_by(const dimension &dependence) {
    const geometry *followed = dependence.ends[1];
    while (followed->parent)
        followed = followed->parent;
    return *followed;
}

vector2 followed_place(const figure &followed) {
    if (followed.kind != GRX_PARAMETRIC && followed.kind != GRX_SPLINE)
        return followed.position;
    // These curves have no centre to follow, so the middle of the parameter range is taken, which
    // need not be the middle of the length.
    const track path = track_of(followed);
    return path.at(0.5 * (path.lower + path.upper)).point;
}

bool is_in_force(const dimension &dependence) {
    const geometry &curve = *dependence.ends[0];
    // Of several for one control point only the first ever counts. Were another to take over when that is
    // erased, the curve would have to change without a solve.
    const auto first =
        std::ranges::find(curve.dependences, dependence.control_point, &dimension::control_point);
    // The index is checked here, so callers may use it on control_points without a check of their
    // own once this holds.
    return curve.kind == GRX_PARAMETRIC && !dependence.erased && first != curve.dependences.end() &&
           *first == &dependence && dependence.control_point >= 0 &&
           dependence.control_point < std::ssize(curve.control_points);
}

/// Such a curve never comes to rest.
bool follows_itself(const geometry &curve) {
    // The list grows while it is read, so it is walked by index. A curve enters it once, which
    // ends the walk even in a loop that does not pass through `curve`.
    std::vector<const geometry *> reached{&curve};
    for (std::size_t next = 0; next < reached.size(); ++next) {
        for (const dimension *dependence : reached[next]->dependences) {
            // A height takes its number from a dimension, not from a geometry, so it leads no
            // further.
            if (dependence->erased || dependence->height)
                continue;
            const geometry *followed = &followed_by(*dependence);
            if (followed == &curve)
                return true;
            if (std::ranges::find(reached, followed) == reached.end())
                reached.push_back(followed);
        }
    }
    return false;
}

track_point held_place(const help_point &help) {
    const figure &curve = *help.on;
    const track path = track_of(curve);
    // A foot is where the line to the help point is square to the tangent. There may be several,
    // and the nearest counts; with none, the place at parameter 0 stands in.
    if (curve.kind == GRX_OFFSET_OF_ELLIPSE) {
        const auto gap = [&](double t) { return (path.at(t).point - help.point).length(); };
        const std::vector<double> feet = zeros_along(
            path, [&](const track_point &at) { return dot(at.point - help.point, at.tangent()); });
        return path.at(feet.empty() ? 0.0 : std::ranges::min(feet, {}, gap));
    }
    if (curve.kind != GRX_ELLIPSE)
        return path.at(path.in_range(help.parameter));
    const vector2 offset = help.point - curve.position;
    const vector2 major = unit_vector(curve.direction);
    // Dividing by the radii turns the ellipse into a unit circle: with radii 4 and 2 along the
    // axes, the offset (0, 2) gives atan2(1, 0), a quarter turn. For a point off the ellipse this
    // is not in general the nearest place.
    return path.at(std::atan2(cross(major, offset) / curve.minor_radius, dot(major, offset) / curve.radius));
}

/// Puts the curve at its place in the set, as the engine has that now.
void follow_set(geometry &curve, const dimension_system &engine) {
    double m[9];
    double scale = 1.0;
    engine.enquire_transform(curve.set->handle, m, nullptr, nullptr, &scale);
    // The matrix is stored row by row, with the turn in 0, 1, 3 and 4 and the shift in 2 and 5.
    const auto turn = [&m](vector2 v) { return vector2{m[0] * v.x + m[1] * v.y, m[3] * v.x + m[4] * v.y}; };
    figure frame = *curve.set;
    // The scale comes apart from the matrix and is applied before the turn and shift: x = 1 at
    // scale 2 with a shift of 3 and no turn lands at 5. The direction is turned but not scaled.
    frame.position = turn(scale * frame.position) + vector2{m[2], m[5]};
    frame.direction = turn(frame.direction);
    frame.radius *= scale;
    // Only the figure inside the geometry is replaced; what geometry adds to it stays.
    static_cast<figure &>(curve) = place_with_set(curve, frame);
}

} // namespace

// The curve must have at least one control point, since its position is taken from the first. The
// set is followed before the dependences, because placing the curve with the set replaces its
// figure and would undo control points written earlier.
void regenerate(geometry &curve, const dimension_system &engine) {
    if (curve.set && !curve.set->erased && curve.set->kind == GRX_SCALABLE_SET && !curve.fixed_at)
        follow_set(curve, engine);
    for (const dimension *dependence : curve.dependences) {
        if (!is_in_force(*dependence))
            continue;
        // A height moves only y and keeps x. Once the height is erased, the control point stays
        // where it is.
        if (dependence->height) {
            if (!dependence->height->erased)
                curve.control_points[dependence->control_point].y = engine.value(dependence->height->handle);
            continue;
        }
        const geometry &followed = followed_by(*dependence);
        double m[9];
        engine.enquire_transform(followed.handle, m, nullptr, nullptr, nullptr);
        // A spline is asked from the engine, while other geometries use their stored figure. The
        // transform is then applied to the place found on either, so the place must not be
        // transformed already.
        const vector2 place = followed_place(followed.kind == GRX_SPLINE ? enquired_spline(followed, engine)
                                                                         : figure(followed));
        curve.control_points[dependence->control_point] = {m[0] * place.x + m[1] * place.y + m[2],
                                                           m[3] * place.x + m[4] * place.y + m[5]};
    }
    // The direction is derived from the control points, so it is worked out again after they have
    // moved.
    if (!curve.dependences.empty())
        curve.direction = bezier_chain(curve.control_points, curve.closed).direction;
    curve.position = curve.control_points.front();
    // The recorded place of a fixed curve moves along, or it would still describe the old control
    // points.
    if (curve.fixed_at)
        curve.fixed_at = curve;
}

// Zero also stands for a dependence that is not in force, for a height, and for one whose followed
// curve depends on itself and so has no settled place to compare with.
double lag_of(const dimension &dependence) {
    if (!is_in_force(dependence) || dependence.height || follows_itself(followed_by(dependence)))
        return 0.0;
    return (dependence.ends[0]->control_points[dependence.control_point] -
            followed_place(followed_by(dependence)))
        .length();
}

// Stops at the first help that is refused; nodes fixed before it stay fixed.
bool hold_fixed_help(dimension &added, dimension_system &engine) {
    return std::ranges::all_of(added.help, [&](const help_point &help) {
        if (!help.fixed)
            return true;
        p_node *parameter = engine.parameter_node(&added, help.on->handle, added.handle);
        engine.fix_p(parameter);
        return parameter != nullptr;
    });
}

namespace {

/// Seen from its curve, which may lie far from the origin when the point does not.
double rounding_of_point(const help_point &help) {
    // At 1000 from the origin this is about 9e-13.
    return 4.0 * std::numeric_limits<double>::epsilon() *
           std::max(help.point.length(), help.on->position.length());
}

double rounding_of_parameter(const help_point &on_ellipse) {
    // One unit of parameter moves the place by at least the smaller radius, so dividing by that
    // gives the largest error the parameter can have.
    return rounding_of_point(on_ellipse) / std::min(on_ellipse.on->radius, on_ellipse.on->minor_radius);
}

/// How far the tangent turns within the rounding of control points, or within the error of a help point. An
/// undo gives back an earlier one if the engine's lies within the resolution, and an offset may have shrunk
/// to a point.
double turn_left_open(const help_point &help) {
    const track_point place = held_place(help);
    // The angle by which the tangent turns for one unit of parameter; on a circle described by its
    // angle it is 1, whatever the radius.
    const double turn = cross(place.first, place.second) / place.first.length_squared();
    if (help.on->kind == GRX_ELLIPSE)
        return rounding_of_parameter(help) * turn;
    if (help.on->kind != GRX_OFFSET_OF_ELLIPSE)
        return rounding_of(place.point) / place.heading().length();
    const double error = rounding_of_point(help) + (help.point - place.point).length();
    // The distance from the base keeps the quotient finite when the offset shrinks: as the first
    // derivative goes to zero, it tends to error / distance, so an error of 1e-9 at distance 2
    // leaves 5e-10 open.
    return std::abs(error * turn / (place.first.length() + distance_from_base(*help.on) * turn));
}

} // namespace

bool tells_its_place(const help_point &help) {
    // The first bound is a length along the ellipse, the one below an angle. The comparison is
    // negated so that NaN counts as not telling the place.
    if (help.on->kind == GRX_ELLIPSE &&
        !(rounding_of_parameter(help) * held_place(help).first.length() < 1e-6))
        return false;
    return turn_left_open(help) < 1e-6;
}

vector2 place_of(const help_point &help) { return held_place(help).point; }

bool has_foot_on_its_ends(const dimension &measured) {
    return measured.type != GRX_NORMAL && measured.direction_kind == GRX_NOT_DIRECTED;
}

/// Between `direction` and the tangent at the place of `help`, where a corner has many.
static double sine_with(const help_point &help, vector2 direction) {
    if (help.on->control_points.empty())
        return std::abs(cross(held_place(help).tangent(), direction));
    const track path = track_of(*help.on);
    return sine_at(path, path.in_range(help.parameter), direction);
}

/// At most one, so that a straight curve tells a turn.
static double radius_of_bend(const track_point &at) {
    // The radius of curvature: on a circle of radius 0.5, cube is 0.125 and turn 0.25, which gives
    // 0.5, while radius 3 gives 1. Where both are zero the test fails and nothing is divided by
    // zero.
    const double cube = std::pow(at.first.length(), 3.0), turn = std::abs(cross(at.first, at.second));
    return turn > cube ? cube / turn : 1.0;
}

double miss_at(const help_point &help, const figure &other) {
    // By so much the line misses the place where it would touch.
    if (other.kind == GRX_LINE)
        return sine_with(help, unit_vector(other.direction)) * radius_of_bend(held_place(help));
    if (is_curve(other))
        return 0.0;
    const vector2 away = other.position - place_of(help);
    // The sine is zero when the point lies on the normal of the curve. Times the distance it is
    // how far the point lies from that normal: 0.1 for a sine of 0.01 at distance 10. What
    // rounding leaves open is taken off first, and the result is kept from going negative.
    const double slant = sine_with(help, unit_vector(away).perpendicular()) - turn_left_open(help);
    return std::max(0.0, slant * away.length());
}

double fixed_help_violation(const dimension &measured) {
    double missed = 0.0;
    for (const help_point &help : measured.help) {
        if (!help.fixed || !has_foot_on_its_ends(measured) || !tells_its_place(help))
            continue;
        const track_point here = held_place(help);
        const geometry &other = *measured.ends[measured.ends[0] == help.on ? 1 : 0];
        if (!is_curve(other)) {
            missed = std::max(missed, miss_at(help, other));
        } else if (const auto found = std::ranges::find(measured.help, &other, &help_point::on);
                   found != measured.help.end() && tells_its_place(*found)) {
            // Between two curves, the line joining the places must be square to this curve and the
            // tangents must agree. The smaller sine is taken because a corner shows its many
            // tangents only when it is asked from its own side. The other curve's angle to the
            // joining line is measured when the loop reaches its help, if that is fixed too.
            const track_point there = held_place(*found);
            const vector2 away = there.point - here.point;
            missed =
                std::max({missed, away.length() * sine_with(help, unit_vector(away).perpendicular()),
                          std::min(sine_with(help, there.tangent()), sine_with(*found, here.tangent()))});
        }
    }
    return missed;
}

} // namespace sketch_solver::test
