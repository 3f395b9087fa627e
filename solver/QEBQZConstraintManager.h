#pragma once

#include "engine/interface/dimension_system.h"
#include "model/QEBQZMathTransformation.h"
#include "model/QEBQZModel.h"
#include "solver/element_queries.h"
#include "solver/procedural_curves.h"
#include "solver/turned_sides.h"

#include <deque>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

/// What `ReadResults` does besides putting the ends of curves on their points.
enum result_reading : int {
    CHECK_GEOMETRY = 0,   ///< Only whether the model could take the solved geometry.
    CHECK_ALL = 1,        ///< Also whether a constraint is known to have failed.
    READ_DIAGNOSTICS = 2, ///< The same, after every element has read its new status.
};

/// Connects one model to one instance of the engine, whose application pointer it is. The editors of the
/// model own it together; `QEBQZEditor` documents the operations that it passes on.
///
/// Adding an element only marks its node as wanted, and every operation that runs the engine first makes the
/// wanted nodes. The engine holds plain pointers to the elements, so an element must leave the engine before
/// it is freed. But the engine takes no change while it runs: what is to leave while the manager is
/// *occupied* waits, held by a handle, until the operation is over.
class QEBQZConstraintManager : public std::enable_shared_from_this<QEBQZConstraintManager> {
public:
    /// How much an addition takes along.
    enum reach { ALONE, WITH_CONNECTED };

    /// For a model that is null or closed there is no engine, and every operation fails.
    explicit QEBQZConstraintManager(const QEBQZModelH &model);
    QEBQZConstraintManager(const QEBQZConstraintManager &) = delete;
    QEBQZConstraintManager &operator=(const QEBQZConstraintManager &) = delete;
    /// Leaves every element without node.
    ~QEBQZConstraintManager();

    /// The model names the newest of the attached editors as its own.
    void Attach(QEBQZEditor &editor);
    void Detach(QEBQZEditor &editor);

    /// There is an engine, and the model has not been closed.
    bool IsOpen() const;
    /// The element is alive and belongs to this model.
    bool Holds(const QEBQZObjectH &element) const;

    // ==== For the engine's callbacks ====

    static void FillCallbacks(sketch_solver::frustum_functions &table);
    /// The manager whose engine is calling; null outside its operations.
    static QEBQZConstraintManager *Current();
    sketch_solver::dimension_system *GetEngine() const { return _engine.get(); }
    const QEBQZModelH &GetWorkSet() const { return _model; }
    /// While autodimensioning ties new geometry to old: the old geometry. Otherwise null.
    const QEBListValQEBQZGeometryH *GetAutodimensionList() const { return _autodimension_list; }
    /// The model could not take a result of the running evaluation for `refuser`; the evaluation is therefore
    /// to be undone.
    void SetUndoRequest(const QEBQZElementH &refuser) { _refusers.push_back(refuser); }
    /// Has a procedural curve take the shape that the running evaluation gives its parents.
    void Regenerate(QEBQZGeometry &curve);

    // ==== What takes part ====

    void AddWorkSet(const QEBQZWorkSetH &work_set);
    /// Marks a geometry or a constraint, if it should have a node. What is connected to it ends at fixed
    /// geometry and at elements that have or want a node.
    void Add(const QEBQZElementH &element, reach extent);
    void RemoveGeometry(const QEBQZElementH &geometry);
    void RemoveConstraint(const QEBQZElementH &constraint);
    /// With a null `set` the geometry leaves its set. Nothing happens while either has no node.
    void MoveToSet(const QEBQZElementH &geometry, const QEBQZElementH &set);
    /// Has the node of a constraint made anew, if it has one: the engine reads only values again.
    void Renew(const QEBQZElementH &constraint);
    /// Tells the engine that a dimension has a new value.
    void ValueChanged(const QEBQZElementH &dimension);

    /// Makes all wanted nodes, in the order of the work set.
    void UpdateNodes();
    void UpdateNode(const QEBQZElementH &element);
    /// Neither protected nor held by a driving reference.
    static bool IsMovable(const QEBQZElementH &geometry);

    // ==== Solving ====

    HRESULT Evaluate(const QEBListValQEBQZGeometryH &geometries, bool again, QEB2DSolvingMode mode);
    HRESULT Modify(const QEBQZConstraintH &constraint, const double *value, bool again,
                   QEB2DSolvingMode mode);
    /// Takes the last solve back.
    void TakeBack();
    HRESULT SwapChirality(const QEBQZConstraintH &constraint, const QEBQZGeometryH &geometry);
    HRESULT GetConstraintBalance(int &geometry_freedoms, int &constrained_freedoms, int &rigid_freedoms);
    HRESULT NotOverDefinedWorkSet() const;
    void Reset();

    // ==== Moving ====

    HRESULT Transform(const QEBListValQEBQZGeometryH &geometries, QEBQZMathTransformation *transformations,
                      const double *major_radii, const double *minor_radii, QEB2DSolvingMode mode,
                      bool again);
    HRESULT SetGroup(const QEBListValQEBQZGeometryH &geometries, bool with_ends);
    HRESULT TransformAll(QEBQZMathTransformation &transformation, QEB2DSolvingMode mode,
                         const double *radius);
    HRESULT ResetGroup();

    /// Null and erased entries are no strangers: they are skipped.
    bool ListsStranger(const QEBListValQEBQZGeometryH &geometries) const;

    // ==== Proposals of the engine ====

    /// Gives a constraint its node at once: the engine takes it only while it is proposing it.
    void TakeProposal(const QEBQZElementH &constraint);
    /// Creates the constraints that two geometries, or three, already satisfy within the tolerances, and
    /// answers them: some join one of these to what the other lies along already, like an axis. The solve
    /// that ends a search reads the results: until then nothing moves, and no status changes.
    std::vector<QEBQZConstraintH> Deduce(double linear_tolerance, double angular_tolerance,
                                         const QEBQZElementH &first, const QEBQZElementH &second,
                                         const QEBQZElementH &third);
    /// Dimensions `added` among themselves, then against `present`; with `collect` both at once.
    HRESULT AutodimensionLists(const QEBListValQEBQZGeometryH &present, const QEBListValQEBQZGeometryH &added,
                               bool collect);

private:
    using node_array = std::vector<sketch_solver::g_node *>;

    /// A call of `SwapChirality`.
    struct chirality_swap {
        QEBQZConstraintH constraint;
        QEBQZGeometryH side;
    };

    /// What `SetGroup` has prepared. It holds handles, not nodes, so a member may be erased during the drag.
    struct drag_group {
        QEBListValQEBQZGeometryH members;
        /// Tied to geometry outside the group: dragged by the engine.
        std::vector<QEBQZGeometryH> tied;
        /// Moved by the manager itself.
        std::vector<QEBQZGeometryH> free;
        /// How far all has been moved.
        QEBQZMathTransformation travelled;
        /// How far it had been when the engine's own drag began. That ends with any change of the sketch or
        /// of the mode.
        QEBQZMathTransformation brought;
        QEB2DSolvingMode mode = QEB2DSolvingMode::Standard;
        /// The stamp of the model after the last step, if there has been one.
        std::optional<unsigned long> left_at;
        /// The sketch has changed since the last solve, though its stamp no longer says so.
        bool awaits_solve = false;
    };

    /// A dimension that is measured along a line outside the engine. The engine takes such a direction for a
    /// constant, and hears nothing of what becomes of the line.
    struct outside_direction {
        QEBQZElementH dimension;
        sketch_solver::optional_direction as_given;
    };

    static void ErasedNode(sketch_solver::node_type type, void *node, void *application);

    struct line_ends;
    /// Has the engine propose dimensions among `nodes` and between `pairs`; false when it could not.
    bool Autodimension(const node_array &nodes, const line_ends &pairs);

    /// Runs `operation` with all nodes made and the manager occupied. E_UNEXPECTED from inside another.
    HRESULT Run(const std::function<HRESULT()> &operation);
    /// Makes a change of the engine: at once, or when the manager is no longer occupied.
    void Change(std::function<void()> change);
    void CatchUp();

    void MarkWanted(QEBQZElement &element);
    void MarkFrom(const QEBQZElementH &start, reach extent);
    void JoinOwnSet(const QEBQZElementH &geometry);
    /// A procedural curve can go with its set only if all that it is computed from does.
    void CarryParents();
    void MoveNodeToSet(const QEBQZElementH &geometry, const QEBQZElementH &set);
    void TakeOut(const QEBQZElementH &element);
    void TakeOutForGood(const QEBQZElementH &element);
    void NoteOutsideDirection(const QEBQZElementH &constraint);
    /// Renews the dimensions whose outside line has turned, has been erased or has entered the engine.
    void RenewOutdatedDirections();

    static std::optional<sketch_solver::solve_mode> EngineMode(QEB2DSolvingMode mode);
    /// Of those that are alive and have one.
    static node_array NodesOf(const QEBListValQEBQZGeometryH &geometries);
    void Solve(const node_array &listed, bool again, sketch_solver::solve_mode mode);
    /// In the mode of minimum moves. Where that fails or distorts the sketch, other ways are tried, and the
    /// one that does least harm is taken.
    void SolveNearby(const std::function<void()> &solve_as_asked);
    /// The geometries that the engine or the model has failed to place and that had not failed before. No
    /// notice is sent.
    int CountFailed() const;
    sketch_solver::chirality_result RequestSwap(const chirality_swap &wanted);
    /// Asks again for what an undo has taken back.
    void RepeatSwaps(const std::vector<chirality_swap> &swaps);
    /// Moves what may move, and solves from there.
    void SolveFrom(const std::vector<sketch_solver::moved_geometry> &moves, sketch_solver::solve_mode mode);
    /// Tells the engine what has been redrawn since the last run. It takes what is marked for all that has
    /// changed.
    void MarkRedrawn();
    /// S_FALSE for a failed constraint and for geometry that the model could not take; the evaluation is then
    /// undone in the second case, unless `undone` says that it has been. E_UNEXPECTED when all is well but
    /// the end of a curve cannot follow its point, or a mid-point the middle of its line.
    HRESULT ReadResults(result_reading reading, bool &undone);
    HRESULT ReadResults(result_reading reading);
    bool HasFailedConstraint(result_reading reading);
    /// The diagnostics of a solution that has been taken back must not say that anything holds.
    void WithdrawDiagnostics(const std::vector<QEBQZElementH> &refusers);
    /// Computes the procedural curves that are out of date; answers whether there were any.
    bool ComputeCurves();
    bool ComputeCurve(const QEBQZGeometryH &curve);
    /// Brings procedural curves and limits to where their geometry now stands. False when a limit cannot
    /// follow.
    bool FollowGeometry();
    bool MayRetryRelaxed(sketch_solver::solve_mode mode) const;
    void Undo();
    /// Has the next `UpdateNodes` try again what the engine refused, if the sketch has changed since.
    void ReconsiderRefused();
    /// `status`, made S_FALSE where it would pass over a refused element. Those read "not consistent".
    HRESULT ReportRefused(HRESULT status);
    /// Answers what the host is to be told of a solve that `ReadResults` has judged as `status`.
    HRESULT FinishSolve(HRESULT status);
    /// Until the sketch changes, `Evaluate` then repeats the last verdict.
    void MarkSolved();

    /// Ends the engine's own drag as well. The next step begins another.
    void ResetEngine();
    void DropGroup();
    /// Finds out who moves which member. A constraint that is added during the drag may change that.
    void SortGroup();
    void MoveFreeGroup(QEBQZMathTransformation step);
    /// `way` counts from where the engine's drag began.
    HRESULT DragTiedGroup(const QEBQZMathTransformation &way, sketch_solver::solve_mode mode,
                          const double *radius);

    QEBQZModelH _model;
    std::unique_ptr<sketch_solver::dimension_system> _engine;
    std::vector<QEBQZEditor *> _editors;

    /// No element wants a node, but for those that the engine has refused.
    bool _nodes_ready = true;
    std::vector<QEBQZElementH> _refused;
    std::vector<outside_direction> _outside_directions;
    bool _occupied = false;
    std::deque<std::function<void()>> _waiting_changes;

    /// The geometry that has not taken its result of the last evaluation.
    std::vector<QEBQZElementH> _refusers;
    /// Geometry with a newer stamp has been redrawn since the engine last left it.
    unsigned long _left_at = 0;
    /// What the next solve, move or drag is to swap. Forgotten once its results are read.
    std::vector<chirality_swap> _swaps;
    /// The answer of the last solve, which stands for as long as the sketch does not change.
    HRESULT _verdict = S_OK;
    sketch_solver::procedural_curves _procedural_curves;

    drag_group _group;
    const QEBListValQEBQZGeometryH *_autodimension_list = nullptr;
    std::vector<QEBQZConstraintH> *_deduced = nullptr; ///< where `Deduce` collects its constraints
};
