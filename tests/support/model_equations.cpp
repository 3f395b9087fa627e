/*
 * Translates the library's model into the tests' own figures and dimensions, and measures it with
 * their formulas. An element becomes a figure, and a constraint becomes a dimension between the
 * figures of its elements; miss_of does this for one constraint as it stands now. model_equations
 * does it for a whole model at construction and keeps the result, from which it can solve again
 * with one geometry held elsewhere. Its present places are read from the live model instead, in
 * the same order, so that the two can be compared.
 */
#include "tests/support/model_equations.h"

#include "model/QEBQZCartesianPoint.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZLineBd.h"
#include "solver/QEBQZConstraintIterator.h"
#include "tests/support/measures.h"
#include "tests/support/neighbourhood.h"

#include <algorithm>
#include <sstream>

namespace sketch_solver::testing_host {

using enum QEB2DCstType;
using enum QEB2DCstMode;

namespace {

vector2 plain(const QEBQZMathVector &vector) { return {vector.GetX(), vector.GetY()}; }

/// The elements of a constraint; for a length and a mid-point also the points that limit its line.
std::vector<QEBQZElementH> geometries_of(const QEBQZConstraintH &constraint) {
    // Callers rely on the order: a length gives its line and then the limits, a mid-point its
    // line, the point and then the limits. A limit that is not found leaves the list shorter,
    // which they test for.
    std::vector<QEBQZElementH> tied{constraint->GetElem1(), constraint->GetElem2(), constraint->GetElem3()};
    std::erase(tied, NULL_handler);
    if (constraint->GetCstType() == Length || constraint->GetCstType() == MidPoint)
        for (const QEB2DCstType limit : {RelimitBegin, RelimitEnd})
            if (const QEBQZConstraintH tie = QEBQZConstraintIterator::Find(tied[0], limit); !tie.IsNull())
                tied.push_back(tie->GetElem2());
    return tied;
}

bool is_free_form(const QEBQZElementH &geometry) {
    return is_kind(geometry, QEBQZCurveBd_Type) && !is_kind(geometry, QEBQZLineBd_Type) &&
           !is_kind(geometry, QEBQZEllipseBd_Type);
}

/// A free-form curve is known here by its evaluator alone, so it is measured where the constraint says that
/// it acts. Only contacts with points, lines and circles have a formula.
double miss_on_free_form(const QEBQZConstraintH &constraint) {
    // One of the two elements is taken to be free-form. If both are, the kind of the other matches
    // none of the cases below and the answer is 0.
    const bool is_first = is_free_form(constraint->GetElem1());
    const QEBQZCurveBdH curve = is_first ? constraint->GetElem1() : constraint->GetElem2();
    const test::figure other = figure_of(is_first ? constraint->GetElem2() : constraint->GetElem1());
    double param = 0;
    if ((constraint->GetCstType() != Coincidence && constraint->GetCstType() != Tangency) ||
        constraint->GetHelpParam(curve, param) != S_OK)
        return 0;
    // The host may have given a parameter beyond the curve, which stands for its end.
    QEBQZCurveH unbounded = curve->GetSupport();
    // Bounded curves may be nested, so the supports are followed down to the curve whose own
    // extents count. With extents from 0 to 1, a parameter of 1.2 becomes 1; on a periodic curve
    // it stays as it is.
    while (is_kind(unbounded, QEBQZCurveBd_Type))
        unbounded = unbounded->GetSupport();
    if (double low = 0, high = 0; !unbounded->IsPeriodic() && unbounded->GetParamExtents(&low, &high) == S_OK)
        param = std::clamp(param, low, high);
    const vector2 way = plain(curve->PointAt(param)) - other.position;
    // The distance across the line, for which its direction must have unit length. A tangency too
    // is measured by its contact alone.
    if (other.kind == GRX_LINE)
        return std::abs(cross(way, other.direction));
    return other.kind == GRX_POINT || other.kind == GRX_CIRCLE ? std::abs(way.length() - other.radius) : 0;
}

/// Of a limit and a mid-point, only that the point lies on the curve.
std::optional<dimension_type_code> type_of(const QEBQZConstraintH &constraint) {
    switch (constraint->GetCstType()) {
    case Distance:
    case Length:
        return GRX_DISTANCE;
    case Angle:
        return GRX_ANGLE;
    case Radius:
    case MajorRadius:
        return GRX_RADIUS;
    case MinorRadius:
        return GRX_MINOR_RADIUS;
    case Concentricity:
        return GRX_CONCENTRIC;
    case Parallelism:
        return GRX_PARALLEL;
    case Perpendicularity:
        return GRX_PERPENDICULAR;
    case Coincidence:
    case RelimitBegin:
    case RelimitEnd:
    case MidPoint:
        return GRX_COINCIDENT;
    case Tangency:
        return GRX_TANGENT;
    case Symmetry:
        return GRX_SYMMETRIC;
    // The names cross over: this type becomes GRX_MIDPOINT, while MidPoint is a mere coincidence
    // here and has its halving measured in miss_of.
    case EquidistantPoint:
        return GRX_MIDPOINT;
    default:
        return std::nullopt;
    }
}

/// The constraint as a dimension between what `geometry_of` makes of its elements. Empty when that answers
/// null for one, or a length has no ends.
template <class Lookup>
std::optional<test::dimension> dimension_of(const QEBQZConstraintH &constraint, Lookup geometry_of) {
    test::dimension stated;
    // The type is taken unchecked, so callers must first make sure that type_of has an answer.
    stated.type = *type_of(constraint);
    stated.value = constraint->GetValue();
    stated.may_be_mirrored = true;
    for (const QEBQZElementH &end : geometries_of(constraint))
        stated.ends.push_back(geometry_of(end));
    // Of line, begin and end only the two limits remain, so a length is measured as the distance
    // between them.
    if (constraint->GetCstType() == Length)
        stated.ends.erase(stated.ends.begin());
    // Drops the limits and keeps the line and the point, the two ends of a coincidence.
    if (constraint->GetCstType() == MidPoint)
        stated.ends.resize(2);
    if (!constraint->GetDirection().Erased()) {
        stated.direction_kind = GRX_PARALLEL_TO_LINE;
        stated.direction_line = geometry_of(constraint->GetDirection());
        if (!stated.direction_line)
            return std::nullopt;
    }
    // A length whose limit was not found has fewer than two ends left and is turned away here.
    if (std::ranges::count(stated.ends, nullptr) > 0 ||
        (stated.type == GRX_DISTANCE && stated.ends.size() != 2))
        return std::nullopt;
    return stated;
}

} // namespace

std::vector<QEBQZElementH> members_of(const QEBQZWorkSetH &work_set, const QEBQZType &kind) {
    std::vector<QEBQZElementH> members;
    for (QEBQZWorkSetIterator member(work_set); member();)
        if (member.key()->IsKindOf(kind))
            members.push_back(member.key());
    return members;
}

bool is_kind(const QEBQZObjectH &object, const QEBQZType &type) {
    return !object.IsNull() && object->IsKindOf(type);
}

test::figure figure_of(const QEBQZElementH &geometry) {
    if (is_kind(geometry, QEBQZCartesianPoint_Type))
        return {GRX_POINT, plain(QEBQZCartesianPointH(geometry)->GetPoint())};
    if (const QEBQZLineBdH line = geometry; is_kind(geometry, QEBQZLineBd_Type))
        return {GRX_LINE, plain(line->GetOrigin()), plain(line->GetDirection())};
    if (is_free_form(geometry))
        return {GRX_PARAMETRIC, plain(QEBQZCurveBdH(geometry)->GetBegin())};
    const QEBQZEllipseBdH round = geometry;
    // Circles are read through the ellipse handle as well, so they must be told apart first;
    // whatever passes all the tests is taken for an ellipse.
    if (is_kind(geometry, QEBQZCircleBd_Type))
        return {GRX_CIRCLE, plain(round->GetCenter()), {1, 0}, round->GetMajorRadius()};
    return {GRX_ELLIPSE, plain(round->GetCenter()), plain(round->GetDirection()), round->GetMajorRadius(),
            round->GetMinorRadius()};
}

double miss_of(const QEBQZConstraintH &constraint) {
    const std::vector<QEBQZElementH> tied = geometries_of(constraint);
    const auto place = [&](std::size_t index) { return figure_of(tied[index]).position; };
    const QEBQZCurveBdH curve = constraint->GetElem1();
    // The result of Find is used unchecked, so this may be asked only when both limits exist,
    // which the count of four below ensures.
    const auto is_enforced = [&](QEB2DCstType limit) {
        const QEBQZConstraintH tie = QEBQZConstraintIterator::Find(curve, limit);
        return tie->HasNode() && tie->GetDiagnostic() != QEB2DCstDiag::NotChanged;
    };
    // type_of reduces these three to a point on a curve, so where on the curve the point belongs
    // has to be measured here, ahead of the general way.
    switch (constraint->GetCstType()) {
    case RelimitBegin:
        return (plain(curve->GetBegin()) - place(1)).length();
    case RelimitEnd:
        return (plain(curve->GetEnd()) - place(1)).length();
    case MidPoint:
        if (tied.size() != 4)
            return HUGE_VAL;
        // An end whose tie is out of the solver, or lies between fixed geometry, need not be on the line.
        if (!is_enforced(RelimitBegin) || !is_enforced(RelimitEnd))
            return std::abs((place(1) - place(2)).length() - (place(1) - place(3)).length());
        // With ends at (0, 0) and (10, 0), a point at (5, 3) misses by 3 here, but by 0 in the
        // looser test above, which asks only for equal distances from the ends.
        return (interpolate(place(2), place(3), 0.5) - place(1)).length();
    default:
        break;
    }
    // Zero also stands for a type without a formula, which therefore does not count as missed.
    if (!type_of(constraint))
        return 0;
    if (std::ranges::any_of(tied, is_free_form))
        return tied.size() == 2 ? miss_on_free_form(constraint) : 0;

    // The dimension keeps pointers to these figures. A deque does not move its members when it
    // grows at the end, as a vector might, and it must live until violation has been computed.
    std::deque<test::geometry> figures;
    const auto stated = dimension_of(constraint, [&](const QEBQZElementH &element) {
        static_cast<test::figure &>(figures.emplace_back()) = figure_of(element);
        return &figures.back();
    });
    // A constraint that has a type but cannot be put together, such as a length without both
    // limits, answers infinity and so cannot pass for one that is met.
    return stated ? test::violation(*stated) : HUGE_VAL;
}

std::string describe(const QEBQZModelH &model) {
    const std::vector<QEBQZElementH> members = members_of(model);
    // Numbers are places in the full list, including members that the loop below skips, so a
    // constraint refers to its geometry by the number that begins the geometry's own line.
    const auto number = [&](const QEBQZElementH &element) {
        return std::ranges::find(members, element) - members.begin();
    };
    std::ostringstream text;
    text.precision(12);
    for (const QEBQZElementH &member : members) {
        if (!member->GetNode())
            continue;
        text << number(member) << ' ' << static_cast<char *>(member->Type());
        if (const QEBQZConstraintH constraint = member; is_kind(member, QEBQZConstraint_Type)) {
            for (const QEBQZElementH &geometry : geometries_of(constraint))
                text << ' ' << number(geometry);
            if (!constraint->GetDirection().Erased())
                text << " along " << number(constraint->GetDirection());
            if (constraint->GetCstMode() == Driving)
                text << " = " << constraint->GetValue();
        } else {
            for (const double coordinate : figure_of(member).numbers())
                text << ' ' << coordinate;
        }
        text << " reads " << static_cast<int>(member->GetDiagnostic()) << '\n';
    }
    return text.str();
}

model_equations::model_equations(const QEBQZModelH &model) {
    // Geometry goes first, because add looks up the ends of a constraint among the elements listed
    // here.
    for (const QEBQZElementH &element : members_of(model, QEBQZGeometry_Type)) {
        if (!element->HasNode())
            continue;
        // A free-form curve gets no figure, so constraints on it find no geometry either. The rest
        // is still built, but solved_system will answer empty.
        if (is_free_form(element)) {
            is_complete_ = false;
            continue;
        }
        elements_.push_back(element);
        // elements_ and geometries_ grow together, so an index means the same in both. Dimensions
        // point into this deque, whose members stay in place as it grows; a copy of the whole
        // object would still point into the original.
        test::geometry &added = geometries_.emplace_back();
        static_cast<test::figure &>(added) = figure_of(element);
        if (!element->Autorization(PROTECTION_FIXED))
            added.fixed_at = added;
    }
    for (const QEBQZConstraintH constraint : members_of(model, QEBQZConstraint_Type))
        if (constraint->GetNode())
            add(constraint);
}

test::geometry *model_equations::geometry_of(const QEBQZElementH &element) {
    // Null for an element that takes no part, which makes dimension_of give up the constraint.
    const auto found = std::ranges::find(elements_, element);
    return found == elements_.end() ? nullptr
                                    : &geometries_[static_cast<std::size_t>(found - elements_.begin())];
}

void model_equations::add(const QEBQZConstraintH &constraint) {
    // A reference is no equation: it pins its geometry where it stands. It has to leave early,
    // since type_of knows no such type and the model would count as incomplete.
    if (test::geometry *held = geometry_of(constraint->GetElem1());
        held && constraint->GetCstType() == Reference) {
        held->fixed_at = *held;
        return;
    }
    std::optional<test::dimension> stated;
    if (type_of(constraint) && constraint->GetCstMode() == Driving)
        stated =
            dimension_of(constraint, [this](const QEBQZElementH &element) { return geometry_of(element); });
    if (stated)
        dimensions_.push_back(*stated);
    // A constraint that takes part without driving leaves stated empty too. One such constraint
    // makes the model incomplete for good.
    is_complete_ = is_complete_ && stated;
}

std::optional<test::sketch_equations> model_equations::solved_system() const {
    const test::sketch_equations system(geometries_, dimensions_);
    if (!is_complete_ || !system.is_complete())
        return std::nullopt;
    // A drawing that meets its equations is its own nearest solution. If the nearest one lies more
    // than 1e-6 away, some constraint is not met as drawn.
    const std::optional<test::configuration> nearest = system.solution_near(system.drawn());
    if (!nearest || test::largest_move(system.drawn(), *nearest) > 1e-6)
        return std::nullopt;
    return system;
}

std::optional<test::configuration> model_equations::solution_with(std::size_t index,
                                                                  const test::figure &place) const {
    // The copied dimensions still point into geometries_, so their ends are redirected to the same
    // index in the copy; otherwise the new system would refer to geometry that is not held at
    // `place`.
    std::deque<test::geometry> geometries = geometries_;
    geometries[index].fixed_at = place;
    const auto copy_of = [&](const test::geometry *original) {
        const auto found =
            std::ranges::find(geometries_, original, [](const test::geometry &g) { return &g; });
        return &geometries[static_cast<std::size_t>(found - geometries_.begin())];
    };
    std::deque<test::dimension> dimensions = dimensions_;
    for (test::dimension &stated : dimensions) {
        std::ranges::transform(stated.ends, stated.ends.begin(), copy_of);
        // Ends are never null, since dimension_of rejects those, but a dimension without a
        // direction has a null line, for which copy_of would find no match.
        stated.direction_line = stated.direction_line ? copy_of(stated.direction_line) : nullptr;
    }
    const test::sketch_equations system(geometries, dimensions);
    test::configuration start = system.drawn();
    // The search starts with the held geometry already in its new place and the others as drawn.
    start[index] = place;
    return system.solution_near(start);
}

test::configuration model_equations::present() const {
    test::configuration places;
    // Read from the live elements and not from geometries_, which keeps the places found at
    // construction.
    std::ranges::transform(elements_, std::back_inserter(places), figure_of);
    return places;
}

} // namespace sketch_solver::testing_host
