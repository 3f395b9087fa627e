#pragma once

#include "model/QEBQZGeometry.h"

#include <span>
#include <vector>

// How a curve that is computed from other geometry holds on to that. Erasing a dependence erases its parent
// too, unless the parent is kept.

namespace sketch_solver {

/// Alive, in a work set and a model that are alive.
bool is_in_open_model(const QEBQZElement &curve);

/// The parents of the dependences of `curve`, oldest first.
std::vector<QEBQZGeometryH> tied_parents(const QEBQZGeometry &curve);
/// Whether `parent` is alive, of the same model, and not itself computed from `curve`.
bool may_depend_on(const QEBQZGeometry &curve, const QEBQZGeometryH &parent);

/// Both do nothing for a parent that is null or erased. A parent that is untied stays in the sketch. A curve
/// whose host does not let it be tied gives up the parent.
void tie_parent(QEBQZGeometry &curve, const QEBQZGeometryH &parent);
void untie_parent(const QEBQZGeometry &curve, const QEBQZGeometryH &parent);

/// For `GetParents`: appends `parent` if there is one, but with `deep` the parents of a procedural one.
void append_parent(QEBListValQEBQZGeometryH &list, const QEBQZGeometryH &parent, int deep);

/// While this lives, erasing a dependence leaves these parents alone. Null and repeated ones are allowed.
class kept_parents {
public:
    explicit kept_parents(std::span<const QEBQZGeometryH> parents);
    kept_parents(const kept_parents &) = delete;
    kept_parents &operator=(const kept_parents &) = delete;
    ~kept_parents();

private:
    /// Those that were not kept before.
    std::vector<QEBQZGeometryH> marked_;
};

/// While this lives the curve is out of the solver, which then makes its node anew with its new parents. It
/// also keeps the curve in memory.
class out_of_solver {
public:
    explicit out_of_solver(const QEBQZGeometry &curve);
    out_of_solver(const out_of_solver &) = delete;
    out_of_solver &operator=(const out_of_solver &) = delete;
    ~out_of_solver();

private:
    QEBQZGeometryH curve_;
};

} // namespace sketch_solver
