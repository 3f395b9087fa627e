/*
 * Turns a request for a constraint into an element of a work set, or into null when it is refused.
 * `Create` packs its arguments into a `Request`, checks them, looks for an equal constraint, and
 * only then makes a new one, marks it for rebuild and reports it. The number of elements and the
 * type select one of the private makers, which take a blank from `make_blank` and attach elements,
 * value and help to it. `Relimit` goes through `Create` for the first tie of a limit, but moves an
 * existing tie by itself. Apart from the constraints themselves, the steps share no state but the
 * `Request`.
 */
#include "solver/QEBQZConstraintFactory.h"

#include "curveops/geometry_distance.h"
#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCurveBd.h"
#include "model/QEBQZModel.h"
#include "model/QEBQZTolerance.h"
#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/QEBQZDependence.h"
#include "solver/QEBQZDistance.h"
#include "solver/QEBQZLength.h"
#include "solver/QEBQZMidPoint.h"
#include "solver/QEBQZRadius.h"
#include "solver/QEBQZReference.h"
#include "solver/QEBQZRelimit.h"
#include "solver/element_queries.h"
#include "solver/geometric_relations.h"

#include <cmath>
#include <vector>

using namespace sketch_solver;
using enum QEB2DCstType;

namespace {

using analysis = QEBQZConstraintAnalysis;
using search = QEBQZConstraintIterator;

template <class Kind>
QEBQZHandle<Kind> make(const QEBQZWorkSetH &work_set) {
    QEBQZHandle<Kind> constraint;
    constraint.Create(work_set);
    return constraint;
}

/// A new constraint of the class that `type` names. It has no elements yet.
QEBQZConstraintH make_blank(const QEBQZWorkSetH &work_set, QEB2DCstType type) {
    switch (type) {
    case Distance:
        return make<QEBQZDistance>(work_set);
    case Angle:
        return make<QEBQZAngle>(work_set);
    case Concentricity:
        return make<QEBQZConcentric>(work_set);
    case Radius:
        return make<QEBQZRadius>(work_set);
    case Parallelism:
        return make<QEBQZParallel>(work_set);
    case Perpendicularity:
        return make<QEBQZPerpendicular>(work_set);
    case Coincidence:
        return make<QEBQZCoincident>(work_set);
    case Tangency:
        return make<QEBQZTangent>(work_set);
    case Symmetry:
        return make<QEBQZSymmetry>(work_set);
    case Length:
        return make<QEBQZLength>(work_set);
    case Reference:
        return make<QEBQZReference>(work_set);
    case MajorRadius:
        return make<QEBQZMajorRadius>(work_set);
    case MinorRadius:
        return make<QEBQZMinorRadius>(work_set);
    case RelimitBegin:
        return make<QEBQZRelimitBegin>(work_set);
    case RelimitEnd:
        return make<QEBQZRelimitEnd>(work_set);
    case MidPoint:
        return make<QEBQZMidPoint>(work_set);
    case Dependence:
        return make<QEBQZDependence>(work_set);
    case EquidistantPoint:
        return make<QEBQZEquidistantPoint>(work_set);
    case SetDependence:
        return make<QEBQZSetDependence>(work_set);
    // A type without a class of its own gives a null handle. The makers below test for it before
    // they attach elements, so such a request ends in null rather than in a half-made constraint.
    default:
        return {};
    }
}

// Both handles are tested as well as the result code, so a curve with only one live limit point
// does not pass. Lengths and mid-points depend on this.
bool has_both_limit_points(const QEBQZElementH &curve) {
    QEBQZCartesianPointH start, end;
    return SUCCEEDED(analysis::GetLimits(curve, start, end)) && is_live(start) && is_live(end);
}

/// These curves end where their parents say, and so does any curve at a point on which it depends.
bool can_follow(const QEBQZElementH &curve, const QEBQZElementH &point) {
    // `Create` and `Relimit` both ask this, because moving an existing tie does not pass through
    // the checks of `Create`.
    return !is_kind_of(curve, QEBQZConicCurveBd_Type) && !is_kind_of(curve, QEBQZConnectBd_Type) &&
           search::Find(curve, point, Dependence).IsNull();
}

/// Lines and points have no sides or branches to choose from.
void set_help(const QEBQZConstraintH &constraint, const QEBQZElementH &element, const double *param) {
    // A null `param` means that no help was given, and the constraint keeps whatever it has.
    if (!param || !is_live(constraint) || !is_live(element))
        return;
    // On an ellipse the help is stored as a point, so the parameter is first evaluated to two
    // coordinates. If that fails, no help is set. Other curves keep the parameter itself.
    if (is_bounded_ellipse(element)) {
        if (double point[2]; SUCCEEDED(as<QEBQZCurveBd>(element).GetPointAtParam(1, param, point)))
            constraint->SetHelpPoint(element, point);
    } else if (is_bounded_curve(element) && !is_bounded_line(element)) {
        constraint->SetHelpParam(element, *param);
    }
}

// A point together with the parameter at which it lies on the curve.
struct tied_end {
    QEBQZElementH point;
    double param;
};

/// The ends of a curve that are tied to points, or lie in points from which it is computed.
std::vector<tied_end> tied_ends_of(const QEBQZElementH &element) {
    // Ties by relimitation come first, begin before end, and the point parents follow.
    // `help_at_joint` takes the first match, so this order decides which joint wins when two
    // curves share more than one.
    std::vector<tied_end> ends;
    for (const QEB2DCstType limit : {RelimitBegin, RelimitEnd})
        if (const QEBQZConstraintH tie = search::Find(element, limit); !tie.IsNull())
            if (double param = 0.0; tie->GetHelpParam(element, param) == S_OK)
                ends.push_back({tie->GetElem2(), param});

    // The cast needs a bounded curve. `CreateConstraint2` tests both elements for that before it
    // comes here.
    const QEBQZCurveBd &curve = as<QEBQZCurveBd>(element);
    QEBListValQEBQZGeometryH parents;
    curve.GetParents(1, parents);
    double low = 0.0, high = 0.0;
    // Without extents the parents cannot be placed on the curve, so the answer is just the ties
    // found so far.
    if (FAILED(curve.GetParamExtents(&low, &high)))
        return ends;
    // The list counts from 1. A point parent is an end only if it lies within the resolution of
    // the curve at its low or high parameter; a centre, for instance, is a parent but usually
    // matches neither.
    for (int i = 1; i <= parents.Size(); ++i)
        for (const double param : {low, high})
            if (is_point(parents[i]) &&
                as<QEBQZCartesianPoint>(parents[i]).GetPoint().DistanceTo(curve.PointAt(param)) <
                    QEBQZTolerance::GetResolution())
                ends.push_back({parents[i], param});
    return ends;
}

/// Curves that end in one point are to touch there: anywhere else would leave the kink. A circle is touched
/// where the help on the other curve says.
void help_at_joint(const QEBQZConstraintH &tangency, const QEBQZElementH &first,
                   const QEBQZElementH &second) {
    const auto help_at = [&](const QEBQZElementH &curve, const tied_end &end) {
        if (!is_a(curve, QEBQZCircleBd_Type))
            set_help(tangency, curve, &end.param);
    };
    for (const tied_end &end1 : tied_ends_of(first))
        for (const tied_end &end2 : tied_ends_of(second))
            if (end1.point == end2.point || !search::Find(end1.point, end2.point, Coincidence).IsNull()) {
                help_at(first, end1);
                help_at(second, end2);
                // One joint is enough. Going on would overwrite its help with that of another
                // joint, for example where two arcs share both ends.
                return;
            }
}

void synchronize_anew(const QEBQZConstraintH &relimitation) {
    relimitation->MarkForRebuild();
    relimitation->Synchronize();
}

// A null pointer passes, because it means "not given": a missing value is measured later.
// Infinities and NaN are refused before they can reach a constraint.
bool is_absent_or_finite(const double *number) { return !number || std::isfinite(*number); }

} // namespace

/// The arguments of one `Create`. It holds the handles, since a notice may make the host drop its own.
struct SKETCH_SOLVER_INTERNAL QEBQZConstraintFactory::Request {
    QEBQZWorkSetH work_set;
    QEBQZElementH first, second, third;
    QEB2DCstType type;
    // These belong to the caller and must outlive the call. `value` is only read, but measuring
    // may write through `param1` and `param2`.
    double *value, *param1, *param2;

    bool IsAllowed() const;
    /// The constraint that says the same already, brought up to date; or null.
    QEBQZElementH Reuse() const;
    QEBQZElementH CreateNew() const;
    QEBQZElementH CreateDirectedLength() const;
    QEBQZElementH CreateDirectedDistance() const;
};

// The number of elements is read in a fixed order: a null second means one element, otherwise a
// null third means two. `Reuse` and `CreateNew` branch in the same order, so the form that is
// checked is also the form that is made.
bool QEBQZConstraintFactory::Request::IsAllowed() const {
    if (!is_live(work_set) || !is_kind_of(work_set, QEBQZWorkSet_Type) || !in_same_model(work_set, first))
        return false;
    if (!is_absent_or_finite(value) || !is_absent_or_finite(param1) || !is_absent_or_finite(param2))
        return false;
    if (second.IsNull())
        return analysis::CheckDefinition(first, type);
    if (!third.IsNull())
        return analysis::CheckDefinition(first, second, third, type);
    return analysis::CheckDefinition(first, second, type) &&
           (!is_relimitation(type) || can_follow(first, second));
}

QEBQZElementH QEBQZConstraintFactory::Request::Reuse() const {
    if (second.IsNull())
        return type == Reference ? search::Find(first, type) : NULL_element;
    if (!third.IsNull())
        return search::Find(first, second, third, type);
    // Several of these may stand between the same two elements, so a request for one is not
    // answered with another.
    if (type == Distance || type == Angle || type == SetDependence)
        return {};
    if (!is_relimitation(type))
        return search::Find(first, second, type);

    // A limit follows one point only; `Relimit` is the way to move it to another.
    const QEBQZConstraintH relimitation = search::Find(first, type);
    if (relimitation.IsNull())
        return {};
    // The second element is not replaced here. If the start of a curve follows P and the request
    // names Q, the answer is the tie to P, with only its help on the curve updated from `param1`.
    if (relimitation->GetElem2() == second)
        synchronize_anew(relimitation);
    else
        set_help(relimitation, first, param1);
    return relimitation;
}

QEBQZElementH QEBQZConstraintFactory::Request::CreateNew() const {
    // Deferred, so that nothing is measured for the branches that need no number or that measure
    // along a direction.
    const auto given_or_measured = [&] {
        return value ? *value : analysis::Measure(type, first, second, nullptr, param1, param2);
    };
    if (second.IsNull())
        return type == Reference ? CreateConstraint(work_set, first, type)
                                 : CreateDimension(work_set, first, type, given_or_measured());
    if (!third.IsNull())
        return type == Distance ? CreateDirectedDistance()
                                : CreateConstraint3(work_set, first, second, third, type);
    // The second element of a length is its direction, not something to measure to. It must be
    // sorted out before the general case for two elements.
    if (type == Length)
        return CreateDirectedLength();
    if (type == Distance || type == Angle)
        return CreateDimension2(work_set, first, second, type, given_or_measured(), param1, param2);
    return CreateConstraint2(work_set, first, second, type, param1, param2);
}

// The dimension is made on the first element alone, and the direction is attached afterwards.
// `CreateDimension` may refuse a line without both limit points, hence the test before
// `SetDirection`.
QEBQZElementH QEBQZConstraintFactory::Request::CreateDirectedLength() const {
    const optional_direction direction(second);
    const double length = value ? *value : analysis::Measure(Length, first, NULL_element, direction.get());
    const QEBQZElementH dimension = CreateDimension(work_set, first, Length, length);
    if (!dimension.IsNull())
        as<QEBQZLength>(dimension).SetDirection(second);
    return dimension;
}

// Works on local copies of the help, so that the places found can be stored in the dimension even
// when the caller passed no pointers for them.
QEBQZElementH QEBQZConstraintFactory::Request::CreateDirectedDistance() const {
    double measured = 0.0;
    double place1 = param1 ? *param1 : 0.0, place2 = param2 ? *param2 : 0.0;
    // A curve has two extreme points along the direction, and only a help value says which is meant.
    if (!value || (is_bounded_curve(first) && !param1) || (is_bounded_curve(second) && !param2)) {
        const optional_direction direction(third);
        // Nothing has been created yet, so a failure leaves nothing to erase.
        if (FAILED(EvalDistance(first, second, direction.get(), param1, param2, measured, place1, place2)))
            return {};
        if (param1)
            *param1 = place1;
        if (param2)
            *param2 = place2;
    }
    const QEBQZElementH dimension =
        CreateDimension2(work_set, first, second, Distance, value ? *value : measured, &place1, &place2);
    if (!dimension.IsNull())
        as<QEBQZDistance>(dimension).SetDirection(third);
    return dimension;
}

QEBQZElementH QEBQZConstraintFactory::Create(const QEBQZWorkSetH &work_set, const QEBQZElementH &first,
                                             const QEBQZElementH &second, const QEBQZElementH &third,
                                             QEB2DCstType type, double *value, double *param1,
                                             double *param2) {
    const Request request{work_set, first, second, third, type, value, param1, param2};
    if (!request.IsAllowed())
        return {};
    // A reused constraint is marked for rebuild but not reported, since the callback is for new
    // ones.
    if (const QEBQZElementH existing = request.Reuse(); !existing.IsNull()) {
        existing->MarkForRebuild();
        return existing;
    }
    const QEBQZElementH created = request.CreateNew();
    if (!is_live(created))
        return {};
    created->MarkForRebuild();
    // The callback is optional. It runs last, when the constraint has its elements, value and
    // help, because the host may act on it at once.
    if (QEBQZModel::DeduceConstraintCallback)
        QEBQZModel::DeduceConstraintCallback(created);
    return created;
}

QEBQZElementH QEBQZConstraintFactory::Relimit(const QEBQZCurveBdH &curve, const QEBQZCartesianPointH &point,
                                              QEB2DCstType type) {
    // Held here, since a notice may make the host drop its own handles.
    const QEBQZElementH limited = curve, target = point;
    if (!is_relimitation(type) || !is_live(limited) || !is_live(target) || !is_point(target) ||
        !in_same_model(limited, target) || !can_follow(limited, target))
        return {};

    QEBQZElementH former;
    QEBQZHandle<QEBQZRelimit> relimitation = search::Find(limited, type);
    if (relimitation.IsNull()) {
        // `Create` may still refuse. The handle is then null, and the block below leaves a
        // coincidence or mid-point between the two in place.
        relimitation = Create(limited->GetWorkSet(), limited, target, NULL_element, type);
    } else {
        // Must be read before `ChangePoint` replaces it. If the limit already followed `target`,
        // the answer is that same point.
        former = relimitation->GetElem2();
        relimitation->ChangePoint(target);
    }
    if (!relimitation.IsNull()) {
        relimitation->Synchronize();
        // The tie already holds the point at the limit, so these would say the same again. They go
        // only after the tie is in place.
        for (const QEB2DCstType superseded : {Coincidence, MidPoint})
            search::Find(limited, target, superseded).Erase();
    }
    return former;
}

QEBQZConstraintFactory &QEBQZConstraintFactory::operator=(const QEBQZConstraintFactory &) { return *this; }

// Reached for references only: `CreateNew` sends other types with one element to
// `CreateDimension`.
QEBQZElementH QEBQZConstraintFactory::CreateConstraint(const QEBQZWorkSetH &work_set,
                                                       const QEBQZElementH &element, QEB2DCstType type) {
    const QEBQZConstraintH constraint = make_blank(work_set, type);
    if (!constraint.IsNull()) {
        constraint->Create1(element);
        constraint->ModifyAfter();
    }
    return constraint;
}

QEBQZElementH QEBQZConstraintFactory::CreateConstraint2(const QEBQZWorkSetH &work_set,
                                                        const QEBQZElementH &first,
                                                        const QEBQZElementH &second, QEB2DCstType type,
                                                        double *param1, double *param2) {
    // Tested before a blank is made, so that a refusal leaves none behind in the work set.
    if (type == MidPoint && !(has_both_limit_points(first) && is_live(second)))
        return {};
    const QEBQZHandle<QEBQZConstraint2> constraint = make_blank(work_set, type);
    if (constraint.IsNull())
        return {};
    // The host may have tied the same limit when it heard of the creation.
    if (is_relimitation(type) && !search::Find(first, type).IsNull()) {
        constraint.Erase();
        return {};
    }
    constraint->Create2(first, second);
    if (is_relimitation(type))
        synchronize_anew(constraint);

    // Help is stored only where it selects a place. Two curves of the same kind that coincide do
    // so along their course, and parallel lines have no place of contact.
    const bool meets_at_one_place = type == Tangency || is_relimitation(type) ||
                                    (type == Coincidence && (is_point(first) || is_point(second)));
    if (meets_at_one_place) {
        set_help(constraint, first, param1);
        set_help(constraint, second, param2);
    }
    // Help from the caller for either curve switches the guess off, so it is never overwritten.
    if (type == Tangency && !param1 && !param2 && is_bounded_curve(first) && is_bounded_curve(second))
        help_at_joint(constraint, first, second);
    return constraint;
}

QEBQZElementH QEBQZConstraintFactory::CreateConstraint3(const QEBQZWorkSetH &work_set,
                                                        const QEBQZElementH &first,
                                                        const QEBQZElementH &second,
                                                        const QEBQZElementH &third, QEB2DCstType type) {
    const QEBQZHandle<QEBQZConstraint3> constraint = make_blank(work_set, type);
    if (!constraint.IsNull())
        constraint->Create3(first, second, third);
    return constraint;
}

QEBQZElementH QEBQZConstraintFactory::CreateDimension(const QEBQZWorkSetH &work_set,
                                                      const QEBQZElementH &element, QEB2DCstType type,
                                                      double value) {
    // Tested here rather than in `CreateNew`, so that it covers both plain lengths and those along
    // a direction.
    if (type == Length && !has_both_limit_points(element))
        return {};
    const QEBQZHandle<QEBQZDimension> dimension = make_blank(work_set, type);
    if (!dimension.IsNull())
        dimension->Create1(element, value);
    return dimension;
}

QEBQZElementH QEBQZConstraintFactory::CreateDimension2(const QEBQZWorkSetH &work_set,
                                                       const QEBQZElementH &first,
                                                       const QEBQZElementH &second, QEB2DCstType type,
                                                       double value, double *param1, double *param2) {
    const QEBQZHandle<QEBQZDimension2> dimension = make_blank(work_set, type);
    if (dimension.IsNull())
        return {};
    dimension->Create2(first, second, value);
    // An angle comes here too, but its help parameters serve only for measuring and are not
    // stored.
    if (type == Distance) {
        set_help(dimension, first, param1);
        set_help(dimension, second, param2);
    }
    return dimension;
}
