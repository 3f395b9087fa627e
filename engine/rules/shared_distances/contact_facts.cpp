/*
 * Indexes which groups of geometries, told apart by rigid label, touch each other, mirror each
 * other or balance about a midpoint, and answers queries from that index. The constructor first
 * picks one geometry to represent each group, then reads the links, then sorts the contacts so
 * that each group owns one contiguous run. Queries search these runs by class label, which is the
 * direction for a line and the centre for other kinds. The index is a snapshot: relations or
 * labels that change after construction are not seen.
 */
#include "engine/rules/shared_distances/contact_facts.h"

#include "engine/nodes/auxiliary/hub_node.h"

#include <algorithm>

namespace sketch_solver {

contact_facts::contact_facts(const graph_contents &graph, const connection_set &doubtful) : centres_(graph) {
    for_each_node(graph.unknown_list, [this](g_node &geometry) {
        if (geometry.rigid_label <= 0)
            return;
        // Label 5 in a table of 4 grows it to 10 entries, so a run of rising labels seldom
        // reallocates.
        if (geometry.rigid_label >= std::ssize(groups_))
            groups_.resize(2 * static_cast<std::size_t>(geometry.rigid_label));
        // The first member met represents the group until a plainly fixed one replaces it.
        // Replacing overwrites the whole record, so this must come before runs are stored in it.
        group_record &record = groups_[geometry.rigid_label];
        if (!record.geometry || (geometry.is_plainly_fixed() && !record.is_fixed))
            record = {.geometry = &geometry,
                      .class_label = geometry.is_line() ? geometry.direction_label : geometry.centre_label,
                      .is_fixed = geometry.is_plainly_fixed()};
    });
    // This needs a second pass, because a contact copies the class label of the far group, which
    // may come later in the list.
    for_each_node(graph.unknown_list, [&](g_node &geometry) {
        if (geometry.rigid_label > 0)
            note_links(geometry, doubtful);
    });

    // Several links between the same two groups leave one contact, so the counts are of distinct
    // neighbours.
    std::ranges::sort(contacts_);
    contacts_.erase(std::unique(contacts_.begin(), contacts_.end()), contacts_.end());
    // Going backwards leaves the lowest index in `first`: a run at 4 to 6 ends with first 4 and
    // count 3.
    for (int index = static_cast<int>(contacts_.size()) - 1; index >= 0; --index) {
        group_record &record = groups_[contacts_[index].own_group];
        record.first = index;
        ++record.count;
    }
}

void contact_facts::note_links(g_node &geometry, const connection_set &doubtful) {
    for (const link_end *end : geometry.links.all()) {
        const d_node &link = *end->dimension();
        const g_node &far = *end->far_node();
        // A pruned contact still counts as a fact unless it is listed as doubtful.
        if (link.type == GRX_TANGENT || (link.type == GRX_COINCIDENT && !link.is_identity_link())) {
            if (!far.same_set(geometry) &&
                (end->is_enabled() || (link.state == PRUNED && !doubtful.contains(&link))))
                contacts_.push_back({geometry.rigid_label, group(far).class_label, far.rigid_label});
        } else if (end->is_enabled() && link.hub_of() && end->other_node()) {
            // The third geometry serves as the axis or the middle, the other end as the image or
            // the opposite end.
            const mirroring third_and_other{&standing_for(*link.third_geometry()),
                                            &standing_for(*end->other_node())};
            if (link.hub_of()->is_midpoint_hub())
                balances_[geometry.rigid_label].push_back(third_and_other);
            else if (link.type == GRX_SYMMETRIC_SPOKE && link.hub_of()->relates_positions())
                mirrorings_[geometry.rigid_label].push_back(third_and_other);
        }
    }
}

std::span<const contact_facts::contact> contact_facts::contacts_of(const g_node &geometry) const {
    return std::span(contacts_).subspan(group(geometry).first, group(geometry).count);
}

// The class label comes from the group record, as it did when the contact was stored; otherwise
// the search could miss it.
bool contact_facts::meet(const g_node &first, const g_node &second) const {
    return std::ranges::binary_search(
        contacts_of(first), contact{first.rigid_label, group(second).class_label, second.rigid_label});
}

// Empty also when the geometry has too many contacts, so an empty answer does not prove that
// nothing meets it.
contact_facts::geometry_list contact_facts::meeting(const g_node &geometry, kind_test is_wanted) const {
    geometry_list found;
    if (group(geometry).count <= CROWDED_LINK_COUNT)
        for (const contact &next : contacts_of(geometry))
            if (g_node *far = groups_[next.far_group].geometry; (far->*is_wanted)())
                found.push_back(far);
    return found;
}

contact_facts::geometry_list contact_facts::meeting_both(const g_node &first, const g_node &second,
                                                         kind_test is_wanted) const {
    const bool from_second = has_fewer_contacts(second, first);
    geometry_list found;
    for (g_node *candidate : meeting(from_second ? second : first, is_wanted))
        if (meet(*candidate, from_second ? first : second))
            found.push_back(candidate);
    return found;
}

// Label 0 finds nothing. The kind is tested too, since the number alone does not tell a direction
// from a centre.
g_node *contact_facts::find_by_class(const g_node &geometry, int class_label, kind_test is_wanted) const {
    if (class_label != 0)
        for (const contact &next :
             std::ranges::equal_range(contacts_of(geometry), class_label, {}, &contact::class_label))
            if (g_node *far = groups_[next.far_group].geometry; (far->*is_wanted)())
                return far;
    return nullptr;
}

g_node *contact_facts::line_through(const g_node &point, int direction_label) const {
    return find_by_class(point, direction_label, &g_node::is_line);
}

g_node *contact_facts::circle_through(const g_node &point, const g_node &centre) const {
    return find_by_class(point, centre.centre_label, &g_node::is_circle_kind);
}

// Without the test for one set, any line through the point would pass as joining the two.
g_node *contact_facts::line_of(const g_node &first, const g_node &second) const {
    if (first.same_set(second))
        return nullptr;
    const bool from_second = has_fewer_contacts(second, first);
    const std::span<const contact> few = contacts_of(from_second ? second : first);
    if (few.size() <= CROWDED_LINK_COUNT)
        for (const contact &next : few)
            if (g_node *far = groups_[next.far_group].geometry;
                far->is_line() && meet(from_second ? first : second, *far))
                return far;
    return nullptr;
}

std::span<const contact_facts::mirroring> contact_facts::mirrorings(const g_node &geometry) const {
    const auto found = mirrorings_.find(geometry.rigid_label);
    if (found == mirrorings_.end() || found->second.size() > CROWDED_LINK_COUNT)
        return {};
    return {found->second.begin(), found->second.end()};
}

// What lies on the axis, or is a line of opposite direction label, is its own image and needs no
// recorded symmetry. Null can also mean that the list of symmetries was too long to search.
g_node *contact_facts::image_of(const g_node &geometry, const g_node &axis) const {
    const g_node *centre =
        geometry.is_point() || geometry.is_circle_kind() ? centres_.centre_of(geometry) : nullptr;
    if (geometry.is_line() ? geometry.same_set(axis) || geometry.opposite_direction_label(axis)
                           : centre && meet(*centre, axis))
        return &standing_for(geometry);
    for (const mirroring &known : mirrorings(geometry))
        if (known.axis->same_set(axis))
            return known.image;
    return nullptr;
}

// The middle is compared by position, so another geometry in the same place matches. Unlike
// contacts, these entries are not made unique, and an end may appear twice.
contact_facts::geometry_list contact_facts::balanced_with(const g_node &end, const g_node &middle) const {
    geometry_list others;
    if (const auto found = balances_.find(end.rigid_label);
        found != balances_.end() && found->second.size() <= CROWDED_LINK_COUNT)
        for (const auto [third, other] : found->second)
            if (third->same_position_label(middle))
                others.push_back(other);
    return others;
}

} // namespace sketch_solver
