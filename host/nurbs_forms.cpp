/*
 * Turns curves into chains of quintic Bezier arcs, and cuts, joins, reverses and reparametrises
 * such chains. Splines are taken over arc by arc, while other curves are fitted by halving until
 * each arc is near enough. Fitting, cutting and joining collect their result in an `arc_chain`,
 * which grows only at its end and is emptied by `finish`. The operations that change a form build
 * the new one completely before assigning it, so an error on the way leaves the old form as it
 * was.
 */
#include "host/nurbs_forms.h"

#include "host/curve_pieces.h"

using namespace sketch_solver;

namespace {

/// How far within the tolerance a fit stays.
constexpr double FIT_MARGIN = 1e-4;
// Bounds the depth: no arc is shorter than the fitted interval divided by 2 to the power 24.
constexpr int MOST_FIT_HALVINGS = 24;
constexpr std::size_t MOST_FITTED_ARCS = 100'000;
/// The derivatives of a shorter arc are mostly rounding.
constexpr double SHORTEST_ARC = 1e-7;

// De Casteljau's scheme: each pass blends neighbours and leaves one point fewer, from six down to
// one. The points are passed by value because the passes overwrite them.
QEBSurParam point_on(QEBQuinticArc points, double fraction) {
    for (std::size_t count = points.size(); count > 1; --count)
        for (std::size_t i = 0; i + 1 < count; ++i)
            points[i] = points[i] * (1.0 - fraction) + points[i + 1] * fraction;
    return points[0];
}

/// Gathers the arcs of a form.
class arc_chain {
public:
    explicit arc_chain(double first_knot) : knots_{first_knot} {}

    double last_knot() const { return knots_.back(); }
    // Arc and knot are added together, so there is always one knot more than there are arcs.
    void append(const QEBQuinticArc &arc, double end_knot) {
        arcs_.push_back(arc);
        knots_.push_back(end_knot);
    }

    /// Goes on from the last knot to `high`.
    template <class Function>
    void fit(const Function &function, double high, double tolerance) {
        // A tolerance of 0.001 allows the fit a deviation of 1e-7.
        halve_until_near(function, function(last_knot()), function(high), high, tolerance * FIT_MARGIN,
                         MOST_FIT_HALVINGS);
    }

    /// Carries the start of `arc` to the end of the chain; its derivatives there stay.
    void close_gap_to(QEBQuinticArc &arc, double tolerance) const {
        // The first arc of a chain has nothing to meet.
        if (arcs_.empty())
            return;
        const QEBMathVector2D gap = arcs_.back().back() - arc.front();
        host_require(gap.Norm() <= tolerance, "the forms do not meet");
        // The first three points alone determine the place and the first two derivatives at the
        // start. Moving them by the same gap keeps those derivatives, and the last three points
        // keep the end of the arc unchanged.
        for (std::size_t i = 0; i < arc.size() / 2; ++i)
            arc[i] = arc[i] + gap;
    }

    QEBFrFNurbsMultiForm finish() && { return {std::move(knots_), std::move(arcs_)}; }

private:
    // Tries one arc from the last knot to `high`, and on failure does the same for each half. Both
    // halves share the evaluation at the middle, so their arcs meet there in place and in two
    // derivatives.
    template <class Function>
    void halve_until_near(const Function &function, const QEBCrvEvaluation &start,
                          const QEBCrvEvaluation &end, double high, double allowed, int halvings_left) {
        const double low = last_knot(), middle = std::midpoint(low, high);
        const QEBQuinticArc arc = QEBHermiteArc(start, end, high - low);
        // Lets a very small tolerance still be met far from the origin: ends at distance 1000 add
        // 2e-11.
        const double rounding = 1e-14 * (start.point.Norm() + end.point.Norm());
        const auto is_near = [&](QEBSurParam wanted, double fraction) {
            // NaN would fail the comparison at every level and halve on to the limit; this raises
            // the error at once.
            return checked_finite((point_on(arc, fraction) - wanted).Norm()) <= allowed + rounding;
        };
        const auto is_near_at = [&](double fraction) {
            return is_near(function(std::lerp(low, high, fraction)).point, fraction);
        };
        const QEBCrvEvaluation halfway = function(middle);
        // The middle is tested first, as its value is needed for the halves anyway; the quarters
        // are evaluated only if it passes.
        if (is_near(halfway.point, 0.5) && is_near_at(0.25) && is_near_at(0.75))
            return append(arc, high);

        host_require(halvings_left > 0 && arcs_.size() < MOST_FITTED_ARCS, "the curve cannot be fitted");
        // The left half must come first: its appended arcs bring the last knot to `middle`, where
        // the right half begins.
        halve_until_near(function, start, halfway, middle, allowed, halvings_left - 1);
        halve_until_near(function, halfway, end, high, allowed, halvings_left - 1);
    }

    std::vector<double> knots_;
    std::vector<QEBQuinticArc> arcs_;
};

/// The arcs of a range, without a sliver at either end.
std::vector<arc_part> substantial_arcs(const QEBCurveRange &range) {
    std::vector<arc_part> parts = arcs_of(range);
    // Length is estimated as duration times the speed at the middle. The size is read at each
    // call, so the last remaining arc is kept however short it is.
    const auto is_sliver = [&](const arc_part &part) {
        const auto [low, high] = part.limits;
        return parts.size() > 1 &&
               (high - low) * part.curve->EvalOnArc(part.arc, std::midpoint(low, high)).first.Norm() <
                   SHORTEST_ARC;
    };
    if (is_sliver(parts.back()))
        parts.pop_back();
    if (is_sliver(parts.front()))
        parts.erase(parts.begin());
    return parts;
}

/// Exact, since a quintic arc is fixed by its ends.
QEBFrFNurbsMultiForm part_of_spline(const QEBPSpline &spline, QEBCrvLimits limits) {
    const std::vector<arc_part> parts = substantial_arcs({&spline, limits});
    arc_chain chain(parts.front().limits.low);
    for (const auto &[curve, arc, part] : parts) {
        const QEBCrvLimits whole = spline.GetArcLimits(arc);
        // An arc that is wanted whole keeps its control points unchanged; only a cut one is
        // rebuilt from its values at the two cuts. Arcs are numbered from one, hence the index
        // less one.
        if (part.low == whole.low && part.high == whole.high)
            chain.append(spline.GetArcs()[static_cast<std::size_t>(arc - 1)], part.high);
        else
            chain.append(QEBHermiteArc(spline.EvalOnArc(arc, part.low), spline.EvalOnArc(arc, part.high),
                                       part.high - part.low),
                         part.high);
    }
    return std::move(chain).finish();
}

// Needs an arc that has a successor. The jumps in the derivatives are turned into lengths by the
// longer of the two durations: a jump of 0.01 in the first derivative, with durations 0.1 and 0.5,
// counts as 0.005.
bool is_smooth_after(const QEBPSpline &spline, int arc, double tolerance) {
    const QEBCrvLimits before = spline.GetArcLimits(arc), after = spline.GetArcLimits(arc + 1);
    const QEBCrvEvaluation left = spline.EvalOnArc(arc, before.high),
                           right = spline.EvalOnArc(arc + 1, after.low);
    const double duration = std::max(before.high - before.low, after.high - after.low);
    return (right.first - left.first).Norm() * duration <= tolerance &&
           (right.second - left.second).Norm() * duration * duration / 2 <= tolerance;
}

} // namespace

QEBFrFNurbsMultiForm::QEBFrFNurbsMultiForm(std::vector<double> knots, std::vector<QEBQuinticArc> arcs)
    : _curve(std::make_unique<QEBPNurbs>(std::move(knots), std::move(arcs))) {}

QEBFrFNurbsMultiForm::QEBFrFNurbsMultiForm(const QEBFrFNurbsMultiForm &other)
    : _curve(std::make_unique<QEBPNurbs>(*other._curve)) {}

// The other form is left without a curve, and may then only be assigned to or destroyed.
QEBFrFNurbsMultiForm::QEBFrFNurbsMultiForm(QEBFrFNurbsMultiForm &&) noexcept = default;

QEBFrFNurbsMultiForm &QEBFrFNurbsMultiForm::operator=(QEBFrFNurbsMultiForm &&) noexcept = default;

QEBFrFNurbsMultiForm::~QEBFrFNurbsMultiForm() = default;

QEBFrFNurbsMultiForm QEBFrFNurbsMultiForm::Fit(const std::function<QEBCrvEvaluation(double)> &function,
                                               QEBCrvLimits limits, double tolerance) {
    arc_chain chain(limits.low);
    chain.fit(function, limits.high, tolerance);
    return std::move(chain).finish();
}

QEBFrFNurbsMultiForm QEBFrFNurbsMultiForm::Fit(const QEBCurveRange &range, double tolerance) {
    if (const auto *spline = dynamic_cast<const QEBPSpline *>(range.curve))
        return part_of_spline(*spline, range.limits);
    const std::vector<arc_part> parts = substantial_arcs(range);
    arc_chain chain(parts.front().limits.low);
    // Each arc is fitted by itself and evaluated on its own side of a join, so no fitted arc has
    // to span a break in the derivatives.
    for (const arc_part &part : parts)
        chain.fit([&](double t) { return part.curve->EvalOnArc(part.arc, t); }, part.limits.high, tolerance);
    return std::move(chain).finish();
}

QEBFrFNurbsMultiForm QEBFrFNurbsMultiForm::Concatenate(std::span<const QEBFrFNurbsMultiForm> forms,
                                                       double tolerance) {
    host_require(!forms.empty(), "there is nothing to join");
    arc_chain chain(forms.front().GetMaxExtremities().low);
    for (const QEBFrFNurbsMultiForm &form : forms) {
        const std::vector<double> &knots = form._curve->GetKnots();
        // Later forms follow on without a break in the parameter: if the chain ends at 5, a form
        // over 2 to 4 is shifted by 3 and runs from 5 to 7.
        const double shift = chain.last_knot() - knots.front();
        std::vector<QEBQuinticArc> arcs = form._curve->GetArcs();
        chain.close_gap_to(arcs.front(), tolerance);
        for (std::size_t i = 0; i < arcs.size(); ++i)
            chain.append(arcs[i], knots[i + 1] + shift);
    }
    return std::move(chain).finish();
}

void QEBFrFNurbsMultiForm::ActiveSplit(QEBCrvLimits limits) {
    // Limits that reach beyond the form are drawn in to its ends.
    const QEBCrvLimits whole = GetMaxExtremities();
    *this = part_of_spline(*_curve, {std::max(limits.low, whole.low), std::min(limits.high, whole.high)});
}

void QEBFrFNurbsMultiForm::Invert() {
    const auto [low, high] = GetMaxExtremities();
    std::vector<double> knots(_curve->GetKnots().rbegin(), _curve->GetKnots().rend());
    // Mirrors the knots so that they rise again within the same limits: 0, 1, 4 become 0, 3, 4.
    for (double &knot : knots)
        knot = low + (high - knot);
    std::vector<QEBQuinticArc> arcs(_curve->GetArcs().rbegin(), _curve->GetArcs().rend());
    // The order of the arcs is already reversed; each must also run backwards, or neighbours would
    // not meet.
    for (QEBQuinticArc &arc : arcs)
        std::ranges::reverse(arc);
    *this = {std::move(knots), std::move(arcs)};
}

void QEBFrFNurbsMultiForm::ChangeParametricSpace(QEBCrvLimits limits) {
    const auto [low, high] = GetMaxExtremities();
    std::vector<double> knots = _curve->GetKnots();
    // Keeps the proportions: knots 0, 1, 4 carried to the limits 10 and 18 become 10, 12, 18. The
    // control points stay, so the shape does too.
    for (double &knot : knots)
        knot = std::lerp(limits.low, limits.high, (knot - low) / (high - low));
    *this = {std::move(knots), _curve->GetArcs()};
}

std::vector<QEBPNurbs> QEBFrFNurbsMultiForm::ConvertToC2PNurbs(double tolerance) const {
    const auto knots = _curve->GetKnots().begin();
    const auto arcs = _curve->GetArcs().begin();
    std::vector<QEBPNurbs> curves;
    int done = 0;
    for (int arc = 1; arc <= _curve->GetNumberOfArcs(); ++arc) {
        // The last arc has no successor to compare with and always closes a curve.
        if (arc < _curve->GetNumberOfArcs() && is_smooth_after(*_curve, arc, tolerance))
            continue;
        // Takes the arcs since the last break with one knot more, so the knot at a break belongs
        // to both curves. With four arcs and a break after the second, knots 0 to 2 and 2 to 4 are
        // copied.
        curves.emplace_back(std::vector(knots + done, knots + arc + 1), std::vector(arcs + done, arcs + arc));
        done = arc;
    }
    return curves;
}
