// Between wires, curves on a surface and forms.

#include "curveops/QEBQZTopoServices.h"

#include "model/host_curves.h"

using namespace sketch_solver;

namespace {

/// The mode of `CreateNurbsMultiForm` that joins the curves whatever their gaps.
constexpr int gap_closing_fit = 3;

/// The widest gap from one form to the next, at least `tolerance`; 0 when one of them runs backwards.
double widest_gap(const std::vector<QEBFrFNurbsMultiForm> &forms, double tolerance) {
    // Starting from `tolerance` keeps the result from falling below it, also for an empty list or
    // a single form.
    double widest = tolerance;
    for (std::size_t i = 1; i < forms.size(); ++i) {
        const QEBSurParam reached = forms[i - 1].EvalEnd().point;
        const double gap = (forms[i].EvalStart().point - reached).Norm();
        // A form whose end is nearer to the previous end than its start runs backwards. The 0
        // leaves the caller with its plain tolerance, so that no wide join bridges a wrong
        // direction. A closed form, equally far at both ends, passes.
        if ((forms[i].EvalEnd().point - reached).Norm() < gap)
            return 0.0;
        widest = std::max(widest, gap);
    }
    return widest;
}

// Runs after the loop that makes the copies, so a copy that throws leaves the caller's list as it
// was.
void hand_over(std::vector<QEBTemporary<QEBPCurve>> &made, QEBListPtrQEBGeometry &curves) {
    for (QEBTemporary<QEBPCurve> &curve : made)
        curves.Append(curve.release());
}

} // namespace

// Appends to the four lists without clearing them, and hands out the edges' own curves, not
// copies. A wire on another surface object gives S_FALSE and adds nothing.
HRESULT QEBQZTopoServices::GetPCurves(QEBWire *wire, QEBSurface *surface, QEBListPtrQEBGeometry &edges,
                                      QEBRawCollint &edge_orientations, QEBListPtrQEBGeometry &curves,
                                      QEBRawCollint &curve_orientations) {
    if (!is_usable(wire) || !is_usable(surface))
        return E_INVALIDARG;
    if (wire->GetSurface() != surface)
        return S_FALSE;
    // Edges count from 1. The four lists grow in step, so an edge, its curve and both orientations
    // are added together.
    for (int index = 1; index <= wire->GetNumberOfEdges(); ++index) {
        QEBEdge *edge = wire->GetEdge(index);
        edges.Append(edge);
        edge_orientations.Append(edge->GetOrientation());
        curves.Append(edge->GetCurve());
        curve_orientations.Append(edge->GetOrientation());
    }
    return S_OK;
}

// Our host recognises no free-form curve as a line or a conic, so in every version a curve is only copied.
HRESULT QEBQZTopoServices::GetPCurves(int, QEBGeoFactory *factory, QEBTopData *data, QEBWire *wire,
                                      QEBSurface *surface, QEBListPtrQEBGeometry &curves,
                                      QEBRawCollint &orientations) {
    if (!factory || !data)
        return E_INVALIDARG;
    QEBListPtrQEBGeometry edges, originals;
    QEBRawCollint edge_orientations, curve_orientations;
    // S_FALSE, for a wire on another surface, is passed on like an error before anything is
    // copied.
    if (const HRESULT status =
            GetPCurves(wire, surface, edges, edge_orientations, originals, curve_orientations);
        status != S_OK)
        return status;
    return host_status([&] {
        std::vector<QEBTemporary<QEBPCurve>> copies;
        // The cast holds because the overload above fills `originals` only with the curves of
        // edges.
        for (const QEBGeometry *original : originals)
            copies.emplace_back(factory->CreateCopy(surface, *static_cast<const QEBPCurve *>(original)));
        hand_over(copies, curves);
        for (const int orientation : curve_orientations)
            orientations.Append(orientation);
    });
}

// Once the first check is passed, `*form` stays null until the joined form is complete. The caller
// then owns it.
HRESULT QEBQZTopoServices::CreateNurbsMultiForm(QEBGeoFactory *factory, QEBSurface *surface, int orientation,
                                                int fit_mode, const QEBListPtrQEBGeometry &edges,
                                                const QEBRawCollint &, const QEBListPtrQEBGeometry &curves,
                                                const QEBRawCollint &curve_orientations,
                                                QEBFrFNurbsMultiForm **form) {
    if (!factory || !is_usable(surface) || !form)
        return E_INVALIDARG;
    *form = nullptr;
    if (curves.Size() == 0 || curve_orientations.Size() != curves.Size())
        return E_INVALIDARG;

    const double tolerance = factory->GetResolution();
    return host_status([&] {
        std::vector<QEBFrFNurbsMultiForm> parts;
        // The lists count from 1. Curves beyond the last edge are left out, as are pairs of
        // another type.
        for (int i = 1; i <= std::min(curves.Size(), edges.Size()); ++i) {
            const auto *curve = dynamic_cast<const QEBPCurve *>(curves[i]);
            const auto *edge = dynamic_cast<const QEBEdge *>(edges[i]);
            if (!curve || !edge)
                continue;
            // Only the stretch within the edge's limits is fitted. A negative orientation inverts
            // it, so that the parts follow one another from end to start.
            parts.push_back(QEBFrFNurbsMultiForm::Fit({curve, edge->GetRange().limits}, tolerance));
            if (curve_orientations[i] < 0)
                parts.back().Invert();
        }
        // With a tolerance of 0.01 and gaps of 0.2 and 0.5, mode 3 joins with 0.51 and the other
        // modes with 0.02. A part that runs backwards brings mode 3 down to 0.01.
        const double gap = fit_mode == gap_closing_fit ? widest_gap(parts, tolerance) : tolerance;
        QEBFrFNurbsMultiForm joined = QEBFrFNurbsMultiForm::Concatenate(parts, gap + tolerance);
        const auto [low, high] = joined.GetMaxExtremities();
        // Moves the start of the parameter to 0 and keeps its length: [2, 5] becomes [0, 3].
        joined.ChangeParametricSpace({0.0, high - low});
        if (orientation < 0)
            joined.Invert();
        *form = new QEBFrFNurbsMultiForm(std::move(joined));
    });
}

HRESULT QEBQZTopoServices::CreatePCurves(int, const QEBFrFNurbsMultiForm &form, QEBGeoFactory *factory,
                                         QEBSurface *surface, QEBListPtrQEBGeometry &curves,
                                         QEBRawCollint &orientations) {
    // Cleared before the check, so that a refused call leaves empty lists too.
    curves.RemoveAll();
    orientations.RemoveAll();
    if (!factory || !is_usable(surface))
        return E_INVALIDARG;
    return host_status([&] {
        std::vector<QEBTemporary<QEBPCurve>> made;
        for (const QEBPNurbs &part : form.ConvertToC2PNurbs(factory->GetResolution()))
            made.emplace_back(factory->CreateCopy(surface, part));
        hand_over(made, curves);
        // The direction is already in the form, so each curve gets 1. Both lists began empty and
        // end equally long.
        while (orientations.Size() < curves.Size())
            orientations.Append(1);
    });
}

void QEBQZTopoServices::GetEndPoints(QEBPCurve *curve, double start[2], double end[2]) {
    if (!curve)
        return;
    // A host failure is not reported. Both evaluations come before the first write, so the arrays
    // then keep their old values.
    std::ignore = in_host_context([&] {
        const QEBSurParam first = curve->Eval(curve->GetLimits().low).point;
        write_optional(end, curve->Eval(curve->GetLimits().high).point);
        write_optional(start, first);
    });
}

void QEBQZTopoServices::GetEndPoints(QEBWire *wire, QEBSurface *surface, double start[2], double end[2]) {
    if (!is_usable(wire) || !surface)
        return;
    // The wire's points are in the plane of its own surface, which need not be `surface`, so they
    // are mapped from one plane to the other.
    const QEBMathTransformation2D onto =
        surface->GetMathPlane().ProjectionFrom(wire->GetSurface()->GetMathPlane());
    std::ignore = in_host_context([&] {
        const QEBSurParam first = wire->GetEdge(1)->GetStart();
        // A closed wire repeats its start, so that both ends agree exactly.
        const QEBSurParam last = wire->IsClosed() ? first : wire->GetEdge(wire->GetNumberOfEdges())->GetEnd();
        write_optional(start, onto.MapPoint(first));
        write_optional(end, onto.MapPoint(last));
    });
}
