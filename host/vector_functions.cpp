/*
 * Samples a vectorial function so that the chords between neighbouring samples follow it within a
 * given sag, and stores points of any dimension in one flat array. Sampling walks from the low end
 * to the high one, halving a chord until it passes the test or would become too short. The chord
 * test reuses its vectors from call to call, so its steps depend on what the earlier ones left in
 * them.
 */
#include "host/vector_functions.h"

#include "host/errors.h"

#include <algorithm>
#include <cassert>
#include <cmath>
#include <numeric>

namespace {

constexpr int MOST_SAMPLES = 1'000'000;

using coordinates = std::vector<double>;

double dot(const coordinates &left, const coordinates &right) {
    return std::inner_product(left.begin(), left.end(), right.begin(), 0.0);
}

/// Judges chords of one function. It keeps its vectors, so that judging allocates nothing.
class chord_test {
public:
    // `chord_` and `offset_` are copied from `start_` to get their size, so `start_` must stay
    // declared before them.
    chord_test(const QEBMathVectorialFunctionX &function, int dimension, double sag)
        : function_(function), sag_(sag), start_(static_cast<std::size_t>(dimension)), chord_(start_),
          offset_(start_) {}

    // Works relative to the point at `from`: `start_` is filled first, then `chord_`, and both
    // must stay as they are until the last probe. `offset_` is overwritten by each probe.
    bool stays_within_sag(double from, double to) {
        function_.Eval(from, start_.data());
        evaluate_from_start(to, chord_);

        // The probes can miss the peak between them, so they must stay a little below the sag.
        constexpr int STEPS = 8;
        // The ends lie on the chord by definition, so only the seven places between them are
        // probed.
        for (int step = 1; step < STEPS; ++step) {
            evaluate_from_start(std::lerp(from, to, double(step) / STEPS), offset_);
            // With a sag of 0.1, a probe may stray by 0.095 at most.
            if (offset_is_beyond(0.95 * sag_))
                return false;
        }

        // A function that leaves the chord steeply can do much between an end and the next probe.
        for (const double end : {from, to}) {
            function_.EvalFirstDeriv(end, offset_.data());
            // The step points inwards from either end: on a chord from 0 to 8 it is 1 at the low
            // end and -1 at the high one. The tangent followed over that step gives the point to
            // judge.
            const double step = (end == from ? to - from : from - to) / STEPS;
            for (std::size_t i = 0; i < offset_.size(); ++i)
                offset_[i] = (end == from ? 0.0 : chord_[i]) + step * offset_[i];
            if (offset_is_beyond(sag_))
                return false;
        }
        return true;
    }

private:
    void evaluate_from_start(double t, coordinates &result) const {
        function_.Eval(t, result.data());
        for (std::size_t i = 0; i < result.size(); ++i)
            result[i] -= start_[i];
    }

    /// Whether the point at `offset_` from the start lies further than `distance` from the chord.
    bool offset_is_beyond(double distance) {
        const double chord_squared = dot(chord_, chord_);
        // Clamping measures to the chord itself and not to the line through it, so running past an
        // end counts as straying. When both ends coincide, the distance is taken from the start.
        const double along =
            chord_squared > 0.0 ? std::clamp(dot(offset_, chord_) / chord_squared, 0.0, 1.0) : 0.0;
        for (std::size_t i = 0; i < offset_.size(); ++i)
            offset_[i] -= along * chord_[i];
        const double squared = dot(offset_, offset_);
        // A value that is not a number would compare as not beyond, and the chord would pass.
        if (!std::isfinite(squared))
            throw QEBError("the function is not finite");
        return squared > distance * distance;
    }

    const QEBMathVectorialFunctionX &function_;
    double sag_;
    coordinates start_;
    coordinates chord_;
    coordinates offset_;
};

} // namespace

QEBMathSetOfPointsND::QEBMathSetOfPointsND(int dimension, int capacity) : _dimension(dimension) {
    assert(dimension > 0 && capacity >= 0);
    _coordinates.reserve(static_cast<std::size_t>(dimension) * static_cast<std::size_t>(capacity));
}

const double *QEBMathSetOfPointsND::GetPoint(int index) const {
    assert(index >= 0 && index < GetNumberOfPoints());
    return _coordinates.data() + index * _dimension;
}

// `point` must hold as many values as the dimension and must not lie in this set, whose storage
// may move as it grows.
void QEBMathSetOfPointsND::AddPoint(const double *point) {
    _coordinates.insert(_coordinates.end(), point, point + _dimension);
}

void QEBMathSetOfPointsND::ReplacePoint(int index, const double *point) {
    assert(index >= 0 && index < GetNumberOfPoints());
    std::copy_n(point, _dimension, _coordinates.begin() + index * _dimension);
}

// Starting from `first` lets a caller leave out leading points, such as one both sets share. If
// `first` is not below the number of points, nothing is added.
void QEBMathSetOfPointsND::AddSet(const QEBMathSetOfPointsND &other, int first) {
    assert(&other != this && other._dimension == _dimension);
    for (int index = first; index < other.GetNumberOfPoints(); ++index)
        AddPoint(other.GetPoint(index));
}

void QEBMathVectorialFunctionX::Sample(double low, double high, const QEBMathAttrRepartition &repartition,
                                       QEBMathSetOfPointsND &parameters, QEBMathSetOfPointsND &points) const {
    assert(parameters.GetDimension() == 1 && points.GetDimension() == _dimension);
    // The difference is infinite or not a number when either limit is, so one test covers both.
    if (!std::isfinite(high - low) || low >= high)
        throw QEBError("there is nothing to sample");
    parameters.Reset();
    points.Reset();

    coordinates value(static_cast<std::size_t>(_dimension));
    const auto add_sample = [&](double t) {
        // The limit is tested before evaluating, so the sample after the millionth raises the
        // error.
        if (parameters.GetNumberOfPoints() == MOST_SAMPLES)
            throw QEBError("too many samples");
        Eval(t, value.data());
        parameters.AddPoint(&t);
        points.AddPoint(value.data());
    };

    // The way still to go is a stack of ends, the nearest on top. A chord that strays is halved.
    chord_test chords(*this, _dimension, repartition.sag);
    std::vector<double> ends{high};
    double reached = low;
    add_sample(low);
    while (!ends.empty()) {
        const double end = ends.back();
        const double middle = reached + (end - reached) / 2;
        // Between neighbouring doubles the middle falls on an end, and halving would never finish.
        // The last condition keeps halves from getting shorter than the minimum step: with a step
        // of 1, a chord of 1.5 stays whole.
        const bool can_halve =
            reached < middle && middle < end && middle - reached >= repartition.minimum_step;
        // A chord that strays but cannot be halved is accepted as it is. Going from 0 to 8, if the
        // first two chords stray, 4 and then 2 are pushed; once 2 is reached, the chord from 2 to
        // 4 is next, so parameters come out in rising order.
        if (!chords.stays_within_sag(reached, end) && can_halve) {
            ends.push_back(middle);
        } else {
            add_sample(end);
            reached = end;
            ends.pop_back();
        }
    }
}
