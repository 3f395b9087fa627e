/*
 * Builds, combines, inverts and examines plane similarities held as a cosine and sine pair, a
 * scale, a translation and two radius offsets. The setters that replace a transform start from the
 * identity, so offsets and scale left from earlier use do not survive. Added turns are built as
 * temporary transforms and composed after the present one, while scaling works on the fields
 * directly.
 */
#include "engine/base/transform.h"

#include "engine/base/angles.h"
#include "engine/base/evaluation_mode.h"
#include "engine/base/operation_codes.h"

#include <algorithm>
#include <array>

namespace sketch_solver {

transform &transform::set_translation(vector2 shift) {
    set_identity();
    translation = shift;
    return *this;
}

transform &transform::set_rotation_angle(double angle) {
    set_identity();
    cosine = std::cos(angle);
    sine = std::sin(angle);
    return *this;
}

transform &transform::set_rotation_about(vector2 centre, double turn_sine, double turn_cosine) {
    set_identity();
    const double length = vector2{turn_cosine, turn_sine}.length();
    if (length < linear_resolution())
        return *this;

    cosine = turn_cosine / length;
    sine = turn_sine / length;
    // This shift keeps the centre in place. With centre (1, 0), sine 1 and cosine 0 it is (1, 1):
    // the turn takes the centre to (0, -1), and the shift brings it back to (1, 0).
    translation = {(1.0 - cosine) * centre.x - sine * centre.y, sine * centre.x + (1.0 - cosine) * centre.y};
    return *this;
}

transform transform::from_matrix(const double *matrix) {
    transform result;
    result.set_from_matrix(matrix);
    return result;
}

transform &transform::set_average(const transform &a, const transform &b) {
    if (a.is_identity())
        return *this = b;
    if (b.is_identity())
        return *this = a;

    // Opposite rotations have no mean: take a quarter turn on from the first.
    const vector2 mean = 0.5 * vector2{a.cosine + b.cosine, a.sine + b.sine};
    const double length = mean.length();
    const vector2 rotation = length > linear_resolution() ? mean / length : vector2{a.sine, -a.cosine};

    // Built apart from this transform, because `a` or `b` may be the very object that is being
    // replaced.
    transform result;
    result.cosine = rotation.x;
    result.sine = rotation.y;
    result.translation = 0.5 * (a.translation + b.translation);
    result.scale = 0.5 * (a.scale + b.scale);
    return *this = result;
}

void transform::set_from_matrix(const double *matrix) {
    cosine = matrix[0];
    sine = matrix[1];
    translation = {matrix[2], matrix[5]};
    const double length = vector2{cosine, sine}.length();
    // Only the rotation pair is normalised; the translation is taken as given. A pair too short to
    // have a direction is not divided.
    if (length > epsilon && std::abs(length - 1.0) > epsilon) {
        cosine /= length;
        sine /= length;
    }
}

int transform::get_parts(double *matrix, double *first_offset, double *second_offset, double *factor) const {
    if (matrix)
        std::ranges::copy(
            std::array{cosine, sine, translation.x, -sine, cosine, translation.y, 0.0, 0.0, 1.0}, matrix);

    int parts = is_identity() ? 0 : GRX_NON_IDENTITY_TRANSFORM_MATRIX;
    // An output that was not asked for adds no bit, so a missing offset or scale bit says nothing
    // about a value whose pointer was null.
    const auto hand_out = [&parts](double *output, double value, bool is_neutral, transform_part_bits bit) {
        if (!output)
            return;
        *output = value;
        if (!is_neutral)
            parts |= bit;
    };
    hand_out(first_offset, offset_1, offset_1_is_zero(), GRX_NON_ZERO_RADIUS_OFFSET1);
    hand_out(second_offset, offset_2, offset_2_is_zero(), GRX_NON_ZERO_RADIUS_OFFSET2);
    hand_out(factor, scale, is_unscaled(), GRX_NON_UNIT_SCALE);
    return parts;
}

std::optional<transform> transform::inverse() const {
    if (scale_is_zero())
        return std::nullopt;
    transform result;
    result.scale = is_unscaled() ? 1.0 : 1.0 / scale;
    result.cosine = cosine;
    result.sine = -sine;
    // Uses the scale and rotation already stored in `result`, so it must follow them. With scale
    // 2, no turn and translation (4, 0) it gives (-2, 0): the point (1, 0) goes to (6, 0), and
    // half of that less 2 is (1, 0) again.
    result.translation = -result.scale * result.rotate_direction(translation);
    result.offset_1 = -result.scale * offset_1;
    result.offset_2 = -result.scale * offset_2;
    return result;
}

void transform::rotate_about(vector2 centre, double turn_sine, double turn_cosine) {
    // The temporary turn has unit scale and no offsets, so composing it changes only the rotation
    // and the translation.
    transform().set_rotation_about(centre, turn_sine, turn_cosine).compose(*this);
}

void transform::rotate_by_angle(double angle) { transform().set_rotation_angle(angle).compose(*this); }

void transform::scale_about(vector2 centre, double factor) {
    // The old translation is scaled about the centre like any other point: with centre (1, 0),
    // factor 3 and translation (2, 0) it becomes (4, 0). The offsets stay, since they are measured
    // before scaling.
    translation = (1.0 - factor) * centre + factor * translation;
    scale *= factor;
}

void transform::add_angle(double change) {
    const double sum = angle() + change;
    cosine = std::cos(sum);
    sine = std::sin(sum);
}

double transform::angle() const { return angle_pm_pi(sine, cosine); }

bool transform::is_identity(precision level) const {
    const double shortest_shift = level == precision::strict ? zero_tolerance() : linear_resolution();
    // The cosine has to be tested as well, because a half turn has sine 0 and passes
    // `is_translation`.
    return is_translation(level) && std::abs(cosine - 1.0) < rotation_tolerance(level) &&
           translation.length_squared() <= shortest_shift * shortest_shift;
}

bool transform::is_finite() const {
    return vector2{offset_1, offset_2}.is_finite() && std::isfinite(scale) &&
           vector2{cosine, sine}.is_finite() && translation.is_finite();
}

} // namespace sketch_solver
