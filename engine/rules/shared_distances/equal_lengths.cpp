/*
 * Gathers the enabled shared distances of a graph, gives each length one or more names, and joins
 * lengths with a name in common into union-find groups whose ids index `records_`. The constructor
 * does all this. `prune_implied_distances` then retires the distances that classes and groups
 * already imply, and notes in each group which distances stayed. `value_id`, `holds_without` and
 * `prune_equality` read those notes, so they come after it, and groups must no longer be merged by
 * then: the notes are filed under the group root of that moment.
 */
#include "engine/rules/shared_distances/equal_lengths.h"

#include "engine/base/resolution_context.h"
#include "engine/rules/shared_distances/shared_distance_figures.h"

#include <numeric>

namespace sketch_solver {

namespace {

/// Of distances that repeat each other, the lowest stays.
enum staying_rank : int { GIVES_VALUE, OF_TWO_LINES, OF_TWO_POINTS, OF_POINT_AND_LINE, ON_A_RIM };

// The lowest rank is handled first and so survives. A distance whose value is settled anyway, by
// two fixed ends or an ordinary enabled distance between the same groups, goes before all others.
staying_rank rank_of(const d_node &distance, const contact_facts &facts) {
    g_node &first = *distance.first_end_node(), &second = *distance.second_end_node();
    if ((facts.is_fixed(first) && facts.is_fixed(second)) ||
        find_link_between_groups(first, second, link_scope::enabled, [](const d_node &link) {
            return link.type == GRX_DISTANCE && !link.is_shared_distance();
        }))
        return GIVES_VALUE;
    if (!first.is_kind(GRX_POINT, GRX_LINE) || !second.is_kind(GRX_POINT, GRX_LINE))
        return ON_A_RIM;
    return !first.same_kind(second) ? OF_POINT_AND_LINE : first.is_line() ? OF_TWO_LINES : OF_TWO_POINTS;
}

// `parent_of` must return a reference, because each step also hangs the id on its grandparent,
// which shortens later walks.
template <class Parent>
int find_root(int id, Parent parent_of) {
    while (parent_of(id) != id)
        id = parent_of(id) = parent_of(parent_of(id));
    return id;
}

} // namespace

equal_lengths::equal_lengths(const graph_contents &graph, const contact_facts &known, naming_scope naming)
    : facts(known), scope(naming) {
    for (d_node *link : graph.internal_d_list.members<d_node>()) {
        if (!link->is_shared_distance() || link->first_end->is_disabled())
            continue;
        g_node &first = facts.standing_for(*link->first_end_node());
        g_node &second = facts.standing_for(*link->second_end_node());
        // Both ends may stand for the same group, and such a distance has no length to compare.
        if (&first == &second)
            continue;
        g_node *line = first.is_point() && second.is_point() ? facts.line_of(first, second) : nullptr;
        distances_.push_back(
            {link, &first, &second, {between_rims(first, second), link->value_node_serial()}, line});
    }
    // The pointers are taken only once `distances_` is full, since a growing vector would move its
    // elements. The lookups are also complete before `name_distance` is handed this object.
    for (const stated_distance &distance : distances_) {
        records_[distance.measure.id].stated = &distance;
        distances_at_[distance.first->rigid_label].push_back(&distance);
        distances_at_[distance.second->rigid_label].push_back(&distance);
    }
    for (const stated_distance &distance : distances_)
        name_distance(*this, *distance.first, *distance.second);
}

std::span<const stated_distance *const> equal_lengths::distances_at(const g_node &geometry) const {
    const auto found = distances_at_.find(geometry.rigid_label);
    // An empty answer can also mean too many distances, so it doesn't prove that there are none.
    if (found == distances_at_.end() || found->second.size() > CROWDED_LINK_COUNT)
        return {};
    return {found->second.begin(), found->second.end()};
}

const stated_distance *equal_lengths::distance_between(const g_node &first, const g_node &second) const {
    // Looks the name up without creating a record. Only this very length counts, not others in its
    // group.
    const auto found = ids_.find(name_of_distance(first, second));
    return found == ids_.end() ? nullptr : records_[found->second].stated;
}

// Naming

std::size_t equal_lengths::name_hash::operator()(const length_name &name) const {
    return std::accumulate(name.begin(), name.end(), std::size_t{0}, [](std::size_t sum, std::int64_t part) {
        return sum * 1000003u + static_cast<std::size_t>(part);
    });
}

// Labels are sorted, so the order of the arguments doesn't matter: lines labelled 7 and 4 give
// {BETWEEN_LINES, 4, 7} either way. A mixed pair always puts the centre first.
length_name equal_lengths::name_between(const g_node &first, const g_node &second) {
    if (first.is_line() != second.is_line())
        return first.is_line() ? length_name{CENTRE_TO_LINE, second.centre_label, first.rigid_label}
                               : length_name{CENTRE_TO_LINE, first.centre_label, second.rigid_label};
    const auto [low, high] = first.is_line() ? std::minmax(first.rigid_label, second.rigid_label)
                                             : std::minmax(first.centre_label, second.centre_label);
    return {first.is_line() ? BETWEEN_LINES : BETWEEN_CENTRES, low, high};
}

length_name equal_lengths::name_of_distance(const g_node &first, const g_node &second) {
    if (first.is_kind(GRX_POINT, GRX_LINE) && second.is_kind(GRX_POINT, GRX_LINE))
        return name_between(first, second);
    const auto [low, high] = std::minmax(first.rigid_label, second.rigid_label);
    return {BETWEEN_RIMS, low, high};
}

int equal_lengths::named(const length_name &name) {
    // The id of a new name is the index that its record is about to get, and a new record is its
    // own root.
    const auto [found, is_new] = ids_.try_emplace(name, static_cast<int>(records_.size()));
    if (is_new)
        records_.push_back({found->second});
    return found->second;
}

int equal_lengths::of_fixed_value(double value) {
    // Values are compared with the first one stored, which never moves, so a chain of near values
    // can't drift. With resolution r and 10 stored, 10 + 0.5r gets the same id, but 10 + 1.2r gets
    // a new one.
    if (const auto near = fixed_values_.lower_bound(value - linear_resolution());
        near != fixed_values_.end() && near->first < value + linear_resolution())
        return near->second;
    records_.push_back({static_cast<int>(records_.size())});
    return fixed_values_[value] = records_.back().parent;
}

int equal_lengths::group_of(int id) {
    return find_root(id, [this](int of) -> int & { return records_[of].parent; });
}

void equal_lengths::equate(int one, int other) {
    const int first = group_of(one), second = group_of(other);
    // The smaller root wins: joining roots 5 and 2 makes 2 the parent of 5. Equal roots stay as
    // they are.
    records_[std::max(first, second)].parent = std::min(first, second);
}

// Pruning

void equal_lengths::prune_implied_distances() {
    std::vector<std::pair<staying_rank, const stated_distance *>> order;
    int class_count = 0;
    for (const stated_distance &distance : distances_) {
        order.emplace_back(rank_of(*distance.connection, facts), &distance);
        class_count = std::max(class_count, distance.measure.value_class + 1);
    }
    std::ranges::stable_sort(order, {}, [](const auto &entry) { return entry.first; });

    // The classes first, then the groups: what the distances that have stayed make equal.
    std::vector<int> parents(static_cast<std::size_t>(class_count) + records_.size());
    std::iota(parents.begin(), parents.end(), 0);
    const auto root = [&parents](int id) {
        return find_root(id, [&](int of) -> int & { return parents[of]; });
    };
    for (const auto &[rank, distance] : order) {
        d_node &connection = *distance->connection;
        const int group = group_of(distance->measure.id);
        const int of_class = root(distance->measure.value_class), of_group = root(class_count + group);
        if (connection.first_end->is_disabled())
            continue;
        if (of_class == of_group) {
            connection.retire(PRUNED);
            continue;
        }
        parents[of_group] = of_class;
        // No entry is overwritten: a second distance of the same group and class would have closed
        // a cycle above.
        carriers_[{group, distance->measure.value_class}] = &connection;
        if (!records_[group].carrier)
            records_[group].carrier = &connection;
    }
}

/// An enabled distance in the group of the length, of its own class if there is one; else null.
d_node *equal_lengths::carrier_of(length measure) {
    const int group = group_of(measure.id);
    const auto own = carriers_.find({group, measure.value_class});
    // Distances retired since the notes were made are passed over here.
    for (d_node *carrier : {own == carriers_.end() ? nullptr : own->second, records_[group].carrier})
        if (carrier && carrier->first_end->is_enabled())
            return carrier;
    return nullptr;
}

int equal_lengths::value_id(length measure) {
    const d_node *carrier = carrier_of(measure);
    // Classes index an array from 0, so negative numbers are free for groups without a carrier:
    // group 4 gives -5. The answer can change once a carrier is retired.
    return carrier ? carrier->value_node_serial() : -1 - group_of(measure.id);
}

// Lengths in one group are equal by geometry and need no distance. Otherwise both carriers must
// share a value node, and neither may be the one that is to go.
bool equal_lengths::holds_without(equality lengths, const d_node *going) {
    if (group_of(lengths.one.id) == group_of(lengths.other.id))
        return true;
    const d_node *one = carrier_of(lengths.one), *other = carrier_of(lengths.other);
    return one && other && one != going && other != going && one->value_node() == other->value_node();
}

bool equal_lengths::prune_equality(equality implied, std::span<const equality> reasons) {
    d_node *first = carrier_of(implied.one), *second = carrier_of(implied.other);
    // One distance that carries both lengths doesn't state their equality, so there is nothing to
    // retire.
    if (!first || !second || first == second || first->value_node() != second->value_node())
        return false;
    if (rank_of(*second, facts) < rank_of(*first, facts))
        std::swap(first, second);
    // The higher rank is tried first. A reason that leans on the departing distance would fall
    // with it, hence the check for each candidate. At most one is retired; an empty list of
    // reasons lets the first candidate go.
    for (d_node *going : {second, first})
        if (std::ranges::all_of(reasons, [&](equality reason) { return holds_without(reason, going); }))
            return going->retire(PRUNED);
    return false;
}

} // namespace sketch_solver
