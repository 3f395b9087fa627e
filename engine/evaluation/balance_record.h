#pragma once

namespace sketch_solver {

/// What a count of freedoms and constraints finds in a partition. Records add up to that of the whole sketch.
struct balance_record {
    int geometry_freedoms = 0;    ///< first answer of the balance: freedoms of the geometry that is not fixed
    int constrained_freedoms = 0; ///< second answer: how many of them the constraints take

    int constraint_count = 0;
    int taken_freedoms = 0;     ///< by the counted constraints alone
    int held_freedoms = 0;      ///< removed by fixing
    int temporary_freedoms = 0; ///< the part of `held_freedoms` that belongs to the engine's own geometry
    int class_count = 0;        ///< classes of geometry with one direction or one centre
    int representative_count = 0;
    int last_rigid_freedoms = 0; ///< of the geometry counted last; matters only when it is the only one
    int copy_count = 0;
    bool all_auxiliary = true;
    bool only_points_and_lines = true;

    void add(const balance_record &other);
};

/// The third answer of the balance: how many freedoms the counted geometry has as one rigid body.
int balance_status(const balance_record &record);

} // namespace sketch_solver
