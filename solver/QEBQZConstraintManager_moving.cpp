// Moving listed geometry, and dragging a group.

#include "solver/QEBQZConstraintManager.h"

#include "host/math_values.h"
#include "model/QEBQZCircleBd.h"
#include "model/QEBQZSet.h"
#include "model/RegenerationPair.h"
#include "solver/QEBQZConstraintIterator.h"
#include "solver/engine_nodes.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <unordered_set>

using namespace sketch_solver;

namespace {

/// A transformation as the engine reads it.
class engine_matrix {
public:
    explicit engine_matrix(const QEBQZMathTransformation &transformation) {
        double rows[3][3];
        transformation.GetTransfoH(rows);
        for (std::size_t i = 0; i < _entries.size(); ++i)
            _entries[i] = rows[i / 3][i % 3];
    }
    const double *data() const { return _entries.data(); }

private:
    std::array<double, 9> _entries;
};

/// Finite, and not so far that rounding alone would break the constraints of what is moved.
bool is_in_range(const QEBQZMathTransformation &transformation) {
    const double limit = QEBQZTolerance::GetResolution() / std::numeric_limits<double>::epsilon();
    double coefficients[6];
    transformation.GetCoef(coefficients);
    return std::ranges::all_of(coefficients, [=](double number) { return std::abs(number) < limit; });
}

bool keeps_lengths(const QEBQZMathTransformation &transformation) {
    double ratio = 0.0;
    return transformation.IsSimilitude(ratio) && std::abs(ratio - 1.0) <= QEBEpsg;
}

bool mirrors(const QEBQZMathTransformation &transformation) {
    double coefficients[6];
    transformation.GetCoef(coefficients);
    return coefficients[0] * coefficients[3] < coefficients[1] * coefficients[2];
}

/// The engine moves geometry only by these.
bool is_rigid_motion(const QEBQZMathTransformation &transformation) {
    return keeps_lengths(transformation) && !mirrors(transformation);
}

/// Whether a constraint still holds when all its elements are mapped alike.
bool survives(const QEBQZConstraint &constraint, const QEBQZMathTransformation &transformation) {
    if (constraint.IsA(QEBQZSetDependence_Type))
        return is_rigid_motion(transformation);
    if (constraint.GetCstMode() != QEB2DCstMode::Driving ||
        (is_relimitation(constraint.GetCstType()) && is_bounded_line(constraint.GetElem1())))
        return true;
    if (double ratio = 0.0; !transformation.IsSimilitude(ratio))
        return false;
    if (constraint.GetCstType() == QEB2DCstType::Angle)
        return !mirrors(transformation);
    const bool is_dimension =
        constraint.IsKindOf(QEBQZDimension_Type) || constraint.IsKindOf(QEBQZDimension2_Type);
    return !is_dimension || keeps_lengths(transformation);
}

/// Nothing solves a group that has only constraints among its members, so the motion itself must keep them.
bool keeps_inner_constraints(const std::vector<QEBQZGeometryH> &group,
                             const QEBQZMathTransformation &transformation) {
    if (is_rigid_motion(transformation))
        return true;
    for (const QEBQZGeometryH &member : group)
        if (is_live(member))
            for (QEBQZConstraintIterator constraint(member); constraint();)
                if (!survives(as<QEBQZConstraint>(constraint.GetReference()), transformation))
                    return false;
    return true;
}

/// The geometry that directed dimensions tie together. No link leads from a direction line to its dimension.
class directed_ties {
public:
    explicit directed_ties(const QEBQZModelH &model) {
        for_each_member(model, [this](const QEBQZElementH &element) {
            if (!element->HasNode() || !is_constraint(element))
                return;
            if (const auto &dimension = as<QEBQZConstraint>(element); is_live(dimension.GetDirection()))
                _tied.insert({dimension.GetDirection().Get(), dimension.GetElem1().Get()});
        });
    }

    bool holds(const QEBQZGeometryH &geometry) const { return _tied.contains(geometry.Get()); }

private:
    std::unordered_set<const QEBQZElement *> _tied;
};

bool is_unconstrained(const QEBQZGeometryH &geometry, const directed_ties &directed) {
    return geometry->NumberOfLinks() == 0 && !directed.holds(geometry);
}

void move_directly(const QEBQZGeometryH &geometry, QEBQZMathTransformation &transformation) {
    apply_own_motion(*geometry.Get(), transformation);
    QEBQZConstraint::TransformHelpPoints(geometry, transformation);
}

void resize_directly(const QEBQZGeometryH &geometry, const double *major, const double *minor) {
    constexpr int strict = 1;
    if (!is_free(geometry) || !is_bounded_ellipse(geometry))
        return;
    if (is_a(geometry, QEBQZCircleBd_Type)) {
        if (major)
            as<QEBQZCircleBd>(geometry).SetRadius(*major, strict);
        return;
    }
    if (major)
        as<QEBQZEllipseBd>(geometry).SetMajorRadius(*major, strict);
    if (minor)
        as<QEBQZEllipseBd>(geometry).SetMinorRadius(*minor, strict);
}

/// Such a curve takes any map: its host has switched it to the mapped shape, to which the rest is then
/// solved.
bool has_spare_support(const QEBQZGeometryH &geometry) {
    return is_a(geometry, QEBQZDatumCurveBd_Type) || is_a(geometry, QEBQZCCVBd_Type);
}

void switch_supports(const std::vector<QEBQZGeometryH> &curves, support_switch mode) {
    for (const QEBQZGeometryH &curve : curves)
        if (is_live(curve))
            curve->Regenerate(nullptr, mode);
}

/// A line arrives wherever it lies on its target, and could not take its set along itself. So that is moved
/// in its place.
g_node *moved_body(const dimension_system &engine, const QEBQZGeometryH &geometry) {
    g_node *set = is_bounded_line(geometry) ? set_of(engine, *geometry.Get()) : nullptr;
    return set ? set : node_of<g_node>(*geometry.Get());
}

/// The arguments of one `move_and_evaluate`: arrays that run side by side.
class engine_move {
public:
    /// A radius is given for every geometry or for none.
    void add(g_node *node, const QEBQZMathTransformation &motion, const double *major, const double *minor) {
        _nodes.push_back(node);
        _matrices.emplace_back(motion);
        if (major)
            _major_radii.push_back(*major);
        if (minor)
            _minor_radii.push_back(*minor);
    }
    bool empty() const { return _nodes.empty(); }

    m_and_e_result run(dimension_system &engine, solve_mode mode) const {
        std::vector<const double *> matrices;
        for (const engine_matrix &matrix : _matrices)
            matrices.push_back(matrix.data());
        return engine.move_and_evaluate(static_cast<int>(_nodes.size()), _nodes.data(), matrices.data(),
                                        _major_radii.empty() ? nullptr : _major_radii.data(),
                                        _minor_radii.empty() ? nullptr : _minor_radii.data(), mode);
    }

private:
    std::vector<g_node *> _nodes;
    std::vector<engine_matrix> _matrices;
    std::vector<double> _major_radii, _minor_radii;
};

/// Listed geometry, each with a motion and perhaps new radii, sorted by who moves it.
class listed_moves {
public:
    listed_moves(const dimension_system &engine, const QEBListValQEBQZGeometryH &geometries,
                 QEBQZMathTransformation *transformations, const double *major_radii,
                 const double *minor_radii)
        : _engine(engine), _geometries(geometries), _transformations(transformations),
          _major_radii(major_radii), _minor_radii(minor_radii) {}

    /// False when one of the motions is refused. With `again` the engine moves all.
    bool sort(const QEBQZModelH &model, bool again) {
        const directed_ties directed(model);
        for (int i = 0; i < _geometries.Size(); ++i) {
            const QEBQZGeometryH &geometry = _geometries[i + 1];
            if (!is_live(geometry))
                continue;
            if (!is_in_range(_transformations[i]))
                return false;
            if (!again && is_unconstrained(geometry, directed))
                _unconstrained.push_back(i);
            else if (geometry->HasNode() && (again || QEBQZConstraintManager::IsMovable(geometry)) &&
                     !add_for_engine(i))
                return false;
        }
        return true;
    }

    void move_unconstrained() const {
        for (const int i : _unconstrained) {
            move_directly(_geometries[i + 1], _transformations[i]);
            resize_directly(_geometries[i + 1], entry(_major_radii, i), entry(_minor_radii, i));
        }
    }

    const engine_move &for_engine() const { return _for_engine; }
    /// Curves that take their motion from a spare support, and only follow the engine from there.
    const std::vector<QEBQZGeometryH> &reshaped() const { return _reshaped; }

private:
    static const double *entry(const double *radii, int index) { return radii ? radii + index : nullptr; }

    bool add_for_engine(int i) {
        const QEBQZGeometryH &geometry = _geometries[i + 1];
        const bool is_rigid = is_rigid_motion(_transformations[i]);
        if (!is_rigid && !has_spare_support(geometry))
            return false;
        if (!is_rigid)
            _reshaped.push_back(geometry);
        _for_engine.add(moved_body(_engine, geometry),
                        is_rigid ? _transformations[i] : QEBQZMathTransformation(), entry(_major_radii, i),
                        entry(_minor_radii, i));
        return true;
    }

    const dimension_system &_engine;
    const QEBListValQEBQZGeometryH &_geometries;
    QEBQZMathTransformation *_transformations;
    const double *_major_radii;
    const double *_minor_radii;
    std::vector<int> _unconstrained;
    std::vector<QEBQZGeometryH> _reshaped;
    engine_move _for_engine;
};

/// Whether the engine and the model disagree about the success of a move.
bool contradicts(m_and_e_result answer, HRESULT status) {
    const bool solved = answer == GRX_M_AND_E_SOLVED || answer == GRX_M_AND_E_SOLVED_EXACTLY;
    return (status == S_OK && answer == GRX_M_AND_E_FAILED) || (status == S_FALSE && solved);
}

/// Gathers what a drag takes hold of, each geometry once.
class group_collector {
public:
    explicit group_collector(const dimension_system &engine) : _engine(engine) {}

    /// A procedural curve is dragged by its parents, and a set by its members.
    void add(const QEBQZGeometryH &geometry, bool with_ends) {
        if (!QEBQZConstraintManager::IsMovable(geometry))
            return;
        if (is_a(geometry, QEBQZSet_Type)) {
            add_members(as<QEBQZSet>(geometry));
            return;
        }
        if (geometry->IsProcedural()) {
            QEBListValQEBQZGeometryH parents;
            geometry->GetParents(1, parents);
            for (const QEBQZGeometryH &parent : parents)
                append_if_movable(parent);
        }
        int held_ends = 0;
        int free_ends = 0;
        if (with_ends && is_bounded_curve(geometry))
            for (const QEB2DCstType limit : {QEB2DCstType::RelimitBegin, QEB2DCstType::RelimitEnd})
                if (const QEBQZConstraintH tie = QEBQZConstraintIterator::Find(geometry, limit);
                    !tie.IsNull())
                    ++(append_if_movable(tie->GetElem2()) ? free_ends : held_ends);
        if (append_with_set(geometry))
            return;
        // An edge can only turn about a fixed end, and is dragged by the other.
        const bool hangs_on_one_end = is_bounded_line(geometry) && held_ends == 1 && free_ends == 1;
        if (!hangs_on_one_end)
            append(geometry);
    }

    const QEBListValQEBQZGeometryH &members() const { return _members; }

private:
    /// A set has no place of its own by which to pull it: it follows one of its lines, or all its members.
    void add_members(const QEBQZSet &set) {
        std::vector<QEBQZGeometryH> members;
        QEBQZGeometryH member;
        for (int i = 1; i <= set.GetNumberOfGeometries(); ++i)
            if (set.GetGeometry(i, member) == S_OK && QEBQZConstraintManager::IsMovable(member))
                members.push_back(member);
        if (std::ranges::none_of(members, [this](const auto &line) { return append_with_set(line); }))
            for (const QEBQZGeometryH &next : members)
                append(next);
    }
    /// A line arrives wherever it lies on its target, and could not pull its set along itself. A set that is
    /// listed with it also follows its place. Answers whether it is a line in a set.
    bool append_with_set(const QEBQZGeometryH &geometry) {
        if (!is_bounded_line(geometry) || !set_of(_engine, *geometry.Get()))
            return false;
        const QEBQZElementH set = active_set_of(geometry);
        if (!is_live(set))
            return false;
        append(set);
        append(geometry);
        return true;
    }
    /// Answers whether it is movable.
    bool append_if_movable(const QEBQZGeometryH &geometry) {
        const bool is_movable = QEBQZConstraintManager::IsMovable(geometry);
        if (is_movable)
            append(geometry);
        return is_movable;
    }
    void append(const QEBQZGeometryH &geometry) {
        if (!geometry->IsProcedural() && _seen.insert(geometry.Get()).second)
            _members.Append(geometry);
    }

    const dimension_system &_engine;
    QEBListValQEBQZGeometryH _members;
    std::unordered_set<const QEBQZGeometry *> _seen;
};

/// The dragged geometry with all that shares an activated set with it: a set keeps its shape, whatever of it
/// is dragged.
QEBListValQEBQZGeometryH with_whole_sets(const QEBListValQEBQZGeometryH &dragged) {
    QEBListValQEBQZGeometryH all;
    std::unordered_set<const QEBQZElement *> seen;
    const auto add = [&](const QEBQZGeometryH &geometry) {
        if (is_live(geometry) && seen.insert(geometry.Get()).second)
            all.Append(geometry);
    };
    const auto add_set = [&](const QEBQZElementH &element) {
        if (!is_live(element) || !is_a(element, QEBQZSet_Type))
            return;
        const auto &set = as<QEBQZSet>(element);
        if (!set.IsActivated() || seen.contains(&set))
            return;
        add(&set);
        QEBQZGeometryH member;
        for (int i = 1; i <= set.GetNumberOfGeometries(); ++i)
            if (set.GetGeometry(i, member) == S_OK)
                add(member);
    };
    for (const QEBQZGeometryH &geometry : dragged) {
        add_set(geometry);
        add(geometry);
        for (QEBQZConstraintIterator tie(geometry); tie();)
            if (is_a(tie.GetReference(), QEBQZSetDependence_Type))
                add_set(tie->GetElem1());
    }
    return all;
}

/// One step of a drag of `nodes`, all by the same motion; a step that fails is taken back.
void drag(dimension_system &engine, std::vector<g_node *> nodes, const engine_matrix &motion,
          const double *circle_radius, solve_mode mode) {
    std::vector<int> types(nodes.size(), GRX_DT_GENERAL);
    std::vector<double> radii;
    if (circle_radius) {
        // The circle is listed twice: once for its place, once for its size.
        nodes.push_back(nodes.front());
        types.push_back(GRX_DT_RADIUS);
        radii.assign(nodes.size(), *circle_radius);
    }
    const std::vector<const double *> matrices(nodes.size(), motion.data());

    int result = GRX_DRAG_FAILED;
    const evaluation_type evaluation = engine.dynamic_evaluate(
        static_cast<int>(nodes.size()), nodes.data(), matrices.data(), circle_radius ? radii.data() : nullptr,
        types.data(), &result, GRX_DRAG_POSSIBLE, mode);
    if (result == GRX_DRAG_FAILED && evaluation != GRX_NOT_EVAL)
        engine.undo_evaluation(GRX_UNDO_TO_PREVIOUS);
}

} // namespace

HRESULT QEBQZConstraintManager::Transform(const QEBListValQEBQZGeometryH &geometries,
                                          QEBQZMathTransformation *transformations, const double *major_radii,
                                          const double *minor_radii, QEB2DSolvingMode mode, bool again) {
    const auto engine_mode = EngineMode(mode);
    if (!IsOpen() || !engine_mode || ListsStranger(geometries))
        return E_INVALIDARG;
    if (geometries.Size() == 0)
        return S_FALSE;
    if (!transformations)
        return E_INVALIDARG;

    return Run([&, geometries] {
        // Sort the list first, so that a refusal finds nothing moved.
        listed_moves moves(*_engine, geometries, transformations, major_radii, minor_radii);
        if (!moves.sort(_model, again))
            return E_INVALIDARG;
        if (!again)
            ResetEngine();
        moves.move_unconstrained();
        if (moves.for_engine().empty())
            return S_OK;

        const result_reading reading = again ? READ_DIAGNOSTICS : CHECK_GEOMETRY;
        bool undone = false;
        m_and_e_result answer = moves.for_engine().run(*_engine, *engine_mode);
        HRESULT status = ReadResults(reading, undone);
        if (answer == GRX_M_AND_E_FAILED && status == S_FALSE && MayRetryRelaxed(*engine_mode)) {
            // What the second attempt leaves stays, whatever it is.
            if (!std::exchange(undone, true))
                Undo();
            switch_supports(moves.reshaped(), USE_PREVIOUS);
            answer = moves.for_engine().run(*_engine, GRX_RELAXATION_SOLVE);
            status = ReadResults(reading, undone);
        }
        switch_supports(moves.reshaped(), DROP_SPARE);
        if (contradicts(answer, status))
            return E_UNEXPECTED;
        return again ? ReportRefused(status) : status;
    });
}

void QEBQZConstraintManager::SolveFrom(const std::vector<moved_geometry> &moves, solve_mode mode) {
    engine_move all;
    for (const auto &[geometry, motion] : moves)
        if (geometry->HasNode() && IsMovable(geometry))
            all.add(node_of<g_node>(*geometry.Get()), motion, nullptr, nullptr);
    all.run(*_engine, mode);
}

void QEBQZConstraintManager::DropGroup() {
    // The diagnostics are still those from before the drag.
    if (_group.left_at)
        _model->MarkForRebuild();
    _group = {};
    ResetEngine();
}

HRESULT QEBQZConstraintManager::ResetGroup() {
    if (!IsOpen())
        return E_FAIL;
    if (_occupied)
        return E_UNEXPECTED;
    DropGroup();
    return S_OK;
}

HRESULT QEBQZConstraintManager::SetGroup(const QEBListValQEBQZGeometryH &geometries, bool with_ends) {
    if (!IsOpen())
        return E_FAIL;
    if (ListsStranger(geometries))
        return E_INVALIDARG;

    return Run([&] {
        DropGroup();
        group_collector collector(*_engine);
        for (const QEBQZGeometryH &geometry : geometries)
            collector.add(geometry, with_ends);
        _group.members = collector.members();
        return _group.members.Size() == 0 ? S_FALSE : S_OK;
    });
}

void QEBQZConstraintManager::SortGroup() {
    // A group from which no constraint leads out moves as a whole and needs no solving.
    const QEBListValQEBQZGeometryH moving = with_whole_sets(_group.members);
    QEBListValQEBQZElementH internal, external;
    QEBQZConstraintIterator::ListConstraints(moving, internal, external);
    const directed_ties directed(_model);
    const bool is_closed =
        external.Size() == 0 && std::ranges::all_of(moving, [&](const QEBQZGeometryH &geometry) {
            return IsMovable(geometry) && !directed.holds(geometry);
        });
    _group.free.clear();
    _group.tied.clear();
    for (const QEBQZGeometryH &member : is_closed ? moving : _group.members)
        (is_closed || is_unconstrained(member, directed) ? _group.free : _group.tied).push_back(member);
}

void QEBQZConstraintManager::MoveFreeGroup(QEBQZMathTransformation step) {
    for (auto member = _group.free.rbegin(); member != _group.free.rend(); ++member)
        if (is_live(*member))
            move_directly(*member, step);
}

HRESULT QEBQZConstraintManager::DragTiedGroup(const QEBQZMathTransformation &way, solve_mode mode,
                                              const double *radius) {
    node_array nodes;
    for (const QEBQZGeometryH &member : _group.tied)
        if (is_live(member) && member->HasNode())
            nodes.push_back(node_of<g_node>(*member.Get()));
    if (nodes.empty())
        return _group.free.empty() ? S_FALSE : S_OK;

    const bool is_single_circle = _group.members.Size() == 1 && is_a(_group.members[1], QEBQZCircleBd_Type);
    const bool resizes = is_single_circle && radius && *radius >= 0.0;
    drag(*_engine, std::move(nodes), engine_matrix(way), resizes ? radius : nullptr, mode);
    return ReadResults(CHECK_GEOMETRY);
}

HRESULT QEBQZConstraintManager::TransformAll(QEBQZMathTransformation &transformation, QEB2DSolvingMode mode,
                                             const double *radius) {
    if (!IsOpen())
        return E_FAIL;
    const auto engine_mode = EngineMode(mode);
    if (!engine_mode || !is_in_range(transformation) || (radius && !std::isfinite(*radius)))
        return E_INVALIDARG;

    return Run([&] {
        if (_model->GetTimeStamp() != _group.left_at || mode != _group.mode) {
            SortGroup();
            ResetEngine();
            _group.mode = mode;
        }
        if ((!_group.tied.empty() && !is_rigid_motion(transformation)) ||
            !keeps_inner_constraints(_group.free, transformation))
            return E_INVALIDARG;
        if (_model->GetTimeStamp() == 0)
            _group.awaits_solve = true;
        MoveFreeGroup(transformation * _group.travelled.Inverse());
        const HRESULT status = DragTiedGroup(transformation * _group.brought.Inverse(), *engine_mode, radius);
        _group.travelled = transformation;
        // A step breaks nothing. So a solve between two steps, for live colours, finds nothing to do, and the
        // drag goes on. An unsolved sketch takes the stamp as well, to show what changes before the next
        // step.
        MarkSolved();
        _group.left_at = _model->GetTimeStamp();
        return status;
    });
}
