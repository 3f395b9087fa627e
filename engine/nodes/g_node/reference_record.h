#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <ranges>
#include <unordered_map>
#include <vector>

namespace sketch_solver {

class connector;
class g_node;

/// Distinct pointers in the order of their arrival; adding and removing take constant time on average.
///
/// A removed entry leaves a hole, and the holes are closed once they are the majority. Short sets, which is
/// nearly all of them, are searched; a long one keeps an index.
template <class T>
class reference_set {
public:
    /// Null and entries that are already there are ignored.
    void add(T *entry) {
        if (!entry || slot_of(entry) != slots.size())
            return;
        slots.push_back(entry);
        if (index)
            index->emplace(entry, slots.size() - 1);
        else if (slots.size() > longest_searched)
            rebuild();
    }

    void remove(const T *entry) {
        const std::size_t slot = entry ? slot_of(entry) : slots.size();
        if (slot == slots.size())
            return;
        if (!index) {
            slots.erase(slots.begin() + static_cast<std::ptrdiff_t>(slot));
            return;
        }
        slots[slot] = nullptr;
        index->erase(entry);
        if (2 * index->size() < slots.size())
            rebuild();
    }

    bool contains(const T *entry) const { return entry && slot_of(entry) != slots.size(); }
    int size() const { return static_cast<int>(index ? index->size() : slots.size()); }
    bool empty() const { return size() == 0; }

    /// Oldest first; valid until the set changes.
    auto entries() const {
        return slots | std::views::filter([](const T *entry) { return entry != nullptr; });
    }

    /// The entries, for a loop that changes the set.
    std::vector<T *> snapshot() const {
        std::vector<T *> copy = slots;
        std::erase(copy, nullptr);
        return copy;
    }

private:
    static constexpr std::size_t longest_searched = 32;
    using slot_index = std::unordered_map<const T *, std::size_t>;

    std::size_t slot_of(const T *entry) const {
        if (!index)
            return static_cast<std::size_t>(std::ranges::find(slots, entry) - slots.begin());
        const auto found = index->find(entry);
        return found == index->end() ? slots.size() : found->second;
    }

    void rebuild() {
        std::erase(slots, nullptr);
        index.reset();
        if (slots.size() <= longest_searched)
            return;
        index = std::make_unique<slot_index>(slots.size());
        for (std::size_t slot = 0; slot < slots.size(); ++slot)
            index->emplace(slots[slot], slot);
    }

    std::vector<T *> slots; ///< has holes only while there is an index
    std::unique_ptr<slot_index> index;
};

/// What refers to a geometry node from the application's point of view, however the engine rewires its links.
struct reference_record {
    g_node *set = nullptr;
    reference_set<connector> connections;
    reference_set<g_node> dependants; ///< such as a pattern that the node defines
};

} // namespace sketch_solver
