#pragma once

// A part of a sketch that is made of parallelograms can be stretched along two directions, and sheared,
// without breaking any of its own connections. These constructions find the stretch that gives two further
// distances, or an angle, their values.

#include "engine/nodes/shapes/solve_geometry.h"

namespace sketch_solver {

/// A linear map: `first_axis` keeps its direction, `second_axis` is turned to a given angle from it, and each
/// is scaled. The axes are unit vectors.
struct construction_frame {
    vector2 first_axis{1.0, 0.0};
    vector2 second_axis{0.0, 1.0};
    /// The factors along the first and the second axis.
    vector2 scale{1.0, 1.0};
    /// Of the counter-clockwise angle from the first axis to the image of the second.
    double cosine = 0.0;
    double sine = 1.0;

    bool is_identity() const;
};

vector2 construction_map_point(const construction_frame &frame, vector2 point);

enum class construction_result { degenerate, no_solution, found };

/// What a distance of a construction joins.
enum class construction_pair { two_points, point_and_line, two_lines };

struct construction_distance {
    construction_pair kinds = construction_pair::two_points;
    const solve_geometry *first = nullptr;
    const solve_geometry *second = nullptr;
    double value = 0.0;
    /// The point lies to the left of the line; of two lines, the second to the left of the first.
    bool on_negative_side = false;
};

/// Two lines that are the axes of the frame, and the angle that they are to make.
struct construction_shear {
    const solve_geometry *first_line = nullptr;
    const solve_geometry *second_line = nullptr;
    double angle = 0.0;
};

/// Where a distance between two points meets one from a line: whether that line runs through the two points
/// and so turns with them, or along an axis.
enum class construction_line { along_an_axis, through_the_points };

/// The frame under which both distances hold. Without a `shear` its axes run along the distances' lines, or
/// between their points, and keep their angle. With one, a frame that would mirror the part is no solution.
construction_result solve_construction_case(construction_frame &frame, construction_distance first,
                                            construction_distance second, const construction_shear *shear,
                                            construction_line line = construction_line::along_an_axis);

/// The frame that only shears.
construction_result frame_from_shear(construction_frame &frame, const construction_shear &shear);

/// The frame on the axes of `shear`, which are at a right angle, under which the counter-clockwise angle from
/// one line to the other is `angle`. It shrinks one axis and keeps the other.
construction_result frame_from_angle(construction_frame &frame, const construction_shear &shear,
                                     const solve_geometry &from, const solve_geometry &to, double angle);

} // namespace sketch_solver
