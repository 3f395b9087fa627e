#include "engine/curves/curve_scans.h"

#include "engine/base/angles.h"
#include "engine/curves/bracketed_root.h"
#include "engine/curves/foot_and_crossing_functors.h"
#include "engine/curves/root_finder.h"
#include "engine/curves/root_finder_2d.h"

#include <algorithm>

namespace sketch_solver {

namespace {

constexpr double largest_turn = half_turn / 18.0;

/// The smooth stretches of one round along the curve.
std::vector<parameter_segment> segments_of(const solve_geometry &curve) {
    if (has_angle_parameter(curve))
        return {{{.value = 0.0}, {.value = full_turn}}};
    std::vector<parameter_segment> segments;
    for (int index = 0; index < domain_of(curve).segment_count(); ++index)
        segments.push_back(domain_of(curve).segment(index));
    return segments;
}

/// From end to end of the segment; at a break, on the segment's side of it.
std::vector<curve_frame> samples_over(const solve_geometry &curve, const parameter_segment &segment) {
    const double length = segment.upper.value - segment.lower.value;
    const double shortest = 1e-4 * length;
    const double longest = length / 24.0;
    std::vector<curve_frame> samples{curve_frame(segment.lower.point_record(curve, GRX_DS_UPPER))};
    for (;;) {
        const double next =
            samples.back().parameter + turn_limited_step(curve, samples.back(), shortest, longest);
        // On a curve that lies absurdly far out, a step may be lost in the rounding of the parameter.
        if (!(samples.back().parameter < next && next < segment.upper.value - shortest))
            break;
        samples.push_back(curve_frame_at(curve, next));
    }
    samples.emplace_back(segment.upper.point_record(curve, GRX_DS_LOWER));
    return samples;
}

/// Collects the roots of one condition from the samples of its curve.
class root_collector {
public:
    explicit root_collector(curve_functor &condition) : condition_(condition) {}

    void scan(const parameter_segment &segment) {
        if (whole_corner_at(condition_.curve(), segment.lower.value) &&
            condition_.accepts_bound(segment.lower))
            roots.push_back(segment.lower.value);
        std::vector<sample> samples;
        for (const curve_frame &frame : samples_over(condition_.curve(), segment))
            if (const std::optional<sample> taken = sample_at(frame))
                samples.push_back(*taken);

        for (std::size_t i = 0; i < samples.size(); ++i) {
            const bool is_last = i + 1 == samples.size();
            const bool inside_stretch = i > 0 && samples[i - 1].holds && !is_last && samples[i + 1].holds;
            if (samples[i].holds && !inside_stretch)
                add_refined(samples[i].t);
            if (!is_last && !(samples[i].holds && samples[i + 1].holds))
                look_between(samples[i], samples[i + 1]);
        }
    }

    std::vector<double> roots;

private:
    struct sample {
        double t;
        function_value at;
        bool holds;
    };

    std::optional<sample> sample_at(const curve_point &place) {
        const std::optional<function_value> at = condition_.evaluate(place);
        return at ? std::optional(sample{place.parameter, *at, condition_.accepts(at->value)}) : std::nullopt;
    }

    void add_refined(double t) {
        const param_result refined = root_finder(condition_).solve(t);
        roots.push_back(refined.found() ? refined.first.value : t);
    }

    void add_between(double first, double value_at_first, double second) {
        const double t = value_at_first < 0.0 ? root_between(first, second, condition_)
                                              : root_between(second, first, condition_);
        // At a cusp the sign changes without a root.
        if (const std::optional<function_value> at = condition_.evaluate(t);
            at && condition_.accepts(at->value))
            roots.push_back(t);
    }

    /// Whether the cubic through the two samples may turn back twice, as it does around an inflection.
    static bool may_turn_twice(const sample &low, const sample &high) {
        const double mean_slope = (high.at.value - low.at.value) / (high.t - low.t);
        return low.at.slope * high.at.slope > 0.0 &&
               low.at.slope * (3.0 * mean_slope - low.at.slope - high.at.slope) < 0.0;
    }

    void look_between(const sample &low, const sample &high, int halvings_left = 6) {
        if (halvings_left > 0 && may_turn_twice(low, high))
            if (const std::optional<sample> middle =
                    sample_at(curve_point(condition_.curve(), 0.5 * (low.t + high.t)))) {
                if (middle->holds)
                    add_refined(middle->t);
                look_between(low, *middle, halvings_left - 1);
                look_between(*middle, high, halvings_left - 1);
                return;
            }
        if (!low.holds && !high.holds && low.at.value * high.at.value < 0.0)
            return add_between(low.t, low.at.value, high.t);
        if (!(low.at.slope * high.at.slope < 0.0))
            return;

        // The function turns back in between. It may touch zero there, or cross it on either side.
        const double turn = root_between(low.t, high.t, [&](double t) {
            return function_value{high.at.slope * condition_.evaluate(t).value_or(function_value{}).slope,
                                  0.0};
        });
        const std::optional<function_value> extreme = condition_.evaluate(turn);
        if (!extreme)
            return;
        if (condition_.accepts(extreme->value)) {
            if (!low.holds && !high.holds)
                roots.push_back(turn);
            return;
        }
        for (const sample &end : {low, high})
            if (!end.holds && end.at.value * extreme->value < 0.0)
                add_between(end.t, end.at.value, turn);
    }

    curve_functor &condition_;
};

/// A sample of one curve of a grid, and how far its neighbours are.
struct grid_line {
    curve_frame frame;
    double spacing;
};

std::vector<grid_line> grid_lines_of(const solve_geometry &curve) {
    std::vector<grid_line> lines;
    for (const parameter_segment &segment : segments_of(curve)) {
        const std::vector<curve_frame> samples = samples_over(curve, segment);
        for (std::size_t i = 0; i < samples.size(); ++i) {
            const double below = samples[i > 0 ? i - 1 : i].parameter;
            const double above = samples[std::min(i + 1, samples.size() - 1)].parameter;
            lines.push_back(
                {samples[i], std::max(samples[i].parameter - below, above - samples[i].parameter)});
        }
    }
    return lines;
}

/// Whether the Newton step from a node of the grid ends in one of the cells around it.
bool has_root_nearby(const pair_function_value &at, const grid_line &row, const grid_line &column) {
    const double determinant = std::abs(cross(at.by_first, at.by_second));
    return std::abs(cross(at.by_second, at.value)) < row.spacing * determinant &&
           std::abs(cross(at.value, at.by_first)) < column.spacing * determinant;
}

/// At a corner it is known where the partner can lie: at a foot of the corner on the other curve.
void add_corner_roots(curve_pair_functor &condition, pair_side side, std::vector<parameter_pair> &roots) {
    const solve_geometry &own = *condition.curve(side), &other = *condition.curve(opposite(side));
    for (const parameter_segment &segment : segments_of(own)) {
        if (!segment.lower.is_corner())
            continue;
        foot_functor feet(other, curve_point(own, segment.lower.value).point);
        for (const double foot : scan_curve(feet))
            if (const auto partner = condition.accepts_bound(side, segment.lower, foot))
                roots.push_back(side == FIRST_CURVE ? parameter_pair{segment.lower.value, *partner}
                                                    : parameter_pair{*partner, segment.lower.value});
    }
}

} // namespace

double turn_limited_step(const solve_geometry &curve, const curve_frame &from, double shortest,
                         double longest) {
    // Where the curve stands still nothing tells how soon it turns.
    if (!from.has_tangent())
        return shortest;
    const double rate = from.tangent_rate.length();
    double step = rate * longest > largest_turn ? std::max(largest_turn / rate, shortest) : longest;
    // The bend may tighten on the way.
    const double least_cosine = std::cos(1.5 * largest_turn);
    while (step > 2.0 * shortest &&
           dot(from.tangent, curve_frame_at(curve, from.parameter + step).tangent) < least_cosine)
        step *= 0.5;
    return step;
}

std::vector<double> scan_curve(curve_functor &condition) {
    root_collector collector(condition);
    for (const parameter_segment &segment : segments_of(condition.curve()))
        collector.scan(segment);
    // The middle of two samples may hold, and is then noted before what lies below it.
    std::ranges::sort(collector.roots);
    return std::move(collector.roots);
}

std::vector<parameter_pair> grid_scan(curve_pair_functor &condition) {
    const std::vector<grid_line> rows = grid_lines_of(*condition.curve(FIRST_CURVE));
    const std::vector<grid_line> columns = grid_lines_of(*condition.curve(SECOND_CURVE));
    std::vector<parameter_pair> roots;
    for (const grid_line &row : rows) {
        // A curve that has shrunk to a point has thousands of samples, and nothing to be found at any.
        if (condition.needs_tangents() && !row.frame.has_tangent())
            continue;
        for (const grid_line &column : columns) {
            const std::optional<pair_function_value> at = condition.evaluate(row.frame, column.frame);
            if (!at || !(condition.accepts(at->value) || has_root_nearby(*at, row, column)))
                continue;
            const param_result root =
                root_finder_2d(condition).solve(row.frame.parameter, column.frame.parameter);
            if (root.found())
                roots.push_back({root.first.value, root.second.value});
        }
    }
    // Curves that cross at a corner do so on one of its sides as well.
    if (condition.needs_tangents())
        for (const pair_side side : {FIRST_CURVE, SECOND_CURVE})
            add_corner_roots(condition, side, roots);
    return roots;
}

} // namespace sketch_solver
