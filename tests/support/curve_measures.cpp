#include "tests/support/curve_measures.h"

#include "tests/support/sketch_offsets.h"
#include "tests/support/track.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace sketch_solver::test {

namespace {

/// A figure, with the curve under an offset, as it is seen from a place beside it. Far from the origin a
/// small curve drowns in the rounding of its coordinates.
class nearby_copy {
public:
    nearby_copy(const figure &original, vector2 place) {
        static_cast<figure &>(base_) = base_of(original);
        base_.position -= place;
        for (vector2 &control : base_.control_points)
            control -= place;
        seen = original.parent ? offset_of(base_, distance_from_base(original)) : base_;
    }
    nearby_copy(const nearby_copy &) = delete;
    nearby_copy &operator=(const nearby_copy &) = delete;

    figure seen;

private:
    geometry base_;
};

std::vector<double> feet_of(vector2 point, const track &curve) {
    return zeros_along(curve, [point](const track_point &at) { return dot(at.point - point, at.tangent()); });
}

/// The tangent as far to one side of `t` as the curve stays at that point, to the resolution.
vector2 tangent_beside(const track &curve, double t, double sense) {
    double step = 1e-2 * sense;
    while (std::abs(step) > 1e-12 && (curve.at(t + step).point - curve.at(t).point).length() > 1e-6)
        step *= 0.5;
    return curve.at(t + step).tangent();
}

/// Whether `away` is a normal of the curve at `t`, which may be a joint or a sharp tip.
bool is_normal_at(const track &curve, double t, vector2 away) {
    const double before = dot(away, tangent_beside(curve, t, -1.0));
    const double after = dot(away, tangent_beside(curve, t, 1.0));
    return before * after <= 0.0 || std::min(std::abs(before), std::abs(after)) < 1e-5;
}

/// So fast that the tangent can turn back from one sample to the next.
bool turns_sharply(const track_point &at) { return at.second.length() > 4.0 * at.first.length(); }

/// Where a scan over two curves is blind: at joints and ends, where a curve is slowest and may double back,
/// and at the tips of a flat ellipse.
std::vector<double> sharp_places(const figure &f, const track &curve) {
    if (f.parent)
        return sharp_places(base_of(f), track_of(base_of(f)));
    if (f.kind != GRX_ELLIPSE) {
        std::vector<double> places =
            zeros_along(curve, [](const track_point &at) { return dot(at.first, at.second); });
        // A circle has the same speed all along, and what has shrunk to a point has none.
        std::erase_if(places, [&curve](double t) { return !turns_sharply(curve.at(t)); });
        std::ranges::copy(curve.special_parameters(), std::back_inserter(places));
        return places;
    }
    const double half_turn = 0.5 * (curve.upper - curve.lower);
    const double tip = curve.lower + (f.radius < f.minor_radius ? 0.5 * half_turn : 0.0);
    return {tip, tip + half_turn};
}

/// A length by which a sine is made comparable with a distance, so that a search heeds both.
double lever_of(const track &a, const track &b) {
    const auto span = [](const track &curve) {
        return (curve.at(std::lerp(curve.lower, curve.upper, 0.4)).point - curve.at(curve.lower).point)
            .length();
    };
    return std::max(1.0, std::min(span(a), span(b)));
}

/// Of normals that are common to both, or at a right angle to the other's. The point of an ellipse, or of an
/// offset of one, with a given normal has a closed form, so one scan finds these however flat it is.
void add_normals_from_ellipse(const figure &curve, const track &other, bool at_right_angle,
                              std::vector<double> &lengths) {
    const figure &ellipse = base_of(curve);
    const double offset = distance_from_base(curve);
    const vector2 major = unit_vector(ellipse.direction), minor = major.perpendicular();
    for (const double side : {-1.0, 1.0}) {
        const auto way_to_ellipse = [&](const track_point &at) {
            const vector2 normal = side * (at_right_angle ? at.tangent() : at.tangent().perpendicular());
            const vector2 round =
                unit_vector({ellipse.radius * dot(normal, major), ellipse.minor_radius * dot(normal, minor)});
            return ellipse.position + ellipse.radius * round.x * major +
                   ellipse.minor_radius * round.y * minor + offset * normal - at.point;
        };
        for (const double t :
             zeros_along(other, [&](const track_point &at) { return dot(way_to_ellipse(at), at.tangent()); }))
            if (const track_point at = other.at(t);
                std::abs(cross(other.at(t - 1e-9).tangent(), other.at(t + 1e-9).tangent())) < 1e-3)
                lengths.push_back(std::abs(cross(way_to_ellipse(at), at.tangent())));
    }
}

/// A point touches lines of every direction.
track turn_about(vector2 point) {
    return {0.0, 2.0 * std::numbers::pi, true, [point](double t) {
                return track_point{point, {std::cos(t), std::sin(t)}, {}};
            }};
}

/// It has every direction there, and so thousands of feet.
bool has_shrunk_to_a_point(const figure &curve) {
    return !curve.control_points.empty() &&
           std::ranges::all_of(curve.control_points, [&curve](vector2 at) { return at == curve.position; });
}

/// A search for right angles loses its way where one of the curves is straight or has an inflection.
bool cross_at_a_right_angle(const track &a, const track &b) {
    const auto crossings =
        zeros_along(a, b, [](const track_point &p, const track_point &q) { return p.point - q.point; });
    return std::ranges::any_of(crossings, [&](const std::pair<double, double> &at) {
        return std::abs(dot(a.at(at.first).tangent(), b.at(at.second).tangent())) < 1e-6;
    });
}

} // namespace

std::vector<double> normals_to_curve(vector2 far_point, const figure &far_curve) {
    const vector2 place = base_of(far_curve).position, point = far_point - place;
    const nearby_copy copy(far_curve, place);
    const figure &curve = copy.seen;
    std::vector<double> lengths;
    if (base_of(curve).kind == GRX_ELLIPSE)
        add_normals_from_ellipse(curve, turn_about(point), false, lengths);
    const track path = track_of(curve);
    for (const double t : feet_of(point, path))
        lengths.push_back((path.at(t).point - point).length());
    return lengths;
}

std::vector<double> common_normals(const figure &far_first, const figure &far_second) {
    const vector2 place = base_of(far_first).position;
    const nearby_copy first_copy(far_first, place), second_copy(far_second, place);
    const figure &first = first_copy.seen, &second = second_copy.seen;
    if (has_shrunk_to_a_point(first) && has_shrunk_to_a_point(second))
        return {(first.position - second.position).length()};
    if (has_shrunk_to_a_point(first))
        return normals_to_curve(first.position, second);
    if (has_shrunk_to_a_point(second))
        return normals_to_curve(second.position, first);

    const track a = track_of(first), b = track_of(second);
    const double lever = lever_of(a, b);
    std::vector<double> lengths;
    for (const auto &[s, t] : zeros_along(a, b, [lever](const track_point &p, const track_point &q) {
             return vector2{dot(p.point - q.point, p.tangent()) / lever, cross(p.tangent(), q.tangent())};
         }))
        lengths.push_back((a.at(s).point - b.at(t).point).length());
    if (base_of(first).kind == GRX_ELLIPSE)
        add_normals_from_ellipse(first, b, false, lengths);
    if (base_of(second).kind == GRX_ELLIPSE)
        add_normals_from_ellipse(second, a, false, lengths);

    for (const auto &[own, other] : {std::pair(&a, &b), std::pair(&b, &a)})
        for (const double s : sharp_places(own == &a ? first : second, *own))
            for (const double t : feet_of(own->at(s).point, *other))
                if (const vector2 away = other->at(t).point - own->at(s).point; is_normal_at(*own, s, away))
                    lengths.push_back(away.length());
    return lengths;
}

std::vector<double> extremes_along(const figure &f, vector2 along) {
    const double middle = dot(f.position, along);
    if (f.kind == GRX_POINT)
        return {middle};
    if (f.kind == GRX_CIRCLE)
        return {middle - f.radius, middle + f.radius};

    const vector2 place = base_of(f).position;
    const nearby_copy copy(f, place);
    const track path = track_of(copy.seen);
    std::vector<double> extremes;
    for (const double t :
         zeros_along(path, [along](const track_point &at) { return dot(at.tangent(), along); }))
        extremes.push_back(dot(place, along) + dot(path.at(t).point, along));
    return extremes;
}

std::vector<double> gaps_at_right_angles(const figure &far_first, const figure &far_second) {
    if (far_second.kind == GRX_LINE && far_first.kind != GRX_LINE)
        return gaps_at_right_angles(far_second, far_first);

    const vector2 place = base_of(far_second).position;
    const nearby_copy first_copy(far_first, place), second_copy(far_second, place);
    const figure &first = first_copy.seen, &second = second_copy.seen;
    if (first.kind == GRX_CIRCLE && second.kind == GRX_CIRCLE)
        return {
            std::abs((first.position - second.position).length() - std::hypot(first.radius, second.radius))};
    if (first.kind == GRX_LINE && second.kind == GRX_CIRCLE)
        return {std::abs(cross(unit_vector(first.direction), second.position - first.position))};

    const track b = track_of(second);
    std::vector<double> gaps;
    if (first.kind == GRX_LINE) {
        const vector2 along = unit_vector(first.direction);
        const auto beside = [&](const track_point &at) { return cross(along, at.point - first.position); };
        const auto turned = [&](const track_point &at) { return dot(at.tangent(), along); };
        for (const double t : zeros_along(b, turned))
            gaps.push_back(std::abs(beside(b.at(t))));
        // On a large curve the angle hardly changes over a gap that counts.
        for (const double t : zeros_along(b, beside))
            if (std::abs(turned(b.at(t))) < 1e-6)
                gaps.push_back(std::abs(beside(b.at(t))));
        return gaps;
    }
    // What crosses a circle at a right angle heads for its centre there. Round the sharp tip of a flat
    // ellipse only this is found, since the tangent turns back.
    for (const auto &[round, other] : {std::pair(&first, &second), std::pair(&second, &first)}) {
        if (round->kind != GRX_CIRCLE)
            continue;
        const track path = track_of(*other);
        const auto off_centre = [centre = round->position](const track_point &at) {
            return cross(at.point - centre, at.tangent());
        };
        const auto off_rim = [round = round](const track_point &at) {
            return (at.point - round->position).length() - round->radius;
        };
        for (const double t : zeros_along(path, off_centre))
            gaps.push_back(std::abs(off_rim(path.at(t))));
        // On a large curve the angle hardly changes over a gap that counts.
        for (const double t : zeros_along(path, off_rim))
            if (std::abs(off_centre(path.at(t))) < 1e-6)
                gaps.push_back(std::abs(off_rim(path.at(t))));
    }
    const track a = track_of(first);
    if (cross_at_a_right_angle(a, b))
        return {0.0};
    // What has shrunk to a point is at a right angle to all that passes through it.
    for (const auto &[small, other] : {std::pair(&first, &second), std::pair(&second, &first)})
        if (small->kind != GRX_PARAMETRIC)
            for (const double length : normals_to_curve(small->position, *other))
                gaps.push_back(length + std::max(std::abs(small->radius), std::abs(small->minor_radius)));
    if (base_of(first).kind == GRX_ELLIPSE)
        add_normals_from_ellipse(first, b, true, gaps);
    if (base_of(second).kind == GRX_ELLIPSE)
        add_normals_from_ellipse(second, a, true, gaps);
    const double lever = lever_of(a, b);
    for (const auto &[s, t] : zeros_along(a, b, [lever](const track_point &p, const track_point &q) {
             return vector2{dot(p.point - q.point, p.tangent()) / lever, dot(p.tangent(), q.tangent())};
         }))
        gaps.push_back((a.at(s).point - b.at(t).point).length());

    for (const auto &[own, other] : {std::pair(&a, &b), std::pair(&b, &a)})
        for (const double s : sharp_places(own == &a ? first : second, *own))
            for (const double t : feet_of(own->at(s).point, *other))
                if (is_normal_at(*own, s, other->at(t).tangent()))
                    gaps.push_back((other->at(t).point - own->at(s).point).length());
    return gaps;
}

double curve_difference(const figure &first, const figure &second) {
    const track a = track_of(first), b = track_of(second);
    constexpr int steps = 64;
    double forwards = 0.0, backwards = 0.0;
    for (int i = 0; i <= steps; ++i) {
        const double share = double(i) / steps;
        const vector2 point = a.at(std::lerp(a.lower, a.upper, share)).point;
        if (!point.is_finite())
            return std::nan("");
        forwards = std::max(forwards, (b.at(std::lerp(b.lower, b.upper, share)).point - point).length());
        backwards = std::max(backwards, (b.at(std::lerp(b.upper, b.lower, share)).point - point).length());
    }
    return std::min(forwards, backwards);
}

} // namespace sketch_solver::test
