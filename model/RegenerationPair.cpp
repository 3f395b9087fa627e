/*
 * Swaps a bounded curve between its present support and a prepared one, together with the limits
 * that belong to each. `_Keep` stores a shape that was built successfully, and `Switch` then puts
 * it in use, goes back, or erases the spare.
 */
#include "model/RegenerationPair.h"

#include <utility>

HRESULT RegenerationPair::_Keep(const QEBQZCurveH &support, HRESULT status, const double *start,
                                const double *end) {
    if (FAILED(status) || !_curve.IsAlive()) {
        support.Erase();
        return status;
    }
    _prepared.support = support;
    support->GetParamExtents(&_prepared.start, &_prepared.end);
    if (start)
        _prepared.start = *start;
    if (end)
        _prepared.end = *end;
    return status;
}

HRESULT RegenerationPair::Switch(int mode) {
    if (_prepared.support.IsNull())
        return E_FAIL;
    const QEBQZCurveBdH held(&_curve);
    switch (mode) {
    case USE_PREPARED:
        return _Use(_prepared, _previous);
    case USE_PREVIOUS:
        return _Use(_previous, _prepared);
    case DROP_SPARE:
        // Empties both slots before erasing, so that a callback finds no stale support here.
        for (const Slot &slot : {std::exchange(_previous, {}), std::exchange(_prepared, {})})
            _EraseIfSpare(slot.support);
        return S_OK;
    default:
        return E_FAIL;
    }
}

HRESULT RegenerationPair::_Use(const Slot &wanted, Slot &other) {
    if (wanted.support.Erased())
        return E_FAIL;
    QEBQZCurveH displaced;
    if (other.support != _curve._support)
        displaced = std::exchange(other, {_curve._support, _curve._start, _curve._end}).support;
    else if (other.support != wanted.support) // Its limits may have moved while it was in use.
        other = {_curve._support, _curve._start, _curve._end};
    _curve._support = wanted.support;
    _curve._start = wanted.start;
    _curve._end = wanted.end;
    // Only now, since the test for a spare compares with the support in use.
    _EraseIfSpare(displaced);
    _curve.ModifyAfter();
    return S_OK;
}

void RegenerationPair::_EraseIfSpare(const QEBQZCurveH &support) const {
    if (support != _curve._support)
        support.Erase();
}
