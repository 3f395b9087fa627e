#pragma once

// Random frameworks that are rigid by construction and that ruler and compass cannot solve.

#include "tests/support/sketch.h"

#include <random>
#include <vector>

namespace sketch_solver::test {

struct framework_recipe {
    unsigned seed = 0;
    int points = 6; ///< at least six
    /// Adds a line for every three points and a circle for every five, with angles, tangencies and the like.
    bool with_curves = false;
    /// Fixes two of the geometries; otherwise the framework floats.
    bool anchored = false;
    /// The points lie in a square with this side and this lower left corner.
    double size = 100.0;
    vector2 corner{};
    /// So many further figures are mirror images, axes, midpoints, or of equal radius or distance.
    int relations = 0;
    /// So many parallel lines, between which small pieces hang, each with one point of the piece before it.
    int rails = 0;
    /// The chance of any figure to be fixed. Above zero, what ruler and compass can solve is welcome too.
    double fixed_share = 0.0;
};

/// A dimension between figures of a framework, which are given by their indices. Its value is what it
/// measures in the solution. Of two ends of different kinds a line comes last, and a point first.
struct tie {
    dimension_type_code type;
    std::vector<int> ends;
};

/// Made from a known solution: dimensions are measured on it and taken as long as each says something new,
/// until no freedom is left. They go to the least tied figures first, so that few can be placed on their own.
class framework {
public:
    explicit framework(const framework_recipe &wanted);

    /// Adds the framework to `target`, each free figure `offset` times the size away from the solution, with
    /// directions and radii as far off. A drawing tells the solver the sides, so none is drawn wrong.
    /// Answers the geometries in the order of `solution`; the dimensions are added in that of `ties`.
    std::vector<geometry *> draw(sketch &target, double offset);

    /// How many figures are left when those that can be placed after all others are taken away one by one.
    int core_size() const;

    const framework_recipe recipe;
    std::vector<figure> solution;
    std::vector<tie> ties;

private:
    using gradient = std::vector<double>;

    // The distributions of the standard library differ between its implementations; its engines do not.
    double uniform(double low, double high);
    vector2 any_direction();
    int any_below(int count);

    bool generate();
    int add_figure(const figure &shape);
    void add_points();
    void add_rails();
    void add_line(int number);
    void add_circle(int number);
    void add_related_figure();
    void add_mirror_image();
    void add_axis();
    void add_equidistant_point();
    void add_point_at_equal_distance();
    void add_circle_or_centre();
    int any_of_kind(geometry_type_code kind);
    vector2 any_place();
    int freedoms_left() const;

    int least_tied_figure();
    bool share_a_piece(int first, int second) const;
    void offer_dimension(double least_news);
    bool offer(const tie &candidate, double least_news);
    std::vector<gradient> gradients(const tie &measured) const;

    figure displaced(figure shape, double offset);
    bool keeps_sides(int moved, const std::vector<figure> &drawn) const;
    bool share_a_line(int first, int second) const;

    std::mt19937 random;
    std::vector<bool> is_fixed;
    /// For each figure, the rows of its ties less its freedoms.
    std::vector<int> loads;
    /// Orthonormal, and spans the gradients of the ties.
    std::vector<gradient> basis;
};

} // namespace sketch_solver::test
