/*
 * Hands one class of like geometries to a callback of the application, as two parallel arrays: the
 * handles and the application's own geometry pointers.
 */
#include "engine/autodim/class_report.h"

#include "engine/graph/values/dimension_item.h"
#include "engine/interface/dimension_system_impl.h"
#include "engine/nodes/g_node/g_node.h"

namespace sketch_solver {

void report_class(dimension_system_impl &instance, const frustum::class_dispatcher &entry,
                  dimension_type_code type, std::span<g_node *const> members) {
    std::vector<g_node *> handles;
    std::vector<void *> applications;
    for (g_node *member : members) {
        handles.push_back(handle_of_geometry(member));
        applications.push_back(member->application_geometry());
    }
    // Stays in force until the function returns, so it also covers calls that the application
    // makes from inside the callback.
    const scoped_value proposing(instance.doing, dimension_system_impl::activity::proposing);
    entry(deduced_type(type), static_cast<int>(members.size()), handles.data(), applications.data());
}

} // namespace sketch_solver
