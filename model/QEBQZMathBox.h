#pragma once

#include "model/QEBQZMathVector.h"

#include <algorithm>

/// An axis-aligned box, border included. No operation puts its two corners in order.
class SKETCH_SOLVER_EXPORT QEBQZMathBox {
public:
    /// The box that holds just the origin; there is no empty box.
    constexpr QEBQZMathBox() = default;
    constexpr QEBQZMathBox(const QEBQZMathPoint &low, const QEBQZMathPoint &high) : _low(low), _high(high) {}
    constexpr QEBQZMathBox(double xmin, double xmax, double ymin, double ymax)
        : _low(xmin, ymin), _high(xmax, ymax) {}

    constexpr void GetExtremities(double &xmin, double &xmax, double &ymin, double &ymax) const {
        _low.GetCoord(xmin, ymin);
        _high.GetCoord(xmax, ymax);
    }
    constexpr QEBQZMathPoint GetLow() const { return _low; }
    constexpr QEBQZMathPoint GetHigh() const { return _high; }
    constexpr void SetLow(const QEBQZMathPoint &low) { _low = low; }
    constexpr void SetHigh(const QEBQZMathPoint &high) { _high = high; }

    /// Grows the box until it holds `point`.
    constexpr void AddInside(const QEBQZMathPoint &point) {
        _low = {std::min(_low.GetX(), point.GetX()), std::min(_low.GetY(), point.GetY())};
        _high = {std::max(_high.GetX(), point.GetX()), std::max(_high.GetY(), point.GetY())};
    }

    constexpr int IsIntersecting(const QEBQZMathBox &other) const {
        return _low.GetX() <= other._high.GetX() && other._low.GetX() <= _high.GetX() &&
               _low.GetY() <= other._high.GetY() && other._low.GetY() <= _high.GetY();
    }
    constexpr int IsInside(const QEBQZMathPoint &point) const { return IsIntersecting({point, point}); }

private:
    QEBQZMathPoint _low{0, 0};
    QEBQZMathPoint _high{0, 0};
};
