#pragma once

namespace sketch_solver {

class solve_geometry;

/// Keeps the shape of an internal point or line on the geometry that it was derived from.
class shape_follower {
public:
    virtual ~shape_follower() = default;
    virtual void apply(solve_geometry &shape) = 0;
};

} // namespace sketch_solver
