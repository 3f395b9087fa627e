/*
 * Turns the demand that two curves cross at right angles into points, tangent lines and ordinary
 * connections, and then retires the dimension itself. `normal_step` runs the builder, which
 * records the connections in `construction_` and, where there is one, the meeting point in
 * `crossing_`. After solving, `merge_d_status` reads the result back from those parts and
 * `update_help_points` moves the help to the crossing. A dimension with `shared_with_` set reads
 * the parts of another one instead. The records must be forgotten before each new construction.
 */
#include "engine/graph/normal_d_node.h"

#include "engine/curves/curve_nearest_points.h"
#include "engine/curves/point_pair_list.h"
#include "engine/graph/graph_contents.h"
#include "engine/graph/help_ties.h"
#include "engine/graph/p_node.h"
#include "engine/nodes/auxiliary/shape_follower.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/nodes/g_node/group_links.h"
#include "engine/nodes/g_node/neighbour_searches.h"
#include "engine/nodes/shapes/point_line_circle_shapes.h"
#include "engine/placement/geometry/closest_points.h"
#include "engine/placement/sides/help_points.h"

#include <algorithm>
#include <limits>

namespace sketch_solver {

namespace {

/// The places on both ends that a search reaches from their help, or else from the feet of `place`.
std::optional<point_pair> normal_points_near(const d_node &normal, vector2 place) {
    const solve_geometry &first = *normal.end_node_1->shape;
    const solve_geometry &second = *normal.end_node_2->shape;
    point_pair touch{curve_handle(first), curve_handle(second)};
    // A plane point is not looked up in the help; it goes straight to the foot, as does a curve
    // whose help cannot be resolved. Either way both handles have a start for the search below.
    for (const auto &[shape, handle] :
         {std::pair(&first, &touch.on_first), std::pair(&second, &touch.on_second)})
        if (handle->is_plane_point() || !resolve_help_point(*shape, *normal.access, *handle))
            set_to_foot(*handle, place, *shape);
    // The same handles go in as starts and come out as results; a failed search answers nothing
    // rather than the starts.
    if (!nearest_points_alt(first, touch.on_first, second, touch.on_second, touch.on_first, touch.on_second))
        return std::nullopt;
    return touch;
}

/// Lets a point or a tangent of the construction start each solve on its end, wherever the application has
/// put that meanwhile.
class construction_follower final : public shape_follower {
public:
    // Only references are kept, so the dimension, the end and the point must outlive the follower.
    // `point` may be the very node that the follower hangs on.
    construction_follower(const d_node &normal, const g_node &end, const g_node &point)
        : normal_(normal), end_(end), point_(point) {}

    // Searches both ends afresh from where the point is now. If that fails, the shape keeps its
    // values.
    void apply(solve_geometry &shape) override {
        const std::optional<point_pair> touch = normal_points_near(normal_, point_.shape->position());
        if (!touch)
            return;
        const curve_handle &own = &end_ == normal_.end_node_1 ? touch->on_first : touch->on_second;
        if (shape.kind == GRX_POINT)
            shape.take_values_from(solve_point(own.point()));
        else
            shape.take_values_from(solve_line(own.point(), end_.shape->tangent_at(own)));
    }

private:
    const d_node &normal_;
    const g_node &end_;
    const g_node &point_;
};

} // namespace

// Lives for one `normal_step`. It settles the starting places, looks for a point to reuse, builds
// up each end and joins the two, writing the outcome into `normal_`.
class normal_d_node::builder {
public:
    builder(normal_d_node &normal, graph_contents &graph)
        : normal_(normal), graph_(graph), first_(*normal.first_end_node()),
          second_(*normal.second_end_node()), start_{curve_handle(*first_.shape),
                                                     curve_handle(*second_.shape)} {
        normal_points(*first_.shape, *second_.shape, *normal.access, start_.on_first, start_.on_second);
    }

    void build() {
        // Must come first: it may move `start_` to the drawn point, and it replaces the whole of
        // `construction_`, which would lose connections kept earlier.
        g_node *drawn = drawn_crossing();
        // Of two plain circles, the second gives only its centre and the first gets the tangent.
        // With radii 3 and 4 and centres 5 apart, the tangent of one at the crossing runs through
        // the centre of the other, since 9 + 16 = 25.
        if (is_plain_circle(second_))
            return build_through_centre(first_, start_.on_first, second_, drawn);
        if (is_plain_circle(first_))
            return build_through_centre(second_, start_.on_second, first_, drawn);

        const end_construction first = construct(first_, start_.on_first, drawn);
        const end_construction second = construct(second_, start_.on_second, drawn);
        join(*first.tangent, *second.tangent, GRX_PERPENDICULAR);
        // A drawn point lies on both ends already; otherwise each curved end has a point of its
        // own, and these must meet.
        if (!drawn)
            join(*first.place, *second.place, GRX_COINCIDENT);
        normal_.crossing_ = first_.is_line() ? second.place : first.place;
    }

private:
    /// Of a line, both are the line itself.
    struct end_construction {
        g_node *place;
        g_node *tangent;
    };

    bool has_fixed_parameter(g_node &end) const {
        const p_node *parameter = find_p_node(end, normal_);
        return parameter && parameter->is_fixed();
    }

    // A circle with a fixed parameter is excluded, because the way through the centre makes no tie
    // on which that parameter could be held.
    bool is_plain_circle(g_node &end) const { return end.is_circle_kind() && !has_fixed_parameter(end); }

    /// A circle needs no tangent of its own: that of the other end passes through its centre.
    void build_through_centre(g_node &end, const curve_handle &start, g_node &circle, g_node *drawn) {
        const end_construction other = construct(end, start, drawn);
        join(*circle.centre_point_node(graph_), *other.tangent, GRX_COINCIDENT);
        // The centre lying on the line says everything, so no point is made. `crossing_` is not
        // set here, and `update_help_points` then has to search.
        if (end.is_line())
            return;
        if (!drawn)
            join(*other.place, circle, GRX_COINCIDENT);
        normal_.crossing_ = other.place;
    }

    /// A point of the sketch that lies on both ends, at the crossing that the dimension means. A second point
    /// there would only make the equations singular.
    g_node *drawn_crossing() {
        // A fixed parameter prescribes the place on its end, so `construct` makes its own point
        // there and ties it to that parameter.
        if (std::ranges::any_of(p_nodes_of(normal_), &p_node::is_fixed))
            return nullptr;
        // Goes through the links of the less crowded end, and asks the other only about points
        // found there.
        const bool from_first = is_more_crowded(second_, first_);
        g_node &near = from_first ? first_ : second_;
        g_node &far = from_first ? second_ : first_;
        const std::optional<link_end *> found = find_group_link(
            near, link_scope::enabled, std::numeric_limits<int>::max(), [&](const link_end &end) {
                g_node &point = *end.far_node();
                if (end.type() != GRX_COINCIDENT || !point.is_point())
                    return false;
                const d_node *to_far = find_active_coincident_link(point, far);
                if (!to_far || !means_crossing_at(point, *end.dimension(), *to_far))
                    return false;
                // The two incidences count as parts of the construction, so that `merge_d_status`
                // also notices when one of them fails.
                normal_.construction_ = {end.dimension(), to_far};
                return true;
            });
        return *found ? (*found)->far_node() : nullptr;
    }

    /// Whether the dimension means the crossing at `point`, which the two incidences keep on its ends.
    /// Without help it may mean any, and the construction then starts from that one.
    bool means_crossing_at(const g_node &point, const d_node &one, const d_node &other) {
        const auto handle_on = [&](const solve_geometry &shape) {
            curve_handle handle(shape);
            // Takes the incidence that has help for this curve; if that help cannot be resolved,
            // the foot of the point serves.
            const d_node &incidence = one.access->has_help(shape) ? one : other;
            if (handle.is_plane_point() || !resolve_help_point(shape, *incidence.access, handle))
                set_to_foot(handle, point.shape->position(), shape);
            return handle;
        };
        point_pair touch{handle_on(*first_.shape), handle_on(*second_.shape)};
        if (normal_.access->help_kind() == 0) {
            start_ = touch;
            return true;
        }
        // The search from the incidences must end where the dimension's own search did. In the
        // example of radii 3 and 4, with centres at (0, 0) and (5, 0), the circles cross at (1.8,
        // 2.4) and (1.8, -2.4); a point at the second is refused when `start_` is at the first.
        return nearest_points_alt(*first_.shape, touch.on_first, *second_.shape, touch.on_second,
                                  touch.on_first, touch.on_second) &&
               touch.on_first.point().equals(start_.on_first.point());
    }

    // Gives a curved end a point on it and a tangent line there. The point comes first, as the
    // tangent's follower and the joining connection both need it.
    end_construction construct(g_node &end, const curve_handle &start, g_node *drawn) {
        if (end.is_line())
            return {&end, &end};
        g_node &point = drawn ? *drawn : add_node(std::make_unique<solve_point>(start.point()), end, nullptr);
        if (!drawn) {
            d_node &incidence =
                keep(tie_through_help(end, point, GRX_COINCIDENT, normal_, graph_.internal_d_list));
            if (has_fixed_parameter(end))
                fix_tie_parameter(incidence, end);
        }
        g_node &tangent =
            add_node(std::make_unique<solve_line>(start.point(), end.shape->tangent_at(start)), end, &point);
        d_node &tangency = keep(tie_through_help(end, tangent, GRX_TANGENT, normal_, graph_.internal_d_list));
        // To find the tangent at a held place from the point there would be to look for a double root.
        if (has_fixed_parameter(end))
            fix_tie_parameter(tangency, end);
        else
            join(point, tangent, GRX_COINCIDENT);
        return {&point, &tangent};
    }

    /// `point` is where the node belongs; null for that point itself.
    g_node &add_node(std::unique_ptr<solve_geometry> shape, const g_node &end, const g_node *point) {
        // No owning pointer is kept here: the node is created for `unknown_list`, and the
        // dimension refers to it only through its connections and `crossing_`.
        g_node &made = *new g_node(std::move(shape), graph_.unknown_list);
        made.reset_solution();
        made.drag_level = end.drag_level;
        // The builder works on `first_end_node()` and `second_end_node()`, but the follower
        // compares its end with `end_node_1`, so the end is translated.
        const g_node &own_end = &end == &first_ ? *normal_.end_node_1 : *normal_.end_node_2;
        made.shape_hook = std::make_unique<construction_follower>(normal_, own_end, point ? *point : made);
        return made;
    }

    void join(g_node &one, g_node &other, dimension_type_code type) {
        keep(*one.add_internal_d(other, type, graph_.internal_d_list, nullptr, false));
    }

    // Each connection made by the builder has to pass through here; one that did not could fail
    // without `merge_d_status` seeing it.
    d_node &keep(d_node &connection) {
        normal_.construction_.push_back(&connection);
        return connection;
    }

    // The order of these members matters: `start_` is initialised from the shapes of `first_` and
    // `second_`.
    normal_d_node &normal_;
    graph_contents &graph_;
    g_node &first_;
    g_node &second_;
    point_pair start_;
};

normal_d_node::normal_d_node(std::unique_ptr<dimension_item> record, g_node &first, g_node &second,
                             node_list *owner, void *application)
    : d_node(std::move(record), first, second, owner, GRX_NORMAL, application) {}

// Expects the records to be empty, since the builder appends to `construction_` unless it finds a
// drawn point.
void normal_d_node::normal_step(graph_contents &graph) {
    builder(*this, graph).build();
    retire(REDUNDANT);
}

// Follows the chain to its end: if A shares with B and B with C, the answer is C. A circle of such
// links would never end.
const normal_d_node &normal_d_node::constructed() const {
    const normal_d_node *found = this;
    while (found->shared_with_)
        found = found->shared_with_;
    return *found;
}

// Drops the pointers only; the nodes and connections themselves are not deleted here.
void normal_d_node::forget_construction() {
    construction_.clear();
    crossing_ = nullptr;
    shared_with_ = nullptr;
}

// The records go before the base class runs, so that it never works with parts of the previous
// evaluation.
void normal_d_node::begin_evaluation() {
    forget_construction();
    d_node::begin_evaluation();
}

void normal_d_node::restore_ends() {
    forget_construction();
    d_node::restore_ends();
}

d_status_code normal_d_node::merge_d_status(d_status_code status) {
    // The lowest state among the parts is the worst and decides. The test for an empty list is
    // needed because `std::ranges::min` requires at least one element.
    if (const auto &parts = constructed().construction_; !parts.empty()) {
        const auto state_of = [](const d_node *part) { return part->state; };
        const node_status worst = std::ranges::min(parts, {}, state_of)->state;
        // States above `RESOLVED` are capped to it before they are translated.
        d_node::merge_d_status(d_status_of(std::min(worst, RESOLVED)));
        // The construction is not the application's, so a structural fault shows on the two ends.
        if (worst < NOT_CONSISTENT_DIMENSIONS)
            for (g_node *end : {end_node_1, end_node_2})
                end->lower_status(worst);
    }
    return d_node::merge_d_status(status);
}

void normal_d_node::update_help_points() {
    if (access->help_kind() == 0)
        return;
    const solve_geometry &first = *end_node_1->shape;
    const solve_geometry &second = *end_node_2->shape;
    point_pair touch{curve_handle(first), curve_handle(second)};
    const normal_d_node &built = constructed();
    // The crossing is trusted only when this dimension is solved; in other cases the search below
    // starts from the help.
    if (built.crossing_ && public_status == D_SOLVED) {
        // Not every placement takes the help along, and a search from where it was left may end elsewhere.
        const vector2 place = built.crossing_->shape->position();
        // A handle on a curve takes the nearest parameter, looked for from the help of the
        // dimension that was built; one without a curve takes the place itself.
        for (curve_handle *end : {&touch.on_first, &touch.on_second})
            if (const solve_geometry *curve = end->shape())
                end->set_parameter(
                    closest_point_on_curve(place, built.access->help_parameter(*curve), *curve).first.value);
            else
                end->set_point(place);
    } else if (!normal_points(first, second, *access, touch.on_first, touch.on_second)) {
        // Without a result the old help stays as it was on both ends.
        return;
    }
    access->move_help_to(first, touch.on_first);
    access->move_help_to(second, touch.on_second);
}

} // namespace sketch_solver
