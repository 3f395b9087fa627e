#pragma once

// Connections that are mirror images often leave a geometry two places, of which only one is the image. These
// tests ask the drawing which is meant. They change nothing, and refusing is always safe.

#include "engine/placement/cases/pair_move.h"

namespace sketch_solver {

/// A connection and its image, each seen from the geometry in question.
struct mirrored_keys {
    pair_move key;
    pair_move image;

    const solve_geometry &near() const { return *key.first; }
    const solve_geometry &far() const { return *key.second; }
    mirrored_keys swapped() const { return {key.swapped(), image.swapped()}; }
};

/// What is known of the far geometries of two connections.
struct far_relation {
    bool are_alike = false; ///< parallel or concentric
    bool touch = false;     ///< tangent, or one lies on the other: the two places are one
};

// Is a geometry that is tied alike to two images its own image?

bool pair_sides_admissible(const solve_geometry &first, const solve_geometry &second,
                           const solve_geometry &tied, const solve_geometry &axis);
/// For a circle that also touches `third`, which is its own image.
bool pair_inside_circle_alike(const mirrored_keys &ties, const solve_geometry &third);
/// For a circle or ellipse that touches two pairs.
bool pairs_inside_alike(const mirrored_keys &one, const mirrored_keys &other);

// Are two geometries images that are tied alike to images?

bool mirrored_pair_consistent(const mirrored_keys &a, const mirrored_keys &b, const solve_geometry &axis,
                              far_relation fars);
/// For circles; of the three connections some may be those of the centre.
bool mirrored_triple_consistent(const mirrored_keys &a, const mirrored_keys &b, const mirrored_keys &c,
                                const solve_geometry &axis, far_relation a_b, far_relation a_c,
                                far_relation b_c);
/// The far geometries are lines. True also when a near one lies on its line.
bool near_sides_mirrored(const mirrored_keys &keys, const solve_geometry &axis);
/// The near geometries are lines.
bool swapped_sides_mirrored(const mirrored_keys &keys, const solve_geometry &axis);
/// Two circles touch from outside, or the same one from inside, in both; true of all other kinds.
bool circles_touch_alike(const mirrored_keys &keys);
/// Whether two lines across the axis, which touch these images, are one.
bool circle_sides_mirrored(const mirrored_keys &keys, const solve_geometry &axis);

/// Whether the two touch from inside.
bool contact_beyond_centres(const solve_geometry &first, const solve_geometry &second);

} // namespace sketch_solver
