// Two lines that meet the same two points or circles: deciding between one line and one point.

#include "engine/base/callback_dispatch.h"
#include "engine/base/resolution_context.h"
#include "engine/base/solving_context.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/identity/circles_through_shared_points.h"
#include "engine/rules/identity/identity_choices.h"
#include "engine/rules/identity/identity_rules.h"
#include "engine/rules/identity/line_diamond_evidence.h"
#include "engine/rules/identity/turns_of_lines.h"

#include <algorithm>
#include <numbers>
#include <ranges>

namespace sketch_solver {

namespace {

constexpr double cosine_of_eighth_turn = 0.5 * std::numbers::sqrt2;

void bring_fixed_geometry_to_front(const node_list &geometries) {
    std::vector<g_node *> fixed;
    for (g_node *geometry : geometries.members<g_node>())
        if (geometry->is_plainly_fixed() && !geometry->is_set_node())
            fixed.push_back(geometry);
    for (g_node *geometry : std::views::reverse(fixed))
        geometry->move_to_front();
}

// Common tangents

enum tangent_diamond : int { NO_TANGENT_DIAMOND, ONE_COMMON_TANGENT, TWO_OUTER_TANGENTS };

tangent_diamond tangent_diamond_case(const diamond &lines) {
    const g_node &p = lines.p(), &q = lines.q();
    // Two arcs of one circle have any number of common tangents.
    if (p.same_position_label(q) || !are_drawn_apart(p, q, std::min(radius_of(p), radius_of(q))))
        return NO_TANGENT_DIAMOND;
    const vector2 p_x = contact_direction(*lines.p_x), p_y = contact_direction(*lines.p_y);
    const vector2 q_x = contact_direction(*lines.q_x), q_y = contact_direction(*lines.q_y);
    const vector2 centres = place_of(q) - place_of(p);
    const auto on_one_side = [centres](vector2 a, vector2 b) {
        return cross(centres, a) * cross(centres, b) > 0.0;
    };

    if (dot(p_x, q_x) > 0.0 && dot(p_y, q_y) > 0.0 && on_one_side(p_x, q_x) && on_one_side(p_y, q_y) &&
        !on_one_side(p_x, p_y))
        return TWO_OUTER_TANGENTS;
    // The tangent at which the circles touch each other lies on neither side.
    const bool touch_alike = dot(p_x, p_y) > cosine_of_eighth_turn && dot(q_x, q_y) > cosine_of_eighth_turn;
    return touch_alike && on_one_side(p_x, p_y) && on_one_side(q_x, q_y) ? ONE_COMMON_TANGENT
                                                                         : NO_TANGENT_DIAMOND;
}

// The choice that nothing proves

/// Of the lines that are identical to that of `at_p`, one on which the application itself has put the points.
g_node &representative_diamond_line(const link_end &at_p, const link_end &at_q) {
    g_node *best = at_p.far_node();
    ptr_stack<g_node> members;
    collect_identity_group(*best, members);
    int best_score = -1;
    for (g_node *line : members) {
        const auto is_stated_on = [line](const g_node &point) {
            for (const link_end *end : line->links.all())
                if (end->type() == GRX_COINCIDENT && end->far_node()->same_set(point) &&
                    !end->connection()->is_internal())
                    return 1;
            return 0;
        };
        if (const int score = is_stated_on(*at_p.owner_node()) + is_stated_on(*at_q.owner_node());
            score > best_score) {
            best = line;
            best_score = score;
        }
    }
    return *best;
}

/// 1 for lines that are drawn parallel, 0 for those at right angles.
double drawn_agreement(const diamond &lines) {
    return std::abs(dot(lines.x().shape->line_direction(), lines.y().shape->line_direction()));
}

/// The same two points may also lie on lines that plainly cross, and there they have to be one.
bool could_be_one_line(const diamond &lines) {
    constexpr double least_agreement = 0.9;
    return drawn_agreement(lines) > least_agreement;
}

/// Whether nothing waits for the geometry, which has freedoms for all that holds it. `is_ignored` tells what
/// can be placed even later.
template <class Test>
bool can_come_last(g_node &geometry, Test is_ignored) {
    if (geometry.is_auxiliary_node() || geometry.group_has_fixed_member() || geometry.containing_set())
        return false;
    int freedoms_left = geometry.free_after_radius();
    const auto surplus =
        find_group_link(geometry, link_scope::enabled, CROWDED_LINK_COUNT, [&](const link_end &end) {
            if (!is_ignored(*end.far_node()))
                freedoms_left -= end.dimension()->freedoms_taken;
            return freedoms_left < 0;
        });
    return surplus && !*surplus;
}

/// Then it asks nothing of the other corners, whatever their connections say of them.
bool corner_can_come_last(const diamond &lines, g_node &corner) {
    const std::array corners{&lines.p(), &lines.q(), &lines.x(), &lines.y()};
    return can_come_last(corner, [&corners](g_node &far) {
        return std::ranges::none_of(corners, [&far](const g_node *each) { return each->same_set(far); }) &&
               can_come_last(far, [](const g_node &) { return false; });
    });
}

/// One line, unless that changes the drawing more than one point does. Where neither changes it by more than
/// the errors of a drawing, what can come last becomes one with its like: the others lose no freedom by that.
zero_diamond_choice zero_diamond_proposal(const diamond &lines, fixed_directions &fixed) {
    const vector2 corner = place_of(lines.p());
    const double gap = (corner - place_of(lines.q())).length();
    if (gap < linear_resolution() || drawn_agreement(lines) < cosine_of_eighth_turn)
        return GRX_ZD_POINTS;
    const double turn = way_of_turn(lines.x(), lines.y(), corner, fixed);
    // By hand nothing is drawn truer than to about a degree.
    if (std::max(gap, turn) < 0.02 * current_mode_record().box.largest_side()) {
        const bool has_loose_point =
            corner_can_come_last(lines, lines.p()) || corner_can_come_last(lines, lines.q());
        if (has_loose_point !=
            (corner_can_come_last(lines, lines.x()) || corner_can_come_last(lines, lines.y())))
            return has_loose_point ? GRX_ZD_POINTS : GRX_ZD_LINES;
    }
    return gap < turn ? GRX_ZD_POINTS : GRX_ZD_LINES;
}

/// GRX_ZD_DEFAULT if the application cannot be asked or leaves it to us.
zero_diamond_choice ask_zero_diamond(const diamond &lines, zero_diamond_choice proposal) {
    const g_node *x = application_member(representative_diamond_line(*lines.p_x, *lines.q_x));
    const g_node *y = application_member(representative_diamond_line(*lines.p_y, *lines.q_y));
    const g_node *p = application_member(lines.p()), *q = application_member(lines.q());
    if (!x || !y || !p || !q)
        return GRX_ZD_DEFAULT;
    return frustum::resolve_zero_diamond(x->application_geometry(), y->application_geometry(),
                                         p->application_geometry(), q->application_geometry(), proposal);
}

class diamond_resolver {
public:
    diamond_resolver(graph_contents &graph, identity_choices &choices)
        : graph_(graph), choices_(choices), evidence_(graph), held_(graph.unknown_list) {}

    bool run() {
        const partition_census &census = current_solving_context();
        std::vector<diamond> diamonds =
            find_diamonds(graph_, {&g_node::is_line, GRX_COINCIDENT, &g_node::is_point});
        // What is proven goes first, and then what the drawing shows plainly: that may close the diamonds in
        // which the drawing would have to decide between two slight differences.
        const auto unproven = std::ranges::stable_partition(diamonds, [this](const diamond &lines) {
            return evidence_.points_held_apart(lines.p(), lines.q());
        });
        std::ranges::stable_sort(unproven, {}, drawn_agreement);
        for (const diamond &lines : diamonds)
            if (lines.is_open())
                resolve(lines);
        if (census.circle_count < 2)
            return has_changed_;

        for (const diamond &lines :
             find_diamonds(graph_, {&g_node::is_line, GRX_TANGENT, &g_node::is_circle_kind}))
            if (lines.is_open())
                resolve_common_tangents(lines);
        return circles_through_shared_points(graph_, evidence_, choices_) || has_changed_;
    }

private:
    void resolve_common_tangents(const diamond &lines) {
        g_node &x = lines.x(), &y = lines.y();
        const tangent_diamond shape = tangent_diamond_case(lines);
        if (shape == ONE_COMMON_TANGENT)
            return resolve(lines);
        // The tangency that the PARALLEL repeats goes in `prune_tangent_circles`.
        if (shape == TWO_OUTER_TANGENTS && lines.p().same_radius_label(lines.q()) &&
            !share_direction_class(x, y) && may_be_tied(x, y) && !evidence_.measures().angle_between(x, y)) {
            x.add_internal_constraint(GRX_PARALLEL, y, graph_.internal_d_list);
            has_changed_ = true;
        }
    }

    void resolve(const diamond &lines) {
        evidence_list contradiction;
        const diamond_analysis analysis = evidence_.analyse_zero_diamond(lines, contradiction);
        if (analysis.is_contradictory)
            return mark_contradiction(lines, contradiction);
        if (!analysis.verdict)
            return;
        if (*analysis.verdict == GRX_ZD_DEFAULT)
            choose(lines);
        else
            unite(lines, *analysis.verdict);
    }

    void choose(const diamond &lines) {
        const std::array<int, 2> points = serials_at(lines.p(), lines.q());
        if (choices_.is_needless(points) && could_be_one_line(lines))
            return retire_implied_contact(lines);
        const zero_diamond_choice proposal = zero_diamond_proposal(lines, held_);
        const zero_diamond_choice answer = ask_zero_diamond(lines, proposal);
        const bool is_own_choice = answer == GRX_ZD_DEFAULT;
        if (unite(lines, is_own_choice ? proposal : answer) && is_own_choice && points[0] != 0)
            choices_.made.push_back({points, proposal == GRX_ZD_LINES ? std::array{&lines.p(), &lines.q()}
                                                                      : std::array{&lines.x(), &lines.y()}});
    }

    /// The rest of the figure implies one of the four. The line that keeps both of its own may be held by
    /// nothing else, so it had better be a firm one. The other may well be the axis of two places on a
    /// circle: these would keep the centre on it without the contact.
    void retire_implied_contact(const diamond &lines) {
        const bool x_is_firm =
            lines.x().group_has_fixed_member() || (lines.y().is_temporary() && !lines.x().is_temporary());
        const bool q_is_centre = lines.q().is_temporary() && !lines.p().is_temporary();
        const link_end *at_p = x_is_firm ? lines.p_y : lines.p_x, *at_q = x_is_firm ? lines.q_y : lines.q_x;
        const link_end &implied = *(q_is_centre ? at_p : at_q);
        retire_mirrored_contacts(*implied.owner_node(), *implied.far_node());
        has_changed_ |= implied.dimension()->retire(PRUNED);
    }

    /// A circle about a point of the line passes through the image of each of its points. Where a rule has
    /// stated that, it says once more that the centre lies on the line.
    static void retire_mirrored_contacts(g_node &centre, g_node &line) {
        if (is_crowded(centre))
            return;
        for (const auto [circle, concentric] : neighbours(centre, GRX_CONCENTRIC, &g_node::is_circle_kind))
            for (const auto [point, contact] : points_on(circle))
                if (contact.connection()->is_internal() && has_image_on_circle(point, circle, line))
                    contact.dimension()->retire(PRUNED);
    }

    static bool has_image_on_circle(g_node &point, g_node &circle, const g_node &axis) {
        for (const auto [hub, spoke] : neighbours(point, GRX_SYMMETRIC_SPOKE))
            if (spoke.dimension()->third_geometry()->same_set(axis) &&
                find_link_into_set(*spoke.other_node(), circle, GRX_COINCIDENT))
                return true;
        return false;
    }

    bool unite(const diamond &lines, zero_diamond_choice ones) {
        return ones == GRX_ZD_LINES
                   ? unite(lines.x(), lines.y(), {{{lines.p_x, lines.p_y}, {lines.q_x, lines.q_y}}})
                   : unite(lines.p(), lines.q(), {{{lines.p_x, lines.q_x}, {lines.p_y, lines.q_y}}});
    }

    /// Of each of the `twins`, which say the same once the two are one, the first goes if it can.
    bool unite(g_node &first, g_node &second, std::array<std::pair<link_end *, link_end *>, 2> twins) {
        if ((first.containing_set() && second.containing_set()) || !may_be_tied(first, second))
            return false;
        make_identical(first, second, graph_);
        for (const auto &[one, other] : twins)
            (link_between_fixed_or_in_set(*one) ? other : one)->dimension()->retire(PRUNED);
        return has_changed_ = true;
    }

    static void mark_contradiction(const diamond &lines, evidence_list &contradiction) {
        for (const link_end *side : {lines.p_x, lines.p_y, lines.q_x, lines.q_y})
            contradiction.push(side->dimension());
        for (d_node *connection : contradiction) {
            if (connection->is_out_of_play())
                continue;
            connection->set_state(NOT_RESOLVABLE);
            for (g_node *end : {connection->first_end_node(), connection->second_end_node()})
                if (!end->is_held())
                    set_solve_state(*end, NOT_RESOLVABLE);
        }
    }

    graph_contents &graph_;
    identity_choices &choices_;
    diamond_evidence evidence_;
    fixed_directions held_;
    bool has_changed_ = false;
};

} // namespace

bool rule_line_angles_and_circles(graph_contents &graph, identity_choices &choices) {
    bring_fixed_geometry_to_front(graph.unknown_list);
    return diamond_resolver(graph, choices).run();
}

} // namespace sketch_solver
