#pragma once

#include "host/errors.h"
#include "host/sketch_interfaces.h"
#include "model/QEBQZMathBox.h"

#include <optional>

namespace sketch_solver {

/// The host's curve behind an external geometry, with one reference to it. No error of the host leaves here.
class external_queries {
public:
    /// Null lets go of the curve.
    void hold(IPQCurve2D *curve) {
        reference_ = curve;
        curve_ = curve;
    }
    bool holds(const IPQCurve2D *curve) const { return curve_ == curve; }
    bool is_usable() const;

    /// The host's answer; E_NOTIMPL without a usable curve, E_FAIL when the host raises its error.
    template <class Query, class... Arguments>
    HRESULT ask(Query query, Arguments... arguments) const {
        return ask_as<IPQCurve2D>(E_NOTIMPL, query, arguments...);
    }
    /// Likewise a query of another interface of the same object; `otherwise` when that is not to be had.
    template <class Interface, class Query, class... Arguments>
    HRESULT ask_as(HRESULT otherwise, Query query, Arguments... arguments) const {
        const Interface *object = is_usable() ? curve_->QueryInterface<Interface>() : nullptr;
        HRESULT status = otherwise;
        return !object || in_host_context([&] { status = (object->*query)(arguments...); }) ? status : E_FAIL;
    }

    /// False where the host does not answer all that is asked for.
    bool evaluate(double param, double *point, double *first, double *second, double *third) const;
    /// Empty where the host does not answer.
    std::optional<QEBQZMathBox> box() const;

private:
    QEBBaseUnknown_var reference_;
    IPQCurve2D *curve_ = nullptr;
};

/// The answer of the host, or where it has none that of `fallback`.
template <class Fallback>
HRESULT or_else(HRESULT answer, Fallback fallback) {
    return answer == E_NOTIMPL ? fallback() : answer;
}

} // namespace sketch_solver
