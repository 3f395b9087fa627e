#pragma once

// Random sketches that ruler and compass can draw, together with their solution.

#include "tests/support/sketch.h"

#include <random>

namespace sketch_solver::test {

/// Random numbers that are the same with every standard library.
class dice {
public:
    explicit dice(unsigned seed) : bits_(seed) {}

    std::size_t below(std::size_t count) { return bits_() % count; }
    bool one_in(std::size_t count) { return below(count) == 0; }
    double between(double low, double high) { return low + (high - low) * (bits_() / 4294967296.0); }
    vector2 within(double reach) { return {between(-reach, reach), between(-reach, reach)}; }

    template <class Container>
    decltype(auto) pick(Container &&choices) {
        return std::begin(choices)[static_cast<std::ptrdiff_t>(below(std::size(choices)))];
    }

private:
    std::mt19937 bits_;
};

/// A dimension that helps to place one geometry from an earlier one.
struct construction_tie {
    dimension_type_code type;
    std::size_t partner; ///< of a radius, the circle itself
    bool partner_first = false;
    double value = 0.0;
    bool has_help = false;

    distance_direction direction_kind = GRX_NOT_DIRECTED;
    vector2 direction{};
    std::size_t direction_line = 0;
};

struct construction_step {
    figure solution;
    bool is_fixed = false;
    std::vector<construction_tie> ties;
};

struct construction_options {
    int steps = 8;
    /// With a frame, the first geometries are fixed and the rest is well defined; without, it is one rigid
    /// body.
    bool fixed_frame = true;
    /// Into how many parts the sketch falls without its frame.
    int islands = 1;
    bool help_points = false;
    bool directed_distances = false;
};

/// The ties of each step take all freedoms of its geometry and cross at a good angle, so a drawing that is a
/// little off leaves no doubt which solution it means.
struct construction {
    construction(dice &random, const construction_options &options);

    /// Moves the solution a little, and gives the dimensions the values that they have there.
    void vary(dice &random);
    /// Lets the directed distances of a step change their directions among themselves. False when they would
    /// then leave a doubt, and stay as they are.
    bool redirect(std::size_t index);

    /// What `tie` of step `index` is between these geometries, which stand for the steps.
    dimension describe(std::size_t index, const construction_tie &tie,
                       const std::vector<geometry *> &geometries) const;

    std::vector<construction_step> steps;
};

/// Shifted and resized by up to `reach`, and turned by up to a tenth of that.
figure disturbed(figure drawn, double reach, dice &random);

} // namespace sketch_solver::test
