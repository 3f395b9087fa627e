#pragma once

#include "engine/nodes/shapes/solve_parametric.h"
#include "tests/support/track.h"

namespace sketch_solver::test {

/// A chain of Bezier pieces as a shape of the engine, without an application behind it.
class drawn_curve final : public solve_parametric {
public:
    explicit drawn_curve(figure chain)
        : solve_parametric(nullptr), chain_(std::move(chain)), path_(track_of(chain_)) {
        limits = {path_.lower, path_.upper, !path_.closed};
        break_count = static_cast<int>(path_.joints.size());
        refresh_parameter_tolerance();
    }

    curve_discontinuity discontinuity_data(int index, discontinuity_side side,
                                           bool /*current*/) const override {
        const int pieces = piece_count(chain_);
        const int joint = static_cast<int>(path_.joints.at(index - 1));
        const track_point at = side == GRX_DS_UPPER
                                   ? bezier_piece(chain_, joint, 0.0)
                                   : bezier_piece(chain_, (joint + pieces - 1) % pieces, 1.0);
        return {static_cast<double>(joint), {at.point, at.first, at.second}};
    }

    mutable int evaluations = 0;

private:
    curve_values raw_values(double t) const override {
        ++evaluations;
        const track_point at = path_.at(t);
        return {at.point, at.first, at.second};
    }

    figure chain_;
    track path_;
};

/// From (4, 0) over (0, 3) to (-4, 0), at the parameters 0, 0.5 and 1.
inline figure arch() { return bezier_chain({{4, 0}, {2, 4}, {-2, 4}, {-4, 0}}); }
/// Closed and smooth; its seam is at (4, 0).
inline figure oval() { return bezier_chain({{4, 0}, {4, 4}, {-4, 4}, {-4, 0}, {-4, -4}, {4, -4}}, true); }
/// The arch and its mirror image: closed, with corners at (4, 0) and (-4, 0).
inline figure lens() { return bezier_chain({{4, 0}, {2, 4}, {-2, 4}, {-4, 0}, {-2, -4}, {2, -4}}, true); }

} // namespace sketch_solver::test
