#include "engine/base/handle_table.h"

#include <cstdint>

namespace sketch_solver {

namespace {

/// Aligned like an address and never small, since applications keep flags of their own in node fields.
void *next_serial() {
    constexpr std::uintptr_t first = 0x10000;
    static std::uintptr_t serial = first;
    serial += alignof(double);
    if (serial < first)
        serial = first;
    return reinterpret_cast<void *>(serial);
}

} // namespace

void *handle_table::issue(void *node, node_type type) {
    if (!node)
        return nullptr;
    void *&handle = handles_[node];
    while (!handle) {
        // A serial can only be taken after the counter of a 32-bit process has come round.
        void *serial = next_serial();
        if (nodes_.try_emplace(serial, entry{node, type}).second)
            handle = serial;
    }
    return handle;
}

void *handle_table::node_of(const void *handle, node_type type) const {
    const auto found = nodes_.find(handle);
    return found != nodes_.end() && found->second.type == type ? found->second.node : nullptr;
}

void *handle_table::handle_of(const void *node) const {
    const auto found = handles_.find(node);
    return found == handles_.end() ? nullptr : found->second;
}

void handle_table::withdraw(const void *node) {
    if (const auto entry = handles_.extract(node))
        nodes_.erase(entry.mapped());
}

} // namespace sketch_solver
