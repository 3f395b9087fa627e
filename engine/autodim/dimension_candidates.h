#pragma once

#include "engine/autodim/candidate.h"

#include <span>

namespace sketch_solver {

/// Finds the dimensions that could be added to a solved partition, at their values in the drawing, and has
/// the application weigh them.
class dimension_candidates {
public:
    explicit dimension_candidates(node_graph &partition) : partition_(partition) {}

    /// Every radius, angle and distance among `geometries`. False after an abort.
    bool find_all(std::span<g_node *const> geometries);

    /// Nothing where the geometry has no radius of this type.
    void radius_candidates(dimension_type_code type, g_node &geometry);
    /// `type` is GRX_DISTANCE or GRX_ANGLE. Nothing unless one of the two is under-defined.
    void pair_candidates(dimension_type_code type, g_node &a, g_node &b,
                         const measuring_direction &direction = {});

    /// Whether the candidate would take a freedom that the last solve has left.
    bool is_possible(const candidate &entry) const;

    candidate_heap heap{autodim_candidate_order};

private:
    void angle_candidates(g_node &first, g_node &second);
    void distance_candidates(g_node &first, g_node &second);
    void directed_candidates(const measuring_direction &direction, g_node &first, g_node &second);
    void queue_candidate(candidate entry);

    node_graph &partition_;
};

} // namespace sketch_solver
