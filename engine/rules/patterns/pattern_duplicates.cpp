// Contacts, symmetries and relations that a pattern repeats.

#include "engine/base/solving_context.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/rules/connections/connection_order.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/fixed_geometry/anchored_lines.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/patterns/pattern_rules.h"
#include "engine/rules/patterns/step_sum.h"
#include "engine/rules/symmetry/mirror_map.h"
#include "engine/rules/symmetry/mirrored_splines.h"

#include <algorithm>
#include <numeric>
#include <tuple>

namespace sketch_solver {

namespace {

// ---- Contacts ----

bool is_known_place(g_node &geometry) {
    return geometry.is_held() ||
           (geometry.is_point() && few_neighbours(geometry, GRX_CONCENTRIC, &g_node::is_held).size() > 0);
}

/// Those that follow from fixed geometry first, then those near the dimensions. Where that leaves a choice,
/// all that stay should lie on one copy, so that it can be constructed before its images: the one that was
/// drawn first.
std::vector<d_node *> contacts_in_order_of_staying(graph_contents &graph) {
    std::vector<connection_level> levels = seed_connection_levels(graph, [](const d_node &connection) {
        return is_contact(connection) && help_sides_settled(connection);
    });
    std::ranges::stable_sort(levels, {}, [](const connection_level &entry) {
        const d_node &contact = *entry.connection;
        const int first = contact.first_end_node()->sort_key(),
                  second = contact.second_end_node()->sort_key();
        return std::tuple(!contact.is_out_of_play(), !contact.has_flag(D_PARAMETER_NODES),
                          !help_side_pending(contact),
                          !contact.first_end_node()->is_held() && !contact.second_end_node()->is_held(),
                          entry.level == 0, entry.level, std::max(first, second), std::min(first, second));
    });
    std::ranges::stable_partition(levels, [](const connection_level &entry) {
        return is_known_place(*entry.connection->first_end_node()) &&
               is_known_place(*entry.connection->second_end_node());
    });
    std::vector<d_node *> contacts;
    for (const connection_level &entry : levels)
        contacts.push_back(entry.connection);
    return contacts;
}

/// Fixed geometry touches whatever the relations say. Where such contacts repeat each other, the relations
/// that lead from one of their lines to the next need not all say where these lie.
class fixed_images {
public:
    explicit fixed_images(const pattern_map &patterns) : patterns_(patterns) {}

    void note(const d_node &contact) {
        for (const g_node *line : {contact.first_end_node(), contact.second_end_node()}) {
            if (!line->is_line())
                continue;
            for (const pattern_node *pattern : patterns_.patterns_of(*line))
                if (const std::optional<step_key> key = patterns_.image_key(contact, *pattern)) {
                    const g_node &first = *first_with_.try_emplace(*key, line).first->second;
                    join(*pattern, first, *line,
                         patterns_.place_of(*line, *pattern)->step -
                             patterns_.place_of(first, *pattern)->step);
                }
        }
    }

    void release_lines() {
        if (first_with_.empty())
            return;
        for (const pattern_relation &relation : patterns_.relations())
            if (relation.first->is_line())
                if (const std::optional<step_count> surplus =
                        join(*relation.pattern, *relation.first, *relation.second, relation.steps);
                    surplus && relation.pattern->same_step(*surplus, 0))
                    relation.hub->release_positions();
    }

private:
    std::optional<step_count> join(const pattern_node &pattern, const g_node &first, const g_node &second,
                                   step_count steps) {
        return places_.join({pattern.rigid_label, first.rigid_label},
                            {pattern.rigid_label, second.rigid_label}, steps);
    }

    const pattern_map &patterns_;
    step_map<const g_node *> first_with_;
    step_classes<step_count> places_; ///< of lines that are known to lie so many steps apart
};

/// The contacts, in classes of those that are images of each other. In a grid a contact is the image of
/// others under each pattern, so the classes are closed over all of them. An incidence that restates a
/// contact with fixed geometry has the images of that contact as well, which may itself be retired by now.
class contact_classes {
public:
    contact_classes(const pattern_map &patterns, const std::vector<d_node *> &contacts)
        : patterns_(patterns), contacts_(contacts) {
        for (int index = 0; index < static_cast<int>(contacts.size()); ++index) {
            enter_images(*contacts[index], index);
            if (const d_node *restated = contact_restated_by(*contacts[index]))
                enter_images(*restated, index);
        }
        firsts_.assign(static_cast<std::size_t>(classes_.size()), -1);
        for (int index = 0; index < static_cast<int>(contacts.size()); ++index)
            if (const auto place = classes_.find({0, index}); place && firsts_[place->root] < 0)
                firsts_[place->root] = index;
    }

    /// Whether any contact is the image of another.
    bool have_images() const { return have_images_; }

    /// The first of each class stays.
    void prune_images() {
        fixed_images lines(patterns_);
        std::vector<const d_node *> staying(static_cast<std::size_t>(classes_.size()));
        for (int index = 0; index < static_cast<int>(contacts_.size()); ++index) {
            d_node &contact = *contacts_[index];
            const auto place = classes_.find({0, index});
            if (!place || contact.first_end->is_disabled())
                continue;
            const d_node *&first = staying[place->root];
            if (contact.type == GRX_COINCIDENT && contact.is_out_of_play())
                lines.note(contact);
            if (!first)
                first = &contact;
            else if (!contact.has_flag(D_PARAMETER_NODES))
                contact.retire(PRUNED);
        }
        lines.release_lines();
    }

    /// A mirror image of what will go as an image says nothing new either. That the mirror maps a point onto
    /// itself may be known from a contact that will go as well, so this comes first.
    void prune_mirrored_images(const mirror_map &mirrors) {
        for (d_node *contact : contacts_)
            if (contact->first_end->is_enabled() && !contact->has_flag(D_PARAMETER_NODES))
                prune_if_mirrors_an_image(*contact, mirrors);
    }

private:
    void enter_images(const d_node &contact, int index) {
        for (const pattern_node *pattern : patterns_.patterns_of(contact))
            if (const std::optional<step_key> key = patterns_.image_key(contact, *pattern)) {
                const int first = first_with_.try_emplace(*key, index).first->second;
                classes_.join({0, first}, {0, index}, 0);
                have_images_ = have_images_ || first != index;
            }
    }

    const d_node &first_of_class(int index) const {
        return *contacts_[firsts_[classes_.find({0, index})->root]];
    }

    /// Two points on one line across the axis: fixed geometry may put the one there in any case, so it is
    /// their symmetry that gives up saying so.
    void prune_if_mirrors_an_image(d_node &contact, const mirror_map &mirrors) const {
        g_node &first = *contact.first_end_node(), &second = *contact.second_end_node();
        for (const auto &[end, other] : {std::pair(&first, &second), std::pair(&second, &first)})
            for (const symmetry &pair : mirrors.of(*end))
                if (const mirror_image far = mirrors.image_of(*other, pair.axis);
                    far && far.reason != &contact) {
                    const bool is_across =
                        end->is_point() && other->is_line() && other->opposite_direction_label(pair.axis);
                    if (!is_pruned_image(is_across ? nullptr : &contact, contact.type, pair.second,
                                         *far.node))
                        continue;
                    if (is_across)
                        pair.hub.release_directions();
                    else
                        contact.retire(PRUNED);
                    return;
                }
    }

    /// Whether such a contact between the two is the image of another that stays, `leaving` aside.
    bool is_pruned_image(const d_node *leaving, dimension_type_code type, const g_node &one,
                         const g_node &other) const {
        for (const g_node *end : {&one, &other})
            for (const pattern_node *pattern : patterns_.patterns_of(*end)) {
                const auto key = patterns_.image_key(type, one, other, *pattern);
                const auto found = key ? first_with_.find(*key) : first_with_.end();
                if (found == first_with_.end())
                    continue;
                const d_node &staying = first_of_class(found->second);
                const bool joins_them = staying.first_end_node()->same_set(one)
                                            ? staying.second_end_node()->same_set(other)
                                            : staying.first_end_node()->same_set(other) &&
                                                  staying.second_end_node()->same_set(one);
                if (&staying != leaving && !joins_them && staying.first_end->is_enabled())
                    return true;
            }
        return false;
    }

    const pattern_map &patterns_;
    const std::vector<d_node *> &contacts_;
    step_classes<int> classes_;
    step_map<int> first_with_;
    std::vector<int> firsts_; ///< by class
    bool have_images_ = false;
};

/// Answers whether it has found any, in which case relations may have given up parts.
bool prune_repeated_contacts(graph_contents &graph, const node_list &fixed_incidences,
                             const pattern_map &patterns) {
    std::vector<d_node *> given;
    for (d_node *incidence : fixed_incidences.members<d_node>())
        if (is_contact(*incidence) && incidence->first_end->is_enabled())
            given.push_back(incidence);
    const auto with_given = [&given](std::vector<d_node *> contacts) {
        contacts.insert(contacts.begin(), given.begin(), given.end());
        return contacts;
    };

    // To bring them into order takes a walk over the whole graph.
    const bool has_symmetries = current_solving_context().symmetric_count > 0;
    if (!has_symmetries && !contact_classes(patterns, with_given(enabled_contacts(graph))).have_images())
        return false;

    const std::vector<d_node *> contacts = with_given(contacts_in_order_of_staying(graph));
    contact_classes classes(patterns, contacts);
    if (has_symmetries)
        classes.prune_mirrored_images(mirror_map(graph));
    classes.prune_images();
    return true;
}

// ---- Cycles of relations ----

void prune_pattern_cycles(const pattern_map &patterns) {
    const std::unordered_set<int> radial = radial_orbits(patterns, patterns.relations());
    const auto is_back_after = [&](step_count steps, const g_node &instance, const pattern_node &ring) {
        return ring.same_step(steps, 0) ||
               (ring.same_step(2 * steps, 0) && radial.contains(patterns.place_of(instance, ring)->orbit));
    };

    // Translations commute, so a cycle may run along several linear patterns.
    step_classes<step_sum> rows;
    step_classes<step_count> rings;
    for (const pattern_relation &relation : patterns.relations()) {
        const int first = relation.first->rigid_label, second = relation.second->rigid_label;
        pattern_node &pattern = *relation.pattern;
        if (!is_ring(pattern)) {
            if (const auto cycle = rows.join({0, first}, {0, second}, {pattern, relation.steps});
                cycle && cycle->is_zero())
                relation.hub->retire_connections(PRUNED);
        } else if (const auto cycle = rings.join({pattern.rigid_label, first}, {pattern.rigid_label, second},
                                                 relation.steps)) {
            if (is_back_after(*cycle, *relation.first, pattern))
                relation.hub->retire_connections(PRUNED);
        }
    }
}

// ---- Splines ----

/// Of the end conditions that instances repeat, those of one stay.
void prune_spline_image_ends(const pattern_map &patterns) {
    std::unordered_map<int, g_node *> first_of_orbit;
    for (const pattern_relation &relation : patterns.relations())
        for (g_node *spline : {relation.first, relation.second}) {
            if (!spline->is_spline())
                continue;
            const int orbit = patterns.place_of(*spline, *relation.pattern)->orbit;
            g_node &original = *first_of_orbit.try_emplace(orbit, spline).first->second;
            if (&original != spline && have_like_control_points(original, *spline))
                original.as_spline()->retire_duplicate_deriv2_parts(*spline->as_spline());
        }
}

// ---- Symmetries ----

/// By how many steps the mirror image moves in `theirs` while a geometry makes one in `own`; 0 when the
/// mirror does not turn the one pattern into the other.
int mirrored_step(const mirror_map &mirrors, const pattern_node &own, const pattern_node &theirs,
                  const g_node &axis) {
    if (!is_ring(own) && &own == &theirs && share_direction_class(own, axis))
        return own.same_direction_label(axis) ? 1 : -1;
    const auto is_oriented = [](const pattern_node &ring) {
        return ring.shape->circular_pattern_word() != 0;
    };
    if (period_of(own) == 0 || period_of(own) != period_of(theirs) || !is_oriented(own) ||
        !is_oriented(theirs) || own.same_position_label(theirs) ||
        !mirrors.find_by_place(*own.defining_node, *theirs.defining_node, axis))
        return 0;
    return -own.shape->pattern_orientation() * theirs.shape->pattern_orientation();
}

} // namespace

void prune_pattern_family(graph_contents &graph, const pattern_map &patterns,
                          const node_list &fixed_incidences) {
    if (prune_repeated_contacts(graph, fixed_incidences, patterns))
        prune_pattern_cycles(pattern_map(graph));
    else
        prune_pattern_cycles(patterns);
    if (current_solving_context().spline_count > 1)
        prune_spline_image_ends(pattern_map(graph));
}

void prune_pattern_symmetries(graph_contents &graph, const pattern_map &patterns) {
    const mirror_map mirrors(graph);
    step_map<const hub_node *> first_with;
    const auto repeats = [&](const symmetry &pair, const pattern_node &own, const pattern_node &theirs) {
        const int sense = mirrored_step(mirrors, own, theirs, pair.axis);
        const orbit_place first = *patterns.place_of(pair.first, own);
        const orbit_place second = *patterns.place_of(pair.second, theirs);
        if (sense == 0 || first.is_invariant() || second.is_invariant())
            return false;
        const step_key key{
            pair.axis.rigid_label, first.orbit, second.orbit,
            reduced(second.step - sense * first.step, std::gcd(first.modulus, second.modulus))};
        const hub_node *earlier = first_with.try_emplace(key, &pair.hub).first->second;
        return earlier != &pair.hub && earlier->code == HUB_POSITIONS_AND_DIRECTIONS;
    };
    step_map<const hub_node *> first_with_axis;
    const auto repeats_with_axis = [&](const symmetry &pair, const pattern_node &pattern) {
        const auto lead = patterns.place_of(pair.first, pattern),
                   second = patterns.place_of(pair.second, pattern),
                   axis = patterns.place_of(pair.axis, pattern);
        // Only what is back after a full turn tells how many steps all three have made.
        if (!second || !axis || axis->is_invariant() || lead->modulus != period_of(pattern))
            return false;
        const step_key key{pattern.rigid_label,
                           lead->orbit,
                           second->orbit,
                           axis->orbit,
                           reduced(second->step - lead->step, second->modulus),
                           reduced(axis->step - lead->step, axis->modulus)};
        return first_with_axis.try_emplace(key, &pair.hub).first->second != &pair.hub;
    };
    mirrors.for_each([&](const symmetry &stated) {
        for (const symmetry &pair : stated.both_ways())
            for (const pattern_node *own : patterns.patterns_of(pair.first)) {
                if (repeats_with_axis(pair, *own))
                    return pair.hub.retire_connections(PRUNED);
                for (const pattern_node *theirs : patterns.patterns_of(pair.second))
                    if (repeats(pair, *own, *theirs))
                        return pair.hub.retire_connections(PRUNED);
            }
        return false;
    });
}

} // namespace sketch_solver
