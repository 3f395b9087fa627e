/*
 * Keeps a spline whose control points can take their tangent and curvature from other curves. The
 * control at a position in _controls belongs to the point at the same position in _points, so
 * every insertion or removal changes both lists. Edits tie or release the curves and mark the
 * shape as outdated; they do not compute it. Compute and Regenerate lead to _Rebuild, which
 * gathers one joint for each point and gives them to the support as a cubic or a quintic.
 */
#include "model/QEBQZSpline2Bd.h"

#include "host/errors.h"
#include "model/curve_joints.h"
#include "model/interpolating_splines.h"
#include "model/procedural_parents.h"
#include "solver/QEBQZConstraintFactory.h"
#include "solver/element_queries.h"

using namespace sketch_solver;

QEBQZSpline2Bd::QEBQZSpline2Bd(const QEBQZObjectH &work_set) : QEBQZProceduralCurveBd(work_set) {
    _CreateSupport<QEBQZSpline2>(work_set);
}

QEBQZSpline2Bd::~QEBQZSpline2Bd() = default;

const QEBQZType &QEBQZSpline2Bd::Type() const { return QEBQZSpline2Bd_Type; }

// ==== Points ====

HRESULT QEBQZSpline2Bd::InsertAfter(int position, const QEBQZCartesianPointH &point,
                                    const QEBQZCurveBdH &tangent_curve, const QEBQZCurveBdH &curvature_curve,
                                    int kind, const int *sense, const double *tension, const int *order,
                                    const double *curvature) {
    if (!_CanInsertAfter(position, point) || (kind != POINT_ON_TANGENT_LINE && kind != POINT_MEETS_CURVE) ||
        !_CanMeet(tangent_curve) || !_CanMeet(curvature_curve))
        return E_INVALIDARG;
    // Copies, since a notice may make the host drop its own handles.
    const QEBQZGeometryH self(this), new_point = point;
    // An order of 1 is MEET_TANGENT. A null curvature stays empty, which differs from 0: an empty
    // one leaves the bend free, 0 can impose a straight passage.
    const Control control{static_cast<spline_point_kind>(kind),
                          tangent_curve,
                          curvature_curve,
                          sense ? *sense : 1,
                          tension ? *tension : 1,
                          order ? *order : 1,
                          curvature ? std::optional(*curvature) : std::nullopt};
    {
        const out_of_solver changing(*this);
        // Asked again because the first answer dates from before `changing` was constructed.
        // Neither list has been altered yet, so leaving here changes no point.
        if (!_CanInsertAfter(position, new_point))
            return E_INVALIDARG;
        // The new control takes the place after `position`: 0 puts it at 1, and appending to three
        // points puts it at 4. By the time _InsertAfter runs, the new point's control is already
        // there.
        _controls.InsertAt(position + 1, control);
        _InsertAfter(position, new_point);
        _Tie(new_point, control);
    }
    _Outdate();
    return S_OK;
}

HRESULT QEBQZSpline2Bd::Append(const QEBQZCartesianPointH &point, const QEBQZCurveBdH &tangent_curve,
                               const QEBQZCurveBdH &curvature_curve, int kind, const int *sense,
                               const double *tension, const int *order, const double *curvature) {
    return InsertAfter(_points.Size(), point, tangent_curve, curvature_curve, kind, sense, tension, order,
                       curvature);
}

void QEBQZSpline2Bd::Remove(int position) {
    if (!_HasPosition(position))
        return;
    const QEBQZElementH self(this); // A notice may make the host drop its own handle.
    const Control control = _controls[position];
    // Has to come before _LetGo, which searches _controls for other users of the curve. If points
    // 1 and 3 meet the same curve, removing point 1 leaves it at position 2 and the curve stays
    // tied; removing that point too finds 0 and unties it.
    _controls.RemovePosition(position);
    _Remove(position);
    _LetGo(control);
    _Outdate();
}

// ==== Curves ====

bool QEBQZSpline2Bd::_CanMeet(const QEBQZCurveBdH &curve) const {
    return curve.IsNull() || (is_bounded_curve(curve) && may_depend_on(*this, curve));
}

void QEBQZSpline2Bd::_Tie(const QEBQZCartesianPointH &point, const Control &control) {
    tie_parent(*this, control.tangent_curve);
    // Only a line of the spline's own is held on the point by a constraint. A curve that is merely
    // met becomes a parent and is not bound to pass through the point.
    if (control.kind == POINT_ON_TANGENT_LINE && is_live(control.tangent_curve))
        QEBQZConstraintFactory::Create(GetWorkSet(), point, control.tangent_curve, NULL_element,
                                       QEB2DCstType::Coincidence);
}

// Erases a line that the spline owns, but merely unties a met curve, and that only when no control
// names it any more. The caller must therefore have removed or changed its own control first.
void QEBQZSpline2Bd::_LetGo(const Control &control) {
    if (control.kind == POINT_ON_TANGENT_LINE)
        control.tangent_curve.Erase();
    else if (GetIndexTangentDir(control.tangent_curve) == 0)
        untie_parent(*this, control.tangent_curve);
}

HRESULT QEBQZSpline2Bd::SetCstPoint(int position, const QEBQZCurveBdH *tangent_curve, const QEBQZCurveBdH *,
                                    const int *, const int *, const double *, const int *, const double *) {
    if (!is_in_open_model(*this) || !_HasPosition(position))
        return E_INVALIDARG;
    const QEBQZGeometryH self(this), point = _points[position];
    const Control former = _controls[position];
    const bool is_same = tangent_curve && *tangent_curve == former.tangent_curve;
    const bool is_change = tangent_curve && !is_same && _CanMeet(*tangent_curve);
    if (is_change) {
        Control &control = _controls[position];
        control.tangent_curve = *tangent_curve;
        // Otherwise a line set later at this point would take over the curvature of the former
        // one.
        if (tangent_curve->IsNull())
            control.curvature.reset();
        const Control changed = control;
        // The list already names the new curve, so the search in _LetGo counts other points only,
        // and a RemoveDependence for the former curve does not clear the replacement.
        _LetGo(former);
        _Tie(point, changed);
    }
    _Outdate();
    return is_same || is_change ? S_OK : E_INVALIDARG;
}

// Positions count from 1, which leaves 0 for a curve that no control names. A curve at points 2
// and 5 gives 2, the first.
int QEBQZSpline2Bd::GetIndexTangentDir(const QEBQZCurveBdH &curve) const {
    const auto found = std::ranges::find(_controls, curve, &Control::tangent_curve);
    return found == _controls.end() ? 0 : static_cast<int>(found - _controls.begin()) + 1;
}

int QEBQZSpline2Bd::GetIndexCurvatureDir(const QEBQZCurveBdH &curve) const {
    const auto found = std::ranges::find(_controls, curve, &Control::curvature_curve);
    return found == _controls.end() ? 0 : static_cast<int>(found - _controls.begin()) + 1;
}

// A point that loses its curve is free from then on; else the spline could never be solved again.
void QEBQZSpline2Bd::RemoveDependence(const QEBQZElementH &parent) {
    QEBQZProceduralCurveBd::RemoveDependence(parent);
    // A curvature curve passes this test too, though the loop below changes nothing for it:
    // _MeetLines ignores one that is erased, so a new shape is enough.
    if (!is_bounded_curve(parent) || (GetIndexTangentDir(parent) == 0 && GetIndexCurvatureDir(parent) == 0))
        return;
    for (Control &control : _controls) {
        if (control.tangent_curve != parent)
            continue;
        control.tangent_curve = NULL_handler;
        control.curvature.reset();
        // With no curve left to meet, passing through the point is all that can be asked.
        control.order = MEET_POSITION;
    }
    _Outdate();
}

// No dependence ties a curvature curve, so two splines could keep each other in memory.
void QEBQZSpline2Bd::Erase() {
    for (Control &control : _controls)
        control.curvature_curve = NULL_handler;
    QEBQZProceduralCurveBd::Erase();
}

// ==== The whole curve ====

void QEBQZSpline2Bd::SetDegree(int degree) {
    if (degree == 3 || degree == 5)
        _degree = degree;
}

void QEBQZSpline2Bd::SetPeriodic(int periodic) {
    _is_periodic = periodic != 0;
    _Outdate();
}

int QEBQZSpline2Bd::IsSynchronized() const {
    return QEBQZProceduralCurveBd::IsSynchronized() &&
           std::ranges::none_of(_controls, [&](const Control &control) {
               return _IsNewer(control.tangent_curve) || _IsNewer(control.curvature_curve);
           });
}

HRESULT QEBQZSpline2Bd::Compute() { return Regenerate(nullptr, 1); }

HRESULT QEBQZSpline2Bd::Regenerate(dimension_system *engine, int) {
    if (_points.Size() < 2)
        return _Regenerated(E_FAIL, engine);
    // Skipped during a solve: there the points and lines are read through the engine, so being up
    // to date with the model says nothing about the trial positions.
    if (!engine && IsSynchronized())
        return S_FALSE;
    return _Regenerated(_FollowSupport(engine ? Trial : Final, [&] { return _Rebuild(engine); }), engine);
}

// Fills the last joint, so joints.add must have run for this point just before. Returns false when
// a curve that is present is no bounded line; without a tangent line the joint stays as add left
// it.
bool QEBQZSpline2Bd::_MeetLines(const Control &control, curve_joints &joints, dimension_system *engine) {
    const bool has_side = !control.curvature_curve.Erased();
    if (has_side && !is_bounded_line(control.curvature_curve))
        return false;
    if (control.tangent_curve.Erased())
        return true;
    if (!is_bounded_line(control.tangent_curve))
        return false;
    joints.tangents.back() = (control.sense < 0 ? -1 : 1) * moved_direction(control.tangent_curve, engine);
    // A curvature value without a curvature line leaves MEET_TANGENT here; _AddOwnSides recognises
    // the point by that and raises it later.
    joints.continuities.back() = has_side ? MEET_CURVATURE : MEET_TANGENT;
    joints.curvatures.back() = control.curvature.value_or(0);
    if (has_side)
        joints.sides.back() = moved_direction(control.curvature_curve, engine);
    return true;
}

// The side is asked once, of the spline without these curvatures, and then kept: it must not flip in a drag.
bool QEBQZSpline2Bd::_AddOwnSides(curve_joints &joints) {
    const auto needs_side = [&](std::size_t i) {
        // Joints count from 0 and controls from 1.
        const Control &control = _controls[static_cast<int>(i) + 1];
        return control.kind == POINT_ON_TANGENT_LINE && control.curvature &&
               joints.continuities[i] == MEET_TANGENT;
    };
    std::unique_ptr<QEBPSpline> unbent;
    for (std::size_t i = 0; i < joints.points.size(); ++i) {
        if (!needs_side(i))
            continue;
        double &side = _controls[static_cast<int>(i) + 1].side;
        const auto ask = [&] {
            // Built for the first point whose side is unknown and shared by the later ones, so
            // raising a continuity in this loop does not affect their answer. Once all sides are
            // known it is not built at all.
            if (!unbent)
                unbent = tensioned_spline(joints.size(), joints.points.data(), joints.tangents.data(),
                                          joints.tensions.data(), joints.sides.data(),
                                          joints.curvatures.data(), joints.continuities.data(), _is_periodic);
            const QEBCrvEvaluation at = unbent->Eval(unbent->GetKnots()[i]);
            // The sign tells the bend: a first derivative (1, 0) with a second of (0, -2) gives
            // -2, hence -1, to the right. A straight passage gives 0 and counts as left.
            side = at.first.Cross(at.second) < 0 ? -1 : 1;
        };
        // The side is assigned last in `ask`, so a failure before that leaves 0 and the next
        // rebuild asks again.
        if (side == 0 && !in_host_context(ask))
            return false;
        joints.sides[i] = side * joints.tangents[i].Normal();
        joints.continuities[i] = MEET_CURVATURE;
    }
    return true;
}

HRESULT QEBQZSpline2Bd::_Rebuild(dimension_system *engine) {
    curve_joints joints;
    for (int position = 1; position <= _points.Size(); ++position) {
        const Control &control = _controls[position];
        joints.add(moved_point(_points[position], engine), control.tension);
        if (control.kind == POINT_ON_TANGENT_LINE
                ? !_MeetLines(control, joints, engine)
                : !joints.meet(control.tangent_curve, control.order, control.sense, engine))
            return E_FAIL;
    }

    const QEBQZSpline2H support = _support;
    if (_degree == 3) {
        // The cubic has no argument for tensions, so each goes into the length of its tangent:
        // tension 2 along (3, 4) gives (1.2, 1.6). The continuities then serve as its flags, where
        // 1 and 2 are both positive and impose the tangent alike.
        for (std::size_t i = 0; i < joints.tangents.size(); ++i)
            joints.tangents[i] = joints.tensions[i] * QEBQZMathDirection(joints.tangents[i]);
        return support->CreateCubic(joints.size(), joints.points.data(), nullptr, joints.tangents.data(),
                                    joints.continuities.data());
    }
    // Needs the joints of all points, since it may have to build a whole spline from them. A cubic
    // takes no curvatures and has returned by now.
    if (!_AddOwnSides(joints))
        return E_FAIL;
    return support->CreateQuintic(joints.size(), joints.points.data(), joints.tangents.data(),
                                  joints.tensions.data(), joints.sides.data(), joints.curvatures.data(),
                                  joints.continuities.data(), _is_periodic);
}
