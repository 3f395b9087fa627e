/*
 * Makes images that stand in for a geometry or a set, and dissolves them again. An image starts
 * from the labels, measures and transform of its source, and passes the statuses it records back
 * to it. When it is dissolved, its connections, radii and own images go over to the target or the
 * source before it is erased; a set image first does this for its member images.
 */
#include "engine/nodes/sets/member_images.h"

#include "engine/graph/d_node.h"
#include "engine/nodes/sets/attached_node.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"

namespace sketch_solver {
namespace {

// For this kind attached_node_for() returns null, so that the radius is not shared through an
// attached node.
void keep_radius(g_node &circle) { circle.change_kind(GRX_CIRCLE_IN_SET); }

/// The radii of an image and its source are one again when the two are.
void merge_radius_links(g_node &image, g_node &target) {
    // Each branch takes the link off the image's list, which ends the loop. The target is asked
    // for an attachment before attached_node_for() is called, because that would make a node where
    // there is none.
    while (link_end *end = image.radius_links.first()) {
        r_node &radius = *end->connection()->as_r_node();
        if (radius.geometry == &image && !radius.computes_value())
            radius.remove(); // the target has the original
        else if (radius.computes_value() && target.find_attachment_r_node(radius.type) &&
                 attached_node_for(target, radius.type) == &static_cast<attachment_r_node &>(radius).attached)
            static_cast<attachment_r_node &>(radius).erase_with_attachment();
        else
            end->move_to_radius_list(target);
    }
}

} // namespace

template <class Base>
member_image_part<Base>::member_image_part(g_node &source, node_list &list)
    : Base(std::make_unique<solve_geometry_copy>(*source.shape), list), source_(&source) {
    this->g_node::reset_solution();
    this->set_transform_for_mode(source.shape->selected_transform());
    for (int g_node::*field : {&g_node::rigid_label, &g_node::direction_label, &g_node::centre_label,
                               &g_node::radius_label, &g_node::extra_label, &g_node::drag_level})
        this->*field = source.*field;
    this->measure = source.measure;
    this->drag_distance = source.drag_distance;
    if (const drag_record_code code = source.record_code(); code != DRAG_RECORD_NONE)
        this->make_drag_record().code = code == DRAG_RECORD_HELD ? DRAG_RECORD_DRAGGED : code;
    source.add_owned_node(*this);
}

template <class Base>
void member_image_part<Base>::record_status(g_status_code new_status) {
    if (this->is_plainly_frozen())
        source_->record_status(G_FROZEN);
    source_->record_status(new_status);
    // Read back from the root source, since what it holds after recording may differ from
    // `new_status`. The set learns that value, unless it is fixed or frozen.
    const g_status_code recorded = source_node()->public_status;
    if (g_node *set = this->containing_set(); set && recorded != G_FIXED && recorded != G_FROZEN)
        set->record_status(recorded);
}

template <class Base>
void member_image_part<Base>::image_hook(g_node &target) {
    assert(target.source_node() == source_node() && &target != this);
    if (this->is_plainly_frozen())
        target.fix_state = FIX_FROZEN;
    while (link_end *end = this->links.first())
        end->move_to_node(target);
    merge_radius_links(*this, target);

    source_->remove_owned_node(*this);
    for (g_node *owned : this->owned_nodes) {
        // A target that is itself an image of this one moves up to this image's source, or it
        // would become its own source. In a chain S, A, T, hooking A onto T leaves T an image of
        // S, and the other images of A become images of T.
        g_node &heir = owned == &target ? *source_ : target;
        owned->set_image_word(heir);
        heir.add_owned_node(*owned);
    }
    this->remove();
}

template class member_image_part<g_node>;
template class member_image_part<set_node>;

// ---- Images of sets ----

set_image_node::set_image_node(set_node &source, node_list &list) : member_image_part(source, list) {
    for (g_node *member : source.members.members<g_node>())
        if (!member->all_links_take_no_freedoms())
            make_member_image(*member, members);
}

void set_image_node::remove() {
    members.remove_all();
    set_node::remove();
}

void set_image_node::image_hook(g_node &target) {
    // Member images go back to their own sources, not to members of the target. They must go
    // first, because the call below ends in remove(), which clears the member list.
    for (g_node *member : members.members<g_node>())
        member->image_hook(*member->companion_node());
    member_image_part::image_hook(target);
}

// ---- Images of members ----

image_r_node::image_r_node(g_node &image, const r_node &original, node_list &owner)
    : r_node(nullptr, image, &owner, original.type), original_(original) {
    begin_evaluation();
}

g_node &make_member_image(g_node &member, node_list &list) {
    g_node &image = *new set_member_image(member, list);
    if (member.is_plainly_frozen())
        image.fix_state = FIX_FROZEN;
    if (member.is_circle_kind()) {
        keep_radius(image);
        if (!member.is_plainly_fixed())
            keep_radius(member);
    } else if (!member.is_plainly_fixed() && image.containing_set()->companion_node() == nullptr) {
        // The member is about to leave the set, which alone knows its size.
        attach_radii(image, member);
        // Settling takes a link out of the enabled ones, so the front is fetched anew until none
        // is left.
        while (link_end *end = image.radius_links.enabled().front())
            end->connection()->as_r_node()->settle_resolved();
    }
    return image;
}

void hand_over_inner_links(const g_node &member, g_node &heir) {
    for (link_end *end : member.links.all())
        if (end->dimension()->ends_in_one_set())
            end->move_to_node(heir);
}

} // namespace sketch_solver
