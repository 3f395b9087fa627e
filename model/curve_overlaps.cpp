#include "model/curve_overlaps.h"

#include "host/math_values.h"
#include "model/QEBQZLine.h"
#include "model/QEBQZTolerance.h"
#include "model/curve_arithmetic.h"

#include <algorithm>
#include <optional>
#include <vector>

namespace sketch_solver {
namespace {

// ==== Chords ====

QEBQZMathBox box_of(const curve_chord &chord, double margin) {
    QEBQZMathBox box(chord.start, chord.start);
    box.AddInside(chord.end);
    const QEBQZMathVector widening(margin, margin);
    return {box.GetLow() - widening, box.GetHigh() + widening};
}

bool is_near_line_of(const curve_chord &chord, const QEBQZMathPoint &point, double reach) {
    const QEBQZMathVector span = chord.end - chord.start;
    if (span.SquareNorm() < QEBSquareEpsilon)
        return point.DistanceTo(chord.start) <= reach;
    return std::abs(span ^ (point - chord.start)) <= reach * span.Norm();
}

/// The curve's guess at the parameter of a point on or near the line of its chord.
double param_on(const curve_chord &chord, const QEBQZMathPoint &point) {
    const QEBQZMathVector span = chord.end - chord.start;
    const double ratio =
        span.SquareNorm() < QEBSquareEpsilon ? 0 : (point - chord.start) * span / span.SquareNorm();
    double coordinates[2];
    point.GetCoord(coordinates);
    double param = chord.range[0];
    chord.curve.FindInitialization(chord.range, ratio, coordinates, param);
    if (!chord.curve.IsPeriodic())
        return param;
    return nearest_repeat(param, (chord.range[0] + chord.range[1]) / 2, chord.curve.GetPeriod());
}

std::optional<double> ParamOfPointOnSegment(const curve_chord &chord, const QEBQZMathPoint &point,
                                            double reach) {
    if (!is_near_line_of(chord, point, reach))
        return std::nullopt;
    const double param = param_on(chord, point);
    const auto [low, high] = std::minmax(chord.range[0], chord.range[1]);
    const double slack = 10 * QEBEpsg;
    if (param < low - slack || param > high + slack)
        return std::nullopt;
    return param;
}

/// Whether the start or else the end of `toucher` lies on `chord`.
bool SegmentEndOnSegment(const curve_chord &chord, const curve_chord &toucher, double reach,
                         double &chord_param, double &toucher_param) {
    for (const int end : {0, 1}) {
        if (const auto param = ParamOfPointOnSegment(chord, end == 0 ? toucher.start : toucher.end, reach)) {
            chord_param = *param;
            toucher_param = toucher.range[end];
            return true;
        }
    }
    return false;
}

// ==== Pieces of one support ====

/// Parameters of the first curve, rising, and those of the same two points on the second.
struct stretch {
    double on_first[2];
    double on_second[2];

    bool is_point(double slack) const { return on_first[1] - on_first[0] <= slack; }
};

/// What `low`..`high` of the first curve has in common with `piece`, the whole second curve.
std::optional<stretch> CoincidentCurveOverlap(const stretch &piece, double low, double high, double slack) {
    low = std::max(low, piece.on_first[0]);
    high = std::min(high, piece.on_first[1]);
    if (high < low - slack)
        return std::nullopt;
    high = std::max(low, high);

    // The two parameters advance at the same rate, on a line possibly against each other.
    const double sense = piece.on_second[0] <= piece.on_second[1] ? 1 : -1;
    const auto on_second = [&](double param) {
        return piece.on_second[0] + sense * (param - piece.on_first[0]);
    };
    return stretch{{low, high}, {on_second(low), on_second(high)}};
}

/// The piece `from`..`to` of the second support, laid onto the first.
stretch laid_onto(const QEBQZCurveH &support1, const QEBQZCurveH &support2, double from, double to) {
    const bool opposed = support1->IsKindOf(QEBQZLine_Type) &&
                         QEBQZLineH(support1)->GetDirection() * QEBQZLineH(support2)->GetDirection() < 0;
    if ((from > to) != opposed)
        std::swap(from, to);
    double start = 0;
    support1->EvalDistance(support2->PointAt(from), start);
    return {{start, start + std::abs(to - from)}, {from, to}};
}

/// Across the seam of a closed curve the end of a stretch is found once more, as a single point.
void drop_repeated_points(std::vector<stretch> &stretches, double period, double slack) {
    const auto ends_at = [&](const stretch &other, double param) {
        return std::ranges::any_of(other.on_first, [&](double end) {
            return std::abs(nearest_repeat(end, param, period) - param) <= slack;
        });
    };
    for (auto i = stretches.size(); i-- > 0;) {
        const stretch &candidate = stretches[i];
        const auto is_repeated_by = [&](const stretch &other) {
            return &other != &candidate && ends_at(other, candidate.on_first[0]);
        };
        if (candidate.is_point(slack) && std::ranges::any_of(stretches, is_repeated_by))
            stretches.erase(stretches.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

} // namespace

chord_meeting IntersectionSegmentSegment(const curve_chord &first, const curve_chord &second,
                                         double tolerance, double params[2]) {
    const double reach = 2 * tolerance;
    if (!box_of(first, reach).IsIntersecting(box_of(second, reach)))
        return CHORDS_APART;

    const QEBQZMathVector span1 = first.end - first.start, span2 = second.end - second.start;
    const double cross = span1 ^ span2;
    if (std::abs(cross) <= span1.Norm() * span2.Norm() * QEBQZTolerance::GetAngle(0))
        return is_near_line_of(first, second.start, reach) ? CHORDS_OVERLAP : CHORDS_APART;

    const QEBQZMathPoint crossing = first.start + (((second.start - first.start) ^ span2) / cross) * span1;
    if (box_of(first, QEBEpsg).IsInside(crossing) && box_of(second, QEBEpsg).IsInside(crossing)) {
        params[0] = param_on(first, crossing);
        params[1] = param_on(second, crossing);
        return CHORDS_CROSS;
    }
    const bool touch = SegmentEndOnSegment(first, second, reach, params[0], params[1]) ||
                       SegmentEndOnSegment(second, first, reach, params[1], params[0]);
    return touch ? CHORDS_CROSS : CHORDS_APART;
}

HRESULT IntersectionCurveCurve(const QEBQZCurve &first, const QEBQZCurve &second, const double low[2],
                               const double high[2], QEBRawColldouble &params1, QEBRawColldouble &params2,
                               double slack) {
    const QEBQZCurveH support1 = first.GetSupport(), support2 = second.GetSupport();
    const auto both_are = [&](const QEBQZType &type) {
        return support1->IsKindOf(type) && support2->IsKindOf(type);
    };
    const bool is_closed = both_are(QEBQZEllipse_Type);
    if (!is_closed && !both_are(QEBQZLine_Type))
        return E_NOTIMPL;

    const stretch piece = laid_onto(support1, support2, low[1], high[1]);
    std::vector<stretch> stretches;
    const auto look_at = [&](double shift) {
        const stretch shifted{{piece.on_first[0] + shift, piece.on_first[1] + shift},
                              {piece.on_second[0], piece.on_second[1]}};
        if (const auto common =
                CoincidentCurveOverlap(shifted, std::min(low[0], high[0]), std::max(low[0], high[0]), slack))
            stretches.push_back(*common);
    };
    look_at(0);
    if (is_closed) {
        look_at(-QEB2PI);
        look_at(QEB2PI);
        drop_repeated_points(stretches, QEB2PI, slack);
    }

    for (const stretch &common : stretches) {
        for (const int end : {0, 1}) {
            params1.Append(common.on_first[end]);
            params2.Append(common.on_second[end]);
        }
    }
    return stretches.empty() ? S_FALSE : S_OK;
}

} // namespace sketch_solver
