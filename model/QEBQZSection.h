#pragma once

#include "model/QEBQZWorkSet.h"

/// A work set that the host can tell from others by its type.
class SKETCH_SOLVER_EXPORT QEBQZSection : public QEBQZWorkSet {
public:
    explicit QEBQZSection(const QEBQZObjectH &parent_work_set) : QEBQZWorkSet(parent_work_set) {}

    const QEBQZType &Type() const override { return QEBQZSection_Type; }
};
