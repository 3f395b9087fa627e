#pragma once

#include "engine/rules/shared_distances/contact_facts.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>

namespace sketch_solver {

/// Names that a length may have. Lengths of one name are equal.
enum length_kind : int {
    BETWEEN_CENTRES, ///< two centre labels; a point is its own centre
    CENTRE_TO_LINE,
    BETWEEN_LINES,
    BETWEEN_RIMS,
    LENGTH_OF_RADIUS,
    LENGTH_OF_DIAMETER,
    WIDTH_OF_RING,
    SIDE_OF_PARALLELOGRAM,
    DIAGONAL_OF_RECTANGLE,
    CENTRES_ALONG_DIRECTION,
    CENTRES_OF_FILLETS,
    CHORD_BETWEEN_DIAMETERS,
    CHORD_FROM_DIAMETER,
    CHORD_CLOSING_SEMICIRCLE,
    CHORD_BELOW_TANGENT,
    STEPS_OF_ROW,
    IMAGE_IN_PATTERN,
};

/// The kind, and the labels, sides and steps that say which length of that kind is meant.
using length_name = std::array<std::int64_t, 7>;

/// A length of the figure, and the class of the shared distance as which it was met; 0 when it was not.
struct length {
    int id;
    int value_class = 0;
};

struct equality {
    length one, other;
};

/// A shared distance that was enabled when the lengths were gathered. The ends stand for their groups.
struct stated_distance {
    d_node *connection;
    g_node *first, *second;
    length measure;
    /// Through both ends; null unless these are points with a line in common.
    g_node *line;

    bool joins_points() const { return first->is_point() && second->is_point(); }
    g_node &other_end(const g_node &end) const { return first->same_set(end) ? *second : *first; }
};

/// Which lengths of a partition the figure makes equal, whatever the classes say.
///
/// Comparing each shared distance with each other one would cost the square of the sketch. So each gets all
/// the names that the figure has for it (the gap of these two parallels, the radius of these equal circles
/// ...), and lengths that share a name fall into one *group*.
class equal_lengths {
public:
    enum naming_scope { PARALLELS_ONLY, ALL_FIGURES };

    equal_lengths(const graph_contents &graph, const contact_facts &known, naming_scope naming);

    const contact_facts &facts;
    const naming_scope scope;

    const std::vector<stated_distance> &distances() const { return distances_; }
    /// None when they are very many.
    std::span<const stated_distance *const> distances_at(const g_node &geometry) const;
    /// Null when there is none.
    const stated_distance *distance_between(const g_node &first, const g_node &second) const;

    // Naming

    int named(const length_name &name);
    /// Between two lines, centres or one of each: a circle stands for its centre.
    int between(const g_node &first, const g_node &second) { return named(name_between(first, second)); }
    /// What a DISTANCE between the two measures.
    int between_rims(const g_node &first, const g_node &second) {
        return named(name_of_distance(first, second));
    }
    /// A length that only fixed geometry has a say in.
    int of_fixed_value(double value);
    void equate(int one, int other);
    /// True the first time that it is asked for a length.
    bool needs_names(int id) { return !std::exchange(records_[id].has_names, true); }
    bool is_stated(int id) const { return records_[id].stated != nullptr; }
    int group_of(int id);

    // Pruning

    /// Classes and groups are two ways of being equal. Retires each distance that closes a cycle of these.
    void prune_implied_distances();

    // After that, for the figures whose lengths are equal only because others are.

    /// The same number for lengths that are equal by their group, or by the class of a distance in it.
    int value_id(length measure);
    /// Retires a distance that says that the two are equal, provided that the `reasons` hold without it.
    bool prune_equality(equality implied, std::span<const equality> reasons);
    bool prune_equality(equality implied, std::initializer_list<equality> reasons) {
        return prune_equality(implied, std::span(reasons.begin(), reasons.size()));
    }
    bool are_equal(equality lengths) { return holds_without(lengths, nullptr); }

private:
    struct record {
        int parent;
        bool has_names = false;
        const stated_distance *stated = nullptr;
        /// Of a group: the distance that stays first.
        d_node *carrier = nullptr;
    };
    struct name_hash {
        std::size_t operator()(const length_name &name) const;
    };

    static length_name name_between(const g_node &first, const g_node &second);
    static length_name name_of_distance(const g_node &first, const g_node &second);
    d_node *carrier_of(length measure);
    bool holds_without(equality lengths, const d_node *going);

    std::vector<stated_distance> distances_;
    std::unordered_map<int, small_array<const stated_distance *, 4>> distances_at_;
    std::unordered_map<length_name, int, name_hash> ids_;
    std::map<double, int> fixed_values_;
    std::vector<record> records_;
    /// By group and class.
    std::map<std::pair<int, int>, d_node *> carriers_;
};

/// Findings that repeat each other when their keys are equal.
template <std::size_t KeySize, class Finding>
class findings_by_key {
public:
    void add(std::array<int, KeySize> key, Finding finding) { entries_.emplace_back(key, finding); }

    /// Calls `compare` with each finding and one, then another, of its predecessors with the same key, until
    /// it answers true. Only the first and the nearest are offered, which keeps the cost linear.
    template <class Compare>
    void for_each_repetition(Compare compare) {
        constexpr std::size_t nearest = 3;
        std::ranges::stable_sort(entries_, {}, &entry::first);
        for (std::size_t first = 0, next = 1; next < entries_.size(); ++next) {
            if (entries_[next].first != entries_[first].first) {
                first = next;
                continue;
            }
            bool is_done = compare(entries_[first].second, entries_[next].second);
            for (std::size_t i = next - 1; !is_done && i > first && next - i <= nearest; --i)
                is_done = compare(entries_[i].second, entries_[next].second);
        }
    }

private:
    using entry = std::pair<std::array<int, KeySize>, Finding>;
    std::vector<entry> entries_;
};

} // namespace sketch_solver
