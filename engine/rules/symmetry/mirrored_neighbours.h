#pragma once

// What the symmetries say of the geometry around their members. Each adds what it finds, and answers whether
// it has found anything.

namespace sketch_solver {

class mirror_map;

/// The ends of a chord across a diameter, which is an axis or fixed, are images.
bool symmetric_chord_points(mirror_map &mirrors);
/// So are the centres of images, and circles of one radius about them.
bool symmetric_concentric_partners(mirror_map &mirrors);
/// So are the lines from two images to a point of the axis.
bool symmetric_lines_through_axis_point(mirror_map &mirrors);
/// Images of concentric geometries are concentric. Those of parallel ones are parallel, in whichever of
/// parallel or perpendicular axes they are taken.
bool mirror_concentric_and_direction_classes(mirror_map &mirrors);
/// A line at 45 degrees to an axis is perpendicular to its image.
bool perpendicular_images_of_diagonal_symmetry(mirror_map &mirrors);
/// Two lines and their two bisectors meet in one point.
bool coincidences_at_bisector_intersection(mirror_map &mirrors);

} // namespace sketch_solver
