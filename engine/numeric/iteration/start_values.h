#pragma once

#include "engine/base/transform.h"
#include "engine/base/vector2.h"
#include "engine/curves/curve_handle.h"
#include "engine/numeric/cluster/cluster_records.h"

#include <array>
#include <vector>

namespace sketch_solver {

class numeric_cluster;

/// Where the members of a cluster and the help points of its dimensions stood at one moment, to go back there
/// exactly. Valid while the evaluation mode stays the same.
class start_values {
public:
    /// Replaces what was saved, and reuses its storage.
    void save(const numeric_cluster &cluster);
    void restore(numeric_cluster &cluster) const;

private:
    struct member_place {
        transform motion;
        vector2 reference_point;
        std::array<component_fix, max_components> fixed;
        double value; ///< of a value node
    };
    struct help_place {
        curve_handle *handle;
        curve_handle saved;
    };

    std::vector<member_place> member_places;
    std::vector<help_place> help_places;
};

/// When all the referred geometry has moved, carries the members along by its average motion: they then start
/// from the shape that they had, and do not have to be pulled into it.
void follow_referred_geometry(numeric_cluster &cluster);

} // namespace sketch_solver
