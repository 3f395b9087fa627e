/*
 * Solves for the two curve parameters by damped Newton steps. Each round computes a step, cuts it
 * at the first segment bound in its way, halves it until the error falls, and moves on to the next
 * segment if a break was reached. The step, the bound it was cut for and the last function value
 * are members that these stages share, so they depend on running in that order. A stage that
 * returns false has already put the reason into the result.
 */
#include "engine/curves/root_finder_2d.h"

#include <algorithm>

namespace sketch_solver {

namespace {

constexpr std::array<pair_side, 2> both_sides{FIRST_CURVE, SECOND_CURVE};

} // namespace

param_result root_finder_2d::solve(double first_start, double second_start) {
    // Filled before the loop, because begin() takes its start value from here.
    result_ = {.first = {functor_.curve(FIRST_CURVE), first_start},
               .second = {functor_.curve(SECOND_CURVE), second_start}};
    for (const pair_side side : both_sides)
        if (!parameters_[side].begin(functor_.domain(side), outcome(side).value))
            return result_;

    if (!starts_on_solving_corner() && evaluate()) {
        // Both are saved before iterate() overwrites parameters_ and f_. If the search fails, a
        // start that was acceptable is restored, and it takes precedence over an acceptable last
        // point.
        const auto start = parameters_;
        const bool start_will_do = functor_.accepts(f_.value);
        iterate();
        if (!result_.found() && start_will_do) {
            result_.status = root_status::start_accepted;
            parameters_ = start;
        } else if (!result_.found() && functor_.accepts(f_.value)) {
            result_.status = root_status::last_accepted;
        } else if (!result_.found()) {
            note_limits_reached();
        }
    }
    for (const pair_side side : both_sides)
        outcome(side).value = parameters_[side].value;
    return result_;
}

// The constant false lets a stage record its reason and end the iteration in one return statement.
bool root_finder_2d::stop(root_status status) {
    result_.status = status;
    return false;
}

// Replaces the status of the failed search if a parameter has ended on a limit. Both sides may be
// noted at once.
void root_finder_2d::note_limits_reached() {
    for (const pair_side side : both_sides)
        if (const curve_end_tag end = parameters_[side].end_at_hand();
            end != END_NONE && parameters_[side].is_limit(end)) {
            outcome(side).stopped_at = end;
            result_.status = root_status::at_limit;
        }
}

std::optional<pair_function_value> root_finder_2d::value_after_step() {
    return functor_.evaluate(parameters_[FIRST_CURVE].value + step_[FIRST_CURVE],
                             parameters_[SECOND_CURVE].value + step_[SECOND_CURVE]);
}

bool root_finder_2d::evaluate() {
    // With a zero step the trial evaluation takes place at the present parameters.
    step_ = {};
    const std::optional<pair_function_value> at = value_after_step();
    if (!at)
        return stop(root_status::evaluation_failed);
    f_ = *at;
    return true;
}

/// True when the bound is a corner and the solution, looked for from `other`; the search has then ended.
bool root_finder_2d::stop_on_corner(meeting met, double other) {
    const parameter_bound &bound = parameters_[met.side].bound(met.end);
    const std::optional<double> partner =
        bound.is_corner() ? functor_.accepts_bound(met.side, bound, other) : std::nullopt;
    if (!partner)
        return false;
    // The partner value found for the other curve is stored with the bound, so that solve() copies
    // a matching pair into the result. The partner may itself lie on a corner, which is then
    // recorded too.
    const pair_side other_side = opposite(met.side);
    parameters_[met.side].value = bound.value;
    parameters_[other_side].value = *partner;
    outcome(met.side).corner = bound;
    outcome(other_side).corner = functor_.domain(other_side).corner_at(*partner);
    result_.status = root_status::on_break;
    return true;
}

bool root_finder_2d::starts_on_solving_corner() {
    for (const pair_side side : both_sides) {
        travelling_parameter &parameter = parameters_[side];
        const curve_end_tag end = parameter.end_at_hand();
        if (end == END_NONE || !parameter.bound(end).is_corner())
            continue;
        if (stop_on_corner({side, end}, parameters_[opposite(side)].value))
            return true;
        parameter.leave_break(end);
    }
    return false;
}

void root_finder_2d::iterate() {
    // Passing a break takes an iteration of its own.
    constexpr int most_iterations = 40;
    // Segment counts of 3 and 2, for example, allow 40 + 3 + 2 = 45 iterations.
    const int allowed = most_iterations + functor_.domain(FIRST_CURVE).segment_count() +
                        functor_.domain(SECOND_CURVE).segment_count();
    for (int iteration = 0; iteration < allowed; ++iteration) {
        // Tested ahead of the step, so that a start which is already a root is returned unmoved.
        if (functor_.converged(f_.value)) {
            result_.status = root_status::converged;
            return;
        }
        if (!newton_step_2d() || !line_search_2d() || !after_step_2d())
            return;
    }
    result_.status = root_status::out_of_iterations;
}

bool root_finder_2d::newton_step_2d() {
    // A determinant near zero means that both parameters change the values in nearly the same
    // direction, so the linear system has no usable solution.
    const double determinant = cross(f_.by_first, f_.by_second);
    if (std::abs(determinant) < angular_resolution() * angular_resolution())
        return stop(root_status::evaluation_failed);
    // Cramer's rule for by_first * a + by_second * b = -value. With by_first (2, 0), by_second (0,
    // 4) and value (2, 4) the determinant is 8 and the step is (-8 / 8, -8 / 8) = (-1, -1).
    step_ = {cross(f_.by_second, f_.value) / determinant, cross(f_.value, f_.by_first) / determinant};

    // Shortened as a whole, the step still leads downhill.
    for (const pair_side side : both_sides)
        if (const double limit = functor_.step_limit(side, parameters_[side].value);
            std::abs(step_[side]) > limit)
            scale_step(limit / std::abs(step_[side]));

    // Looked up after the limits have been applied, since a shortened step may no longer reach a
    // bound.
    pending_ = first_bound_met();
    return !pending_ || step_towards(*pending_);
}

/// The two values, each in units of its present gradient. One may be a length and the other an angle, and
/// their plain squares would let the size of the sketch decide which counts.
vector2 root_finder_2d::balanced(vector2 values) const {
    // Neither length is zero here, because a zero gradient would have made the determinant zero
    // and ended newton_step_2d() earlier.
    return {values.x / vector2{f_.by_first.x, f_.by_second.x}.length(),
            values.y / vector2{f_.by_first.y, f_.by_second.y}.length()};
}

void root_finder_2d::scale_step(double factor) {
    for (double &component : step_)
        component *= factor;
}

std::optional<root_finder_2d::meeting> root_finder_2d::first_bound_met() const {
    std::optional<meeting> first;
    double earliest = 0.0;
    for (const pair_side side : both_sides) {
        const curve_end_tag end = parameters_[side].end_met_by(step_[side]);
        if (end == END_NONE)
            continue;
        // The share of the step used up at the bound makes the two parameters comparable. With
        // steps 4 and 2 and bounds 3 and 1 away, the shares are 0.75 and 0.5, and the second
        // curve's bound comes first. A tie goes to the first curve.
        const double share = parameters_[side].step_onto(end) / step_[side];
        if (!first || share < earliest) {
            first = meeting{side, end};
            earliest = share;
        }
    }
    return first;
}

/// Cuts the step for the bound that it meets. False when the search ends there.
bool root_finder_2d::step_towards(meeting met) {
    const travelling_parameter &parameter = parameters_[met.side];
    const pair_side other_side = opposite(met.side);
    const travelling_parameter &other = parameters_[other_side];

    if (parameter.is_limit(met.end) && parameter.is_at(met.end)) {
        // Held at its limit. The other parameter does what it can alone, which may turn the next step
        // inwards.
        const vector2 slope = balanced(other_side == FIRST_CURVE ? f_.by_first : f_.by_second);
        const double limit = functor_.step_limit(other_side, other.value);
        step_[met.side] = 0.0;
        // The least-squares minimum along the one free parameter, kept within its step limit.
        step_[other_side] =
            std::clamp(-dot(balanced(f_.value), slope) / slope.length_squared(), -limit, limit);
        pending_ = first_bound_met();
        if (!pending_)
            return true;
        // Both parameters are now held at limits, so no movement is left.
        if (other.is_limit(pending_->end) && other.is_at(pending_->end))
            return stop(root_status::at_limit);
        return step_towards(*pending_);
    }

    // Puts this parameter on the bound and shortens the other in proportion.
    scale_step(parameter.step_onto(met.end) / step_[met.side]);
    return !stop_on_corner(met, other.value + step_[other_side]);
}

bool root_finder_2d::line_search_2d() {
    constexpr int most_halvings = 10;
    const auto is_negligible = [this](pair_side side) {
        return std::abs(step_[side]) < 10.0 * parameters_[side].domain().tolerance();
    };
    for (int halvings = 0; halvings <= most_halvings; ++halvings) {
        const std::optional<pair_function_value> trial = value_after_step();
        // A parameter that is practically on its bound has too short a step left to show a
        // descent. Accepting it anyway lets after_step_2d() cross the break.
        const bool next_to_bound = pending_ && is_negligible(pending_->side);
        if (trial && (next_to_bound ||
                      balanced(trial->value).length_squared() < balanced(f_.value).length_squared())) {
            for (const pair_side side : both_sides)
                parameters_[side].value += step_[side];
            f_ = *trial;
            return true;
        }
        if (is_negligible(FIRST_CURVE) && is_negligible(SECOND_CURVE))
            break;
        scale_step(0.5);
        // The halved step ends short of the bound, so nothing must be crossed after it.
        pending_.reset();
    }
    return stop(root_status::no_descent);
}

bool root_finder_2d::after_step_2d() {
    if (!pending_ || functor_.converged(f_.value))
        return true;
    travelling_parameter &parameter = parameters_[pending_->side];
    if (parameter.is_limit(pending_->end)) {
        // Set to the exact bound, so that rounding in the sum leaves no remainder.
        parameter.value = parameter.bound(pending_->end).value;
        return true;
    }
    parameter.cross(pending_->end);
    // The value and gradients must be taken afresh on the segment beyond the break.
    return evaluate();
}

} // namespace sketch_solver
