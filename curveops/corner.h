#pragma once

#include "host/status_codes.h"
#include "model/QEBQZHandles.h"
#include "model/QEBQZMathVector.h"

/// Makes `arc` a fillet that touches the supports of two curves on the sides where `picked` lies. With a
/// `radius` it is the shorter way from the first to the second; without, it passes through `picked`, and runs
/// from the circle to the line when the curves are one of each. The curves stay as they are: the host trims
/// them.
///
/// E_INVALIDARG for anything but two live curves with different supports, and for a radius that is negative
/// or not finite. E_FAIL when there is no such fillet, or it would be next to nothing or next to a whole
/// circle. After a failure `arc` is as it was.
SKETCH_SOLVER_EXPORT HRESULT Corner(const QEBQZCurveBdH &first, const QEBQZCurveBdH &second,
                                    const QEBQZMathPoint &picked, const double *radius,
                                    const QEBQZCircleBdH &arc);
