#pragma once

#include "engine/base/small_array.h"
#include "engine/graph/node.h"
#include "engine/graph/visit_mark.h"

#include <optional>

namespace sketch_solver {

class connector;
class g_node;
class link_end;
class r_node;

/// Steers a walk over the network of a geometry (`g_node::visit`) and does its work on what it is shown.
///
/// Every place where the walk could go next is offered to one operation, which answers whether it goes there.
/// The walk marks the nodes that it enters through `enter`, so that several walks with one functor enter each
/// node once. A functor with a mark of its own clears it when it is destroyed; nodes that it has entered must
/// not be erased before that, or before `clear_marks`.
class node_functor {
public:
    virtual ~node_functor();

    node_functor(const node_functor &) = delete;
    node_functor &operator=(const node_functor &) = delete;

    /// Marks the node; false when it was marked already. Marking a node before the walk keeps the walk out.
    bool enter(node &entered) {
        if (has_entered(entered))
            return false;
        entered.marks |= bit_;
        entered_.push_back(&entered);
        return true;
    }

    bool has_entered(const node &candidate) const { return (candidate.marks & bit_) != 0; }

    /// Unmarks all that this functor has entered, after which it can walk again.
    void clear_marks();

    /// A node has been entered; false stops the walk at it.
    virtual bool visit_node(g_node &) { return true; }

    /// Called for every arrival at a geometry, also when it was not entered. `incoming` is null at a start.
    virtual void leave_node(g_node &, link_end * /*incoming*/) {}

    /// A link end of the node, enabled or not: go on to its far node?
    virtual bool cross_link(link_end &) { return true; }

    virtual void note_radius_link(r_node &) {}

    /// The set whose member the node is.
    virtual bool enter_set(g_node & /*set*/) { return false; }

    /// `member` has been placed by a group: enter that group?
    virtual bool enter_group(g_node & /*member*/) { return false; }

    /// Enter the node that `image` copies, respectively that `proxy` stands for?
    virtual bool enter_image_source(g_node & /*image*/) { return true; }
    virtual bool enter_proxy_target(g_node & /*proxy*/) { return false; }

    virtual bool enter_owned_node(g_node & /*owned*/) { return true; }
    virtual bool enter_offset(g_node & /*offset*/) { return true; }

    /// A link end whose connection computes its value: the node to enter on the other side of the ring, or
    /// null.
    virtual g_node *computed_target(link_end &) { return nullptr; }

    /// The walk has arrived at a value node by this link end of that node: go on from there?
    virtual bool enter_value_node(link_end & /*arrival*/) { return false; }

    /// A link end of a value node: enter both ends of its connection?
    virtual bool cross_value_node_link(link_end &) { return false; }

    /// The link end on the variable that holds a connection's value: enter the variable?
    virtual bool enter_value_holder(link_end &) { return false; }

    /// A term link of the node: go to its equation?
    virtual bool cross_term_link(link_end &) { return false; }

    /// An equation has been entered: go on to the nodes of its terms?
    virtual bool visit_e_node(connector & /*equation*/) { return true; }

protected:
    /// Takes a mark of its own.
    node_functor();

    /// Uses the caller's mark, and leaves it on the nodes unless `clear_marks` is called.
    explicit node_functor(const visit_mark &borrowed);

private:
    std::optional<visit_mark> own_mark_;
    unsigned bit_;
    small_array<node *> entered_;
};

/// Base of the walks over what a scaling would change: they do not cross connections that relate directions,
/// nor go to variables, since nothing that is tied to one is scaled.
class non_angular_link_functor : public node_functor {
public:
    bool cross_link(link_end &end) override;
    bool enter_image_source(g_node &image) override;
    bool enter_owned_node(g_node &owned) override;

protected:
    /// `allowed` is the one retired connection that is crossed all the same; may be null.
    explicit non_angular_link_functor(const connector *allowed = nullptr) : allowed_(allowed) {}
    explicit non_angular_link_functor(const visit_mark &borrowed) : node_functor(borrowed) {}

private:
    const connector *allowed_ = nullptr;
};

} // namespace sketch_solver
