/*
 * Lets the host's algorithms work on a sketch curve over a window of its parameter. `host_view`
 * goes down to the unbounded carrier and takes the host curve under it where that serves;
 * otherwise it builds an adapter that forwards to the sketch curve's evaluator. The adapter finds
 * the joints once, when it is made, and cuts the window there into arcs numbered from 1. It refers
 * to the carrier without owning it, so the curve must outlive the view.
 */
#include "model/host_view.h"

#include "model/QEBQZCCV.h"
#include "model/QEBQZPCurve.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// The parameters strictly within `window` at which the curve is not smooth, between the window's ends.
std::vector<double> joints_within(const QEBQZCurve &curve, QEBCrvLimits window) {
    unsigned long count = 0;
    host_require(SUCCEEDED(curve.GetNumberOfDiscontinuities(&count)), "the curve has no shape");
    const double period = count > 0 && curve.IsPeriodic() ? curve.GetPeriod() : 0.0;
    std::vector<double> joints{window.low, window.high};
    for (unsigned long index = 1; index <= count; ++index) {
        double joint = 0.0;
        curve.GetDiscontinuityData(index, 0, &joint, nullptr, nullptr, nullptr);
        // The window may lie across the seam of a periodic curve. With period 10, a joint at 9 and
        // a window from -2 to 3, the repeat at -1 is the one kept. Without a period the three
        // repeats are equal, and `unique` below leaves one.
        for (const double repeat : {joint - period, joint, joint + period})
            if (window.low < repeat && repeat < window.high)
                joints.push_back(repeat);
    }
    std::ranges::sort(joints);
    // The window's ends stay out of `unique`, so even a window of no width keeps two entries, and
    // with them one arc.
    joints.erase(std::unique(joints.begin() + 1, joints.end() - 1), joints.end() - 1);
    return joints;
}

class sketch_curve_adapter : public QEBIForeignPCurve {
public:
    sketch_curve_adapter(const QEBQZCurve &curve, QEBCrvLimits window)
        : QEBIForeignPCurve(window), curve_(curve), joints_(joints_within(curve, window)),
          is_polyline_(curve.IsKindOf(QEBQZPolyline_Type)) {}

    QEBCrvEvaluation EvalOnArc(int arc, double t) const override {
        // At a joint the parameter alone does not say which side is meant.
        if (joints_.size() > 2 || is_polyline_) {
            // A polyline is clamped even when it has one arc, because a corner exactly at an end
            // of the window is not among the joints. The margin grows with the parameter so that
            // rounding does not swallow it: for an arc from 0 to 8 it is about 7e-15.
            const auto [low, high] = GetArcLimits(arc);
            const double margin =
                4 * std::numeric_limits<double>::epsilon() * std::max(std::abs(low), std::abs(high));
            t = std::max(std::min(t, high - margin), low + margin);
        }
        // The evaluator's status is not tested. NaN left in the point or first derivative shows
        // that nothing was written, while missing higher derivatives count as zero.
        constexpr double unanswered = std::numeric_limits<double>::quiet_NaN();
        double point[2] = {unanswered, unanswered}, first[2] = {unanswered, unanswered}, second[2] = {},
               third[2] = {};
        curve_.ParametricEvaluator(t, point, first, second, third);
        return {{point[0], point[1]}, {first[0], first[1]}, {second[0], second[1]}, {third[0], third[1]}};
    }

    QEBCrvLimits GetMaxLimits() const override { return GetLimits(); }
    // Searching only between the window's ends keeps the result a valid arc number for a `t`
    // outside it. With joints 0, 3, 8, a `t` of 3 gives arc 2 here and arc 1 from `GetArcBefore`.
    int GetArcAfter(double t) const override {
        return static_cast<int>(std::upper_bound(joints_.begin() + 1, joints_.end() - 1, t) -
                                joints_.begin());
    }
    int GetArcBefore(double t) const override {
        return static_cast<int>(std::lower_bound(joints_.begin() + 1, joints_.end() - 1, t) -
                                joints_.begin());
    }
    QEBCrvLimits GetArcLimits(int arc) const override {
        return {joints_[static_cast<std::size_t>(arc - 1)], joints_[static_cast<std::size_t>(arc)]};
    }
    int GetLeastPieces(int arc) const override {
        return is_polyline_ || curve_.IsKindOf(QEBQZLine_Type) ? 1 : QEBIForeignPCurve::GetLeastPieces(arc);
    }

    void Transform(const QEBMathTransformation2D &) override { throw QEBError("a view cannot be moved"); }
    std::unique_ptr<QEBPCurve> Clone() const override { return nullptr; }

private:
    const QEBQZCurve &curve_;
    std::vector<double> joints_;
    bool is_polyline_;
};

/// The host curve that a curve stands on, if it does.
const QEBPCurve *host_curve_of(const QEBQZCurve &carrier) {
    if (carrier.IsKindOf(QEBQZPCurve_Type))
        return static_cast<const QEBQZPCurve &>(carrier).GetHostCurve();
    const QEBFrFNurbsMultiForm *form = carrier.IsKindOf(QEBQZCCV_Type)
                                           ? static_cast<const QEBQZCCV &>(carrier).GetNurbsMultiForm()
                                           : nullptr;
    return form ? &form->GetCurve() : nullptr;
}

} // namespace

const QEBQZCurve &carrier_of(const QEBQZCurve &curve) {
    const QEBQZCurve *carrier = &curve;
    while (carrier->IsKindOf(QEBQZCurveBd_Type))
        carrier = carrier->GetSupport().Get();
    return *carrier;
}

std::optional<QEBCrvLimits> extents_of(const QEBQZCurve &curve) {
    QEBCrvLimits extents;
    // An infinite or NaN end spoils the difference, so one test covers both ends. Equal ends pass
    // as a range of no length.
    if (FAILED(curve.GetParamExtents(&extents.low, &extents.high)) ||
        !std::isfinite(extents.high - extents.low) || extents.high < extents.low)
        return std::nullopt;
    return extents;
}

host_view::host_view(const QEBQZCurve &curve, QEBCrvLimits window) : range_{nullptr, window} {
    const QEBQZCurve &carrier = carrier_of(curve);
    range_.curve = host_curve_of(carrier);
    // A form does not go on across its seam by itself.
    if (range_.curve && carrier.IsKindOf(QEBQZCCV_Type) &&
        (window.low < range_.curve->GetLimits().low || window.high > range_.curve->GetLimits().high))
        range_.curve = nullptr;
    if (!range_.curve) {
        adapter_ = std::make_unique<sketch_curve_adapter>(carrier, window);
        // `range_` borrows the adapter that `adapter_` owns. It is on the heap, so the pointer
        // stays good when the view is moved.
        range_.curve = adapter_.get();
    }
}

} // namespace sketch_solver
