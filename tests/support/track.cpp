/*
 * Turns each kind of curve into a `track`, a function of one parameter that gives point and
 * derivatives, and searches such tracks for zeros. `track_of` chooses the evaluation; the searches
 * see only the range, the joints and `at`, and work for every kind alike. Both `zeros_along`
 * functions first sample the curves and then refine the promising places, by bisection and
 * narrowing for one parameter and by a damped Newton method for two. The joints matter to them,
 * because direction or position may jump there.
 */
#include "tests/support/track.h"

#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/sketch_splines.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

namespace sketch_solver::test {

namespace {

// The bound below which a function value is accepted as zero, followed by the distance in the
// parameter at which the two sides of a joint are sampled.
constexpr double nearly_zero = 1e-5;
constexpr double beside_joint = 1e-12;

track ellipse_track(vector2 centre, vector2 major_axis, vector2 minor_axis) {
    return {0.0, 2.0 * std::numbers::pi, true, [=](double t) {
                const vector2 outwards = std::cos(t) * major_axis + std::sin(t) * minor_axis;
                // However flat it is, it turns round its tips without a stop.
                return track_point{centre + outwards, std::cos(t) * minor_axis - std::sin(t) * major_axis,
                                   -outwards, false, 0.0};
            }};
}

// The track keeps a reference to `chain` and not a copy, so the figure must outlive it.
track bezier_track(const figure &chain) {
    const int pieces = piece_count(chain);
    track curve{0.0, double(pieces), chain.closed, [&chain, pieces](double t) {
                    if (chain.closed)
                        t -= pieces * std::floor(t / pieces);
                    // The last piece also takes the end of an open chain: with 3 pieces, t = 3
                    // gives piece 2 at its own parameter 1. Anything below 1, negative values
                    // included, belongs to piece 0.
                    const int piece = t >= 1.0 ? static_cast<int>(std::min<double>(t, pieces - 1)) : 0;
                    return bezier_piece(chain, piece, t - piece);
                }};
    // A closed chain has a joint at 0 too, where the last piece meets the first; the remainder
    // below finds that neighbour.
    for (int joint = chain.closed ? 0 : 1; joint < pieces; ++joint) {
        const track_point before = bezier_piece(chain, (joint + pieces - 1) % pieces, 1.0);
        const track_point after = bezier_piece(chain, joint, 0.0);
        // Where both pieces stand still the curve may turn all the same.
        if ((after.first - before.first).length() > 1e-9 * before.first.length() ||
            (after.tangent() - before.tangent()).length() > 1e-9)
            curve.joints.push_back(joint);
    }
    return curve;
}

/// Equal steps over the range, and a pair of samples around every joint.
std::vector<double> samples_of(const track &curve, int steps) {
    std::vector<double> samples;
    for (int i = 0; i <= steps; ++i)
        samples.push_back(std::lerp(curve.lower, curve.upper, double(i) / steps));
    for (const double joint : curve.joints)
        samples.insert(samples.end(), {joint - beside_joint, joint + beside_joint});
    // At `upper` itself a closed curve is back at its start, so this sample looks at the end of
    // the last stretch.
    if (curve.closed)
        samples.push_back(curve.upper - beside_joint);
    // Callers take neighbours in the list for neighbours on the curve, and the joints were
    // appended at the end.
    std::ranges::sort(samples);
    return samples;
}

// Bisection, for a function with different signs at the two ends. `low` keeps the sign it started
// with, so the result lies on that side of the change.
double sign_change_between(double low, double high, const std::function<double(double)> &f) {
    const bool positive_below = f(low) > 0.0;
    for (int halvings = 0; halvings < 60; ++halvings) {
        const double middle = 0.5 * (low + high);
        ((f(middle) > 0.0) == positive_below ? low : high) = middle;
    }
    return low;
}

// Each cut keeps 60 percent of the interval, and 80 cuts leave about 2e-18 of it. This finds the
// least value if there is a single dip; with several it may settle in any of them.
double least_between(double low, double high, const std::function<double(double)> &f) {
    for (int cuts = 0; cuts < 80; ++cuts) {
        const double left = std::lerp(low, high, 0.4), right = std::lerp(low, high, 0.6);
        if (f(left) < f(right))
            high = right;
        else
            low = left;
    }
    return low;
}

/// Newton's method with a little damping, so that it also ends on a root that is not isolated. Each curve has
/// its own: one may react to the parameter a million times as much as the other.
std::optional<vector2> descend(const std::function<vector2(vector2)> &f, vector2 at, vector2 longest_step) {
    constexpr double h = 1e-7, damped = 1.0 + 1e-14, smallest = 1e-200;
    for (int iteration = 0; iteration < 40 && f(at).length() > 1e-13; ++iteration) {
        const vector2 value = f(at);
        // Central differences stand in for the derivatives, one column for each of the two
        // parameters.
        const vector2 by_s = (f(at + vector2{h, 0.0}) - f(at - vector2{h, 0.0})) / (2.0 * h);
        const vector2 by_t = (f(at + vector2{0.0, h}) - f(at - vector2{0.0, h})) / (2.0 * h);
        // The slight enlargement keeps the determinant below positive where the two columns are
        // parallel, as at a point of contact. The tiny addend does the same for a curve that
        // stands still there.
        const auto square = [](vector2 v) { return damped * v.length_squared() + smallest; };
        const double ss = square(by_s), tt = square(by_t);
        const double st = dot(by_s, by_t), s = dot(by_s, value), t = dot(by_t, value);
        const vector2 step = vector2{st * t - tt * s, st * s - ss * t} / (ss * tt - st * st);
        if (!step.is_finite())
            break;
        // Shortens the step as a whole and so keeps its direction: (0.5, 0.1) with a limit of 0.1
        // each way becomes (0.1, 0.02).
        at += step / std::max({1.0, std::abs(step.x) / longest_step.x, std::abs(step.y) / longest_step.y});
    }
    // More lenient than the bound that ends the loop, because the approach to a root that is not
    // isolated is slow and may use up the iterations.
    return f(at).length() < nearly_zero ? std::optional(at) : std::nullopt;
}

} // namespace

// A closed curve takes any parameter and wraps round by itself; an open one is held to its ends.
double track::in_range(double t) const { return closed ? t : std::clamp(t, lower, upper); }

std::vector<double> track::special_parameters() const {
    std::vector<double> special = joints;
    if (!closed)
        special.insert(special.end(), {lower, upper});
    return special;
}

bool is_curve(const figure &f) {
    return is_offset(f) || f.kind == GRX_ELLIPSE || f.kind == GRX_PARAMETRIC || f.kind == GRX_SPLINE;
}

track track_of(const figure &f) {
    // The direction of a figure may have any length, so it is normalised before the radii are
    // applied.
    const vector2 along = unit_vector(f.direction), across = -along.perpendicular();
    switch (f.kind) {
    case GRX_PARAMETRIC:
        return bezier_track(f);
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        return offset_track(f);
    case GRX_SPLINE:
        return spline_track(f);
    case GRX_ELLIPSE:
        return ellipse_track(f.position, f.radius * along, f.minor_radius * across);
    default:
        // Everything else is drawn as a circle, which is an ellipse with the same radius both
        // ways.
        return ellipse_track(f.position, f.radius * along, f.radius * across);
    }
}

figure bezier_chain(std::vector<vector2> control_points, bool closed) {
    // Needs at least one control point. First and last are read here, before the vector is moved
    // away.
    figure chain{GRX_PARAMETRIC, control_points.front(), control_points.back() - control_points.front()};
    // When the ends coincide the difference is zero, which is no direction.
    if (chain.direction == vector2{})
        chain.direction = {1.0, 0.0};
    chain.control_points = std::move(control_points);
    chain.closed = closed;
    return chain;
}

// Neighbouring pieces share a control point: an open chain of 7 points has 2 pieces, and so has a
// closed one of 6.
int piece_count(const figure &chain) { return static_cast<int>(chain.control_points.size()) / 3; }

track_point bezier_piece(const figure &chain, int piece, double u) {
    const auto control = [&](int i) {
        // The remainder lets the last piece of a closed chain end on the first point: with 6
        // points, piece 1 asks for index 6 and gets 0.
        return chain.control_points[(3 * piece + i) % chain.control_points.size()];
    };
    // De Casteljau's construction; its intermediate points also yield both derivatives.
    const vector2 a = interpolate(control(0), control(1), u), b = interpolate(control(1), control(2), u),
                  c = interpolate(control(2), control(3), u);
    const vector2 from = interpolate(a, b, u), to = interpolate(b, c, u);
    return {interpolate(from, to, u), 3.0 * (to - from), 6.0 * (c - 2.0 * b + a), u > 0.5};
}

double sine_at(const track &curve, double t, vector2 direction) {
    const track_point here = curve.at(t), before = curve.at(t - 1e-9), after = curve.at(t + 1e-9);
    const double first = cross(before.tangent(), direction), last = cross(after.tangent(), direction);
    // If the tangent passes over `direction` between the two sides, as it can at a corner, the
    // curve counts as parallel to it. The points must be close together, since a track may also
    // jump to another place.
    if (first * last <= 0.0 && (after.point - before.point).length() < 1e-6)
        return 0.0;
    const double sine =
        std::min({std::abs(cross(here.tangent(), direction)), std::abs(first), std::abs(last)});
    const double speed = here.first.length();
    // Rounding in the position turns the tangent the more, the slower the curve runs, and that
    // much is forgiven.
    return speed > 0.0 ? std::max(0.0, sine - rounding_of(here.point) / speed) : sine;
}

// The zeros come back unsorted, and one may appear more than once, since the joints and
// neighbouring samples are examined separately.
std::vector<double> zeros_along(const track &curve, const std::function<double(const track_point &)> &f) {
    const auto value = [&](double t) { return f(curve.at(t)); };
    const auto size = [&](double t) { return std::abs(value(t)); };
    const std::vector<double> samples = samples_of(curve, 360);
    std::vector<double> values;
    std::ranges::transform(samples, std::back_inserter(values), value);

    std::vector<double> zeros;
    // The zeros on the two sides of a joint would hide each other, and an offset has another point at each.
    for (const double joint : curve.joints)
        std::ranges::copy_if(std::array{joint - beside_joint, joint + beside_joint},
                             std::back_inserter(zeros), [&](double t) { return size(t) < nearly_zero; });
    for (std::size_t i = 0; i < samples.size(); ++i) {
        const std::size_t below = i > 0 ? i - 1 : i, above = std::min(i + 1, samples.size() - 1);
        if (values[i] * values[above] < 0.0) {
            zeros.push_back(sign_change_between(samples[i], samples[above], value));
            // At a corner of its base an offset has two points.
            if (samples[above] - samples[i] < 10.0 * beside_joint)
                zeros.push_back(samples[above]);
        } else if (values[i] * values[below] >= 0.0 &&
                   std::abs(values[i]) <= std::min(std::abs(values[below]), std::abs(values[above]))) {
            const double least = least_between(samples[below], samples[above], size);
            if (const double best = std::ranges::min({samples[i], least}, {}, size); size(best) < nearly_zero)
                zeros.push_back(best);
            // Two zeros may hide between two samples.
            const double deepest =
                least_between(samples[below], samples[above], [&](double t) { return values[i] * value(t); });
            if (values[i] * value(deepest) < 0.0)
                zeros.insert(zeros.end(), {sign_change_between(samples[below], deepest, value),
                                           sign_change_between(deepest, samples[above], value)});
        }
    }
    return zeros;
}

std::vector<std::pair<double, double>>
zeros_along(const track &first, const track &second,
            const std::function<vector2(const track_point &, const track_point &)> &f) {
    const auto value = [&](vector2 at) { return f(first.at(at.x), second.at(at.y)); };
    const std::vector<double> rows = samples_of(first, 96), columns = samples_of(second, 96);
    std::vector<track_point> on_first, on_second;
    std::ranges::transform(rows, std::back_inserter(on_first), first.at);
    std::ranges::transform(columns, std::back_inserter(on_second), second.at);
    std::vector<vector2> grid;
    for (const track_point &a : on_first)
        for (const track_point &b : on_second)
            grid.push_back(f(a, b));

    // A search starts in every cell over which both functions reach zero.
    const vector2 longest_step = vector2{first.upper - first.lower, second.upper - second.lower} / 48.0;
    std::vector<std::pair<double, double>> zeros;
    for (std::size_t i = 0; i + 1 < rows.size(); ++i)
        for (std::size_t j = 0; j + 1 < columns.size(); ++j) {
            // The grid is stored row by row, so the same column of the next row lies
            // `columns.size()` entries further on.
            const vector2 *row = &grid[i * columns.size() + j], *next_row = row + columns.size();
            const auto reaches_zero = [&](double vector2::*part) {
                const auto [low, high] =
                    std::minmax({row[0].*part, row[1].*part, next_row[0].*part, next_row[1].*part});
                // A quarter of the spread allows for functions that bend between the corners:
                // corner values from 1 to 5 still start a search, values from 1.3 to 5 do not.
                const double margin = nearly_zero + 0.25 * (high - low);
                return low < margin && high > -margin;
            };
            if (!reaches_zero(&vector2::x) || !reaches_zero(&vector2::y))
                continue;
            const vector2 middle = 0.5 * vector2{rows[i] + rows[i + 1], columns[j] + columns[j + 1]};
            if (const std::optional<vector2> zero = descend(value, middle, longest_step))
                if (const vector2 kept{first.in_range(zero->x), second.in_range(zero->y)};
                    value(kept).length() < nearly_zero)
                    zeros.emplace_back(kept.x, kept.y);
        }
    return zeros;
}

} // namespace sketch_solver::test
