#pragma once

#include "engine/graph/visit_mark.h"

namespace sketch_solver {

class connector;
class d_node;
class e_node;
class g_node;
class r_node;
struct not_changed_options;

/// One round of measuring the connections that count as solved. What does not hold takes its network back.
class final_check {
public:
    /// With `keeps_sides`, a circle that has been turned over counts as a dimension that does not hold.
    explicit final_check(bool keeps_sides) : keeps_sides_(keeps_sides) {}

    void check(d_node &dimension);
    void check(r_node &radius);
    void check(e_node &equation);
    /// Finds what no dimension measures: geometry that has gone astray, or away from what it stands for.
    void check(g_node &geometry);

    bool found_violation = false;
    bool all_acceptable = true;

private:
    void take_back(g_node &start, not_changed_options options);
    static void put_back(g_node &geometry);
    static void blame(connector &connection);

    const bool keeps_sides_;
    visited_set<g_node> taken_back_;
};

} // namespace sketch_solver
