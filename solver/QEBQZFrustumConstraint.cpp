// What the engine reads of constraints.

#include "solver/QEBQZFrustumConstraint.h"

#include "curveops/geometry_distance.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZLineBd.h"
#include "model/QEBQZTolerance.h"
#include "model/curve_samples.h"
#include "solver/QEBQZConstraint.h"
#include "solver/engine_nodes.h"

#include <algorithm>
#include <cmath>

using namespace sketch_solver;

namespace {

/// Where a free-form curve is touched by an edge that moves as little as it can. The place that is nearest to
/// the endless line may be a crossing far from what is drawn.
std::optional<double> place_to_touch(const QEBQZCurveBd &curve, const QEBQZLineBd &edge) {
    curve_samples samples;
    // A chord needs two samples, and the clamp below needs an upper bound of at least 1. The
    // caller then falls back to the plain distance.
    if (FAILED(samples.take_coarse(curve)) || samples.size() < 2)
        return std::nullopt;

    // So well does a hand draw a direction. What lies beyond the ends may be off by as much.
    constexpr double slope_of_a_hand = 0.1;
    const QEBQZMathDirection &along = edge.GetDirection();
    const double length = edge.GetBegin().DistanceTo(edge.GetEnd());
    // The signed sine of the angle between the edge and the chord that ends at sample `end`. The
    // clamp lets the first and the last sample, which have one chord only, use it for both sides.
    const auto turn_to_chord = [&](int end) {
        end = std::clamp(end, 1, samples.size() - 1);
        return along ^ QEBQZMathDirection(samples.point(end) - samples.point(end - 1));
    };
    double least_way = HUGE_VAL, place = samples.param(0);
    for (int i = 0; i < samples.size(); ++i) {
        // Between two chords on either side of its direction, the edge touches the corner as it is.
        const double before = turn_to_chord(i), after = turn_to_chord(i + 1);
        // Sines of 0.2 and 0.05 cost 0.05, the smaller turn; 0.2 and -0.1 cost nothing, as the
        // edge's direction lies between them.
        const double turn = before * after > 0 ? std::min(std::abs(before), std::abs(after)) : 0.0;
        double foot = 0.0;
        // The cost is a length: the shift onto the endless line, the way an end swings when the
        // edge turns, and a tenth of the gap to the edge as drawn. For an edge of length 10, a
        // crossing on it at a sine of 0.5 costs 0 + 5 + 0 = 5. A sample 1 beside it with a
        // parallel chord costs 1 + 0 + 0.1 = 1.1 and wins.
        const double way = std::abs((samples.point(i) - edge.GetOrigin()) ^ along) + turn * length +
                           slope_of_a_hand * edge.EvalDistance(samples.point(i), foot);
        // Of equal costs the first along the curve stays.
        if (way < least_way) {
            least_way = way;
            place = samples.param(i);
        }
    }
    return place;
}

} // namespace

dimension_type_code QEBQZFrustumConstraint::dimension_type(void *constraint) {
    using enum QEB2DCstType;
    const auto *element = element_of<QEBQZConstraint>(constraint);
    if (!element)
        return GRX_DISTANCE;
    switch (element->GetCstType()) {
    case Distance:
        // As a parallelism, a measured distance keeps the direction but demands no length; the 0.0
        // that dimension_value answers for it must not be read as one.
        return element->GetCstMode() == QEB2DCstMode::Measured ? GRX_PARALLEL : GRX_DISTANCE;
    case Length:
        return GRX_DISTANCE;
    case Angle:
        return GRX_ANGLE;
    case Concentricity:
        return GRX_CONCENTRIC;
    case Radius:
        return GRX_RADIUS;
    case MajorRadius:
        return GRX_MAJOR_RADIUS;
    case MinorRadius:
        return GRX_MINOR_RADIUS;
    case Parallelism:
        return GRX_PARALLEL;
    case Perpendicularity:
        return GRX_PERPENDICULAR;
    case Tangency:
        return GRX_TANGENT;
    case Symmetry:
        return GRX_SYMMETRIC;
    case Dependence:
        return GRX_DEPENDENCE;
    case EquidistantPoint:
        return GRX_MIDPOINT;
    default:
        // Relimitations end up here as well as coincidences: the end point simply lies on its
        // curve.
        return GRX_COINCIDENT;
    }
}

double QEBQZFrustumConstraint::dimension_value(void *constraint) {
    auto *element = required_element<QEBQZConstraint>(constraint);
    // A measured constraint imposes no value, and measuring it would send notices from inside the engine.
    return element && element->GetCstMode() == QEB2DCstMode::Driving ? element->GetValue() : 0.0;
}

// Both outputs are written only when there is a direction, so the caller must look at the answer
// before reading them.
distance_direction QEBQZFrustumConstraint::directed_distance(void *constraint, vector2 *direction,
                                                             void **line) {
    const auto *element = required_element<QEBQZConstraint>(constraint);
    const optional_direction along(element ? element->GetDirection() : NULL_element);
    if (!along)
        return GRX_NOT_DIRECTED;
    *direction = {along.get()[0], along.get()[1]};
    *line = node_of<g_node>(*element->GetDirection().Get());
    // A line that was taken out of the engine does not turn.
    return *line ? GRX_PARALLEL_TO_LINE : GRX_FIXED_DIRECTION;
}

int QEBQZFrustumConstraint::dimension_point(vector2 *point, void *constraint, void *geometry) {
    const auto *element = required_element<QEBQZConstraint>(constraint);
    const QEBQZElementH curve = required_element<QEBQZElement>(geometry);
    double help[2];
    // Anything but S_OK, even a success code such as S_FALSE, counts as no help point, and `point`
    // is then left as it was.
    if (!element || !is_bounded_ellipse(curve) || element->GetHelpPoint(curve, help) != S_OK)
        return 0;
    *point = {help[0], help[1]};
    return 1;
}

// Keeps the place that the engine has arrived at, for dimension_point to start from next time.
void QEBQZFrustumConstraint::dimension_point_update(const vector2 *point, void *constraint, void *geometry) {
    const double help[2] = {point->x, point->y};
    if (constraint && geometry)
        element_of<QEBQZConstraint>(constraint)->SetHelpPoint(element_of(geometry), help);
}

// Tries three sources in turn: the stored parameter, the cheapest place to touch, and the nearest
// points of both elements. An answer of 0.0 may mean failure, but can also be a real parameter.
double QEBQZFrustumConstraint::dimension_parameter(void *constraint, void *geometry) {
    const auto *element = required_element<QEBQZConstraint>(constraint);
    const QEBQZElementH curve = required_element<QEBQZElement>(geometry);
    if (!element || curve.IsNull())
        return 0.0;
    if (double param = 0.0; element->GetHelpParam(curve, param) == S_OK)
        return param;

    const QEBQZElementH &first = element->GetElem1(), &second = element->GetElem2();
    // `geometry` has to be one of the first two elements; whatever is not the first is treated as
    // the second, here and in the last line.
    const QEBQZElementH &other = curve == first ? second : first;
    // Conics and all other constraint types go on to EvalDistance, and so does a curve that gave
    // too few samples.
    if (element->GetCstType() == QEB2DCstType::Tangency && is_bounded_line(other) &&
        is_bounded_curve(curve) && !is_kind_of(curve, QEBQZConicBd_Type))
        if (const auto place = place_to_touch(as<QEBQZCurveBd>(curve), as<QEBQZLineBd>(other)))
            return *place;

    double help1 = 0.0, help2 = 0.0;
    // The parameter of `curve` itself was already found missing above, so what can still steer the
    // search is that of the other element. A missing one is passed as null, because 0.0 would be
    // taken for a place on the curve.
    const bool has_help1 = element->GetHelpParam(first, help1) == S_OK;
    const bool has_help2 = element->GetHelpParam(second, help2) == S_OK;
    const optional_direction direction(element->GetDirection());
    double distance = 0.0, param1 = 0.0, param2 = 0.0;
    if (FAILED(EvalDistance(first, second, direction.get(), has_help1 ? &help1 : nullptr,
                            has_help2 ? &help2 : nullptr, distance, param1, param2)))
        return 0.0;
    return curve == first ? param1 : param2;
}

// Once stored, this parameter takes precedence in dimension_parameter, so the contact does not
// jump to another place between solves.
void QEBQZFrustumConstraint::dimension_parameter_update(double param, void *constraint, void *geometry) {
    if (constraint && geometry)
        element_of<QEBQZConstraint>(constraint)->SetHelpParam(element_of(geometry), param);
}

zero_diamond_choice QEBQZFrustumConstraint::resolve_zero_diamond(void *, void *, void *point1, void *point2,
                                                                 zero_diamond_choice proposal) {
    const QEBQZElementH first = element_of(point1), second = element_of(point2);
    if (first.IsNull() || second.IsNull())
        return GRX_ZD_DEFAULT;
    // The type checks must come first, since the casts rely on them. Squares are compared with the
    // squared resolution: at a resolution of 0.001, a gap of 0.0005 gives 0.00000025 against
    // 0.000001, so the points are together.
    const bool together = is_point(first) && is_point(second) &&
                          as<QEBQZCartesianPoint>(first).GetPoint().SquareDistanceTo(
                              as<QEBQZCartesianPoint>(second).GetPoint()) < QEBQZTolerance::GetResolution2();
    // The engine's own proposal stands unless two points coincide.
    return together ? GRX_ZD_POINTS : proposal;
}
