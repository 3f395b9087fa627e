/*
 * Wraps a host spline, which it owns from `Create` on, and answers for its points, extent, length
 * and joints. A closed spline counts as periodic: a parameter outside its limits is folded back by
 * `_WFromWs`, which also counts the whole turns, so that lengths and boxes can run across the
 * seam. Whether it is closed depends on the sketch version, and with it the folding, the number of
 * joints and the range that may be sampled. Before `Create` there is no form, and code that reads
 * it has to test for that first.
 */
#include "model/QEBQZCCV.h"

#include "curveops/QEBQZTopoServices.h"
#include "host/curve_measures.h"
#include "model/QEBQZModel.h"
#include "model/curve_arithmetic.h"
#include "model/curve_samples.h"
#include "model/host_curves.h"
#include "model/host_view.h"

using namespace sketch_solver;

namespace {

/// From this sketch version on, a composite curve is closed to the resolution of the host.
constexpr int host_closure_version = 1400;

} // namespace

QEBQZCCV::QEBQZCCV(const QEBQZObjectH &work_set) : QEBQZCurve(work_set) {}

QEBQZCCV::~QEBQZCCV() = default;

const QEBQZType &QEBQZCCV::Type() const { return QEBQZCCV_Type; }

// ==== Data ====

HRESULT QEBQZCCV::Create(QEBGeoFactory *factory, QEBFrFNurbsMultiForm *form) {
    if (!factory || !form)
        return E_INVALIDARG;
    if (GetModel().Erased())
        return E_FAIL;
    // Resetting to the same pointer would delete the form and still keep the pointer. On success
    // the curve owns `form`; after an error it still belongs to the caller.
    if (form != _form.get())
        _form.reset(form);
    ModifyAfter();
    return S_OK;
}

const QEBFrFNurbsMultiForm *QEBQZCCV::GetNurbsMultiForm() const { return _form.get(); }

void QEBQZCCV::ApplyTransfo(QEBQZMathTransformation &transformation) {
    if (!_form || !Autorization(PROTECTION_FIXED))
        return;
    std::ignore = in_host_context([&] { _form->Transform(to_host(transformation)); });
    ModifyAfter();
}

int QEBQZCCV::GetSizeOfData() const { return 0; }

void QEBQZCCV::GetData(double *) const {}

void QEBQZCCV::PutData(const double *) {}

HRESULT QEBQZCCV::GetResultBody(QEBPlane *plane, QEBBody *&body, int freeze) const {
    body = nullptr;
    if (!is_usable(plane) || !_form)
        return E_INVALIDARG;
    QEBListPtrQEBGeometry curves;
    QEBRawCollint orientations;
    const HRESULT status = QEBQZTopoServices::CreatePCurves(sketch_version_of(*this), *_form,
                                                            plane->GetFactory(), plane, curves, orientations);
    return FAILED(status) ? status : wire_of_temporaries(*plane, curves, IsClosed(), body, freeze);
}

// ==== Points and parameters ====

QEBQZCCV::Place QEBQZCCV::_WFromWs(double param) const {
    // A parameter on either limit stays as it is, so `high` is not folded to `low`. An open curve
    // has no turns, and is held at its nearer end.
    const auto [low, high] = _form->GetMaxExtremities();
    if ((low <= param && param <= high) || !IsPeriodic())
        return {std::clamp(param, low, high), 0};
    // With limits of 0 and 10, 23 becomes 3 with 2 turns, and -1 becomes 9 with -1. The quotient
    // is whole but for rounding errors, which `std::round` removes.
    const double within = low + within_period(param - low, high - low);
    return {within, std::round((param - within) / (high - low))};
}

void QEBQZCCV::ParametricEvaluator(const double &param, double *point, double *first, double *second,
                                   double *third) const {
    const QEBCrvEvaluation at = _form ? _form->GetCurve().Eval(_WFromWs(param).param) : QEBCrvEvaluation();
    write_optional(at, point, first, second, third);
}

double QEBQZCCV::EvalDistance(const QEBQZMathPoint &point, double &param) const {
    double distance = 0;
    MinDistancePointNurbs(to_host(point), _form.get(), &distance, &param);
    return distance;
}

HRESULT QEBQZCCV::GetParamAtPoint(unsigned long count, const double *points, const double *,
                                  double *distances, double *params, unsigned long *flags) const {
    return QEBQZCurve::GetParamAtPoint(count, points, nullptr, distances, params, flags);
}

// ==== Extent ====

QEBQZMathBox QEBQZCCV::GetBoundingBox() const { return QEBQZCurve::GetBoundingBox(); }

QEBQZMathBox QEBQZCCV::GetBoundingBox_par(const double &from, const double &to) const {
    if (!_form)
        return {};
    // On a closed curve a range that falls leads across the seam.
    QEBCrvLimits range{_WFromWs(from).param, _WFromWs(to).param};
    // With limits of 0 and 10, the range 8 to 12 folds to 8 and 2 and is mended to 8 to 12. The
    // range 1 to 11.5 folds to 1 and 1.5, which rises but has lost a turn, so the distance is
    // tested too. Equal ends give the whole curve.
    if (IsPeriodic() && (range.high <= range.low || std::abs(to - from) >= GetPeriod()))
        range.high += GetPeriod();
    else if (range.high < range.low)
        std::swap(range.low, range.high);
    QEBSurLimits box;
    std::ignore =
        in_host_context([&] { box = QEBBoxOfCurve(*host_view(*this, range).range().curve, range); });
    return {from_host(box.low), from_host(box.high)};
}

HRESULT QEBQZCCV::GetParamExtents(double *low, double *high) const {
    if (!low || !high)
        return E_FAIL;
    const QEBCrvLimits extents = _form ? _form->GetMaxExtremities() : QEBCrvLimits();
    *low = extents.low;
    *high = extents.high;
    return _form ? S_OK : E_FAIL;
}

double QEBQZCCV::GetClosureTolerance() const {
    return sketch_version_of(*this) >= host_closure_version ? GetModel()->GetTolResolutionGen2()
                                                            : QEBQZTolerance::GetResolution();
}

int QEBQZCCV::IsClosed() const { return _form && _form->IsClosed(GetClosureTolerance()); }

int QEBQZCCV::IsPeriodic() const { return IsClosed(); }

// This is given for an open curve as well, so ask `IsPeriodic` before folding by it.
double QEBQZCCV::GetPeriod() const {
    return _form ? _form->GetMaxExtremities().high - _form->GetMaxExtremities().low : 0;
}

// ==== Length ====

HRESULT QEBQZCCV::GetLengthAtParam(double from, double to, double *length) const {
    if (!length)
        return E_INVALIDARG;
    if (!_form)
        return E_FAIL;
    return host_status([&] {
        const QEBMassProperties1D lengths(_form->GetCurve());
        const auto [low, high] = _form->GetMaxExtremities();
        const Place start = _WFromWs(from), end = _WFromWs(to);
        // Take limits of 0 and 10, a length of 30 and an even speed. From 8 to 12, the folded way
        // from 8 to 2 counts as -18, one turn adds 30, and 12 is left.
        const double turns = end.turns - start.turns;
        *length = lengths.GetLengthFromParams(start.param, end.param) +
                  (turns == 0 ? 0 : turns * lengths.GetLengthFromParams(low, high));
    });
}

HRESULT QEBQZCCV::GetParamAtLength(double from, double length, double *param) const {
    if (!param || !IsPeriodic())
        return host_param_at_length(_form ? &_form->GetCurve() : nullptr, from, length, param);
    return host_status([&] {
        const QEBMassProperties1D lengths(_form->GetCurve());
        const auto [low, high] = _form->GetMaxExtremities();
        const Place start = _WFromWs(from);
        const double turn = lengths.GetLengthFromParams(low, high);
        // The way is counted from `low`, so that whole turns can be taken off. On a closed curve
        // from 0 to 10 with a length of 30 at even speed, 12 on from parameter 8 is a way of 36:
        // one turn and 6, so parameter 2 plus 10. Rounding down keeps the rest from being negative
        // when `length` leads backwards.
        const double way = lengths.GetLengthFromParams(low, start.param) + length;
        const double turns = std::floor(way / turn);
        *param = lengths.GetParamFromLength(low, way - turns * turn) + (start.turns + turns) * (high - low);
    });
}

HRESULT QEBQZCCV::GetDiscretisation(const double &from, const double &to, const double &sag, int *count,
                                    double **params, double **points) const {
    if (!_form || !curve_samples::prepare_outputs(count, params, points))
        return E_FAIL;
    const auto [low, high] = _form->GetMaxExtremities();
    const double period = high - low;
    // Written as a negation, so that a value that is not a number is refused as well.
    if (!(low <= from && from < to && to <= (IsPeriodic() ? high + period : high)))
        return E_INVALIDARG;

    const std::vector<double> &knots = _form->GetCurve().GetKnots();
    std::vector<double> places;
    // The first pass takes what lies within the limits, the second what lies beyond the seam: with
    // limits of 0 and 10, a range of 8 to 13 is sampled as 8 to 10 and 0 to 3. On an open curve
    // the second is empty.
    for (const double shift : {0.0, period}) {
        const double start = std::max(from - shift, low), end = std::min(to - shift, high);
        if (start >= end)
            continue;
        int found = 0;
        double *sampled = nullptr;
        const HRESULT status = QEBQZCurve::GetDiscretisation(start, end, sag, &found, &sampled, nullptr);
        const std::unique_ptr<double[]> owned(sampled);
        // What lies on one side of the seam may be too short to be sampled.
        if (FAILED(status) && !(from < high && high < to))
            return status;
        for (int i = 0; i < found; ++i) {
            // A joint inside the stretch is listed twice, once for either side; the search wants
            // the exact value of the knot. The seam is doubled without this, as the end of one
            // pass and the start of the next.
            const bool is_joint = 0 < i && i + 1 < found && std::ranges::binary_search(knots, sampled[i]);
            places.insert(places.end(), is_joint ? 2 : 1, sampled[i] + shift);
        }
    }
    if (places.empty())
        return E_INVALIDARG;
    curve_samples(*this, places).hand_over(*count, params, points);
    return S_OK;
}

// ==== Joints ====

HRESULT QEBQZCCV::GetNumberOfDiscontinuities(unsigned long *count) const {
    // Four arcs have three joints between them, and a fourth at the seam if the curve is closed.
    if (!count)
        return E_INVALIDARG;
    *count =
        _form ? static_cast<unsigned long>(_form->GetCurve().GetNumberOfArcs() - (IsPeriodic() ? 0 : 1)) : 0;
    return _form ? S_OK : E_FAIL;
}

HRESULT QEBQZCCV::GetDiscontinuityData(unsigned long index, int side, double *param, double *point,
                                       double *first, double *second) const {
    return host_joint(_form ? &_form->GetCurve() : nullptr, index, side, param, point, first, second);
}
