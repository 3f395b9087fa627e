/*
 * Moves a parameter value along a domain divided into segments. `begin` finds the segment of the
 * start value and must succeed first, since the other methods measure against that segment and the
 * domain. They tell which end a step would reach, shorten a step to that end, or carry the value
 * across it into the neighbouring segment.
 */
#include "engine/curves/bound_crossing.h"

#include "engine/base/angles.h"

#include <algorithm>

namespace sketch_solver {

namespace {

// In tolerances of the domain:
constexpr double short_of_break = 2.0;
// Larger than the one tolerance within which `is_at` reports an end, so a value placed this far
// behind a break is not at once found to be at it again.
constexpr double behind_break = 10.0;

} // namespace

bool travelling_parameter::begin(const parameter_domain &domain, double start) {
    domain_ = &domain;
    value = start;
    const std::optional<parameter_segment> found = domain.locate(value);
    if (found)
        segment_ = *found;
    return found.has_value();
}

// Reaching the bound exactly counts as meeting it, but a zero step meets neither end, even from a
// value that stands on one.
curve_end_tag travelling_parameter::end_met_by(double step) const {
    if (step < 0.0 && value + step <= segment_.lower.value)
        return END_LOWER;
    return step > 0.0 && value + step >= segment_.upper.value ? END_UPPER : END_NONE;
}

curve_end_tag travelling_parameter::end_at_hand() const {
    if (is_at(END_LOWER))
        return END_LOWER;
    return is_at(END_UPPER) ? END_UPPER : END_NONE;
}

bool travelling_parameter::is_limit(curve_end_tag end) const {
    const bound_kind kind = bound(end).kind;
    return kind == bound_kind::plain_limit || kind == bound_kind::curve_limit;
}

bool travelling_parameter::is_at(curve_end_tag end) const {
    return std::abs(bound(end).value - value) < domain_->tolerance();
}

double travelling_parameter::step_onto(curve_end_tag end) const {
    const double margin = bound(end).is_break() ? short_of_break * domain_->tolerance() : 0.0;
    // Never steps backwards: with an upper break at 10 and tolerance 0.01 the margin is 0.02, so
    // 9.5 gives a step of 0.48, but 9.99 gives 0.
    return sense_of(end) * std::max(sense_of(end) * (bound(end).value - value) - margin, 0.0);
}

void travelling_parameter::leave_break(curve_end_tag end) {
    value = bound(end).value - sense_of(end) * short_of_break * domain_->tolerance();
}

void travelling_parameter::cross(curve_end_tag end, double share) {
    assert(!is_limit(end));
    // A copy, because `segment_` is overwritten before the old bound is last used.
    const parameter_bound crossed = bound(end);
    if (crossed.kind == bound_kind::free_angle) {
        value = reduce_to_full_turn(value);
        return;
    }

    segment_ = *(end == END_UPPER ? domain_->next_segment(crossed) : domain_->previous_segment(crossed));
    if (crossed.kind == bound_kind::seam) {
        const parameter_range range = domain_->bounds();
        // The value goes on at the other side of the seam: over bounds 0 to 10, leaving the upper
        // end at 10.2 gives 0.2.
        value -= sense_of(end) * (range.upper - range.lower);
    } else {
        const double length = segment_.upper.value - segment_.lower.value;
        // Lands a share of the new segment behind the break: at 10, with length 4 and share 0.25,
        // the value becomes 11. The minimum distance takes over when the share is tiny.
        value = crossed.value + sense_of(end) * std::max(share * length, behind_break * domain_->tolerance());
    }
    // A segment shorter than that minimum distance would otherwise be overshot.
    value = std::clamp(value, segment_.lower.value, segment_.upper.value);
}

} // namespace sketch_solver
