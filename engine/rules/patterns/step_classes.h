#pragma once

#include <cstdint>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

namespace sketch_solver {

/// Things that are known to lie some steps from each other. A thing is named by a label within a family,
/// such as a pattern; `Offset` has a zero, `+` and `-`.
template <class Offset>
class step_classes {
public:
    struct name {
        int family;
        int label;
    };
    struct place {
        int root; ///< equal within a class, and below `size`
        Offset offset;
    };

    int size() const { return static_cast<int>(members_.size()); }

    /// None for a name that has never been joined.
    std::optional<place> find(name wanted) const {
        const auto found = indices_.find(key_of(wanted));
        return found == indices_.end() ? std::nullopt : std::optional(place_at(found->second));
    }

    /// States that `to` lies `steps` from `from`. When they are in one class already nothing changes, and the
    /// answer is by how much the new way is longer than the known one.
    std::optional<Offset> join(name from, name to, const Offset &steps) {
        const place start = place_at(enter(from)), end = place_at(enter(to));
        const Offset surplus = start.offset + steps - end.offset;
        if (start.root == end.root)
            return surplus;
        if (members_[start.root].count >= members_[end.root].count)
            attach(end.root, start.root, surplus);
        else
            attach(start.root, end.root, Offset{} - surplus);
        return std::nullopt;
    }

private:
    /// The smaller class goes under the larger, so no way to a root is longer than the logarithm of the size.
    struct member {
        int parent;
        int count = 1;
        Offset from_parent{};
    };

    static std::uint64_t key_of(name of) {
        return static_cast<std::uint64_t>(of.family) << 32 | static_cast<std::uint32_t>(of.label);
    }

    int enter(name added) {
        const auto [entry, is_new] = indices_.try_emplace(key_of(added), size());
        if (is_new)
            members_.push_back({entry->second});
        return entry->second;
    }

    place place_at(int index) const {
        place found{index, {}};
        for (; members_[found.root].parent != found.root; found.root = members_[found.root].parent)
            found.offset = found.offset + members_[found.root].from_parent;
        return found;
    }

    void attach(int root, int parent, const Offset &from_parent) {
        members_[root].parent = parent;
        members_[root].from_parent = from_parent;
        members_[parent].count += members_[root].count;
    }

    std::unordered_map<std::uint64_t, int> indices_;
    std::vector<member> members_;
};

} // namespace sketch_solver
