// Rings that close sooner than their relations say: a line that is back in its own direction, or across it,
// after a few steps.

#include "engine/nodes/patterns/pattern_node.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/g_node/neighbour_searches.h"

#include <algorithm>
#include <cstdlib>
#include <map>
#include <unordered_map>

namespace sketch_solver {

namespace {

/// Keeps the fewest steps that the directions of lines show to make a full turn.
class cycle_search {
public:
    explicit cycle_search(const pattern_node &pattern) : pattern_(pattern) {
        visited_set<g_node> seen;
        for (const d_node *spoke : pattern.spokes()) {
            const std::vector<pattern_instance> family =
                pattern_spoke_walk(*spoke->hub_first_geometry(), &pattern, seen);
            if (!family.empty() && family.front().node->is_line())
                compare_directions(family);
            else if (!family.empty() && family.front().node->is_point())
                compare_lines_through(family);
        }
    }

    std::optional<step_count> length;

private:
    void compare_directions(std::vector<pattern_instance> lines) {
        std::ranges::stable_sort(lines, {}, &pattern_instance::step);
        std::unordered_map<int, step_count> last_step_of_label;
        const auto note = [&](const pattern_instance &line, int label, int shares_of_turn) {
            const auto earlier = last_step_of_label.find(label);
            if (label == 0 || earlier == last_step_of_label.end() || earlier->second == line.step)
                return;
            const step_count turn = shares_of_turn * (line.step - earlier->second);
            length = std::min(turn, length.value_or(turn));
        };
        for (const pattern_instance &line : lines) {
            note(line, line.node->direction_label, 2);
            note(line, -line.node->direction_label, 4);
            last_step_of_label[line.node->direction_label] = line.step;
        }
    }

    /// The lines that join the instances of two points are instances too, whether that is stated or not.
    void compare_lines_through(const std::vector<pattern_instance> &points) {
        std::unordered_map<step_count, g_node *> point_at;
        for (const pattern_instance &point : points)
            point_at.emplace(point.step, point.node);
        g_node &start = *points.front().node;
        for (g_node *line : coincident_with_kind(start, GRX_LINE))
            for (g_node *other : coincident_with_kind(*line, GRX_POINT))
                if (!other->same_set(start))
                    compare_directions(joining_lines(point_at, *other));
    }

    std::vector<pattern_instance> joining_lines(const std::unordered_map<step_count, g_node *> &point_at,
                                                g_node &other) const {
        std::vector<pattern_instance> lines;
        visited_set<g_node> seen;
        for (const pattern_instance &far : pattern_spoke_walk(other, &pattern_, seen))
            if (const auto near = point_at.find(far.step); near != point_at.end())
                if (g_node *join = common_coincident_line(*near->second, *far.node))
                    lines.push_back({join, far.step});
        return lines;
    }

    static std::vector<g_node *> coincident_with_kind(g_node &geometry, geometry_type_code kind) {
        ptr_stack<link_end> ends;
        collect_links_of_type(geometry, GRX_COINCIDENT, ends);
        std::vector<g_node *> found;
        for (const link_end *end : ends)
            if (end->far_node()->kind() == kind)
                found.push_back(end->far_node());
        return found;
    }

    const pattern_node &pattern_;
};

/// A chain of relations that leads forward from an instance and back to it.
struct pattern_cycle {
    struct station : pattern_instance {
        d_node *leaving_spoke;
    };
    std::vector<station> stations;
    step_count count = 0; ///< the steps all round

    /// Says the same with no more relations than a ring of `period` steps needs. Answers whether that has
    /// made instances identical.
    bool close(pattern_node &pattern, step_count period, node_list &connections) const {
        std::map<step_count, g_node *> first_at;
        for (const station &instance : stations)
            first_at.emplace(instance.step % period, instance.node);
        // Where a place of the ring has no instance, the relations that skip it must stay.
        if (period >= count || std::ssize(first_at) < period) {
            stations.front().leaving_spoke->retire(PRUNED);
            return false;
        }
        for (const station &instance : stations)
            instance.leaving_spoke->retire(PRUNED);
        for (step_count place = 1; place < period; ++place)
            static_cast<patterned_d_node *>(
                add_pattern_instance(*first_at[place - 1], *first_at[place], pattern, 1, connections)
                    ->hub_of()
                    ->owner_d_node())
                ->drop_radius_connections();
        for (const station &instance : stations)
            if (g_node &first = *first_at[instance.step % period]; !instance.node->same_set(first))
                instance.node->add_identity_link(first, connections);
        return true;
    }
};

/// Follows the relations forward from `start`, through instances that no earlier search has entered.
std::optional<pattern_cycle> find_cycle(g_node &start, const pattern_node &pattern,
                                        visited_set<g_node> &entered) {
    struct visit {
        pattern_cycle::station at;
        std::size_t from;
    };
    std::vector<visit> visits{{{{&start, 0}, nullptr}, 0}};
    for (std::size_t index = 0; index < visits.size(); ++index) {
        const pattern_instance here = visits[index].at;
        if (index > 0 && here.node->same_set(start)) {
            // So far each visit names the spoke by which it was reached.
            pattern_cycle cycle{{}, here.step};
            for (std::size_t at = index; at != 0; at = visits[at].from)
                cycle.stations.push_back({visits[visits[at].from].at, visits[at].at.leaving_spoke});
            std::ranges::reverse(cycle.stations);
            return cycle;
        }
        for (const link_end *end : here.node->links.enabled()) {
            d_node &spoke = *end->dimension();
            if (spoke.type != GRX_PATTERN_SPOKE || spoke.hub_third_geometry() != &pattern)
                continue;
            const int steps = spoke_multiplier(spoke, *here.node);
            if (steps > 0 && entered.insert(end->other_node()))
                visits.push_back({{{end->other_node(), here.step + steps}, &spoke}, index});
        }
    }
    return std::nullopt;
}

std::vector<pattern_cycle> collect_records(const pattern_node &pattern) {
    std::vector<g_node *> starts;
    for (const d_node *spoke : pattern.spokes())
        starts.push_back(spoke->hub_first_geometry());
    std::ranges::stable_sort(starts,
                             [](const g_node *a, const g_node *b) { return a->sort_key() < b->sort_key(); });

    std::vector<pattern_cycle> cycles;
    visited_set<g_node> entered;
    // An original stands here once for each image that is tied to it.
    const g_node *exhausted = nullptr;
    for (g_node *start : starts) {
        if (start == exhausted || entered.contains(start))
            continue;
        if (std::optional<pattern_cycle> cycle = find_cycle(*start, pattern, entered))
            cycles.push_back(std::move(*cycle));
        else
            exhausted = start;
    }
    return cycles;
}

} // namespace

bool circular_pattern_node::resolve() {
    const std::vector<pattern_cycle> cycles = collect_records(*this);
    const std::optional<step_count> cycle_length = cycles.empty() ? std::nullopt : cycle_search(*this).length;
    if (!cycle_length || *cycle_length >= std::ranges::max(cycles, {}, &pattern_cycle::count).count)
        return false;

    step_count period = *cycle_length;
    for (const pattern_cycle &cycle : cycles)
        period = common_divisor(period, cycle.count);
    set_divisor(period);
    node_list &connections = top_owner()->internal_d_list;
    if (period == 1) {
        collapse_pattern_spokes(connections);
        return true;
    }
    for (const pattern_cycle &cycle : cycles)
        is_wound |= cycle.close(*this, period, connections);
    solve_pattern();
    return true;
}

} // namespace sketch_solver
