#include "engine/curves/root_finder.h"

#include "engine/base/angles.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <limits>

namespace sketch_solver {

namespace {

constexpr int most_iterations = 40;
constexpr int most_halvings = 20;
constexpr double first_guess_length = 0.001;
constexpr double guess_growth = 10.0;
/// How far a search enters a segment behind a break, and how far it keeps from the bound behind a seam.
constexpr double segment_margin = 0.01;

double value_or_nan(curve_functor &functor, double t) {
    const std::optional<function_value> at = functor.evaluate(t);
    return at ? at->value : std::numeric_limits<double>::quiet_NaN();
}

/// Where f changes its sign next to `t`, looked for in steps that grow from `tolerance`.
std::optional<double> other_side_of_root(curve_functor &functor, double t, double value,
                                         const parameter_segment &within, double tolerance) {
    constexpr int most_passes = 25;
    constexpr double growth = 2.6;
    double reach = tolerance;
    for (int pass = 0; pass < most_passes; ++pass, reach *= growth)
        for (const double probe :
             {std::max(t - reach, within.lower.value), std::min(t + reach, within.upper.value)})
            if (value_or_nan(functor, probe) * value < 0.0)
                return probe;
    return std::nullopt;
}

} // namespace

param_result root_finder::solve(double start) {
    result_ = {.first = {&functor_.curve(), start}};
    if (!t_.begin(functor_.domain(), start))
        return result_;
    start = t_.value;

    if (!starts_on_solving_corner() && evaluate()) {
        const bool start_will_do = functor_.accepts(f_.value);
        iterate();
        if (result_.status == root_status::converged) {
            polish();
        } else if (!result_.found() && (start_will_do || functor_.accepts(f_.value))) {
            result_.status = start_will_do ? root_status::start_accepted : root_status::last_accepted;
            result_.first.stopped_at = END_NONE;
            if (start_will_do)
                t_.value = start;
        }
    }
    result_.first.value = t_.value;
    return result_;
}

param_result root_finder::solve_nearby(double start) {
    solve(start);
    small_array<parameter_bound, 2> corners = functor_.domain().corners_beside(start);
    if (corners.empty())
        return result_;
    const auto way_to = [&](double t) {
        const solve_geometry &curve = functor_.curve();
        return (curve.evaluate(t).point - curve.evaluate(start).point).length();
    };
    std::ranges::sort(corners, {}, [&](const parameter_bound &corner) { return way_to(corner.value); });
    const double way = result_.has_end() ? way_to(result_.first.value) : INFINITY;
    for (const parameter_bound &corner : corners)
        if (way_to(corner.value) < way && stop_on_break(corner)) {
            result_.first.value = corner.value;
            result_.first.stopped_at = END_NONE;
            break;
        }
    return result_;
}

bool root_finder::stop(root_status status) {
    result_.status = status;
    return false;
}

bool root_finder::evaluate() {
    const std::optional<function_value> at = functor_.evaluate(t_.value);
    if (!at)
        return stop(root_status::evaluation_failed);
    f_ = *at;
    return true;
}

bool root_finder::is_tear(const parameter_bound &bound) const {
    return bound.is_corner() && is_offset_kind(functor_.curve()) &&
           curve_ref(bound, functor_.curve()).is_torn();
}

/// True when the solution would lie in the gap behind that end; the search has then ended on this side.
bool root_finder::stop_at_tear(curve_end_tag end) {
    if (!is_tear(t_.bound(end)) || !functor_.accepts_bound(t_.bound(end)))
        return false;
    t_.leave_break(end);
    result_.status = root_status::at_limit;
    return true;
}

/// True when `bound`, a break, is the solution; the search has then ended on it.
bool root_finder::stop_on_break(const parameter_bound &bound) {
    if (is_tear(bound) ||
        !(bound.is_corner() ? functor_.accepts_bound(bound) : functor_.converged_at_bound(bound)))
        return false;
    t_.value = bound.value;
    if (bound.is_corner())
        result_.first.corner = bound;
    result_.status = root_status::on_break;
    return true;
}

bool root_finder::starts_on_solving_corner() {
    const curve_end_tag end = t_.end_at_hand();
    if (end == END_NONE || !t_.bound(end).is_corner())
        return false;
    if (stop_on_break(t_.bound(end)) || stop_at_tear(end))
        return true;
    t_.leave_break(end);
    return false;
}

void root_finder::iterate() {
    guess_length_ = first_guess_length;
    // Passing a break takes an iteration of its own.
    const int allowed = most_iterations + t_.domain().segment_count() - 1;
    for (int iteration = 0; iteration < allowed; ++iteration) {
        if (functor_.converged(f_.value)) {
            result_.status = root_status::converged;
            return;
        }
        if (!newton_step() || !line_search() || !after_step())
            return;
    }
    result_.status = root_status::out_of_iterations;
}

bool root_finder::newton_step() {
    flat_ = slope_is_noise();
    if (flat_) {
        f_.slope = secant_slope();
        guess_length_ *= guess_growth;
    } else {
        guess_length_ = first_guess_length;
    }
    step_ = std::clamp(-f_.value / f_.slope, -functor_.step_limit(), functor_.step_limit());

    pending_ = t_.end_met_by(step_);
    if (pending_ == END_NONE)
        return true;
    guess_length_ = first_guess_length;
    return step_towards(pending_);
}

/// Whether the slope is smaller than its own change over one tolerance of the parameter.
bool root_finder::slope_is_noise() {
    const double slope = std::abs(f_.slope);
    const double noise = std::abs(f_.value) * epsilon;
    if (slope <= noise)
        return true;
    // A slope that predicts a step within the segment is no noise, and the curve need not be asked again.
    if (std::abs(f_.value) < slope * (t_.segment().upper.value - t_.segment().lower.value))
        return false;
    const double tolerance = functor_.curve().parameter_tolerance();
    const bool room_below = t_.value - tolerance >= t_.segment().lower.value;
    const std::optional<function_value> beside =
        functor_.evaluate(t_.value + (room_below ? -tolerance : tolerance));
    return beside && 0.5 * std::abs(beside->slope - f_.slope) + noise >= slope;
}

/// The slope with which a Newton step has the guessed length, the way in which |f| falls across the segment.
double root_finder::secant_slope() {
    const parameter_range range = t_.domain().bounds();
    const auto value_near = [&](double t) {
        return value_or_nan(functor_, range.bounded ? std::clamp(t, range.lower, range.upper)
                                                    : wrap_periodic(t, range.upper, range.lower));
    };
    const double tolerance = t_.domain().tolerance();
    const bool falls =
        value_near(t_.segment().lower.value - tolerance) >= value_near(t_.segment().upper.value + tolerance);
    return (falls ? -1.0 : 1.0) * std::abs(f_.value) / guess_length_;
}

/// Cuts the step for the end of the segment that it meets. False when the search ends there.
bool root_finder::step_towards(curve_end_tag end) {
    const parameter_bound &bound = t_.bound(end);
    if (t_.is_limit(end) && t_.is_at(end)) {
        result_.first.stopped_at = end;
        return stop(root_status::at_limit);
    }
    if (bound.is_break() && (stop_on_break(bound) || stop_at_tear(end)))
        return false;

    if (bound.kind != bound_kind::seam)
        step_ = t_.step_onto(end);
    else if (sense_of(end) * (t_.value + step_ - bound.reach) >= 0.0)
        step_ = bound.reach + segment_margin * (bound.value - bound.reach) - t_.value;
    return true;
}

bool root_finder::line_search() {
    std::optional<function_value> trial;
    for (int halvings = 0; halvings <= most_halvings; ++halvings, step_ *= 0.5) {
        trial = functor_.evaluate(t_.value + step_);
        const bool next_to_bound = pending_ != END_NONE && std::abs(step_) < 10.0 * t_.domain().tolerance();
        const bool passes_root = trial && trial->value * f_.value < 0.0;
        // Just past a crest the first step leaps over the whole way down, to an end that may lead nowhere.
        const bool leaps_to_limit = passes_root && !next_to_bound && pending_ != END_NONE &&
                                    t_.is_limit(pending_) && !functor_.converged(trial->value);
        if (trial && !leaps_to_limit &&
            (std::abs(trial->value) < std::abs(f_.value) || flat_ || next_to_bound)) {
            passed_root_ = passes_root;
            t_.value += step_;
            f_ = *trial;
            return true;
        }
        // Rounding has the last word: nothing nearer to the root can be told from here.
        if (std::abs(step_) < t_.domain().tolerance())
            break;
        if (pending_ != END_NONE && t_.bound(pending_).kind != bound_kind::seam)
            pending_ = END_NONE;
    }
    return stop(trial ? root_status::no_descent : root_status::evaluation_failed);
}

bool root_finder::after_step() {
    if (pending_ == END_NONE)
        return true;
    const parameter_bound &bound = t_.bound(pending_);
    if (t_.is_limit(pending_)) {
        t_.value = bound.value;
        return true;
    }
    // Behind the break the search would be sent back, and step over the root for ever.
    if (bound.is_break() && passed_root_)
        return true;
    const bool short_of_seam =
        bound.kind == bound_kind::seam && sense_of(pending_) * (bound.value - t_.value) > 0.0;
    if (short_of_seam || (bound.is_break() && functor_.converged(f_.value)))
        return true;
    t_.cross(pending_, segment_margin);
    return evaluate();
}

/// In a very tight bend a point that is right to rounding still has a wrong tangent, so the root is narrowed
/// down in the parameter.
void root_finder::polish() {
    const solve_geometry &curve = functor_.curve();
    if (curve.kind != GRX_PARAMETRIC && curve.kind != GRX_SPLINE)
        return;
    const double turn_within_rounding =
        std::abs(curve_frame_at(curve, t_.value).curvature()) * zero_tolerance();
    if (t_.end_at_hand() != END_NONE ||
        turn_within_rounding <= std::min(1000.0 * epsilon, angular_resolution()))
        return;

    const double tolerance = curve.parameter_tolerance();
    std::optional<double> other = other_side_of_root(functor_, t_.value, f_.value, t_.segment(), tolerance);
    for (int halvings = 0; other && halvings < most_iterations && std::abs(*other - t_.value) > tolerance;
         ++halvings) {
        const double middle = 0.5 * (*other + t_.value);
        (value_or_nan(functor_, middle) * f_.value >= 0.0 ? t_.value : *other) = middle;
    }
}

} // namespace sketch_solver
