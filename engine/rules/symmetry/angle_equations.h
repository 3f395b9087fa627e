#pragma once

// What symmetries say of directions, as linear equations between their angles.

#include "engine/rules/symmetry/mirror_map.h"

#include <cstdint>
#include <unordered_map>
#include <unordered_set>
#include <vector>

namespace sketch_solver {

/// The unknowns are the angles of direction classes, in right angles. A direction is the same after half a
/// turn, so each equation leaves a choice, and the drawing makes it.
class angle_equations {
public:
    /// Whether the symmetries that were added before imply the angle part of this one. If not, it is added.
    bool implies_or_adds(const symmetry &pair);

    /// PARALLEL or PERPENDICULAR.
    struct relation {
        g_node *first;
        dimension_type_code type;
        g_node *second;
    };
    /// One for each direction class that the symmetries tie to another.
    std::vector<relation> implied_relations() const;

private:
    struct term {
        int direction;
        std::int64_t factor;
    };
    /// The sum of the terms is the constant.
    struct equation {
        small_array<term, 4> terms;
        double constant = 0.0;

        void add(int direction, std::int64_t factor);
        void add(std::int64_t factor, const equation &other);
        /// False when its numbers have become too large to go on with.
        bool reduce_factors();
    };

    struct direction_class {
        g_node *member;
        bool is_member_turned; ///< by a right angle against its class
        double drawn_angle;
    };

    double drawn_angle(g_node &geometry);
    bool eliminate_known(equation &row) const;

    std::unordered_map<int, equation> solved_for_; ///< by a direction that no later equation contains
    std::unordered_set<int> seen_;
    std::unordered_map<int, direction_class> classes_;
};

} // namespace sketch_solver
