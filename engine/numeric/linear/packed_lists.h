#pragma once

#include <algorithm>
#include <span>
#include <vector>

namespace sketch_solver {

/// Many short lists in one block of memory, which is kept when they are emptied. A list that outgrows its
/// room moves to the end of the block, so whatever makes a list longer invalidates the spans of all.
template <class Element>
class packed_lists {
public:
    /// Leaves `count` empty lists.
    void reset(int count) {
        places.assign(static_cast<std::size_t>(count), {});
        block.reserve(2 * least_room * places.size() + growth_step);
        used = 0;
    }

    int count() const { return static_cast<int>(places.size()); }
    int length(int list) const { return places[list].length; }
    std::span<Element> operator[](int list) { return {block.data() + places[list].start, size_of(list)}; }
    std::span<const Element> operator[](int list) const {
        return {block.data() + places[list].start, size_of(list)};
    }

    Element &append(int list, Element added) {
        reserve(list, places[list].length + 1);
        return block[places[list].start + places[list].length++] = added;
    }

    /// Elements that this adds have no particular value.
    void resize(int list, int length) {
        reserve(list, length);
        places[list].length = length;
    }

    void reserve(int list, int length) {
        if (length > places[list].room)
            relocate(places[list], std::max({length, 2 * places[list].room, least_room}));
    }

private:
    struct place {
        std::size_t start = 0;
        int length = 0;
        int room = 0;
    };

    static constexpr int least_room = 8;
    /// Small, because memory that is reserved costs nothing until it is touched.
    static constexpr std::size_t growth_step = 128;

    std::size_t size_of(int list) const { return static_cast<std::size_t>(places[list].length); }

    void relocate(place &moved, int room) {
        if (block.size() < used + room)
            block.resize(used + room + growth_step);
        std::copy_n(block.data() + moved.start, moved.length, block.data() + used);
        moved.start = used;
        moved.room = room;
        used += room;
    }

    std::vector<place> places;
    std::vector<Element> block;
    std::size_t used = 0;
};

} // namespace sketch_solver
