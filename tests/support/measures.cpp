/*
 * Measures dimensions on plain figures and tells by how much each is missed. `measure` picks a
 * formula by type; where two figures can be met in several places, helpers collect all candidate
 * lengths and the one that fits the wanted value best is taken. `violation` turns that value into
 * a miss and, for contacts with curves, also tests the place named by the help parameters, so that
 * the better of the two counts. What cannot be measured is NaN, and `worst` hands it on instead of
 * letting a comparison swallow it.
 */
#include "tests/support/measures.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

#include "tests/support/curve_measures.h"
#include "tests/support/sketch_curves.h"
#include "tests/support/sketch_dependences.h"
#include "tests/support/sketch_equations.h"
#include "tests/support/sketch_offsets.h"
#include "tests/support/sketch_patterns.h"
#include "tests/support/sketch_sets.h"
#include "tests/support/track.h"

namespace sketch_solver::test {

namespace {

constexpr double pi = std::numbers::pi;
constexpr double not_measurable = std::numeric_limits<double>::quiet_NaN();

using candidates = std::vector<double>;

bool is_line(const figure &f) { return f.kind == GRX_LINE; }
bool is_ellipse(const figure &f) { return f.kind == GRX_ELLIPSE; }
vector2 heading(const figure &f) { return unit_vector(f.direction); }
double sine_between(const figure &a, const figure &b) { return cross(heading(a), heading(b)); }
// The heading has length one, so the cross product is the distance itself: for a line through (0,
// 0) along (1, 0) and the point (3, -4) it is -4, which gives 4.
double distance_to_line(vector2 point, const figure &line) {
    return std::abs(cross(heading(line), point - line.position));
}

/// The larger of the two, or NaN if either is.
double worst(double a, double b) { return a > b || std::isnan(a) ? a : b; }

// An empty list means that no common normal was found, which is a failure to measure and not a
// distance of zero.
double nearest_to(double wanted, const candidates &values) {
    if (values.empty())
        return not_measurable;
    return *std::ranges::min_element(values, {}, [wanted](double value) { return std::abs(value - wanted); });
}

// Zero for whatever is not a circle, so that points and circles can share the formulas for gaps.
double circle_radius(const figure &f) { return f.kind == GRX_CIRCLE ? std::abs(f.radius) : 0.0; }

candidates differences(const candidates &from, const candidates &to) {
    candidates lengths;
    for (const double first : from)
        for (const double second : to)
            lengths.push_back(std::abs(second - first));
    return lengths;
}

/// Between the near or far side of one figure and the near or far side of another.
candidates gaps(double between_centres, double first_reach, double second_reach) {
    // With centres 10 apart and reaches 2 and 3 the candidates are 5, 11, 9 and 15. A reach of
    // zero gives its lengths twice, which does no harm where the nearest is sought.
    candidates lengths;
    for (const double first : {-first_reach, first_reach})
        for (const double second : {-second_reach, second_reach})
            lengths.push_back(std::abs(between_centres + first + second));
    return lengths;
}

/// The lengths of the common normals of two figures. Two lines have one only if they are parallel.
candidates separations(const figure &a, const figure &b) {
    if (const std::optional<double> gap = gap_within_family(a, b))
        return {*gap};
    if (is_line(a) && is_line(b))
        return {distance_to_line(b.position, a)};
    // Here `b` is no line. The normals of a line all run across it, so the places of `b` where it
    // extends farthest that way are the feet, and only their distance from the line counts.
    if (const vector2 across = heading(a).perpendicular(); is_line(a))
        return differences({dot(a.position, across)}, extremes_along(b, across));
    // Swapping leaves fewer cases below: a line comes first, and a curve comes second unless both
    // are curves. The swapped call meets neither condition again, so it goes no deeper.
    if (is_line(b) || (is_curve(a) && !is_curve(b)))
        return separations(b, a);
    if (is_curve(a))
        return common_normals(a, b);
    if (!is_curve(b))
        return gaps((a.position - b.position).length(), circle_radius(a), circle_radius(b));

    // A point or circle against a curve: each normal from the centre to the curve is shortened or
    // lengthened by the radius.
    candidates lengths;
    for (const double normal : normals_to_curve(a.position, b))
        std::ranges::copy(gaps(normal, circle_radius(a), 0.0), std::back_inserter(lengths));
    return lengths;
}

/// How far two lines that should have a distance are from being parallel; 0 for other pairs.
double skew(const figure &a, const figure &b) {
    return is_line(a) && is_line(b) ? std::abs(sine_between(a, b)) : 0.0;
}

double distance_of(const dimension &distance) {
    const figure &a = *distance.ends[0], &b = *distance.ends[1];
    // A direction is disregarded once a line takes part, because the distance from a line is
    // measured across it anyway. The sign of the value is dropped here and below, as the
    // candidates are absolute lengths.
    if (distance.direction_kind == GRX_NOT_DIRECTED || is_line(a) || is_line(b) || gap_within_family(a, b))
        return nearest_to(std::abs(distance.value), separations(a, b));

    vector2 along =
        distance.direction_line ? heading(*distance.direction_line) : unit_vector(distance.direction);
    if (distance.direction_kind == GRX_PERPENDICULAR_TO_LINE)
        along = along.perpendicular();
    // Along a direction, the distance runs between the outermost places of both figures, either of
    // which may be the near or the far one.
    return nearest_to(std::abs(distance.value),
                      differences(extremes_along(a, along), extremes_along(b, along)));
}

/// Curves that lie on each other have thousands of common normals.
double smallest_difference(candidates first, candidates second) {
    for (candidates *lengths : {&first, &second}) {
        // NaN has to go before sorting, since it has no place in an order and `sort` requires one.
        std::erase_if(*lengths, [](double length) { return std::isnan(length); });
        std::ranges::sort(*lengths);
    }
    double smallest = first.empty() || second.empty() ? not_measurable : INFINITY;
    // Walks both sorted lists at once and advances the smaller entry, since a larger partner could
    // only increase its difference. For {1, 5} and {4, 9} it sees 3, 1 and 4 and answers 1,
    // without forming all pairs.
    for (auto one = first.begin(), other = second.begin(); one != first.end() && other != second.end();
         ++(*one < *other ? one : other))
        smallest = std::min(smallest, std::abs(*one - *other));
    return smallest;
}

double inequality(const figure &a, const figure &b, const figure &c, const figure &d) {
    return worst(smallest_difference(separations(a, b), separations(c, d)), worst(skew(a, b), skew(c, d)));
}

// Whole turns do not count: 3.1 and -3.1 differ by 6.2, which is 0.083 short of a full turn, and
// 0.083 is the answer.
double angle_between(double a, double b) { return std::abs(std::remainder(a - b, 2.0 * pi)); }

} // namespace

bool figure::is_finite() const {
    return position.is_finite() && direction.is_finite() && std::isfinite(radius) &&
           std::isfinite(minor_radius) && std::isfinite(offset) &&
           std::ranges::all_of(control_points, &vector2::is_finite);
}

// The order is fixed by kind: a circle gives x, y, radius; an ellipse gives x, y, its direction
// and both radii; a spline begins with its degree. Control points are listed from index 1 on. Sets
// and patterns answer an empty list.
std::vector<double> figure::numbers() const {
    if (is_set(*this) || is_pattern(*this))
        return {};
    if (is_offset(*this))
        return {offset};
    std::vector<double> all{position.x, position.y};
    if (kind == GRX_SPLINE)
        all.insert(all.begin(), static_cast<double>(degree));
    for (std::size_t i = 1; i < control_points.size(); ++i)
        all.insert(all.end(), {control_points[i].x, control_points[i].y});
    if (is_line(*this) || is_ellipse(*this))
        all.insert(all.end(), {direction.x, direction.y});
    if (kind == GRX_CIRCLE || is_ellipse(*this))
        all.push_back(radius);
    if (is_ellipse(*this))
        all.push_back(minor_radius);
    return all;
}

// The kind of `a` decides what is compared, so both should be of one kind. Offsets of the same
// parent differ by their offsets alone.
double difference(const figure &a, const figure &b) {
    if (is_offset(a) && (!b.parent || b.parent == a.parent))
        return std::abs(a.offset - b.offset);
    if (is_curve(a) && !is_ellipse(a))
        return curve_difference(a, b);
    // The sine also vanishes for opposite directions, so a line or ellipse described the other way
    // round counts as the same.
    const double turned = is_line(a) || is_ellipse(a) ? std::abs(sine_between(a, b)) : 0.0;
    // Any point of a line may serve as its position, hence the distance across it and not between
    // the positions.
    const double shifted = is_line(a) ? distance_to_line(b.position, a) : (a.position - b.position).length();
    return worst(worst(turned, shifted),
                 worst(std::abs(a.radius - b.radius), std::abs(a.minor_radius - b.minor_radius)));
}

figure mirrored(const figure &original, const figure &axis) {
    // Keeps the part along the axis and turns the part across it round: with the axis along (1,
    // 0), (3, 4) becomes (3, -4). Places are reflected relative to a point of the axis, directions
    // as they are.
    const auto reflect = [along = heading(axis)](vector2 v) { return 2.0 * dot(v, along) * along - v; };
    figure image = original;
    image.position = axis.position + reflect(original.position - axis.position);
    image.direction = reflect(original.direction);
    for (vector2 &control : image.control_points)
        control = axis.position + reflect(control - axis.position);
    return image;
}

double measure(const dimension &measured) {
    if (measured.type == GRX_EQUAL_PARAMETER)
        return equal_parameter_miss(measured);
    const figure &a = *measured.ends.front();
    // A radius has a single end, so this must come before `ends[1]` is read.
    if (measured.is_radius())
        return measured.type == GRX_MINOR_RADIUS ? a.minor_radius : a.radius;

    const figure &b = *measured.ends[1], &last = *measured.ends.back();
    switch (measured.type) {
    case GRX_DISTANCE:
        return distance_of(measured);
    case GRX_ANGLE: {
        const double angle = std::atan2(sine_between(a, b), dot(heading(a), heading(b)));
        // Adds whole turns until the angle lies within half a turn of the wanted value. If 6.2 is
        // wanted and the directions give -0.08, the answer is about 6.203.
        return measured.value + std::remainder(angle - measured.value, 2.0 * pi);
    }
    case GRX_PARALLEL:
        return std::abs(sine_between(a, b));
    case GRX_PERPENDICULAR:
        return std::abs(dot(heading(a), heading(b)));
    case GRX_CONCENTRIC:
        return (a.position - b.position).length();
    case GRX_COINCIDENT:
    case GRX_IDENTICAL:
        // Figures of different kinds, such as a point and a line, coincide when they touch.
        return a.kind == b.kind ? difference(a, b) : nearest_to(0.0, separations(a, b));
    case GRX_TANGENT:
        return nearest_to(0.0, separations(a, b));
    case GRX_NORMAL:
        return nearest_to(0.0, gaps_at_right_angles(a, b));
    case GRX_EQUAL_RADIUS:
        return std::abs(a.radius - b.radius);
    case GRX_SYMMETRIC:
        return difference(mirrored(a, last), b);
    case GRX_PATTERNED:
        // Stepping along a pattern adds rounding of its own; the larger allowance of the two
        // figures is taken off, and a miss below it counts as zero.
        return std::max(0.0, difference(stepped(a, *measured.ends[2], measured.multiplier), b) -
                                 std::max(rounding_of_steps(a, *measured.ends[2], measured.multiplier),
                                          rounding_of_steps(b, *measured.ends[2], measured.multiplier)));
    case GRX_MIDPOINT:
        // The middle figure is the last end, and both others are measured to it.
        return inequality(a, last, b, last);
    case GRX_EQUAL_DISTANCE:
        return inequality(a, b, *measured.ends[2], last);
    default:
        return not_measurable;
    }
}

/// By how far `away`, which leads from the place of the help parameter, fails to be a normal there.
static double slip_along(const track &path, double t, vector2 away) {
    return away.length() * sine_at(path, t, unit_vector(away).perpendicular());
}

/// Of a point or circle.
static double miss_at_help_parameter(const dimension &contact, const geometry &curve, const geometry &round) {
    const track path = track_of(curve);
    // The parameter is brought into the range of the track before the curve is evaluated there.
    const double t = path.in_range(help_parameter(contact, curve)), wanted = std::abs(contact.value);
    const vector2 spoke = round.position - path.at(t).point;
    const double gap = nearest_to(wanted, gaps(spoke.length(), circle_radius(round), 0.0));
    return worst(std::abs(gap - wanted), slip_along(path, t, spoke));
}

/// The scan can overlook a contact where a curve doubles back, and a normal between curves that are far
/// apart; and it knows nothing of a coarse resolution. The help parameters name the contact.
static double miss_at_help_parameters(const dimension &contact) {
    const auto is_round = [](const geometry &end) { return end.kind == GRX_POINT || end.kind == GRX_CIRCLE; };
    const bool has_foot =
        contact.type == GRX_DISTANCE || contact.type == GRX_TANGENT || contact.type == GRX_COINCIDENT;
    // Either end may be the curve, so both orders are tried.
    if (has_foot && contact.direction_kind == GRX_NOT_DIRECTED)
        for (const auto &[curve, other] :
             {std::pair(contact.ends[0], contact.ends[1]), std::pair(contact.ends[1], contact.ends[0])})
            if (takes_help_parameter(*curve) && is_round(*other))
                return miss_at_help_parameter(contact, *curve, *other);

    const auto is_known = [](const geometry *end) {
        return takes_help_parameter(*end) || end->kind == GRX_LINE;
    };
    const bool is_distance = contact.type == GRX_DISTANCE && contact.direction_kind == GRX_NOT_DIRECTED &&
                             !is_line(*contact.ends[0]) && !is_line(*contact.ends[1]);
    if (!(contact.type == GRX_TANGENT || contact.type == GRX_NORMAL || is_distance) ||
        !std::ranges::all_of(contact.ends, is_known))
        return INFINITY;
    const bool line_is_first = contact.ends[0]->kind == GRX_LINE;
    const geometry &curve = *contact.ends[line_is_first ? 1 : 0],
                   &other = *contact.ends[line_is_first ? 0 : 1];
    // A tangent contact wants the directions parallel, a normal one wants them at right angles.
    // Turning one of them by a quarter lets the same sine measure both.
    const auto across = [&contact](vector2 tangent) {
        return contact.type == GRX_NORMAL ? tangent.perpendicular() : tangent;
    };
    const track path = track_of(curve);
    const double t = path.in_range(help_parameter(contact, curve));
    const vector2 place = path.at(t).point;
    if (other.kind == GRX_LINE)
        return worst(distance_to_line(place, other), sine_at(path, t, across(heading(other))));

    const track other_path = track_of(other);
    const double u = other_path.in_range(help_parameter(contact, other));
    const vector2 gap = other_path.at(u).point - place;
    const double skew = std::min(sine_at(path, t, across(other_path.at(u).tangent())),
                                 sine_at(other_path, u, across(path.at(t).tangent())));
    if (!is_distance)
        return worst(gap.length(), skew);
    // Divided by the length of the gap, but by no less than 1, so that a long gap is judged by its
    // angle and a short one by the length of the slip.
    const double slant = slip_along(path, t, gap) / std::max(gap.length(), 1.0);
    return worst(std::abs(gap.length() - std::abs(contact.value)), worst(skew, slant));
}

double violation(const dimension &measured) {
    if (measured.type == GRX_EQUAL_PARAMETER)
        return measure(measured);
    if (measured.type == GRX_DEPENDENCE)
        return lag_of(measured);
    // A fixed help parameter that has slid is a violation by itself, however well the figures fit.
    if (const double slid = fixed_help_violation(measured); slid > 1e-6)
        return slid;
    const double value = measure(measured);
    if (measured.type == GRX_ANGLE) {
        const double missed = angle_between(value, measured.value);
        // A dimension that may be mirrored is also met by the opposite angle: -0.5 fulfils 0.5.
        return measured.may_be_mirrored ? std::min(missed, angle_between(value, -measured.value)) : missed;
    }
    // For a relation, `measure` has already answered the miss.
    const double missed = measured.has_value() ? std::abs(value - std::abs(measured.value)) : value;
    if (measured.is_radius())
        return missed;
    const double scanned =
        measured.has_value() ? worst(missed, skew(*measured.ends[0], *measured.ends[1])) : missed;
    const double named = miss_at_help_parameters(measured);
    // `fmin` passes over NaN, so a usable contact at the help parameters also stands in where the
    // scan could not measure.
    return std::isfinite(named) ? std::fmin(scanned, named) : scanned;
}

} // namespace sketch_solver::test
