#pragma once

#include "host/errors.h"

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <utility>
#include <vector>

/// An ordered list whose positions count from 1. A position that it does not have raises a `QEBError`.
template <class Entry>
class QEBCollection {
public:
    QEBCollection() = default;
    /// An empty list with room for `capacity` entries.
    explicit QEBCollection(int capacity) {
        _entries.reserve(static_cast<std::size_t>(std::max(capacity, 0)));
    }
    QEBCollection(std::initializer_list<Entry> entries) : _entries(entries) {}

    int Size() const { return static_cast<int>(_entries.size()); }
    Entry &operator[](int position) { return begin()[Offset(position, Size())]; }
    const Entry &operator[](int position) const { return begin()[Offset(position, Size())]; }

    /// The position of the first entry equal to `entry`; 0 when there is none.
    int Locate(const Entry &entry) const {
        const auto found = std::find(begin(), end(), entry);
        return found == end() ? 0 : static_cast<int>(found - begin()) + 1;
    }

    void Append(Entry entry) { _entries.push_back(std::move(entry)); }
    /// The new entry gets `position`, which may be one past the last.
    void InsertAt(int position, Entry entry) {
        _entries.insert(begin() + Offset(position, Size() + 1), std::move(entry));
    }
    void RemovePosition(int position) { _entries.erase(begin() + Offset(position, Size())); }
    void RemoveAll() { _entries.clear(); }

    /// `compare` answers a negative number when its first argument belongs before its second.
    template <class Compare>
    void QuickSort(Compare compare) {
        std::sort(begin(), end(),
                  [&](const Entry &left, const Entry &right) { return compare(left, right) < 0; });
    }

    auto begin() { return _entries.begin(); }
    auto end() { return _entries.end(); }
    auto begin() const { return _entries.begin(); }
    auto end() const { return _entries.end(); }

private:
    static int Offset(int position, int last) {
        if (position < 1 || position > last)
            throw QEBError("no such position in the list");
        return position - 1;
    }

    std::vector<Entry> _entries;
};

using QEBRawColldouble = QEBCollection<double>;
using QEBRawCollint = QEBCollection<int>;
using QEBRawCollPV = QEBCollection<void *>;
