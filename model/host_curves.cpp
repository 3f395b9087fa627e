/*
 * Moves points between a sketch plane and space, and measures, classifies and joins the host's
 * curves. The distance, joint and length functions test their pointers first and then measure in a
 * lambda under `in_host_context`, so a host error there turns into E_FAIL. Elements lead to their
 * plane through `sketch_plane_of`, and the plane to its factory through `result_factory`.
 */
#include "model/host_curves.h"

#include "curveops/QEBQZTopoServices.h"
#include "host/curve_measures.h"
#include "model/QEBQZModel.h"

void PlanePoint(const double uv[2], const QEBMathPlane &plane, QEBMathPoint &point) {
    point = plane.EvalPoint({uv[0], uv[1]});
}

void ProjectOnPlane(const QEBMathPlane &plane, const QEBMathPoint &point, double uv[2]) {
    const QEBSurParam foot = plane.Projection(point);
    uv[0] = foot.u;
    uv[1] = foot.v;
}

void ProjectArrayOnPlane(const QEBMathPlane &plane, const double xyz[3], double uv[2]) {
    ProjectOnPlane(plane, {xyz[0], xyz[1], xyz[2]}, uv);
}

HRESULT MinDistancePointCurve(const QEBMathPoint &point, const QEBPCurve *curve, double *distance,
                              double *param) {
    if (!curve || curve->IsUnusable())
        return E_INVALIDARG;
    const bool found = in_host_context([&] {
        // What is nearest to the point is nearest to its foot on the curve's plane.
        const QEBMathPlane &plane = curve->GetSurface()->GetMathPlane();
        const QEBSurParam foot = plane.Projection(point);
        const QEBPointCurveDistance nearest = QEBNearestOnCurve(*curve, foot);
        // The height over the plane is the same for every place on the curve, so it can be added
        // at the end: 4 within the plane and a height of 3 give 5.
        if (distance)
            *distance = std::hypot(nearest.distance, (point - plane.EvalPoint(foot)).Norm());
        if (param)
            *param = nearest.parameter;
    });
    return found ? S_OK : E_FAIL;
}

HRESULT MinDistancePointNurbs(QEBSurParam point, const QEBMathNurbsMultiForm *form, double *distance,
                              double *param) {
    if (!form)
        return E_INVALIDARG;
    return sketch_solver::host_status([&] {
        const QEBPointCurveDistance nearest = QEBNearestOnCurve(form->GetCurve(), point);
        if (distance)
            *distance = nearest.distance;
        if (param)
            *param = nearest.parameter;
    });
}

// Null fails each cast and ends as HOST_CURVE_OTHER.
host_curve_kind ClassifyPCurve(const QEBPCurve *curve) {
    if (dynamic_cast<const QEBPNurbs *>(curve))
        return HOST_CURVE_NURBS;
    if (dynamic_cast<const QEBPSpline *>(curve))
        return HOST_CURVE_SPLINE;
    if (dynamic_cast<const QEBIForeignPCurve *>(curve))
        return HOST_CURVE_EQUATION;
    return HOST_CURVE_OTHER;
}

namespace sketch_solver {

QEBPlane *sketch_plane_of(const QEBQZElement &element) {
    QEBPlane *plane = nullptr;
    // `GetGeoFactory` fills in the plane here, not a factory. Without a model it stays null, which
    // `result_factory` accepts.
    if (const QEBQZModelH model = element.GetModel(); !model.IsNull())
        model->GetGeoFactory(plane);
    return plane;
}

int sketch_version_of(const QEBQZElement &element) {
    const QEBQZModelH model = element.GetModel();
    return model.Erased() ? 0 : model->GetSketchVersion();
}

QEBGeoFactory *result_factory(const QEBPlane *plane) { return plane ? plane->GetFactory() : nullptr; }

HRESULT wire_of_temporaries(QEBPlane &plane, const QEBListPtrQEBGeometry &curves, int closed, QEBBody *&body,
                            int freeze) {
    std::vector<QEBPCurve *> parts;
    std::vector<QEBCrvLimits> limits;
    for (QEBGeometry *geometry : curves) {
        // A geometry that is no plane curve keeps its place as null with default limits, so the
        // arrays stay in step with `curves.Size()`.
        parts.push_back(dynamic_cast<QEBPCurve *>(geometry));
        limits.push_back(parts.back() ? parts.back()->GetLimits() : QEBCrvLimits());
    }
    const std::vector<short> orientations(parts.size(), 1);
    const HRESULT status =
        QEBQZTopoServices::CreateWire(plane.GetFactory(), nullptr, curves.Size(), parts.data(), limits.data(),
                                      orientations.data(), closed, &body, QEBBodyFreezeOn, nullptr, freeze);
    // The curves are removed whether or not the wire was made, so the caller must not use them
    // after a failure either.
    for (const QEBGeometry *geometry : curves)
        plane.GetFactory()->Remove(geometry);
    return FAILED(status) ? E_FAIL : S_OK;
}

HRESULT host_joint(const QEBPCurve *curve, unsigned long index, int side, double *param, double *point,
                   double *first, double *second) {
    if (!curve)
        return E_FAIL;
    // Joints count from 1. With side 0, zero would wrap round in `index - 1` to the largest
    // unsigned long and be answered from the first arc.
    if (index == 0)
        return E_INVALIDARG;

    const auto evaluate = [&] {
        // The joint lies between the arc of this number and the next; after the last arc comes the first.
        const arcs_within_limits arcs(*curve);
        // With arcs 1 to 3, joint 2 is the high end of arc 2 for side 0, and the low end of arc 3
        // otherwise. Joint 3 seen from its far side has offset 3, which is past the last arc, and
        // so becomes the low end of arc 1.
        const unsigned long offset = side ? index : index - 1;
        const int arc = offset < arcs.count() ? arcs.first + static_cast<int>(offset) : arcs.first;
        const QEBCrvLimits limits = curve->GetArcLimits(arc);
        const double joint = side ? limits.low : limits.high;

        // On that arc, since the parameter alone does not say which side of a corner is meant.
        const QEBCrvEvaluation at = curve->EvalOnArc(arc, joint);
        write_optional(point, at.point);
        write_optional(first, at.first);
        write_optional(second, at.second);
        if (param)
            *param = joint;
    };
    return in_host_context(evaluate) ? S_OK : E_FAIL;
}

HRESULT host_length(const QEBPCurve *curve, double from, double to, double *length) {
    if (!length)
        return E_INVALIDARG;
    const auto measure = [&] { *length = QEBMassProperties1D(*curve).GetLengthFromParams(from, to); };
    // `measure` dereferences `curve`, so the null test must come before the call that runs it.
    return curve && in_host_context(measure) ? S_OK : E_FAIL;
}

HRESULT host_param_at_length(const QEBPCurve *curve, double from, double length, double *param) {
    if (!param)
        return E_INVALIDARG;
    const auto measure = [&] { *param = QEBMassProperties1D(*curve).GetParamFromLength(from, length); };
    return curve && in_host_context(measure) ? S_OK : E_FAIL;
}

} // namespace sketch_solver
