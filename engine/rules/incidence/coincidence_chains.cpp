// Figures of lines in a few directions that close by themselves.

#include "engine/rules/connections/figure.h"
#include "engine/rules/incidence/closing_figures.h"
#include "engine/rules/incidence/incidence_rules.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// These searches branch at two lines or more, one inside the other.
constexpr int most_points_on_a_line = 12;

// A cheap filter that looks for some connection bearing on direction, not for an actual parallel.
// The searches look up the parallels they need themselves.
bool may_have_parallels(g_node &line) {
    const auto relates_direction = [](const link_end &end) {
        return end.dimension()->has_aspect(ASPECT_DIRECTION);
    };
    return find_group_link(line, link_scope::all, CROWDED_LINK_COUNT, relates_direction) != nullptr;
}

/// Every corner of these figures has three lines that are still to be solved, each parallel to another.
bool has_three_line_groups(g_node &point) {
    // Three lines need at least three links, so most of the counting is spared at simple points.
    if (!has_more_links_than(point, 2))
        return false;
    int count = 0;
    for (const auto [line, on_line] : few_lines_through(point))
        count += !on_line.dimension()->is_out_of_play() && may_have_parallels(line) ? 1 : 0;
    return count >= 3;
}

/// The corners on a line other than `known`.
small_array<link_end *, most_points_on_a_line> corners_on(g_node &line, const g_node &known) {
    small_array<link_end *, most_points_on_a_line> corners;
    const neighbours points = few_points_on(line);
    // A line with more points than the limit yields no corners at all instead of the first twelve,
    // which also keeps the array within its capacity. The ends returned belong to the line, so the
    // far node is the corner.
    if (points.size() <= most_points_on_a_line)
        for (const auto [point, on_line] : points)
            if (!point.same_set(known) && has_three_line_groups(point))
                corners.push_back(&on_line);
    return corners;
}

/// A hexagon whose sides and long diagonals all take three directions, given by its first three sides.
bool prune_hexagon(figure f, std::array<g_node *, 3> corners, std::array<g_node *, 3> sides) {
    // Let the corners be (0,0), (2,0) and (2,1), with sides along x, along y and along the
    // diagonal (1,1). The fourth corner is then (0,-1), the fifth (1,-1) and the sixth (1,1). The
    // sixth lies on the diagonal through the first corner, so that incidence closes the figure and
    // can go.
    g_node *fourth = f.crossing(sides[2], f.parallel_through(corners[0], sides[1]));
    g_node *fifth =
        fourth ? f.crossing(f.parallel_through(fourth, sides[0]), f.parallel_through(corners[1], sides[2]))
               : nullptr;
    g_node *sixth =
        fifth ? f.crossing(f.parallel_through(fifth, sides[1]), f.parallel_through(corners[2], sides[0]))
              : nullptr;
    // Coinciding corners would leave a degenerate figure that proves nothing, and a step that
    // found no corner ends here too.
    return are_distinct({corners[0], corners[1], corners[2], fourth, fifth, sixth}) &&
           f.prune(f.incidence(sixth, f.parallel_through(corners[0], sides[2])));
}

void prune_three_direction_hexagon(g_node &start, link_end &on_first, link_end &second_on_first) {
    g_node &first_side = *on_first.far_node(), &second = *second_on_first.far_node();
    for (const auto [second_side, on_second] : few_lines_through(second)) {
        // The empty figure serves as a mere question whether such a parallel exists, without
        // adding to the premises. prune_hexagon needs this parallel for its first step, so asking
        // now saves the loops below.
        if (second_side.same_direction_label(first_side) || !figure().parallel_through(&start, &second_side))
            continue;
        for (link_end *third_on_second : corners_on(second_side, second)) {
            g_node &third = *third_on_second->far_node();
            for (const auto [third_side, on_third] : few_lines_through(third))
                if (!third_side.same_direction_label(first_side) &&
                    !third_side.same_direction_label(second_side))
                    prune_hexagon({&on_first, &second_on_first, &on_second, third_on_second, &on_third},
                                  {&start, &second, &third}, {&first_side, &second_side, &third_side});
        }
    }
}

/// Two walkers that stay on parallel rungs and each take two directions in turn: when one comes home, so does
/// the other.
class ladder_search {
public:
    // Used for pairs of points as well as pairs of lines; left and right stand for the two
    // walkers.
    struct rung {
        g_node *left, *right;
    };

    /// `out` are the lines on which the walkers leave home, `back` those on which they are to return.
    ladder_search(rung home, const g_node &model, rung out, rung back)
        : home_(home), model_(model), out_(out), back_(back) {}

    // The first step out has already been taken, so the climb starts at step 1 and turns to the
    // back direction. Home is not entered as visited, because climb excludes it by its
    // distinctness test.
    void prune_last_step(const figure &f, rung first) {
        visited_.insert(first.left);
        climb(f, first, 1);
    }

private:
    static constexpr int most_steps = 12;

    bool climb(const figure &so_far, rung here, int steps) {
        // An odd count means that the last step followed an out direction and the next follows a
        // back direction. At step 3 the left walker has passed three corners, and if the third
        // lies on the back line through home, the fourth side closes the path.
        const bool is_way_back = steps % 2 == 1;
        const rung &directions = is_way_back ? back_ : out_;
        figure rails = so_far;
        // Both walkers must stand on their back lines before the figure closes. What is retired is
        // the incidence of the right home with its back line, the one connection not used as a
        // premise.
        if (is_way_back && steps > 1 && rails.incidence(here.left, back_.left) &&
            rails.incidence(here.right, back_.right))
            return rails.prune(find_link_into_set(*home_.right, *back_.right, GRX_COINCIDENT));
        g_node *left = rails.parallel_through(here.left, directions.left);
        g_node *right = left ? rails.parallel_through(here.right, directions.right) : nullptr;
        // The depth limit bounds the recursion, which may branch at each corner of a rail.
        if (!right || steps == most_steps)
            return false;
        for (link_end *on_left : corners_on(*left, *here.left)) {
            // Each branch works on its own copy, so premises from a failed branch do not leak into
            // the next.
            figure f = rails;
            g_node *next_left = f.use(on_left)->far_node();
            g_node *next_right = f.crossing(f.parallel_through(next_left, &model_), right);
            // Visited corners are not released when a branch fails. A left corner is therefore
            // tried once per search, whatever way led to it, which keeps the work small but gives
            // up other routes through it.
            if (are_distinct({next_left, next_right, home_.left, home_.right}) &&
                visited_.insert(next_left) && climb(f, {next_left, next_right}, steps + 1))
                return true;
        }
        return false;
    }

    rung home_;
    const g_node &model_;
    rung out_, back_;
    visited_set<g_node> visited_;
};

/// The lines through a corner of a ladder other than its rung and the one on which the walker leaves.
bool is_other_rail(const g_node &line, const g_node &rung, const g_node &out) {
    return !line.same_direction_label(rung) && !line.same_direction_label(out);
}

void prune_parallel_ladder(g_node &home, link_end &on_out, link_end &first_on_out) {
    g_node &out = *on_out.far_node(), &first = *first_on_out.far_node();
    const neighbours at_home = few_lines_through(home);
    for (const auto [rung, on_rung] : at_home) {
        figure rungs{&on_out, &first_on_out, &on_rung};
        // The first rung of the ladder must exist at the far end of the way out, parallel to the
        // one at home.
        g_node *first_rung = rung.same_direction_label(out) ? nullptr : rungs.parallel_through(&first, &rung);
        if (!first_rung)
            continue;
        for (const auto [back, on_back] : at_home) {
            // Climbing begins with this parallel through the first corner, so its absence rules
            // out the whole ladder before partners are tried.
            if (!is_other_rail(back, rung, out) || !figure().parallel_through(&first, &back))
                continue;
            for (link_end *partner_on_rung : corners_on(rung, home)) {
                g_node &partner = *partner_on_rung->far_node();
                const neighbours at_partner = few_lines_through(partner);
                for (const auto [partner_out, on_partner_out] : at_partner) {
                    figure f = rungs;
                    f.use({&on_back, partner_on_rung, &on_partner_out});
                    g_node *partner_first = partner_out.same_direction_label(rung)
                                                ? nullptr
                                                : f.crossing(&partner_out, first_rung);
                    if (!are_distinct({partner_first, &first, &partner}))
                        continue;
                    // The incidence of the partner with its back line is deliberately kept out of
                    // f, since it is the one to be pruned and must not be its own reason. Each
                    // choice gets a new search with nothing visited.
                    for (const auto [partner_back, on_partner_back] : at_partner)
                        if (is_other_rail(partner_back, rung, partner_out))
                            ladder_search({&home, &partner}, rung, {&out, &partner_out},
                                          {&back, &partner_back})
                                .prune_last_step(f, {&first, partner_first});
                }
            }
        }
    }
}

} // namespace

void prune_line_figures_at(g_node &point) {
    // The start is tested like the other corners, before any line is followed.
    if (!has_three_line_groups(point))
        return;
    for (const auto [line, on_line] : few_lines_through(point)) {
        for (link_end *next : corners_on(line, point)) {
            prune_three_direction_hexagon(point, on_line, *next);
            prune_parallel_ladder(point, on_line, *next);
        }
    }
}

// Points lead into the figures of lines and circles into those of circles; other kinds are passed
// over, as they are reached from there.
void prune_coincidence_chains(graph_contents &graph) {
    for (g_node *geometry : distinct_geometries(graph)) {
        if (geometry->is_point())
            prune_line_figures_at(*geometry);
        else if (geometry->is_circle_kind())
            prune_circle_figures_at(*geometry);
    }
}

} // namespace sketch_solver
