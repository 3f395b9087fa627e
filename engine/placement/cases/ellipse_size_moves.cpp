/*
 * Fits the size of an ellipse to a distance once its turn and its centre are settled. The turn and
 * the shift are gathered in a local step, and a copy moved by that step shows where the dimension
 * now meets the ellipse. From that angle one of three functions derives new radii: a search in two
 * parameters for a point, a direct formula for a line, or a change of one radius at the end of an
 * axis. The differences in radius join the step, which reaches the caller's motion only after the
 * last check has passed.
 */
#include "engine/placement/cases/ellipse_size_moves.h"

#include "engine/base/angles.h"
#include "engine/curves/root_finder_2d.h"
#include "engine/nodes/shapes/solve_ellipse.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/cases/curve_cases.h"
#include "engine/placement/cases/point_line_cases.h"
#include "engine/placement/sides/dimension_end_parameters.h"

namespace sketch_solver {

namespace {

/// A point lies at a signed distance from an ellipse that is scaled about its centre. The two parameters are
/// the angle of its foot and the scale.
class scaled_ellipse_functor_2d final : public pair_functor {
public:
    // The range of scales excludes zero and negative values, so the search cannot collapse the
    // ellipse or turn it inside out.
    scaled_ellipse_functor_2d(const solve_geometry &ellipse, vector2 point, double offset)
        : ellipse_(ellipse), point_(point), offset_(offset),
          scales_(parameter_domain::value_interval_domain(angular_resolution(), 1.0 / angular_resolution())) {
    }

    const solve_geometry *curve(pair_side side) const override {
        return side == FIRST_CURVE ? &ellipse_ : nullptr;
    }
    const parameter_domain &domain(pair_side side) const override {
        return side == FIRST_CURVE ? parameter_domain::angle_domain() : scales_;
    }
    double step_limit(pair_side side, double from) const override {
        // A step takes away at most nine tenths of the present scale, which therefore stays
        // positive: from 1.0 it can fall to 0.1 at the lowest.
        return side == FIRST_CURVE ? quarter_turn : 0.9 * from;
    }

    /// Scaling changes no tangent, so the frame of the unscaled ellipse serves.
    std::optional<pair_function_value> evaluate(double angle, double scale) override {
        const curve_frame at = curve_frame_at(ellipse_, angle);
        if (!at.has_tangent())
            return std::nullopt;
        const vector2 centre = ellipse_.ellipse_centre();
        const vector2 spoke = at.point - centre;
        const vector2 away = centre + scale * spoke - point_;
        // The first pair is zero when the known point lies on the normal at the foot and at the
        // required offset along it. The second is its derivative by the angle: the scaled foot
        // moves along the tangent, so `scale * at.speed` enters only the dot product. The third is
        // the derivative by the scale, which moves the foot along the spoke.
        return pair_function_value{
            {cross(away, at.tangent) + offset_, dot(away, at.tangent)},
            {cross(away, at.tangent_rate), dot(away, at.tangent_rate) + scale * at.speed},
            {cross(spoke, at.tangent), dot(spoke, at.tangent)}};
    }

private:
    const solve_geometry &ellipse_;
    vector2 point_;
    double offset_;
    parameter_domain scales_;
};

/// New radii, and the angle at which the dimension then meets the ellipse.
struct resized_ellipse {
    double major_radius;
    double minor_radius;
    double angle;
};

resized_ellipse scaled_by(const solve_geometry &ellipse, double scale, double angle) {
    return {scale * ellipse.ellipse_major_radius(), scale * ellipse.ellipse_minor_radius(), angle};
}

std::optional<resized_ellipse> scale_to_point(const pair_move &distance, double angle) {
    const solve_geometry &ellipse = *distance.first;
    // The search starts from the present foot at the present size, so that a nearby solution is
    // preferred.
    scaled_ellipse_functor_2d condition(ellipse, distance.position(), offset_along_normal(distance));
    param_result root = root_finder_2d(condition).solve(angle, 1.0);
    if (!root.found()) {
        // A centre of curvature tells no way to go. The ellipse through the point always does.
        const vector2 spoke = distance.position() - ellipse.ellipse_centre();
        // The ratio of the two lengths is the scale at which the rim reaches the point: 15 over a
        // rim of 10 gives 1.5. The offset is left to the search.
        const double through = ellipse_angle_of(ellipse, spoke);
        const vector2 rim = ellipse.evaluate(through).point - ellipse.ellipse_centre();
        root = root_finder_2d(condition).solve(through, spoke.length() / rim.length());
    }
    if (!root.found())
        return std::nullopt;
    return scaled_by(*distance.first, root.second.value, root.first.value);
}

/// The factor on the spoke at `angle` that puts its end at the required distance from the known line.
std::optional<double> stretch_to_line(const pair_move &distance, double angle) {
    const vector2 centre = distance.first->ellipse_centre();
    const double reach = cross(distance.first->evaluate(angle).point - centre, distance.direction());
    // A spoke that runs along the line comes no nearer to it at any scale. The negated comparison
    // also turns away a reach that is not a number.
    if (!(std::abs(reach) >= linear_resolution()))
        return std::nullopt;
    // Solves offset of the centre + factor * reach = required offset. With the centre at 12, a
    // reach of -8 and a required offset of 0 the factor is 1.5; with a required offset of 20 it is
    // -1.
    return (-distance.signed_value() - offset_from_line(centre, *distance.second)) / reach;
}

// No search is needed here, because scaling keeps the tangent at each angle and so the foot
// towards a line stays at the same angle.
std::optional<resized_ellipse> scale_to_line(const pair_move &distance, double angle) {
    const std::optional<double> scale = stretch_to_line(distance, angle);
    if (!scale)
        return std::nullopt;
    // Where the new centre lies beyond the line, the opposite side of the ellipse meets it.
    return scaled_by(*distance.first, std::abs(*scale), *scale < 0.0 ? angle + half_turn : angle);
}

std::optional<resized_ellipse> snap_to_vertex(const pair_move &distance, double angle) {
    const solve_geometry &ellipse = *distance.first;
    // Rounds to the nearest end of an axis: 100 degrees gives quarter 1. Even quarters, negative
    // ones included, are ends of the major axis and odd ones of the minor axis.
    const double quarters = std::floor(angle / quarter_turn + 0.5);
    const curve_frame vertex = curve_frame_at(ellipse, quarters * quarter_turn);
    const vector2 to_known = distance.position() - ellipse.ellipse_centre();
    resized_ellipse resized = scaled_by(ellipse, 1.0, vertex.parameter);
    // A reference into the result, so scaling it below changes this radius and leaves the other
    // alone.
    double &radius = std::fmod(quarters, 2.0) == 0.0 ? resized.major_radius : resized.minor_radius;

    // Stays zero when a line is not parallel to the tangent at the vertex. The radius then becomes
    // zero too, which the caller rejects as too small.
    double stretch = 0.0;
    if (distance.second->kind != GRX_LINE)
        stretch = std::copysign((to_known.length() - offset_along_normal(distance)) / radius,
                                dot(to_known, vertex.normal()));
    else if (std::abs(cross(vertex.tangent, distance.direction())) < angular_resolution())
        stretch = stretch_to_line(distance, vertex.parameter).value_or(0.0);
    radius *= std::abs(stretch);
    if (stretch < 0.0)
        resized.angle += half_turn;
    return resized;
}

} // namespace

placement_level resize_ellipse_to_constraint(const pair_move &concentric, const pair_move &distance,
                                             const pair_move *angle, ellipse_resizing how,
                                             transform &motion) {
    const geometry_type_code known = distance.second->folded_kind();
    if (known != GRX_POINT && known != GRX_LINE)
        return LEVEL_NOT_PLACED;

    transform step;
    if (angle)
        move_to_angle(*angle, step, angle->first->position());
    place_case_position_offset(concentric, {}, step);
    // The foot depends on where the ellipse lies and how it is turned, so it is sought on a copy
    // that has made both moves.
    const solve_geometry_copy ellipse = moved_copy(*distance.first, step);
    const pair_move from_centre = distance.with_first(ellipse);
    const end_parameter start = dimension_end_parameter(ellipse, distance.value_object, *distance.second);
    if (!start.found)
        return LEVEL_NOT_PLACED;

    const auto resize = how == ellipse_resizing::snap ? snap_to_vertex
                        : known == GRX_LINE           ? scale_to_line
                                                      : scale_to_point;
    const std::optional<resized_ellipse> resized = resize(from_centre, start.value);
    // Written as a negated comparison so that a radius that is not a number fails as well.
    if (!resized || !(std::min(resized->major_radius, resized->minor_radius) >= linear_resolution()))
        return LEVEL_NOT_PLACED;
    // The transform takes changes of radius, not radii: going from 10 to 12 adds 2.
    step.add_offset_1(resized->major_radius - ellipse.ellipse_major_radius());
    step.add_offset_2(resized->minor_radius - ellipse.ellipse_minor_radius());
    step.compose(motion);
    pass_help_parameter(ellipse, distance.value_object, resized->angle);
    // The opposite edge touches from now on where the centre has passed the line.
    if (known == GRX_LINE && distance.value_object && distance.value == 0.0)
        record_tangent_sense(*distance.second, ellipse, resized->angle, *distance.value_object);
    return LEVEL_EXACT;
}

} // namespace sketch_solver
