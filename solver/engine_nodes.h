#pragma once

// Between the untyped node field of an element and the handles of the engine.

#include "engine/interface/dimension_system.h"
#include "host/errors.h"
#include "solver/element_queries.h"

#include <array>
#include <source_location>
#include <tuple>

namespace sketch_solver {

/// The element's node; null when it has none or only wants one.
template <class Node>
Node *node_of(const QEBQZElement &element) {
    return element.HasNode() ? static_cast<Node *>(element.GetNode()) : nullptr;
}

/// The set with which the engine moves the geometry; null when there is none.
inline g_node *set_of(const dimension_system &engine, const QEBQZElement &geometry) {
    g_node *set = nullptr;
    if (geometry.HasNode())
        engine.get_s_of_g(node_of<g_node>(geometry), &set, nullptr);
    return set;
}

/// The node of a geometry, which is made first if it is wanted. Null for a geometry that is null or erased.
inline g_node *updated_node_of(const QEBQZObjectH &geometry, dimension_system *engine) {
    if (!is_live(geometry))
        return nullptr;
    QEBQZElement &element = as<QEBQZElement>(geometry);
    element.UpdateNode(engine);
    return node_of<g_node>(element);
}

/// The node field of a constraint on `geometries`, whose own nodes are made first and handed to `add`.
/// Null when one of them takes no part in the solve; `NODE_WANTED` when the engine refuses one of them or the
/// constraint.
template <class Add, class... Handles>
void *node_over(dimension_system *engine, Add add, const Handles &...geometries) {
    const std::array nodes{updated_node_of(geometries, engine)...};
    if (!engine || !((is_live(geometries) && geometries->GetNode()) && ...))
        return nullptr;
    void *node = (geometries->HasNode() && ...) ? std::apply(add, nodes) : nullptr;
    return node ? node : NODE_WANTED;
}

/// The element behind an application pointer of the engine.
template <class Element = QEBQZElement>
Element *element_of(void *application) {
    return static_cast<Element *>(static_cast<QEBQZElement *>(application));
}

/// The same where the engine must name one: a null pointer is reported as a fatal error, and answered.
template <class Element>
Element *required_element(void *application, std::source_location caller = std::source_location::current()) {
    if (!application)
        QEBFatalError("AssertionFailed:0", caller.file_name(), static_cast<int>(caller.line()));
    return element_of<Element>(application);
}

inline void *application_pointer_of(QEBQZElement *element) { return element; }

} // namespace sketch_solver
