/*
 * Holds two corners as given and answers overlap and containment by comparing coordinates, which
 * presumes that low does not exceed high on either axis.
 */
#include "model/QEBQZMathBox.h"

#include <algorithm>

QEBQZMathBox::QEBQZMathBox(const QEBQZMathPoint &low, const QEBQZMathPoint &high) : _low(low), _high(high) {}

QEBQZMathBox::QEBQZMathBox(double xmin, double xmax, double ymin, double ymax)
    : _low(xmin, ymin), _high(xmax, ymax) {}

void QEBQZMathBox::GetExtremities(double &xmin, double &xmax, double &ymin, double &ymax) const {
    _low.GetCoord(xmin, ymin);
    _high.GetCoord(xmax, ymax);
}

QEBQZMathPoint QEBQZMathBox::GetLow() const { return _low; }

QEBQZMathPoint QEBQZMathBox::GetHigh() const { return _high; }

void QEBQZMathBox::SetLow(const QEBQZMathPoint &low) { _low = low; }

void QEBQZMathBox::SetHigh(const QEBQZMathPoint &high) { _high = high; }

void QEBQZMathBox::AddInside(const QEBQZMathPoint &point) {
    // Each coordinate moves on its own: the box from (0, 0) to (2, 2) given (5, 1) ends at (5, 2).
    _low = {std::min(_low.GetX(), point.GetX()), std::min(_low.GetY(), point.GetY())};
    _high = {std::max(_high.GetX(), point.GetX()), std::max(_high.GetY(), point.GetY())};
}

int QEBQZMathBox::IsIntersecting(const QEBQZMathBox &other) const {
    // Boxes meet when their intervals overlap on both axes. Touching counts: [0, 2] and [2, 3]
    // overlap.
    return _low.GetX() <= other._high.GetX() && other._low.GetX() <= _high.GetX() &&
           _low.GetY() <= other._high.GetY() && other._low.GetY() <= _high.GetY();
}

// The point is treated as a box without extent.
int QEBQZMathBox::IsInside(const QEBQZMathPoint &point) const { return IsIntersecting({point, point}); }
