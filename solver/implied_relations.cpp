/*
 * Finds out whether a chain of constraints joins two elements, by collecting everything that can
 * be reached from the first. `relate` answers from the collected set while it can, and has `walk`
 * collect anew when it cannot.
 */
#include "solver/implied_relations.h"

#include "solver/QEBQZConstraintIterator.h"

#include <vector>

namespace sketch_solver {
namespace {

/// Whether a constraint of type `present` can be one step of a chain that implies `wanted`.
bool passes_on(QEB2DCstType present, QEB2DCstType wanted) {
    using enum QEB2DCstType;
    const auto is_directional = [](QEB2DCstType type) {
        return type == Parallelism || type == Perpendicularity;
    };
    // Directions pass through parallel and perpendicular steps alike, and through distances and
    // coincidences. Other types pass only through their own kind, so concentricity follows from
    // concentricities alone.
    return present == wanted || (is_directional(wanted) &&
                                 (is_directional(present) || present == Distance || present == Coincidence));
}

} // namespace

bool implied_relations::relate(const QEBQZElementH &from, const QEBQZElementH &to, QEB2DCstType type) {
    if (from.IsNull() || to.IsNull())
        return false;
    const bool is_known =
        from_ == from.Get() && type_ == type && links_removed_ == QEBQZElement::_LinksRemoved();
    // A remembered yes holds until some link is removed. A remembered no may be outdated by a new
    // link, so it costs another walk.
    if (!is_known || !reached_.contains(to.Get()))
        walk(*from.Get(), type);
    return reached_.contains(to.Get());
}

void implied_relations::walk(const QEBQZElement &from, QEB2DCstType type) {
    from_ = &from;
    type_ = type;
    links_removed_ = QEBQZElement::_LinksRemoved();
    reached_ = {&from};
    std::vector<const QEBQZElement *> in_order{&from};
    // By index, since the list grows during the loop and iterators into it would not survive that.
    for (std::size_t next = 0; next < in_order.size(); ++next)
        for (QEBQZConstraintIterator constraint(in_order[next]); constraint();) {
            if (!passes_on(constraint->GetCstType(), type))
                continue;
            for (const QEBQZElement *element : {constraint->GetElem1().Get(), constraint->GetElem2().Get()})
                if (element && reached_.insert(element).second)
                    in_order.push_back(element);
        }
}

} // namespace sketch_solver
