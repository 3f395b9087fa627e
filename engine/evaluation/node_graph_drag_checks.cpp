// What a step of a drag has done, and must not do.

#include "engine/evaluation/drag_targets.h"
#include "engine/evaluation/node_graph.h"
#include "engine/rules/connections/figure_searches.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace sketch_solver {
namespace {

/// What goes this many times as far as anything is dragged has been thrown.
constexpr double much_farther = 10.0;

/// Whether the present stage has shrunk a circle to nothing.
bool has_collapsed(const g_node &geometry) {
    const auto is_tiny = [&] { return geometry.shape->circle_radius() < 10.0 * linear_resolution(); };
    if (geometry.kind() != GRX_CIRCLE || !is_tiny())
        return false;
    const evaluation_mode_scope before_the_stage(MODE_DRAWN);
    return !is_tiny();
}

/// Whether the present stage has taken it farther than any model is wide, as the corner of two tangents that
/// become parallel. What a construction uses may lie anywhere.
bool is_thrown_away(const g_node &geometry) {
    if (!geometry.has_position_kind() || geometry.is_temporary())
        return false;
    const vector2 place = geometry.shape->position();
    const evaluation_mode_scope before_the_stage(MODE_DRAWN);
    return !((place - geometry.shape->position()).length() <= model_size());
}

/// How far the motion has taken the geometry from where the drag began.
double way_since_start(const g_node &geometry, const transform &motion) {
    const solve_geometry &shape = *geometry.shape;
    return motion.displacement_of(shape.way_back().apply_to_point(shape.raw_position())).length();
}

double way_since_start(const g_node &geometry) {
    return way_since_start(geometry, geometry.shape->selected_transform());
}

/// Whether a construction has placed one end to meet the dimension. An iteration may end beside a solution,
/// and a set may have taken its member elsewhere.
bool is_constructed(const d_node &dimension) {
    const auto is_placed_alone = [](const g_node *end) {
        return end->group_query() != GROUP_SOLVED_CLUSTER && !end->owning_set();
    };
    return dimension.state == RESOLVED && !dimension.replaced_by && !dimension.third_geometry() &&
           is_placed_alone(dimension.end_node_1) && is_placed_alone(dimension.end_node_2);
}

/// Of several that are to go different ways, the first ones could turn a long part about themselves.
bool throws_dragged(listed_geometries listed) {
    if (move_as_one(listed))
        return false;
    double asked = linear_resolution(), gone = 0.0;
    for (const listed_geometry &entry : listed) {
        if (!entry.geometry->is_point_or_circle())
            return false;
        asked = std::max(asked, way_since_start(*entry.geometry, entry.motion()));
        gone = std::max(gone, way_since_start(*entry.geometry));
    }
    return gone > much_farther * asked;
}

/// Whether a circle has come to the other side of a line, or from inside another circle to its outside.
bool has_changed_sides(const d_node &dimension) {
    const g_node *circle = dimension.end_node_1, *other = dimension.end_node_2;
    if (circle->is_line())
        std::swap(circle, other);
    if (dimension.type != GRX_TANGENT || !circle->is_circle_kind() ||
        !(other->is_line() || other->is_circle_kind()))
        return false;
    const auto lies_beyond = [&] {
        return other->is_line() ? offset_from_line(place_of(*circle), *other->shape) < 0.0
                                : way_of_touching(*circle, *other) == TOUCHES_OUTSIDE;
    };
    const bool lies_beyond_now = lies_beyond();
    const evaluation_mode_scope before_the_step(MODE_DRAWN);
    return lies_beyond() != lies_beyond_now;
}

} // namespace

drag_attempt node_graph::judge_drag_step(listed_geometries listed) {
    if (is_impossible_step(listed))
        return {drag_plan_, drag_ending::impossible, std::numeric_limits<double>::infinity()};
    const double miss = miss_of(listed);
    return {drag_plan_,
            spoils_figure()               ? drag_ending::spoilt
            : throws_far(listed)          ? drag_ending::thrown
            : miss <= linear_resolution() ? drag_ending::reached
                                          : drag_ending::missed,
            miss};
}

bool node_graph::has_collapsed_circle(listed_geometries listed) {
    return has_any_geometry([listed](const g_node &geometry) {
        const auto has_asked_radius = [&geometry](const listed_geometry &entry) {
            return entry.geometry == &geometry && entry.value &&
                   std::abs(*entry.value - geometry.shape->circle_radius()) <= linear_resolution();
        };
        return has_collapsed(geometry) && std::ranges::none_of(listed, has_asked_radius);
    });
}

bool node_graph::spoils_figure() {
    for (const d_node *dimension : in_focus<d_node>(application_d_list))
        if (has_changed_sides(*dimension))
            return true;
    return false;
}

/// Whether a construction has placed something from neighbours that are loose themselves, and so much farther
/// away than anything is dragged. What is dragged in a small figure may take along what lies on it.
bool node_graph::throws_far(listed_geometries listed) {
    if (drag_plan_ != drag_plan::held || (solve_mode_ != GRX_MINIMUM_MOVE_SOLVE && is_small()))
        return false;
    double way = linear_resolution();
    for (const listed_geometry &entry : listed)
        way = std::max(way, way_since_start(*entry.geometry));
    return has_any_geometry([way](const g_node &geometry) {
        return geometry.is_point_or_circle() && !geometry.is_temporary() &&
               way_since_start(geometry) > much_farther * way;
    });
}

/// Whether the step has left all dragged geometry unsolved, has shrunk a circle to nothing, has thrown
/// something away, or has broken a connection that held before it.
bool node_graph::is_impossible_step(listed_geometries listed) {
    if (listed.empty() || std::ranges::all_of(listed, is_unsolved))
        return !listed.empty();
    // What is pulled has other ways, and grows again when the drag comes back.
    if (!solves_as_one_system(drag_plan_) && has_collapsed_circle(listed))
        return true;
    if (has_any_geometry(is_thrown_away) || throws_dragged(listed))
        return true;
    // What no plan solves breaks without any failure: the connections between held geometry, and those that
    // the plan, perhaps under another form, counts as surplus.
    const auto holds = [this](const connector &connection) {
        if (const d_node *dimension = connection.as_d_node()) {
            if (lags_behind_proxy(*dimension))
                return false;
            if (all_done_ && is_constructed(*dimension))
                return true;
        }
        return connection.check_satisfied();
    };
    bool breaks_any = false;
    for_each_application_connection([&](const connector &connection) {
        if (breaks_any || holds(connection))
            return;
        const evaluation_mode_scope before_the_step(MODE_DRAWN);
        breaks_any = connection.check_satisfied();
    });
    return breaks_any;
}

} // namespace sketch_solver
