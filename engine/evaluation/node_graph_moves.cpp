#include "engine/evaluation/node_graph.h"

#include "engine/evaluation/call_frame.h"
#include "engine/evaluation/drag_targets.h"
#include "engine/evaluation/motion_history.h"
#include "engine/graph/spreading_functors.h"
#include "engine/nodes/curves/spline_g_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/nodes/shapes/solve_geometry_copy.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>
#include <limits>
#include <unordered_map>

namespace sketch_solver {
namespace {

listed_move prepare_move(const listed_geometry &entry) {
    listed_move move{entry.geometry, entry.motion()};
    const solve_geometry &shape = *entry.geometry->shape;
    if (entry.geometry->is_circle_kind()) {
        if (entry.value && at_least_resolution(*entry.value))
            move.motion.offset_1 = *entry.value - shape.circle_radius(false);
    } else if (shape.kind == GRX_ELLIPSE) {
        if (entry.value > linear_resolution())
            move.motion.offset_1 = *entry.value - shape.ellipse_major_radius(false);
        if (entry.second_value > linear_resolution())
            move.motion.offset_2 = *entry.second_value - shape.ellipse_minor_radius(false);
    }
    return move;
}

/// A size that none can have asks for nothing, nor does one that an ellipse has already. A drag is told which
/// circles are given theirs.
void keep_new_sizes(listed_geometry &entry) {
    const solve_geometry &shape = *entry.geometry->shape;
    const auto keep_if_new = [](std::optional<double> &size, double present) {
        if (size && (!at_least_resolution(*size) || std::abs(*size - present) <= linear_resolution()))
            size.reset();
    };
    if (entry.geometry->is_circle_kind()) {
        if (entry.value && !at_least_resolution(*entry.value))
            entry.value.reset();
        if (entry.value)
            entry.type = GRX_DT_GENERAL_AND_RADIUS;
    } else if (shape.kind == GRX_ELLIPSE) {
        keep_if_new(entry.value, shape.ellipse_major_radius(false));
        keep_if_new(entry.second_value, shape.ellipse_minor_radius(false));
    }
}

/// A circle does so with any radius.
bool keeps_shape(const listed_geometry &entry) {
    return entry.asked && (!entry.value || entry.geometry->is_circle_kind()) && !entry.second_value;
}

/// A circle or an ellipse that is given no radius is to keep what it has.
std::vector<listed_geometry> with_present_radii(listed_geometries listed) {
    std::vector<listed_geometry> sized(listed.begin(), listed.end());
    for (listed_geometry &entry : sized) {
        const bool is_circle = entry.geometry->is_circle_kind();
        if (entry.value || entry.geometry->owning_set() ||
            !(is_circle || entry.geometry->kind() == GRX_ELLIPSE))
            continue;
        if (is_circle)
            entry.value = entry.geometry->shape->circle_radius(false);
        entry.type = GRX_DT_GENERAL_AND_RADIUS;
    }
    return sized;
}

bool asks_for_one_motion(listed_geometries listed) {
    const auto moves_alike = [&](const listed_geometry &entry) {
        return keeps_shape(entry) && entry.motion() == listed.front().motion();
    };
    return !listed.empty() && std::ranges::all_of(listed, moves_alike);
}

/// What the application derives the curve from. The links of a plan that still stands may lead to nodes of
/// its own instead.
std::vector<g_node *> parents_of(const g_node &curve) {
    std::vector<g_node *> parents;
    for (const d_node *dimension : curve.enquire_d_nodes())
        if (dimension->type == GRX_DEPENDENCE && dimension->end_node_1 == &curve)
            parents.push_back(dimension->end_node_2);
    return parents;
}

/// A derived curve goes where its parents take it. One that starts at a fixed point stays: a move is not to
/// bend it.
std::vector<listed_geometry> with_parents_for_curves(listed_geometries listed) {
    const auto stays = [](const g_node *parent) { return parent->is_held() || parent->is_variable(); };
    std::vector<listed_geometry> waiting(listed.begin(), listed.end()), moved;
    visited_set<g_node> known;
    for (const listed_geometry &entry : listed)
        known.insert(entry.geometry);
    for (std::size_t next = 0; next < waiting.size(); ++next) {
        listed_geometry entry = waiting[next];
        const std::vector<g_node *> parents = parents_of(*entry.geometry);
        if (parents.empty() || !entry.asked || std::ranges::any_of(parents, stays)) {
            moved.push_back(entry);
            continue;
        }
        for (g_node *parent : parents) {
            entry.geometry = parent;
            if (known.insert(parent))
                waiting.push_back(entry);
        }
    }
    return moved;
}

/// Whether a line that was to turn has kept the direction that it had when the drag began.
bool is_kept_from_turning(const listed_geometry &entry) {
    const solve_geometry &shape = *entry.geometry->shape;
    if (shape.kind != GRX_LINE)
        return false;
    const vector2 start = shape.way_back().rotate_direction(shape.line_direction(false));
    const auto differs = [start](vector2 direction) {
        return std::abs(cross(start, direction)) > angular_resolution();
    };
    return differs(entry.motion().rotate_direction(start)) && !differs(shape.line_direction());
}

/// The entries, by the parts of the sketch that move by themselves. What is held, and not listed, ties no
/// parts together.
std::vector<std::vector<listed_geometry *>> by_parts(std::span<listed_geometry> listed) {
    std::unordered_map<const g_node *, listed_geometry *> entries;
    for (listed_geometry &entry : listed)
        entries.emplace(entry.geometry, &entry);

    std::vector<std::vector<listed_geometry *>> parts;
    visited_set<g_node> reached;
    for (const listed_geometry &first : listed) {
        int next = reached.size();
        if (!reached.insert(first.geometry))
            continue;
        parts.emplace_back();
        for (; next < reached.size(); ++next) {
            g_node &geometry = *reached[next];
            if (const auto found = entries.find(&geometry); found != entries.end())
                parts.back().push_back(found->second);
            if (g_node *set = geometry.owning_set())
                reached.insert(set);
            for (g_node *neighbour : geometry.enquire_dependants())
                if (!neighbour->is_held() || entries.contains(neighbour))
                    reached.insert(neighbour);
        }
    }
    return parts;
}

/// Asks for a shift instead, as far as the middle of all would go.
void take_out_turn(std::span<listed_geometry *const> part) {
    bounding_box start;
    for (const listed_geometry *entry : part) {
        const solve_geometry &shape = *entry->geometry->shape;
        start.extend(shape.way_back().apply_to_point(shape.raw_position()));
    }
    const vector2 way = part.front()->motion().displacement_of(start.centre());
    for (listed_geometry *entry : part)
        entry->asked = transform().set_translation(way);
}

/// The same geometry, but what is tied to a line that cannot turn is only to be shifted. A free bar beside a
/// level one still turns.
std::vector<listed_geometry> without_vain_turns(listed_geometries listed) {
    std::vector<listed_geometry> possible(listed.begin(), listed.end());
    for (const std::vector<listed_geometry *> &part : by_parts(possible))
        if (std::ranges::any_of(part, [](const auto *entry) { return is_kept_from_turning(*entry); }))
            take_out_turn(part);
    return possible;
}

/// Puts the motion up to now into the result, as an undo expects it.
void count_from_drawing(g_node &geometry, const transform &motion) {
    geometry.shape->reset_main_transforms();
    geometry.shape->set_current_transform(motion);
}

void count_from_drawing(curve_handle &help) {
    const curve_handle reached = help;
    help.reset_displacements();
    if (help.is_plane_point())
        help.move_to_point(reached.point());
    else
        help.move_to_parameter(reached.parameter());
}

/// Applies `operation` to a geometry and, unless it is held, to its images.
template <class Operation>
void with_owned_nodes(g_node &geometry, const Operation &operation) {
    operation(geometry);
    if (!geometry.is_held())
        for (g_node *image : geometry.owned_nodes)
            if (!image->containing_set())
                with_owned_nodes(*image, operation);
}

/// A member takes its whole set along, unless another member holds that in place. Its size is the set's.
void move_with_set(g_node &geometry, set_node &set, transform motion) {
    motion.offset_1 = motion.offset_2 = 0.0;
    const auto holds_it = [&geometry](const g_node *member) {
        return member != &geometry && member->is_plainly_fixed();
    };
    const bool set_follows = std::ranges::none_of(set.joined(), holds_it);
    if (set_follows)
        with_owned_nodes(set, [&motion](g_node &version) { as_set(&version)->place_with_anchors(motion); });
    if (&geometry != &set && (set_follows || !geometry.containing_set()))
        with_owned_nodes(geometry, [&motion](g_node &version) { version.set_transform_for_mode(motion); });
}

/// A spline that follows its control points is moved by them.
template <class Operation>
void for_each_carrier(g_node &geometry, const Operation &operation) {
    operation(geometry);
    if (const spline_g_node *spline = geometry.as_spline(); spline && spline->follows_control_points())
        for (g_node *point : spline->control_point_nodes())
            if (!point->is_held())
                operation(*point);
}

/// A curve that is listed without a motion has been reshaped by the application, and may lie anywhere.
bool moved_exactly(const listed_geometry &entry, const listed_move &move) {
    if (move.geometry->curve_has_dependence() || (!entry.asked && move.geometry->is_parametric_or_spline()))
        return true;
    const solve_geometry &shape = *move.geometry->shape;
    solve_geometry_copy asked(shape);
    asked.set_current_transform(move.motion);
    return are_identical(asked, shape);
}

/// A network around listed geometry, with what is known to place it.
struct floating_part {
    g_node *start;
    rigid_frame_collector frame;
    bool is_hinged; ///< on one held point
    bool is_held;   ///< the geometry that it hangs on, or an equation, leaves it no motion
};

/// The motion that takes a geometry to where the application shows it.
transform way_to_shown_place(const g_node &geometry) {
    solve_geometry_copy shown(*geometry.shape);
    shown.reset_current_transform(true);
    return shown.selected_transform();
}

} // namespace

// Floating parts

void group_moved_components(std::span<const listed_move> moves, bool rotates,
                            std::vector<moved_component> &components) {
    const visit_mark reached;
    std::vector<floating_part> parts;
    std::vector<g_node *> held;
    std::vector<transform> held_targets;
    for (const listed_move &move : moves) {
        if (move.geometry->is_held()) {
            held.push_back(move.geometry);
            held_targets.push_back(move.motion);
        }
    }

    for (const listed_move &move : moves) {
        g_node &geometry = *move.geometry;
        // A spline that follows its control points keeps no motion to compare with the one asked for.
        if (geometry.is_held() || geometry.rigid_body()->is_held() ||
            (geometry.is_spline() && geometry.curve_has_dependence()))
            continue;
        if (!reached.is_on(geometry)) {
            number_functor walker(reached, static_cast<int>(parts.size()) + 1, rotates);
            geometry.visit(walker);
            walker.frame.take_transforms(held, held_targets);
            parts.push_back({&geometry, walker.frame, !walker.frame.is_empty(),
                             walker.frame.is_complete() || walker.is_placed_by_equation});
        }
        parts[static_cast<std::size_t>(geometry.number - 1)].frame.add(geometry, &move.motion);
    }

    std::erase_if(components, [&](const moved_component &known) {
        return known.rotates == rotates && reached.is_on(*known.start);
    });
    for (const floating_part &part : parts)
        if (!part.is_held)
            components.push_back({part.start, part.frame, rotates, part.is_hinged});
    if (!parts.empty())
        partition_of(*parts.front().start).for_each_geometry([&reached](g_node &geometry) {
            reached.clear(geometry);
            geometry.number = 0;
        });
}

void moved_component::apply_motion() const {
    transform motion;
    const bool leads_back = frame.motion(motion, rotates);
    // A plate on a held corner need not turn towards a hole that has been moved in it.
    if (motion.is_identity() || (is_hinged && !leads_back))
        return;
    transform_apply_functor mover(motion, rotates);
    start->visit(mover);
}

/// What was listed before, and is not now, stays where that has left it: every solve begins at the first
/// start.
void node_graph::prepare_listed_nodes(listed_geometries listed) {
    grouped_for_.clear();
    // A minimum move has kept the listed geometry still by the order of solving.
    if (solve_mode_ == GRX_MINIMUM_MOVE_SOLVE)
        return;
    std::vector<listed_move> staying;
    for (const listed_geometry &entry : listed) {
        grouped_for_.push_back(entry.geometry);
        staying.push_back({entry.geometry, way_to_shown_place(*entry.geometry)});
    }
    // Each part goes back by itself if it can. Only what is then still off turns with all that shares its
    // direction.
    for (const bool rotates : {false, true})
        group_moved_components(kind_ == KIND_MOVE ? moves_ : staying, rotates, moved_components_);
}

bool node_graph::listed_numbering_intact(listed_geometries listed) const {
    return std::ranges::equal(listed, grouped_for_, {}, &listed_geometry::geometry);
}

void node_graph::settle_listed_nodes() {
    for (const moved_component &component : moved_components_)
        component.apply_motion();
}

void node_graph::forget_moved_components() {
    moved_components_.clear();
    grouped_for_.clear();
}

// Move and evaluate

m_and_e_result node_graph::move_and_evaluate_core(listed_geometries asked, solve_mode mode) {
    std::vector<listed_geometry> listed = with_parents_for_curves(asked);
    if (!std::ranges::all_of(listed, &listed_geometry::is_usable)) {
        refuse_to_solve();
        return GRX_M_AND_E_FAILED;
    }
    if (refuse_unusable_input())
        return GRX_M_AND_E_FAILED;
    std::ranges::for_each(listed, keep_new_sizes);

    std::vector<listed_move> moves;
    std::ranges::transform(listed, std::back_inserter(moves), prepare_move);
    if (!move_listed(listed, moves, mode)) {
        abandon_evaluation();
        return GRX_M_AND_E_FAILED;
    }
    if (apply_results(REPORT_AGAINST_OLDER) != VERDICT_SOLVED)
        return GRX_M_AND_E_FAILED;
    return std::ranges::equal(listed, moves, moved_exactly) ? GRX_M_AND_E_SOLVED_EXACTLY : GRX_M_AND_E_SOLVED;
}

/// Where all that is listed fits its targets, only the rest has to be solved. A drag holds one after the
/// other, and may give up a place for want of seeing that they agree, or throw it far from its target.
bool node_graph::move_listed(listed_geometries listed, std::span<const listed_move> moves, solve_mode mode) {
    const bool can_be_dragged =
        !listed.empty() && std::ranges::all_of(listed, keeps_shape) && !has_flexible_spline();
    double accepted_miss = std::numeric_limits<double>::infinity();
    if (!can_be_dragged || !asks_for_one_motion(listed)) {
        if (!move_each(listed, moves, mode))
            return false;
        bool all_hold = true;
        for_each_application_connection([&all_hold](const connector &connection) {
            all_hold = all_hold && connection.check_satisfied();
        });
        if (!can_be_dragged || (all_hold && std::ranges::equal(listed, moves, moved_exactly)))
            return true;
        if (all_hold)
            accepted_miss = miss_of(listed) + linear_resolution();
        start_over();
    }
    if (drag_to_targets(listed, mode) == drag_ending::aborted)
        return false;
    if (miss_of(listed) > accepted_miss) {
        start_over();
        return move_each(listed, moves, mode);
    }
    // This moves nothing more, but tells how well defined all is.
    const bool is_solved = apply_results(REPORT_AGAINST_OLDER) == VERDICT_SOLVED;
    return evaluate_from_result(listed, is_solved);
}

/// Lets all solving start from where each is to go. What the rest is solved from may take it back.
bool node_graph::move_each(listed_geometries listed, std::span<const listed_move> moves, solve_mode mode) {
    solve_mode_ = mode;
    reset_state();
    kind_ = KIND_MOVE;
    set_evaluation_mode(MODE_RESULT);
    // What is listed without a motion has been reshaped, and may have yet to be regenerated from that, before
    // help is looked up on it. A curve that depends on others is, in every stage.
    for (const listed_geometry &entry : listed)
        if (!entry.asked && entry.geometry->kind() == GRX_PARAMETRIC &&
            !entry.geometry->curve_has_dependence())
            entry.geometry->refresh_after_solve();
    prepare_fresh();
    const scoped_value running(moves_, moves);
    if (!make_plan(listed) || !solve_first_stage(MODE_TRIAL) || !solve_last_stage(MODE_RESULT, STAGE_SECOND))
        return false;
    assign_statuses();
    settle_listed_nodes();
    lacks_first_stage_ = false;
    return true;
}

/// A drag, of which this is a single step, brings the listed geometry to its targets, and what moves by one
/// motion keeps its shape.
drag_ending node_graph::drag_to_targets(listed_geometries listed, solve_mode mode) {
    const drag_settings settings{.mode = mode, .full_preparation = true, .is_single_step = true};
    const std::vector<listed_geometry> sized = with_present_radii(listed);
    const bool may_resize =
        !std::ranges::equal(sized, listed, {}, &listed_geometry::type, &listed_geometry::type);
    drag_ending ending = drag_as_far_as_it_turns(sized, settings, false, REPORT_AGAINST_OLDER);
    // A radius gives way unasked only where that brings all to their targets. Otherwise the first way stands.
    for (const listed_geometries next : {listed, listed_geometries(sized)}) {
        if (!may_resize || ending == drag_ending::reached || ending == drag_ending::aborted)
            break;
        start_over();
        ending = drag_as_far_as_it_turns(next, settings, false, REPORT_AGAINST_OLDER);
    }
    return ending;
}

drag_ending node_graph::drag_as_far_as_it_turns(listed_geometries asked, const drag_settings &settings,
                                                bool continues, report_basis basis) {
    if (!continues)
        drag_cache_.store(asked, settings);
    const std::vector<listed_geometry> listed = with_points_between(asked);
    const drag_ending ending = make_drag_step(listed, continues, basis);
    const bool has_size = listed.size() > 1 && asks_for_one_motion(listed);
    if (ending == drag_ending::aborted || !has_size || std::ranges::none_of(listed, is_kept_from_turning))
        return ending;
    // Of all places near the turned ones, the nearest are those of a figure that has shrunk.
    const std::vector<listed_geometry> possible = without_vain_turns(listed);
    if (!change_plan(possible, basis, drag_plan_))
        return drag_ending::aborted;
    // The plan that was best with the turn may throw something far without it.
    keeps_drag_plan_ = false;
    return make_drag_step(possible, true, basis);
}

void node_graph::start_over() {
    swap_statuses(REPORT_AGAINST_OLDER);
    reset_state(RESET_FORCE);
}

/// The plan is made where the last solve shows the geometry, of which the application has not heard yet. In
/// the end both motions are one.
bool node_graph::evaluate_from_result(listed_geometries listed, bool stays) {
    swap_statuses(REPORT_AGAINST_OLDER);
    const motion_history history = take_history(MODE_RESULT);
    set_evaluation_mode(MODE_RESULT_FROM_START);

    reset_state();
    kind_ = KIND_MOVE;
    prepare_fresh(&history);
    if (!make_plan(listed))
        return false;
    history.restore_motions();
    show_motions_in_plan();
    if (!solve_first_stage(MODE_TRIAL_FROM_START) || !solve_last_stage(MODE_RESULT_FROM_START, STAGE_SECOND))
        return false;
    assign_statuses();
    settle_listed_nodes();

    for_each_geometry([stays](g_node &geometry) {
        if (!geometry.is_auxiliary_node() || geometry.is_variable())
            count_from_drawing(geometry,
                               stays ? geometry.shape->way_back() : geometry.shape->current_transform());
    });
    for_each_dimension([](d_node &dimension) {
        for (const g_node *end : {dimension.end_node_1, dimension.end_node_2})
            if (curve_handle *help = dimension.access->help_handle(*end->shape))
                count_from_drawing(*help);
    });
    set_evaluation_mode(MODE_RESULT);
    lacks_first_stage_ = true;
    return true;
}

/// The shape of one lies in control points, which a new plan finds where they are drawn.
bool node_graph::has_flexible_spline() {
    bool found = false;
    for_each_geometry([&found](g_node &geometry) {
        const spline_g_node *spline = geometry.as_spline();
        found |= spline && spline->rigidity() != GRX_BS_RIGIDITY_RIGID;
    });
    return found;
}

/// Does nothing outside a move, and nothing more when it is repeated.
void node_graph::apply_moves() {
    for (const listed_move &move : moves_) {
        for_each_carrier(*move.geometry, [&move](g_node &moved) {
            if (set_node *set = set_of(moved))
                move_with_set(moved, *set, move.motion);
            else
                with_owned_nodes(moved,
                                 [&move](g_node &geometry) { geometry.set_transform_for_mode(move.motion); });
        });
    }
    if (!moves_.empty())
        regenerate_dependent_curves();
}

void node_graph::take_back_moves() {
    for (const listed_move &move : moves_)
        for_each_carrier(*move.geometry, [](g_node &moved) { with_owned_nodes(moved, take_back_motion); });
    if (!moves_.empty())
        regenerate_dependent_curves();
}

} // namespace sketch_solver
