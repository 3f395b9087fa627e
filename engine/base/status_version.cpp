/*
 * Translates evaluation statuses into the set that an older application understands. Both public
 * overloads ask `status_version`, which reads the options of the instance at work, and fold newer
 * codes into older ones below 410 or 420.
 */
#include "engine/base/status_version.h"

#include "engine/base/resolution_context.h"

namespace sketch_solver {

namespace {

g_status_code fold_not_consistent_status(g_status_code status) {
    // Relies on the three detailed codes being consecutive: 6, 7 and 8 become 5.
    const bool is_detailed = status >= G_NOT_CONSISTENT_DIMENSIONS && status <= G_NOT_CONSISTENT_UNKNOWN;
    return is_detailed ? G_NOT_CONSISTENT : status;
}

d_status_code fold_not_consistent_status(d_status_code status) {
    const bool is_detailed = status >= D_NOT_CONSISTENT_DIMENSIONS && status <= D_NOT_CONSISTENT_UNKNOWN;
    return is_detailed ? D_NOT_CONSISTENT : status;
}

d_status_code fold_d_status_before_420(d_status_code status) {
    const bool was_left_alone =
        status == D_BETWEEN_FIXED || status == D_BETWEEN_SET_MEMBERS || status == D_NOT_SOLVED;
    return was_left_alone ? D_NOT_CHANGED : status;
}

} // namespace

int status_version() {
    switch (current_options().status_version) {
    case GRX_OP_STATUS_400:
        return 400;
    case GRX_OP_STATUS_410:
        return 410;
    // A setting that is neither of the two above counts as 420, so nothing is folded.
    default:
        return 420;
    }
}

g_status_code in_status_version(g_status_code status) {
    return status_version() < 410 ? fold_not_consistent_status(status) : status;
}

d_status_code in_status_version(d_status_code status) {
    if (status_version() < 410)
        status = fold_not_consistent_status(status);
    // Version 400 comes through here too, so D_NOT_SOLVED, which the first fold leaves alone,
    // becomes D_NOT_CHANGED.
    return status_version() < 420 ? fold_d_status_before_420(status) : status;
}

} // namespace sketch_solver
