#pragma once

#include "model/QEBQZElement.h"

/// The only maker of constraints. These are the elements that each type takes, in their order. Curves are the
/// bounded ones; "directed" is a line or a conic other than a circle, "round" a circle or an ellipse.
///
///     type                           first            second           third
///     Reference                      point or curve                             holds it where it is
///     Radius                         circle
///     MajorRadius, MinorRadius       ellipse
///     Length                         line with ends   [line]                    measured along the second
///     Distance                       point or curve   point or curve
///     Distance                       no line          no line          line     measured along the third
///     Angle                          directed         directed                  radians, first to second
///     Parallelism, Perpendicularity  directed         directed
///     Concentricity                  round or point   round or point            not two points
///     Coincidence                    point            point or curve            in either order
///     Coincidence                    curve            of the same kind
///     Tangency                       curve            curve                     not two lines
///     MidPoint                       line with ends   point
///     RelimitBegin, RelimitEnd       curve            point                     that end follows the point
///     Symmetry                       point/line/round of the same kind line     the third is the axis
///     EquidistantPoint               point or line    of the same kind point    equally far from both
///     Dependence                     procedural curve what it follows
///     SetDependence                  set              point or curve    not yet a member: see below
///
/// A procedural curve is held by references on its parents: while these are loose, one on itself
/// over-defines. A line has ends when both its limits are tied to points; those that it lacks are made. At
/// least one element must not be protected. `Horizontal` and `Vertical` are only offers of the analysis: make
/// a `Parallelism` to a line of the absolute axis. `QEBQZSet::AddGeometry` makes a member of a set, and its
/// dependence with it.
///
/// Two points are level when their distance along the vertical of the absolute axis is 0. That is a value
/// like any other: where other constraints imply it, the sketch reads over-defined. Of a distance, a length
/// and a radius only the size of the value counts, not its sign.
///
/// A length is that of what is left of a trimmed edge. So a plate that is sized by it grows when a corner is
/// rounded; one that is sized by the distance between its corners does not.
class SKETCH_SOLVER_EXPORT QEBQZConstraintFactory {
public:
    /// A constraint of `type` in `work_set`; elements that it does not need are null. A distance takes a
    /// third element, and a length a second, as the line along which it is measured.
    ///
    /// Answers null, and creates nothing, when the elements do not fit the table, are one and the same,
    /// erased, all protected or of another model (`QEBQZConstraintAnalysis::CheckDefinition`); when a number
    /// is not finite; for the ends of a protected line; and for an end that its curve has from its parents.
    ///
    /// Where an equal constraint exists it is the answer; only dimensions and set dependences are repeated. A
    /// new one is reported through `QEBQZModel::DeduceConstraintCallback`.
    ///
    /// A dimension without `value` gets what is measured now. `param1` and `param2` are optional help
    /// parameters on the first two elements; measuring a distance overwrites them with those that it found.
    /// Without them, curves that are tied to one point are tangent there.
    static QEBQZElementH Create(const QEBQZWorkSetH &work_set, const QEBQZElementH &first,
                                const QEBQZElementH &second, const QEBQZElementH &third, QEB2DCstType type,
                                double *value = nullptr, double *param1 = nullptr, double *param2 = nullptr);

    /// Ties the start or the end of `curve` to `point`, in place of a coincidence or a mid-point between
    /// them. Answers the point to which that limit was tied before; null when there was none, and when the
    /// request is refused.
    static QEBQZElementH Relimit(const QEBQZCurveBdH &curve, const QEBQZCartesianPointH &point,
                                 QEB2DCstType type);

    QEBQZConstraintFactory &operator=(const QEBQZConstraintFactory &);

private:
    struct Request;

    // One for each form of constraint. `type` is of that form, and the definition has been checked.

    static QEBQZElementH CreateConstraint(const QEBQZWorkSetH &work_set, const QEBQZElementH &element,
                                          QEB2DCstType type);
    static QEBQZElementH CreateConstraint2(const QEBQZWorkSetH &work_set, const QEBQZElementH &first,
                                           const QEBQZElementH &second, QEB2DCstType type, double *param1,
                                           double *param2);
    static QEBQZElementH CreateConstraint3(const QEBQZWorkSetH &work_set, const QEBQZElementH &first,
                                           const QEBQZElementH &second, const QEBQZElementH &third,
                                           QEB2DCstType type);
    static QEBQZElementH CreateDimension(const QEBQZWorkSetH &work_set, const QEBQZElementH &element,
                                         QEB2DCstType type, double value);
    static QEBQZElementH CreateDimension2(const QEBQZWorkSetH &work_set, const QEBQZElementH &first,
                                          const QEBQZElementH &second, QEB2DCstType type, double value,
                                          double *param1, double *param2);
};
