#pragma once

#include <cstddef>
#include <cstring>
#include <type_traits>
#include <vector>

namespace sketch_solver {

/// Remembers variables of any plain type by their address, to give them back the values that they had. They
/// must stay where they are until then.
class saved_values {
public:
    template <class Value>
    void keep(Value &variable) {
        static_assert(std::is_trivially_copyable_v<Value> && !std::is_const_v<Value>);
        const auto *first = reinterpret_cast<const std::byte *>(&variable);
        places.push_back({&variable, sizeof variable});
        bytes.insert(bytes.end(), first, first + sizeof variable);
    }

    void restore() const {
        const std::byte *next = bytes.data();
        for (const auto [address, size] : places) {
            std::memcpy(address, next, size);
            next += size;
        }
    }

    /// Forgets the variables and keeps the storage.
    void clear() {
        places.clear();
        bytes.clear();
    }

private:
    struct place {
        void *address;
        std::size_t size;
    };

    std::vector<place> places;
    std::vector<std::byte> bytes;
};

} // namespace sketch_solver
