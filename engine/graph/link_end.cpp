#include "engine/graph/link_end.h"

#include "engine/graph/d_node.h"
#include "engine/graph/visit_mark.h"
#include "engine/nodes/g_node/g_node.h"

#include <cassert>

namespace sketch_solver {

bool link_list::has_enabled_ends_first() const {
    return empty() || (first()->is_enabled() == (active_ > 0) &&
                       static_cast<link_end *>(last())->is_enabled() == (active_ == total()));
}

void link_list::move_all_to(link_list &other) {
    if (&other == this)
        return;
    while (link_end *end = first())
        end->move_link_to_list(other);
}

void link_list::enable_all_and_sort() {
    // Enabling takes the last end to the front, so the ends keep their order.
    while (active_ < total())
        static_cast<link_end *>(last())->enable_link();
    sort();
}

link_end::link_end(connector *connection, link_list &list)
    : node(&list), connection_(connection), type_(connection->type) {
    ++list.active_;
    list.owner()->note_link(type_);
}

void link_end::change_type(dimension_type_code type) {
    type_ = type;
    owner_node()->note_link(type);
}

void link_end::remove() {
    if (is_enabled())
        --list().active_;
    node::remove();
}

int link_end::sort_key() const { return connection_->sort_key(); }

int link_end::compare_to(const node &other) const {
    return connection_->compare_to(*static_cast<const link_end &>(other).connection_);
}

d_node *link_end::dimension() const {
    // By the type, so as not to fetch the connection, which lies elsewhere in memory. An equation has none.
    const bool is_dimension = type_ >= GRX_DISTANCE && type_ != GRX_RADIUS && type_ != GRX_MAJOR_RADIUS &&
                              type_ != GRX_MINOR_RADIUS;
    assert(is_dimension == connection_->is_d_node());
    return is_dimension ? static_cast<d_node *>(connection_) : nullptr;
}

void link_end::pair_with(link_end &other) {
    partner_ = &other;
    other.partner_ = this;
}

g_node *link_end::node_or_set() const { return owner_node()->rigid_body(); }

g_node *link_end::other_node() const {
    return dimension() ? dimension()->other_node_of(owner_node()) : nullptr;
}

void link_end::disable_link() {
    if (disabled_)
        return;
    move_to_back();
    disabled_ = true;
    --list().active_;
    assert(list().has_enabled_ends_first());
}

void link_end::enable_link() {
    if (!disabled_)
        return;
    move_to_front();
    disabled_ = false;
    ++list().active_;
    assert(list().has_enabled_ends_first());
}

void link_end::move_link_to_list(link_list &target) {
    target.owner()->note_link(type_);
    if (disabled_) {
        append_to(target);
        return;
    }
    --list().active_;
    move_to_list(&target);
    ++target.active_;
}

void link_end::move_to_node(g_node &geometry) { move_link_to_list(geometry.links); }

void link_end::move_to_radius_list(g_node &geometry) { move_link_to_list(geometry.radius_links); }

bool link_end::treats_node_as_point() const {
    return owner_node()->kind() != GRX_CIRCLE || (dimension() && dimension()->acts_on_centre(*owner_node()));
}

bool link_end::point_like_toward_circle(const g_node &circle) const {
    return circle.is_circle_kind() &&
           (!owner_node()->same_set(circle) || owner_node()->is_point_like() || treats_node_as_point());
}

bool only_concentric_links(const g_node &geometry, bool any_single_link) {
    if (any_single_link && geometry.links.active() == 1)
        return true;
    for (const link_end *end : geometry.links.enabled())
        if (end->type() != GRX_CONCENTRIC)
            return false;
    return true;
}

link_end *link_chain_end(const link_end &start) {
    // The connections by which a group is placed as a whole can close the chain to a ring.
    visited_set<g_node> passed;
    link_end *end = start.partner_end();
    for (;;) {
        g_node &reached = *end->owner_node();
        if (reached.links.active() != 1 || reached.is_plainly_fixed() || !passed.insert(&reached))
            return end;
        link_end *onward = reached.links.first()->partner_end();
        if (onward->is_enabled())
            return end;
        end = onward;
    }
}

} // namespace sketch_solver
