/*
 * Finds the linear map that gives two distances, or an angle, the values asked for. A frame holds
 * two axes, a scale factor along each, and the cosine and sine of the angle at which their images
 * stand. solve_construction_case sets up the axes and lets find_scale choose the equations for the
 * factors, depending on which distances have a line; frame_from_angle takes its axes from a shear
 * and tests candidate ratios of the factors. construction_map_point applies the finished frame.
 * The frame is written during the search, so its contents count only when the answer is found.
 */
#include "engine/curves/construction_frame.h"

#include "engine/base/angles.h"
#include "engine/curves/polynomial_roots.h"

#include <algorithm>

namespace sketch_solver {

namespace {

using enum construction_result;

/// `v` as a sum of multiples of the two axes.
vector2 coordinates_in(const construction_frame &frame, vector2 v) {
    // Cramer's rule: the cross product with one axis removes that axis's part. The divisor
    // vanishes for parallel axes, so spans_the_plane has to hold first.
    return vector2{cross(v, frame.second_axis), cross(frame.first_axis, v)} /
           cross(frame.first_axis, frame.second_axis);
}

/// The condition `xx x^2 + xy x y + yy y^2 = 1` on the two scale factors.
struct centred_form {
    double xx = 0.0;
    double xy = 0.0;
    double yy = 0.0;

    centred_form transposed() const { return {yy, xy, xx}; }
};

bool is_negligible(double coefficient) { return std::abs(coefficient) < angular_resolution(); }

vector2 transposed(vector2 v) { return {v.y, v.x}; }

/// Of the positive roots the one that stretches least.
construction_result positive_root(double a, double b, double c, double &root) {
    std::optional<real_roots> roots = solve_quadratic(a, b, c);
    if (!roots)
        return degenerate;
    // Only the front root is tested, so this depends on the larger root standing first.
    if (roots->empty() || !(roots->front() > 0.0))
        return no_solution;
    // A second root that is negative or nearly zero is no candidate, and the front one is taken
    // without comparison.
    root = roots->back() > angular_resolution() ? ratio_nearer_one(roots->front(), roots->back())
                                                : roots->front();
    return found;
}

/// The other factor when the one along the first axis is known.
construction_result complete(const centred_form &form, double x, vector2 &scale) {
    scale.x = x;
    // With x known, the form becomes a quadratic in y: yy y^2 + (xy x) y + (xx x^2 - 1) = 0.
    return positive_root(form.yy, form.xy * x, form.xx * x * x - 1.0, scale.y);
}

construction_result common_point_of_forms(const centred_form &one, const centred_form &other,
                                          vector2 &scale) {
    // A distance along an axis gives that factor by itself.
    for (const auto &[alone, rest] : {std::pair(one, other), std::pair(other, one)}) {
        // With the other two coefficients gone, xx x^2 = 1 remains; xx = 0.25 gives x = 2. The
        // other form then yields y.
        if (is_negligible(alone.xy) && is_negligible(alone.yy) && alone.xx > 0.0)
            return complete(rest, 1.0 / std::sqrt(alone.xx), scale);
        if (is_negligible(alone.xy) && is_negligible(alone.xx) && alone.yy > 0.0) {
            // In the transposed form y plays the part of x, so complete writes the factors in
            // swapped places and they must be swapped back, even after a failure.
            const construction_result result = complete(rest.transposed(), 1.0 / std::sqrt(alone.yy), scale);
            scale = transposed(scale);
            return result;
        }
    }

    // The difference of the two forms knows only the ratio of the factors.
    double ratio = 0.0;
    // Subtracting removes the 1 on the right, and dividing by x^2 leaves a quadratic in y / x. For
    // x^2 + 0.25 y^2 = 1 and 0.25 x^2 + y^2 = 1 the ratio is 1, the first form at (1, 1) is 1.25,
    // and both factors become 1 / sqrt(1.25), about 0.894.
    if (const auto result = positive_root(one.yy - other.yy, one.xy - other.xy, one.xx - other.xx, ratio);
        result != found)
        return result;
    const double unscaled = (one.yy * ratio + one.xy) * ratio + one.xx;
    if (!(unscaled > 0.0))
        return no_solution;
    scale = vector2{1.0, ratio} / std::sqrt(unscaled);
    return found;
}

/// A distance with its line, if it has one, first.
class frame_distance {
public:
    explicit frame_distance(const construction_distance &distance)
        : line_(distance.kinds == construction_pair::two_points ? nullptr : distance.first),
          value_(distance.on_negative_side ? -distance.value : distance.value),
          span_(distance.second->position() - distance.first->position()) {
        // The line may be given second. Turning the span round makes it run from the line to the
        // other geometry in either case, which the signs in area_form and factor_across_line need.
        if (line_ && line_->kind != GRX_LINE) {
            line_ = distance.second;
            span_ = -span_;
        }
    }

    bool has_line() const { return line_ != nullptr; }
    bool is_zero() const { return std::abs(value_) < linear_resolution(); }
    vector2 direction() const { return line_ ? line_->line_direction() : unit_vector(-span_); }

    /// Between two points.
    centred_form length_form(const construction_frame &frame) const {
        // The squared length of the scaled span, divided by the squared distance, has to be 1. On
        // perpendicular axes a span (3, 4) with distance 10 gives 0.09 x^2 + 0.16 y^2 = 1, which x
        // = y = 2 meets. The sign of the distance is lost in the squares.
        const vector2 parts = coordinates_in(frame, span_) / value_;
        return {parts.x * parts.x, 2.0 * frame.cosine * parts.x * parts.y, parts.y * parts.y};
    }

    /// From a line that runs through the two points of `base`: the area that the two spans enclose.
    centred_form area_form(const construction_frame &frame, const frame_distance &base) const {
        // The line may run against the span of its two points, which would turn the sign of the
        // area.
        const double sense = dot(direction(), base.span_) < 0.0 ? -1.0 : 1.0;
        const double area =
            frame.sine * cross(coordinates_in(frame, span_), coordinates_in(frame, base.span_));
        // Area divided by base length is the distance from the line, and the base has its required
        // length once the other condition holds. The area grows with x y, so the other
        // coefficients stay zero.
        return {.xy = sense * area / (value_ * std::abs(base.value_))};
    }

    /// From a line along one axis, which gives the factor along the other; that one is set, and the other
    /// zero.
    std::optional<vector2> factor_across_line(const construction_frame &frame) const {
        const vector2 parts = frame.sine * coordinates_in(frame, span_) / value_;
        const auto inverse = [](double stretch, vector2 which) {
            return is_negligible(stretch) ? std::nullopt : std::optional(which / stretch);
        };
        // Stretching along the line does not change the distance from it, so only the factor of
        // the other axis can be found. On perpendicular axes with sine 1, a line along the first
        // axis, a part of -2 along the second and a distance of 6 give a stretch of 1/3 and a
        // factor of 3.
        if (std::abs(cross(direction(), frame.first_axis)) < linear_resolution())
            return inverse(-dot(direction(), frame.first_axis) * parts.y, {0.0, 1.0});
        if (std::abs(cross(direction(), frame.second_axis)) < linear_resolution())
            return inverse(dot(direction(), frame.second_axis) * parts.x, {1.0, 0.0});
        // A line along neither axis ties both factors together, and the callers report that as
        // degenerate.
        return std::nullopt;
    }

private:
    const solve_geometry *line_;
    double value_;
    vector2 span_;
};

construction_result frame_from_distance_and_line(construction_frame &frame,
                                                 const frame_distance &between_points,
                                                 const frame_distance &from_line) {
    const std::optional<vector2> known = from_line.factor_across_line(frame);
    if (!known)
        return degenerate;
    // The part that was not set is exactly zero, so this tells which factor is known.
    if (known->x != 0.0)
        return complete(between_points.length_form(frame), known->x, frame.scale);
    const construction_result result =
        complete(between_points.length_form(frame).transposed(), known->y, frame.scale);
    frame.scale = transposed(frame.scale);
    return result;
}

construction_result frame_from_two_lines(construction_frame &frame, const frame_distance &first,
                                         const frame_distance &second) {
    const std::optional<vector2> one = first.factor_across_line(frame);
    const std::optional<vector2> other = second.factor_across_line(frame);
    // Two factors along one axis have a product other than zero: both lines then run the same way,
    // and the other factor stays undetermined.
    if (!one || !other || dot(*one, *other) != 0.0)
        return degenerate;
    frame.scale = *one + *other;
    return found;
}

construction_result find_scale(construction_frame &frame, const frame_distance &first,
                               const frame_distance &second, construction_line line) {
    if (first.has_line() && second.has_line())
        return frame_from_two_lines(frame, first, second);
    // Swapping puts the distance with the line second, and the next call cannot swap again, as two
    // lines were dealt with above. The frame keeps its axes.
    if (first.has_line())
        return find_scale(frame, second, first, line);
    if (!second.has_line())
        return common_point_of_forms(first.length_form(frame), second.length_form(frame), frame.scale);
    if (line == construction_line::through_the_points)
        return common_point_of_forms(first.length_form(frame), second.area_form(frame, first), frame.scale);
    return frame_from_distance_and_line(frame, first, second);
}

construction_frame frame_along(const frame_distance &first, const frame_distance &second) {
    construction_frame frame{first.direction(), second.direction()};
    // One line gives one axis; a perpendicular second axis makes its factor act straight on the
    // distance from the line.
    if (first.has_line() && !second.has_line())
        frame.second_axis = frame.first_axis.perpendicular();
    else if (second.has_line() && !first.has_line())
        frame.first_axis = frame.second_axis.perpendicular();
    // Taking both from the axes themselves keeps the angle between them, so without a shear only
    // the factors change anything.
    frame.cosine = dot(frame.first_axis, frame.second_axis);
    frame.sine = cross(frame.first_axis, frame.second_axis);
    return frame;
}

bool spans_the_plane(const construction_frame &frame) {
    return std::abs(cross(frame.first_axis, frame.second_axis)) >= angular_resolution();
}

} // namespace

bool construction_frame::is_identity() const {
    // The axes may point anywhere: the map changes nothing when their own angle is the one asked
    // for and both factors are 1.
    return std::max({std::abs(dot(first_axis, second_axis) - cosine),
                     std::abs(cross(first_axis, second_axis) - sine), std::abs(scale.x - 1.0),
                     std::abs(scale.y - 1.0)}) < epsilon;
}

vector2 construction_map_point(const construction_frame &frame, vector2 point) {
    const vector2 parts = coordinates_in(frame, point);
    const vector2 turned_axis =
        frame.cosine * frame.first_axis - frame.sine * frame.first_axis.perpendicular();
    // The first axis keeps its direction and the second is replaced by one at the required angle.
    // The map is linear, so the origin stays where it is.
    return frame.scale.x * parts.x * frame.first_axis + frame.scale.y * parts.y * turned_axis;
}

construction_result frame_from_shear(construction_frame &frame, const construction_shear &shear) {
    frame = {shear.first_line->line_direction(),
             shear.second_line->line_direction(),
             {1.0, 1.0},
             std::cos(shear.angle),
             std::sin(shear.angle)};
    // The frame is filled in even when the lines are parallel, so the answer has to be checked
    // before it is used.
    return spans_the_plane(frame) ? found : degenerate;
}

construction_result solve_construction_case(construction_frame &frame, construction_distance first,
                                            construction_distance second, const construction_shear *shear,
                                            construction_line line) {
    const frame_distance one(first), other(second);
    if (shear)
        frame_from_shear(frame, *shear);
    else
        frame = frame_along(one, other);
    // This check also covers the answer of frame_from_shear, which is not looked at above.
    if (!spans_the_plane(frame))
        return degenerate;
    // The forms divide by the distances, so a zero has to be turned away before find_scale.
    if (one.is_zero() || other.is_zero())
        return no_solution;
    if (const construction_result result = find_scale(frame, one, other, line); result != found)
        return result;

    // A negative distance between two points asks for them the other way round.
    if (!one.has_line() && !other.has_line()) {
        frame.scale.x *= first.value < 0.0 ? -1.0 : 1.0;
        frame.scale.y *= second.value < 0.0 ? -1.0 : 1.0;
    }
    // A single negative factor reverses one of the axes, and the lines of the shear would no
    // longer stand at the required angle. Two negative ones amount to half a turn and are
    // accepted.
    return shear && frame.scale.x * frame.scale.y < 0.0 ? no_solution : found;
}

construction_result frame_from_angle(construction_frame &frame, const construction_shear &shear,
                                     const solve_geometry &from, const solve_geometry &to, double angle) {
    if (frame_from_shear(frame, shear) != found)
        return degenerate;
    // With the factor x along the first axis, the cross product of the two images is linear in x, and their
    // dot product quadratic.
    const vector2 one = coordinates_in(frame, from.line_direction());
    const vector2 other = coordinates_in(frame, to.line_direction());
    const double sine = std::sin(angle);
    const std::optional<real_roots> roots = solve_quadratic(
        sine * one.x * other.x, -std::cos(angle) * frame.sine * cross(one, other), sine * one.y * other.y);
    if (!roots)
        return degenerate;

    for (const double x : *roots) {
        // An angle depends only on the ratio of the factors, so the larger one is set to 1 for a
        // positive root: 4 becomes (1, 0.25), and 0.5 becomes (0.5, 1).
        frame.scale = x > 1.0 ? vector2{1.0, 1.0 / x} : vector2{x, 1.0};
        const vector2 image = construction_map_point(frame, from.line_direction());
        const vector2 other_image = construction_map_point(frame, to.line_direction());
        const double reached = std::atan2(cross(image, other_image), dot(image, other_image));
        // A root is accepted on the angle measured between the mapped directions, with its sign.
        // Normalising the difference keeps angles a full turn apart from being told apart.
        if (x > 0.0 && std::abs(normalise_angle(reached - angle)) <= angular_resolution())
            return found;
    }
    return no_solution;
}

} // namespace sketch_solver
