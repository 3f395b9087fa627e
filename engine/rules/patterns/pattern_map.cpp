/*
 * Works out which geometries and line directions the enabled pattern relations carry into each
 * other, and by how many steps. Building a `pattern_map` gathers those relations, joins the two
 * ends of each in classes named by pattern and label, and then condenses the lengths of closed
 * chains into one closing step per orbit. Lookups turn a label into an orbit, a step and a
 * modulus, and image keys compare two such places. `direction_orbits` keeps similar classes for
 * directions under rings, with right angles as part of the offset.
 */
#include "engine/rules/patterns/pattern_map.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/pattern_spoke_searches.h"
#include "engine/rules/connections/link_searches.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>

namespace sketch_solver {

std::size_t step_key_hash::operator()(const step_key &key) const {
    std::uint64_t hash = 0;
    for (const step_count part : key)
        hash = (hash + static_cast<std::uint64_t>(part)) * 0x9e3779b97f4a7c15u;
    return static_cast<std::size_t>(hash ^ hash >> 32);
}

// The remainder in C++ takes the sign of the dividend, hence the second one: -1 steps with a
// modulus of 6 give -1, then 5.
step_count reduced(step_count steps, step_count modulus) {
    return modulus == 0 ? steps : (steps % modulus + modulus) % modulus;
}

step_count period_of(const pattern_node &pattern) {
    return is_ring(pattern) ? static_cast<const circular_pattern_node &>(pattern).divisor : 0;
}

std::vector<pattern_relation> enabled_pattern_relations(const graph_contents &graph) {
    std::vector<std::pair<int, pattern_relation>> numbered;
    for_each_node(graph.unknown_list, [&](g_node &geometry) {
        if (!geometry.is_pattern_node())
            return;
        pattern_node &pattern = *geometry.as_pattern();
        for (const d_node *spoke : pattern.spokes()) {
            hub_node &hub = *spoke->hub_of();
            if (const int steps = spoke_multiplier(*spoke); steps != 0)
                numbered.push_back({hub.owner_d_node()->sort_key(),
                                    {hub.end_1_geometry(), hub.end_2_geometry(), &pattern, steps, &hub}});
        }
    });
    // The walk goes pattern by pattern, so the order of statement has to be restored by the key of
    // each hub's owner.
    std::ranges::sort(numbered, {}, [](const auto &entry) { return entry.first; });
    std::vector<pattern_relation> relations;
    relations.reserve(numbered.size());
    for (const auto &[serial, relation] : numbered)
        relations.push_back(relation);
    return relations;
}

bool is_contact(const d_node &connection) {
    return connection.type == GRX_TANGENT ||
           (connection.type == GRX_COINCIDENT && !connection.is_identity_link());
}

std::vector<d_node *> enabled_contacts(const graph_contents &graph) {
    std::vector<d_node *> contacts;
    for (const node_list *list : {&graph.application_d_list, &graph.internal_d_list})
        for (d_node *connection : list->members<d_node>())
            if (is_contact(*connection) && connection->first_end->is_enabled())
                contacts.push_back(connection);
    return contacts;
}

// ---- Geometries and centres ----

pattern_map::pattern_map(const graph_contents &graph) : relations_(enabled_pattern_relations(graph)) {
    // Cycles are kept by member name, as a later join may still merge two orbits; their roots are
    // looked up once all relations are in.
    std::vector<std::pair<step_classes<step_count>::name, step_count>> cycles;
    const auto join = [&](const pattern_relation &relation, int first, int second) {
        const int family = relation.pattern->rigid_label;
        enter(first, *relation.pattern);
        enter(second, *relation.pattern);
        if (const auto length = orbits_.join({family, first}, {family, second}, relation.steps))
            cycles.push_back({{family, first}, *length});
    };
    for (const pattern_relation &relation : relations_) {
        // A circle is entered twice, by its centre and by itself, so that a point at its centre
        // shares its images. A point is entered by its centre alone.
        if (relation.moves_centres())
            join(relation, label_of_centre(*relation.first), label_of_centre(*relation.second));
        if (!relation.first->is_point())
            join(relation, label_of(*relation.first), label_of(*relation.second));
    }

    closing_steps_.resize(static_cast<std::size_t>(orbits_.size()));
    for (const auto &[member, length] : cycles) {
        step_count &closing = closing_steps_[orbits_.find(member)->root];
        // Starting from 0, which gcd ignores, the orbit closes after the common divisor of its
        // cycles: lengths 6 and 4 bring it back after 2 steps.
        closing = std::gcd(closing, length);
    }
}

// A pattern beyond the limit is missing from this list, but its orbits are still joined, so
// `place_at` answers for it.
void pattern_map::enter(int label, pattern_node &pattern) {
    if (auto &known = patterns_[label]; known.size() < most_patterns && !known.contains(&pattern))
        known.push_back(&pattern);
}

// Centres have negated labels, so a rigid label below 0 is raised to 0 to keep the two apart.
int pattern_map::label_of(const g_node &geometry) {
    return geometry.is_point() ? label_of_centre(geometry) : std::max(geometry.rigid_label, 0);
}

std::span<pattern_node *const> pattern_map::patterns_at(int label) const {
    const auto found = patterns_.find(label);
    if (found == patterns_.end())
        return {};
    return {found->second.begin(), found->second.end()};
}

small_array<pattern_node *, 4> pattern_map::patterns_of(const d_node &connection) const {
    small_array<pattern_node *, 4> patterns;
    for (const g_node *end : {connection.first_end_node(), connection.second_end_node()})
        for (pattern_node *pattern : patterns_of(*end))
            if (!patterns.contains(pattern))
                patterns.push_back(pattern);
    return patterns;
}

std::optional<orbit_place> pattern_map::place_of(const g_node &geometry, const pattern_node &pattern) const {
    // The negated rigid label keeps this orbit of one apart from the joined ones, whose roots
    // serve as indices and are not negative.
    if (is_pattern_reference(geometry, pattern))
        return orbit_place{-geometry.rigid_label, 0, 1};
    return place_at(label_of(geometry), pattern);
}

std::optional<orbit_place> pattern_map::place_at(int label, const pattern_node &pattern) const {
    const auto found = orbits_.find({pattern.rigid_label, label});
    if (!found)
        return std::nullopt;
    // Offset -1 in an orbit that closes after 8 steps, in a ring of period 12, has modulus 4 and
    // stands at step 3. In a row without cycles the modulus is 0 and the offset is kept.
    const step_count modulus = std::gcd(closing_steps_[found->root], period_of(pattern));
    return orbit_place{found->root, reduced(found->offset, modulus), modulus};
}

std::optional<step_key> pattern_map::image_key(dimension_type_code type, const g_node &first_end,
                                               const g_node &second_end, const pattern_node &pattern) const {
    const std::optional<orbit_place> first = place_of(first_end, pattern);
    const std::optional<orbit_place> second = place_of(second_end, pattern);
    if (!first || !second)
        return std::nullopt;
    // An end that the pattern maps onto itself has modulus 1, which makes the difference 0:
    // connections to it from different steps of an orbit get the same key.
    const step_count modulus = std::gcd(first->modulus, second->modulus);
    const auto key_from = [&](const orbit_place &from, const orbit_place &to) {
        return step_key{pattern.rigid_label, type, from.orbit, to.orbit,
                        reduced(to.step - from.step, modulus)};
    };
    // The smaller of both readings makes the key independent of the order of the ends. Within one
    // orbit of modulus 12, steps 1 and 4 give 3 or 9, and 3 is taken.
    return std::min(key_from(*first, *second), key_from(*second, *first));
}

// One line through the centre is enough, since turning keeps it there for the whole orbit. The
// place is read unchecked, so `relations` must be among those from which `patterns` was built.
std::unordered_set<int> radial_orbits(const pattern_map &patterns,
                                      std::span<const pattern_relation> relations) {
    std::unordered_set<int> orbits;
    step_map<bool> seen;
    for (const pattern_relation &relation : relations)
        for (g_node *line : {relation.first, relation.second})
            if (line->is_line() && is_ring(*relation.pattern) &&
                seen.try_emplace({relation.pattern->rigid_label, line->rigid_label}).second)
                for (const auto [point, link] : points_on(*line))
                    if (point.same_position_label(*relation.pattern))
                        orbits.insert(patterns.place_of(*line, *relation.pattern)->orbit);
    return orbits;
}

// ---- Directions ----

direction_orbits::direction_orbits(std::span<const pattern_relation> relations) {
    for (const pattern_relation &relation : relations)
        if (is_ring(*relation.pattern) && relation.moves_directions())
            join(relation, relation.first->direction_label, relation.second->direction_label);
}

// A negative label stands for the direction at right angles to its class. So 4 and -7 join classes
// 4 and 7 with a quarter turn between them, while -4 and -7 join them without.
std::optional<turn> direction_orbits::join(const pattern_relation &relation, int first_direction,
                                           int second_direction) {
    const int family = relation.pattern->rigid_label;
    return classes_.join({family, std::abs(first_direction)}, {family, std::abs(second_direction)},
                         {relation.steps, (first_direction < 0) != (second_direction < 0)});
}

std::optional<direction_orbits::place> direction_orbits::place_of(int direction,
                                                                  const pattern_node &ring) const {
    std::optional<place> found = classes_.find({ring.rigid_label, std::abs(direction)});
    if (found)
        found->offset = found->offset + turn{0, direction < 0};
    return found;
}

} // namespace sketch_solver
