#pragma once

namespace sketch_solver {

/// The neighbours of an object in a chain; both null while it is in none.
template <class Object>
struct chain_place {
    Object *previous = nullptr;
    Object *next = nullptr;
};

/// A doubly linked list through one `chain_place` member of its objects. It counts no references, so that
/// nothing is released recursively along it.
template <class Object>
class object_chain {
public:
    using place_member = chain_place<Object> Object::*;

    Object *first() const { return first_; }
    Object *last() const { return last_; }
    int size() const { return size_; }

    /// `object` must be in this chain or in none.
    bool holds(const Object &object, place_member place) const {
        return (object.*place).previous || first_ == &object;
    }

    void append(Object &object, place_member place) {
        (object.*place).previous = last_;
        (last_ ? (last_->*place).next : first_) = &object;
        last_ = &object;
        ++size_;
    }

    void remove(Object &object, place_member place) {
        const auto [previous, next] = object.*place;
        (previous ? (previous->*place).next : first_) = next;
        (next ? (next->*place).previous : last_) = previous;
        object.*place = {};
        --size_;
    }

private:
    Object *first_ = nullptr;
    Object *last_ = nullptr;
    int size_ = 0;
};

} // namespace sketch_solver
