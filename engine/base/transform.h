#pragma once

#include "engine/base/resolution_context.h"
#include "engine/base/vector2.h"

#include <optional>

namespace sketch_solver {

/// How closely a transform is examined: down to rounding, or down to the resolutions of the instance.
enum class precision { strict, loose };

/// A similarity of the plane together with a change of up to two radii: what solving does to a geometry.
/// A point (x, y) goes to k (c x + s y, c y - s x) + translation, so a positive angle turns CLOCKWISE.
class transform {
public:
    /// Added to the radius of a circle or the major radius of an ellipse, before scaling.
    double offset_1 = 0.0;
    /// Added to the minor radius of an ellipse, before scaling.
    double offset_2 = 0.0;
    double scale = 1.0;
    double cosine = 1.0;
    double sine = 0.0;
    vector2 translation;

    /// The rigid motion of a 3 x 3 matrix whose rows are (c, s, tx), (-s, c, ty), (0, 0, 1).
    static transform from_matrix(const double *matrix);

    // Each of these replaces the whole transform, and answers it.
    transform &set_identity() { return *this = transform(); }
    transform &set_translation(vector2 shift);
    transform &set_rotation_angle(double angle);
    /// A turn about `centre`. The pair need not be normalised; one shorter than the linear resolution
    /// gives the identity.
    transform &set_rotation_about(vector2 centre, double turn_sine, double turn_cosine);
    /// Half-way between two transforms, without offsets; if one is the identity, the other as it stands.
    transform &set_average(const transform &a, const transform &b);

    /// Takes the rigid motion from a matrix and keeps the offsets and the scale.
    void set_from_matrix(const double *matrix);
    /// Writes the outputs that are not null, the matrix without the scale, and answers which of them differ
    /// from the identity (`transform_part_bits`; the matrix bit also when it was not asked for).
    int get_parts(double *matrix, double *first_offset, double *second_offset, double *factor) const;

    /// Empty when the scale is zero.
    std::optional<transform> inverse() const;
    /// This transform applied after `first`; offsets add up.
    transform operator*(const transform &first) const;
    /// Makes `other` the transform that applies this one after it.
    void compose(transform &other) const { other = *this * other; }

    // Each of these adds a motion that follows the present one.
    void translate(vector2 shift) { translation += shift; }
    void rotate_about(vector2 centre, double turn_sine, double turn_cosine);
    void rotate_by_angle(double angle);
    void scale_about(vector2 centre, double factor);
    void scale_by(double factor) { scale_about({}, factor); }

    /// Changes the rotation and leaves the translation as it is. Nothing here calls it.
    void add_angle(double change);
    /// Changes a radius by `change` as measured after scaling.
    void add_offset_1(double change) { offset_1 += before_scaling(change); }
    void add_offset_2(double change) { offset_2 += before_scaling(change); }

    [[nodiscard]] vector2 rotate_direction(vector2 direction) const {
        return {cosine * direction.x + sine * direction.y, cosine * direction.y - sine * direction.x};
    }
    [[nodiscard]] vector2 apply_to_point(vector2 point) const {
        const vector2 turned = rotate_direction(point);
        return (is_unscaled() ? turned : scale * turned) + translation;
    }
    [[nodiscard]] vector2 displacement_of(vector2 point) const { return apply_to_point(point) - point; }
    /// Clockwise, in [-pi, pi].
    double angle() const;

    /// Whether no point moves; the offsets are not looked at.
    bool is_identity(precision level = precision::strict) const;
    bool is_full_identity() const { return offset_1_is_zero() && offset_2_is_zero() && is_identity(); }
    bool offset_1_is_zero() const { return std::abs(offset_1) < epsilon; }
    bool offset_2_is_zero() const { return std::abs(offset_2) < epsilon; }
    bool is_unscaled(precision level = precision::strict) const {
        return std::abs(scale - 1.0) < rotation_tolerance(level);
    }
    bool scale_is_zero(precision level = precision::strict) const {
        return std::abs(scale) < rotation_tolerance(level);
    }
    /// Whether lines stay parallel to themselves, which a half turn also achieves.
    bool is_translation(precision level = precision::strict) const {
        return std::abs(sine) < rotation_tolerance(level) && is_unscaled(level);
    }
    bool is_finite() const;
    bool operator==(const transform &) const = default;

private:
    static double rotation_tolerance(precision level) {
        return level == precision::strict ? epsilon : angular_resolution();
    }
    double before_scaling(double length) const {
        return is_unscaled() || scale_is_zero() ? length : length / scale;
    }
};

inline transform transform::operator*(const transform &first) const {
    transform both;
    both.offset_1 = offset_1 + first.offset_1;
    both.offset_2 = offset_2 + first.offset_2;
    both.scale = scale * first.scale;
    both.cosine = first.cosine * cosine - first.sine * sine;
    both.sine = first.sine * cosine + first.cosine * sine;
    both.translation = apply_to_point(first.translation);
    return both;
}

} // namespace sketch_solver
