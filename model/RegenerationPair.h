#pragma once

#include "model/QEBQZCurveBd.h"

/// The modes of `Regenerate` on a datum curve and a composite curve.
enum support_switch : int { USE_PREVIOUS = -1, DROP_SPARE = 0, USE_PREPARED = 1 };

/// A second support for a bounded curve, so that its host can try a new shape and go back to the old one.
/// Each of the two is an element of the curve's work set; the one that is not in use belongs to the pair.
class RegenerationPair {
public:
    explicit RegenerationPair(QEBQZCurveBd &curve) : _curve(curve) {}

    /// Drops what an earlier preparation has left, then makes a new support and has `fill` give it its shape.
    /// A limit given as null lies on that end of it. What is in use stays in use.
    template <class Support, class Fill>
    HRESULT Prepare(Fill fill, const double *start, const double *end) {
        const QEBQZCurveBdH held(&_curve);
        QEBQZHandle<Support> support;
        support.Create(_curve.GetWorkSet());
        Switch(DROP_SPARE);
        return _Keep(support, support.Erased() || !_curve.IsAlive() ? E_FAIL : fill(*support.Get()), start,
                     end);
    }

    /// E_FAIL, and no change, when nothing is prepared, when the support asked for is gone, and for a `mode`
    /// that is no `support_switch`.
    HRESULT Switch(int mode);

private:
    struct Slot {
        QEBQZCurveH support;
        double start = 0;
        double end = 0;
    };

    HRESULT _Keep(const QEBQZCurveH &support, HRESULT status, const double *start, const double *end);
    HRESULT _Use(const Slot &wanted, Slot &other);
    void _EraseIfSpare(const QEBQZCurveH &support) const;

    QEBQZCurveBd &_curve;
    Slot _previous;
    /// Its support is null while nothing is prepared.
    Slot _prepared;
};
