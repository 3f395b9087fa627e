#include "host/curve_measures.h"

#include "host/curve_pieces.h"

#include <algorithm>
#include <numeric>

// Every measure first cuts the curve into pieces that are smooth and nearly straight. On such a piece a few
// Gauss points give the length, and a coordinate or a distance has at most two extremes.

using namespace sketch_solver;

namespace {

constexpr double LENGTH_PRECISION = 1e-13;
/// Bounds the work on a curve whose own rounding is above that precision.
constexpr int MOST_LENGTH_HALVINGS = 10;
constexpr int MOST_ITERATIONS = 200;
/// The first step of the search for a length, as a part of an arc.
constexpr double FIRST_STEP = 1.0 / 16;

// Lengths

double gauss_length(const curve_piece &piece, QEBCrvLimits part) {
    struct node {
        double place;
        double weight;
    };
    static constexpr node NODES[] = {{0.0, 0.5688888888888889},
                                     {-0.5384693101056831, 0.4786286704993665},
                                     {0.5384693101056831, 0.4786286704993665},
                                     {-0.9061798459386640, 0.2369268850561891},
                                     {0.9061798459386640, 0.2369268850561891}};
    const double half = (part.high - part.low) / 2;
    double sum = 0.0;
    for (const auto [place, weight] : NODES)
        sum += weight * piece.at(part.low + half + place * half).first.Norm();
    return checked_finite(sum * half);
}

double refined_length(const curve_piece &piece, QEBCrvLimits part, double estimate, int halvings_left) {
    const double middle = std::midpoint(part.low, part.high);
    const QEBCrvLimits left{part.low, middle}, right{middle, part.high};
    const double left_length = gauss_length(piece, left);
    const double right_length = gauss_length(piece, right);
    if (halvings_left == 0 || std::abs(left_length + right_length - estimate) <= LENGTH_PRECISION * estimate)
        return left_length + right_length;
    return refined_length(piece, left, left_length, halvings_left - 1) +
           refined_length(piece, right, right_length, halvings_left - 1);
}

/// Of a periodic curve: of one turn at most.
double length_over(const QEBPCurve &curve, QEBCrvLimits range) {
    double length = 0.0;
    for (const curve_piece &piece : pieces_of({&curve, range})) {
        const QEBCrvLimits whole{piece.low, piece.high};
        length += refined_length(piece, whole, gauss_length(piece, whole), MOST_LENGTH_HALVINGS);
    }
    return length;
}

// Extremes

/// Visits the ends of the piece and the extremes of a quantity on it, given the quantity's first two
/// derivatives. Two extremes that lie close together are told apart by the inflection between them.
template <class Slope, class Bend, class Visit>
void for_each_extreme(const curve_piece &piece, Slope slope, Bend bend, Visit visit) {
    parameter_cuts cuts(piece);
    cuts.split_where_zero([&](double t) { return bend(piece.at(t)); });
    cuts.split_where_zero([&](double t) { return slope(piece.at(t)); });
    for (const double t : cuts)
        visit(t, piece.at(t).point);
}

/// Improves `nearest` by what one arc has to offer. Of places equally near, the first counts.
void search_arc(const arc_part &part, QEBSurParam point, QEBPointCurveDistance &nearest) {
    const auto try_place = [&](double t, QEBSurParam place) {
        const double distance = checked_finite((place - point).Norm());
        if (distance < nearest.distance || (distance == nearest.distance && t < nearest.parameter))
            nearest = {distance, t};
    };
    // The derivatives of half the squared distance.
    const auto slope = [&](const QEBCrvEvaluation &at) { return (at.point - point).Dot(at.first); };
    const auto bend = [&](const QEBCrvEvaluation &at) {
        return at.first.Dot(at.first) + (at.point - point).Dot(at.second);
    };

    std::vector<curve_piece> pieces;
    append_pieces(part, pieces);
    for (const curve_piece &piece : pieces)
        try_place(piece.low, piece.start);
    for (const curve_piece &piece : pieces)
        if (piece.least_distance_to(point) <= nearest.distance + QEBEpsg)
            for_each_extreme(piece, slope, bend, try_place);
}

/// A bound from below; 0 where nothing is known.
double least_distance(const arc_part &part, QEBSurParam point) {
    const std::optional<QEBSurLimits> hull = part.curve->GetArcHull(part.arc);
    if (!hull)
        return 0.0;
    // The first and the last arc go on beyond their hulls.
    const QEBCrvLimits own = part.curve->GetArcLimits(part.arc);
    return part.limits.low < own.low || part.limits.high > own.high ? 0.0
                                                                    : gap_between(*hull, {point, point});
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
    // Beyond its ends a spline soon runs off, and its length there is little but rounding.
    const QEBCrvLimits whole = _curve.GetMaxLimits();
    const double farthest = _curve.GetPeriod() > 0.0 ? QEBdoubleMax : 2 * (whole.high - whole.low);
    double too_short = 0.0;
    double too_long = std::numeric_limits<double>::infinity();
    double way = 0.0;
    for (int iteration = 0; iteration < MOST_ITERATIONS && too_short <= farthest; ++iteration) {
        const double t = from + sense * way;
        const double missing = sense * (length - GetLengthFromParams(from, t));
        const double speed = _curve.Eval(t).first.Norm();
        const double rounding = speed * std::abs(t) * std::numeric_limits<double>::epsilon();
        if (std::abs(missing) <= 10 * LENGTH_PRECISION * std::abs(length) + rounding)
            return t;

        (missing > 0.0 ? too_short : too_long) = way;
        way += missing / speed;
        if (std::isinf(too_long))
            way = std::min(way, 2 * too_short + (first_arc.high - first_arc.low) * FIRST_STEP);
        else if (!(too_short < way && way < too_long))
            way = too_short + (too_long - too_short) / 2;
        if (from + sense * way == t)
            return t;
    }
    throw QEBError("the curve is not that long");
}

QEBPointCurveDistance QEBNearestOnCurve(const QEBPCurve &curve, QEBSurParam point) {
    return QEBNearestOnCurve({&curve, curve.GetLimits()}, point);
}

QEBPointCurveDistance QEBNearestOnCurve(const QEBCurveRange &range, QEBSurParam point) {
    const std::vector<arc_part> parts = arcs_of(range);
    std::vector<double> bounds;
    bounds.reserve(parts.size());
    for (const arc_part &part : parts)
        bounds.push_back(least_distance(part, point));

    // What the most promising arc yields rules out nearly all others.
    const auto first = static_cast<std::size_t>(std::ranges::min_element(bounds) - bounds.begin());
    QEBPointCurveDistance nearest{QEBdoubleMax, 0.0};
    search_arc(parts[first], point, nearest);
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (i != first && bounds[i] <= nearest.distance)
            search_arc(parts[i], point, nearest);
    return nearest;
}

QEBSurLimits QEBBoxOfCurve(const QEBPCurve &curve, QEBCrvLimits range) {
    if (range.high < range.low)
        throw QEBError("limits must rise");
    QEBSurLimits box{{QEBdoubleMax, QEBdoubleMax}, {-QEBdoubleMax, -QEBdoubleMax}};
    for (const curve_piece &piece : pieces_of({&curve, range})) {
        for (const auto coordinate : {&QEBSurParam::u, &QEBSurParam::v}) {
            for_each_extreme(
                piece, [&](const QEBCrvEvaluation &at) { return at.first.*coordinate; },
                [&](const QEBCrvEvaluation &at) { return at.second.*coordinate; },
                [&](double, QEBSurParam place) {
                    box.low.*coordinate = std::min(box.low.*coordinate, checked_finite(place.*coordinate));
                    box.high.*coordinate = std::max(box.high.*coordinate, place.*coordinate);
                });
        }
    }
    return box;
}
