#pragma once

#include "curveops/curve_windows.h"

// The geometry of fillets between two supports. Each function is empty when there is none.

class QEBQZCircle;
class QEBQZLine;

namespace sketch_solver {

/// Where a fillet touches the first curve and the second.
struct fillet_ends {
    QEBQZMathPoint start;
    QEBQZMathPoint end;
};

struct centred_fillet {
    fillet_ends ends;
    QEBQZMathPoint centre;
};

/// On the sides of the curves where `picked` lies.
std::optional<centred_fillet> fillet_of_radius(const QEBQZCurve &first, const QEBQZCurve &second,
                                               const QEBQZMathPoint &picked, double radius);

/// The circle that a fillet had before. Between parallels and concentric circles two fillets pass every
/// point, and it tells them apart: the new one stays on its side of the point, unless the point has entered
/// it.
struct former_fillet {
    QEBQZMathPoint centre;
    double radius;
};

// Through `point`. Of two that fit a corner, the larger, on which the point faces the corner.

std::optional<fillet_ends> fillet_through(const QEBQZLine &first, const QEBQZLine &second,
                                          const QEBQZMathPoint &point, const former_fillet &former);
std::optional<fillet_ends> fillet_through(const QEBQZCircle &circle, const QEBQZLine &line,
                                          const QEBQZMathPoint &point);
std::optional<fillet_ends> fillet_through(const QEBQZCircle &first, const QEBQZCircle &second,
                                          const QEBQZMathPoint &point, const former_fillet &former);
std::optional<fillet_ends> searched_fillet_through(const QEBQZCurve &first, const QEBQZCurve &second,
                                                   const QEBQZMathPoint &point);

} // namespace sketch_solver
