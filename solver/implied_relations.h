#pragma once

#include "model/QEBQZElement.h"
#include "solver/QEBQZConstraint.h"

#include <unordered_set>

namespace sketch_solver {

/// Answers whether chains of constraints imply one between two elements. A search of all pairs asks about one
/// element with each of the others, so all that the last one leads to is remembered.
class implied_relations {
public:
    bool relate(const QEBQZElementH &from, const QEBQZElementH &to, QEB2DCstType type);

private:
    void walk(const QEBQZElement &from, QEB2DCstType type);

    const QEBQZElement *from_ = nullptr;
    QEB2DCstType type_{};
    /// More links only add to what can be reached.
    unsigned long links_removed_ = 0;
    std::unordered_set<const QEBQZElement *> reached_;
};

} // namespace sketch_solver
