// Of contacts that a pattern repeats, one stays.

#include "engine/rules/patterns/pattern_contacts.h"

#include "engine/base/solving_context.h"
#include "engine/rules/connections/connection_order.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/fixed_geometry/anchored_lines.h"
#include "engine/rules/patterns/pattern_map.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>
#include <tuple>

namespace sketch_solver {

namespace {

/// Also the centre of a fixed hole.
bool is_known_place(g_node &geometry) {
    return geometry.is_held() ||
           (geometry.is_point() && few_neighbours(geometry, GRX_CONCENTRIC, &g_node::is_held).size() > 0);
}

/// Those that follow from fixed geometry first, as where the centre line and one of two mirrored holes are
/// fixed; then those near the dimensions. Where that leaves a choice, all that stay should lie on one copy,
/// so that it can be constructed before its images: the one that was drawn first.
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

/// The contacts, in classes of those that are images of each other. In a grid a contact is the image of
/// others under each pattern, so the classes are closed over all of them.
class contact_classes {
public:
    contact_classes(const pattern_map &patterns, const std::vector<d_node *> &contacts)
        : patterns_(patterns), contacts_(contacts) {
        for (int index = 0; index < static_cast<int>(contacts.size()); ++index)
            enter_images(*contacts[index], index);
        firsts_.assign(static_cast<std::size_t>(classes_.size()), -1);
        mirrored_by_.resize(firsts_.size());
        for (int index = 0; index < static_cast<int>(contacts.size()); ++index)
            if (const auto place = classes_.find({0, index}); place && firsts_[place->root] < 0)
                firsts_[place->root] = index;
    }

    /// Whether any contact is the image of another.
    bool have_images() const { return have_images_; }

    /// The first of each class stays, unless the class mirrors another.
    void prune_images() {
        std::vector<const d_node *> staying(mirrored_by_);
        for (int index = 0; index < static_cast<int>(contacts_.size()); ++index) {
            d_node &contact = *contacts_[index];
            const auto place = classes_.find({0, index});
            if (!place || contact.first_end->is_disabled())
                continue;
            const d_node *&first = staying[place->root];
            if (!first)
                first = &contact;
            else if (!contact.has_flag(D_PARAMETER_NODES))
                contact.retire(PRUNED);
        }
    }

    /// A mirror image of what will go as an image says nothing new either, as in a triangle whose sides are a
    /// ring and which is mirrored as well. That the mirror maps a point onto itself may be known from a
    /// contact that will go as well, so this comes first.
    void prune_mirrored_images(const mirror_map &mirrors) {
        for (int index = 0; index < static_cast<int>(contacts_.size()); ++index)
            if (contacts_[index]->first_end->is_enabled() && !contacts_[index]->has_flag(D_PARAMETER_NODES))
                prune_if_mirrors_an_image(index, mirrors);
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

    std::optional<int> class_of(const d_node &connection) const {
        for (const pattern_node *pattern : patterns_.patterns_of(connection))
            if (const auto key = patterns_.image_key(connection, *pattern))
                if (const auto found = first_with_.find(*key); found != first_with_.end())
                    return classes_.find({0, found->second})->root;
        return std::nullopt;
    }

    /// Also for one and the same. None of them follows from another.
    bool are_images(const d_node &one, const d_node &other) const {
        const std::optional<int> found = class_of(one);
        return &one == &other || (found && found == class_of(other));
    }

    const d_node &first_of_class(int index) const {
        return *contacts_[firsts_[classes_.find({0, index})->root]];
    }

    /// Two points on one line across the axis: fixed geometry may put the one there in any case, so it is
    /// their symmetry that gives up saying so.
    void prune_if_mirrors_an_image(int index, const mirror_map &mirrors) {
        d_node &contact = *contacts_[index];
        const auto own_class = classes_.find({0, index});
        const d_node &own_first = own_class ? first_of_class(index) : contact;
        if (own_class && mirrored_by_[own_class->root])
            return;
        g_node &first = *contact.first_end_node(), &second = *contact.second_end_node();
        for (const auto &[end, other] : {std::pair(&first, &second), std::pair(&second, &first)})
            for (const symmetry &pair : mirrors.of(*end))
                if (const mirror_image far = mirrors.image_of(*other, pair.axis);
                    far && !(far.reason && are_images(*far.reason, contact))) {
                    const bool is_across =
                        end->is_point() && other->is_line() && other->opposite_direction_label(pair.axis);
                    // Two that both stay are left to the rules of symmetry, which choose by what is
                    // dimensioned.
                    const d_node *staying =
                        staying_image(contact.type, pair.second, *far.node, is_across ? nullptr : &own_first,
                                      !is_across && &own_first != &contact);
                    if (!staying || (!is_across && own_first.is_out_of_play()))
                        continue;
                    if (is_across)
                        pair.hub.release_directions();
                    else if (own_class)
                        mirrored_by_[own_class->root] = staying;
                    else
                        contact.retire(PRUNED);
                    return;
                }
    }

    /// The contact that stays of the class to which one between the two belongs, or would belong; null when
    /// there is none, when it is `leaving`, and unless `may_be_itself` when it joins the two itself.
    const d_node *staying_image(dimension_type_code type, const g_node &one, const g_node &other,
                                const d_node *leaving, bool may_be_itself) const {
        for (const g_node *end : {&one, &other})
            for (const pattern_node *pattern : patterns_.patterns_of(*end)) {
                const auto key = patterns_.image_key(type, one, other, *pattern);
                const auto found = key ? first_with_.find(*key) : first_with_.end();
                if (found == first_with_.end() || mirrored_by_[classes_.find({0, found->second})->root])
                    continue;
                const d_node &staying = first_of_class(found->second);
                const bool joins_them = staying.first_end_node()->same_set(one)
                                            ? staying.second_end_node()->same_set(other)
                                            : staying.first_end_node()->same_set(other) &&
                                                  staying.second_end_node()->same_set(one);
                if (&staying != leaving && (may_be_itself || !joins_them) && staying.first_end->is_enabled())
                    return &staying;
            }
        return nullptr;
    }

    const pattern_map &patterns_;
    const std::vector<d_node *> &contacts_;
    step_classes<int> classes_;
    step_map<int> first_with_;
    std::vector<int> firsts_; ///< by class
    /// By class: what implies all of it.
    std::vector<const d_node *> mirrored_by_;
    bool have_images_ = false;
};

} // namespace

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

} // namespace sketch_solver
