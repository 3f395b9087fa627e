#pragma once

#include "host/status_codes.h"
#include "model/QEBQZHandles.h"

/// Whether a closed chain winds round `point`; one that lies on the chain is outside. Piece k of the chain
/// runs on `curves[k - 1]` from the parameter `starts[k]` to `ends[k]`, which may fall.
///
/// S_FALSE, and `inside` 0, when a piece cannot be followed or does not start within `tolerance` of where the
/// one before it ends; by default that is the resolution of `QEBQZTolerance`. E_INVALIDARG for a curve that
/// is null or erased, and for lists that are too short.
SKETCH_SOLVER_EXPORT HRESULT EvalIsPtInside(const double point[2], int count, const QEBQZCurveH *curves,
                                            const QEBRawColldouble &starts, const QEBRawColldouble &ends,
                                            int &inside, const double *tolerance = nullptr);
