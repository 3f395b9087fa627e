// Two lines that meet the same two points or circles: deciding between one line and one point.

#include "engine/base/callback_dispatch.h"
#include "engine/base/resolution_context.h"
#include "engine/base/solving_context.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/identity/circles_through_shared_points.h"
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

/// One line, unless that changes the drawing more than one point does.
zero_diamond_choice zero_diamond_proposal(const diamond &lines, fixed_directions &fixed) {
    const vector2 corner = place_of(lines.p());
    const double gap = (corner - place_of(lines.q())).length();
    return gap < linear_resolution() || gap < way_of_turn(lines.x(), lines.y(), corner, fixed) ? GRX_ZD_POINTS
                                                                                               : GRX_ZD_LINES;
}

/// The oldest geometry of the application that is identical to this one; null when there is none.
g_node *application_member(g_node &geometry) {
    for (const bool only_as_stated : {true, false}) {
        ptr_stack<g_node> members;
        collect_identity_group(geometry, members, only_as_stated);
        g_node *oldest = nullptr;
        for (g_node *member : members)
            if (!member->is_temporary() && member->sort_key() != 0 &&
                (!oldest || member->sort_key() < oldest->sort_key()))
                oldest = member;
        if (oldest)
            return oldest;
    }
    return nullptr;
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
    explicit diamond_resolver(graph_contents &graph)
        : graph_(graph), evidence_(graph), fixed_(graph.unknown_list) {}

    bool run() {
        const partition_census &census = current_solving_context();
        std::vector<diamond> diamonds =
            find_diamonds(graph_, {&g_node::is_line, GRX_COINCIDENT, &g_node::is_point});
        // What is proven goes first, and then the lines that plainly cross: that may close the diamonds in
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
        return circles_through_shared_points(graph_, evidence_) || has_changed_;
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
        const zero_diamond_choice proposal = zero_diamond_proposal(lines, fixed_);
        const zero_diamond_choice answer = ask_zero_diamond(lines, proposal);
        unite(lines, answer == GRX_ZD_DEFAULT ? proposal : answer);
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
    diamond_evidence evidence_;
    fixed_directions fixed_;
    bool has_changed_ = false;
};

} // namespace

bool rule_line_diamonds(graph_contents &graph) {
    bring_fixed_geometry_to_front(graph.unknown_list);
    return diamond_resolver(graph).run();
}

} // namespace sketch_solver
