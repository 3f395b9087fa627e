/*
 * Answers two questions about how geometries hang together. `aspect_paths` joins the records of a
 * cluster into classes with a union-find forest, built when an aspect is first asked for and kept
 * from then on, and compares roots. `direction_chains` spreads outwards from its target over
 * parallels and perpendiculars and notes for each geometry reached how many quarter turns lead
 * from it to the target. `code_from` looks into these notes first and lets the search go on by one
 * geometry at a time only while they give no answer.
 */
#include "engine/numeric/cluster/aspect_paths.h"

#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"

#include <algorithm>
#include <numeric>

namespace sketch_solver {
namespace {

// A root is its own parent. On the way up each visited entry is hung on its grandparent, which
// shortens later walks, so even a mere question changes the forest.
int find_root(std::vector<int> &parents, int index) {
    while (parents[index] != index)
        index = parents[index] = parents[parents[index]];
    return index;
}

// Without a chirality the sense of the direction is open, and no turns can be counted across the
// link.
bool is_chain_link(const link_end &end) {
    return end.dimension()->has_aspect(ASPECT_DIRECTION) && end.dimension()->chirality() != 0;
}

bool is_fixed_line(const g_node &geometry) {
    return geometry.is_line() && geometry.is_plainly_fixed() && !geometry.drag;
}

/// By how many quarter turns, counter-clockwise, the far direction of a connection lies from that at `end`.
int quarter_turns(const link_end &end) {
    const d_node &connection = *end.dimension();
    const side_code code = connection.chirality();
    if (end.owner_node()->same_direction_label(*end.far_node()))
        return code == OPPOSED_LEFT || code == OPPOSED_RIGHT ? 2 : 0;
    // The code is stated for the second end as seen from the first. If the second lies to the
    // left, it is 1 turn on from the first, and the first is 3 turns on from the second, together
    // a full turn.
    const bool second_is_left = code == SAME_LEFT || code == OPPOSED_LEFT;
    return second_is_left == (&end == connection.first_end) ? 1 : 3;
}

} // namespace

int aspect_paths::index_of(int own_code) const {
    // Members have codes from 1 up, referred geometries from -1 down, and the latter follow the
    // members. With three members, code 2 gives index 1 and code -1 gives index 3. Code 0 must not
    // come here, as it would land on the last member.
    return own_code > 0 ? own_code - 1 : static_cast<int>(cluster.members.size()) - own_code - 1;
}

void aspect_paths::find_classes(connection_aspect aspect, bool among_members, class_forest &forest) const {
    forest.resize(cluster.members.size() + cluster.referred.size());
    std::iota(forest.begin(), forest.end(), 0);
    const auto tie = [&](int first_code, int second_code) {
        if (first_code == 0 || second_code == 0 || (among_members && std::min(first_code, second_code) < 0))
            return;
        const int root = find_root(forest, index_of(first_code));
        forest[root] = find_root(forest, index_of(second_code));
    };

    for (const constraint_record &record : cluster.constraints) {
        const d_node *dimension = record.connection->as_d_node();
        if (dimension && dimension->has_aspect(aspect) && record.state == constraint_state::in_force)
            tie(numeric_cluster::own_code_of(dimension->first_end_node()),
                numeric_cluster::own_code_of(dimension->second_end_node()));
    }
    if (cluster.pass == cluster_pass::thorough)
        for (const member_record &record : cluster.members)
            tie(record.own_code, record.alias);
}

bool aspect_paths::has_aspect_path(const g_node &first, const g_node &second, connection_aspect aspect) {
    const int first_code = first.cluster_record->own_code, second_code = second.cluster_record->own_code;
    // Two members are judged by the forest without referred geometries; as soon as one of the two
    // is referred, the full forest is used.
    const bool are_members = std::min(first_code, second_code) > 0;
    class_forest &forest = (are_members ? member_classes : classes)[aspect];
    if (forest.empty())
        find_classes(aspect, are_members, forest);
    return find_root(forest, index_of(first_code)) == find_root(forest, index_of(second_code));
}

std::optional<direction_pair> direction_chains::code_from(const g_node &geometry) {
    // Indexed by the quarter turns from the geometry to the target, counter-clockwise: 0 parallel,
    // 1 target to the left, 2 opposed, 3 target to the right.
    constexpr direction_pair codes[] = {SAME_LEFT, SAME_LEFT, OPPOSED_LEFT, SAME_RIGHT};
    do {
        if (const std::optional<int> found = known_turns_from(geometry))
            return codes[*found];
    } while (search_on());
    return std::nullopt;
}

/// A step from the geometry too spares each of a thousand small clusters the links of the axis that they
/// share.
std::optional<int> direction_chains::known_turns_from(const g_node &geometry) const {
    constexpr int most_links = 16;
    if (const std::optional<int> own = turns_at(geometry))
        return own;
    if (geometry.links.total() <= most_links)
        for (const link_end *end : geometry.links.all())
            if (const std::optional<int> far =
                    is_chain_link(*end) ? turns_at(*end->far_node()) : std::nullopt)
                return (*far + quarter_turns(*end)) % 4;
    return std::nullopt;
}

/// Between two fixed lines of one class no chain is needed: they lie as they are drawn.
std::optional<int> direction_chains::turns_at(const g_node &geometry) const {
    if (const auto found = turns.find(&geometry); found != turns.end())
        return found->second;
    if (!fixed_line || !is_fixed_line(geometry) ||
        !(geometry.same_direction_label(*fixed_line) || geometry.opposite_direction_label(*fixed_line)))
        return std::nullopt;
    const vector2 from = geometry.shape->direction(), to = fixed_line->shape->direction();
    // The drawn directions decide: from (1, 0) to (0, 1) the cross product is positive, so 1 turn.
    // If the fixed line is 3 turns from the target, the sum is 4, which is 0.
    const int own = geometry.same_direction_label(*fixed_line) ? (dot(from, to) > 0.0 ? 0 : 2)
                                                               : (cross(from, to) > 0.0 ? 1 : 3);
    return (own + turns.at(fixed_line)) % 4;
}

void direction_chains::reach(g_node *geometry, int quarter_turns) {
    // The first way found to a geometry stands. A later one neither changes its turns nor queues
    // it again, so loops in the network come to an end.
    if (turns.try_emplace(geometry, quarter_turns % 4).second)
        reached.push_back(geometry);
    if (!fixed_line && is_fixed_line(*geometry))
        fixed_line = geometry;
}

/// Goes on until one more geometry has been reached; false when none is left.
bool direction_chains::search_on() {
    for (const std::size_t known = reached.size(); reached.size() == known;) {
        if (const link_end *end = links.take()) {
            // The turns are needed from the far geometry back to the owner, hence the partner end.
            if (is_chain_link(*end))
                reach(end->far_node(), turns[end->owner_node()] + quarter_turns(*end->partner_end()));
            continue;
        }
        if (searched == reached.size())
            return false;
        g_node &from = *reached[searched++];
        // Set before the copies are looked at: if one of them ends this call, the next call takes
        // up these links.
        links = {from.links, link_scope::all};
        // The copies of a geometry in split parts have its direction.
        if (!from.cluster_record)
            continue;
        for (g_node *copy : from.owned_nodes)
            reach(copy, turns[&from]);
        if (g_node *original = from.companion_node())
            reach(original, turns[&from]);
    }
    return true;
}

} // namespace sketch_solver
