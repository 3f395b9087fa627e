/*
 * Intersects a window with another window or a host curve by handing ranges of both to
 * `meetings_of`. The two entry points differ only in how they make the second range;
 * `intersections_with` does the rest and keeps just the parameters of each meeting.
 */
#include "curveops/body_intersections.h"

#include "host/curve_meetings.h"

#include <algorithm>

namespace sketch_solver {
namespace {

param_pair params_of(const place_pair &places) { return {places.first.param, places.second.param}; }

std::vector<intersection> intersections_with(const curve_window &first, const QEBCurveRange &second,
                                             double tolerance) {
    const host_view view(first.curve, first.limits);
    std::vector<intersection> found;
    // A tolerance below QEBEpsg, such as 0, is raised to it.
    for (const auto &[start, end] :
         meetings_of({&view.range(), 1}, {&second, 1}, std::max(tolerance, QEBEpsg)))
        found.push_back({params_of(start), end ? std::optional(params_of(*end)) : std::nullopt});
    return found;
}

} // namespace

std::optional<std::vector<intersection>>
EvalIntersectionBodies(const curve_window &first, const curve_window &second, double tolerance) {
    // Stays without a value when the host fails, whereas curves that do not meet give an empty
    // list.
    std::optional<std::vector<intersection>> found;
    std::ignore = in_host_context([&] {
        found = intersections_with(first, host_view(second.curve, second.limits).range(), tolerance);
    });
    return found;
}

std::optional<std::vector<intersection>> EvalIntersectionBodies(const curve_window &first,
                                                                const QEBPCurve &second, double tolerance) {
    std::optional<std::vector<intersection>> found;
    std::ignore = in_host_context([&] {
        found = intersections_with(first, {&second, second.GetLimits()}, tolerance);
    });
    return found;
}

} // namespace sketch_solver
