#include "engine/evaluation/node_graph.h"

#include "engine/base/abort_check.h"
#include "engine/base/angles.h"
#include "engine/base/cyclic_counter.h"
#include "engine/evaluation/drag_history.h"
#include "engine/graph/variables/e_node.h"
#include "engine/graph/variables/v_node.h"
#include "engine/nodes/drag/drag_ties.h"
#include "engine/nodes/g_node/identity_walks.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/geometry/geometry_moves.h"
#include "engine/placement/geometry/geometry_tests.h"
#include "engine/rules/connections/figure_searches.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>

namespace sketch_solver {
namespace {

/// After two steps that have left a node alone, all copies of its status and of its motion agree, so that an
/// undo finds it as if it had taken part in the later ones.
constexpr int steps_before_narrowing = 2;

/// All geometry is one cluster when it is pulled. A step takes tens of milliseconds in most sketches of this
/// size, but about a second in a dense lattice, and in larger ones that grows fast.
constexpr int most_pulled_geometries = 5000;

/// A point that falls short of its target can often move along one way only.
constexpr int freedoms_of_a_pull = 1;

/// What a drag asks of one geometry.
struct drag_target {
    transform motion;
    std::optional<double> radius;
};

void keep_only_asked_motion(transform &motion, drag_type type) {
    if (type == GRX_DT_TRANSLATION)
        motion = transform().set_translation(motion.translation);
}

drag_target target_of(const listed_geometry &entry) {
    drag_target target{entry.motion(), entry.value};
    keep_only_asked_motion(target.motion, entry.type);
    return target;
}

void apply_target(const listed_geometry &entry, const drag_target &target) {
    entry.geometry->apply_drag(entry.type, target.motion, target.radius, true);
}

/// A point on a small circle must stay near the place where it sits. Answers the part of `motion` that allows
/// it.
double point_nudge_limit(g_node &geometry, const transform &motion) {
    if (!geometry.is_point())
        return 1.0;
    const double length = motion.displacement_of(geometry.shape->point()).length();
    double allowed = length;
    ptr_stack<link_end> coincidences;
    collect_links_of_type(geometry, GRX_COINCIDENT, coincidences);
    // A circle of no size sets no scale, and a nudge of no size would not show what the drag moves.
    for (const link_end *end : coincidences)
        if (end->far_node()->is_circle_kind() &&
            end->far_node()->shape->circle_radius() > linear_resolution())
            allowed = std::min(allowed, 0.1 * end->far_node()->shape->circle_radius());
    return 0.99 * length > allowed ? allowed / length : 1.0;
}

drag_target nudged_target(const listed_geometry &entry, double step, double sense) {
    nudge_amounts nudge = nudge_transform(step, sense);
    if (const double limit = point_nudge_limit(*entry.geometry, nudge.motion); limit < 1.0)
        nudge = nudge_transform(step, sense * limit);
    drag_target target{nudge.motion, entry.geometry->dragged_radius(entry.type)};
    keep_only_asked_motion(target.motion, entry.type);
    if (target.radius)
        *target.radius += nudge.radius;
    return target;
}

/// Geometry that moves by one matrix is nudged as one too; any other must lose its accidental relations.
template <class Operation>
void for_each_nudge(listed_geometries listed, bool one_matrix, Operation operation, double sense = 1.0) {
    cyclic_counter step(10);
    for (const listed_geometry &entry : listed) {
        operation(entry, nudged_target(entry, step.ratio(), sense));
        if (!one_matrix)
            step.step();
    }
}

/// The geometry must have made the whole motion, its turn too; only a line may have slid along itself.
bool has_reached_target(const listed_geometry &entry) {
    const solve_geometry &shape = *entry.geometry->shape;
    const std::optional<double> radius = entry.geometry->dragged_radius(entry.type);
    if (radius && entry.value && !(std::abs(*radius - *entry.value) <= linear_resolution()))
        return false;
    if (!moves_by_transform(entry.type))
        return true;

    transform motion = target_of(entry).motion;
    if (!(std::abs(std::remainder(motion.angle() - shape.selected_transform().angle(), full_turn)) <=
          angular_resolution()))
        return false;
    motion.offset_1 = shape.selected_transform().offset_1;
    motion.offset_2 = shape.selected_transform().offset_2;
    solve_geometry_copy asked(shape);
    asked.set_current_transform(motion);
    return are_identical(asked, shape);
}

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

bool is_unsolved(const listed_geometry &entry) { return entry.geometry->radius_chain_unsolved(); }

/// Whether a construction has placed one end to meet the dimension. An iteration may end beside a solution.
bool is_constructed(const d_node &dimension) {
    const auto is_iterated = [](const g_node *end) { return end->group_query() == GROUP_SOLVED_CLUSTER; };
    return dimension.state == RESOLVED && !dimension.replaced_by && !dimension.third_geometry() &&
           !is_iterated(dimension.end_node_1) && !is_iterated(dimension.end_node_2);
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

/// A spoilt figure counts as farther off than any miss, but as nearer than no result.
double miss_when_spoilt() { return model_size(); }

/// How far the step has left the geometry from its target. A line may slide along itself.
double miss_of(const listed_geometry &entry) {
    const solve_geometry &shape = *entry.geometry->shape;
    const std::optional<double> radius = entry.geometry->dragged_radius(entry.type);
    const double size = radius && entry.value ? *radius - *entry.value : 0.0;
    if (!moves_by_transform(entry.type))
        return std::abs(size);
    solve_geometry_copy asked(shape);
    asked.set_current_transform(target_of(entry).motion);
    const vector2 way = asked.position() - shape.position();
    if (shape.kind != GRX_LINE)
        return std::hypot(way.length(), size);
    return std::hypot(cross(way, shape.line_direction()),
                      cross(asked.line_direction(), shape.line_direction()));
}

/// Whether it has given up its place for a direction that the sketch gives anyway.
bool is_held_in_vain(const g_node &dragged) { return dragged.drag_tie() == DRAG_TIE_IN_VAIN; }

bool move_as_one(listed_geometries listed) {
    const auto differ = [](const listed_geometry &one, const listed_geometry &next) {
        return target_of(one).motion != target_of(next).motion;
    };
    return std::ranges::adjacent_find(listed, differ) == listed.end();
}

/// For when the targets are out of reach of the first. No point of a line can be pulled, and what the sketch
/// keeps from turning need only be held by its place.
drag_plan second_plan_for(listed_geometries listed) {
    const g_node &first = *listed.front().geometry;
    const bool cannot_be_pulled = first.is_line() || is_held_in_vain(first);
    return listed.size() == 1 && cannot_be_pulled ? drag_plan::held_as_one_system : drag_plan::pulled_gently;
}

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
    // No plan reaches a radius below zero, and a scalable set would rather shrink to nothing than stop a
    // pull.
    const auto is_hopeless = [](const listed_geometry &entry) {
        const g_node *set = entry.geometry->owning_set();
        return (changes_radius(entry.type) && entry.value && *entry.value <= linear_resolution()) ||
               (set && set->kind() == GRX_SCALABLE_SET && !entry.geometry->is_line());
    };
    // Only the drag itself moves what is held, and no point of a free-form curve can be pulled but its ends.
    const auto has_place_to_pull = [](const listed_geometry &entry) {
        return !entry.geometry->is_held() &&
               (!moves_by_transform(entry.type) || entry.geometry->has_position_kind() ||
                entry.geometry->is_line());
    };
    return current_options().solve_non_algebraic && std::ranges::none_of(listed, is_hopeless) &&
           std::ranges::any_of(listed, has_place_to_pull);
}

/// What is held is loosened one after the other, with a plan for each.
bool takes_long_to_hold(listed_geometries listed) {
    constexpr std::size_t most_held_geometries = 16;
    return listed.size() > most_held_geometries && move_as_one(listed) && can_be_pulled(listed);
}

/// No point of a line can be pulled, so that one without dragged points may stay where it is.
bool leaves_bare_line_behind(listed_geometries listed, const node_list &dimensions) {
    visited_set<g_node> dragged, led_by_points;
    std::vector<const g_node *> lines_behind;
    for (const listed_geometry &entry : listed) {
        dragged.insert(entry.geometry);
        if (miss_of(entry) <= linear_resolution())
            continue;
        if (!entry.geometry->is_line())
            return false;
        lines_behind.push_back(entry.geometry);
    }
    for (const d_node *dimension : dimensions.members<d_node>()) {
        g_node *point = dimension->end_node_1, *line = dimension->end_node_2;
        if (line->is_point())
            std::swap(point, line);
        if (dimension->type == GRX_COINCIDENT && point->is_point() && dragged.contains(point))
            led_by_points.insert(line);
    }
    return std::ranges::any_of(lines_behind,
                               [&](const g_node *line) { return !led_by_points.contains(line); });
}

/// What is listed, and the sets that go along.
class moved_geometry {
public:
    explicit moved_geometry(listed_geometries listed) {
        for (const listed_geometry &entry : listed) {
            moved_.insert(entry.geometry);
            if (g_node *set = entry.geometry->owning_set())
                moved_.insert(set);
        }
    }
    bool contains(const g_node &geometry) const {
        const g_node *set = geometry.owning_set();
        return moved_.contains(&geometry) || (set && moved_.contains(set));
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

private:
    visited_set<g_node> moved_;
};

bool has_followed(const listed_geometry &entry, drag_request request) {
    return !is_unsolved(entry) && (request != GRX_DRAG_SPECIFIC || has_reached_target(entry));
}

/// The older entries name no drag types: a circle that is given a radius takes it.
std::vector<listed_geometry> with_implied_types(listed_geometries listed) {
    std::vector<listed_geometry> typed(listed.begin(), listed.end());
    for (listed_geometry &entry : typed) {
        if (entry.geometry->is_circle_kind() && entry.value > linear_resolution()) {
            entry.type = entry.asked ? GRX_DT_GENERAL_AND_RADIUS : GRX_DT_RADIUS;
        } else {
            entry.type = GRX_DT_OLD_GENERAL;
            entry.value.reset();
        }
    }
    return typed;
}

} // namespace

// The entries

drag_outcome node_graph::dynamic_evaluate(listed_geometries listed, drag_request request, solve_mode mode) {
    return dynamic_evaluate_core(listed, {.request = request, .mode = mode, .full_preparation = true});
}

drag_outcome node_graph::transform_and_evaluate(listed_geometries listed, drag_request request,
                                                solve_mode mode) {
    return dynamic_evaluate_core(with_implied_types(listed), {.request = request, .mode = mode});
}

drag_outcome node_graph::transform_and_evaluate_mode(listed_geometries listed, const double *matrix,
                                                     drag_request request, solve_mode mode) {
    std::vector<listed_geometry> moved(listed.begin(), listed.end());
    for (listed_geometry &entry : moved)
        entry.asked = transform::from_matrix(matrix);
    return dynamic_evaluate_core(with_implied_types(moved),
                                 {.request = request, .mode = mode, .one_matrix = true});
}

drag_outcome node_graph::dynamic_evaluate_core(listed_geometries listed, const drag_settings &settings) {
    // A target out of range is passed over: the drag goes on from where it is with the next call.
    if (check_abort() || !std::ranges::all_of(listed, &listed_geometry::is_usable) || refuse_unusable_input())
        return {};

    const bool continues = continues_drag(listed, settings);
    const report_basis basis = continues ? resume_drag() : REPORT_AGAINST_OLDER;
    const std::optional<double> missed = drag_as_far_as_it_turns(listed, settings, continues, basis);
    if (!missed) {
        abandon_evaluation();
        return {};
    }
    const bool is_impossible = std::isinf(*missed);
    const bool followed = !is_impossible && std::ranges::all_of(listed, [&](const listed_geometry &entry) {
        return has_followed(entry, settings.request);
    });
    const verdict result = apply_results(basis);
    const bool is_quiet = continues && all_done_ && result == VERDICT_SOLVED;
    quiet_drag_steps_ = is_quiet ? std::min(quiet_drag_steps_ + 1, steps_before_narrowing) : 0;
    lacks_first_stage_ = true;
    if (continues)
        flag_parameters_changed();
    return {continues, followed && result != VERDICT_TAKEN_BACK ? GRX_DRAG_SUCCEEDED : GRX_DRAG_FAILED};
}

std::optional<double> node_graph::make_drag_step(listed_geometries listed, const drag_settings &settings,
                                                 bool continues, report_basis basis) {
    const drag_plan first_to_solve = takes_long_to_hold(listed) ? drag_plan::pulled : drag_plan::least_change;
    if (!continues)
        has_chosen_drag_plan_ = false;
    std::optional<double> missed;
    if (continues ||
        plan_drag(listed, settings, can_be_carried(listed) ? drag_plan::carried : first_to_solve))
        missed = solve_drag(listed, settings);
    if (missed && drag_plan_ == drag_plan::carried && std::isinf(*missed))
        missed = change_plan(listed, settings, basis, first_to_solve) ? solve_drag(listed, settings)
                                                                      : std::nullopt;
    // A construction may find its way where the least change leads nowhere.
    if (missed && *missed > linear_resolution() && drag_plan_ == drag_plan::least_change)
        missed = change_plan(listed, settings, basis, drag_plan::held) ? solve_drag(listed, settings)
                                                                       : std::nullopt;
    if (missed && asks_for_other_plan(listed, *missed))
        missed = try_other_plan(listed, settings, basis, *missed);
    // A step that cannot be made moves nothing, not even what is held and was moved by the drag itself.
    if (missed && std::isinf(*missed))
        take_step_back();
    return missed;
}

void node_graph::narrow_to_drag(listed_geometries listed, const drag_settings &settings) {
    // Without the cache the application may redraw any geometry between two steps.
    is_narrowed_ = current_options().cache_frustum && drag_focus_ &&
                   quiet_drag_steps_ == steps_before_narrowing && step_state_ == STEP_DONE &&
                   chirality_requests.empty() && continues_drag(listed, settings);
}

// The plan

bool node_graph::continues_drag(listed_geometries listed, const drag_settings &settings) const {
    // Matrices that count from the beginning of the drag make no sense once that has been undone.
    const bool was_undone = settings.full_preparation && state_ == STATE_RE_EVALUATED;
    return is_dragging() && has_solution() && !was_undone && drag_cache_.same_arguments(listed, settings);
}

/// Brings the statuses that the application knows into the copy that the answer names.
node_graph::report_basis node_graph::resume_drag() {
    const bool was_undone_to_initial = state_ == STATE_RE_EVALUATED;
    if (was_undone_to_initial)
        swap_statuses(REPORT_AGAINST_OLDER);
    if ((was_undone_to_initial ? saved_state_ : state_) == STATE_UNDONE)
        swap_statuses(REPORT_AGAINST_SAVED);
    else
        save_statuses();
    state_ = STATE_EVALUATED;
    follow_shared_sides();
    return was_undone_to_initial ? REPORT_AGAINST_OLDER : REPORT_AGAINST_SAVED;
}

bool node_graph::plan_drag(listed_geometries listed, const drag_settings &settings, drag_plan plan,
                           const drag_history *past) {
    const bool holds_place_only =
        plan == drag_plan::held_as_one_system && is_held_in_vain(*listed.front().geometry);

    // A drag edits nothing, so the balance holds. Counting it later would cost the drag its plan.
    balance_partition();
    const bool was_counted = balance_computed_;
    reset_state();
    balance_computed_ = was_counted;

    drag_cache_.store(listed, settings);
    solve_mode_ = settings.mode;
    drag_plan_ = plan;
    kind_ = settings.full_preparation ? KIND_FULL_DRAG : KIND_DRAG;
    set_evaluation_mode(past ? MODE_RESULT_FROM_START : MODE_RESULT);

    prepare_fresh(past);
    if (plan == drag_plan::pulled_gently && !leaves_choice(listed, freedoms_of_a_pull))
        drag_plan_ = drag_plan::pulled;
    for (const listed_geometry &entry : listed)
        entry.geometry->set_drag_code(entry.type);
    if (holds_place_only)
        listed.front().geometry->drag->role = DRAG_TIE_IN_VAIN;
    if ((plan != drag_plan::carried && !distribute(listed)) || check_abort()) {
        for (const listed_geometry &entry : listed)
            entry.geometry->end_drag();
        return false;
    }
    for (const listed_geometry &entry : listed) {
        take_back_motion(*entry.geometry);
        entry.geometry->seat_drag_handles();
    }
    reset_transforms();
    return true;
}

/// What is held keeps the rest as it is drawn, and costs least. But a construction leaves a geometry with a
/// freedom where it is, although moving it might bring the next one within reach; and a theorem may leave
/// others free than were counted. Then the drag pulls, for as long as its targets are out of reach.
bool node_graph::asks_for_other_plan(listed_geometries listed, double missed) {
    const bool is_out_of_reach = missed > linear_resolution();
    if (has_chosen_drag_plan_ || drag_plan_ == drag_plan::carried || changes_least_in_drag())
        return false;
    if (takes_long_to_hold(listed))
        return is_out_of_reach && drag_plan_ != drag_plan::held &&
               leaves_bare_line_behind(listed, application_d_list);
    if ((drag_plan_ == drag_plan::held) != is_out_of_reach)
        return false;
    const auto could_do_better = [&] {
        return missed >= miss_when_spoilt() || could_come_nearer(listed, bounds_a_size(application_e_list)) ||
               (move_as_one(listed) && leaves_choice(listed, freedoms_of_a_pull));
    };
    return drag_plan_ != drag_plan::held || (could_do_better() && is_worth_one_system(listed));
}

/// Whether all that is free is to move as one, holds as it is drawn, and is tied to the rest by directions
/// alone. Then there is nothing to solve, unless the motion turns it.
bool node_graph::can_be_carried(listed_geometries listed) {
    const auto keeps_size = [](const listed_geometry &entry) {
        return moves_by_transform(entry.type) && !changes_radius(entry.type);
    };
    if (listed.empty() || !std::ranges::all_of(listed, keeps_size) || !move_as_one(listed))
        return false;
    const moved_geometry moved(listed);
    const evaluation_mode_scope as_drawn(MODE_DRAWN);
    bool is_possible = true;
    for_each_geometry([&](const g_node &geometry) {
        is_possible =
            is_possible && (geometry.is_temporary() || geometry.is_held() || moved.contains(geometry));
    });
    for_each_application_connection([&](const connector &connection) {
        is_possible = is_possible && connection.result_acceptable(true) && !moved.is_left_by(connection);
    });
    return is_possible;
}

bool node_graph::is_worth_one_system(listed_geometries listed) {
    int planned = 0;
    for_each_planned([&](const g_node &) { ++planned; });
    return planned <= most_pulled_geometries && can_be_pulled(listed);
}

template <class Test>
bool node_graph::has_any_geometry(const Test &test) {
    bool found = false;
    sweep_geometry([&](const g_node &geometry) { found = found || test(geometry); });
    return found;
}

bool node_graph::spoils_figure() {
    for (const d_node *dimension : in_focus<d_node>(application_d_list))
        if (has_changed_sides(*dimension))
            return true;
    return false;
}

std::optional<double> node_graph::try_other_plan(listed_geometries listed, const drag_settings &settings,
                                                 report_basis basis, double missed) {
    const drag_plan present = drag_plan_;
    const auto solve_with = [&](drag_plan plan) {
        return change_plan(listed, settings, basis, plan) ? solve_drag(listed, settings) : std::nullopt;
    };
    const std::optional<double> missed_now =
        solve_with(present == drag_plan::held ? second_plan_for(listed) : drag_plan::least_change);
    has_chosen_drag_plan_ = missed_now > missed + linear_resolution();
    return has_chosen_drag_plan_ ? solve_with(present) : missed_now;
}

/// During a step. The new plan is made where the drag began, from where its matrices count and to where an
/// undo leads: so the sides are those of the drawing, and nothing depends on the way that the drag has gone.
bool node_graph::change_plan(listed_geometries listed, const drag_settings &settings, report_basis basis,
                             drag_plan plan) {
    swap_statuses(basis);
    const drag_history history(*this);
    state_ = STATE_EVALUATED; // so that the plan is dropped, although it may never have been finished
    if (!plan_drag(listed, settings, plan, settings.full_preparation ? &history : nullptr))
        return false;
    if (basis == REPORT_AGAINST_SAVED)
        history.restore_initial_statuses();
    if (settings.full_preparation)
        history.restore_motions();
    show_motions_in_plan();
    return true;
}

/// Expects a new plan, and the motions since it was made.
void node_graph::show_motions_in_plan() {
    for_each_geometry([](g_node &geometry) {
        // The plan's own geometry may show that of the application.
        if (const solve_geometry &shown = geometry.shape->source_geometry(); &shown != geometry.shape.get())
            geometry.set_transform_for_mode(shown.selected_transform());
        // Every further step starts from there too, and not from where the last has ended.
        geometry.set_shape_flag(true);
    });
    for_each_dimension([](d_node &dimension) { dimension.access->set_help_mode(true); });
}

void node_graph::nudge_listed(listed_geometries listed) {
    for_each_nudge(listed, move_as_one(listed), [](const listed_geometry &entry, const drag_target &target) {
        if (entry.geometry->rigid_body()->curve_has_dependence())
            return;
        if (moves_by_transform(entry.type))
            entry.geometry->rigid_body()->transform_by_current(target.motion);
        else if (target.radius)
            entry.geometry->set_dragged_radius(entry.type, *target.radius);
    });
}

void node_graph::distribute_drag(listed_geometries listed) {
    if (listed.empty())
        return;
    // All give way once together, and their weights decide among them. Only what is then still in the way is
    // loosened further.
    if (solve_mode_ == GRX_WEIGHTED_STANDARD_SOLVE) {
        for (const listed_geometry &entry : std::views::reverse(listed))
            entry.geometry->relax_drag(&entry == &listed.front(), unknown_list);
        if (!partition_levels(false))
            return;
    }

    // Only when the first geometry has given way as far as it can is a failure final, and worth an analysis.
    for (const listed_geometry &entry : std::views::reverse(listed)) {
        const bool is_first = &entry == &listed.front();
        drag_relaxation answer;
        while ((answer = entry.geometry->relax_drag(is_first, unknown_list)) == DRAG_RELAXED)
            if (!partition_levels(false))
                return;
        if ((is_first || answer == DRAG_FULLY_RELAXED) && !partition_levels(is_first))
            return;
    }
}

// The steps

/// Answers how far the dragged geometry is from its targets in all; infinite for a step that cannot be made,
/// and nothing after an abort.
std::optional<double> node_graph::solve_drag(listed_geometries listed, const drag_settings &settings) {
    if (!apply_chirality_requests())
        return std::nullopt;
    if (drag_plan_ == drag_plan::carried)
        return carry(listed, settings);
    const bool scans = step_state_ == STEP_NONE || step_state_ == STEP_OUTDATED;
    if (scans && !scan_drag(listed, settings.one_matrix))
        return std::nullopt;

    reset_for_drag(listed, settings.full_preparation ? MODE_RESULT_FROM_START : MODE_RESULT,
                   scans ? STAGE_SECOND : STAGE_FIRST);
    for (const listed_geometry &entry : std::views::reverse(listed))
        if (entry.geometry->status == RESOLVED || entry.geometry->is_held())
            apply_target(entry, target_of(entry));
    disable_links();
    if (!step_changed_nodes())
        return std::nullopt;
    if (!all_done_ || std::ranges::any_of(listed, is_unsolved))
        widen();
    check_results(STAGE_FIRST);

    double missed = is_impossible_step(listed) ? std::numeric_limits<double>::infinity()
                    : spoils_figure()          ? miss_when_spoilt()
                                               : 0.0;
    for (const listed_geometry &entry : listed)
        missed = std::hypot(missed, miss_of(entry));
    return missed;
}

/// All keeps the status that it had before the drag.
double node_graph::carry(listed_geometries listed, const drag_settings &settings) {
    if (!move_as_one(listed))
        return std::numeric_limits<double>::infinity();
    prepare_lists(settings.full_preparation ? MODE_RESULT_FROM_START : MODE_RESULT, STAGE_FIRST);
    std::vector<listed_move> moves;
    for (const listed_geometry &entry : listed)
        moves.push_back({entry.geometry, target_of(entry).motion});
    const scoped_value<std::span<const listed_move>> running(moves_, moves);
    apply_moves();

    for_each_geometry([](g_node &geometry) {
        geometry.status = geometry.reported_status;
        geometry.underdefined_word = geometry.reported_underdefined_word;
    });
    bool holds = true;
    for_each_application_connection([&holds](connector &connection) {
        connection.set_state(connection.older_state);
        holds = holds && (connection.d_status() != D_SOLVED || connection.check_satisfied());
    });
    all_done_ = true;
    return holds ? 0.0 : std::numeric_limits<double>::infinity();
}

/// Whether the step has left all dragged geometry unsolved, has shrunk a circle to nothing, has thrown
/// something away, or has broken a dimension that held before it.
bool node_graph::is_impossible_step(listed_geometries listed) {
    if (listed.empty() || std::ranges::all_of(listed, is_unsolved))
        return !listed.empty();
    // What is pulled has other ways, and grows again when the drag comes back.
    if (!solves_as_one_system(drag_plan_) && has_any_geometry(has_collapsed))
        return true;
    if (has_any_geometry(is_thrown_away))
        return true;
    // What no plan solves breaks without any failure: the dimensions between held geometry, and those that
    // the plan, perhaps under another form, counts as surplus.
    for (const d_node *dimension : in_focus<d_node>(application_d_list)) {
        if (!lags_behind_proxy(*dimension) &&
            ((all_done_ && is_constructed(*dimension)) || dimension->check_satisfied()))
            continue;
        if (const evaluation_mode_scope before_the_step(MODE_DRAWN); dimension->check_satisfied())
            return true;
    }
    return false;
}

void node_graph::take_step_back() {
    widen();
    all_done_ = false;
    for_each_geometry([](g_node &geometry) { geometry.reset_current_transform(true); });
    for_each_dimension([](d_node &dimension) { dimension.access->settle_help(true); });
    // Where nothing has moved, all holds that held before.
    reopen_plan();
}

/// Drags a little on trial, to mark the nodes that move. The real steps solve only those.
bool node_graph::scan_drag(listed_geometries listed, bool one_matrix) {
    // The engine's own geometry has been made where the drag began.
    const evaluation_mode scan_mode =
        drag_cache_.settings().full_preparation ? MODE_TRIAL_FROM_START : MODE_TRIAL;
    // At a dead centre one way is barred, but not the other.
    for (const double sense : {1.0, -1.0}) {
        reset_for_drag(listed, scan_mode, STAGE_FIRST);
        set_changed_flags(false);
        for_each_nudge(listed, one_matrix, apply_target, sense);
        disable_links();
        if (!run_node_step(PASS_SCAN))
            return false;
        if (all_done_ && !has_any_geometry(has_collapsed))
            break;
    }
    check_results(STAGE_FIRST);
    conclude_scan();
    quiet_drag_steps_ = 0;
    drag_focus_.emplace(*this);
    return true;
}

/// The plan of a drag holds the dragged geometry by its targets, which would make it look determined. So
/// those are nudged as well.
void node_graph::perturb_drag_targets() {
    std::vector<listed_geometry> dragged;
    for_each_geometry([&dragged](g_node &geometry) {
        if (geometry.record_code() != DRAG_RECORD_NONE && !geometry.is_temporary() && !geometry.is_held())
            dragged.push_back(
                {.geometry = &geometry, .value = {}, .second_value = {}, .type = geometry.drag_type()});
    });
    for (const listed_geometry &entry : dragged)
        entry.geometry->clear_radius_chain_codes();
    enable_links();
    for_each_nudge(dragged, false, apply_target);
    disable_links();
}

bool node_graph::drags_several_as_one() const {
    return is_dragging() && (drag_plan_ == drag_plan::carried ||
                             (drag_cache_.settings().one_matrix && drag_cache_.dragged_count() > 1));
}

/// Begins a stage with the links open, through which the motion reaches what is glued to the dragged
/// geometry.
void node_graph::reset_for_drag(listed_geometries listed, evaluation_mode mode, solve_stage stage) {
    prepare_lists(mode, stage);
    for (const listed_geometry &entry : listed)
        entry.geometry->clear_radius_chain_codes();
    enable_links();
}

} // namespace sketch_solver
