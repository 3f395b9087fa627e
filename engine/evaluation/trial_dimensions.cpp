#include "engine/evaluation/trial_dimensions.h"

#include "engine/evaluation/node_graph.h"
#include "engine/graph/d_node.h"
#include "engine/graph/values/dimension_item.h"
#include "engine/nodes/curves/curve_dependences.h"
#include "engine/placement/geometry/dimension_kinds.h"
#include "engine/placement/geometry/dimension_measures.h"
#include "engine/placement/geometry/kind_freedoms.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace sketch_solver {
namespace {

/// One quantity in the solution, and in the solution from a disturbed start.
struct trial_measure {
    double before;
    double after;

    double change() const { return std::abs(after - before); }
};

struct trial_tolerances {
    double linear;
    double angular;
};

bool is_solved_for_proposals(const g_node &geometry) {
    const evaluation_kind kind = geometry.top_owner()->kind();
    return kind == KIND_AUTODIMENSION || kind == KIND_AUTOCONSTRAIN;
}

/// A solution that the application has been given is its drawing now; one that was made for a proposal is
/// not.
template <class Measure>
trial_measure measure_in_both(const g_node &geometry, Measure measure) {
    const bool is_handed_over = !is_solved_for_proposals(geometry);
    const evaluation_mode_scope solved(is_handed_over ? MODE_DRAWN : MODE_RESULT_FROM_START);
    const double before = measure();
    set_evaluation_mode(is_handed_over ? MODE_TRIAL_AGAINST_RESULT : MODE_TRIAL_FROM_START);
    return {before, measure()};
}

/// The curves that follow others, among the two and all that these are derived from; sources first.
std::vector<g_node *> following_curves(const g_node &first, const g_node &second) {
    std::vector<g_node *> curves;
    for (const g_node *end : {&first, &second})
        std::ranges::copy_if(with_all_sources(*end), std::back_inserter(curves), [](const g_node *source) {
            return source->is_spline() || is_dependence_end(*source);
        });
    order_by_dependence(curves);
    return curves;
}

/// The same for a measure of two geometries. A curve that follows others has one shape for all modes, and is
/// derived for each.
template <class Measure>
trial_measure measure_in_both(const g_node &first, const g_node &second, Measure measure) {
    // Meanwhile the application asks where they are, and has what was handed over in its drawing already.
    const scoped_value handed_over(current_mode_record().saved_mode, MODE_DRAWN);
    const auto follow = [curves = following_curves(first, second)] {
        for (g_node *curve : curves)
            curve->refresh_after_solve();
    };
    const trial_measure found = measure_in_both(first, [&] {
        follow();
        return measure();
    });
    follow();
    return found;
}

trial_measure distance_between(const g_node &first, const g_node &second) {
    return measure_in_both(first, second,
                           [&] { return measure_dimension(*first.shape, *second.shape, GRX_DISTANCE); });
}

/// Geometry that was placed exactly both times differs by rounding alone where it is determined.
trial_tolerances tolerances_for(std::initializer_list<const g_node *> geometries) {
    const bool exact = std::ranges::all_of(geometries, [](const g_node *geometry) {
        return !geometry || std::ranges::min(geometry->mode_words) == LEVEL_EXACT;
    });
    // A freedom that hardly shows would make a poor proposal.
    constexpr double least_share = 0.1; // of a trial's reach
    const evaluation_kind kind = (*geometries.begin())->top_owner()->kind();
    if (exact && kind == KIND_AUTODIMENSION)
        return {least_share * dimension_trial_reach * nudge_length(), angular_resolution()};
    if (!exact || kind == KIND_AUTOCONSTRAIN)
        return {linear_resolution(), angular_resolution()};
    const double angular = std::min(1000.0 * epsilon, angular_resolution());
    return {std::max(10.0 * zero_tolerance(), angular), angular};
}

check_result possible_if(bool is_free) { return is_free ? GRX_CHECK_POSSIBLE : GRX_CHECK_NOT_POSSIBLE; }

bool stay_equal(const trial_measure &first, const trial_measure &second, double tolerance) {
    return std::abs(first.before - second.before) <= tolerance &&
           std::abs(first.after - second.after) <= tolerance;
}

check_result test_equality(const trial_measure &first, const trial_measure &second, double tolerance) {
    return possible_if(!stay_equal(first, second, tolerance) &&
                       std::max(first.change(), second.change()) > tolerance);
}

check_result test_symmetry(const g_node &first, const g_node &second, const g_node &axis, double tolerance) {
    const trial_measure first_to_axis = distance_between(first, axis),
                        second_to_axis = distance_between(second, axis);
    const double change =
        std::max({distance_between(first, second).change(), first_to_axis.change(), second_to_axis.change()});
    return possible_if(!stay_equal(first_to_axis, second_to_axis, tolerance) && change > tolerance);
}

/// Whether the distance that the record describes has changed, soon told for points and circles, and for
/// these and a line. Nothing where it takes a dimension to measure that.
std::optional<bool> has_distance_changed(const dimension_item &record, const g_node &first,
                                         const g_node &second, double tolerance) {
    const auto is_plain = [](const g_node &end) {
        return end.is_point() || end.is_line() || end.is_circle_kind();
    };
    if (record.type != GRX_DISTANCE || record.direction().is_directed() || !is_plain(first) ||
        !is_plain(second) || (first.is_line() && second.is_line()))
        return std::nullopt;

    const trial_measure centres = measure_in_both(first, [&] {
        const vector2 across = second.shape->position() - first.shape->position();
        return first.is_line()    ? cross(first.shape->direction(), across)
               : second.is_line() ? cross(second.shape->direction(), across)
                                  : across.length();
    });
    const auto radius_of = [](const g_node &end) {
        return measure_in_both(end, [&end] { return radius_or_zero(*end.shape); });
    };
    const trial_measure a = radius_of(first), b = radius_of(second);

    // A circle can be met on its near side or on its far one. The value tells which it is, but not for
    // circles of one size.
    std::optional<bool> answer;
    for (const double to_a : {-1.0, 1.0})
        for (const double to_b : {-1.0, 1.0}) {
            const trial_measure met{centres.before + to_a * a.before + to_b * b.before,
                                    centres.after + to_a * a.after + to_b * b.after};
            if (std::abs(std::abs(met.before) - record.value) > linear_resolution())
                continue;
            const bool has_changed = met.change() > tolerance;
            if (answer.value_or(has_changed) != has_changed)
                return std::nullopt;
            answer = has_changed;
        }
    return answer;
}

/// A dimension that exists for the time of a test, unknown to the plan and to the application.
class trial_dimension {
public:
    trial_dimension(node_graph &partition, const trial_request &request, g_node &first, g_node &second) {
        const evaluation_mode_scope present(MODE_DRAWN);
        const scoped_value<partition_census> uncounted(partition.context(), partition.context());
        std::unique_ptr<dimension_item> record;
        if (!request.application) {
            record = std::make_unique<dimension_item>(request.item ? *request.item : dimension_item());
            record->type = request.type;
        }
        dimension_ = new d_node(std::move(record), first, second, &partition.internal_d_list, request.type,
                                request.application);
        dimension_->access->init_flags();
        dimension_->access->refresh(true);
        dimension_->prepare();
        dimension_->disable_ends();
    }
    trial_dimension(const trial_dimension &) = delete;
    trial_dimension &operator=(const trial_dimension &) = delete;

    ~trial_dimension() { dimension_->remove(); }

    /// NaN when it cannot be measured.
    double measure() const { return dimension_->measure(false).value_or(std::nan("")); }

private:
    d_node *dimension_;
};

check_result test_pair(node_graph &partition, const trial_request &request, g_node &first, g_node &second,
                       const trial_tolerances &tolerances) {
    if (request.item)
        if (const auto changed = has_distance_changed(*request.item, first, second, tolerances.linear))
            return possible_if(*changed);
    const trial_dimension trial(partition, request, first, second);
    const double change = measure_in_both(first, second, [&trial] { return trial.measure(); }).change();
    if (std::isnan(change))
        return GRX_CHECK_UNKNOWN;
    if (measure_type(request.type) != GRX_ANGLE)
        return possible_if(change > tolerances.linear);
    return possible_if(change > tolerances.angular &&
                       std::abs(change - 2.0 * std::numbers::pi) > tolerances.angular);
}

} // namespace

check_result trial_d_node(node_graph &partition, const trial_request &request, g_node &first, g_node &second,
                          g_node *third, g_node *fourth) {
    if (!first.is_settled() || !second.is_settled())
        return GRX_CHECK_NOT_EVALUATED;
    if (partition.drags_several_as_one())
        return GRX_CHECK_UNKNOWN;
    partition.perturb_solve();

    const trial_tolerances tolerances = tolerances_for({&first, &second, third, fourth});
    switch (request.type) {
    case GRX_SYMMETRIC:
        return test_symmetry(first, second, *third, tolerances.linear);
    case GRX_MIDPOINT:
        return test_equality(distance_between(first, *third), distance_between(second, *third),
                             tolerances.linear);
    case GRX_EQUAL_DISTANCE:
        return test_equality(distance_between(first, second), distance_between(*third, *fourth),
                             tolerances.linear);
    default:
        return test_pair(partition, request, first, second, tolerances);
    }
}

check_result check_radius(node_graph &partition, const trial_request &request, g_node &geometry) {
    if (partition.state() != STATE_EVALUATED)
        return GRX_CHECK_NOT_EVALUATED;
    if (geometry.status == WELL_DEF || geometry.is_plainly_fixed())
        return GRX_CHECK_NOT_POSSIBLE;
    if (geometry.status != UNDER_DEF)
        return GRX_CHECK_NOT_EVALUATED;
    if (!dimension_kinds_allowed(request.type, *geometry.shape, nullptr) ||
        !radius_value_of(request.type, *geometry.shape) || partition.drags_several_as_one())
        return GRX_CHECK_UNKNOWN;
    partition.perturb_solve();

    const trial_measure radius =
        measure_in_both(geometry, [&] { return *radius_value_of(request.type, *geometry.shape); });
    return possible_if(radius.change() > tolerances_for({&geometry}).linear);
}

} // namespace sketch_solver
