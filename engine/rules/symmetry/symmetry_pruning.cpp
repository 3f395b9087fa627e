#include "engine/rules/symmetry/symmetry_pruning.h"

#include "engine/graph/symmetry_queries.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/connections/relations_to_keep.h"
#include "engine/rules/symmetry/mirror_map.h"
#include "engine/rules/symmetry/symmetry_rules.h"

#include <algorithm>
#include <cstdlib>

namespace sketch_solver {

namespace {

double keep_score(const hub_node &hub) { return relation_keep_score(*hub.spokes[0]->first_end); }

/// An angle part as an equation between the angles of direction classes: first + second = 2 axis, or a right
/// angle more when it `is_turned`. One that differs from another in that alone contradicts it instead of
/// repeating it, and must be left to be found.
struct angle_part {
    int first;
    int second;
    int axis;
    bool is_turned;
    hub_node *hub;

    bool holds() const { return hub->relates_directions(); }
    angle_part reversed() const { return {second, first, axis, is_turned, hub}; }
};

class angle_part_pruning {
public:
    /// Leaves one angle part for each equation, and none for one that the labels satisfy.
    explicit angle_part_pruning(const graph_contents &graph) {
        for (const symmetry &pair : enabled_symmetries(graph))
            if (pair.has(HUB_DIRECTIONS) && pair.first.has_direction_kind(true) &&
                pair.first.direction_label != 0 && pair.second.direction_label != 0)
                keep_best_direction_symmetry(pair);
        for (const angle_part &part : parts_) {
            by_member_[part.first].push_back(part);
            by_member_[part.second].push_back(part.reversed());
        }
    }

    void run() const {
        for (const auto pass : {&angle_part_pruning::drop_second_symmetry,
                                &angle_part_pruning::drop_mirrored_symmetry_angle_parts,
                                &angle_part_pruning::drop_bisecting_angle_part})
            for (const angle_part &part : parts_)
                if (part.holds())
                    (this->*pass)(part);
    }

private:
    void keep_best_direction_symmetry(const symmetry &pair) {
        if (pair.first.same_direction_label(pair.second) && share_direction_class(pair.first, pair.axis)) {
            pair.hub.release_directions();
            return;
        }
        const label_key key = direction_key(pair.first, pair.second, pair.axis);
        const auto [entry, is_new] = index_of_.try_emplace(key, parts_.size());
        if (is_new) {
            parts_.push_back({key[0], key[1], key[2], key[3] != 0, &pair.hub});
            return;
        }
        hub_node *&best = parts_[entry->second].hub;
        (keep_score(pair.hub) > keep_score(*best) ? *std::exchange(best, &pair.hub) : pair.hub)
            .release_directions();
    }

    /// Null when there is none, or none any more.
    hub_node *find(int first, int second, int axis, bool is_turned) const {
        const auto found = index_of_.find(unordered_key(first, second, axis, is_turned));
        return found != index_of_.end() && parts_[found->second].holds() ? parts_[found->second].hub
                                                                         : nullptr;
    }

    std::span<const angle_part> of(int member) const {
        const auto found = by_member_.find(member);
        if (found == by_member_.end() || std::ssize(found->second) > mirror_map::most_mirrors)
            return {};
        return found->second;
    }

    static void drop(hub_node *implied, std::initializer_list<const hub_node *> grounds) {
        const auto stands = [&](const hub_node *each) {
            return each && each != implied && each->relates_directions();
        };
        if (implied && std::ranges::all_of(grounds, stands))
            implied->release_directions();
    }

    /// Of three directions that are each mirrored in the others, two equations give the third.
    void drop_second_symmetry(const angle_part &part) const {
        for (const bool is_turned : {false, true})
            drop(find(part.second, part.axis, part.first, is_turned != part.is_turned),
                 {part.hub, find(part.first, part.axis, part.second, is_turned)});
    }

    /// The equation between the images of its three directions in one further axis.
    void drop_mirrored_symmetry_angle_parts(const angle_part &part) const {
        for (const angle_part &axis : of(part.axis))
            for (const angle_part &first : of(part.first))
                if (first.axis == axis.axis)
                    for (const angle_part &second : of(part.second))
                        if (second.axis == axis.axis)
                            drop(find(first.second, second.second, axis.second,
                                      part.is_turned != (first.is_turned != second.is_turned)),
                                 {part.hub, axis.hub, first.hub, second.hub});
    }

    /// Each of two directions at 45 degrees halves the right angles of the other.
    void drop_bisecting_angle_part(const angle_part &part) const {
        if (part.first == part.second && part.is_turned)
            drop(find(part.axis, part.axis, part.first, true), {part.hub});
    }

    std::vector<angle_part> parts_;
    label_map<std::size_t> index_of_;
    std::unordered_map<int, std::vector<angle_part>> by_member_;
};

/// The connections that keep the radii equal stay.
void drop_centres(hub_node &hub) {
    if (hub.end_1_geometry()->folded_kind() == GRX_POINT)
        hub.retire_connections(PRUNED);
    else
        hub.release_positions();
}

bool has_one_centre_on_axis(const symmetry &pair) {
    g_node *centre = pair.first.same_position_label(pair.second) ? find_centre_point(pair.first) : nullptr;
    return centre && coincident_with(*centre, pair.axis, false);
}

} // namespace

void prune_symmetries_same_position(graph_contents &graph) {
    label_map<hub_node *> best_of;
    for (const symmetry &pair : enabled_symmetries(graph)) {
        if (!pair.has(HUB_POSITIONS) || !pair.first.has_position_kind() || pair.first.centre_label == 0)
            continue;
        hub_node *other = &pair.hub;
        if (!has_one_centre_on_axis(pair)) {
            const label_key key =
                unordered_key(pair.first.centre_label, pair.second.centre_label, pair.axis.rigid_label);
            const auto [best, is_new] = best_of.try_emplace(key, other);
            if (is_new)
                continue;
            if (keep_score(*other) > keep_score(*best->second))
                std::swap(other, best->second);
        }
        drop_centres(*other);
    }
}

void prune_symmetry(graph_contents &graph) {
    angle_part_pruning(graph).run();
    const mirror_map mirrors(graph);
    prune_double_symmetries_pass(mirrors);
    prune_double_symmetry_pass(mirrors);
    prune_symmetry_triangles_pass(mirrors);
}

} // namespace sketch_solver
