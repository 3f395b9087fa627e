/*
 * Keeps the place of a handle as a base plus displacements. The evaluation mode current at each
 * call decides whether result or trial is read and written, and whether way_back is added beneath
 * it, so one handle can answer different points as the mode changes. On a curve all these are
 * parameters held in x, and the point is evaluated only when asked for. A move rewrites the
 * selected displacement and marks the state as moved, without which commit_step does not fold the
 * same displacement again.
 */
#include "engine/curves/curve_handle.h"

#include "engine/base/angles.h"
#include "engine/base/evaluation_mode.h"
#include "engine/curves/ellipse_points.h"
#include "engine/nodes/shapes/solve_ellipse.h"

#include <algorithm>
#include <cmath>

namespace sketch_solver {

namespace {

bool starts_at_way_back() { return counts_from_start(current_evaluation_mode()); }

bool trial_is_selected() { return writes_trial(current_evaluation_mode()); }

} // namespace

curve_handle::curve_handle(const solve_geometry &followed)
    : curve(followed.is_ellipse_like() ? &followed : nullptr) {}

vector2 &curve_handle::selected() { return trial_is_selected() ? trial : result; }
const vector2 &curve_handle::selected() const { return trial_is_selected() ? trial : result; }

vector2 curve_handle::reference_place() const { return starts_at_way_back() ? base + way_back : base; }

// In MODE_DRAWN the base alone is read, so a tentative move does not show there.
vector2 curve_handle::current_place() const {
    return current_evaluation_mode() == MODE_DRAWN ? base : reference_place() + selected();
}

vector2 curve_handle::point_at(vector2 place) const { return curve ? curve->evaluate(place.x).point : place; }

// Empty for a curve that has no direct way from a position to a parameter; set_point and
// move_to_point then leave the handle as it was.
std::optional<vector2> curve_handle::place_of(vector2 position) const {
    if (!curve)
        return position;
    if (curve->kind == GRX_ELLIPSE)
        return vector2{ellipse_angle_of(*curve, position - curve->ellipse_centre()), 0.0};
    if (curve->kind == GRX_OFFSET_OF_ELLIPSE)
        return vector2{offset_ellipse_foot_angle(position, *curve), 0.0};
    return std::nullopt;
}

// A curve takes over the parameter of the other handle, not its position, so this suits two
// handles on the same curve. A plane point as the other gives parameter 0.
vector2 curve_handle::place_of(const curve_handle &other) const {
    return curve ? vector2{other.parameter(), 0.0} : other.point();
}

vector2 curve_handle::point() const { return point_at(current_place()); }
double curve_handle::parameter() const { return curve ? current_place().x : 0.0; }
vector2 curve_handle::reference_point() const { return point_at(reference_place()); }

double curve_handle::wrap_parameter(double t) const {
    if (!curve)
        return t;
    const parameter_range range = curve->parameter_limits();
    return range.bounded ? std::max(std::min(t, range.upper), range.lower)
                         : wrap_periodic(t, range.upper, range.lower);
}

void curve_handle::set_point(vector2 position) { base = place_of(position).value_or(base); }

void curve_handle::set_parameter(double t) {
    if (curve)
        base = {wrap_parameter(t), 0.0};
}

void curve_handle::set_from_adaptor(const curve_handle &other) { base = place_of(other); }

void curve_handle::move_to_place(vector2 place) {
    // The inverse of current_place: subtracting the same reference makes the next reading in this
    // mode return the place. The parameter is not wrapped here, unlike in set_parameter.
    selected() = place - reference_place();
    state = adaptor_state::moved;
}

void curve_handle::move_to_point(vector2 position) {
    if (const auto place = place_of(position))
        move_to_place(*place);
}

void curve_handle::move_to_parameter(double t) {
    if (curve)
        move_to_place({t, 0.0});
}

void curve_handle::move_to_adaptor(const curve_handle &other) { move_to_place(place_of(other)); }

void curve_handle::nudge(double step, double distance) {
    if (!curve)
        return;
    constexpr double unremarkable_factor = 1.97865342;
    constexpr double speed_at_cusp = 0.01; // as a share of the range

    const double t = parameter();
    const parameter_range range = curve->parameter_limits();
    double speed = curve->evaluate(t).first.length();
    // At a cusp the speed vanishes and the division below would blow up, so a hundredth of the
    // range stands in for it.
    if (speed < zero_tolerance())
        speed = (range.upper - range.lower) * speed_at_cusp;

    // Dividing by the speed turns a length into a parameter change. With distance 1 and speed 2,
    // step 0 gives about +0.99 and step 1 about -1.98, so successive tries fall on both sides of
    // the start.
    double change = distance / speed * (step + 1.0) * unremarkable_factor;
    if (step > 0.5)
        change = -change;

    // On a bounded curve go whichever way has room, and to the middle if neither has.
    const auto leaves_range = [&](double target) { return target < range.lower || target > range.upper; };
    if (!range.bounded)
        move_to_parameter(wrap_periodic(t + change, range.upper, range.lower));
    else if (!leaves_range(t + change))
        move_to_parameter(t + change);
    else if (!leaves_range(t - change))
        move_to_parameter(t - change);
    else
        move_to_parameter(0.5 * (range.lower + range.upper));
}

void curve_handle::reset_displacements() {
    result = way_back = trial = before_plan = {};
    state = adaptor_state::reset;
}

void curve_handle::commit_step(bool keep_result) {
    // Each of the two working displacements is committed at most once per move.
    const adaptor_state committed =
        trial_is_selected() ? adaptor_state::committed_trial : adaptor_state::committed_result;
    if (state == adaptor_state::reset || state == committed)
        return;
    state = committed;
    // MODE_TRIAL_FROM_START negates this into way_back below: with keep_result the way back
    // becomes the reversed result, otherwise it keeps its value. The other trial modes clear it
    // again.
    if (trial_is_selected())
        trial = keep_result ? result : -way_back;

    const bool from_saved_solution = current_mode_record().from_saved_solution;
    switch (current_evaluation_mode()) {
    case MODE_DRAWN:
        break;
    case MODE_RESULT:
        // The finished stage moves underneath and the next starts from zero: a result of 3 leaves
        // way_back 3 and result 0, or way_back -3 if it came from a saved solution.
        way_back = from_saved_solution ? -result : result;
        result = {};
        break;
    case MODE_RESULT_FROM_START:
    case MODE_TRIAL_FROM_START:
        way_back = -selected();
        if (starts_fresh || from_saved_solution)
            selected() = {};
        break;
    case MODE_TRIAL:
    case MODE_TRIAL_AGAINST_RESULT:
        trial = {};
        break;
    }
}

void curve_handle::reset_selected(bool cancel_way_back) {
    // Minus the way back cancels it in current_place, which leads to the base; zero would stop at
    // the end of the stage underneath.
    selected() = cancel_way_back && starts_at_way_back() ? -way_back : vector2{};
    state = adaptor_state::moved;
}

void curve_handle::invert_selected() {
    selected() = -selected();
    if (curve && starts_at_way_back())
        way_back = {};
    state = adaptor_state::moved;
}

void curve_handle::exchange_selected() {
    if (!starts_at_way_back())
        return;
    // With way_back 2 and a selected 3 the new values are -3 and -2, so the place goes from base +
    // 5 to base - 5.
    way_back = -std::exchange(selected(), -way_back);
    state = adaptor_state::moved;
}

void curve_handle::count_from_initial() {
    // What is added to both displacements is taken from way_back, so a place that counts all of
    // them stays put. Clearing before_plan makes a second call harmless.
    result += before_plan;
    trial += before_plan;
    way_back -= before_plan;
    before_plan = {};
}

} // namespace sketch_solver
