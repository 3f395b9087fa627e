#pragma once

// The rows of the placement tables in which a spoke of a pattern takes part.

#include "engine/placement/drivers/placing_link.h"
#include "engine/placement/patterns/pattern_steps.h"

namespace sketch_solver {

/// Of any spoke of the relation.
instance_pair instances_of(const d_node &spoke);

/// The spoke that leaves the pattern notes in which sense the instances run. Answers NO_ORIENTATION, or
/// NOT_RECORDABLE where no closed form places the pattern from this spoke alone.
int record_pattern_spoke_side(link_end &end);
placement_level place_from_pattern_spoke(const placing_link &spoke, transform &motion);

/// For any two links; those that hold no pattern spoke are neither recordable nor placed.
int record_pattern_pair_side(const sorted_links &links);
placement_level place_pattern_pair(const sorted_links &links, int orientation, transform &motion);

} // namespace sketch_solver
