#pragma once

#include <map>
#include <tuple>

namespace sketch_solver {

class d_node;
class numeric_cluster;

/// Decides which of the relations that make a direction, a position or a radius equal need rows when they end
/// on a member of a set.
///
/// A member has no unknowns that others could share, so such a relation is an equation. But two geometries
/// that are tied to one member do share theirs, and then the second equation would only repeat the first.
class set_alignments {
public:
    explicit set_alignments(numeric_cluster &aligned) : cluster_(aligned) {}

    /// True for a connection of any other sort. Each connection is to be asked about once.
    bool says_something_new(const d_node &connection);

private:
    /// An aspect, the code of the record that has the quantity, and for a member the label that tells which.
    using quantity = std::tuple<int, int, int>;

    quantity root_of(quantity member);

    numeric_cluster &cluster_;
    std::map<quantity, quantity> joined_to_;
};

} // namespace sketch_solver
