#pragma once

#include "tests/sketch_judge/figure_dice.h"
#include "tests/support/sketch_objects.h"

#include <deque>

namespace sketch_solver::test {

/// Geometry that is drawn solved. Whatever holds in it may be stated.
struct exact_figure {
    std::deque<geometry> geometries;
    /// Relations that belong to the way it is drawn, such as a segment's ends lying on its line. Most of them
    /// are stated. A relation that cannot be found by measuring has to be listed here.
    std::vector<dimension> drawn_with;
};

/// A figure of one of the families in figures.cpp: about 10 wide, with no detail much smaller than 1.
exact_figure random_figure(figure_dice &random);
/// One or two patterns, with the instances of a small figure.
exact_figure random_patterned_figure(figure_dice &random);
/// A small figure with its images in up to three axes.
exact_figure random_mirrored_figure(figure_dice &random);

dimension relation(dimension_type_code type, std::vector<geometry *> ends, double value = 0.0);

} // namespace sketch_solver::test
