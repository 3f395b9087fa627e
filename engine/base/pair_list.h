#pragma once

#include <set>
#include <utility>
#include <vector>

namespace sketch_solver {

/// Distinct ordered pairs of labels, in the order in which they were added.
class pair_list {
public:
    using entry = std::pair<int, int>;

    bool contains(int first, int second) const { return index_.contains({first, second}); }
    void add_unique(int first, int second) {
        if (index_.insert({first, second}).second)
            pairs_.emplace_back(first, second);
    }
    void clear() {
        pairs_.clear();
        index_.clear();
    }

    int size() const { return static_cast<int>(pairs_.size()); }
    bool empty() const { return pairs_.empty(); }
    auto begin() const { return pairs_.begin(); }
    auto end() const { return pairs_.end(); }

private:
    std::vector<entry> pairs_;
    std::set<entry> index_;
};

} // namespace sketch_solver
