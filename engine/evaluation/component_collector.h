#pragma once

#include <vector>

namespace sketch_solver {

class g_node;
class connector;
class visit_mark;

/// A fixed line outside any set and any equation. It does not couple the pieces of a sketch that touch it:
/// each partition gets a copy of its own.
bool is_free_standing_line(const g_node &geometry);

/// Gathers connected components, one after the other, without recursion.
///
/// Each node class names its neighbours in `collect_component`, by one call of `reach` for each. It marks
/// nothing and follows nothing itself: the collector asks every node once.
class component_collector {
public:
    enum line_policy { STOP_AT_FREE_STANDING_LINES, CROSS_FREE_STANDING_LINES };

    /// What is collected keeps `mark`, which the caller clears; a line at which the walk stops does not.
    component_collector(const visit_mark &mark, line_policy policy) : mark_(mark), policy_(policy) {}

    /// Replaces the component with the one around `start`, which must not be marked.
    void collect(g_node &start);

    /// Null and marked nodes are passed over.
    void reach(g_node *geometry);
    void reach(connector *connection);

    const std::vector<g_node *> &geometries() const { return geometries_; }
    const std::vector<connector *> &connections() const { return connections_; }
    /// The free-standing lines at which the walk stopped. They are not among `geometries`.
    const std::vector<g_node *> &boundary_lines() const { return boundary_lines_; }
    int size() const { return static_cast<int>(geometries_.size() + boundary_lines_.size()); }

private:
    const visit_mark &mark_;
    line_policy policy_;
    std::vector<g_node *> geometries_;
    std::vector<connector *> connections_;
    std::vector<g_node *> boundary_lines_;
};

} // namespace sketch_solver
