#pragma once

#include "host/collections.h"
#include "host/status_codes.h"
#include "model/QEBQZMathVector.h"
#include "model/QEBQZTolerance.h"

class QEBQZCurve;

namespace sketch_solver {

/// The straight line between the points of a curve at two parameters.
struct curve_chord {
    const QEBQZCurve &curve;
    QEBQZMathPoint start;
    QEBQZMathPoint end;
    double range[2];
};

enum chord_meeting : int { CHORDS_CROSS = 0, CHORDS_APART = 1, CHORDS_OVERLAP = 2 };

/// How two chords lie to each other, each standing for a curve that strays from it by up to `tolerance`.
/// When they cross, or an end of one touches the other, `params` receives a guess at the two curves'
/// parameters.
chord_meeting IntersectionSegmentSegment(const curve_chord &first, const curve_chord &second,
                                         double tolerance, double params[2]);

/// The common stretches of two pieces of one and the same line or ellipse; `low` and `high` hold the limits
/// of the first piece, then of the second. Each stretch appends its two ends to both lists, rising on the
/// first curve; the ends coincide where the pieces only touch, or miss each other by `slack` of the parameter
/// at most. S_FALSE without any, E_NOTIMPL for other curves.
HRESULT IntersectionCurveCurve(const QEBQZCurve &first, const QEBQZCurve &second, const double low[2],
                               const double high[2], QEBRawColldouble &params1, QEBRawColldouble &params2,
                               double slack = QEBQZTolerance::GetAngle(0));

} // namespace sketch_solver
