// What decides about the plan of a drag.

#include "engine/evaluation/drag_targets.h"
#include "engine/evaluation/node_graph.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/drag/drag_ties.h"
#include "engine/rules/connections/figure_searches.h"

#include <algorithm>
#include <vector>

namespace sketch_solver {
namespace {

/// All geometry is one cluster when it is pulled. A step takes tens of milliseconds in most sketches of this
/// size, but about a second in a dense lattice, and in larger ones that grows fast.
constexpr int most_pulled_geometries = 5000;

bool bounds_a_size(const node_list &equations) {
    for (const e_node *stated : equations.members<e_node>())
        if (stated->is_inequality())
            if (const v_node *bounded = static_cast<const inequality_node *>(stated)->variable();
                bounded && bounded->dimension())
                return true;
    return false;
}

/// Whether a plan that holds what it can may have left the listed geometry farther from its targets than it
/// need be. What is pulled comes as near as a construction can bring it, and that leaves bounded sizes alone.
bool could_come_nearer(listed_geometries listed, bool has_bounded_sizes) {
    // Of several that are to go different ways, the first has its way.
    if (listed.size() > 1)
        return move_as_one(listed);
    const g_node &dragged = *listed.front().geometry;
    return is_held_in_vain(dragged) ||
           (dragged.is_point_or_circle() && (has_bounded_sizes || !is_pulled(dragged)));
}

/// Whether one system may bring the listed geometry nearer to its targets.
bool can_be_pulled(listed_geometries listed) {
    // No plan reaches a radius below zero, and a scalable set without a size would rather shrink to nothing
    // than stop a pull.
    const auto is_hopeless = [](const listed_geometry &entry) {
        const g_node *set = entry.geometry->owning_set();
        return (changes_radius(entry.type) && entry.value && *entry.value <= linear_resolution()) ||
               (set && set->kind() == GRX_SCALABLE_SET && set->radius_freedoms() == 0 &&
                !entry.geometry->is_line());
    };
    return current_options().solve_non_algebraic && std::ranges::none_of(listed, is_hopeless) &&
           std::ranges::any_of(listed, has_place_to_pull);
}

/// What is listed, and the sets that go along.
class moved_geometry {
public:
    explicit moved_geometry(listed_geometries listed) {
        for (const listed_geometry &entry : listed) {
            moved_.insert(entry.geometry);
            // The engine's own set around a rigid spline goes with the old plan, and could not carry it.
            if (g_node *set = entry.geometry->owning_set(); set && !set->is_temporary())
                moved_.insert(set);
        }
    }
    bool contains(const g_node &geometry) const {
        const g_node *set = geometry.owning_set();
        // A variable has no place that it could stay at, and a derived curve goes where its parents take it.
        // But the shape of a spline is solved for.
        return geometry.is_variable() || (is_dependence_end(geometry) && !geometry.is_spline()) ||
               moved_.contains(&geometry) || (set && moved_.contains(set));
    }
    /// Whether its set would have to move without it, as a door without its hinge.
    bool leaves_behind(const g_node &geometry) const {
        return geometry.is_plainly_fixed() && contains(geometry) && !moved_.contains(&geometry);
    }
    /// Whether only one end of the connection is moved, and it gives more than a direction.
    bool is_left_by(const connector &connection) const {
        const d_node *dimension = connection.as_d_node();
        if (!dimension || dimension->is_angular_type())
            return false;
        const bool is_first_moved = contains(*dimension->end_node_1);
        const g_node *third = dimension->third_geometry();
        return contains(*dimension->end_node_2) != is_first_moved ||
               (third && contains(*third) != is_first_moved);
    }
    /// Whether only the spline is moved, or only points that define it.
    bool is_left_by(const spline_g_node &spline) const {
        const bool is_moved = contains(spline);
        return std::ranges::any_of(spline.definition().defining_points(),
                                   [&](const g_node *point) { return contains(*point) != is_moved; });
    }

private:
    visited_set<g_node> moved_;
};

/// Whether an arc joins something else there. It would rather change its size than take that along.
bool ends_rounding(const g_node &point) {
    const std::vector<d_node *> ties = point.enquire_d_nodes();
    return ties.size() > 1 && std::ranges::any_of(ties, [&point](const d_node *tie) {
               return tie->type == GRX_COINCIDENT && tie->opposite(point)->is_circle_kind();
           });
}

/// Whether points are to follow a dragged curve: the ends of an arc that is moved with its centre. Where two
/// dragged points lead it, the rest need not: a rib on the side of a plate that is moved with its ends. Nor
/// need they where that would cost a rounding its size.
bool takes_points_along(listed_geometries listed) {
    visited_set<g_node> dragged;
    for (const listed_geometry &entry : listed)
        dragged.insert(entry.geometry);
    return std::ranges::any_of(listed, [&dragged](const listed_geometry &entry) {
        const g_node &curve = *entry.geometry;
        int leading = 0, following = 0, roundings = 0;
        for (const d_node *dimension : curve.enquire_d_nodes()) {
            const g_node *point = dimension->opposite(curve);
            if (dimension->type != GRX_COINCIDENT || !point->is_point())
                continue;
            if (dragged.contains(point)) {
                ++leading;
            } else if (!point->is_held()) {
                ++following;
                roundings += ends_rounding(*point);
            }
        }
        return !curve.is_point() && leading < 2 && following > 0 && roundings == 0;
    });
}

} // namespace

/// Whether all that is free is to move as one, holds as it is drawn, and is tied to the rest by directions
/// alone. Then there is nothing to solve, unless the motion turns it.
bool node_graph::can_be_carried(listed_geometries listed) {
    if (listed.empty() || !std::ranges::all_of(listed, keeps_size) || !move_as_one(listed))
        return false;
    const moved_geometry moved(with_curves_between(listed));
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    bool is_possible = true;
    for_each_geometry([&](g_node &geometry) {
        const spline_g_node *spline = geometry.as_spline();
        is_possible = is_possible && !moved.leaves_behind(geometry) &&
                      (geometry.is_temporary() || geometry.is_held() || moved.contains(geometry)) &&
                      !(spline && moved.is_left_by(*spline));
    });
    for_each_application_connection([&](const connector &connection) {
        is_possible = is_possible && connection.result_acceptable(true) && !moved.is_left_by(connection);
    });
    return is_possible;
}

bool node_graph::is_worth_one_system(listed_geometries listed) {
    if (!can_be_pulled(listed))
        return false;
    // Where half gives way together, what is moved as one may have lost its shape, and is worth the time.
    if (listed.size() > most_held_geometries && move_as_one(listed))
        return true;
    int planned = 0;
    for_each_planned([&](const g_node &) { ++planned; });
    return planned <= most_pulled_geometries;
}

/// Whether a point is dragged, and a drag that takes so many freedoms leaves a choice, in a figure so small
/// that the best can be found at every step. A line or a curve that is dragged by itself takes along what
/// lies on it, as only a construction does, but in the mode of minimum moves only what must follow.
bool node_graph::can_change_least(listed_geometries listed, int freedoms_taken) {
    const drag_settings &settings = drag_cache_.settings();
    const bool follows_no_weights =
        settings.mode == GRX_STANDARD_SOLVE || settings.mode == GRX_MINIMUM_MOVE_SOLVE;
    const auto is_point = [](const listed_geometry &entry) { return entry.geometry->is_point(); };
    const auto is_special = [](const g_node &geometry) {
        return !geometry.is_temporary() && !geometry.is_kind(GRX_POINT, GRX_LINE, GRX_CIRCLE, GRX_ELLIPSE);
    };
    return settings.full_preparation && follows_no_weights && std::ranges::any_of(listed, is_point) &&
           count_freedoms() > freedoms_taken && is_small() && !has_any_geometry(is_special) &&
           (settings.mode == GRX_MINIMUM_MOVE_SOLVE || !takes_points_along(listed));
}

int node_graph::count_freedoms() {
    const balance_record balance = balance_partition();
    return balance.geometry_freedoms - balance.constrained_freedoms;
}

/// Of the whole partition, though a step may look at the dragged part alone.
bool node_graph::is_small() const {
    int count = 0;
    for (const node_list *list : {&unknown_list, &unresolved_list, &resolved_list})
        for (const g_node *geometry : list->members<g_node>())
            if (!geometry->is_temporary() && ++count > most_geometries_of_small_figure)
                return false;
    return true;
}

/// Whether a plan that holds has missed what one system may reach. A construction leaves a geometry with a
/// freedom where it is, although moving it might bring the next one within reach; and a theorem may leave
/// others free than were counted.
bool node_graph::one_system_could_do_better(listed_geometries listed, drag_ending ending) {
    const auto may_come_nearer = [&] {
        return ending >= drag_ending::spoilt ||
               could_come_nearer(listed, bounds_a_size(application_e_list)) ||
               (move_as_one(listed) && can_change_least(listed, freedoms_of_a_pull));
    };
    return may_come_nearer() && is_worth_one_system(listed);
}

} // namespace sketch_solver
