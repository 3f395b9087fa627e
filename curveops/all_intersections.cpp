/*
 * Finds the crossings and shared stretches of two curve windows. `EvalIntersection` checks its
 * input, builds the windows and flattens the result into three parallel arrays, while
 * `all_intersections` chooses the method. For lines and circles, `closed_form` solves the
 * unbounded carriers in its constructor, and `list` then trims the crossings to the windows or, on
 * a shared carrier, works out the overlap. Other pairs, and some with external geometry, go to the
 * host's body intersection. A result without a value means failure; an empty list means that the
 * curves do not meet.
 */
#include "curveops/all_intersections.h"

#include "curveops/body_intersections.h"
#include "curveops/intersections.h"
#include "model/QEBQZCircle.h"
#include "model/QEBQZLine.h"
#include "model/analytic_intersections.h"
#include "model/curve_overlaps.h"

#include <algorithm>

namespace sketch_solver {
namespace {

/// Lines that are flatter to each other can share a stretch within the tolerance.
constexpr double flat_sine = 1e-3;

bool is_on_line(const curve_window &window) { return window.carrier.IsKindOf(QEBQZLine_Type); }
bool is_on_circle(const curve_window &window) { return window.carrier.IsKindOf(QEBQZCircle_Type); }
bool is_external(const curve_window &window) {
    return window.carrier.IsA(QEBQZExternalLine_Type) || window.carrier.IsA(QEBQZExternalCircle_Type);
}
// The cast is unchecked, here and in `circle_of`, so ask `is_on_line` or `is_on_circle` first.
const QEBQZLine *line_of(const curve_window &window) {
    return static_cast<const QEBQZLine *>(&window.carrier);
}
const QEBQZCircle *circle_of(const curve_window &window) {
    return static_cast<const QEBQZCircle *>(&window.carrier);
}

double distance_to_carrier(const curve_window &window, const QEBQZMathPoint &point) {
    double param = 0;
    return window.carrier.EvalDistance(point, param);
}

/// Two lines, two circles, or one of each.
class closed_form {
public:
    closed_form(const curve_window &first, const curve_window &second, const intersection_options &options)
        : windows_{&first, &second}, options_(options), share_carrier_(!cross_carriers()) {}

    bool share_carrier() const { return share_carrier_; }

    // Moves the crossings out, so it can be called only once on an object, as the `&&` demands.
    std::vector<intersection> list() && {
        if (share_carrier_)
            return options_.is_bounded ? common_stretches() : whole_carrier();
        if (options_.is_bounded) {
            // The crossings are those of the endless carriers. `bring_into` also changes the
            // parameters, so what is put back is already clamped to both windows.
            for (intersection &crossing : std::exchange(found_, {}))
                if (bring_into(first(), crossing.start[0]) && bring_into(second(), crossing.start[1]))
                    found_.push_back(crossing);
            // Comes after the trimming, so that an end is compared only with contacts that lie
            // inside both windows.
            add_touching_ends();
        }
        std::ranges::sort(found_, {}, &intersection::start);
        return std::move(found_);
    }

private:
    const curve_window &first() const { return *windows_[0]; }
    const curve_window &second() const { return *windows_[1]; }

    /// False when the two are one line or one circle.
    bool cross_carriers() {
        int count = 0;
        double on_first[2], on_second[2];
        if (is_on_line(first()) && is_on_line(second())) {
            IntersectionLineLine(line_of(first()), line_of(second()), count, on_first[0], on_second[0]);
            // A count of 0 means parallel lines, which may still be one line within the tolerance.
            if (count == SAME_LINE || lines_run_together(count == 0))
                return false;
        } else if (is_on_line(first())) {
            // The circle goes first in this call, whichever window it came from, so the two output
            // arrays swap places with it.
            IntersectionCirLine(circle_of(second()), line_of(first()), count, on_second, on_first,
                                &options_.tolerance);
        } else if (is_on_line(second())) {
            IntersectionCirLine(circle_of(first()), line_of(second()), count, on_first, on_second,
                                &options_.tolerance);
        } else {
            IntersectionCirCir(circle_of(first()), circle_of(second()), count, on_first, on_second,
                               &options_.tolerance);
            if (count == SAME_CIRCLE)
                return false;
        }
        // Against a line, an external circle has answered in its host's parameter already.
        const auto own = [&](const curve_window &window, const curve_window &other, double param) {
            return is_on_circle(window) && is_on_line(other) ? param : own_parameter(window.carrier, param);
        };
        for (int i = 0; i < count; ++i)
            found_.push_back({{own(first(), second(), on_first[i]), own(second(), first(), on_second[i])}});
        return true;
    }

    /// A solve leaves collinear lines a little apart.
    bool lines_run_together(bool are_parallel) const {
        const auto lies_along = [&](const curve_window &window, const curve_window &other) {
            return distance_to_carrier(other, window.carrier.PointAt(window.limits.low)) <=
                       options_.tolerance &&
                   distance_to_carrier(other, window.carrier.PointAt(window.limits.high)) <=
                       options_.tolerance;
        };
        if (!options_.is_bounded)
            return are_parallel &&
                   distance_to_carrier(first(), line_of(second())->GetOrigin()) <= options_.tolerance;
        // Either line may be the one that lies along the other, as a short one drifts less. At a
        // sine of 0.001 and a tolerance of 0.01, a line of length 5 drifts by 0.005 and passes,
        // while one of length 100 drifts by 0.1.
        return std::abs(line_of(first())->GetDirection() ^ line_of(second())->GetDirection()) <= flat_sine &&
               (lies_along(first(), second()) || lies_along(second(), first()));
    }

    /// The tolerance in the parameter of a window.
    double slack_of(const curve_window &window) const {
        // A circle's parameter is an angle, so the length is divided by the radius: 0.01 on a
        // radius of 2 is 0.005. The angular tolerance is the least value.
        return is_on_line(window) ? options_.tolerance
                                  : std::max(options_.angular_tolerance,
                                             options_.tolerance / circle_of(window)->GetRadius());
    }

    // Changes `param` even when the answer is false.
    bool bring_into(const curve_window &window, double &param) const {
        const auto [low, high] = window.limits;
        const double slack = slack_of(window);
        // The turn begins at `low - slack`, not at `low`. Otherwise a hit just below `low` would
        // wrap to almost a full turn above it and be rejected, although it is within the slack.
        if (is_on_circle(window))
            param = low - slack + within_turn(param - low + slack);
        const bool is_within = low - slack <= param && param <= high + slack;
        // A hit within the slack is moved onto the limit, so that no reported parameter lies
        // outside its window.
        param = std::clamp(param, low, high);
        return is_within;
    }

    /// Where curves meet at a flat angle, an end of one can lie on the other far from where their carriers
    /// meet.
    void add_touching_ends() {
        for (const std::size_t side : {0U, 1U}) {
            const curve_window &window = *windows_[side], &other = *windows_[1 - side];
            for (const double end : {window.limits.low, window.limits.high}) {
                param_pair touch{};
                touch[side] = end;
                const QEBQZMathPoint place = window.carrier.PointAt(end);
                // `EvalDistance` also writes the foot on the other carrier into `touch`, which
                // `bring_into` then checks against the other window.
                if (other.carrier.EvalDistance(place, touch[1 - side]) > options_.tolerance ||
                    !bring_into(other, touch[1 - side]))
                    continue;
                const auto is_same_contact = [&](const intersection &listed) {
                    // Without the repeat the midpoint could fall on the far side of the circle.
                    // For a listed 6.2 and an end at 0.1, the repeat is -0.083 and the midpoint
                    // 0.008 instead of 3.15.
                    const double at = is_on_circle(window) ? nearest_repeat(listed.start[side], end, QEB2PI)
                                                           : listed.start[side];
                    // Two places are one contact when the curves stay together midway between
                    // them, however far apart the parameters are.
                    return distance_to_carrier(other, window.carrier.PointAt((at + end) / 2)) <=
                           2 * options_.tolerance;
                };
                // Touches added earlier in these loops are in `found_` too, so two curves that
                // meet end to end yield one contact.
                if (std::ranges::none_of(found_, is_same_contact))
                    found_.push_back({touch});
            }
        }
    }

    std::vector<intersection> whole_carrier() const {
        const auto [low, high] = first().limits;
        double start = 0, end = 0;
        second().carrier.EvalDistance(first().carrier.PointAt(low), start);
        second().carrier.EvalDistance(first().carrier.PointAt(high), end);
        // After a full turn the last point projects onto the same parameter as the first, which
        // would leave a stretch of no length. A circle therefore adds the width of the window: a
        // start at 1 gives an end at 1 + 2 pi.
        return {{{low, start}, param_pair{high, is_on_circle(first()) ? start + (high - low) : end}}};
    }

    std::vector<intersection> common_stretches() const {
        const double slack = slack_of(first());
        const double low[2] = {first().limits.low, second().limits.low},
                     high[2] = {first().limits.high, second().limits.high};
        QEBRawColldouble on_first, on_second;
        IntersectionCurveCurve(first().carrier, second().carrier, low, high, on_first, on_second, slack);
        std::vector<intersection> stretches;
        // The lists count from 1 and hold the start and end of each overlap in turn, hence the
        // step of 2.
        for (int i = 1; i < on_first.Size(); i += 2) {
            const auto within_windows = [&](int index) {
                return param_pair{std::clamp(on_first[index], low[0], high[0]),
                                  std::clamp(on_second[index], low[1], high[1])};
            };
            // An overlap no longer than the slack becomes a crossing without an end, as for two
            // segments that share just an end point.
            stretches.push_back({within_windows(i), on_first[i + 1] - on_first[i] > slack
                                                        ? std::optional(within_windows(i + 1))
                                                        : std::nullopt});
        }
        std::ranges::sort(stretches, {}, &intersection::start);
        return stretches;
    }

    // The order of the fields matters: `share_carrier_` is initialised last, by `cross_carriers`,
    // which reads the windows and options and fills `found_`. The options are held by reference
    // and must outlive the object.
    std::array<const curve_window *, 2> windows_;
    const intersection_options &options_;
    std::vector<intersection> found_;
    bool share_carrier_;
};

/// On a whole support a stretch goes on across the seam of the second curve.
void join_across_seam(std::vector<intersection> &found, const curve_window &second, double tolerance) {
    const double period = second.limits.high - second.limits.low;
    // Needs the list in the order of the first curve. Going backwards, a joined stretch is the
    // next candidate for the one before it, so a chain becomes a single stretch.
    for (std::size_t i = found.size(); i-- > 1;) {
        intersection &before = found[i - 1];
        const intersection &after = found[i];
        if (!before.end || !after.end ||
            second.carrier.PointAt((*before.end)[1]).DistanceTo(second.carrier.PointAt(after.start[1])) >
                2 * tolerance)
            continue;
        // Whole periods keep the second parameter running on. With a period of 2 pi, a stretch
        // that ends at 2 pi and one from 0 to 1 join into one that ends at 1 + 2 pi.
        before.end = {(*after.end)[0],
                      (*after.end)[1] + std::round(((*before.end)[1] - after.start[1]) / period) * period};
        found.erase(found.begin() + static_cast<std::ptrdiff_t>(i));
    }
}

} // namespace

// Compares supports, so two different pieces of one support are refused as well.
bool are_two_curves(const QEBQZCurveH &first, const QEBQZCurveH &second) {
    return is_live_curve(first) && is_live_curve(second) && first->GetSupport() != second->GetSupport();
}

std::optional<std::vector<intersection>> all_intersections(const curve_window &first,
                                                           const curve_window &second,
                                                           const intersection_options &options) {
    if ((is_on_line(first) || is_on_circle(first)) && (is_on_line(second) || is_on_circle(second))) {
        // The support of an arc has limits of its own.
        intersection_options asked = options;
        // When either curve is a trimmed piece of its carrier, the crossings must be trimmed even
        // if the caller asked for whole supports.
        asked.is_bounded =
            options.is_bounded || &first.curve != &first.carrier || &second.curve != &second.carrier;
        // The windows of external geometry are in a parameter that the closed forms do not know.
        closed_form pair(first, second, asked);
        // External geometry keeps the closed form only for crossings of whole, distinct carriers,
        // where no window is consulted. Whether the carrier is shared is known only once `pair`
        // has been solved.
        if (!(is_external(first) || is_external(second)) || !(asked.is_bounded || pair.share_carrier()))
            return std::move(pair).list();
    }
    auto found = EvalIntersectionBodies(first, second, options.tolerance);
    // Bounded windows stay as the host found them; only a whole periodic support has a seam to
    // join across.
    if (found && !options.is_bounded && second.curve.IsPeriodic())
        join_across_seam(*found, second, options.tolerance);
    return found;
}

} // namespace sketch_solver

HRESULT EvalIntersection(const QEBQZCurveH &first, const QEBQZCurveH &second, QEBRawColldouble &params1,
                         QEBRawColldouble &params2, QEBRawCollint &kinds, int bounded,
                         const double *tolerance, const double *angular_tolerance) {
    using namespace sketch_solver;
    // Cleared before the checks, so that a failed call leaves no old results.
    params1.RemoveAll();
    params2.RemoveAll();
    kinds.RemoveAll();
    intersection_options options{.is_bounded = bounded != 0};
    options.tolerance = tolerance ? *tolerance : options.tolerance;
    options.angular_tolerance = angular_tolerance ? *angular_tolerance : options.angular_tolerance;
    // Written as negations so that a NaN tolerance is refused too.
    if (!are_two_curves(first, second) || !(options.tolerance >= 0) || !(options.angular_tolerance >= 0))
        return E_INVALIDARG;

    const auto window = bounded ? window_of : support_window_of;
    const auto window1 = window(*first.Get()), window2 = window(*second.Get());
    const auto found = window1 && window2 ? all_intersections(*window1, *window2, options) : std::nullopt;
    if (!found)
        return E_FAIL;

    const auto append = [&](const param_pair &params, intersection_kind kind) {
        params1.Append(params[0]);
        params2.Append(params[1]);
        kinds.Append(kind);
    };
    // A crossing takes one entry and a stretch two, so one of each gives three entries: CROSSING,
    // STRETCH_START, STRETCH_END.
    for (const auto &[start, end] : *found) {
        append(start, end ? STRETCH_START : CROSSING);
        if (end)
            append(*end, STRETCH_END);
    }
    // No intersection is still a success, told apart by S_FALSE.
    return found->empty() ? S_FALSE : S_OK;
}
