/*
 * Supplies the defaults that a concrete curve inherits, built on its evaluator, its extents and
 * its measure of length. To find a parameter from a point, coarse samples give a first guess and a
 * Newton search refines it. To discretise, the range is cut at its discontinuities, the host
 * samples each piece, and chords that stray too far are split once. Both paths need
 * GetLengthAtParam, whose default refuses, so a curve that cannot measure itself gets neither
 * unless it overrides them.
 */
#include "model/QEBQZCurve.h"

#include "host/vector_functions.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZNewtonFunction.h"
#include "model/QEBQZTolerance.h"
#include "model/curve_arithmetic.h"
#include "model/curve_samples.h"
#include "model/host_curves.h"
#include "model/search_range.h"

#include <algorithm>
#include <vector>

using namespace sketch_solver;

namespace {

/// Nothing shorter is sampled, and no smaller sag is accepted.
constexpr double least_sampled_length = 0.001;

/// A curve as the host's sampler wants to see it.
class QEBQZCurveFunction : public QEBMathVectorialFunctionX {
public:
    // The 2 is the number of coordinates in a value, and matches the two doubles that both
    // evaluations write.
    explicit QEBQZCurveFunction(const QEBQZCurve &curve) : QEBMathVectorialFunctionX(2), _curve(curve) {}

    void Eval(double t, double *value) const override {
        _curve.ParametricEvaluator(t, value, nullptr, nullptr, nullptr);
    }
    void EvalFirstDeriv(double t, double *derivative) const override {
        _curve.ParametricEvaluator(t, nullptr, derivative, nullptr, nullptr);
    }

private:
    // A reference is enough because the function object lives just for the one Sample call in
    // sample_smooth_piece.
    const QEBQZCurve &_curve;
};

// The point is the curve at that parameter; whoever changes one of the two must change the other.
struct sample {
    double param;
    QEBQZMathPoint point;
};

/// Appends the samples of a piece without discontinuities, but for a first one that is there already.
void sample_smooth_piece(const QEBQZCurve &curve, double low, double high, double sag,
                         std::vector<sample> &samples) {
    double length = 0;
    // A piece that is too short or cannot be measured adds nothing and is no failure. The test
    // also keeps the division below away from a zero length.
    if (FAILED(curve.GetLengthAtParam(low, high, &length)) || std::abs(length) < least_sampled_length)
        return;
    // Turns the least length into a parameter step at the mean speed of the piece: a span of 10
    // that is 50 long gives 10 * 0.001 / 50 = 0.0002.
    const QEBMathAttrRepartition repartition{sag, std::abs((high - low) * least_sampled_length / length)};
    QEBMathSetOfPointsND params(1), points(2);
    QEBQZCurveFunction(curve).Sample(low, high, repartition, params, points);
    // The previous piece ended at the parameter where this one starts. Keeping both samples would
    // make a chord of no length, which has no direction for split_stray_chords.
    for (int i = samples.empty() ? 0 : 1; i < params.GetNumberOfPoints(); ++i)
        samples.push_back({*params.GetPoint(i), QEBQZMathPoint(points.GetPoint(i))});
}

/// Samples piece by piece, so that no chord cuts across a corner. Empty after a failure.
std::vector<sample> sample_pieces(const QEBQZCurve &curve, double low, double high, double sag) {
    unsigned long corners = 0;
    if (FAILED(curve.GetNumberOfDiscontinuities(&corners)))
        return {};
    std::vector<sample> samples;
    // The extra turn has no corner of its own and runs up to `high`. Corners at 3 and 7 in the
    // range 0..10 give the pieces 0..3, 3..7 and 7..10.
    for (unsigned long index = 1; index <= corners + 1; ++index) {
        double piece_end = high;
        if (index <= corners &&
            FAILED(curve.GetDiscontinuityData(index, 0, &piece_end, nullptr, nullptr, nullptr)))
            return {};
        // Passes over corners outside the range or at its start: for 4..10, a corner at 3 fails
        // the first test and one at 12 the second. As `low` moves up with each piece, the corners
        // have to come in rising order.
        if (low < piece_end && piece_end <= high) {
            if (!in_host_context([&] { sample_smooth_piece(curve, low, piece_end, sag, samples); }))
                return {};
            low = piece_end;
        }
    }
    return samples;
}

/// Splits, once, each chord that strays from the curve by more than the sag at its middle.
std::vector<sample> split_stray_chords(const QEBQZCurve &curve, const std::vector<sample> &samples,
                                       double sag) {
    // Squares are compared because the stray is signed. The factor leaves room for rounding: with
    // a sag of 0.1, a stray of 0.1 is accepted and one of 0.101 is split.
    const double square_limit = 1.001 * sag * sag;
    // Needs at least one sample; GetDiscretisation has refused fewer than two by then.
    std::vector<sample> refined{samples.front()};
    for (std::size_t i = 1; i < samples.size(); ++i) {
        const sample &from = samples[i - 1], &to = samples[i];
        const double param = (from.param + to.param) / 2;
        const QEBQZMathPoint middle = curve.PointAt(param);
        // The cross product with a unit vector is the distance of the middle from the line through
        // the chord, with a sign for the side.
        const double stray = QEBQZMathDirection(to.point - from.point) ^ (middle - from.point);
        if (stray * stray > square_limit)
            refined.push_back({param, middle});
        refined.push_back(to);
    }
    return refined;
}

/// The parameter from which the search for the point nearest to `point` starts.
double nearest_start(const QEBQZCurve &curve, const curve_samples &samples, const QEBQZMathPoint &point) {
    double coordinates[2];
    point.GetCoord(coordinates);
    // The first sample stands when the point projects before the start of each chord, or when no
    // candidate is nearer.
    sample best{samples.param(0), samples.point(0)};
    for (int i = 1; i < samples.size(); ++i) {
        const QEBQZMathVector chord = samples.point(i) - samples.point(i - 1);
        const double advance = (point - samples.point(i - 1)) * chord;
        // The point projects at or before the start of this chord, so the chord offers no
        // candidate. A chord of no length ends here too, before the division by its square.
        if (advance <= QEBEpsilon)
            continue;
        sample candidate{samples.param(i), samples.point(i)};
        // For a chord from (0, 0) to (4, 0) and the point (1, 2), the advance is 4 and the ratio 4
        // / 16 = 0.25. Between the parameters 2 and 6, the default guess is then 3. From a ratio
        // of about 1 on, the candidate stays the end of the chord.
        if (const double ratio = advance / chord.SquareNorm(); ratio < 1 - QEBEpsilon) {
            const double range[2] = {samples.param(i - 1), samples.param(i)};
            curve.FindInitialization(range, ratio, coordinates, candidate.param);
            candidate.point = curve.PointAt(candidate.param);
        }
        // The candidate was moved from the chord onto the curve, so the distances compared are
        // those to the curve itself.
        if (point.SquareDistanceTo(candidate.point) < point.SquareDistanceTo(best.point))
            best = candidate;
    }
    return best.param;
}

/// The place of one (x, y) pair in an array that the caller may have left out.
double *pair_in(double *pairs, unsigned long index) { return pairs ? pairs + 2 * index : nullptr; }

HRESULT answer(unsigned long *output, unsigned long value) {
    if (!output)
        return E_INVALIDARG;
    *output = value;
    return S_OK;
}

} // namespace

QEBQZCurve::QEBQZCurve(const QEBQZObjectH &work_set) : QEBQZGeometry(work_set) {}

QEBQZCurve::~QEBQZCurve() = default;

// ==== Evaluation ====

void QEBQZCurve::EvalPoint(QEBQZMathPoint &point, const double &param) const { point = PointAt(param); }

HRESULT QEBQZCurve::GetPointAtParam(unsigned long count, const double *params, double *points) const {
    if (count == 0 || !params || !points)
        return E_INVALIDARG;
    for (unsigned long i = 0; i < count; ++i)
        ParametricEvaluator(params[i], pair_in(points, i), nullptr, nullptr, nullptr);
    return S_OK;
}

HRESULT QEBQZCurve::GetTangent(unsigned long count, const double *params, double *tangents) const {
    if (count == 0 || !params || !tangents)
        return E_INVALIDARG;
    for (unsigned long i = 0; i < count; ++i) {
        double *tangent = pair_in(tangents, i);
        ParametricEvaluator(params[i], nullptr, tangent, nullptr, nullptr);
        // The evaluator has already written the raw derivative into the caller's array, so one
        // that is too short to have a direction simply stays there.
        if (const QEBQZMathVector derivative(tangent); derivative.Norm() > QEBEpsilon)
            QEBQZMathDirection(derivative).GetCoord(tangent);
    }
    return S_OK;
}

HRESULT QEBQZCurve::GetCurvature(unsigned long count, const double *params, double *normals,
                                 double *curvatures) const {
    if (count == 0 || !params || (!normals && !curvatures))
        return E_INVALIDARG;
    for (unsigned long i = 0; i < count; ++i) {
        double first[2], second[2];
        ParametricEvaluator(params[i], nullptr, first, second, nullptr);
        const QEBQZMathVector velocity(first);
        const double speed = velocity.Norm();
        const double speed_cube = speed * speed * speed;
        // Positive where the curve turns left, negative where it turns right, 0 where it is
        // straight.
        const double turn = velocity ^ QEBQZMathVector(second);
        if (curvatures)
            curvatures[i] = std::abs(turn) / (speed_cube == 0 ? 1 : speed_cube);
        // Brings the normal to unit length and flips it for a right turn, so that it points to the
        // inside of the bend. A straight stretch keeps the unflipped side; a point with
        // practically no speed gets a zero vector.
        const double scale = speed <= QEBEpsilon ? 0 : (turn >= 0 ? 1 : -1) / speed;
        write_optional(pair_in(normals, i), scale * velocity.Normal());
    }
    return S_OK;
}

HRESULT QEBQZCurve::GetDerivatives(unsigned long count, const double *params, double *first, double *second,
                                   double *third) const {
    if (count == 0 || !params || (!first && !second && !third))
        return E_INVALIDARG;
    for (unsigned long i = 0; i < count; ++i)
        ParametricEvaluator(params[i], nullptr, pair_in(first, i), pair_in(second, i), pair_in(third, i));
    return S_OK;
}

// ==== From points to parameters ====

double QEBQZCurve::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    param = 0;
    double distance = 0;
    curve_samples samples;
    if (SUCCEEDED(samples.take_coarse(*this)) && samples.size() >= 2) {
        // The guess is made with the support's evaluator, while the search that follows keeps to
        // the range of this curve.
        const double start = nearest_start(*GetSupport().Get(), samples, point);
        _ComputeDistance(point, start, param, distance, STOP_WHEN_NO_BETTER);
    }
    return distance;
}

HRESULT QEBQZCurve::_ComputeDistance(const QEBQZMathPoint &point, double start, double &param,
                                     double &distance, int stop) const {
    const auto range = search_range::of(*this);
    if (!range)
        return E_FAIL;
    const double low = range->low(), high = range->high();
    double found = start;
    if (FAILED(QEBQZPointDistanceFunction(point, this, stop).Solve(&start, &low, &high, &found)))
        return E_FAIL;
    param = range->brought_back(found);
    // Measured again at the final parameter, so that the distance and `param` describe the same
    // point.
    distance = distance_from_square(point.SquareDistanceTo(PointAt(param)));
    return S_OK;
}

HRESULT QEBQZCurve::GetParamAtPoint(unsigned long count, const double *points, const double *initial,
                                    double *distances, double *params, unsigned long *flags) const {
    if (count == 0 || !points || !params)
        return E_INVALIDARG;
    // Without initial parameters the support is asked, so a foot may lie beyond the limits of a
    // bounded curve. With them, the search runs on this curve.
    const QEBQZCurveH support = GetSupport();
    for (unsigned long i = 0; i < count; ++i) {
        const QEBQZMathPoint point(points + 2 * i);
        double distance = 0;
        if (!initial)
            distance = support->EvalDistance(point, params[i]);
        else if (FAILED(_ComputeDistance(point, initial[i], params[i], distance, STOP_WHEN_SETTLED)))
            return E_FAIL;
        if (distances)
            distances[i] = distance;
        if (flags)
            flags[i] = 0;
    }
    return S_OK;
}

HRESULT QEBQZCurve::FindInitialization(const double *range, double ratio, const double *,
                                       double &param) const {
    if (!range)
        return E_INVALIDARG;
    // Linear in the ratio, which suits a curve of nearly steady speed between the two samples. The
    // point itself is not used here, but an override gets it.
    param = range[0] + (range[1] - range[0]) * ratio;
    return S_OK;
}

// ==== Extent ====

QEBQZCurveH QEBQZCurve::GetSupport() const { return this; }

HRESULT QEBQZCurve::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_INVALIDARG;
    *high = QEBQZTolerance::GetInfinite();
    *low = -*high;
    return S_OK;
}

QEBQZMathBox QEBQZCurve::GetBoundingBox() const {
    double low = 0, high = 0;
    GetParamExtents(&low, &high);
    return GetBoundingBox_par(low, high);
}

HRESULT QEBQZCurve::GetRangeBox(double low[2], double high[2]) const {
    if (!low || !high)
        return E_INVALIDARG;
    const QEBQZMathBox box = GetBoundingBox();
    // Starting from one corner and adding the other puts the lower value first in both
    // coordinates, whichever way round the box holds its corners.
    QEBQZMathBox ordered(box.GetLow(), box.GetLow());
    ordered.AddInside(box.GetHigh());
    ordered.GetExtremities(low[0], high[0], low[1], high[1]);
    return S_OK;
}

int QEBQZCurve::IsClosed() const {
    double low = 0, high = 0;
    // Goes by the positions of the two limits, not by the period, and answers 0 when there are no
    // extents.
    return SUCCEEDED(GetParamExtents(&low, &high)) &&
           PointAt(low).SquareDistanceTo(PointAt(high)) < QEBQZTolerance::GetResolution2();
}

int QEBQZCurve::IsPeriodic() const { return 0; }

double QEBQZCurve::GetPeriod() const { return 0; }

int QEBQZCurve::PeriodicCurve(const double &start, const double &end, const double &period, double &low,
                              double &high) {
    const double from = within_period(start, period), to = within_period(end, period);
    const double tolerance = QEBQZTolerance::GetAngle(0);
    const double apart = std::abs(to - from);
    // Two places just either side of the period's seam are nearly a whole period apart and yet
    // coincide, hence the upper bound.
    const bool are_distinct = tolerance <= apart && apart <= period - tolerance;
    low = from;
    if (are_distinct)
        high = from > to ? to + period : to;
    else
        high = from + period;
    return are_distinct;
}

// ==== Length ====

HRESULT QEBQZCurve::GetParamAtLength(double, double, double *param) const {
    if (param)
        *param = 0;
    return E_NOTIMPL;
}

HRESULT QEBQZCurve::GetLengthAtParam(double, double, double *length) const {
    if (length)
        *length = 0;
    // This refusal also makes the default GetDiscretisation answer E_INVALIDARG.
    return E_NOTIMPL;
}

HRESULT QEBQZCurve::GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                                      double **params, double **points) const {
    // Written as a negated comparison so that a sag that is not a number is refused as well; the
    // length below is tested the same way.
    if (!curve_samples::prepare_outputs(count, params, points) || !(sag >= least_sampled_length))
        return E_INVALIDARG;
    if (double length = 0;
        FAILED(GetLengthAtParam(from, to, &length)) || !(std::abs(length) >= least_sampled_length))
        return E_INVALIDARG;

    // The pieces are walked upwards, so the range is sampled in rising order and turned round
    // afterwards when `to` lies below `from`.
    std::vector<sample> samples = sample_pieces(*this, std::min(from, to), std::max(from, to), sag);
    if (samples.size() < 2)
        return E_FAIL;
    samples = split_stray_chords(*this, samples, sag);
    if (to < from)
        std::ranges::reverse(samples);

    curve_samples result(static_cast<int>(samples.size()));
    for (int i = 0; i < result.size(); ++i)
        result.set(i, samples[i].param, samples[i].point);
    // The arrays pass to the caller here, as the last step, so nothing may read `result` after it.
    std::move(result).hand_over(*count, params, points);
    return S_OK;
}

// ==== Smoothness ====

HRESULT QEBQZCurve::GetContinuity(unsigned long *continuity) const {
    constexpr unsigned long continuous_derivatives = 2;
    return answer(continuity, continuous_derivatives);
}

HRESULT QEBQZCurve::GetParamAnomaly(double anomaly[2], unsigned char *flag) const {
    if (!anomaly)
        return E_INVALIDARG;
    // The virtual call lets a periodic curve report its period by overriding GetPeriod alone.
    anomaly[0] = GetPeriod();
    anomaly[1] = 0;
    if (flag)
        *flag = 0;
    return S_OK;
}

HRESULT QEBQZCurve::GetGeometryForm(unsigned long *form) const {
    constexpr unsigned long curve_form = 1;
    return answer(form, curve_form);
}

// Agrees with GetDiscontinuityData, which refuses every index; sample_pieces then takes the whole
// range as one piece.
HRESULT QEBQZCurve::GetNumberOfDiscontinuities(unsigned long *count) const { return answer(count, 0); }

HRESULT QEBQZCurve::GetDiscontinuityData(unsigned long, int, double *, double *, double *, double *) const {
    return E_INVALIDARG;
}

// ==== The model and the host ====

HRESULT QEBQZCurve::GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const {
    // Cleared before the first test, so that a refused plane does not leave the caller with an old
    // pointer.
    body = nullptr;
    if (!is_usable(plane))
        return E_INVALIDARG;
    QEBGeometry *curve = nullptr;
    return FAILED(GetResultGeometry(plane, curve))
               ? E_FAIL
               : wire_of_temporaries(*plane, {curve}, IsClosed(), body, freeze);
}

double QEBQZCurve::_GetTolAngle() const {
    const QEBQZModelH model = GetModel();
    return model.IsNull() ? QEBQZTolerance::GetAngle(0) : model->GetTolAngle();
}
