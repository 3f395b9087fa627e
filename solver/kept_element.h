#pragma once

#include "model/QEBQZElement.h"

namespace sketch_solver {

/// While this lives, removing a link to the element does not erase the element. A null element is allowed.
class kept_element {
public:
    explicit kept_element(const QEBQZElementH &element) : _element(element) {
        if (_element.IsNull())
            return;
        _protection = _element->GetProtection();
        _element->SetProtection(PROTECTION_KEPT);
    }
    kept_element(const kept_element &) = delete;
    kept_element &operator=(const kept_element &) = delete;
    ~kept_element() {
        if (!_element.IsNull())
            _element->SetProtection(_protection);
    }

private:
    QEBQZElementH _element;
    char _protection = 0;
};

} // namespace sketch_solver
