/*
 * Filters the links of an element down to its constraints, and answers from that walk which
 * constraints tie elements together. The searches for two or three elements share `find_on_both`,
 * which chooses the cheaper element to walk and leaves the exact match to a predicate.
 * `ImplicitConstraint` follows chains from element to element, and `ListConstraints` counts how
 * often a constraint is met. Constraints are only read here; the walk position lives in the
 * iterator, which must be stepped before its current constraint is used.
 */
#include "solver/QEBQZConstraintIterator.h"

#include "model/QEBQZGeometry.h"
#include "solver/element_queries.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

using namespace sketch_solver;

namespace {

// The third element is left out on purpose: it is an axis or a direction in some types, and is not
// what the constraint relates.
bool names(const QEBQZConstraint &constraint, const QEBQZElementH &element) {
    return constraint.GetElem1() == element || constraint.GetElem2() == element;
}

bool is_on(const QEBQZConstraint &constraint, const QEBQZElementH &element) {
    return names(constraint, element) || constraint.GetElem3() == element;
}

/// The first constraint on both elements that `accept` takes. The search walks the element with fewer links,
/// since the other may be an axis that half of the sketch is tied to.
template <class Accept>
QEBQZElementH find_on_both(const QEBQZElementH &one, const QEBQZElementH &other, Accept accept) {
    // An empty element slot would compare equal to a null handle, so nulls are turned away before
    // the walk.
    if (one.IsNull() || other.IsNull())
        return {};
    // A point with 3 links and an axis with 200 cost 3 steps, whichever is passed first. The other
    // element is then looked for in the three slots of the candidate.
    const bool walk_one = one->NumberOfLinks() <= other->NumberOfLinks();
    for (QEBQZConstraintIterator candidate(walk_one ? one : other); candidate();) {
        const auto &constraint = as<QEBQZConstraint>(candidate.GetReference());
        if (is_on(constraint, walk_one ? other : one) && accept(constraint))
            return candidate.GetReference();
    }
    return {};
}

int number_of_elements(const QEBQZElement &constraint) {
    // Three is asked first, so a class that counts as both kinds gives 3.
    if (constraint.IsKindOf(QEBQZConstraint3_Type))
        return 3;
    return constraint.IsKindOf(QEBQZConstraint2_Type) ? 2 : 1;
}

/// Whether a constraint of type `present` can be one step of a chain that implies `wanted`.
bool passes_on(QEB2DCstType present, QEB2DCstType wanted) {
    using enum QEB2DCstType;
    // When parallelism is wanted, a perpendicularity or a distance is a valid step. When
    // coincidence is wanted, only coincidences are.
    const auto is_directional = [](QEB2DCstType type) {
        return type == Parallelism || type == Perpendicularity;
    };
    return present == wanted || (is_directional(wanted) &&
                                 (is_directional(present) || present == Distance || present == Coincidence));
}

} // namespace

QEBQZConstraintIterator::QEBQZConstraintIterator(const QEBQZElementH &element) : QEBQZLinkIterator(element) {}
QEBQZConstraintIterator::QEBQZConstraintIterator(const QEBQZConstraintIterator &other) = default;
QEBQZConstraintIterator &QEBQZConstraintIterator::operator=(const QEBQZConstraintIterator &other) = default;
QEBQZConstraintIterator::~QEBQZConstraintIterator() = default;

int QEBQZConstraintIterator::operator()() {
    while (QEBQZLinkIterator::operator()())
        if (is_constraint(GetReference()))
            return 1;
    return 0;
}

int QEBQZConstraintIterator::operator()(QEB2DCstType type) {
    while ((*this)())
        if ((*this)->GetCstType() == type)
            return 1;
    return 0;
}

QEBQZConstraintH QEBQZConstraintIterator::key() const { return GetReference(); }

QEBQZElementH QEBQZConstraintIterator::Find(const QEBQZElementH &element, QEB2DCstType type) {
    QEBQZConstraintIterator constraint(element);
    return constraint(type) ? constraint.GetReference() : NULL_element;
}

QEBQZElementH QEBQZConstraintIterator::Find(const QEBQZElementH &element, const QEBQZElementH &other,
                                            QEB2DCstType type) {
    // `other` must be the first or second element, while `element` may also be the third. So for a
    // symmetry, asking with the axis as `element` and a point as `other` finds it, and the reverse
    // does not.
    return find_on_both(element, other, [&](const QEBQZConstraint &constraint) {
        return constraint.GetCstType() == type && names(constraint, other);
    });
}

QEBQZElementH QEBQZConstraintIterator::Find(const QEBQZElementH &first, const QEBQZElementH &second,
                                            const QEBQZElementH &third, QEB2DCstType type) {
    // Walks the third or the first element, whichever has fewer links; the second is checked only
    // in the predicate.
    return find_on_both(third, first, [&](const QEBQZConstraint &constraint) {
        const QEBQZElementH &one = constraint.GetElem1(), &other = constraint.GetElem2();
        return constraint.GetCstType() == type &&
               ((one == first && other == second) || (one == second && other == first));
    });
}

int QEBQZConstraintIterator::AreConstrained(const QEBQZElementH &element, const QEBQZElementH &other) {
    const auto names_other = [&](const QEBQZConstraint &constraint) { return names(constraint, other); };
    return !find_on_both(element, other, names_other).IsNull();
}

int QEBQZConstraintIterator::ImplicitConstraint(const QEBQZElementH &from, const QEBQZElementH &to,
                                                QEB2DCstType type) {
    if (from.IsNull() || to.IsNull())
        return 0;
    // A breadth-first search. `in_order` is the queue and grows while it is read, so it is walked
    // by index: an iterator would not survive a `push_back` that reallocates. `reached` stops
    // loops, and since it starts with `from`, an element always reaches itself.
    std::vector<const QEBQZElement *> in_order{from.Get()};
    std::unordered_set<const QEBQZElement *> reached{from.Get()};
    for (std::size_t next = 0; next < in_order.size() && !reached.contains(to.Get()); ++next)
        for (QEBQZConstraintIterator constraint(in_order[next]); constraint();) {
            // If A is parallel to B and B perpendicular to C, the answer for A to C is 1 for
            // either type. It tells that the directions are linked, not which angle holds.
            if (!passes_on(constraint->GetCstType(), type))
                continue;
            // Chains run through the first two elements only, so two symmetries that share an axis
            // are not linked by it.
            for (const QEBQZElement *element : {constraint->GetElem1().Get(), constraint->GetElem2().Get()})
                if (element && reached.insert(element).second)
                    in_order.push_back(element);
        }
    return reached.contains(to.Get());
}

int QEBQZConstraintIterator::IsPointIsolated(const QEBQZGeometryH &point) {
    if (!is_live(point) || !point->Autorization(PROTECTION_KEPT) || point->GetLevel() == 0)
        return 0;
    QEBQZConstraintIterator constraint(point);
    if (!constraint())
        return 1;
    // Taken before the next step moves the iterator off this constraint. A point with one
    // coincidence is isolated; with a second constraint of whatever type it is not.
    const QEBQZType &only = constraint->Type();
    return !constraint() && (only == QEBQZReference_Type || only == QEBQZCoincident_Type ||
                             only == QEBQZSymmetry_Type || only == QEBQZSetDependence_Type);
}

int QEBQZConstraintIterator::AreEndPointsOfSameLine(const QEBQZElementH &first, const QEBQZElementH &second) {
    using enum QEB2DCstType;
    for (QEBQZConstraintIterator constraint(first); constraint();) {
        const QEB2DCstType type = constraint->GetCstType();
        const QEBQZElementH &line = constraint->GetElem1();
        // The line is reached through the limit that follows `first`, and then its opposite limit
        // must name `second`. Either point may be the start, so the order of the arguments does
        // not matter.
        if (is_relimitation(type) && is_kind_of(line, QEBQZLineBd_Type) &&
            !Find(line, second, type == RelimitBegin ? RelimitEnd : RelimitBegin).IsNull())
            return 1;
    }
    return 0;
}

void QEBQZConstraintIterator::ListConstraints(const QEBListValQEBQZGeometryH &geometries,
                                              QEBListValQEBQZElementH &internal,
                                              QEBListValQEBQZElementH &external) {
    // A constraint lies inside when it is met once for each of its elements.
    std::vector<const QEBQZConstraint *> constraints;
    // Counts only; the order of the output comes from `constraints`, since a hash map has none to
    // rely on.
    std::unordered_map<const QEBQZConstraint *, int> meetings;
    std::unordered_set<const QEBQZElement *> walked;
    for (const QEBQZGeometryH &geometry : geometries) {
        // A geometry that is listed twice must count once. Otherwise a distance with only one of
        // its points listed would reach 2 and pass for internal.
        if (!walked.insert(geometry.Get()).second)
            continue;
        for (QEBQZConstraintIterator constraint(geometry); constraint();)
            if (const QEBQZConstraint *met = constraint.operator->(); ++meetings[met] == 1)
                constraints.push_back(met);
    }

    for (const QEBQZConstraint *constraint : constraints) {
        const QEBQZElementH &first = constraint->GetElem1();
        if (!constraint->IsA(QEBQZSetDependence_Type))
            (meetings[constraint] >= number_of_elements(*constraint) ? internal : external)
                .Append(constraint);
        else if (is_live(first) && is_a(first, QEBQZSet_Type) && internal.Locate(first) == 0)
            internal.Append(first);
    }
}
