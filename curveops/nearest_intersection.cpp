/*
 * Finds the intersection of two curves' supports that is nearest to a picked point and returns its
 * parameter on both. Isolated points compete by their squared distance from the pick, and a common
 * stretch competes with its own nearest place. Two lines that share a stretch are answered
 * separately, by each curve's own distance evaluation.
 */
#include "curveops/all_intersections.h"
#include "curveops/intersections.h"

#include <algorithm>

using namespace sketch_solver;

namespace {

/// The place of a common stretch that is nearest to `picked`, on both curves.
param_pair nearest_of_stretch(const curve_window &first, const curve_window &second,
                              const intersection &stretch, const QEBQZMathPoint &picked) {
    // The foot counts only within the stretch, whose first parameter must not fall from start to
    // end; the caller has checked that there is an end. The second parameter comes from the foot's
    // point, since the two curves may be parametrised differently.
    if (const curve_foot foot = foot_on(first.curve, picked);
        stretch.start[0] <= foot.param && foot.param <= (*stretch.end)[0])
        return {foot.param, foot_on(second.curve, foot.point).param};
    // Outside the stretch the nearer end wins, and the start on a tie.
    return std::ranges::min({stretch.start, *stretch.end}, {}, [&](const param_pair &end) {
        return picked.SquareDistanceTo(first.carrier.PointAt(end[0]));
    });
}

} // namespace

HRESULT EvalIntersection(const QEBQZCurveH &first, const QEBQZCurveH &second, const QEBQZMathPoint &picked,
                         double &param1, double &param2) {
    if (!are_two_curves(first, second) || !is_finite(picked))
        return E_INVALIDARG;
    const auto window1 = support_window_of(*first.Get()), window2 = support_window_of(*second.Get());
    // A curve without a support window ends in the same E_FAIL as a failed intersection.
    const auto found = window1 && window2 ? all_intersections(*window1, *window2, {}) : std::nullopt;
    if (!found)
        return E_FAIL;

    // Of one line, each curve answers with its own nearest point.
    if (!found->empty() && found->front().end && window1->curve.IsKindOf(QEBQZLine_Type) &&
        window2->curve.IsKindOf(QEBQZLine_Type)) {
        first->EvalDistance(picked, param1);
        second->EvalDistance(picked, param2);
        return S_OK;
    }
    // Stays at this value when nothing is found, which gives S_FALSE and leaves both parameters
    // untouched.
    double least = QEBdoubleMax;
    for (const intersection &candidate : *found) {
        const param_pair place =
            candidate.end ? nearest_of_stretch(*window1, *window2, candidate, picked) : candidate.start;
        // Among equals the earlier candidate stays: squares of 9, 4 and 4 select the second.
        if (const double square = picked.SquareDistanceTo(window1->carrier.PointAt(place[0]));
            square < least) {
            least = square;
            param1 = place[0];
            param2 = place[1];
        }
    }
    return least < QEBdoubleMax ? S_OK : S_FALSE;
}
