// What the true midpoints of segments imply.

#include "engine/base/solving_context.h"
#include "engine/graph/midpoint_d_node.h"
#include "engine/graph/shared_distances.h"
#include "engine/rules/connections/connection_pruning.h"
#include "engine/rules/connections/figure.h"
#include "engine/rules/connections/figure_searches.h"
#include "engine/rules/midpoints/midpoint_hubs.h"
#include "engine/rules/midpoints/midpoint_rules.h"

#include <set>
#include <span>

namespace sketch_solver {

namespace {

/// A segment with its true midpoint, in one of its two senses.
struct halved_segment {
    g_node *from, *to, *middle, *carrier;
    figure reasons;

    halved_segment reversed() const { return {to, from, middle, carrier, reasons}; }
};

std::optional<halved_segment> segment_of(const midpoint_hub_node &hub) {
    g_node *from = hub.end_1_geometry(), *to = hub.end_2_geometry(), *middle = hub.third_geometry();
    if (!from->is_point() || !lie_apart(*from, *to))
        return std::nullopt;
    figure reasons;
    g_node *carrier = reasons.line_through(from, to);
    if (!reasons.incidence(middle, carrier))
        return std::nullopt;
    return halved_segment{from, to, middle, carrier, reasons};
}

/// The diagonals of a parallelogram halve each other: a point on both needs no MIDPOINT.
bool is_centre_of_parallelogram(const halved_segment &diagonal) {
    if (!has_more_links_than(*diagonal.middle, 2))
        return false;
    const neighbours sides = few_lines_through(*diagonal.from);
    for (const auto [side, on_side] : sides) {
        for (const auto [other_side, on_other] : sides) {
            if (side.rigid_label >= other_side.rigid_label || side.same_direction_label(other_side) ||
                !are_distinct({&side, &other_side, diagonal.carrier}))
                continue;
            figure f;
            g_node *corner = f.crossing(&side, f.parallel_through(diagonal.to, &other_side));
            g_node *opposite =
                corner ? f.crossing(&other_side, f.parallel_through(diagonal.to, &side)) : nullptr;
            g_node *other_diagonal = f.line_through(corner, opposite);
            if (are_distinct({other_diagonal, diagonal.carrier}) &&
                are_distinct({corner, opposite, diagonal.from, diagonal.to, diagonal.middle}) &&
                f.incidence(diagonal.middle, other_diagonal))
                return true;
        }
    }
    return false;
}

/// The figures of two or three halved segments. Each is entered from one of them and finds the others by
/// their ends or middles.
class midpoint_figures {
public:
    explicit midpoint_figures(graph_contents &graph) : graph_(graph) {}

    bool run() {
        gather_segments();
        if (segments_.size() < 4)
            return changed_;
        for (const halved_segment &segment : segments_) {
            for (const auto &[label, first] : with_label(by_middle_, *segment.from)) {
                new_midpoint(segment, *first);
                for (const auto &[other_label, second] : with_label(by_middle_, *segment.to))
                    try_joined_middles(*first, *second, segment);
            }
        }
        for (const halved_segment &segment : segments_)
            for (const auto &[label, other] : with_label(by_start_, *segment.from))
                if (are_distinct({segment.to, other->to}) &&
                    !segment.carrier->same_direction_label(*other->carrier))
                    try_corner(segment, *other);
        for (const halved_segment &segment : segments_)
            find_trapezoids(segment);
        return changed_;
    }

private:
    using index_entry = std::pair<int, const halved_segment *>;

    void gather_segments() {
        for (midpoint_hub_node *hub : enabled_midpoints(graph_)) {
            const std::optional<halved_segment> segment = segment_of(*hub);
            if (segment && is_centre_of_parallelogram(*segment)) {
                hub->release_hub();
                changed_ = true;
            } else if (segment) {
                segments_.push_back(*segment);
                segments_.push_back(segment->reversed());
            }
        }
        for (const halved_segment &segment : segments_) {
            by_start_.emplace_back(segment.from->rigid_label, &segment);
            by_middle_.emplace_back(segment.middle->rigid_label, &segment);
        }
        std::ranges::sort(by_start_);
        std::ranges::sort(by_middle_);
    }

    /// Empty at a crowded point.
    static std::span<const index_entry> with_label(const std::vector<index_entry> &index,
                                                   const g_node &point) {
        const auto found = std::ranges::equal_range(index, point.rigid_label, {}, &index_entry::first);
        return found.size() > CROWDED_LINK_COUNT ? std::span<const index_entry>() : std::span(found);
    }

    const halved_segment *find_midpoint_of_pair(const g_node &from, const g_node &to) const {
        for (const auto &[label, segment] : with_label(by_start_, from))
            if (segment->to->same_set(to))
                return segment;
        return nullptr;
    }

    static figure reasons_of(std::initializer_list<const halved_segment *> segments) {
        figure all;
        for (const halved_segment *segment : segments)
            all.use(segment->reasons);
        return all;
    }

    // The segment `between` joins the middles of two others.

    void try_joined_middles(const halved_segment &first, const halved_segment &second,
                            const halved_segment &between) {
        const figure f = reasons_of({&first, &second, &between});
        if (first.carrier->opposite_direction_label(*second.carrier) && first.from->same_set(*second.from))
            complete_rectangle(f, first, second, *between.middle);
        else if (first.carrier->same_direction_label(*second.carrier))
            prune_centre_on_diagonal(f, first, second, *between.middle);
    }

    /// The line from a right angle through the point halfway between the middles of its legs is the diagonal
    /// of the rectangle that the legs span. That gives the fourth corner its second side, and then says
    /// nothing new.
    void complete_rectangle(figure f, const halved_segment &first, const halved_segment &second,
                            g_node &halfway) {
        g_node *diagonal = f.line_through(first.from, &halfway);
        g_node *corner = f.crossing(diagonal, f.parallel_through(first.to, second.carrier));
        if (!are_distinct({corner, first.from, &halfway, first.to, second.to}) || !f.stands())
            return;
        g_node *point = corner, *side = f.parallel_through(second.to, first.carrier);
        if (!side) {
            point = second.to;
            side = f.parallel_through(corner, first.carrier);
        }
        link_end *halfway_on_diagonal = find_link_into_set(halfway, *diagonal, GRX_COINCIDENT);
        if (!side || halfway_on_diagonal->dimension()->is_out_of_play())
            return;
        if (!is_or_was_linked(*point, *side, GRX_COINCIDENT) && side->pair_not_both_held(*point))
            point->add_internal_d(*side, GRX_COINCIDENT, graph_.internal_d_list);
        if (f.incidence(point, side))
            changed_ |= f.prune(halfway_on_diagonal);
    }

    /// Halfway between the middles of two opposite sides of a rectangle, its diagonals cross.
    void prune_centre_on_diagonal(figure f, const halved_segment &first, const halved_segment &second,
                                  g_node &centre) {
        const auto is_rung = [&](const g_node *line) {
            return line && line->opposite_direction_label(*first.carrier);
        };
        if (is_rung(f.line_through(first.from, second.from)) && is_rung(f.line_through(first.to, second.to)))
            changed_ |= f.prune(f.incidence(&centre, f.line_through(first.from, second.to)));
    }

    /// The same rectangle the other way round: `inner` leads from the middle of `side` to the neighbouring
    /// side, and its own middle lies on the diagonal. It then ends in the middle of that side.
    void new_midpoint(const halved_segment &inner, const halved_segment &side) {
        if (share_direction_class(*inner.carrier, *side.carrier))
            return;
        figure f = reasons_of({&inner, &side});
        g_node *leg = f.line_through(side.from, inner.to);
        if (!leg || !leg->opposite_direction_label(*side.carrier))
            return;
        g_node *corner = f.crossing(f.line_through(side.from, inner.middle),
                                    f.perpendicular_through(side.to, side.carrier));
        g_node *leg_end = f.crossing(f.parallel_through(corner, side.carrier), leg);
        if (!are_distinct({corner, leg_end, side.from, side.to, inner.to}) || !f.stands() ||
            !inner.to->triple_not_all_held(*side.from, *leg_end) ||
            !stated_midpoints().insert(midpoint_key(*side.from, *leg_end, *inner.to)).second)
            return;
        auto *midpoint =
            new midpoint_d_node(nullptr, *side.from, *leg_end, *inner.to, &graph_.internal_d_list);
        midpoint->begin_evaluation();
        midpoint->make_hub(graph_.unknown_list, graph_.internal_d_list);
        changed_ = true;
    }

    /// Those that have been restated or released too.
    std::set<std::array<int, 3>> &stated_midpoints() {
        if (stated_.empty())
            for (const node_list *list : {&graph_.application_d_list, &graph_.internal_d_list})
                for (const d_node *midpoint : list->members<d_node>())
                    if (midpoint->type == GRX_MIDPOINT)
                        stated_.insert(midpoint_key(*midpoint->first_end_node(), *midpoint->second_end_node(),
                                                    *midpoint->third_geometry()));
        return stated_;
    }

    // Two segments that start at one corner.

    void try_corner(const halved_segment &first, const halved_segment &second) {
        if (!first.carrier->opposite_direction_label(*second.carrier))
            restate_midline(first, second);
        else if (current_solving_context().equal_distance_count > 0)
            prune_equal_distances_of_middles(first, second);
        prune_third_median(first, second);
    }

    /// The line through the middles of two sides of a right triangle is parallel to the third.
    void restate_midline(const halved_segment &first, const halved_segment &second) {
        figure f = reasons_of({&first, &second});
        g_node *third = f.line_through(first.to, second.to);
        if (third && third->opposite_direction_label(*first.carrier))
            if (g_node *midline = f.line_through(first.middle, second.middle))
                make_parallel_instead(f, *midline, *third, first, second);
    }

    /// The midline is then held by the parallelism and one of the two middles. Where the drawing shows the
    /// two lines to cross, a corner of the triangle was drawn twice and never joined.
    void make_parallel_instead(const figure &f, g_node &midline, g_node &model, const halved_segment &first,
                               const halved_segment &second) {
        link_end *implied = find_link_into_set(*second.middle, midline, GRX_COINCIDENT);
        if (implied->dimension()->is_out_of_play())
            implied = find_link_into_set(*first.middle, midline, GRX_COINCIDENT);
        const bool is_parallel = midline.same_direction_label(model);
        if (implied->dimension()->is_out_of_play() || !f.stands() ||
            !lie_apart(*first.middle, *second.middle) ||
            !are_distinct({&midline, &model, first.carrier, second.carrier}) ||
            (!is_parallel && (share_direction_class(midline, model) || lines_cross(midline, model) ||
                              !midline.pair_not_both_held(model))))
            return;
        // What another rule has added, that rule takes away again.
        if (is_parallel && implied->dimension()->is_internal())
            return;
        if (!is_parallel)
            midline.add_internal_constraint(GRX_PARALLEL, model, graph_.internal_d_list);
        changed_ |= f.prune(implied);
    }

    /// The medians of a triangle meet in one point.
    void prune_third_median(const halved_segment &first, const halved_segment &second) {
        const halved_segment *third = find_midpoint_of_pair(*first.to, *second.to);
        if (!third)
            return;
        figure f = reasons_of({&first, &second, third});
        g_node *centroid =
            f.crossing(f.line_through(second.to, first.middle), f.line_through(first.to, second.middle));
        if (are_distinct(
                {centroid, first.from, third->middle, first.to, second.to, first.middle, second.middle}))
            changed_ |= f.prune(f.incidence(centroid, f.line_through(first.from, third->middle)));
    }

    /// The middles of the sides of a rectangle form a rhombus.
    void prune_equal_distances_of_middles(const halved_segment &side, const halved_segment &rung) {
        for (const auto &[label, opposite] : with_label(by_start_, *rung.to)) {
            figure f = reasons_of({&side, &rung, opposite});
            const g_node *other_rung = f.line_through(side.to, opposite->to);
            if (!opposite->carrier->same_direction_label(*side.carrier) || !other_rung ||
                !other_rung->same_direction_label(*rung.carrier) || !f.stands())
                continue;
            small_array<d_node *, 4> distances;
            for (const halved_segment *across : {&rung, find_midpoint_of_pair(*side.to, *opposite->to)})
                for (g_node *middle : {side.middle, opposite->middle})
                    if (across && across->reasons.stands())
                        if (d_node *distance = find_shared_distance_to(*middle, *across->middle))
                            distances.push_back(distance);
            changed_ |= prune_repeated_shared_distances({distances.begin(), distances.end()});
        }
    }

    // Two segments that are opposite sides of a quadrangle.

    void find_trapezoids(const halved_segment &first) {
        for (const auto [midline, on_midline] : few_lines_through(*first.middle)) {
            if (midline.same_set(*first.carrier))
                continue;
            for (const auto [base, on_base] : few_lines_through(*first.from)) {
                if (base.same_set(*first.carrier))
                    continue;
                for (const auto [corner, corner_on_base] : few_points_on(base))
                    for (const auto &[label, second] : with_label(by_start_, corner))
                        if (!corner.same_set(*first.from))
                            try_trapezoid({&on_midline, &on_base, &corner_on_base}, first, *second, base,
                                          midline);
            }
        }
    }

    /// When two of the base, the top and the line through the middles of the legs are parallel, all three
    /// are.
    void try_trapezoid(figure f, const halved_segment &first, const halved_segment &second, g_node &base,
                       g_node &midline) {
        if (!f.incidence(second.middle, &midline))
            return;
        g_node *top = f.line_through(first.to, second.to);
        if (!are_distinct({top, &base, &midline, first.carrier, second.carrier}) ||
            !(top->same_direction_label(base) || top->same_direction_label(midline)) ||
            share_direction_class(midline, base))
            return;
        f.use(reasons_of({&first, &second}));
        make_parallel_instead(f, midline, base, first, second);
    }

    graph_contents &graph_;
    std::vector<halved_segment> segments_; ///< each in both senses
    std::vector<index_entry> by_start_, by_middle_;
    std::set<std::array<int, 3>> stated_;
    bool changed_ = false;
};

} // namespace

bool rule_midpoint_parallel(graph_contents &graph) { return midpoint_figures(graph).run(); }

} // namespace sketch_solver
