#pragma once

// The functors that count, collect or search, and change nothing.

#include "engine/base/ptr_stack.h"
#include "engine/graph/d_node.h"
#include "engine/graph/node_functor.h"

namespace sketch_solver {

/// Base of the searches that stay on the links of a network.
class link_search_functor : public node_functor {
public:
    bool enter_image_source(g_node &) override { return false; }
    bool enter_owned_node(g_node &) override { return false; }
};

/// Counts the held geometries that the connections still to be solved reach.
class held_count_functor final : public link_search_functor {
public:
    int count = 0;
    g_node *last = nullptr;

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool enter_set(g_node &) override { return true; }
};

/// Collects the link ends at the border of what connections with an aspect hold together.
class aspect_link_collector final : public link_search_functor {
public:
    aspect_link_collector(ptr_stack<link_end> &border, connection_aspect aspect)
        : border_(border), aspect_(aspect) {}

    bool cross_link(link_end &end) override;

private:
    ptr_stack<link_end> &border_;
    connection_aspect aspect_;
};

/// Sorts an unsolved network into the unknowns and the constraints of a numeric cluster.
class cluster_collect_functor final : public node_functor {
public:
    /// A thorough walk also goes through the copies that splitting the graph has made.
    explicit cluster_collect_functor(bool thorough) : thorough_(thorough) {}

    ptr_stack<g_node> free_nodes;
    ptr_stack<g_node> held_nodes;
    ptr_stack<connector> connections; ///< each once
    ptr_stack<connector> computed_connections;

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool visit_e_node(connector &equation) override;
    bool enter_value_holder(link_end &end) override { return end.is_enabled(); }
    bool cross_term_link(link_end &end) override { return end.is_enabled(); }
    bool enter_set(g_node &) override { return true; }
    bool enter_image_source(g_node &image) override;
    bool enter_owned_node(g_node &owned) override;
    g_node *computed_target(link_end &end) override;
    bool enter_value_node(link_end &arrival) override;
    bool cross_value_node_link(link_end &) override { return true; }

private:
    bool thorough_;
};

/// Searches a chain of enabled connections to a target.
class target_search_functor : public node_functor {
public:
    bool found = false;

    /// The walk has crossed a connection whose value is a variable.
    bool crossed_value_link = false;

    bool visit_node(g_node &geometry) final;
    bool cross_link(link_end &end) final;
    void leave_node(g_node &geometry, link_end *incoming) final;

protected:
    /// With `exact` only `wanted` itself ends the search. The link ends from the start to the target are
    /// pushed on `path`, which may be null; it stays as it was when there is no such chain.
    target_search_functor(const g_node &wanted, bool exact, ptr_stack<link_end> *path)
        : target(wanted), exact_(exact), path_(path) {}

    virtual bool link_allowed(const link_end &end) const = 0;
    virtual bool is_target(const g_node &geometry) const = 0;

    const g_node &target;

private:
    bool exact_;
    ptr_stack<link_end> *path_;
};

/// Over angular connections, to a geometry that is parallel or perpendicular to the target.
class direction_path_search final : public target_search_functor {
public:
    direction_path_search(const g_node &wanted, bool exact, ptr_stack<link_end> *path)
        : target_search_functor(wanted, exact, path) {}

private:
    bool link_allowed(const link_end &end) const override;
    bool is_target(const g_node &geometry) const override;
};

/// Over connections that give their ends one position, to a geometry that is identical to the target.
class position_path_search final : public target_search_functor {
public:
    position_path_search(const g_node &wanted, bool exact, ptr_stack<link_end> *path)
        : target_search_functor(wanted, exact, path) {}

private:
    bool link_allowed(const link_end &end) const override;
    bool is_target(const g_node &geometry) const override;
};

/// Searches a chain of PARALLEL and PERPENDICULAR connections to a line, also across splits.
class parallel_reach_functor final : public link_search_functor {
public:
    explicit parallel_reach_functor(const g_node &wanted) : target_(wanted) {}

    bool found = false;

    bool visit_node(g_node &geometry) override;
    bool cross_link(link_end &end) override;
    bool enter_set(g_node &) override { return true; }
    g_node *computed_target(link_end &end) override;

private:
    const g_node &target_;
};

} // namespace sketch_solver
