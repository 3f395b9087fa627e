#pragma once

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <initializer_list>
#include <memory>
#include <type_traits>

namespace sketch_solver {

/// A growable array of plain values that keeps up to `InlineCount` of them inside the object, so that the
/// short arrays of a hot path never allocate. Growing beyond the capacity moves the elements.
template <class T, int InlineCount = 10>
class small_array {
    static_assert(std::is_trivially_copyable_v<T> && InlineCount > 0);

public:
    using value_type = T;

    small_array() {} // Leaves the inline storage untouched, which `= default` would zero under `{}`.
    /// `count` value-initialised elements.
    explicit small_array(int count) { resize(count); }
    small_array(std::initializer_list<T> values) { assign(values.begin(), static_cast<int>(values.size())); }
    small_array(const small_array &other) { assign(other.data_, other.count_); }
    small_array(small_array &&other) noexcept { take(other); }
    ~small_array() { release(); }

    small_array &operator=(const small_array &other) {
        if (this != &other)
            assign(other.data_, other.count_);
        return *this;
    }
    small_array &operator=(small_array &&other) noexcept {
        if (this != &other) {
            release();
            take(other);
        }
        return *this;
    }

    int size() const { return count_; }
    bool empty() const { return count_ == 0; }

    T *data() { return data_; }
    const T *data() const { return data_; }
    T *begin() { return data_; }
    const T *begin() const { return data_; }
    T *end() { return data_ + count_; }
    const T *end() const { return data_ + count_; }

    T &operator[](int index) {
        assert(index >= 0 && index < count_);
        return data_[index];
    }
    const T &operator[](int index) const {
        assert(index >= 0 && index < count_);
        return data_[index];
    }
    T &front() { return (*this)[0]; }
    const T &front() const { return (*this)[0]; }
    T &back() { return (*this)[count_ - 1]; }
    const T &back() const { return (*this)[count_ - 1]; }

    /// A linear search.
    bool contains(const T &value) const { return std::find(begin(), end(), value) != end(); }

    void push_back(T value) {
        if (count_ == capacity_)
            reserve(2 * capacity_);
        std::construct_at(data_ + count_++, value);
    }
    void pop_back() {
        assert(count_ > 0);
        --count_;
    }
    /// Takes out one element and keeps the order of the rest.
    void erase(T *position) {
        std::copy(position + 1, end(), position);
        --count_;
    }
    void clear() { count_ = 0; }
    void fill(T value) { std::fill(begin(), end(), value); }

    /// Keeps the first elements and value-initialises new ones. The storage never shrinks.
    void resize(int count) {
        reserve(count);
        if (count > count_)
            std::uninitialized_value_construct(data_ + count_, data_ + count);
        count_ = std::max(count, 0);
    }
    void reserve(int capacity) {
        if (capacity <= capacity_)
            return;
        T *grown = std::allocator<T>().allocate(static_cast<std::size_t>(capacity));
        std::uninitialized_copy_n(data_, count_, grown);
        release();
        data_ = grown;
        capacity_ = capacity;
    }

private:
    T *inline_data() { return reinterpret_cast<T *>(storage_); }

    void assign(const T *values, int count) {
        clear();
        reserve(count);
        std::uninitialized_copy_n(values, count, data_);
        count_ = count;
    }
    void release() {
        if (capacity_ > InlineCount)
            std::allocator<T>().deallocate(data_, static_cast<std::size_t>(capacity_));
    }
    void take(small_array &other) {
        count_ = other.count_;
        capacity_ = other.capacity_;
        if (capacity_ > InlineCount) {
            data_ = other.data_;
        } else {
            data_ = inline_data();
            std::uninitialized_copy_n(other.data_, count_, data_);
        }
        other.data_ = other.inline_data();
        other.count_ = 0;
        other.capacity_ = InlineCount;
    }

    T *data_ = inline_data();
    int count_ = 0;
    int capacity_ = InlineCount;
    alignas(T) std::byte storage_[InlineCount * sizeof(T)];
};

} // namespace sketch_solver
