#pragma once

#include "engine/base/pooled.h"
#include "engine/base/type_codes.h"
#include "engine/graph/node.h"

namespace sketch_solver {

class connector;
class d_node;
class g_node;
class link_end;

/// The ends of the connections that reach one geometry node. The first `active` members are exactly the
/// enabled ends, and the disabled ones follow; only the operations of `link_end` may move a member.
class link_list : public node_list {
public:
    /// `owner` is a geometry node.
    explicit link_list(node *owner) : node_list(owner) {}

    g_node *owner() const; // in g_node.h
    int active() const { return active_; }
    int total() const { return count(); }

    /// The first end, enabled or not; null when there is none.
    link_end *first() const;
    /// A loop over these may disable, move or remove the end that it is given.
    member_range<link_end> enabled() const { return {node_list::first(), active_}; }
    member_range<link_end> all() const { return members<link_end>(); }

    /// Hands every end over to `other`, each enabled or disabled as it is.
    void move_all_to(link_list &other);
    /// Enables every end and orders the ends as their connections are ordered.
    void enable_all_and_sort();

private:
    friend class link_end;

    /// The invariant, as far as the two ends of the list show it.
    bool has_enabled_ends_first() const;

    int active_ = 0;
};

/// Where a connection meets one of the nodes that it constrains. The connection owns its ends, which live
/// on the link lists of the nodes. Disabling an end hides the connection from that node alone.
class link_end : public node, public pooled<link_end> {
public:
    /// Joins `list` at the front, enabled and without a partner.
    link_end(connector *connection, link_list &list);

    void remove() override;
    int sort_key() const override;
    int compare_to(const node &other) const override;

    connector *connection() const { return connection_; }
    /// That of the connection, kept here so that a search by type reads nothing but the links.
    dimension_type_code type() const { return type_; }
    /// The connection as a dimension; null for a radius.
    d_node *dimension() const;

    /// The end of the same connection on the other node; null for a connection with one end.
    link_end *partner_end() const { return partner_; }
    /// Makes this end and `other` each other's partner.
    void pair_with(link_end &other);

    link_list &list() const { return *static_cast<link_list *>(owner()); }
    g_node *owner_node() const { return list().owner(); }
    /// The node of the partner end, which must exist.
    g_node *far_node() const { return partner_->owner_node(); }
    /// The end's node, or the set that holds it.
    g_node *node_or_set() const;
    /// The node that a three-ended connection pairs with this end's node; null for other connections.
    g_node *other_node() const;
    /// The next end in the ring of the same list.
    link_end *next_end() const { return static_cast<link_end *>(next()); }

    bool is_enabled() const { return !disabled_; }
    bool is_disabled() const { return disabled_; }
    /// Moves an enabled end to the back of its list.
    void disable_link();
    /// Moves a disabled end to the front of its list.
    void enable_link();

    /// Moves an enabled end to the front of `target`, a disabled one to its back.
    void move_link_to_list(link_list &target);
    void move_to_node(g_node &geometry);
    void move_to_radius_list(g_node &geometry);

    /// False only on a circle that the connection holds by its rim.
    bool treats_node_as_point() const;
    /// Whether `circle` is a circle and this end's node stands for a point towards it.
    bool point_like_toward_circle(const g_node &circle) const;

private:
    friend class d_node; // whose type may change
    void change_type(dimension_type_code type);

    connector *connection_;
    link_end *partner_ = nullptr;
    dimension_type_code type_;
    bool disabled_ = false;
};

inline link_end *link_list::first() const { return static_cast<link_end *>(node_list::first()); }

/// The first connection between the two nodes, enabled or not, that `accepts`; null when there is none. Takes
/// time in proportion to the links of the node that has fewer.
template <class Predicate>
d_node *find_connection_between(const link_list &one, const link_list &other, Predicate accepts) {
    const bool from_one = one.total() <= other.total();
    const g_node *far = from_one ? other.owner() : one.owner();
    for (link_end *end : (from_one ? one : other).all())
        if (end->far_node() == far && accepts(*end->dimension()))
            return end->dimension();
    return nullptr;
}

/// Whether all enabled connections of the node are CONCENTRIC; with `any_single_link`, one connection of
/// another type passes too if it is the only one.
bool only_concentric_links(const g_node &geometry, bool any_single_link);

/// Follows the connection of `start`, and on through free nodes that were placed from a single connection,
/// and answers the end at which that chain stops.
link_end *link_chain_end(const link_end &start);

} // namespace sketch_solver
