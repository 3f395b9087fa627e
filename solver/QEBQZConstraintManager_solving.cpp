// Running the engine, and bringing what it found back into the model.

#include "solver/QEBQZConstraintManager.h"

#include "model/QEBQZGeometry.h"
#include "model/geometry_diagnostic.h"
#include "solver/QEBQZConstraint.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/engine_nodes.h"
#include "solver/turned_sides.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <utility>

using namespace sketch_solver;

namespace {

/// From this engine version on, an over-defined sketch is not tried again in relaxation mode.
constexpr int selective_retry_version = 1300;

bool is_procedural(const QEBQZElementH &curve) {
    return !curve.IsNull() && as<QEBQZGeometry>(curve).IsProcedural();
}

/// A curve that its parents do not define yet, or one of its ties to them. A host solves while it draws one.
bool is_unfinished(const QEBQZElementH &element) {
    // A tie is judged by its first element, so `ReportRefused` treats a curve and its ties alike.
    if (element->IsKindOf(QEBQZDependence_Type))
        return is_unfinished(as<QEBQZConstraint>(element).GetElem1());
    return is_bounded_curve(element) && is_procedural(element) && !as<QEBQZGeometry>(element).IsSolved();
}

/// The element that should stay where it is when the constraint changes: the axis or the middle of a
/// constraint of three, the first of two.
QEBListValQEBQZGeometryH anchor_of(const QEBQZConstraint &constraint) {
    if (constraint.GetElem2().IsNull())
        return {};
    const QEBQZGeometryH anchor =
        constraint.GetElem3().IsNull() ? constraint.GetElem1() : constraint.GetElem3();
    // An empty answer is valid: `Modify` then solves without listing an anchor.
    if (!is_live(anchor) || anchor->IsProcedural())
        return {};
    return {anchor};
}

} // namespace

// A value outside the enumeration gives no mode, which the public methods turn into E_INVALIDARG
// before anything is touched.
std::optional<solve_mode> QEBQZConstraintManager::EngineMode(QEB2DSolvingMode mode) {
    switch (mode) {
    case QEB2DSolvingMode::Standard:
        return GRX_STANDARD_SOLVE;
    case QEB2DSolvingMode::MinimumMove:
        return GRX_MINIMUM_MOVE_SOLVE;
    case QEB2DSolvingMode::Relaxation:
        return GRX_RELAXATION_SOLVE;
    }
    return std::nullopt;
}

// Dead entries are no strangers, since the methods that use the list skip them. The kind is tested
// before `Holds`, so a live element that is not geometry counts as a stranger at once.
bool QEBQZConstraintManager::ListsStranger(const QEBListValQEBQZGeometryH &geometries) const {
    return std::ranges::any_of(geometries, [&](const QEBQZGeometryH &geometry) {
        return is_live(geometry) && !(is_kind_of(geometry, QEBQZGeometry_Type) && Holds(geometry));
    });
}

// The result can be shorter than the list, so positions in the two do not correspond.
auto QEBQZConstraintManager::NodesOf(const QEBListValQEBQZGeometryH &geometries) -> node_array {
    node_array nodes;
    for (const QEBQZGeometryH &geometry : geometries)
        if (is_live(geometry) && geometry->HasNode())
            nodes.push_back(node_of<g_node>(*geometry.Get()));
    return nodes;
}

void QEBQZConstraintManager::Solve(const node_array &listed, bool again, solve_mode mode) {
    const auto solve_as_asked = [&] {
        const int count = static_cast<int>(listed.size());
        if (again) {
            // The marks last until the next re-evaluation, so they have to be set right before it.
            MarkRedrawn();
            _engine->re_evaluate(count, listed.data(), true, mode);
        } else {
            _engine->evaluate(count, listed.data(), mode);
        }
    };
    // `SolveNearby` may call the closure a second time, so it must be repeatable and must not
    // outlive this call, whose arguments it refers to.
    if (mode == GRX_MINIMUM_MOVE_SOLVE)
        SolveNearby(solve_as_asked);
    else
        solve_as_asked();
}

// Solves as asked and keeps that result if it is sound and no side has suffered. Otherwise it
// tries up to two other ways from the same start, measures the harm of each, and leaves the engine
// with the least harmful.
void QEBQZConstraintManager::SolveNearby(const std::function<void()> &solve_as_asked) {
    turned_sides sides(_model);
    const auto is_sound = [&] { return CountFailed() == 0 && sides.are_sound(); };
    solve_as_asked();
    // A swap turns sides as well.
    const bool has_turned = sides.find() && _swaps.empty();
    if (!(has_turned && sides.have_suffered()) && is_sound())
        return;

    struct attempt {
        std::function<void()> solve;
        // Failures weigh first and distortion only breaks ties, as pairs compare in that order:
        // {0, 5.0} beats {1, 0.1}.
        std::pair<int, double> harm;
    };
    std::vector<attempt> attempts;
    const auto note = [&](const std::function<void()> &solve) {
        attempts.push_back({solve, {CountFailed(), sides.distortion()}});
    };
    // Each attempt has to start from the state before the solve, with the requested swaps in
    // force; the undo goes back past them, so they are asked for again.
    const auto begin_anew = [this] {
        Undo();
        RepeatSwaps(_swaps);
    };
    // Harm is read from the engine as it stands, so an attempt must be noted after its solve and
    // before the next undo.
    note(solve_as_asked);
    if (has_turned) {
        const auto solve_turned = [&] { SolveFrom(sides.moves(), GRX_STANDARD_SOLVE); };
        begin_anew();
        solve_turned();
        if (is_sound())
            return;
        note(solve_turned);
    }
    // What else holds the ends may leave no room for such a side. Then what is loose has to move along.
    const auto solve_all = [this] { _engine->re_evaluate(0, nullptr, true, GRX_STANDARD_SOLVE); };
    begin_anew();
    solve_all();
    note(solve_all);

    const auto best = std::ranges::min_element(attempts, {}, &attempt::harm);
    // The engine still holds the last attempt, so only an earlier winner has to be solved again.
    // With harms {2, 0.0}, {1, 0.3} and {1, 0.5} the second wins and is repeated. On a tie the
    // earlier attempt is taken.
    if (best != attempts.end() - 1) {
        begin_anew();
        best->solve();
    }
}

// The answers are ignored and `_swaps` is left alone, so the same list can be repeated before
// every attempt.
void QEBQZConstraintManager::RepeatSwaps(const std::vector<chirality_swap> &swaps) {
    for (const chirality_swap &undone : swaps)
        RequestSwap(undone);
}

// Counts what the model refused plus geometry that fails now but had no failure in its stored
// diagnostic. Those diagnostics still date from before the run, so an element that was already
// failing is not held against the attempt.
int QEBQZConstraintManager::CountFailed() const {
    int count = static_cast<int>(_refusers.size());
    for_each_member(_model, [&](const QEBQZElementH &element) {
        if (element->HasNode() && !is_constraint(element) && !is_failure(element->GetDiagnostic()))
            count += is_failure(diagnostic_of(_engine->status_g(node_of<g_node>(*element.Get()))));
    });
    return count;
}

void QEBQZConstraintManager::MarkRedrawn() {
    for_each_member(_model, [this](const QEBQZElementH &geometry) {
        if (geometry->GetTimeStamp() > _left_at && geometry->HasNode() && !is_constraint(geometry))
            _engine->changed_g(node_of<g_node>(*geometry.Get()), CHANGED_UNTIL_RE_EVALUATE);
    });
}

bool QEBQZConstraintManager::HasFailedConstraint(result_reading reading) {
    bool failed = false;
    // The walk does not stop at the first failure, because with `READ_DIAGNOSTICS` every element
    // that has a node must get its new diagnostic.
    for_each_member(_model, [&](const QEBQZElementH &element) {
        if (!element->HasNode())
            return;
        if (reading == READ_DIAGNOSTICS)
            element->UpdateDiagnostic(_engine.get());
        failed = failed || (is_failure(element->GetDiagnostic()) && is_constraint(element));
    });
    return failed;
}

// The solve was undone, so its good verdicts no longer stand. Constraints on the refusers become
// inconsistent first, and what is still well defined then becomes unchanged. In the reverse order
// no well-defined constraint would be left to blame.
void QEBQZConstraintManager::WithdrawDiagnostics(const std::vector<QEBQZElementH> &refusers) {
    // Gathered first, since a notice may make the host erase any of them.
    std::vector<QEBQZElementH> blamed;
    for (const QEBQZElementH &refuser : refusers)
        if (is_live(refuser))
            for (QEBQZConstraintIterator constraint(refuser); constraint();)
                blamed.push_back(constraint.GetReference());
    for (const QEBQZElementH &constraint : blamed)
        if (is_live(constraint) && constraint->GetDiagnostic() == QEB2DCstDiag::WellDefined)
            constraint->SetDiagnostic(QEB2DCstDiag::NotConsistent);

    for_each_member(_model, [](const QEBQZElementH &element) {
        if (element->GetDiagnostic() == QEB2DCstDiag::WellDefined && element->HasNode() &&
            is_constraint(element))
            element->SetDiagnostic(QEB2DCstDiag::NotChanged);
    });
}

bool QEBQZConstraintManager::ComputeCurve(const QEBQZGeometryH &curve) {
    if (!_procedural_curves.bring_up_to_date(curve))
        return false;
    // A curve that has just become solved may now take its node. Clearing the flag also keeps
    // `MarkSolved` from declaring the sketch up to date.
    if (curve->WantsNode() && curve->IsSolved())
        _nodes_ready = false;
    return true;
}

bool QEBQZConstraintManager::ComputeCurves() {
    bool any = false;
    // `ComputeCurve` stands left of `||` so that it runs for every curve, not just up to the first
    // that changed.
    for (const QEBQZGeometryH &curve : _procedural_curves.in_order())
        any = ComputeCurve(curve) || any;
    return any;
}

bool QEBQZConstraintManager::FollowGeometry() {
    bool all_follow = true;
    // A failure is remembered but does not stop the others. A constraint without a node is passed
    // over and does not count as one.
    const auto synchronize = [&](const QEBQZElementH &constraint) {
        if (constraint->GetNode() && as<QEBQZConstraint>(constraint).Synchronize() != S_OK)
            all_follow = false;
    };
    // A procedural curve may depend on the limits of its parents, and its own depend on its shape.
    for_each_member(_model, [&](const QEBQZElementH &element) {
        if ((element->IsKindOf(QEBQZRelimit_Type) || element->IsA(QEBQZMidPoint_Type)) &&
            element->GetNode() && !is_procedural(as<QEBQZConstraint>(element).GetElem1()))
            synchronize(element);
    });
    for (const QEBQZGeometryH &curve : _procedural_curves.in_order()) {
        if (ComputeCurve(curve) && would_leave_constraints(*curve.Get()))
            SetUndoRequest(curve);
        for (const QEB2DCstType limit : {QEB2DCstType::RelimitBegin, QEB2DCstType::RelimitEnd})
            if (const QEBQZElementH relimitation = QEBQZConstraintIterator::Find(curve, limit);
                !relimitation.IsNull())
                synchronize(relimitation);
        // Accepted last, after the curve has its new shape and its limits have followed it.
        _procedural_curves.accept(curve);
    }
    return all_follow;
}

// Brings the model in line with the engine, or takes the run back if anything refused. `undone`
// says whether the caller has already undone this run and is set here when it happens, so that a
// second undo cannot remove an earlier evaluation.
HRESULT QEBQZConstraintManager::ReadResults(result_reading reading, bool &undone) {
    _swaps.clear();
    std::vector<QEBQZElementH> refusers = std::exchange(_refusers, {});
    bool limits_follow = false;
    // With a refusal already at hand the run will be undone, so following its geometry would be
    // wasted.
    if (refusers.empty()) {
        limits_follow = FollowGeometry();
        // A curve that could not be built before the run either must not hold up the whole sketch.
        refusers = _procedural_curves.broken();
        std::ranges::move(std::exchange(_refusers, {}), std::back_inserter(refusers));
    }
    // Has to precede the undo below, since the diagnostics wanted are those of this run, not of
    // the state it returns to.
    const bool constraint_failed = reading != CHECK_GEOMETRY && HasFailedConstraint(reading);

    const bool is_taken_back = !refusers.empty();
    if (is_taken_back) {
        if (!std::exchange(undone, true))
            Undo();
        // Limits and procedural curves have to follow the way back too. What they refuse there is
        // dropped, or the next run would start with refusals that are not its own.
        FollowGeometry();
        _refusers.clear();
    }
    if (is_taken_back && reading == READ_DIAGNOSTICS)
        WithdrawDiagnostics(refusers);

    // A refusal or a failed constraint outranks limits that did not follow: the answer is S_FALSE
    // then, and E_UNEXPECTED only if nothing else went wrong.
    if (is_taken_back || constraint_failed)
        return S_FALSE;
    return limits_follow ? S_OK : E_UNEXPECTED;
}

HRESULT QEBQZConstraintManager::ReadResults(result_reading reading) {
    bool undone = false;
    return ReadResults(reading, undone);
}

// At version 1299 any failed solve outside relaxation mode may be retried; at 1300 only if no
// constraint is marked over-defined. That is read from the stored diagnostics, so they should be
// up to date when this is asked.
bool QEBQZConstraintManager::MayRetryRelaxed(solve_mode mode) const {
    return mode != GRX_RELAXATION_SOLVE &&
           (_model->GetGRXVersion() < selective_retry_version || SUCCEEDED(NotOverDefinedWorkSet()));
}

void QEBQZConstraintManager::Undo() {
    _engine->undo_evaluation(GRX_UNDO_TO_PREVIOUS);
    // What the model refuses of the way back says nothing about the next attempt.
    _refusers.clear();
}

void QEBQZConstraintManager::TakeBack() {
    Run([this] {
        Undo();
        FollowGeometry();
        return S_OK;
    });
}

// A stamp of zero means the sketch is to be solved, and then refused elements get another chance
// at a node. `Evaluate` calls this after `MarkForRebuild`, which bears on the stamp.
void QEBQZConstraintManager::ReconsiderRefused() {
    if (!_refused.empty() && _model->GetTimeStamp() == 0)
        _nodes_ready = false;
}

HRESULT QEBQZConstraintManager::ReportRefused(HRESULT status) {
    for (const QEBQZElementH &element : _refused)
        if (is_live(element) && element->WantsNode()) {
            element->SetDiagnostic(QEB2DCstDiag::NotConsistent);
            // An unfinished curve gets the diagnostic but does not spoil the status, so a host can
            // go on solving while it draws.
            if (!is_unfinished(element))
                status = S_FALSE;
        }
    return status;
}

HRESULT QEBQZConstraintManager::FinishSolve(HRESULT status) {
    // The verdict is kept because `Evaluate` answers with it when nothing has changed since.
    _verdict = ReportRefused(status);
    _group.awaits_solve = false;
    MarkSolved();
    return _verdict;
}

void QEBQZConstraintManager::MarkSolved() {
    // A host that has heard notices during the solve may have redrawn what was already solved.
    if (_nodes_ready && !QEBQZModel::InterfaceCallback)
        _model->SetUpToDate();
}

HRESULT QEBQZConstraintManager::Evaluate(const QEBListValQEBQZGeometryH &geometries, bool again,
                                         QEB2DSolvingMode mode) {
    if (!IsOpen())
        return E_FAIL;
    const auto engine_mode = EngineMode(mode);
    if (!engine_mode || ListsStranger(geometries))
        return E_INVALIDARG;

    // A drag stamps even an unsolved sketch as up to date. Without this the test of the stamp
    // below would skip the solve that is still owed.
    if (_group.awaits_solve)
        _model->MarkForRebuild();
    ReconsiderRefused();
    return Run([&] {
        // Nothing has changed, so no solve is run. A good verdict is checked once more against the
        // current results; a bad one is simply repeated.
        if (_model->GetTimeStamp() != 0)
            return _verdict == S_OK ? ReadResults(CHECK_ALL) : _verdict;

        const node_array listed = NodesOf(geometries);
        Solve(listed, again, *engine_mode);
        // Copied because `ReadResults` clears `_swaps`, and the retry may need them.
        std::vector<chirality_swap> swaps = _swaps;
        bool undone = false;
        HRESULT status = ReadResults(READ_DIAGNOSTICS, undone);
        if (status == S_FALSE && MayRetryRelaxed(*engine_mode)) {
            // If `ReadResults` has already undone the run, the retry starts without the swaps.
            // Otherwise only a constraint failed, and the diagnostics just read tell which swaps
            // could be taken.
            if (!undone) {
                Undo();
                // The second attempt keeps the sides that could be taken.
                std::erase_if(swaps, [](const chirality_swap &swap) {
                    return swap.constraint->GetDiagnostic() != QEB2DCstDiag::WellDefined;
                });
                RepeatSwaps(swaps);
            }
            Solve(listed, true, GRX_RELAXATION_SOLVE);
            status = ReadResults(READ_DIAGNOSTICS);
        }
        return FinishSolve(status);
    });
}

HRESULT QEBQZConstraintManager::Modify(const QEBQZConstraintH &constraint, const double *value, bool again,
                                       QEB2DSolvingMode mode) {
    const auto engine_mode = EngineMode(mode);
    if (!IsOpen() || !is_constraint(constraint) || !Holds(constraint) || !engine_mode ||
        (value && !std::isfinite(*value)))
        return E_INVALIDARG;
    if (_occupied)
        return E_UNEXPECTED;

    const QEBQZConstraintH changed = constraint;
    UpdateNodes();
    // A value that is not accepted, or a constraint without a node, ends here with nothing solved.
    // Without a value the solve runs all the same.
    if (value && (changed->SetValue(*value) != S_OK || !changed->GetNode()))
        return S_FALSE;
    ReconsiderRefused();
    return Run([&] {
        // Unlike `Evaluate`, this makes no second attempt in relaxation mode.
        Solve(NodesOf(anchor_of(*changed.Get())), again, *engine_mode);
        return FinishSolve(ReadResults(READ_DIAGNOSTICS));
    });
}

chirality_result QEBQZConstraintManager::RequestSwap(const chirality_swap &wanted) {
    if (!is_live(wanted.constraint) || !wanted.constraint->GetNode())
        return GRX_CHIRALITY_UNKNOWN;
    // A dead side is passed as null, while a dead constraint is not passed on at all. Recording
    // the swap is left to `SwapChirality`, so that repeats do not lengthen the list.
    g_node *side = is_live(wanted.side) ? node_of<g_node>(*wanted.side.Get()) : nullptr;
    return _engine->change_chirality(node_of<d_node>(*wanted.constraint.Get()), side, nullptr);
}

HRESULT QEBQZConstraintManager::SwapChirality(const QEBQZConstraintH &constraint,
                                              const QEBQZGeometryH &geometry) {
    const bool joins_two =
        is_kind_of(constraint, QEBQZConstraint2_Type) || is_kind_of(constraint, QEBQZLength_Type);
    if (!IsOpen() || !joins_two || !Holds(constraint) || ListsStranger({geometry}))
        return E_INVALIDARG;

    return Run([this, wanted = chirality_swap{constraint, geometry}] {
        // The swap is only requested here, and the sketch is marked so that the next `Evaluate`
        // really solves.
        _model->MarkForRebuild();
        const chirality_result answer = RequestSwap(wanted);
        // An unknown answer is recorded as well, though it reports S_FALSE. While the list is not
        // empty, `SolveNearby` does not treat turned sides as unwanted.
        if (answer != GRX_CHIRALITY_NO_CHANGE)
            _swaps.push_back(wanted);
        switch (answer) {
        case GRX_CHIRALITY_UNKNOWN:
            return S_FALSE;
        case GRX_CHIRALITY_NO_CHANGE:
            return E_FAIL;
        default:
            return S_OK;
        }
    });
}

HRESULT QEBQZConstraintManager::GetConstraintBalance(int &geometry_freedoms, int &constrained_freedoms,
                                                     int &rigid_freedoms) {
    if (!IsOpen())
        return E_INVALIDARG;
    return Run([&] {
        _engine->constraint_balance(&geometry_freedoms, &constrained_freedoms, &rigid_freedoms);
        return S_OK;
    });
}

// Reads the diagnostics stored in the model and runs no solve, so it tells the state as of the
// last reading.
HRESULT QEBQZConstraintManager::NotOverDefinedWorkSet() const {
    if (!IsOpen())
        return E_INVALIDARG;
    bool is_over_defined = false;
    for_each_member(_model, [&](const QEBQZElementH &element) {
        is_over_defined |= element->GetDiagnostic() == QEB2DCstDiag::OverDefined && is_constraint(element);
    });
    return is_over_defined ? E_FAIL : S_OK;
}
