#include "host/curve_measures.h"

#include "host/errors.h"

#include <algorithm>

// Every measure first cuts the curve into pieces that are smooth and nearly straight. On such a piece a few
// Gauss points give the length, and a coordinate or a distance has at most two extremes.

namespace {

/// Enough that no arc hides a loop or a wave between two equal tangents.
constexpr int LEAST_PIECES_PER_ARC = 16;
/// The tangent of the largest angle between the two ends of a piece.
constexpr double GREATEST_TURN = 0.2;
/// Ends the halving at a cusp, where the turn never becomes small.
constexpr int MOST_HALVINGS = 40;
constexpr double LENGTH_PRECISION = 1e-13;
/// Bounds the work on a curve whose own rounding is above that precision.
constexpr int MOST_LENGTH_HALVINGS = 10;
constexpr int MOST_ITERATIONS = 200;

double checked_finite(double value) {
    if (!std::isfinite(value))
        throw QEBError("a measure of a curve is not finite");
    return value;
}

/// A range within one arc.
struct piece {
    const QEBPCurve &curve;
    int arc;
    double low;
    double high;

    QEBCrvEvaluation at(double t) const { return curve.EvalOnArc(arc, t); }
    double middle() const { return low + (high - low) / 2; }
    piece part(double from, double to) const { return {curve, arc, from, to}; }
};

template <class Visit>
void halve_until_straight(const piece &whole, int halvings_left, Visit &visit) {
    const QEBMathVector2D start = whole.at(whole.low).first;
    const QEBMathVector2D end = whole.at(whole.high).first;
    if (halvings_left == 0 || checked_finite(std::abs(start.Cross(end))) <= GREATEST_TURN * start.Dot(end)) {
        visit(whole);
        return;
    }
    halve_until_straight(whole.part(whole.low, whole.middle()), halvings_left - 1, visit);
    halve_until_straight(whole.part(whole.middle(), whole.high), halvings_left - 1, visit);
}

/// Visits the pieces in rising order; of a periodic curve those of the first turn only.
template <class Visit>
void for_each_piece(const QEBPCurve &curve, QEBCrvLimits range, Visit visit) {
    checked_finite(range.high - range.low);
    if (curve.GetPeriod() > 0.0)
        range.high = std::min(range.high, range.low + curve.GetPeriod());

    const int first = curve.GetArcAfter(range.low);
    const int last = std::max(first, curve.GetArcBefore(range.high));
    for (int arc = first; arc <= last; ++arc) {
        const double low = arc == first ? range.low : curve.GetArcLimits(arc).low;
        const double high = arc == last ? range.high : curve.GetArcLimits(arc).high;
        const auto cut = [&](int index) {
            return std::lerp(low, high, double(index) / LEAST_PIECES_PER_ARC);
        };
        for (int index = 0; index < LEAST_PIECES_PER_ARC; ++index)
            halve_until_straight({curve, arc, cut(index), cut(index + 1)}, MOST_HALVINGS, visit);
    }
}

// Lengths

double gauss_length(const piece &stretch) {
    struct node {
        double place;
        double weight;
    };
    static constexpr node NODES[] = {{0.0, 0.5688888888888889},
                                     {-0.5384693101056831, 0.4786286704993665},
                                     {0.5384693101056831, 0.4786286704993665},
                                     {-0.9061798459386640, 0.2369268850561891},
                                     {0.9061798459386640, 0.2369268850561891}};
    const double half = (stretch.high - stretch.low) / 2;
    double sum = 0.0;
    for (const auto [place, weight] : NODES)
        sum += weight * stretch.at(stretch.middle() + place * half).first.Norm();
    return checked_finite(sum * half);
}

double refined_length(const piece &stretch, double estimate, int halvings_left) {
    const piece left = stretch.part(stretch.low, stretch.middle());
    const piece right = stretch.part(stretch.middle(), stretch.high);
    const double left_length = gauss_length(left);
    const double right_length = gauss_length(right);
    if (halvings_left == 0 || std::abs(left_length + right_length - estimate) <= LENGTH_PRECISION * estimate)
        return left_length + right_length;
    return refined_length(left, left_length, halvings_left - 1) +
           refined_length(right, right_length, halvings_left - 1);
}

/// Of a periodic curve: of one turn at most.
double length_over(const QEBPCurve &curve, QEBCrvLimits range) {
    double length = 0.0;
    for_each_piece(curve, range, [&](const piece &stretch) {
        length += refined_length(stretch, gauss_length(stretch), MOST_LENGTH_HALVINGS);
    });
    return length;
}

// Extremes

/// Where `function` changes its sign between `low` and `high`, to the last bit; `high` if it does not.
template <class Function>
double sign_change(Function function, double low, double high) {
    const bool negative_at_low = function(low) < 0.0;
    if ((function(high) < 0.0) == negative_at_low)
        return high;
    for (int iteration = 0; iteration < MOST_ITERATIONS; ++iteration) {
        const double middle = low + (high - low) / 2;
        if (middle <= low || middle >= high)
            break;
        ((function(middle) < 0.0) == negative_at_low ? low : high) = middle;
    }
    return high;
}

/// Visits the ends of the piece and the extremes of a quantity on it, given the quantity's first two
/// derivatives. Two extremes that lie close together are told apart by the inflection between them.
template <class Slope, class Bend, class Visit>
void for_each_extreme(const piece &stretch, Slope slope, Bend bend, Visit visit) {
    const auto slope_at = [&](double t) { return slope(stretch.at(t)); };
    const double inflection =
        sign_change([&](double t) { return bend(stretch.at(t)); }, stretch.low, stretch.high);
    for (const double t : {stretch.low, sign_change(slope_at, stretch.low, inflection),
                           sign_change(slope_at, inflection, stretch.high), stretch.high})
        visit(t, stretch.at(t).point);
}

} // namespace

double QEBMassProperties1D::GetLengthFromParams(double from, double to) const {
    if (to < from)
        return -GetLengthFromParams(to, from);
    const double period = _curve.GetPeriod();
    if (period <= 0.0 || checked_finite(to - from) <= period)
        return length_over(_curve, {from, to});
    const double turns = std::floor((to - from) / period);
    const double rest = std::max(0.0, to - from - turns * period);
    return turns * length_over(_curve, {from, from + period}) + length_over(_curve, {from, from + rest});
}

double QEBMassProperties1D::GetParamFromLength(double from, double length) const {
    checked_finite(from);
    if (checked_finite(length) == 0.0)
        return from;

    // Newton's method on the way gone from `from`. It is kept between a way known to be too short and one
    // known to be too long; until there is such a one, it may at most double the way.
    const double sense = std::copysign(1.0, length);
    const QEBCrvLimits first_arc = _curve.GetArcLimits(_curve.GetArcAfter(from));
    double too_short = 0.0;
    double too_long = std::numeric_limits<double>::infinity();
    double way = 0.0;
    for (int iteration = 0; iteration < MOST_ITERATIONS; ++iteration) {
        const double t = from + sense * way;
        const double missing = sense * (length - GetLengthFromParams(from, t));
        const double speed = _curve.Eval(t).first.Norm();
        const double rounding = speed * std::abs(t) * std::numeric_limits<double>::epsilon();
        if (std::abs(missing) <= 10 * LENGTH_PRECISION * std::abs(length) + rounding)
            return t;

        (missing > 0.0 ? too_short : too_long) = way;
        way += missing / speed;
        if (std::isinf(too_long))
            way = std::min(way, 2 * too_short + (first_arc.high - first_arc.low) / LEAST_PIECES_PER_ARC);
        else if (!(too_short < way && way < too_long))
            way = too_short + (too_long - too_short) / 2;
        if (from + sense * way == t)
            return t;
    }
    throw QEBError("the curve is not that long");
}

QEBPointCurveDistance QEBNearestOnCurve(const QEBPCurve &curve, QEBSurParam point) {
    // The derivatives of half the squared distance.
    const auto slope = [&](const QEBCrvEvaluation &at) { return (at.point - point).Dot(at.first); };
    const auto bend = [&](const QEBCrvEvaluation &at) {
        return at.first.Dot(at.first) + (at.point - point).Dot(at.second);
    };
    QEBPointCurveDistance nearest{QEBdoubleMax, 0.0};
    for_each_piece(curve, curve.GetLimits(), [&](const piece &stretch) {
        for_each_extreme(stretch, slope, bend, [&](double t, QEBSurParam place) {
            const double distance = checked_finite((place - point).Norm());
            if (distance < nearest.distance)
                nearest = {distance, t};
        });
    });
    return nearest;
}

QEBSurLimits QEBBoxOfCurve(const QEBPCurve &curve, QEBCrvLimits range) {
    if (range.high < range.low)
        throw QEBError("limits must rise");
    QEBSurLimits box{{QEBdoubleMax, QEBdoubleMax}, {-QEBdoubleMax, -QEBdoubleMax}};
    for_each_piece(curve, range, [&](const piece &stretch) {
        for (const auto coordinate : {&QEBSurParam::u, &QEBSurParam::v}) {
            for_each_extreme(
                stretch, [&](const QEBCrvEvaluation &at) { return at.first.*coordinate; },
                [&](const QEBCrvEvaluation &at) { return at.second.*coordinate; },
                [&](double, QEBSurParam place) {
                    box.low.*coordinate = std::min(box.low.*coordinate, checked_finite(place.*coordinate));
                    box.high.*coordinate = std::max(box.high.*coordinate, place.*coordinate);
                });
        }
    });
    return box;
}
