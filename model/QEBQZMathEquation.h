#pragma once

#include "host/export.h"

// The polynomial solvers write the real roots to `roots`, which has room for as many as the degree, and
// answer their number.

/// a x + b = 0.
SKETCH_SOLVER_EXPORT int QEBQZMathEquation1(double *roots, const double &a, const double &b);

/// a x^2 + b x + c = 0. The roots come in rising order, a double root once.
SKETCH_SOLVER_EXPORT int QEBQZMathEquation2(double *roots, const double &a, const double &b, const double &c);

/// x^3 + a x^2 + b x + c = 0. One root or three, in no order; a double root may be missed.
SKETCH_SOLVER_EXPORT int QEBQZMathEquation3(double *roots, const double &a, const double &b, const double &c);

/// x^4 + a x^3 + b x^2 + c x + d = 0. No root, two or four, in no order; a double root may be missed.
SKETCH_SOLVER_EXPORT int QEBQZMathEquation4(double *roots, const double &a, const double &b, const double &c,
                                            const double &d);

/// What `QEBQZMathCosSin` answers.
enum angle_solutions : int { TWO_ANGLES = 0, NO_ANGLE = 1, EVERY_ANGLE = 2 };

/// a cos(t) + b sin(t) + c = 0. The two angles lie in [0, 2 pi]; a double solution is written twice.
SKETCH_SOLVER_EXPORT int QEBQZMathCosSin(const double &a, const double &b, const double &c, double &first,
                                         double &second);
