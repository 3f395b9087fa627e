#pragma once

#include "model/QEBQZLink.h"
#include "solver/QEBQZConstraint.h"

/// Walks the constraints on an element, oldest first:
/// `for (QEBQZConstraintIterator constraints(element); constraints();)`. Erasing the current one ends the
/// walk. A null element has no constraints.
class SKETCH_SOLVER_EXPORT QEBQZConstraintIterator : public QEBQZLinkIterator {
public:
    explicit QEBQZConstraintIterator(const QEBQZElementH &element);
    QEBQZConstraintIterator(const QEBQZConstraintIterator &other);
    QEBQZConstraintIterator &operator=(const QEBQZConstraintIterator &other);
    ~QEBQZConstraintIterator();

    /// Steps to the next constraint, or the next of `type`; 0 when there is none.
    int operator()();
    int operator()(QEB2DCstType type);
    /// The current constraint, after a step that answered 1.
    QEBQZConstraintH key() const;
    /// The same without taking a reference.
    QEBQZConstraint *operator->() const { return static_cast<QEBQZConstraint *>(GetReference().Get()); }

    /// The first constraint of `type` on `element`, or null.
    static QEBQZElementH Find(const QEBQZElementH &element, QEB2DCstType type);
    /// The first on `element` that has `other` as its first or second element.
    static QEBQZElementH Find(const QEBQZElementH &element, const QEBQZElementH &other, QEB2DCstType type);
    /// The first on `third` whose first two elements are `first` and `second`, in either order.
    static QEBQZElementH Find(const QEBQZElementH &first, const QEBQZElementH &second,
                              const QEBQZElementH &third, QEB2DCstType type);

    /// Whether a constraint of any type on `element` has `other` as its first or second element.
    static int AreConstrained(const QEBQZElementH &element, const QEBQZElementH &other);
    /// Whether a chain of constraints of `type` leads from `from` to `to`. For parallelism and
    /// perpendicularity the chain may mix these two with distances and coincidences.
    static int ImplicitConstraint(const QEBQZElementH &from, const QEBQZElementH &to, QEB2DCstType type);
    /// Whether a point is left over: not kept, not of level 0, and with no constraint but at most one
    /// reference, coincidence, symmetry or set dependence.
    static int IsPointIsolated(const QEBQZGeometryH &point);
    static int AreEndPointsOfSameLine(const QEBQZElementH &first, const QEBQZElementH &second);

    /// Appends each constraint on `geometries` once: to `internal` when all its elements are listed, else to
    /// `external`. For a set dependence its set goes to `internal`.
    static void ListConstraints(const QEBListValQEBQZGeometryH &geometries, QEBListValQEBQZElementH &internal,
                                QEBListValQEBQZElementH &external);
};
