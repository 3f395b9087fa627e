#include "engine/evaluation/node_graph.h"

#include "engine/base/evaluation_switches.h"
#include "engine/evaluation/final_check.h"
#include "engine/evaluation/usable_input.h"
#include "engine/graph/block_decomposition.h"
#include "engine/graph/d_node.h"
#include "engine/graph/p_node.h"
#include "engine/graph/r_node.h"
#include "engine/graph/variables/e_node.h"
#include "engine/nodes/sets/set_node.h"
#include "engine/placement/geometry/geometry_tests.h"

#include <algorithm>

namespace sketch_solver {
namespace {

bool is_retired(const connector &connection) {
    if (connection.as_e_node())
        return false;
    const link_end *partner = connection.first_end->partner_end();
    return connection.first_end->is_disabled() && (!partner || partner->is_disabled());
}

/// Whether the geometry is where its proxy is, in what the dimension measures. A line that other constraints
/// hold off its direction is not.
bool has_followed(const g_node &geometry, const g_node &proxy, const d_node &dimension) {
    const solve_geometry &own = *geometry.shape;
    const solve_geometry &ahead = *proxy.shape;
    if (dimension.is_angular_type())
        return are_parallel(own, ahead) &&
               (dimension.type != GRX_ANGLE || dot(own.direction(), ahead.direction()) > 0.0);
    if (dimension.type == GRX_EQUAL_RADIUS)
        return same_size(own, ahead);
    return geometry.is_held() || status_is_resolved(geometry.status);
}

/// Directions that contradict each other do so as a whole cycle, so all of the cycle is to blame.
void spread_over_definition(std::span<d_node *const> directions) {
    const auto is_over_defined = [](const d_node *connection) {
        return connection->public_status == D_OVER_DEFINED && !connection->is_out_of_play();
    };
    if (std::ranges::none_of(directions, is_over_defined))
        return;
    for (const std::vector<d_node *> &block : find_blocks(directions)) {
        if (std::ranges::none_of(block, is_over_defined))
            continue;
        for (d_node *connection : block) {
            connection->merge_d_status(D_OVER_DEFINED);
            connection->end_node_1->record_status(G_OVER_DEFINED);
            connection->end_node_2->record_status(G_OVER_DEFINED);
        }
    }
}

bool is_blamed(d_status_code status) { return status >= D_OVER_DEFINED && status < D_NOT_SOLVED; }

/// Of a failure among the engine's own connections the application hears nothing. Then those of its
/// connections are to blame for which they act: tangencies on a ring of copies, when the engine has carried
/// them over to copies that are fixed.
void blame_what_others_act_for(std::span<connector *const> stated, d_status_code failure) {
    if (std::ranges::any_of(stated, is_blamed, &connector::public_status))
        return;
    for (connector *connection : stated)
        if (connection->public_status == D_NOT_SOLVED && is_retired(*connection))
            connection->merge_d_status(failure);
}

} // namespace

bool node_graph::lags_behind_proxy(const d_node &dimension) {
    const auto stayed_behind = [&dimension](const g_node *own, g_node *acting) {
        return acting != own && acting->proxy_target() && !has_followed(*own, *acting, dimension);
    };
    return stayed_behind(dimension.end_node_1, dimension.first_end_node()) ||
           stayed_behind(dimension.end_node_2, dimension.second_end_node());
}

void node_graph::check_results(solve_stage stage) {
    if (!switches.result_check)
        return;
    const check_level level = stage == STAGE_SECOND || all_done_ ? CHECK_AND_WARN : CHECK_QUIETLY;
    for (node_list *list :
         {&application_d_list, &internal_d_list, &application_r_list, &internal_r_list, &application_e_list})
        for (connector *connection : in_focus<connector>(*list))
            if (connection->state == RESOLVED && !(stage == STAGE_FIRST && is_retired(*connection)))
                connection->check_satisfied(CHECK_USE_STORED_VALUE, level);
}

void node_graph::assign_statuses() {
    // The zero tolerance goes by the size of the drawing. A solution much larger than that rounds more
    // coarsely.
    const bounding_box &drawn = context_.mode_record.box;
    bounding_box solved;
    bool iterated = false;
    sweep_planned([&](g_node &geometry) {
        geometry.add_to_bounding_box(solved);
        iterated |= geometry.group_query() == GROUP_SOLVED_CLUSTER || geometry.is_owner_group() ||
                    geometry.is_set_node();
    });
    const bool grown =
        drawn.largest_side() > zero_tolerance() && solved.largest_side() > 2.0 * drawn.largest_side();

    // So does a drawing far from the origin, and an iteration magnifies the rounding by its conditioning, as
    // the motion of a body does by its lever.
    constexpr double far_in_sizes = 10.0;
    const bool remote =
        drawn.count_above_one() && drawn.centre().length() > far_in_sizes * drawn.largest_side();

    sweep_planned([loosely = grown || remote || iterated](g_node &geometry) {
        if (status_is_resolved(geometry.status))
            geometry.classify_definition(loosely);
    });
    for_each_parameter([](p_node &parameter) { parameter.well_defined_status(); });
    regrade_dependent_curves();
    g_node::refine_definedness_of(std::span(planned_).first(planned_.size() - 1));
    regrade_dependent_curves();
}

/// Ends a chain. No connection leaves it as solved unless it holds on the geometry that the application will
/// get.
node_graph::verdict node_graph::apply_results(report_basis basis, bool keeps_sides) {
    for_each_parameter([](p_node &parameter) { parameter.catch_up(); });
    // What solves a line leaves open where it lies along itself, and so does a circle with its turn. In a set
    // both go with the others.
    sweep_geometry([](g_node &geometry) {
        const g_node *set = geometry.owning_set();
        if (set && (geometry.is_line() || geometry.is_circle_kind()) && !geometry.is_held())
            geometry.store_current_transform(set->current_transform());
    });
    derive_public_statuses();

    // Taking one network back can break a connection that has passed already. Each round but the last leaves
    // fewer connections solved.
    verdict result = VERDICT_SOLVED;
    for (bool settled = false; !settled;) {
        regenerate_dependent_curves();
        final_check round(keeps_sides);
        std::vector<d_node *> retired;
        for (d_node *dimension : in_focus<d_node>(application_d_list))
            if (is_retired(*dimension))
                retired.push_back(dimension);
            else
                round.check(*dimension);
        for (d_node *dimension : retired)
            round.check(*dimension);
        for (d_node *part : spline_parts())
            round.check(*part);
        for (r_node *radius : in_focus<r_node>(application_r_list))
            round.check(*radius);
        for (e_node *equation : in_focus<e_node>(application_e_list))
            round.check(*equation);
        // Later rounds only take back, which moves no geometry anywhere new.
        if (result == VERDICT_SOLVED)
            for_each_geometry([&round](g_node &geometry) { round.check(geometry); });

        settled = !round.found_violation;
        if (!settled) {
            result = VERDICT_TAKEN_BACK;
            widen();
            derive_public_statuses();
        } else if (!round.all_acceptable && result == VERDICT_SOLVED) {
            result = VERDICT_PARTLY_SOLVED;
        }
    }

    if (!has_finite_solution()) {
        widen();
        swap_statuses(basis);
        refuse_to_solve();
        return VERDICT_TAKEN_BACK;
    }
    for_each_geometry([](g_node &geometry) {
        geometry.shape->note_way();
        // The engine's own copies of it start the next solve from there as well.
        geometry.shape->set_current_transform(geometry.shape->source_geometry().selected_transform());
    });
    for_each_dimension([](d_node &dimension) { dimension.update_help_points(); });
    record_spline_statuses();
    saved_state_ = std::exchange(state_, STATE_EVALUATED);
    pending_report_ = basis;
    return result;
}

void node_graph::derive_public_statuses() {
    const d_status_code worst = derive_connection_statuses();
    derive_geometry_statuses();
    for_each_parameter([](p_node &parameter) { parameter.update_status(); });
    if (is_blamed(worst))
        spread_blame(worst);
    for (d_node *dimension : in_focus<d_node>(application_d_list)) {
        dimension->merge_status_from_ends();
        if (lags_behind_proxy(*dimension))
            dimension->merge_d_status(D_NOT_SOLVED);
    }
}

/// Answers the worst failure; D_SOLVED when there is none.
d_status_code node_graph::derive_connection_statuses() {
    for (d_node *dimension : in_focus<d_node>(application_d_list))
        dimension->settle_pruned_state();
    // An application dimension may take its status from the internal ones that carry it, hence twice.
    d_status_code worst = D_SOLVED;
    for (const node_list *list :
         {&application_d_list, &internal_d_list, &application_d_list, &application_r_list, &internal_r_list,
          &application_e_list, &internal_e_list})
        for (connector *connection : in_focus<connector>(*list))
            if (const d_status_code status = connection->merge_d_status(connection->d_status());
                is_blamed(status))
                worst = more_severe_d_status(worst, status);
    return worst;
}

/// The engine's own nodes come second, since they hand their status on to the geometry that they stand for,
/// and the sets last.
void node_graph::derive_geometry_statuses() {
    std::vector<g_node *> temporary;
    std::vector<set_node *> sets;
    sweep_geometry([&](g_node &geometry) {
        if (geometry.is_temporary())
            temporary.push_back(&geometry);
        else
            geometry.record_status(geometry.g_status());
        if (set_node *set = as_set(&geometry))
            sets.push_back(set);
    });
    for (g_node *geometry : temporary)
        geometry->record_status(geometry->g_status());
    for (set_node *set : sets)
        set->report_member_statuses();
}

/// From the connections that have failed to all that have a part in it.
void node_graph::spread_blame(d_status_code worst) {
    std::vector<d_node *> directions;
    for_each_dimension([&directions](d_node &dimension) {
        if (dimension.has_aspect(ASPECT_DIRECTION) && !dimension.computes_value())
            directions.push_back(&dimension);
    });
    spread_over_definition(directions);

    std::vector<connector *> stated;
    for_each_application_connection([&stated](connector &connection) { stated.push_back(&connection); });
    blame_what_others_act_for(stated, worst);
}

// Numbers that cannot be worked with

bool node_graph::has_usable_input() {
    const evaluation_mode_scope as_given(MODE_DRAWN);
    bool usable = true;
    const auto test = [&usable](const auto &input) { usable = usable && is_usable(input); };
    sweep_geometry(test);
    for_each_application_connection(test);
    return usable;
}

bool node_graph::has_finite_solution() {
    bool finite = true;
    sweep_geometry([&finite](g_node &geometry) {
        finite = finite && (geometry.is_temporary() || geometry.current_transform().is_finite());
    });
    return finite;
}

bool node_graph::refuse_unusable_input() {
    if (has_usable_input())
        return false;
    refuse_to_solve();
    return true;
}

/// Leaves all geometry where the application has it, and names what is unusable as the cause. Expects the
/// statuses that the application knows.
void node_graph::refuse_to_solve() {
    reset_state(RESET_FORCE);
    reset_transforms();
    for_each_geometry([](g_node &geometry) { geometry.reset_solution(); });
    forget_earlier_solutions();
    clear_evaluation_mode();
    set_saved_mode(MODE_DRAWN);
    regenerate_dependent_curves();

    for_each_geometry([](g_node &geometry) {
        set_solve_state(geometry, is_usable(geometry) ? NOT_CHANGED : NOT_CONSISTENT_UNKNOWN);
        geometry.record_status(geometry.g_status());
    });
    for_each_application_connection([](connector &connection) {
        connection.connector::begin_evaluation();
        const bool is_to_blame = !is_usable(connection) || ends_on_unusable_anchor(connection);
        connection.set_state(is_to_blame ? NOT_CONSISTENT_UNKNOWN : NOT_CHANGED);
        connection.public_status = connection.d_status();
    });
    pending_report_ = REPORT_AGAINST_OLDER;
}

} // namespace sketch_solver
