// Figures of mirrored lines: their contacts with circles, a triangle with its altitudes, fixed points.

#include "engine/rules/symmetry/mirror_figures.h"

#include "engine/base/solving_context.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/symmetry/mirror_searches.h"

namespace sketch_solver {

namespace {

// Mirrored lines may also lean towards their axis. The tangent circle rules need those parallel to
// it, where a line square to one rail is square to the other as well.
bool are_rails(const symmetry &lines) {
    return lines.first.same_direction_label(lines.axis) && lines.second.same_direction_label(lines.axis);
}

/// Concentric circles touch two mirrored parallels in mirrored points.
void prune_mirrored_tangency_point(const mirror_map &mirrors, const symmetry &points) {
    // What goes is the second point's incidence on its circle. With the axis at x = 0, parallels
    // at x = -2 and x = 2 and a centre at (1, 5), the radii are 3 and 1 and the contacts (-2, 5)
    // and (2, 5): images, although the centre is off the axis.
    for (const auto [line, on_line] : few_lines_through(points.first)) {
        const mirror_image image = mirrors.image_of(line, points.axis);
        // On lines that lean, the contacts would be images just for a centre on the axis, so a
        // parallel is required.
        if (!image || !line.same_direction_label(points.axis))
            continue;
        for (const auto [circle, on_circle] : few_circles_through(points.first))
            for (const auto [other, implied] : few_circles_through(points.second)) {
                link_end *touch = other.same_position_label(circle) ? tangency_of(circle, line) : nullptr;
                link_end *other_touch = touch ? tangency_of(other, *image.node) : nullptr;
                // A circle that is its own image loses more than this to the mirror.
                if (other_touch && !mirrors.own_image(circle, points.axis))
                    retire_if_implied(implied, {points, image, on_line, on_circle, *touch, *other_touch});
            }
    }
}

/// Where concentric circles touch two parallels and their axis, the third radius is the mean of the others,
/// so it suits the axis of every further pair of parallels that touch them alike.
class concentric_tangent_chains {
public:
    // Position labels pick out circles about one centre. With radii 7 and 3 the axis is at
    // distance 5 from a centre outside the rails, but at 2, half the difference, from one between
    // them. That is why the side goes into the key with the circles.
    void prune_concentric_tangent_chain(const symmetry &rails) {
        for (const auto [first, first_touch] : few_tangent_circles(rails.first))
            for (const auto [second, second_touch] : few_tangent_circles(rails.second))
                if (second.same_position_label(first))
                    for (const auto [mean, mean_touch] : few_tangent_circles(rails.axis))
                        if (mean.same_position_label(first))
                            take(unordered_key(first.rigid_label, second.rigid_label, mean.rigid_label,
                                               lies_between(first, rails)),
                                 mean_touch, {rails, first_touch, second_touch});
    }

private:
    // The vectors from the centre to its feet on the rails point opposite ways when it lies
    // between them, so their product is negative. A centre on a rail gives zero and counts as
    // outside.
    static bool lies_between(const g_node &circle, const symmetry &rails) {
        const vector2 centre = circle.shape->position();
        return dot(project_point_on_line(centre, *rails.first.shape) - centre,
                   project_point_on_line(centre, *rails.second.shape) - centre) < 0.0;
    }

    // The first chain under a key is stored with its own tangency to the axis, which must stay
    // because it ties the third radius. Later chains with that key offer theirs for retirement,
    // with both sets of reasons.
    void take(const label_key &circles, link_end &mean_touch, const reasons &because) {
        const auto [first, is_new] = first_of_.try_emplace(circles, because, mean_touch);
        if (!is_new)
            retire_if_implied(mean_touch, {first->second, because});
    }

    label_map<reasons> first_of_;
};

/// Circles that touch mirrored parallels in mirrored points have their centres level.
void prune_mirrored_circle_centre(const mirror_map &mirrors, const symmetry &rails) {
    // Goes from the contact on the first rail to its image, then to a circle that touches the
    // second rail there. Both centres lie on the one line square to the rails through these
    // contacts, so the second centre's link to that line follows from the first's. The radii may
    // differ.
    for (const auto [circle, touch] : few_tangent_circles(rails.first)) {
        const auto contact = common_point_of(circle, rails.first);
        g_node *centre = contact ? find_centre_point(circle) : nullptr;
        const mirror_image image = centre ? mirrors.image_of(*contact->node, rails.axis) : mirror_image{};
        if (!image)
            continue;
        for (const auto [other, on_other] : few_circles_through(*image.node)) {
            link_end *other_touch = tangency_of(other, rails.second);
            g_node *other_centre = other_touch ? find_centre_point(other) : nullptr;
            // A shared centre leaves no second link to drop, and centres already known as images
            // are passed over.
            if (!other_centre || other_centre->same_set(*centre) ||
                mirrors.find_by_place(*centre, *other_centre, rails.axis))
                continue;
            if (const auto level = common_line_of(*centre, *other_centre);
                level && level->node->opposite_direction_label(rails.axis))
                retire_if_implied(*level->second,
                                  {rails, touch, *contact, image, on_other, *other_touch, *level->first});
        }
    }
}

/// Three lines of which each axis is square to the third make an equilateral triangle, whose corners are the
/// images of one.
void prune_double_mirror_incidences(const mirror_map &mirrors, const symmetry &one) {
    // Call the lines a, b and c: one axis mirrors a to b and is square to c, the other mirrors b
    // to c and is square to a. Each mirror makes two angles of the triangle equal, so they are 60
    // degrees.
    for (const symmetry &other : mirrors.of(one.second)) {
        if (!one.axis.opposite_direction_label(other.second) ||
            !other.axis.opposite_direction_label(one.first))
            continue;
        // The second axis takes the corner of a and b to that of a and c, since a is square to it
        // and stays in place. The first axis takes this on to the corner of b and c, through which
        // the second axis also passes.
        const auto corner = uncrowded_common_point(one.first, one.second);
        const mirror_image second = corner ? mirrors.image_of(*corner->node, other.axis) : mirror_image{};
        if (!second)
            continue;
        const mirror_image third = mirrors.image_of(*second.node, one.axis);
        const auto retire_coincidences_into = [&](const mirror_image &point,
                                                  std::initializer_list<g_node *> lines) {
            for (g_node *line : lines)
                if (link_end *implied = incidence_of(*point.node, *line))
                    retire_if_implied(*implied, {one, other, *corner, second, point});
        };
        retire_coincidences_into(second, {&one.first, &other.second});
        if (third)
            retire_coincidences_into(third, {&one.second, &other.second, &other.axis});
    }
}

/// Mirrored lines pass through fixed points that are images as they lie.
class fixed_mirror_incidences {
public:
    explicit fixed_mirror_incidences(const mirror_map &mirrors)
        : mirrors_(mirrors), fixed_(mirrors.graph()) {}

    void prune_fixed_mirror_incidence(const symmetry &lines) {
        // Needs a fixed point on each line, the two placed as images, such as (-2, 1) and (2, 1)
        // about x = 0. The first line's link to its point then repeats what the mirror and the
        // second link say.
        for (const auto [point, implied] : few_points_on(lines.first))
            // Where its image is known, the incidence goes with all other images.
            if (const g_node *fixed = fixed_.of(point); fixed && !mirrors_.image_of(point, lines.axis))
                for (const auto [other, on_image] : few_points_on(lines.second))
                    if (const g_node *other_fixed = fixed_.of(other))
                        if (const std::optional<axis_line> &axis = fixed_axis_line(lines.axis);
                            axis && fixed_points_mirrored(*fixed, *other_fixed, axis->place))
                            retire_if_implied(implied, {lines, on_image, axis->because});
    }

private:
    struct axis_line {
        solve_line place;
        reasons because;
    };

    static bool fixed_points_mirrored(const g_node &first, const g_node &second, const solve_line &axis) {
        return (mirror_point_in_line(first.shape->position(), axis) - second.shape->position()).length() <
               linear_resolution();
    }

    // Failures are kept too, so an axis without a known place is searched once. The reference
    // stays valid when the map grows, as unordered_map does not move its elements.
    const std::optional<axis_line> &fixed_axis_line(g_node &axis) {
        if (const auto known = axes_.find(axis.rigid_label); known != axes_.end())
            return known->second;
        return axes_.emplace(axis.rigid_label, find_axis_line(axis)).first->second;
    }

    std::optional<axis_line> find_axis_line(g_node &axis) const {
        if (const g_node *fixed = fixed_.of(axis))
            return axis_line{{fixed->shape->position(), fixed->shape->direction()}, {}};
        const link_end *first_link = nullptr;
        for (const auto [point, link] : points_on(axis)) {
            const g_node *fixed = fixed_.of(point);
            if (!fixed)
                continue;
            // The first fixed point found is the origin for the later ones. They must lie apart
            // from it, or the difference that gives the direction would be zero.
            first_link = first_link ? first_link : &link;
            if (const g_node &first = *fixed_.of(*first_link->far_node()); lie_apart(first, *fixed))
                return axis_line{
                    {first.shape->position(), fixed->shape->position() - first.shape->position()},
                    {*first_link, link}};
        }
        return std::nullopt;
    }

    const mirror_map &mirrors_;
    fixed_members fixed_;
    std::unordered_map<int, std::optional<axis_line>> axes_;
};

} // namespace

void prune_axis_spoke_configurations(const mirror_map &mirrors) {
    const bool has_tangents = current_solving_context().tangent_count > 0;
    // Both live through the whole walk: chains are compared across different pairs, and places of
    // axes are reused.
    concentric_tangent_chains chains;
    fixed_mirror_incidences fixed_points(mirrors);
    mirrors.for_each([&](const symmetry &pair) {
        if (pair.first.is_point() && has_tangents)
            prune_mirrored_tangency_point(mirrors, pair);
        if (!pair.first.is_line())
            return false;
        if (has_tangents && are_rails(pair)) {
            chains.prune_concentric_tangent_chain(pair);
            prune_mirrored_circle_centre(mirrors, pair);
        }
        // The search goes on from the second line of a pair, so both directions are tried.
        for (const symmetry &lines : pair.both_ways())
            prune_double_mirror_incidences(mirrors, lines);
        fixed_points.prune_fixed_mirror_incidence(pair);
        return false;
    });
}

} // namespace sketch_solver
