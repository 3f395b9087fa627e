#include "engine/rules/symmetry/symmetry_rules.h"

#include "engine/graph/graph_contents.h"
#include "engine/graph/symmetric_d_node.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/connections/link_searches.h"
#include "engine/rules/symmetry/mirror_map.h"

#include <algorithm>
#include <cmath>
#include <deque>

namespace sketch_solver {

namespace {

/// Puts the centre of a point or circle on the axis, or a line across it.
void make_own_image(graph_contents &graph, mirror_map &mirrors, g_node &geometry, g_node &axis) {
    if (geometry.is_line()) {
        geometry.add_internal_constraint(GRX_PERPENDICULAR, axis, graph.internal_d_list);
        return;
    }
    g_node &centre = geometry.is_point() ? geometry : *geometry.centre_point_node(graph);
    centre.add_internal_d(axis, GRX_COINCIDENT, graph.internal_d_list);
    mirrors.add_incidence(centre, axis);
}

/// A line is its own image in two ways. Where the relations leave both open, the drawing decides.
bool is_meant_as_axis(const g_node &line, const g_node &axis) {
    if (share_direction_class(line, axis))
        return line.same_direction_label(axis);
    const vector2 along = line.shape->direction(), axis_direction = axis.shape->direction();
    return std::abs(dot(along, axis_direction)) > std::abs(cross(along, axis_direction));
}

/// Spreads the knowledge of images from the stated symmetries, along incidences that leave no choice.
class image_search {
public:
    explicit image_search(graph_contents &graph) : graph_(graph), mirrors_(graph) {}

    bool run() {
        for (const hub_node *hub : enabled_symmetries(graph_))
            offer_neighbours(*hub->end_1_geometry(), *hub->third_geometry());
        bool changed = false;
        for (; !waiting_.empty(); waiting_.pop_front()) {
            const auto [geometry, axis] = waiting_.front();
            offered_.erase({geometry->rigid_label, axis->rigid_label});
            if (!lacks_image(*geometry, *axis))
                continue;
            if (g_node *image = find_image(*geometry, *axis); image && relate(*geometry, *image, *axis)) {
                changed = true;
                offer_neighbours(*geometry, *axis);
            }
        }
        return changed;
    }

private:
    /// A COINCIDENT or CONCENTRIC to geometry whose image is known.
    struct tie {
        dimension_type_code type;
        g_node *far;
        g_node *far_image;
    };

    enum class solution_count { one, one_across_axis, two, many };

    /// A geometry with thousands of ties is determined by its first few, if by any.
    static constexpr int most_ties = 8;

    static bool is_incidence(const plain_relation &relation) {
        return relation.connection->type == GRX_COINCIDENT || relation.connection->type == GRX_CONCENTRIC;
    }

    /// A line across the axis is its own image, and yet each half may have one of its own.
    bool lacks_image(g_node &geometry, const g_node &axis) const {
        const g_node *image = mirrors_.image_of(geometry, axis);
        return !image || (image == &geometry && geometry.opposite_direction_label(axis));
    }

    void offer_neighbours(const g_node &geometry, g_node &axis) {
        for (const plain_relation *relation : mirrors_.relations_at(geometry)) {
            g_node &far = relation->other_end(geometry);
            if (is_incidence(*relation) && lacks_image(far, axis) &&
                offered_.insert({far.rigid_label, axis.rigid_label}).second)
                waiting_.emplace_back(&far, &axis);
        }
    }

    g_node *find_image(g_node &geometry, const g_node &axis) const {
        small_array<tie, most_ties> ties;
        for (const plain_relation *relation : mirrors_.relations_at(geometry)) {
            g_node &far = relation->other_end(geometry);
            g_node *far_image = is_incidence(*relation) ? mirrors_.image_of(far, axis) : nullptr;
            if (!far_image)
                continue;
            ties.push_back({relation->connection->type, &far, far_image});
            for (const tie &other : ties) {
                if (geometry.kind() == GRX_CIRCLE && pass_through_images(ties.back(), other))
                    return &geometry;
                if (g_node *image = find_tied_alike(geometry, ties.back(), other, axis))
                    return image;
            }
            if (ties.size() == most_ties)
                break;
        }
        return nullptr;
    }

    static bool pass_through_images(const tie &one, const tie &other) {
        return one.type == GRX_COINCIDENT && other.type == GRX_COINCIDENT &&
               one.far_image->same_set(*other.far) && !one.far->same_geometry(*other.far);
    }

    /// How many geometries of its kind can have both ties, which may be one and the same.
    solution_count count_solutions(const g_node &geometry, const tie &one, const tie &other,
                                   const g_node &axis) const {
        const g_node &first = *one.far, &second = *other.far;
        const int concentric = (one.type == GRX_CONCENTRIC) + (other.type == GRX_CONCENTRIC);
        const bool are_distinct = !first.same_class_for_kind(second);
        const auto one_if = [](bool is_determined) {
            return is_determined ? solution_count::one : solution_count::many;
        };
        if (geometry.is_line())
            return are_distinct                              ? solution_count::one
                   : geometry.opposite_direction_label(axis) ? solution_count::one_across_axis
                                                             : solution_count::many;
        if (geometry.kind() == GRX_CIRCLE)
            return one_if(are_distinct && concentric == 1);
        if (!geometry.is_point() || concentric > 0 || !are_distinct)
            return one_if(geometry.is_point() && concentric == 2);
        if (first.is_ellipse_like() || second.is_ellipse_like())
            return solution_count::many;
        const bool meet_once =
            (first.is_line() && second.is_line()) ||
            !mirrors_.relations_between(GRX_TANGENT, first, second).empty() ||
            !mirrors_.relations_between(GRX_TANGENT, *one.far_image, *other.far_image).empty();
        return meet_once ? solution_count::one : solution_count::two;
    }

    /// Whether, of the two points in which two curves cross, the drawing shows images of each other.
    static bool are_mirrored_crossings(const g_node &point, const g_node &candidate, tie circle, tie other,
                                       const g_node &axis) {
        if (circle.far->is_line())
            std::swap(circle, other);
        const vector2 spoke = point.shape->position() - circle.far->shape->position();
        const vector2 image_spoke = candidate.shape->position() - circle.far_image->shape->position();
        if (other.far->is_line()) {
            const vector2 along = other.far->shape->direction(), mirror = axis.shape->direction();
            return dot(spoke, along) * dot(image_spoke, 2.0 * dot(along, mirror) * mirror - along) > 0.0;
        }
        return cross(spoke, other.far->shape->position() - circle.far->shape->position()) *
                   cross(image_spoke,
                         other.far_image->shape->position() - circle.far_image->shape->position()) <
               0.0;
    }

    /// The geometry that has these ties to the images, and no image so far.
    g_node *find_tied_alike(const g_node &geometry, tie one, tie other, const g_node &axis) const {
        const solution_count solutions = count_solutions(geometry, one, other, axis);
        if (solutions == solution_count::many)
            return nullptr;
        if (mirrors_.relations_at(*one.far_image).size() > mirrors_.relations_at(*other.far_image).size())
            std::swap(one, other);
        const auto is_the_image = [&](const g_node &candidate) {
            if (solutions == solution_count::two)
                return are_mirrored_crossings(geometry, candidate, one, other, axis);
            return solutions == solution_count::one || candidate.opposite_direction_label(axis);
        };
        for (const plain_relation *relation : mirrors_.relations_at(*one.far_image)) {
            g_node &candidate = relation->other_end(*one.far_image);
            if (relation->connection->type == one.type && candidate.same_kind(geometry) &&
                !mirrors_.relations_between(other.type, candidate, *other.far_image).empty() &&
                lacks_image(candidate, axis) && is_the_image(candidate))
                return &candidate;
        }
        return nullptr;
    }

    bool relate(g_node &geometry, g_node &image, g_node &axis) {
        // A second axis between the same two would rest on the same ties, and these can be pruned only once.
        const auto [low, high] = std::minmax(geometry.rigid_label, image.rigid_label);
        if ((geometry.is_held() && image.is_held()) || !related_.insert({low, high}).second)
            return false;
        if (geometry.same_geometry(image)) {
            if (!geometry.same_set(image) || share_direction_class(geometry, axis))
                return false;
            make_own_image(graph_, mirrors_, geometry, axis);
        } else {
            geometry.add_internal_d(image, GRX_SYMMETRIC, graph_.internal_d_list, &axis);
            mirrors_.add_images(geometry, image, axis);
        }
        return true;
    }

    graph_contents &graph_;
    mirror_map mirrors_;
    std::deque<std::pair<g_node *, g_node *>> waiting_; ///< a geometry and an axis
    label_set offered_;                                 ///< the same, by their rigid labels
    label_set related_;                                 ///< the pairs that have been found to be images
};

} // namespace

bool rule_symmetry_axis_degenerate(graph_contents &graph) {
    std::vector<hub_node *> degenerate = enabled_symmetries(graph);
    std::erase_if(degenerate, [](const hub_node *hub) {
        const g_node &first = *hub->end_1_geometry();
        return !first.is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE) ||
               !first.same_geometry(*hub->end_2_geometry());
    });
    if (degenerate.empty())
        return false;

    mirror_map mirrors(graph);
    for (hub_node *hub : degenerate) {
        g_node &geometry = *hub->end_1_geometry(), &axis = *hub->third_geometry();
        // The connection that keeps the radii of two circles equal stays.
        hub->retire_connections(REDUNDANT);
        if (mirrors.is_own_image(geometry, axis))
            continue;
        if (geometry.is_line() && is_meant_as_axis(geometry, axis))
            geometry.add_identity_link(axis, graph.internal_d_list)
                ->add_parallel_for_lines(graph.internal_d_list, true);
        else
            make_own_image(graph, mirrors, geometry, axis);
    }
    return true;
}

bool rule_derived_images(graph_contents &graph) { return image_search(graph).run(); }

} // namespace sketch_solver
