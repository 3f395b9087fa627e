#pragma once

#include "engine/base/small_array.h"

#include <iterator>

namespace sketch_solver {

/// The work list of graph walks: a stack of non-null `T *` that does not allocate while it is shallow. A
/// plain loop over it runs from the bottom, in the order of pushing; `top_down` runs in the order of popping.
template <class T>
class ptr_stack {
public:
    struct reversed {
        std::reverse_iterator<T *const *> top, bottom;
        auto begin() const { return top; }
        auto end() const { return bottom; }
    };

    void push(T *entry) { entries_.push_back(entry); }
    /// Takes the top entry off; null when the stack is empty.
    T *pop() {
        T *entry = top();
        if (entry)
            entries_.pop_back();
        return entry;
    }
    T *top() const { return get(0); }
    /// The entry `depth` places below the top; null when there is none.
    T *get(int depth) const { return depth >= 0 && depth < size() ? entries_[size() - 1 - depth] : nullptr; }
    /// The entry `index` places above the bottom. Unlike an iterator, an index survives a `push`.
    T *operator[](int index) const { return entries_[index]; }

    int size() const { return entries_.size(); }
    bool empty() const { return entries_.empty(); }
    void clear() { entries_.clear(); }
    /// A linear search.
    bool contains(const T *entry) const { return std::find(begin(), end(), entry) != end(); }

    T *const *begin() const { return entries_.begin(); }
    T *const *end() const { return entries_.end(); }
    reversed top_down() const { return {std::reverse_iterator(end()), std::reverse_iterator(begin())}; }

private:
    small_array<T *, 32> entries_;
};

} // namespace sketch_solver
