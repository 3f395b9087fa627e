// Points that fixed parameters hold at the four vertices of an ellipse.

#include "engine/base/angles.h"
#include "engine/graph/p_node.h"
#include "engine/graph/shared_distances.h"
#include "engine/nodes/auxiliary/hub_node.h"
#include "engine/rules/connections/connection_contacts.h"
#include "engine/rules/connections/connection_pruning.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/curves/curve_rules.h"

namespace sketch_solver {

namespace {

// In the order of the curve parameter, a quarter turn apart, so that neighbours differ by one and
// opposite ends by two. The values also index `links_`.
enum ellipse_vertex : int { MAJOR_END, MINOR_END, OPPOSITE_MAJOR_END, OPPOSITE_MINOR_END };
constexpr ellipse_vertex all_vertices[] = {MAJOR_END, MINOR_END, OPPOSITE_MAJOR_END, OPPOSITE_MINOR_END};

// Wraps round: OPPOSITE_MINOR_END turned by 2 is (3 + 2) % 4 = 1, MINOR_END. `quarters` must not
// be negative, as the remainder could then be negative too.
constexpr ellipse_vertex turned(ellipse_vertex vertex, int quarters) {
    return ellipse_vertex((vertex + quarters) % 4);
}
constexpr bool is_major(ellipse_vertex vertex) { return vertex % 2 == 0; }

/// A contact whose place is held says more than that it is one.
link_end *unless_held(link_end *contact) {
    return contact && contact->dimension()->has_flag(D_PARAMETER_NODES) ? nullptr : contact;
}

/// The axis of a whole symmetry between the two; null when there is none.
g_node *symmetry_axis_between(figure &f, g_node *first, const g_node *second) {
    // Either point may be null. The spoke joins the reasons of `f` only when its symmetry is the
    // one returned; otherwise `f` stays as it was.
    if (first && second)
        for (const auto [hub, spoke] : few_neighbours(*first, GRX_SYMMETRIC_SPOKE))
            if (spoke.other_node()->same_set(*second) && hub.as_hub()->code == HUB_POSITIONS_AND_DIRECTIONS)
                return f.use(&spoke)->dimension()->third_geometry();
    return nullptr;
}

// The constructor collects the links that hold points at the vertices, and apply() then runs every
// rule on them. In the loop the rules add directions, centres and radii; in the later run the same
// rules find these in the labels and prune the contacts they make surplus. An object serves one
// curve and one run.
class ellipse_configuration {
public:
    ellipse_configuration(graph_contents &graph, g_node &ellipse, rule_mode mode)
        : graph_(graph), ellipse_(ellipse), base_(*ellipse.offset_base()), mode_(mode) {
        find_vertex_points();
    }

    /// Whether a connection has been added.
    bool apply() {
        if (std::ranges::count(links_, nullptr) == 4)
            return false;
        // Needed before the consistency test, which compares the vertices with the centre as well.
        centre_ = find_centre_point(base_);
        if (!is_consistent())
            return false;
        if (mode_ == rule_mode::prune_only)
            prune_figures();
        // The vertex rules dereference the point at their vertex, so vertices without one must be
        // skipped here.
        for (const ellipse_vertex vertex : all_vertices) {
            if (!point(vertex))
                continue;
            vertex_tangent_rule(vertex);
            vertex_line_axis_rule(vertex, point(turned(vertex, 2)));
            vertex_line_axis_rule(vertex, centre_);
            vertex_circle_rule(vertex);
            if (ellipse_.kind() == GRX_ELLIPSE)
                coaxial_ellipse_rule(vertex);
        }
        return added_;
    }

private:
    /// The vertex at which a link from an ellipse like this one holds its point.
    std::optional<ellipse_vertex> vertex_of(const link_end &link) const {
        // The owner may be another ellipse that points the other way. Its parameter 0 is then this
        // one's OPPOSITE_MAJOR_END, hence the turn by two, which never swaps major and minor.
        // Without a fixed parameter, or with one away from the vertices, there is no result.
        const g_node &owner = *link.owner_node();
        const p_node *parameter = find_p_node(owner, *link.dimension());
        if (parameter && parameter->is_fixed())
            for (const ellipse_vertex vertex : all_vertices)
                if (owner.shape->same_point_at(parameter->parameter(), int{vertex} * half_turn / 2.0))
                    return dot(owner.shape->direction(), ellipse_.shape->direction()) < 0.0
                               ? turned(vertex, 2)
                               : vertex;
        return std::nullopt;
    }

    void find_vertex_points() {
        for (const auto [on_ellipse, link] : points_on(ellipse_)) {
            const std::optional<ellipse_vertex> vertex = vertex_of(link);
            if (!vertex)
                continue;
            // The first link found at a vertex represents it. After the loop, a further link there
            // is retired if its point is of the same identity group; a different point at that
            // vertex is left alone.
            if (!links_[*vertex])
                links_[*vertex] = &link;
            else if (mode_ == rule_mode::prune_only && point(*vertex)->same_set(on_ellipse))
                link.dimension()->retire(PRUNED);
        }
    }

    // The steps by one and by two cover all six pairs of vertices, and each vertex is also
    // compared with the centre. If two of these are one geometry, no rule runs, since a line
    // through both would have no definite direction. Vertices without a point do not count.
    bool is_consistent() const {
        for (const ellipse_vertex vertex : all_vertices)
            for (const g_node *other : {point(turned(vertex, 1)), point(turned(vertex, 2)), centre_})
                if (point(vertex) && other && point(vertex)->same_set(*other))
                    return false;
        return true;
    }

    g_node *point(ellipse_vertex vertex) const {
        return links_[vertex] ? links_[vertex]->far_node() : nullptr;
    }

    /// The links that hold the vertices.
    figure vertices() const {
        figure f;
        for (link_end *link : links_)
            f.use(link);
        return f;
    }

    /// With `along`, parallel to the major axis; else across it.
    bool is_aligned(const g_node &line, bool along) const {
        return along ? line.same_direction_label(base_) : line.opposite_direction_label(base_);
    }

    void add(g_node &other, dimension_type_code type) {
        // Between two held geometries nothing is added and `added_` stays unset, so such a pair
        // does not make the rule report a change on every pass.
        if (other.is_held() && base_.is_held())
            return;
        other.add_internal_constraint(type, base_, graph_.internal_d_list);
        added_ = true;
    }

    /// In the loop the line gets its direction; after it, `implied` gives way for that.
    void align(const figure &f, g_node &line, bool along, link_end *implied) {
        // Without a contact to replace, the line does not get a direction either. While adding, a
        // line already labelled parallel or perpendicular is left as it is, even if that is the
        // other of the two; pruning demands the right one.
        if (!implied)
            return;
        if (mode_ == rule_mode::add && !share_direction_class(line, base_))
            add(line, along ? GRX_PARALLEL : GRX_PERPENDICULAR);
        else if (mode_ == rule_mode::prune_only && is_aligned(line, along))
            f.prune(implied);
    }

    void vertex_tangent_rule(ellipse_vertex vertex) {
        // The tangent at an end of the major axis lies across that axis, so MAJOR_END asks for
        // GRX_PERPENDICULAR and MINOR_END for GRX_PARALLEL. Once the label says so, the tangency
        // follows from the line passing through the vertex.
        for (const auto [line, on_line] : few_lines_through(*point(vertex)))
            align({links_[vertex], &on_line}, line, !is_major(vertex),
                  unless_held(find_link_into_set(line, ellipse_, GRX_TANGENT)));
    }

    /// `other` is another point of the axis that ends at the vertex.
    void vertex_line_axis_rule(ellipse_vertex vertex, g_node *other) {
        figure f = vertices();
        // With its direction known and the other point on it, the line meets the vertex anyway, so
        // the incidence there is what gives way.
        if (g_node *line = f.line_through(point(vertex), other))
            align(f, *line, is_major(vertex), find_link_into_set(*point(vertex), *line, GRX_COINCIDENT));
    }

    /// A circle through both ends of an axis that touches the ellipse at one of them has that axis as a
    /// diameter.
    void vertex_circle_rule(ellipse_vertex vertex) {
        for (const auto [circle, on_circle] : few_circles_through(*point(vertex))) {
            figure f = vertices();
            f.use(&on_circle);
            // Asked of a fresh figure, so that `f` does not count this incidence among its
            // reasons: it is itself pruned below, right after the tangency.
            link_end *opposite = figure().incidence(point(turned(vertex, 2)), &circle);
            link_end *touch = unless_held(find_link_into_set(ellipse_, circle, GRX_TANGENT));
            // A concentric circle through one vertex also passes through the opposite one and
            // touches the ellipse there, so both contacts are surplus.
            if (circle.same_position_label(base_) && mode_ == rule_mode::prune_only) {
                f.prune(touch);
                f.prune(opposite);
            } else if (!circle.same_position_label(base_) && mode_ == rule_mode::add && opposite && touch &&
                       touches_at_axis(*touch, vertex)) {
                add(circle, GRX_CONCENTRIC);
            }
        }
    }

    // Tells which axis the contact lies on by whether its direction is within 45 degrees of the
    // major axis. With the axis (1, 0), a contact direction (-1, 0) gives 1 > 0 and fits both
    // major ends. The sign is ignored because the circle passes through both ends.
    bool touches_at_axis(const link_end &touch, ellipse_vertex vertex) const {
        const vector2 spoke = contact_direction(get_connection_key(touch)), axis = base_.shape->direction();
        return (std::abs(dot(spoke, axis)) > std::abs(cross(spoke, axis))) == is_major(vertex);
    }

    /// Concentric ellipses with one vertex have one axis.
    void coaxial_ellipse_rule(ellipse_vertex vertex) {
        for (const auto [other, link] : few_neighbours(*point(vertex), GRX_COINCIDENT)) {
            if (other.kind() != GRX_ELLIPSE || other.same_set(ellipse_) ||
                !other.same_position_label(ellipse_))
                continue;
            // `link` is the end at the point, while vertex_of() reads the parameter from the end
            // at the ellipse, hence the partner.
            const std::optional<ellipse_vertex> theirs = vertex_of(*link.partner_end());
            // A major end of one ellipse at a minor end of the other says nothing about a common
            // axis or an equal radius of one sort.
            if (!theirs || is_major(*theirs) != is_major(vertex) || other.opposite_direction_label(ellipse_))
                continue;
            // The shared vertex is equally far from the common centre on both ellipses, so the
            // radius towards it is equal: the major one at MAJOR_END, the minor one at MINOR_END.
            const dimension_type_code equality =
                is_major(vertex) ? GRX_EQUAL_MAJOR_RADIUS : GRX_EQUAL_MINOR_RADIUS;
            const bool is_parallel = other.same_direction_label(ellipse_),
                       is_equal = other.label(equality) == ellipse_.label(equality);
            if (mode_ == rule_mode::prune_only && is_parallel && is_equal)
                figure{links_[vertex]}.prune(&link);
            if (mode_ == rule_mode::add && !is_parallel)
                add(other, GRX_PARALLEL);
            // Counts a retired equality as well, so that one which has been pruned is not added
            // again.
            if (mode_ == rule_mode::add && !is_equal && !is_or_was_linked(other, ellipse_, equality))
                add(other, equality);
        }
    }

    // Only after the loop

    void prune_figures() {
        for (const ellipse_vertex vertex : all_vertices) {
            if (!point(vertex))
                continue;
            prune_vertex_shared_distance(vertex);
            figure f = vertices();
            // The neighbours of a vertex are the ends of the other axis. For MAJOR_END they are
            // vertices 1 and 3, and a line through the vertex parallel to the minor axis is the
            // tangent there, so its tangency is surplus.
            const g_node *axis = f.line_through(point(turned(vertex, 1)), point(turned(vertex, 3)));
            f.prune(unless_held(f.tangency(f.parallel_through(point(vertex), axis), &ellipse_)));
        }
        if (std::ranges::count(links_, nullptr) > 0)
            return;
        prune_equal_vertex_distances();
        // Each call treats a side and its opposite, so two starts cover all four: from 0 the sides
        // 0-1 and 2-3, from 1 the sides 1-2 and 3-0.
        for (const ellipse_vertex vertex : {MAJOR_END, MINOR_END})
            prune_between_opposite_sides(vertex);
    }

    /// A rectangle on a semi-axis has equal sides at the vertex and at the centre.
    void prune_vertex_shared_distance(ellipse_vertex vertex) {
        for (const auto [side, on_side] : few_lines_through(*point(vertex))) {
            if (!is_aligned(side, !is_major(vertex)))
                continue;
            for (const auto [corner, corner_on_side] : few_points_on(side)) {
                figure f;
                // The fourth corner of the rectangle, beside the centre. Of the two equal
                // distances the one at the vertex stays, and the one at the centre is pruned.
                g_node *opposite =
                    f.crossing(f.parallel_through(centre_, &side), f.perpendicular_through(&corner, &side));
                if (opposite && shares_distance_value(*point(vertex), corner, *centre_, *opposite))
                    prune_d_node(*find_shared_distance_to(*centre_, *opposite));
            }
        }
    }

    /// The vertices form a rhombus.
    void prune_equal_vertex_distances() const {
        // With semi-axes 4 and 3, every side measures 5. Only sides that have a shared distance
        // are collected. All four vertices must have points, as they are dereferenced here.
        small_array<d_node *, 4> sides;
        for (const ellipse_vertex vertex : all_vertices)
            if (d_node *side = find_shared_distance_to(*point(vertex), *point(turned(vertex, 1))))
                sides.push_back(side);
        prune_repeated_shared_distances({sides.begin(), sides.end()});
    }

    /// A half turn about the centre takes the side of the rhombus that starts at `from` to the opposite one,
    /// and its bisector to that one's.
    void prune_between_opposite_sides(ellipse_vertex from) const {
        const std::array corners{point(from), point(turned(from, 1)), point(turned(from, 2)),
                                 point(turned(from, 3))};
        // Kept apart, so that what is pruned on the strength of the sides does not rest on the
        // symmetries, and the other way round.
        figure with_sides = vertices(), with_bisectors = vertices();
        const std::array sides{with_sides.line_through(corners[0], corners[1]),
                               with_sides.line_through(corners[2], corners[3])};
        const std::array bisectors{symmetry_axis_between(with_bisectors, corners[0], corners[1]),
                                   symmetry_axis_between(with_bisectors, corners[2], corners[3])};
        if (link_end *parallel =
                sides[0] && sides[1] ? find_link_into_set(*sides[0], *sides[1], GRX_PARALLEL) : nullptr)
            parallel->dimension()->retire(PRUNED);
        if (!centre_)
            return;
        for (const auto [diameter, through_centre] : few_lines_through(*centre_)) {
            // Copied for every line, and once more for the test below, so that the reasons of one
            // attempt do not leak into the next.
            figure f = with_sides;
            g_node *near = f.crossing(&diameter, sides[0]), *far = f.crossing(&diameter, sides[1]);
            // Through the middles of both sides it passes through the centre anyway.
            if (figure middles = f;
                middles.incidence(near, bisectors[0]) && middles.incidence(far, bisectors[1])) {
                middles.use(with_bisectors);
                // The remaining steps use the incidence at the centre as a reason, so they must
                // not run once it has been pruned.
                if (middles.prune(&through_centre))
                    continue;
            }
            f.use(&through_centre);
            // If the mirror axis between the two crossings passes through the centre, they are
            // images under the half turn. The far one lies on its side, so the near one lies on
            // the opposite side without being told.
            if (f.incidence(centre_, symmetry_axis_between(f, near, far)))
                f.prune(find_link_into_set(*near, *sides[0], GRX_COINCIDENT));

            // Starts afresh from the bisectors, which the half turn also swaps. Here the crossings
            // on both are kept, and the centre's incidence with the mirror axis between them is
            // what follows.
            f = with_bisectors;
            f.use(&through_centre);
            near = f.crossing(&diameter, bisectors[0]);
            far = f.crossing(&diameter, bisectors[1]);
            f.prune(f.incidence(centre_, symmetry_axis_between(f, near, far)));
        }
    }

    graph_contents &graph_;
    g_node &ellipse_;
    g_node &base_; ///< carries the labels: for an offset curve, its ellipse
    rule_mode mode_;
    // Null until apply() looks it up, and afterwards too if the ellipse has no centre point.
    g_node *centre_ = nullptr;
    std::array<link_end *, 4> links_{}; ///< at the ellipse, by vertex
    bool added_ = false;
};

} // namespace

// Reports whether the loop has something new to work on. With `prune_only` the result is false
// whatever has been pruned, because connections are added only in the other mode.
bool rule_ellipse_configurations(graph_contents &graph, rule_mode mode) {
    bool added = false;
    for (g_node *curve : distinct_geometries(graph, &g_node::is_ellipse_like))
        if (curve->is_kind(GRX_ELLIPSE, GRX_OFFSET_OF_ELLIPSE))
            added |= ellipse_configuration(graph, *curve, mode).apply();
    return added;
}

} // namespace sketch_solver
