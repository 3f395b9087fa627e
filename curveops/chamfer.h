#pragma once

#include "host/status_codes.h"
#include "model/QEBQZHandles.h"
#include "model/QEBQZMathVector.h"

/// What the two values of `Chamfer` mean. An angle lies between the chamfer and the first curve. A distance
/// is the straight one from the corner to an end of the chamfer; where the supports do not meet, from the
/// nearer end of that curve.
enum chamfer_mode : int { LENGTH_AND_ANGLE = 1, TWO_DISTANCES = 2, DISTANCE_AND_ANGLE = 3 };

/// Makes `line` a chamfer from the support of the first curve to that of the second, in the corner where
/// `picked` lies. Each value may be null: without a size, or with only one of `TWO_DISTANCES`, the chamfer
/// passes through `picked`. If that leaves its slope open, it is symmetric, but from a single distance only
/// in corners of 90 degrees and more. The curves stay as they are: the host trims them.
///
/// E_INVALIDARG for anything but two live curves with different supports, for a mode that does not exist, for
/// a value that is not positive and finite, and for an angle too large for the corner. E_FAIL when there is
/// no such chamfer. After a failure `line` is as it was.
SKETCH_SOLVER_EXPORT HRESULT Chamfer(const QEBQZCurveBdH &first, const QEBQZCurveBdH &second,
                                     const QEBQZMathPoint &picked, const double *value1, const double *value2,
                                     int mode, const QEBQZLineBdH &line);
