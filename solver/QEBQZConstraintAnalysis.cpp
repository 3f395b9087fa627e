// Which constraints can stand on given elements, and which of them to offer.

#include "solver/QEBQZConstraintAnalysis.h"

#include "host/math_values.h"
#include "model/QEBQZAxis.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZOffsetCurveBd.h"
#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/element_queries.h"

#include <cmath>

using namespace sketch_solver;
using enum QEB2DCstType;

namespace {

using analysis = QEBQZConstraintAnalysis;
using search = QEBQZConstraintIterator;

/// A line, or a conic that has a main axis.
bool has_direction(const QEBQZElementH &element) {
    // A circle is a conic too, but no direction in it is preferred, so it is taken out by its
    // exact type.
    return is_bounded_line(element) ||
           (is_kind_of(element, QEBQZConicBd_Type) && !is_a(element, QEBQZCircleBd_Type));
}

bool has_centre(const QEBQZElementH &element) { return is_bounded_ellipse(element) || is_point(element); }

bool are_one_offset(const QEBQZOffsetCurveBd &first, const QEBQZOffsetCurveBd &second) {
    QEBQZCurveBdH source1, source2;
    first.GetCurve(source1);
    second.GetCurve(source2);
    // The values must be equal to the last bit: offsets of 1.0 and 1.0000001 from one source do
    // not count as one. The order of the tests does not matter to the result, but two null sources
    // must not pass as equal.
    return first.GetValue() == second.GetValue() && is_live(source1) && source1 == source2;
}

bool can_coincide(const QEBQZElementH &first, const QEBQZElementH &second) {
    // Testing `first` alone is enough, since the result is used only where both types are equal.
    const bool is_free_form = is_kind_of(first, QEBQZCCVBd_Type) || is_kind_of(first, QEBQZPCurveBd_Type);
    if (first->Type() == second->Type() && !is_free_form && is_point_or_curve(first))
        return true;
    if (is_a(first, QEBQZOffsetCurveBd_Type) && is_a(second, QEBQZOffsetCurveBd_Type))
        return are_one_offset(as<QEBQZOffsetCurveBd>(first), as<QEBQZOffsetCurveBd>(second));
    // A point can lie on a free-form curve as well, so this test does not look at `is_free_form`.
    return (is_point(first) && is_bounded_curve(second)) || (is_point(second) && is_bounded_curve(first));
}

bool kinds_fit(const QEBQZElementH &first, const QEBQZElementH &second, QEB2DCstType type) {
    const auto both = [&](auto test) { return test(first) && test(second); };
    switch (type) {
    case Distance:
        return both(is_point_or_curve);
    case Angle:
    case Parallelism:
    case Perpendicularity:
        return both(has_direction);
    case Concentricity:
        // At least one must be a curve with a centre. Two points are left to `Coincidence`.
        return both(has_centre) && !both(is_point);
    case Coincidence:
        return can_coincide(first, second);
    case Tangency:
        // A line may touch a curve, but between two lines there is nothing to touch.
        return both(is_bounded_curve) && !both(is_bounded_line);
    case Length:
        // The second element is the line along which to measure. The one-element check also
        // demands that `first` is free, so a free direction line does not make up for a fixed
        // first line.
        return is_bounded_line(second) && analysis::CheckDefinition(first, Length);
    case RelimitBegin:
    // The order counts here: curve first, point second. The curve itself must be free, although
    // the caller is content with either of the two.
    case RelimitEnd:
        return is_free(first) && is_bounded_curve(first) && is_point(second);
    case MidPoint:
        return is_bounded_line(first) && is_point(second);
    case Dependence:
        // The kind tests must stay in front, because the casts to `QEBQZGeometry` rely on them.
        return is_kind_of(first, QEBQZGeometry_Type) && is_kind_of(second, QEBQZGeometry_Type) &&
               as<QEBQZGeometry>(first).IsProcedural() && may_depend_on(as<QEBQZGeometry>(first), second);
    case SetDependence:
        return is_a(first, QEBQZSet_Type) && is_point_or_curve(second);
    default:
        return false;
    }
}

/// Both alive, not the same, and of one model.
bool go_together(const QEBQZElementH &first, const QEBQZElementH &second) {
    // Life is tested before the models are compared, and callers rely on this to dereference both
    // elements afterwards.
    return first != second && is_live(first) && is_live(second) && in_same_model(first, second);
}

QEBQZAxisH axis_of(const QEBQZElementH &element) {
    // Dereferences `element`, so it must not be null. The answer is null if the model or its axis
    // is gone, and both callers test for that.
    const QEBQZModelH model = element->GetModel();
    return is_live(model) && is_live(model->GetAbsoluteAxis()) ? model->GetAbsoluteAxis() : NULL_element;
}

void offer(QEBRawCollint &codes, QEB2DCstType type) { codes.Append(static_cast<int>(type)); }

// Both codes are offered in either case; the flag decides only which comes first.
void offer_both(QEBRawCollint &codes, QEB2DCstType usual, QEB2DCstType other, bool other_first) {
    offer(codes, other_first ? other : usual);
    offer(codes, other_first ? usual : other);
}

// False has two meanings, "not possible" and "already there". Callers that offer a code need not
// tell them apart.
bool is_missing(const QEBQZElementH &first, const QEBQZElementH &second, QEB2DCstType type) {
    return analysis::CheckDefinition(first, second, type) && search::Find(first, second, type).IsNull();
}

/// The point to which one limit of the curve is tied, or null.
QEBQZElementH limit_point(const QEBQZElementH &curve, QEB2DCstType limit) {
    const QEBQZConstraintH relimitation = search::Find(curve, limit);
    return relimitation.IsNull() ? NULL_element : relimitation->GetElem2();
}

bool has_finite_length(const QEBQZElementH &line) {
    // One open end is enough to make the length meaningless as a dimension.
    if (limit_point(line, RelimitBegin).IsNull() || limit_point(line, RelimitEnd).IsNull())
        return false;
    // Tied limits can still lie at the far bounds. If the infinite were 10000 and the resolution
    // 0.001, a line of 2 * 9999.999 = 19999.998 or longer would count as untrimmed.
    const double whole_line = 2 * (QEBQZTolerance::GetInfinite() - QEBQZTolerance::GetResolution());
    return analysis::Measure(Length, line, NULL_element) < whole_line;
}

void offer_axis_directions(const QEBQZElementH &element, QEBRawCollint &codes) {
    const QEBQZAxisH axis = axis_of(element);
    if (axis.IsNull())
        return;
    const QEBQZElementH horizontal = axis->GetHorizontal(), vertical = axis->GetVertical();
    // Both must be missing: an element already parallel to one axis line is offered neither
    // direction. An axis line itself drops out too, since it cannot be paired with itself.
    if (is_missing(element, horizontal, Parallelism) && is_missing(element, vertical, Parallelism))
        offer_both(codes, Horizontal, Vertical,
                   analysis::Measure(Angle, element, vertical) <
                       analysis::Measure(Angle, element, horizontal));
}

void offer_dimensions(const QEBQZElementH &first, const QEBQZElementH &second, QEBRawCollint &codes) {
    // Without a possible distance no angle is offered either.
    if (!analysis::CheckDefinition(first, second, Distance))
        return;
    if (!analysis::CheckDefinition(first, second, Angle))
        return offer(codes, Distance);
    // The remainder folds the angle into -pi/2 to pi/2, so that opposed directions count as
    // parallel. An angle of 3.14 becomes about -0.0016, while 1.0 stays 1.0. For parallel elements
    // the distance is offered first, for others the angle.
    const double off_parallel = std::remainder(analysis::Measure(Angle, first, second), QEBPI);
    offer_both(codes, Angle, Distance, std::abs(off_parallel) < QEBQZTolerance::GetAngle(0));
}

void offer_relative_directions(const QEBQZElementH &first, const QEBQZElementH &second,
                               QEBRawCollint &codes) {
    const QEBQZAxisH axis = axis_of(first);
    // Against the lines of the axis, "horizontal" and "vertical" say the same.
    const auto is_axis_line = [&](const QEBQZElementH &element) {
        return element == axis->GetHorizontal() || element == axis->GetVertical();
    };
    // The null test must come first, because `is_axis_line` dereferences the axis. One existing
    // parallelism or perpendicularity fixes the relative direction, so then neither is offered.
    if (axis.IsNull() || is_axis_line(first) || is_axis_line(second) ||
        !is_missing(first, second, Parallelism) || !is_missing(first, second, Perpendicularity))
        return;
    // The border lies at 45 degrees. At 30 degrees the cosine is 0.87 and parallelism comes first;
    // at 70 degrees it is 0.34 and perpendicularity does. The absolute value makes 150 degrees
    // behave like 30.
    const double cosine = std::cos(analysis::Measure(Angle, first, second));
    offer_both(codes, Parallelism, Perpendicularity, std::abs(cosine) < 1 / std::numbers::sqrt2);
}

bool can_become_middle(const QEBQZElementH &line, const QEBQZElementH &point) {
    if (!is_bounded_line(line) || !is_point(point))
        return false;
    // An existing middle is looked up as an `EquidistantPoint` on the two end points and the
    // candidate, so a line lacking either end point cannot be tested and is refused.
    const QEBQZElementH start = limit_point(line, RelimitBegin), end = limit_point(line, RelimitEnd);
    return !start.IsNull() && !end.IsNull() && search::Find(start, end, point, EquidistantPoint).IsNull();
}

void offer_coincidences(const QEBQZElementH &first, const QEBQZElementH &second, QEBRawCollint &codes) {
    if (!analysis::CheckDefinition(first, second, Coincidence))
        return;
    // Line and point may come in either order, and the test fixes the roles. An existing
    // coincidence does not hold back the middle, which says more.
    if (can_become_middle(first, second) || can_become_middle(second, first))
        offer(codes, MidPoint);
    if (search::Find(first, second, Coincidence).IsNull())
        offer(codes, Coincidence);
}

} // namespace

int QEBQZConstraintAnalysis::CheckDefinition(const QEBQZElementH &element, QEB2DCstType type) {
    if (!is_free(element))
        return 0;
    switch (type) {
    case Radius:
        return is_a(element, QEBQZCircleBd_Type);
    case Length:
        return is_bounded_line(element);
    case Reference:
        return is_point_or_curve(element);
    case MajorRadius:
    case MinorRadius:
        return is_a(element, QEBQZEllipseBd_Type);
    default:
        return 0;
    }
}

int QEBQZConstraintAnalysis::CheckDefinition(const QEBQZElementH &first, const QEBQZElementH &second,
                                             QEB2DCstType type) {
    // One free element is enough. `kinds_fit` comes last because it dereferences both elements,
    // which `go_together` has shown to be alive.
    return go_together(first, second) && (is_free(first) || is_free(second)) &&
           kinds_fit(first, second, type);
}

int QEBQZConstraintAnalysis::CheckDefinition(const QEBQZElementH &first, const QEBQZElementH &second,
                                             const QEBQZElementH &third, QEB2DCstType type) {
    // `second` and `third` are compared directly; that they share a model follows from each
    // sharing it with `first`.
    if (!go_together(first, second) || !go_together(first, third) || second == third ||
        !(is_free(first) || is_free(second) || is_free(third)))
        return 0;
    const bool alike = first->Type() == second->Type();
    switch (type) {
    case Distance:
        // The third element is the line of direction, and neither measured element may be a line.
        // The nested check wants one of the measured pair to be free, so a free direction line
        // alone is not enough.
        return is_bounded_line(third) && !is_bounded_line(first) && !is_bounded_line(second) &&
               CheckDefinition(first, second, Distance);
    case Symmetry:
        // Points, circles, ellipses and lines can be mirrored, but only onto their own type.
        return alike && is_bounded_line(third) && (has_centre(first) || is_bounded_line(first));
    case EquidistantPoint:
        return alike && is_point(third) && (is_point(first) || is_bounded_line(first));
    default:
        return 0;
    }
}

HRESULT QEBQZConstraintAnalysis::Analyse(const QEBQZElementH &element, QEBRawCollint &codes) {
    // Emptied before the checks, so a failed call leaves no old codes behind.
    codes.RemoveAll();
    if (!is_live(element))
        return E_INVALIDARG;
    if (CheckDefinition(element, Length) && has_finite_length(element))
        offer(codes, Length);
    for (const QEB2DCstType radius : {Radius, MajorRadius, MinorRadius})
        if (CheckDefinition(element, radius))
            offer(codes, radius);
    // Length and radii above are offered even for an element that is not loose; directions and
    // `Reference` are not.
    if (is_loose(element)) {
        offer_axis_directions(element, codes);
        if (CheckDefinition(element, Reference))
            offer(codes, Reference);
    }
    return S_OK;
}

HRESULT QEBQZConstraintAnalysis::Analyse(const QEBQZElementH &first, const QEBQZElementH &second,
                                         QEBRawCollint &codes) {
    codes.RemoveAll();
    if (!in_same_model(first, second))
        return E_INVALIDARG;
    // Nothing is left to say about a curve and a point that defines it.
    for (const QEB2DCstType defining : {Dependence, RelimitBegin, RelimitEnd})
        if (!search::Find(first, second, defining).IsNull())
            return S_OK;

    offer_dimensions(first, second, codes);
    // One loose element is enough to go on. If neither is, only the dimensions remain on offer.
    if (!is_loose(first) && !is_loose(second))
        return S_OK;
    offer_relative_directions(first, second, codes);
    if (is_missing(first, second, Concentricity))
        offer(codes, Concentricity);
    // For a loose point and a line with both ends tied, and no constraint between them yet, the
    // list becomes `Distance`, `MidPoint`, `Coincidence`.
    offer_coincidences(first, second, codes);
    if (is_missing(first, second, Tangency))
        offer(codes, Tangency);
    return S_OK;
}

HRESULT QEBQZConstraintAnalysis::Analyse(const QEBQZElementH &first, const QEBQZElementH &second,
                                         const QEBQZElementH &third, QEBRawCollint &codes) {
    codes.RemoveAll();
    if (!in_same_model(first, second) || !in_same_model(first, third))
        return E_INVALIDARG;
    if (!is_loose(first) && !is_loose(second) && !is_loose(third))
        return S_OK;
    // Symmetry needs a line as third element and equidistance a point, so at most one code is
    // added. A distance along a line can pass `CheckDefinition` but is not offered here.
    for (const QEB2DCstType type : {Symmetry, EquidistantPoint})
        if (CheckDefinition(first, second, third, type) && search::Find(first, second, third, type).IsNull())
            offer(codes, type);
    return S_OK;
}
