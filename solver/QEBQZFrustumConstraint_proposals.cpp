// Weighing the dimensions that the engine considers, and creating the constraints that it settles on.

#include "solver/QEBQZFrustumConstraint.h"

#include "curveops/geometry_distance.h"
#include "host/math_values.h"
#include "model/QEBQZAxis.h"
#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZConstraintManager.h"
#include "solver/engine_nodes.h"

#include <algorithm>
#include <cmath>
#include <span>

using namespace sketch_solver;
using enum QEB2DCstType;

namespace {

using search = QEBQZConstraintIterator;

// ==== Weights ====

constexpr double rejected = -1.0;

// A null end never counts as shared: two ends that are both missing would otherwise compare equal
// and make unconnected elements look joined.
bool share_end_point(const QEBQZElementH &first, const QEBQZElementH &second) {
    constexpr int no_create = 1;
    std::array<QEBQZCartesianPointH, 2> ends1, ends2;
    QEBQZConstraintAnalysis::GetLimits(first, ends1[0], ends1[1], no_create);
    QEBQZConstraintAnalysis::GetLimits(second, ends2[0], ends2[1], no_create);
    return std::ranges::any_of(ends1, [&](const QEBQZCartesianPointH &end) {
        return !end.IsNull() && (end == ends2[0] || end == ends2[1]);
    });
}

// The two middle factors shrink towards parallel and towards perpendicular, and within the
// tolerance of either one of them turns negative, so the whole weight drops below zero. The last
// factor favours the smaller of two angles that fold to the same place. Leaving the tolerance
// aside, 45 degrees gives 20 * 0.785 * 0.785 * 5.498, about 67.8, while 135 degrees folds to 45
// but ends with 3.927, about 48.4.
double angle_weight(double angle, const QEBQZElementH &first, const QEBQZElementH &second) {
    const double tolerance = QEBQZTolerance::GetAngle(0);
    const double in_quadrant = angle > QEBPIBY2 ? std::fmod(angle, QEBPIBY2) : angle;
    double weight = 20 * (in_quadrant - tolerance) * (QEBPIBY2 - in_quadrant - tolerance) * (QEB2PI - angle);
    // Lines that meet in an end point count double, and a pair with a line that is not loose
    // counts half. A pair with both traits therefore keeps its plain weight.
    if (share_end_point(first, second))
        weight *= 2;
    if (!is_loose(first) || !is_loose(second))
        weight *= 0.5;
    return weight;
}

/// How far `param` is from the middle of a line, as a fraction of its length.
double off_middle(const QEBQZElementH &line, double param) {
    // The result is 0 at the middle, 0.5 at either end and more beyond the ends: with extents 0 to
    // 10, a parameter of 2.5 gives 0.25. A line without length would divide by zero, so it is
    // treated as if the place were its end.
    double low = 0.0, high = 0.0;
    as<QEBQZLineBd>(line).GetParamExtents(&low, &high);
    return std::abs((low == high ? 0.0 : (param - low) / (high - low)) - 0.5);
}

/// How well a distance between these kinds, at this place, reads in a drawing.
double placement_factor(const QEBQZElementH &first, const QEBQZElementH &second) {
    // Keeps the divisor above zero when both places are exact middles, and so caps the factor at 1
    // / 0.05 = 20.
    constexpr double least_offset = 0.05;
    // The distance between the two ends of one line is its length, so it gets the same 20 as the
    // best placed distance from a line.
    if (is_point(first) && is_point(second))
        return search::AreEndPointsOfSameLine(first, second) ? 20.0 : 1.0;
    // Swapped so that the line comes first, which is the only mixed order that the code below
    // handles. The swapped call does not come back here.
    if (is_point(first) && is_bounded_line(second))
        return placement_factor(second, first);
    // Pairs with a circle or another curve stay possible, but fall far behind points and lines.
    if (!is_bounded_line(first) || !(is_bounded_line(second) || is_point(second)))
        return 0.01;

    // The parameters of the nearest places on both elements decide the factor; the distance itself
    // is weighed by the caller.
    double distance = 0.0, param1 = 0.0, param2 = 0.0;
    EvalDistance(first, second, nullptr, nullptr, nullptr, distance, param1, param2);
    const double offset1 = off_middle(first, param1);
    // A point has no middle, so the offset of the line counts twice to keep the scale of two
    // lines. A point opposite the quarter of a line gives 1 / (0.25 + 0.25 + 0.05), about 1.8; one
    // opposite its end gives about 0.95.
    const double offset2 = is_point(second) ? offset1 : off_middle(second, param2);
    return 1 / (offset1 + offset2 + least_offset);
}

// The first factor falls evenly from 1 at no distance to 0 at the model size, and is negative
// beyond it. In a model of size 1000, the two loose ends of one line, 100 apart, get 0.9 * 20 * 2
// = 36.
double distance_weight(double distance, const QEBQZElementH &first, const QEBQZElementH &second) {
    const double size = QEBQZTolerance::GetModelSize();
    double weight = (size - distance) / size * placement_factor(first, second);
    if (!is_loose(first) || !is_loose(second))
        weight *= 1.5;
    if (first->Type() == second->Type())
        weight *= 2;
    return weight;
}

// ==== Creating ====

/// The relations that the engine reports for whole classes of geometries.
std::optional<QEB2DCstType> class_type_of(dimension_type_code type) {
    // An answer here sends a relation through `deduced_class`, even when it joins just two
    // elements. With none, `CreateAutomaticConstraint` turns to `single_type_of`.
    switch (type) {
    case GRX_CONCENTRIC:
        return Concentricity;
    case GRX_PARALLEL:
        return Parallelism;
    case GRX_COINCIDENT:
    case GRX_IDENTICAL:
        return Coincidence;
    default:
        return std::nullopt;
    }
}

// Codes that neither this nor `class_type_of` knows give no type, and no constraint is made of
// them.
std::optional<QEB2DCstType> single_type_of(dimension_type_code type) {
    switch (type) {
    case GRX_DISTANCE:
        return Distance;
    case GRX_ANGLE:
        return Angle;
    case GRX_RADIUS:
        return Radius;
    case GRX_MAJOR_RADIUS:
        return MajorRadius;
    case GRX_MINOR_RADIUS:
        return MinorRadius;
    case GRX_PERPENDICULAR:
        return Perpendicularity;
    case GRX_TANGENT:
        return Tangency;
    case GRX_SYMMETRIC:
        return Symmetry;
    case GRX_MIDPOINT:
        return EquidistantPoint;
    default:
        return std::nullopt;
    }
}

/// One element of a proposed constraint, and where the constraint meets it.
struct proposed_end {
    void *element;
    const vector2 *help;
    double param;
};

void set_help_point(const QEBQZConstraintH &constraint, const proposed_end &end) {
    if (!end.element || !end.help)
        return;
    const double point[2] = {end.help->x, end.help->y};
    constraint->SetHelpPoint(element_of(end.element), point);
}

// Common path of dimensions and deduced relations. `value` points to the measured number of a
// dimension and is null for a relation.
void CreateAutomaticConstraint(dimension_type_code engine_type, double *value, proposed_end end1,
                               proposed_end end2, void *third) {
    // A pair is handled as a class of two, so that it gets the same search for implied relations
    // and for the axis. The value, help points, parameters and third element play no part on this
    // path.
    if (class_type_of(engine_type)) {
        void *pair[] = {end1.element, end2.element};
        return QEBQZFrustumConstraint::deduced_class(engine_type, 2, nullptr, pair);
    }
    QEBQZConstraintManager *manager = QEBQZConstraintManager::Current();
    const auto type = single_type_of(engine_type);
    const QEBQZElementH first = element_of(end1.element), second = element_of(end2.element);
    // Perpendicularity is checked here because it does not pass through `deduced_class`, which
    // looks for implied relations itself.
    if (!manager || !type || (type == Perpendicularity && search::ImplicitConstraint(first, second, *type)))
        return;

    const QEBQZConstraintH constraint = QEBQZConstraintFactory::Create(
        manager->GetWorkSet(), first, second, element_of(third), *type, value, &end1.param, &end2.param);
    if (constraint.IsNull())
        return;
    // Set before the manager takes the proposal, so that it receives the constraint with its help
    // points in place.
    if (type == Distance || type == Tangency) {
        set_help_point(constraint, end1);
        set_help_point(constraint, end2);
    }
    manager->TakeProposal(constraint);
}

void relate(QEBQZConstraintManager &manager, const QEBQZElementH &first, void *second, QEB2DCstType type) {
    manager.TakeProposal(
        QEBQZConstraintFactory::Create(manager.GetWorkSet(), first, element_of(second), NULL_element, type));
}

} // namespace

double QEBQZFrustumConstraint::autodim_weight(dimension_type_code type, double value, void *geometry1,
                                              void *geometry2, const vector2 *, const vector2 *, double,
                                              double) {
    const QEBQZConstraintManager *manager = QEBQZConstraintManager::Current();
    if (!manager)
        return rejected;
    const double highest = QEBQZTolerance::GetModelSize();
    // Radii get the highest weight before the elements are looked at, since they concern a single
    // one and the test for two elements below would reject them.
    if (type == GRX_RADIUS || type == GRX_MAJOR_RADIUS || type == GRX_MINOR_RADIUS)
        return highest;

    const QEBQZElementH first = element_of(geometry1), second = element_of(geometry2);
    const bool is_angle = type == GRX_ANGLE && is_bounded_line(first) && is_bounded_line(second);
    const bool is_distance = type == GRX_DISTANCE && !first.IsNull() && !second.IsNull();
    if (!is_angle && !is_distance)
        return rejected;

    // New geometry is tied to the old before anything else; the old is not dimensioned again.
    if (const QEBListValQEBQZGeometryH *old = manager->GetAutodimensionList()) {
        // With one old and one new element the measured value does not matter: a distance gets the
        // full model size and an angle half of it, so a distance that ties new geometry outranks
        // an angle that does.
        const bool first_is_old = old->Locate(first) != 0, second_is_old = old->Locate(second) != 0;
        if (first_is_old && second_is_old)
            return rejected;
        if (first_is_old || second_is_old)
            return is_angle ? highest * 0.5 : highest;
    }
    // Reached when there is no list, or when neither element is on it.
    return is_angle ? angle_weight(value, first, second) : distance_weight(value, first, second);
}

void QEBQZFrustumConstraint::automatic_dimension(dimension_type_code type, double value, g_node *, g_node *,
                                                 void *first, void *second, const vector2 *help1,
                                                 const vector2 *help2, double param1, double param2) {
    // The address of the local copy marks this as a dimension; `deduced_constraint` passes null in
    // its place.
    CreateAutomaticConstraint(type, &value, {first, help1, param1}, {second, help2, param2}, nullptr);
}

void QEBQZFrustumConstraint::deduced_constraint(dimension_type_code type, g_node *, g_node *, g_node *,
                                                void *first, void *second, void *third, const vector2 *help1,
                                                const vector2 *help2, double param1, double param2) {
    CreateAutomaticConstraint(type, nullptr, {first, help1, param1}, {second, help2, param2}, third);
}

void QEBQZFrustumConstraint::deduced_class(dimension_type_code engine_type, int count, g_node **,
                                           void **geometries) {
    QEBQZConstraintManager *manager = QEBQZConstraintManager::Current();
    const auto type = class_type_of(engine_type);
    // The count must be checked before the cast below, where a negative one would become a huge
    // size.
    if (!manager || !type || count < 1)
        return;
    const std::span members(geometries, static_cast<std::size_t>(count));

    QEBQZElementH axis_line;
    // Stops at the first member that is tied to the axis. For types other than parallelism the
    // loop never runs, and the line stays null.
    for (auto member = members.begin(); type == Parallelism && axis_line.IsNull() && member != members.end();)
        axis_line = parallel_axis_line(element_of(*member++));
    if (!axis_line.IsNull()) {
        // Each member is related to the axis line directly, and not to the others. If only the
        // second of three lines is tied already, the first and third get a constraint and the
        // second is passed over.
        for (void *member : members)
            if (search::Find(axis_line, element_of(member), Parallelism).IsNull())
                relate(*manager, axis_line, member, Parallelism);
        return;
    }
    // Comparing with all earlier members, and not just the first, avoids needless constraints, as
    // each of those is already tied to the first or implied by one before it. With A, B, C and D,
    // where only B and C are related so far, this makes A-B, skips C and makes A-D.
    for (std::size_t i = 1; i < members.size(); ++i) {
        const auto implies = [&](void *earlier) {
            return search::ImplicitConstraint(element_of(earlier), element_of(members[i]), *type);
        };
        if (std::ranges::none_of(members.first(i), implies))
            relate(*manager, element_of(members.front()), members[i], *type);
    }
}
