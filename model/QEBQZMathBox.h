#pragma once

#include "model/QEBQZMathVector.h"

/// An axis-aligned box, border included. No operation puts its two corners in order.
class SKETCH_SOLVER_EXPORT QEBQZMathBox {
public:
    /// The box that holds just the origin; there is no empty box.
    constexpr QEBQZMathBox() = default;
    QEBQZMathBox(const QEBQZMathPoint &low, const QEBQZMathPoint &high);
    QEBQZMathBox(double xmin, double xmax, double ymin, double ymax);

    void GetExtremities(double &xmin, double &xmax, double &ymin, double &ymax) const;
    QEBQZMathPoint GetLow() const;
    QEBQZMathPoint GetHigh() const;
    void SetLow(const QEBQZMathPoint &low);
    void SetHigh(const QEBQZMathPoint &high);

    /// Grows the box until it holds `point`.
    void AddInside(const QEBQZMathPoint &point);

    int IsIntersecting(const QEBQZMathBox &other) const;
    int IsInside(const QEBQZMathPoint &point) const;

private:
    QEBQZMathPoint _low{0, 0};
    QEBQZMathPoint _high{0, 0};
};
