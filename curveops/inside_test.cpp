/*
 * Tells whether a point is enclosed by a closed chain of curve pieces by adding up the signed
 * angles under which it sees them. EvalIsPtInside checks its input, then passes each piece in
 * chain order, and the small gap after it, to one winding object. That object breaks pieces into
 * samples and samples into chords, and its sum means something only once the last gap is closed.
 */
#include "curveops/inside_test.h"

#include "curveops/curve_windows.h"
#include "model/curve_samples.h"

#include <algorithm>

using namespace sketch_solver;

namespace {

double distance_to_segment(const QEBQZMathPoint &point, const QEBQZMathPoint &from,
                           const QEBQZMathPoint &to) {
    const QEBQZMathVector chord = to - from;
    // A chord without length would divide by zero; ratio 0 measures to its start instead.
    const double ratio =
        chord.SquareNorm() > 0 ? std::clamp((point - from) * chord / chord.SquareNorm(), 0.0, 1.0) : 0;
    return point.DistanceTo(from + ratio * chord);
}

/// Sums the angle under which a point sees a chain.
class winding {
public:
    explicit winding(const QEBQZMathPoint &point) : point_(point) {}

    // Round a closed chain the sum is close to a multiple of a full turn, so half a turn separates
    // 0 from either sense of winding.
    bool is_inside() const { return !is_on_chain_ && std::abs(angle_) > QEBPI; }

    void add_chord(const QEBQZMathPoint &from, const QEBQZMathPoint &to) {
        is_on_chain_ =
            is_on_chain_ || distance_to_segment(point_, from, to) <= QEBQZTolerance::GetResolution();
        // The signed angle from one end to the other: seen from (0, 0), (1, 0) to (0, 1) gives
        // atan2(1, 0), a quarter turn.
        angle_ += std::atan2((from - point_) ^ (to - point_), (from - point_) * (to - point_));
    }

    /// A chord stands for its arc only when the point cannot lie between the two.
    void add_arc(const QEBQZCurve &curve, const curve_foot &from, const curve_foot &to,
                 int halvings_left = 40) {
        const auto sample = [&](double ratio) {
            const double param = std::lerp(from.param, to.param, ratio);
            return curve_foot{param, curve.PointAt(param)};
        };
        double rise = 0;
        // The middle alone would miss an S-shaped arc that crosses its chord there.
        for (const double ratio : {0.25, 0.5, 0.75})
            rise = std::max(rise, distance_to_segment(sample(ratio).point, from.point, to.point));
        const double resolution = QEBQZTolerance::GetResolution();
        // With a rise of 2, a point within 3 plus the resolution of the chord forces a halving;
        // the counter bounds the recursion.
        if (halvings_left == 0 || !(rise > resolution / 100) ||
            distance_to_segment(point_, from.point, to.point) > 1.5 * rise + resolution)
            return add_chord(from.point, to.point);
        const curve_foot middle = sample(0.5);
        add_arc(curve, from, middle, halvings_left - 1);
        add_arc(curve, middle, to, halvings_left - 1);
    }

    bool add_piece(const QEBQZCurve &curve, double start, double end) {
        // Not every curve is sampled backwards.
        curve_samples samples;
        if (FAILED(
                samples.take(curve, std::min(start, end), std::max(start, end), QEBQZTolerance::GetArrow())))
            return false;
        const auto sample = [&](int index) {
            // Reads the rising samples from the back when the piece falls, which keeps the sign of
            // its angles.
            const int at = start <= end ? index : samples.size() - 1 - index;
            return curve_foot{samples.param(at), samples.point(at)};
        };
        for (int i = 1; i < samples.size(); ++i)
            add_arc(curve, sample(i - 1), sample(i));
        return true;
    }

private:
    QEBQZMathPoint point_;
    double angle_ = 0;
    bool is_on_chain_ = false;
};

} // namespace

HRESULT EvalIsPtInside(const double point[2], int count, const QEBQZCurveH *curves,
                       const QEBRawColldouble &starts, const QEBRawColldouble &ends, int &inside,
                       const double *tolerance) {
    inside = 0;
    const double greatest_gap = tolerance ? *tolerance : QEBQZTolerance::GetResolution();
    if (!point || !is_finite(QEBQZMathPoint(point)) || !(greatest_gap >= 0) || count < 0 ||
        (count > 0 && !curves) || starts.Size() < count || ends.Size() < count ||
        !std::all_of(curves, curves + count, is_live_curve))
        return E_INVALIDARG;

    winding chain{QEBQZMathPoint(point)};
    for (int piece = 1; piece <= count; ++piece) {
        // Wraps round to close the chain: with three pieces, 1, 2, 3 are followed by 2, 3, 1.
        const int next = piece % count + 1;
        const QEBQZMathPoint end = curves[piece - 1]->PointAt(ends[piece]),
                             next_start = curves[next - 1]->PointAt(starts[next]);
        if (!(end.DistanceTo(next_start) <= greatest_gap) ||
            !chain.add_piece(*curves[piece - 1].Get(), starts[piece], ends[piece]))
            return S_FALSE;
        chain.add_chord(end, next_start);
    }
    inside = chain.is_inside();
    return S_OK;
}
