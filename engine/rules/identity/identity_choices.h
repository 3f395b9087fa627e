#pragma once

#include <algorithm>
#include <array>
#include <vector>

namespace sketch_solver {

class g_node;

/// Two lines that meet the same two points, or mirror them alike, are one line, or the points are one. So it
/// is with two circles and three points. Where nothing proves which, a rule has to choose. If the solution
/// shows the other two as one, too, the rest of the figure implies that: the choice was needless, and has
/// taken a freedom away.
struct identity_choice {
    /// Serial numbers of the application's geometry at the two points. They outlive the plan.
    std::array<int, 2> points;
    /// Nodes of the plan.
    std::array<g_node *, 2> left_apart;
};

struct identity_choices {
    std::vector<identity_choice> made;          ///< by the present plan; not those that the application made
    std::vector<std::array<int, 2>> needless{}; ///< the points of those that no plan is to make again

    bool is_needless(const std::array<int, 2> &points) const {
        return std::ranges::find(needless, points) != needless.end();
    }
};

/// The oldest geometry of the application that is identical to this one; null when there is none.
g_node *application_member(g_node &geometry);

/// The serial numbers by which a choice knows two points, the lower one first; 0 for a point at which the
/// application has nothing.
std::array<int, 2> serials_at(g_node &first, g_node &second);

} // namespace sketch_solver
