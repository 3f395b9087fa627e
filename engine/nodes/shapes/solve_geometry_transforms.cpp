/*
 * Keeps the motion of a shape apart from its raw values, in a few transform slots of which the
 * evaluation mode selects one. Modes that count from the start read the selected transform after
 * way_back(), so setters must divide that factor out again. Recorded moves also gather in `step`,
 * which commit_transforms() takes out of the working motion and hands to `saved_step` at the end
 * of a stage. Scales given to apply_transform() or move_current_to() are first turned into offsets
 * of the sizes by absorb_scale().
 */
#include "engine/nodes/shapes/solve_geometry.h"

#include <cmath>
#include <utility>

namespace sketch_solver {

namespace {

/// A transform of scale zero has no inverse; only its rotation is taken back.
transform inverse_of(const transform &motion) {
    const std::optional<transform> inverse = motion.inverse();
    return inverse ? *inverse : transform().set_rotation_angle(-motion.angle());
}

transform rotation_of(const transform &motion) {
    transform rotation;
    rotation.cosine = motion.cosine;
    rotation.sine = motion.sine;
    return rotation;
}

/// `later` after `earlier`, for keeping. Hundreds of small turns, as an iteration makes them, would add up
/// their rounding to a change of size. From step to step of a drag it would even double, since the inverse of
/// a shortened rotation is as short.
transform composed(const transform &later, const transform &earlier) {
    constexpr double last_places = 0.2 * epsilon;
    transform both = later * earlier;
    // Multiplying by 1 - excess / 2 approximates division by the length, without a root. A squared
    // length of 1.0002 gives the factor 0.9999 and ends about 3e-8 below 1. This holds for small
    // errors only. Both parts shrink by the same factor, so the angle stays.
    const double excess = both.cosine * both.cosine + both.sine * both.sine - 1.0;
    if (std::abs(excess) > last_places) {
        both.cosine -= 0.5 * excess * both.cosine;
        both.sine -= 0.5 * excess * both.sine;
    }
    return both;
}

bool is_re_solve() { return current_mode_record().from_saved_solution; }

// In other modes a request to record has no effect.
bool records_steps() { return current_evaluation_mode() == MODE_RESULT_FROM_START; }

} // namespace

// ---- Reading ----

transform solve_geometry::trial_against_result() const {
    // Takes the result motion back first, then applies the trial: shifts of 3 and 5 leave 2.
    return transforms[TRIAL_MOTION] * inverse_of(transforms[RESULT_MOTION]);
}

double solve_geometry::current_scale() const {
    const evaluation_mode mode = current_evaluation_mode();
    const double scale = selected_transform().scale;
    if (mode == MODE_TRIAL_AGAINST_RESULT) {
        const transform &first = transforms[RESULT_MOTION];
        return first.scale_is_zero(precision::loose) ? 1.0 : scale / first.scale;
    }
    return counts_from_start(mode) ? scale * way_back().scale : scale;
}

transform solve_geometry::relative_transform(const solve_geometry &other) const {
    if (!counts_from_start(current_evaluation_mode()) || is_re_solve() || other.starts_fresh)
        return selected_transform();
    // The right factor acts first, so the recorded step of `other` precedes this shape's motion.
    return other.saved_step ? current_transform() * *other.saved_step : current_transform();
}

// ---- Moving ----

template <class Change>
void solve_geometry::move(bool record, Change change) {
    // The step receives the same change as the selected transform, so that commit_transforms() can
    // take it out again.
    if (record && records_steps()) {
        if (!step)
            step = std::make_unique<transform>();
        change(*step);
    }
    change(selected());
}

void solve_geometry::transform_by_current(const transform &motion, bool record) {
    move(record, [motion](transform &moved) { moved = composed(motion, moved); });
}

void solve_geometry::apply_transform(const transform &motion, bool record) {
    transform unscaled = motion;
    // The motion comes on top of the present one, so growth is measured on current sizes;
    // move_current_to() replaces the motion and measures on raw ones. For a circle of raw radius
    // 2, now 3, doubling adds 3 here but sets an offset of 2 there.
    if (!unscaled.is_unscaled())
        absorb_scale(unscaled, false);
    transform_by_current(unscaled, record);
}

void solve_geometry::move_current_to(const transform &target, bool record) {
    transform unscaled = target;
    if (!unscaled.is_unscaled())
        absorb_scale(unscaled, true);
    set_current_to(unscaled, record);
}

void solve_geometry::set_current_to(const transform &target, bool record) {
    if (record && records_steps()) {
        // Must be worked out before selected() is overwritten, as it is what leads from the
        // present motion to `target`.
        const transform change = composed(target, inverse_of(current_transform()));
        step = std::make_unique<transform>(step ? composed(change, *step) : change);
    }
    const bool from_start = counts_from_start(current_evaluation_mode());
    // Solves target = selected * way_back(): for a target shift of 7 and a way back of -3, the
    // selected shift is 10.
    selected() = from_start ? composed(target, inverse_of(way_back())) : target;
}

void solve_geometry::translate_current(vector2 shift, bool record) {
    move(record, [=](transform &moved) { moved.translate(shift); });
}

// The squares of `sine` and `cosine` must add up to about 1, since composed() mends only small
// departures.
void solve_geometry::rotate_current_about(vector2 pivot, double sine, double cosine, bool record) {
    transform_by_current(transform().set_rotation_about(pivot, sine, cosine), record);
}

void solve_geometry::rotate_current_by_angle(double angle, bool record) {
    transform_by_current(transform().set_rotation_angle(angle), record);
}

void solve_geometry::offset_current_1(double change, bool record) {
    move(record, [=](transform &moved) { moved.add_offset_1(change); });
}

void solve_geometry::offset_current_2(double change, bool record) {
    move(record, [=](transform &moved) { moved.add_offset_2(change); });
}

void solve_geometry::scale_current_about(vector2 pivot, double factor, bool record) {
    move(record, [=](transform &moved) { moved.scale_about(pivot, factor); });
}

void solve_geometry::scale_current_by(double factor, bool record) {
    move(record, [=](transform &moved) { moved.scale_by(factor); });
}

// Rewrites `motion`, not the shape. What is kept of it depends on which sizes and position the
// kind has.
void solve_geometry::absorb_scale(transform &motion, bool raw) const {
    const bool current = !raw;
    const double growth = motion.scale - 1.0;
    // The new offset makes the size `scale` times what it was: size 4, offset 1 and scale 3 give 1
    // + 2 * 5 = 11, and 4 + 11 = 3 * 5.
    const auto grown = [growth](double offset, double size) { return offset + growth * (size + offset); };
    const auto keeping_position = [&] {
        transform rigid = rotation_of(motion);
        // Lets the position land where the scaled motion would put it: position 2, scale 3 and
        // shift 1 give a shift of 1 + 2 * 2 = 5, and 2 + 5 = 3 * 2 + 1.
        rigid.translation = motion.translation + growth * motion.rotate_direction(position(current));
        return rigid;
    };

    transform absorbed;
    switch (kind) {
    case GRX_POINT:
    case GRX_LINE:
        absorbed = keeping_position();
        break;
    case GRX_CIRCLE:
    case GRX_CIRCLE_IN_SET:
        absorbed = keeping_position();
        absorbed.offset_1 = grown(motion.offset_1, circle_radius(current));
        absorbed.offset_2 = motion.offset_2;
        break;
    case GRX_ELLIPSE:
        absorbed = keeping_position();
        absorbed.offset_1 = grown(motion.offset_1, ellipse_major_radius(current));
        absorbed.offset_2 = grown(motion.offset_2, ellipse_minor_radius(current));
        break;
    case GRX_PARAMETRIC:
    case GRX_SPLINE:
        absorbed = rotation_of(motion);
        break;
    case GRX_LINEAR_PATTERN:
        absorbed = rotation_of(motion);
        absorbed.offset_1 = grown(motion.offset_1, pattern_value(current));
        break;
    case GRX_CIRCULAR_PATTERN:
        // `absorbed` is still the identity, so nothing of the motion is kept.
        break;
    case GRX_OFFSET_OF_CURVE:
    case GRX_OFFSET_OF_ELLIPSE:
        absorbed.offset_1 = grown(motion.offset_1, offset_distance(current));
        break;
    default:
        // Returns instead of breaking, so that `motion` keeps its scale for the remaining kinds.
        return;
    }
    motion = absorbed;
}

// ---- Stages ----

void solve_geometry::reset_current_transform(bool to_raw_values) {
    // Where way_back() takes part, an identity would leave the shape moved by it; selecting its
    // inverse makes the product the identity, and the raw values show.
    const bool cancels_second =
        counts_from_start(current_evaluation_mode()) && !is_re_solve() && (to_raw_values || !starts_fresh);
    selected() = cancels_second ? inverse_of(way_back()) : transform();
    // Or the next stage would take the recorded step back once more.
    if (step && records_steps())
        step->set_identity();
}

// Recognises the state that reset_current_transform() leaves when it cancels way_back(); in other
// modes it is false even for an identity.
bool solve_geometry::is_back_at_raw_values() const {
    return counts_from_start(current_evaluation_mode()) && selected_transform() == inverse_of(way_back());
}

void solve_geometry::reset_main_transforms() { transforms.fill(transform()); }

void solve_geometry::reset_transforms() {
    reset_main_transforms();
    before_plan.reset();
    if (step)
        step->set_identity();
    if (saved_step)
        saved_step->set_identity();
}

void solve_geometry::note_way() {
    const vector2 way = position() - position(false);
    // A shorter way is ignored, so `way_here` keeps the last noticeable one while the shape rests.
    if (way.length() > linear_resolution())
        way_here = way;
}

void solve_geometry::store_inverse_transform() {
    transforms[WAY_BACK] = inverse_of(transforms[RESULT_MOTION]);
}

void solve_geometry::invert_selected_transform() { selected() = inverse_of(selected()); }

void solve_geometry::exchange_transforms() {
    // Saved because the slot is overwritten before its inverse is needed. Shifts of 5 and -3
    // become 3 and -5, and a second exchange restores them.
    const transform old_first = transforms[RESULT_MOTION];
    transforms[RESULT_MOTION] = inverse_of(transforms[WAY_BACK]);
    transforms[WAY_BACK] = inverse_of(old_first);
    if (step && saved_step)
        std::swap(step, saved_step);
}

void solve_geometry::commit_transforms(bool keep) {
    transform &working = selected();
    transform &second = transforms[WAY_BACK];
    switch (current_evaluation_mode()) {
    case MODE_RESULT:
        second = is_re_solve() ? inverse_of(working) : working;
        working.set_identity();
        break;
    case MODE_TRIAL:
        working.set_identity();
        break;
    case MODE_TRIAL_FROM_START:
        // Without `keep`, the inversion below gives WAY_BACK its old value again, so the trial
        // leaves no trace there.
        working = keep ? transforms[RESULT_MOTION] : inverse_of(second);
        [[fallthrough]];
    case MODE_RESULT_FROM_START:
        // The raw values hold the last solution by now, so its inverse leads back to the drawing.
        second = inverse_of(working);
        // WAY_BACK has to be set from the full motion before the step is taken out. With a motion
        // of 8 and a step of 3, WAY_BACK is -8 and the working motion 5: together -3, the solution
        // without its recorded step.
        if (starts_fresh || is_re_solve())
            working.set_identity();
        else if (step)
            working = composed(inverse_of(*step), working);
        break;
    case MODE_DRAWN:
    case MODE_TRIAL_AGAINST_RESULT:
        break;
    }

    // Comes after the switch, which still needs `step`; the exchange leaves an identity there for
    // the next stage.
    if (step && records_steps()) {
        if (!saved_step)
            saved_step = std::make_unique<transform>();
        *saved_step = std::exchange(*step, transform());
    }
}

void solve_geometry::set_motion_before_plan(const transform &earlier) {
    // An identity is stored as null, so count_from_initial() then reports that nothing was
    // changed.
    before_plan = earlier.is_full_identity() ? nullptr : std::make_unique<transform>(earlier);
}

bool solve_geometry::count_from_initial() {
    if (!before_plan)
        return false;
    for (const transform_slot slot : {RESULT_MOTION, TRIAL_MOTION})
        transforms[slot] = composed(transforms[slot], *before_plan);
    // The inverse goes on the other side, since inverting a product reverses its order. With an
    // earlier shift of 2, a result of 5 becomes 7 and a way back of -5 becomes -7. Freeing
    // `before_plan` afterwards keeps a second call from adding it twice.
    transforms[WAY_BACK] = composed(inverse_of(*before_plan), transforms[WAY_BACK]);
    before_plan.reset();
    return true;
}

void solve_geometry::free_saved_transforms() {
    step.reset();
    saved_step.reset();
}

} // namespace sketch_solver
