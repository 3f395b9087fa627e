#pragma once

#include "engine/base/callback_dispatch.h"

#include <span>

namespace sketch_solver {

class dimension_system_impl;

/// What the application calls the relation: identical geometries are coincident to it.
constexpr dimension_type_code deduced_type(dimension_type_code type) {
    return type == GRX_IDENTICAL ? GRX_COINCIDENT : type;
}

/// The relations that hold between any two of a class, and so are reported class by class.
constexpr bool forms_classes(dimension_type_code type) {
    return type == GRX_IDENTICAL || type == GRX_PARALLEL || type == GRX_CONCENTRIC ||
           type == GRX_EQUAL_RADIUS;
}

/// Tells the application through `entry` that `members` are alike. It may add dimensions meanwhile.
void report_class(dimension_system_impl &instance, const frustum::class_dispatcher &entry,
                  dimension_type_code type, std::span<g_node *const> members);

} // namespace sketch_solver
