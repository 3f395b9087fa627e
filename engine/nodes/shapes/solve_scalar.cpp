/*
 * Keeps one unknown number as a base plus deltas, of which the evaluation mode selects one; modes
 * that count from the start add the one in `WAY_BACK`. Setting a value solves for the selected
 * delta and leaves the base alone. The stage operations then clear, negate or swap the deltas.
 * What the application is told goes out only while the variable is not detached.
 */
#include "engine/nodes/shapes/solve_scalar.h"

#include "engine/base/callback_dispatch.h"

#include <cmath>
#include <utility>

namespace sketch_solver {

namespace {

bool is_from_start() { return counts_from_start(current_evaluation_mode()); }

bool is_re_solve() { return current_mode_record().from_saved_solution; }

} // namespace

solve_scalar::solve_scalar(void *application_variable, bool is_own)
    : solve_geometry(application_variable, GRX_VALUE, is_own) {}

// ---- The value ----

double solve_scalar::value(bool current) const { return maps(current) ? base + current_delta() : base; }

double solve_scalar::current_delta() const {
    return delta(selected_slot()) + (is_from_start() ? delta(WAY_BACK) : 0.0);
}

void solve_scalar::set_value(double target) {
    // The inverse of `value`: with a base of 10 and -2 in `WAY_BACK`, a target of 15 stores 7 when
    // counting from the start, and 10 + 7 - 2 is 15 again.
    if (current_evaluation_mode() != MODE_DRAWN)
        delta(selected_slot()) = target - base - (is_from_start() ? delta(WAY_BACK) : 0.0);
}

void solve_scalar::set_base(double measured) {
    const double moved = value() - base;
    // For a tied variable the present motion is taken off, so that `value` gives the measurement:
    // 12 measured with a motion of 3 makes the base 9.
    const double start = free ? frustum::variable_start_value(application_geometry) : measured - moved;
    if (std::isfinite(start))
        base = start;
}

bool solve_scalar::is_within(double limit) const { return std::abs(value()) <= limit; }

bool solve_scalar::radii_unchanged() const {
    // Both motions start from the same base, so comparing the deltas compares the values.
    return std::abs(delta(RESULT_MOTION) - delta(TRIAL_MOTION)) < linear_resolution();
}

rigid_frame solve_scalar::frame_record(transform_slot slot) const {
    return {{base + delta(slot), 0.0}, {}, FRAME_POINT};
}

// ---- The application ----

void solve_scalar::read_start_sign() {
    if (free)
        return;
    sign = frustum::variable_dist_start_sign(application_geometry);
    // Any other answer falls back on the sign of the base, zero counting as positive, so the base
    // must be set before this is called.
    if (sign != GRX_VDIST_POSITIVE && sign != GRX_VDIST_NEGATIVE)
        sign = base >= 0.0 ? GRX_VDIST_POSITIVE : GRX_VDIST_NEGATIVE;
}

void solve_scalar::tell_application(double value) const {
    if (!detached)
        frustum::variable_new_value(value, application_geometry);
}

void solve_scalar::report_status(g_status_code old_status, g_status_code new_status) const {
    if (old_status != new_status && !detached)
        frustum::v_status(old_status, new_status, application_geometry);
}

// ---- Stages ----

void solve_scalar::settle_delta(bool to_base) {
    // Counting from the start, the delta survives unless `to_base` asks for the base itself. Then
    // it cancels the other one: with -2 in `WAY_BACK` it becomes 2.
    if (!is_from_start() || is_re_solve())
        delta(selected_slot()) = 0.0;
    else if (to_base && std::abs(current_delta()) > epsilon)
        delta(selected_slot()) = -delta(WAY_BACK);
}

void solve_scalar::store_inverse_delta() { delta(WAY_BACK) = -delta(RESULT_MOTION); }

void solve_scalar::invert_delta() {
    if (!is_from_start())
        delta(selected_slot()) = -delta(selected_slot());
}

void solve_scalar::exchange_deltas() {
    if (!is_from_start())
        return;
    double &working = delta(selected_slot());
    // Swapping with both signs turned negates the sum: 3 and -2 become 2 and -3, so a motion of 1
    // becomes -1.
    working = -std::exchange(delta(WAY_BACK), -working);
}

void solve_scalar::commit_deltas(bool keep) {
    const evaluation_mode mode = current_evaluation_mode();
    double &working = delta(selected_slot());
    double &second = delta(WAY_BACK);
    if (mode == MODE_TRIAL_FROM_START)
        working = keep ? delta(RESULT_MOTION) : -second;

    // `WAY_BACK` has to be written before the working delta is cleared below, since it is taken
    // from it.
    if (mode == MODE_RESULT)
        second = is_re_solve() ? -working : working;
    else if (is_from_start())
        second = -working;

    // A working delta that continues is now matched by its negative in `WAY_BACK`, so the value
    // reads as the base until the next change.
    const bool continues = is_from_start() && !starts_fresh && !is_re_solve();
    if (!continues)
        working = 0.0;
}

} // namespace sketch_solver
