#pragma once

// Random mechanisms of rigid and scalable bodies, of which the solution and the freedoms are known.

#include "tests/support/random_construction.h"
#include "tests/support/sketch.h"

namespace sketch_solver::test {

struct linkage_options {
    int bodies = 3;
    /// One body in so many is scalable; none with 0.
    std::size_t scalable_odds = 0;
    /// So many constraints are left out.
    int freedoms = 0;
    /// Some bodies carry ellipses, on which points of others slide and which touch their lines.
    bool with_ellipses = false;
    /// How far each body is drawn from its place, as a share of its size.
    double slip = 0.03;
};

struct linkage {
    struct body {
        geometry *set;
        std::vector<geometry *> members;
        /// Its constraints leave it no motion.
        bool is_determined;
    };
    std::vector<body> bodies;
    /// Of every member, a figure in which all dimensions hold.
    std::vector<std::pair<geometry *, figure>> solution;
};

/// Bodies are joined to each other and to fixed geometry by pins, sliders, tangencies and dimensions, none of
/// which follows from the others.
linkage draw_linkage(sketch &drawing, const linkage_options &options, dice &random);

} // namespace sketch_solver::test
