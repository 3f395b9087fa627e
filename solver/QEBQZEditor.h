#pragma once

#include "model/QEBQZElement.h"

#include <memory>

class QEBQZConstraintManager;
class QEBQZMathTransformation;

/// The searches of `QEBQZEditor::DeduceConstraints`.
enum deduction_flags : int {
    DEDUCE_LIMITS = 0x1,     ///< end points for the curves
    DEDUCE_DIRECTIONS = 0x2, ///< parallels to the axes
    /// Any of these bits: coincidence, concentricity, parallelism, perpendicularity and tangency; then a
    /// solve.
    DEDUCE_PAIRS = 0x7C,
    DEDUCE_CHAINED = 0x80,           ///< each curve starts where the one before it ends, however far that is
    DEDUCE_REFERENCES_FIRST = 0x100, ///< relations and dimensions to the references go before all others
    DEDUCE_DIMENSIONS = 0x200,       ///< last, dimensions for the freedoms that are left
};

/// Solves, changes and drags the sketch of one model. While it lives, every element that is created or erased
/// in the model enters or leaves the solver by itself.
///
/// The operations that move geometry hold back the host's notices and report once, at their end. They answer
/// S_OK; S_FALSE when a constraint is left over-defined or not consistent, or the result had to be taken
/// back; E_UNEXPECTED when the end of a curve could not follow its point, or a mid-point the middle of its
/// line. An element that the solver cannot take at all, such as a point that is not finite, reads "not
/// consistent" while the rest is solved.
///
/// Wrong use changes nothing. An element of another model or a mode that does not exist is E_INVALIDARG; a
/// solve asked for from inside another is E_UNEXPECTED; once the model is closed every operation fails.
///
/// All editors of one model, copies included, share one solver, which goes with the last of them.
class SKETCH_SOLVER_EXPORT QEBQZEditor {
public:
    explicit QEBQZEditor(const QEBQZModelH &model);
    QEBQZEditor(const QEBQZEditor &other);
    QEBQZEditor &operator=(const QEBQZEditor &other);
    ~QEBQZEditor();

    // Solving. With `again` the engine reuses its last analysis where that still holds. `QEB2DSolvingMode`
    // tells what the modes do.

    /// Solves the sketch, unless nothing has changed since it was last solved; when that fails, tries again
    /// in relaxation mode. Of what nothing ties to fixed geometry, the listed geometries stay and the others
    /// come to them; in the mode of minimum moves it is the listed ones that move.
    HRESULT Evaluate(const QEBListValQEBQZGeometryH &geometries, int again, QEB2DSolvingMode mode);
    /// Gives a dimension a new value, if `value` is not null, and solves, without a second attempt in
    /// relaxation mode: in a loose sketch a `Modify` without a value in that mode may solve what this could
    /// not. A dimension that cannot be solved keeps the new value. S_FALSE without a solve for the value that
    /// it has already, and for a constraint that drives nothing.
    HRESULT Modify(const QEBQZConstraintH &constraint, const double *value, int again, QEB2DSolvingMode mode);
    /// Asks the next solve for the other solution of `constraint`: of a distance when `geometry` is null, of
    /// a tangency when it is the circle that is to change sides. E_FAIL when there is no other, S_FALSE when
    /// that is not known.
    HRESULT SwapChirality(const QEBQZConstraintH &constraint, const QEBQZGeometryH &geometry);
    /// Discards what the engine keeps of earlier solves.
    void Reset();

    // Moving. What is tied to geometry that does not move with it takes only shifts and turns, and no
    // geometry takes a transformation that would break one of its constraints: that is E_INVALIDARG.
    // Datum and composite curves take any transformation.

    /// Moves each geometry by its own transformation and solves from there. The arrays have one entry for
    /// each geometry; those of radii may be null. A geometry gets as near to its target as the
    /// constraints let it; that is a success. Geometry that is to turn as one but cannot, such as a level
    /// rectangle, keeps its size and goes where its middle would go.
    ///
    /// With `again` the diagnostics are renewed, and a move that cannot be solved answers S_FALSE. Without,
    /// they stay as they were, and such a move answers E_UNEXPECTED. The answer is for the whole sketch: a
    /// move that has worked is answered so too while constraints contradict each other elsewhere. The
    /// geometry tells whether it has moved, and `Evaluate` what is wrong.
    HRESULT Transform(const QEBListValQEBQZGeometryH &geometries, QEBQZMathTransformation *transformations,
                      const double *major_radii, const double *minor_radii, QEB2DSolvingMode mode, int again);

    /// Begins a drag of `geometries`, with `with_ends` 1 also of their end points. An edge that is taken with
    /// its ends keeps its length; without them, they slide along its neighbours. S_FALSE when none can move.
    HRESULT SetGroup(const QEBListValQEBQZGeometryH &geometries, int with_ends);
    /// One step of the drag; `transformation` is the whole motion since `SetGroup`. The diagnostics stay as
    /// they were, also when `Evaluate` is called between two steps: in a solved sketch it has nothing to do
    /// until that is changed or the drag ends. A step that cannot be solved leaves the geometry where the
    /// last one put it and still answers S_OK: only the geometry tells how far it has followed. S_FALSE when
    /// there is no group, or the model could not take the result.
    ///
    /// A group of one circle also takes `radius`, if given, as far as the constraints allow, but only when a
    /// constraint ties the circle to other geometry. The host resizes any other circle itself.
    HRESULT Transform(QEBQZMathTransformation &transformation, QEB2DSolvingMode mode, const double *radius);
    HRESULT ResetGroup();

    // Constraining a drawing. Tolerances that are null, or finer than the model resolves, give way to its
    // own; those that take in whole drawings are refused.

    /// Ties the ends of all curves to points, which ends that nearly meet share, and makes lines that nearly
    /// run along an axis parallel to it. Nothing is solved with the new constraints yet.
    HRESULT DeduceConstraints(const double *tolerance, const double *angular_tolerance);
    /// Makes the searches of `flags`, a mask of `deduction_flags`, among `targets`, which the new end points
    /// join. `references` is geometry that they may be tied to, and stays where it is; each of `thirds` is
    /// tried as an axis of symmetry, or as a point that is equally far from two targets. Of the relations
    /// that the drawing nearly satisfies it takes those that can hold together while nothing moves by more
    /// than a few tolerances, and none that the others imply.
    HRESULT DeduceConstraints(const QEBListValQEBQZGeometryH &references,
                              const QEBListValQEBQZGeometryH &thirds, QEBListValQEBQZGeometryH &targets,
                              const double *tolerance, const double *angular_tolerance, int flags);

    // What takes part. The elements stay in the model. E_UNEXPECTED for null and for a kind that is
    // never solved.

    /// Puts an element under the solver with all that is tied to it, or a work set with all its members.
    HRESULT Add(const QEBQZElementH &element);
    /// Takes an element out, a geometry with its constraints. They read as before their first solve. Without
    /// what ties a curve to its end points, its lengths and mid-points take no part either.
    HRESULT Remove(const QEBQZElementH &element);
    /// These two only bring the engine up to date: a set gains and loses its members by
    /// `QEBQZSet::AddGeometry` and `RemoveGeometry`, which call them.
    HRESULT AddToSet(const QEBQZGeometryH &set, const QEBQZGeometryH &member);
    HRESULT RemoveFromSet(const QEBQZGeometryH &set, const QEBQZGeometryH &member);

    // Enquiries

    /// The freedoms of the geometry that is not fixed, those that the constraints take, and those that the
    /// sketch has as one rigid body.
    HRESULT GetConstraintBalance(int &geometry_freedoms, int &constrained_freedoms, int &rigid_freedoms);
    /// E_FAIL when the last solve found a constraint over-defined.
    HRESULT NotOverDefinedWorkSet();

private:
    /// The model's `CreateCallback` and `EraseCallback`.
    static void AddNode(QEBQZEditor *editor, const QEBQZElementH &element);
    static void RemoveNode(QEBQZEditor *editor, const QEBQZElementH &element);

    /// Never null. It is shared with the model's other editors, and with every operation that is running, so
    /// that a callback of the host may destroy the editor that called it.
    std::shared_ptr<QEBQZConstraintManager> _manager;
};
