#pragma once

#include "engine/base/cyclic_counter.h"
#include "engine/evaluation/evaluation_request.h"

namespace sketch_solver {

/// What a drag asks of one geometry.
struct drag_target {
    transform motion;
    std::optional<double> radius;
};

/// A little off where the geometry is. `step` varies how far, and `sense` is 1 or -1.
drag_target nudged_target(const listed_geometry &entry, double step, double sense);
void apply_target(const listed_geometry &entry, const drag_target &target);

/// Whether the geometry is only to move, or asks for the radius that it has.
bool keeps_size(const listed_geometry &entry);
/// Whether one motion is asked of all.
bool move_as_one(listed_geometries listed);

/// What is listed, and the curves that go where listed points go: their centres, or two points on them.
std::vector<listed_geometry> with_curves_between(listed_geometries listed);
/// What is listed, and the points where listed curves meet, if all goes by one motion: no point of a line can
/// be pulled.
std::vector<listed_geometry> with_points_between(listed_geometries listed);

/// Only the drag itself moves what is held, and no point of a free-form curve can be pulled but its ends.
bool has_place_to_pull(const listed_geometry &entry);

bool is_unsolved(const listed_geometry &entry);
/// Whether the geometry has made the whole motion, its turn too; only a line may have slid along itself.
bool has_reached_target(const listed_geometry &entry);
/// How far the step has left the geometry from its target. A line may slide along itself.
double miss_of(const listed_geometry &entry);
double miss_of(listed_geometries listed);

/// Geometry that moves by one matrix is nudged as one too; any other must lose its accidental relations.
template <class Operation>
void for_each_nudge(listed_geometries listed, bool one_matrix, Operation operation, double sense = 1.0) {
    cyclic_counter step(10);
    for (const listed_geometry &entry : listed) {
        operation(entry, nudged_target(entry, step.ratio(), sense));
        if (!one_matrix)
            step.step();
    }
}

} // namespace sketch_solver
