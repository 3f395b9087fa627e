#pragma once

// The figures of the shared-distance rules, for their sources among themselves.

#include "engine/rules/shared_distances/equal_lengths.h"

namespace sketch_solver {

class pattern_map;

// Giving a length its names. Each of these answers the length.

/// What a DISTANCE between the two measures.
int name_distance(equal_lengths &lengths, g_node &first, g_node &second);
/// Between two points, or the centres of circles.
int name_segment(equal_lengths &lengths, g_node &first, g_node &second);
/// From a point, or the centre of a circle, to a line.
int name_height(equal_lengths &lengths, g_node &centre, g_node &line);
/// Between two parallel lines.
int name_gap(equal_lengths &lengths, g_node &first, g_node &second);

// What the other figures add to the length `id`.

void radius_and_diameter_of_segment(equal_lengths &lengths, int id, g_node &first, g_node &second);
void radius_and_diameter_of_height(equal_lengths &lengths, int id, g_node &centre, g_node &line);
void radius_and_diameter_of_gap(equal_lengths &lengths, int id, g_node &first, g_node &second);
/// One end at least is a curve.
void radius_of_rim_distance(equal_lengths &lengths, int id, g_node &first, g_node &second);

/// Chords, and tangents between their points of contact.
void name_segment_on_circles(equal_lengths &lengths, int id, g_node &first, g_node &second);
void name_centres_of_fillets(equal_lengths &lengths, int id, g_node &first, g_node &second);

enum measured_from { FROM_CENTRES, FROM_RIMS };
/// Mirror images, and the two halves of a MIDPOINT.
void shared_distance_mirrored(equal_lengths &lengths, int id, g_node &first, g_node &second,
                              measured_from ends);
void shared_distance_symmetric_points(equal_lengths &lengths, int id, g_node &first, g_node &second);

/// Lengths between instances that a pattern moves to each other.
void name_distances_in_patterns(equal_lengths &lengths, const pattern_map &patterns);

// Equal circles, for the rule in the loop as well

/// A segment of a line between two circles, or a point and a circle, that touch the line at its ends.
struct tangent_segment {
    g_node *line;
    /// The circle; the end itself where none is meant.
    g_node *first, *second;

    bool has_circles_on_one_side() const;
};

small_array<tangent_segment, 4> tangent_segments(const contact_facts &facts, g_node &first, g_node &second);

/// Two circles through the ends of a segment that is drawn as their line of centres, shifted.
struct shifted_circles {
    g_node *first, *second;
};

small_array<shifted_circles, 2> circles_shifted_along(const contact_facts &facts, g_node &first,
                                                      g_node &second);

// Equalities that follow from others. They run after `prune_implied_distances`.

void shared_distance_rhombi(equal_lengths &lengths);
void shared_distance_right_triangles(equal_lengths &lengths);
void shared_distance_point_lines(equal_lengths &lengths);
void shared_distance_four_circle_points(equal_lengths &lengths);
void shared_distance_group_rule(equal_lengths &lengths);

// These two have lengths of their own to name, so they are made before that and run after it.

/// Two distances in a row along one direction, and their sum or difference.
class distance_sums {
public:
    explicit distance_sums(equal_lengths &lengths);
    void shared_distance_pair_rule();

private:
    struct sum {
        length longer, shorter, total;
        bool is_difference;
    };
    void collect_at(g_node &middle);

    equal_lengths &lengths_;
    std::vector<sum> sums_;
};

/// Distances that say how far apart two centres are: directly, or as the length of a tangent.
class centre_distances {
public:
    explicit centre_distances(equal_lengths &lengths);
    /// Tangents between equal circles whose centres are equally far apart.
    void shared_distance_circle_points_tangent();
    /// When one point of a line is equally far from two that the line mirrors, so is every other.
    void shared_distance_line_chain();

private:
    struct reach {
        g_node *from, *to;
        /// What is stated, and what it says.
        length stated, centres;
        /// The radius labels at both ends, and whether the tangent runs between the circles.
        std::array<int, 3> shape;
    };

    equal_lengths &lengths_;
    std::vector<reach> reaches_;
};

// Offsets

/// The drawing has the two tangencies on sides on which equal offsets take one to the other. The ends are at
/// concentric circles.
bool offsets_keep_tangency(const link_end &one, const link_end &other);

/// Where two circles have concentric or parallel partners at one shared distance, the partners touch when the
/// two do. Answers the tangencies that it has pruned.
connection_set shared_distance_value_pass_a(const graph_contents &graph);

} // namespace sketch_solver
