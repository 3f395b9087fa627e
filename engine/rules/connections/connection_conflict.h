#pragma once

// Which of two connections that state one relation gives way.

namespace sketch_solver {

class d_node;

/// The higher, the more a connection says besides its relation.
enum connection_origin : int {
    ORIGIN_PLAIN = 0,
    ORIGIN_PARAMETER_LINK = 1,
    ORIGIN_FREE_PARAMETER = 2,
    ORIGIN_FIXED_PARAMETER = 3,
    ORIGIN_DEPENDENCE_TWIN = 4,
    ORIGIN_SETUP_PASS = 5,
};

connection_origin connection_origin_rank(const d_node &connection);

enum conflict_result : int { NEITHER_GAVE_WAY = 0, FIRST_GAVE_WAY = 1, SECOND_GAVE_WAY = 2 };

struct connection_conflict {
    d_node &first;
    d_node &second;
    /// The lists of a ring that is wound more than once say nothing of the order of its instances.
    bool goes_by_shape = false;

    /// Retires the one of lower rank as REDUNDANT. Of equal ones that is the second, or else the one whose
    /// first end comes later in the order of shapes.
    conflict_result resolve() const;
};

} // namespace sketch_solver
