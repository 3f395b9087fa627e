// Symmetries that close a ring, and lines that are mirrored in each other.

#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/fixed_geometry/anchored_lines.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <cstdint>
#include <cstdlib>
#include <optional>

namespace sketch_solver {

namespace {

// ---- Rings ----

/// Looks for another way from one member of a symmetry to the other, whose reflections add up to its own.
class ring_search {
public:
    ring_search(const mirror_map &mirrors, const symmetry &closing) : mirrors_(mirrors), closing_(closing) {}

    bool is_implied() {
        axes_.push_back(&closing_.axis);
        return chain_search(closing_.first);
    }

private:
    static constexpr int longest_ring = 8;
    using axis_list = small_array<g_node *, longest_ring>;

    bool chain_search(const g_node &geometry) {
        if (share_place(geometry, closing_.second))
            return cancel_out(axes_);
        if (axes_.size() == longest_ring)
            return false;
        for (const symmetry &next : mirrors_.at_place_of(geometry)) {
            if (&next.hub == &closing_.hub || chain_.contains(&next.hub) || --steps_left_ < 0)
                continue;
            chain_.push_back(&next.hub);
            axes_.push_back(&next.axis);
            if (chain_search(next.second))
                return true;
            axes_.pop_back();
            chain_.pop_back();
        }
        return false;
    }

    /// A reflection may change places with the next if its axis is mirrored in that one, and two in one axis
    /// undo each other.
    bool cancel_out(const axis_list &axes) const {
        if (axes.size() % 2 != 0)
            return false;
        for (int from = 0; from < axes.size(); ++from) {
            g_node *moved = axes[from];
            for (int to = from + 1; moved && to < axes.size(); ++to) {
                if (moved->same_set(*axes[to])) {
                    axis_list rest = axes;
                    rest.erase(rest.begin() + to);
                    rest.erase(rest.begin() + from);
                    return cancel_out(rest);
                }
                const mirror_image image = mirrors_.image_of(*moved, *axes[to]);
                moved = image.reason && image.reason->hub_of() == &closing_.hub ? nullptr : image.node;
            }
        }
        return axes.empty();
    }

    const mirror_map &mirrors_;
    const symmetry &closing_;
    axis_list axes_;
    small_array<const hub_node *, longest_ring> chain_;
    int steps_left_ = 200;
};

/// Centres that are images in parallel axes lie level, so around a ring the last symmetry says that again.
/// Midpoints along one line close such rings.
void prune_parallel_symmetry_cycles(const graph_contents &graph) {
    // Each centre leads, for each direction of axes, to another that lies level with it.
    label_map<int> level_with;
    const auto root_of = [&](int label, int axis_direction) {
        small_array<int *, 8> way;
        for (auto next = level_with.end();
             (next = level_with.find({label, axis_direction})) != level_with.end(); label = next->second)
            way.push_back(&next->second);
        for (int *step : way)
            *step = label;
        return label;
    };
    const auto join = [&](int one, int other, int axis_direction) {
        one = root_of(one, axis_direction);
        other = root_of(other, axis_direction);
        return one != other && level_with.emplace(label_key{one, axis_direction}, other).second;
    };
    const std::vector<symmetry> pairs = enabled_symmetries(graph);
    for (const bool is_internal : {false, true})
        for (const auto &[first, second, axis, hub] : pairs) {
            if (!first.is_point_or_circle() || hub.code != HUB_POSITIONS_AND_DIRECTIONS ||
                hub.owner_d_node()->is_internal() != is_internal || share_place(first, second))
                continue;
            if (!join(first.centre_label, second.centre_label, axis.direction_label))
                hub.release_directions();
        }
}

// ---- Evenly spaced lines ----

/// Lines that reflections in each other generate from one symmetry are parallel or meet in one point, and
/// their distances or angles are multiples of one step. So each gets a place on a line of numbers, on which
/// an axis at a mirrors x onto 2a - x.
class line_lattice {
public:
    using place = std::int64_t;

    /// A symmetry among its lines. Either it has given its second member a place, or it closes the lattice
    /// and `misses` the place that the member has by so much.
    struct relation {
        symmetry pair;
        bool is_closing;
        place misses;
    };

    /// Takes the symmetries that have `parts`, and enters them in `taken`.
    line_lattice(const mirror_map &mirrors, const symmetry &start, hub_code parts,
                 visited_set<hub_node> &taken)
        : mirrors_(mirrors), parts_(parts) {
        used_.insert(&start.hub);
        put(start.first, -1);
        put(start.axis, 1);
        put(start.second, 3);
        for (std::size_t next = 0; next < ready_.size(); ++next)
            take(symmetry(ready_[next]));
        for (hub_node *hub : used_)
            taken.insert(hub);
    }

    /// Each rests on the start and on those before it that do not close.
    const std::vector<relation> &relations() const { return relations_; }
    place place_of(const g_node &line) const { return places_.at(line.rigid_label); }

private:
    void put(const g_node &line, place at) {
        places_.emplace(line.rigid_label, at);
        // From the members, since an axis may have thousands of symmetries that lead nowhere.
        for (const symmetry &pair : mirrors_.of(line, parts_))
            (places_.contains(pair.axis.rigid_label) ? ready_ : lacking_axis_[pair.axis.rigid_label])
                .push_back(pair);
        if (const auto waiting = lacking_axis_.extract(line.rigid_label))
            for (const symmetry &pair : waiting.mapped())
                ready_.push_back(pair);
    }

    void take(const symmetry &pair) {
        constexpr place farthest = place{1} << 40;
        const place expected = 2 * place_of(pair.axis) - place_of(pair.first);
        if (std::abs(expected) > farthest || !used_.insert(&pair.hub))
            return;
        const bool is_closing = places_.contains(pair.second.rigid_label);
        if (!is_closing)
            put(pair.second, expected);
        relations_.push_back({pair, is_closing, std::abs(expected - place_of(pair.second))});
    }

    const mirror_map &mirrors_;
    hub_code parts_;
    std::unordered_map<int, place> places_; ///< by rigid label
    std::vector<symmetry> ready_;
    std::unordered_map<int, std::vector<symmetry>> lacking_axis_;
    std::vector<relation> relations_;
    visited_set<hub_node> used_;
};

/// Calls `prune` with the start and the lattice, for each lattice that is not part of an earlier one.
template <class Prune>
void for_each_lattice(graph_contents &graph, hub_code parts, Prune prune) {
    const mirror_map mirrors(graph);
    visited_set<hub_node> taken;
    for (const symmetry &start : enabled_symmetries(graph)) {
        const auto &[first, second, axis, hub] = start;
        if (!first.is_line() || !start.has(parts) || taken.contains(&hub) || first.same_set(second) ||
            first.same_set(axis) || second.same_set(axis))
            continue;
        if (mirrors.is_mirrored(axis) ||
            mirrors.of(first, parts).size() + mirrors.of(second, parts).size() > 2)
            prune(start, line_lattice(mirrors, start, parts, taken));
    }
}

void prune_lattice_duplicates(const symmetry &start, const line_lattice &lattice) {
    line_lattice::place half_turn = 0;
    for (const auto &[pair, is_closing, misses] : lattice.relations()) {
        if (!is_closing)
            continue;
        if (misses == 0 || (half_turn != 0 && misses % half_turn == 0)) {
            pair.hub.retire_connections(PRUNED);
        } else if (!start.first.same_direction_label(start.axis)) {
            // The lines have come round. That tells the angle between them; that they meet is known.
            half_turn = half_turn == 0 ? misses : half_turn;
            pair.hub.release_positions();
        }
    }
}

void drop_perpendicular_lattice_angles(const symmetry &start, const line_lattice &lattice) {
    line_lattice::place right_angle = 0;
    std::unordered_map<int, line_lattice::place> by_direction;
    const auto repeats_right_angle = [&](const g_node &line) {
        by_direction.emplace(line.direction_label, lattice.place_of(line));
        const auto across = by_direction.find(-line.direction_label);
        const line_lattice::place apart =
            across != by_direction.end() ? std::abs(across->second - lattice.place_of(line)) : 0;
        if (right_angle != 0)
            return apart == right_angle;
        right_angle = apart;
        return false;
    };
    for (const g_node *line : {&start.first, &start.axis, &start.second})
        repeats_right_angle(*line);
    for (const auto &[pair, is_closing, misses] : lattice.relations())
        if (!is_closing && repeats_right_angle(pair.second))
            pair.hub.release_directions();
    for (const auto &[pair, is_closing, misses] : lattice.relations())
        if (is_closing && (misses == 0 || (right_angle != 0 && misses % (2 * right_angle) == 0)))
            pair.hub.release_directions();
}

} // namespace

void prune_symmetry_rings(graph_contents &graph) {
    // Around a ring of parallel lines only angle parts follow, and `prune_symmetry_parts` drops all of those.
    const mirror_map mirrors(graph);
    mirrors.for_each([&](const symmetry &closing) {
        return closing.hub.owner_d_node()->is_internal() && closing.first.is_basic_kind() &&
               !share_place(closing.first, closing.second) && ring_search(mirrors, closing).is_implied() &&
               closing.hub.retire_connections(PRUNED);
    });
    prune_parallel_symmetry_cycles(graph);
}

void prune_lattice_symmetries(graph_contents &graph) {
    for_each_lattice(graph, HUB_POSITIONS_AND_DIRECTIONS, prune_lattice_duplicates);
}

void prune_lattice_angles(graph_contents &graph) {
    for_each_lattice(graph, HUB_DIRECTIONS, drop_perpendicular_lattice_angles);
}

} // namespace sketch_solver
