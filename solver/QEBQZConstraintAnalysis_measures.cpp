// Values, centres, end points, and the constraints that elements have in common.

#include "solver/QEBQZConstraintAnalysis.h"

#include "curveops/geometry_distance.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/element_queries.h"

#include <algorithm>
#include <cmath>

using namespace sketch_solver;
using enum QEB2DCstType;

namespace {

/// A line that cuts a circle is at distance 0 from it, but a constraint with that value would make it a
/// tangent. What the engine holds is the height of a cap: the smaller, or the one that the help is on.
std::optional<double> cap_height(const QEBQZElementH &cutting, const QEBQZElementH &cut, double *line_param,
                                 double *circle_param) {
    // The roles are fixed, line first and circle second; the caller tries both orders.
    if (!is_bounded_line(cutting) || !is_a(cut, QEBQZCircleBd_Type))
        return std::nullopt;
    const auto &line = as<QEBQZLineBd>(cutting);
    const auto &circle = as<QEBQZCircleBd>(cut);
    const QEBQZMathPoint &centre = circle.GetCenter();
    const QEBQZMathVector normal = line.GetDirection().Normal();
    // Signed distance of the line from the centre, positive on the side to which the normal
    // points.
    const double offset = (line.GetOrigin() - centre) * normal;
    // A line that touches or misses the circle has no caps, and the ordinary distance applies.
    if (std::abs(offset) >= circle.GetRadius())
        return std::nullopt;

    // The old `circle_param` must be read here, before it is overwritten below. Without a help the
    // side on which the line lies is taken, which gives the smaller cap.
    const double side =
        std::copysign(1.0, circle_param ? (circle.PointAt(*circle_param) - centre) * normal : offset);
    // The foot of the perpendicular from the centre, which is the middle of the chord.
    if (line_param)
        *line_param = (centre - line.GetOrigin()) * line.GetDirection();
    if (circle_param)
        *circle_param = circle.GetDirection().AngleTo(side * normal);
    // With radius 5 and offset 3, the side of the line gives 5 - 3 = 2 and a help on the opposite
    // side gives 5 + 3 = 8. A line through the centre gives 5 for both.
    return circle.GetRadius() - side * offset;
}

double distance_between(const QEBQZElementH &first, const QEBQZElementH &second, const double *direction,
                        double *param1, double *param2) {
    // Caps are measured square to the line, so they are left out when a direction is imposed.
    if (!direction) {
        if (const auto height = cap_height(first, second, param1, param2))
            return *height;
        // The parameters are swapped together with the elements, so each stays with its own
        // element.
        if (const auto height = cap_height(second, first, param2, param1))
            return *height;
    }
    // Results go to locals first, so the caller's help parameters stay as they were when the
    // evaluation fails.
    double distance = 0.0, found1 = 0.0, found2 = 0.0;
    if (!is_kind_of(first, QEBQZGeometry_Type) || !is_kind_of(second, QEBQZGeometry_Type) ||
        FAILED(EvalDistance(first, second, direction, param1, param2, distance, found1, found2)))
        return 0.0;
    if (param1)
        *param1 = found1;
    if (param2)
        *param2 = found2;
    return distance;
}

double angle_between(const QEBQZElementH &first, const QEBQZElementH &second) {
    const optional_direction from(first), to(second);
    // If either element has no direction the angle is 0, which cannot be told from a true 0.
    return from && to ? QEBQZMathVector(from.get()).AngleTo(QEBQZMathVector(to.get())) : 0.0;
}

double chord_of(const QEBQZCurveBd &curve, const double *direction) {
    // The straight line between the ends, also for an arc. A chord of (3, 4) measures 5, but 3
    // along (1, 0).
    const QEBQZMathVector chord = curve.GetEnd() - curve.GetBegin();
    return direction ? std::abs(chord * QEBQZMathVector(direction)) : chord.Norm();
}

/// The point to which one limit of the curve is tied; null when there is none.
QEBQZCartesianPointH limit_point(const QEBQZCurveBdH &curve, QEB2DCstType limit) {
    const QEBQZConstraintH tie = QEBQZConstraintIterator::Find(curve, limit);
    return tie.IsNull() ? NULL_element : tie->GetElem2();
}

void ensure_limit_point(const QEBQZCurveBdH &curve, QEB2DCstType limit) {
    // A limit that is already tied is kept, so repeated calls add no points. Life is tested for
    // each limit, because the notices for the first one can reach the host before the second is
    // handled.
    if (!is_live(curve) || !limit_point(curve, limit).IsNull())
        return;

    const QEBQZWorkSetH work_set = curve->GetWorkSet();
    QEBQZCartesianPointH point;
    point.Create(work_set);
    if (point.IsNull())
        return;
    // Placed on the present end of the curve before the tie is made, so that the tie holds from
    // the start.
    point->PutPoint(limit == RelimitBegin ? curve->GetBegin() : curve->GetEnd());
    QEBQZConstraintFactory::Create(work_set, curve, point, NULL_element, limit);
    // The tie is looked up again instead of trusting the call. If none was made, or the limit went
    // to another point meanwhile, the new point is erased and does not stay behind as a stray.
    if (limit_point(curve, limit) != point)
        point.Erase();
}

/// The ordinary constraints on `element` that have each of `others` in a place of its own.
HRESULT list_shared(const QEBQZElementH &element, std::initializer_list<const QEBQZElement *> others,
                    QEBListValQEBQZElementH &constraints) {
    const auto is_stranger = [&](const QEBQZElement *other) {
        return !other || other->GetModel() != element->GetModel();
    };
    // The null test on `element` must come first, because `is_stranger` dereferences it.
    if (element.IsNull() || std::ranges::any_of(others, is_stranger)) {
        constraints.RemoveAll();
        return E_INVALIDARG;
    }

    QEBListValQEBQZElementH found;
    for (QEBQZConstraintIterator constraint(element); constraint();) {
        if (constraint->IsKindOf(QEBQZRelimit_Type) || constraint->IsA(QEBQZDependence_Type))
            continue;
        const QEBQZElement *tied[] = {constraint->GetElem1().Get(), constraint->GetElem2().Get(),
                                      constraint->GetElem3().Get()};
        const auto is_tied = [&](const QEBQZElement *other) {
            // Counts decide, so that repeated arguments need repeated places: asked for the same
            // point twice, a constraint that names it once gives 1 >= 2 and is passed over.
            return std::ranges::count(tied, other) >= std::ranges::count(others, other);
        };
        // With no other elements this holds trivially, and the one-element `Find` gets all
        // ordinary constraints of its element.
        if (std::ranges::all_of(others, is_tied))
            found.Append(constraint.GetReference());
    }
    // Only now, since the arguments may be entries of the list.
    constraints = std::move(found);
    return S_OK;
}

} // namespace

double QEBQZConstraintAnalysis::Measure(QEB2DCstType type, const QEBQZElementH &first,
                                        const QEBQZElementH &second, const double *direction, double *param1,
                                        double *param2) {
    if (!is_live(first))
        return 0.0;
    switch (type) {
    case Distance:
        return is_live(second) ? distance_between(first, second, direction, param1, param2) : 0.0;
    case Angle:
        return angle_between(first, second);
    case Length:
        return is_bounded_curve(first) ? chord_of(as<QEBQZCurveBd>(first), direction) : 0.0;
    // Both codes share one reading, so an ellipse asked for its `Radius` answers with the major
    // one.
    case Radius:
    case MajorRadius:
        return is_bounded_ellipse(first) ? as<QEBQZEllipseBd>(first).GetMajorRadius() : 0.0;
    case MinorRadius:
        return is_bounded_ellipse(first) ? as<QEBQZEllipseBd>(first).GetMinorRadius() : 0.0;
    default:
        return 0.0;
    }
}

QEBQZElementH QEBQZConstraintAnalysis::GetCenter(const QEBQZEllipseBdH &ellipse) {
    // The point may stand in either place. A constraint that joins two curves is passed over and
    // the search goes on.
    for (QEBQZConstraintIterator constraint(ellipse); constraint(Concentricity);) {
        if (is_point(constraint->GetElem1()))
            return constraint->GetElem1();
        if (is_point(constraint->GetElem2()))
            return constraint->GetElem2();
    }
    return {};
}

HRESULT QEBQZConstraintAnalysis::GetLimits(const QEBQZCurveBdH &curve, QEBQZCartesianPointH &start,
                                           QEBQZCartesianPointH &end, int no_create) {
    if (!is_live(curve) || !is_bounded_curve(curve))
        return E_INVALIDARG;
    // Unlike the refusal above, which leaves `start` and `end` untouched, this one sets both to
    // null.
    if (!is_free(curve)) {
        start = end = NULL_handler;
        return E_FAIL;
    }
    if (!no_create) {
        ensure_limit_point(curve, RelimitBegin);
        ensure_limit_point(curve, RelimitEnd);
    }
    // Only now: making a point sends notices, in which the host may tie either limit to another.
    start = limit_point(curve, RelimitBegin);
    // Either may still be null, with `no_create` or when no point could be made or tied, even
    // though the answer is S_OK.
    end = limit_point(curve, RelimitEnd);
    return S_OK;
}

HRESULT QEBQZConstraintAnalysis::Find(const QEBQZElementH &element, QEBListValQEBQZElementH &constraints) {
    return list_shared(element, {}, constraints);
}

HRESULT QEBQZConstraintAnalysis::Find(const QEBQZElementH &first, const QEBQZElementH &second,
                                      QEBListValQEBQZElementH &constraints) {
    return list_shared(first, {second.Get()}, constraints);
}

HRESULT QEBQZConstraintAnalysis::Find(const QEBQZElementH &first, const QEBQZElementH &second,
                                      const QEBQZElementH &third, QEBListValQEBQZElementH &constraints) {
    return list_shared(first, {second.Get(), third.Get()}, constraints);
}
