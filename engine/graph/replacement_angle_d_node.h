#pragma once

#include "engine/graph/d_node.h"

namespace sketch_solver {

/// The PERPENDICULAR or PARALLEL that is solved in place of an angle between two lines whose value makes it
/// one. It gives that angle its status, and the plan holds only while the value stays.
class replacement_angle_d_node final : public d_node {
public:
    /// Takes `replaced` out of the evaluation.
    replacement_angle_d_node(d_node &replaced, dimension_type_code relation, node_list &owner);

    d_status_code merge_d_status(d_status_code status) override;
    bool premise_holds() const override;

private:
    d_node &replaced_;
    const double angle_;
};

} // namespace sketch_solver
