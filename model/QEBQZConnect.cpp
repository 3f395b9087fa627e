/*
 * Builds a connecting curve between two points as a spline with tangents, tensions and curvatures
 * at its ends. The arguments are checked before _TakeShape is entered, so a refused set leaves the
 * present shape alone.
 */
#include "model/QEBQZConnect.h"

#include "model/interpolating_splines.h"

using namespace sketch_solver;

QEBQZConnect::QEBQZConnect(const QEBQZObjectH &work_set) : QEBQZPCurve(work_set) {}

QEBQZConnect::~QEBQZConnect() = default;

const QEBQZType &QEBQZConnect::Type() const { return QEBQZConnect_Type; }

HRESULT QEBQZConnect::CreateConnect(const QEBQZMathPoint *points, const QEBQZMathVector *tangents,
                                    const double *tensions, const QEBQZMathVector *sides,
                                    const double *curvatures, const int *continuities) {
    constexpr int ends = 2, open = 0;
    // Tangents count as given only together with tensions, and sides only together with
    // curvatures.
    if (FAILED(check_spline_arguments(ends, points, continuities, tangents && tensions, MEET_CURVATURE,
                                      sides && curvatures, "QEBQZConnect")))
        return E_FAIL;
    return _TakeShape([&] {
        return tensioned_spline(ends, points, tangents, tensions, sides, curvatures, continuities, open);
    });
}
