#pragma once

#include <cassert>
#include <cstddef>
#include <utility>
#include <vector>

namespace sketch_solver {

/// An item that waits in a `priority_heap` with its weight.
template <class T>
struct heap_entry {
    T *item;
    double weight;
};

/// A binary heap. `Compare (a, b)` answers whether `a` may stay below `b`, so that `b` comes out first.
/// The order of solving follows the order in which equal entries come out. The standard heap leaves that
/// to the library; this one gives the same order on every platform and needs no strict weak ordering.
template <class Entry, class Compare>
class priority_heap {
public:
    explicit priority_heap(Compare compare = {}) : stays_below_(std::move(compare)) {}

    bool empty() const { return entries_.empty(); }
    int size() const { return static_cast<int>(entries_.size()); }
    const Entry &top() const { return entries_.front(); }
    void clear() { entries_.clear(); }

    void insert(Entry entry) {
        entries_.push_back(std::move(entry));
        for (std::size_t child = entries_.size() - 1; child > 0;) {
            const std::size_t parent = (child - 1) / 2;
            if (!swap_if_out_of_order(child, parent))
                break;
            child = parent;
        }
    }

    /// Takes the top entry off a heap that is not empty.
    Entry pop() {
        assert(!empty());
        std::swap(entries_.front(), entries_.back());
        Entry result = std::move(entries_.back());
        entries_.pop_back();
        for (std::size_t parent = 0, child = 1; child < entries_.size(); child = 2 * parent + 1) {
            if (child + 1 < entries_.size() && stays_below_(entries_[child], entries_[child + 1]))
                ++child;
            if (!swap_if_out_of_order(child, parent))
                break;
            parent = child;
        }
        return result;
    }

private:
    bool swap_if_out_of_order(std::size_t child, std::size_t parent) {
        if (stays_below_(entries_[child], entries_[parent]))
            return false;
        std::swap(entries_[child], entries_[parent]);
        return true;
    }

    std::vector<Entry> entries_;
    Compare stays_below_;
};

} // namespace sketch_solver
