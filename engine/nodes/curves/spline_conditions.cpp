/*
 * Turns the interpolation conditions in an application's record into the start of a fit: a knot
 * vector and a first guess of the control points. import fills the list and checks that the
 * parameters rise. knots_from_parameters then averages the sites that knot_sites derives from the
 * list, and initial_control_points samples the polygon through the point conditions. Both rely on
 * the order that import has checked, and for a periodic spline on closing_parameter.
 */
#include "engine/nodes/curves/spline_conditions.h"

#include "engine/base/spline_data.h"
#include "engine/nodes/g_node/g_node.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace sketch_solver {
namespace {

double parameter_noise(double t) { return (std::abs(t) + 1.0) * epsilon; }

/// Reads the fields of one condition, and answers the bit of the first that is wrong.
int import_condition(spline_condition &condition, const spline_data &record, int index, bool keeps_type) {
    const auto has = [&record](int bits) { return mask_has(bits, record.data_mask); };
    if (has(GRX_BS_INTERP_TYPES)) {
        if (interpolation_condition_rows(record.interp_types[index]) == 0)
            return GRX_BS_INTERP_TYPES;
        condition.type = static_cast<bs_interp_type>(record.interp_types[index]);
    } else if (!keeps_type) {
        condition.type = has(GRX_BS_INTERP_G_NODES) ? GRX_BS_ITYPE_G_COI : GRX_BS_ITYPE_COI;
    }

    // From here on a node belongs to GRX_BS_ITYPE_G_COI alone. Without handles in the record, a
    // condition of that type keeps the point it had.
    if (condition.type != GRX_BS_ITYPE_G_COI)
        condition.node = nullptr;
    else if (has(GRX_BS_INTERP_G_NODES))
        condition.node = point_of_handle(record.interp_g_nodes[index]);
    if (has(GRX_BS_INTERP_VECTORS))
        condition.target = {record.interp_vectors[2 * index], record.interp_vectors[2 * index + 1]};
    if (condition.type == GRX_BS_ITYPE_G_COI && !condition.node)
        return GRX_BS_INTERP_G_NODES;
    // The place of a node wins over a vector from the same record, so the target is what the fit
    // has to meet either way.
    condition.target = condition.vector_of();
    if (!condition.admits(condition.target))
        return condition.node ? GRX_BS_INTERP_G_NODES : GRX_BS_INTERP_VECTORS;

    // Taken unchecked, since order can be judged only over the whole list, as import does at its
    // end.
    if (has(GRX_BS_INTERP_PARAMETERS))
        condition.parameter = record.interp_parameters[index];
    if (has(GRX_BS_INTERP_WEIGHTS) && !std::isfinite(condition.weight = record.interp_weights[index]))
        return GRX_BS_INTERP_WEIGHTS;
    if (has(GRX_BS_INTERP_DURATIONS)) {
        const int duration = record.interp_durations[index];
        if (duration != GRX_BS_IDURATION_REFRESH_ONLY && duration != GRX_BS_IDURATION_ALWAYS)
            return GRX_BS_INTERP_DURATIONS;
        condition.duration = static_cast<bs_interp_duration>(duration);
    }
    return 0;
}

double mean_of(const std::vector<double> &values, int first, int count) {
    return std::accumulate(values.begin() + first, values.begin() + first + count, 0.0) / count;
}

// Clamped knots with means of neighbouring sites between the ends, which gives one control point
// per site. Sites 0, 1, 2, 3, 4 with degree 3 give 0 four times, the mean (1 + 2 + 3) / 3 = 2, and
// 4 four times: 9 knots for 5 control points.
std::vector<double> open_knots(const std::vector<double> &sites, int degree) {
    std::vector<double> knots(degree + 1, sites.front());
    for (int first = 1; first + degree < std::ssize(sites); ++first)
        knots.push_back(mean_of(sites, first, degree));
    knots.insert(knots.end(), degree + 1, sites.back());
    return knots;
}

/// `sites` ends with the parameter that closes the period.
std::vector<double> periodic_knots(std::vector<double> sites, int degree) {
    // Sites that coincide are pulled apart, since a double knot would cost the curve a continuous derivative.
    const int count = static_cast<int>(sites.size()) - 1;
    for (int i = count - 1; i >= 0; --i) {
        if (sites[i + 1] - sites[i] > parameter_noise(sites[i]))
            continue;
        // The last gap is opened by moving its lower site, any other by moving its upper one, so
        // both ends stay put and the period is unchanged: 0, 1, 1, 2, 3 becomes 0, 1, 1.5, 2, 3.
        if (i == count - 1)
            sites[i] = 0.5 * (sites[i] + sites[i - 1]);
        else
            sites[i + 1] = 0.5 * (sites[i + 1] + sites[i + 2]);
    }

    // Sites from either end are repeated one period away, so count sites give count + degree
    // functions. With degree 2 and sites 0, 1, 2 closing at 3, the knots are -2, -1, 0, 1, 2, 3,
    // 4, 5.
    const double period = sites.back() - sites.front();
    std::vector<double> knots;
    for (int i = count - degree; i < count; ++i)
        knots.push_back(sites[i] - period);
    knots.insert(knots.end(), sites.begin(), sites.end());
    for (int i = 1; i <= degree; ++i)
        knots.push_back(sites[i] + period);
    return knots;
}

/// With fewer than two points to go by, in a direction that no drawing is likely to share.
std::vector<vector2> points_on_odd_line(vector2 start, int count) {
    constexpr vector2 heading{0.345983492394, -0.489654856};
    const bounding_box &drawn = current_mode_record().box;
    // A drawing within the resolution would put all the points on one spot, so a size of 1 takes
    // its place.
    const double step =
        0.5 * (drawn.largest_side() > linear_resolution() ? drawn.largest_side() : 1.0) / count;
    std::vector<vector2> points;
    for (int i = 0; i < count; ++i)
        points.push_back(start + i * step * heading);
    return points;
}

} // namespace

g_node *point_of_handle(g_node *handle) {
    g_node *geometry = current_context().handles.node_of(handle);
    return geometry && geometry->is_point() ? geometry : nullptr;
}

bool spline_condition::is_flat() const { return type == GRX_BS_ITYPE_DERIV2 && target.length() <= epsilon; }

bool spline_condition::outlasts_scaling() const {
    return is_flat() || (type == GRX_BS_ITYPE_CURVATURE && std::abs(target.x) <= epsilon);
}

// Curvature and the length of the derivative are single numbers kept in x, so y is not looked at.
// A zero vector is refused as a direction because it has none.
bool spline_condition::admits(vector2 vector) const {
    if (type == GRX_BS_ITYPE_CURVATURE || type == GRX_BS_ITYPE_DERIV1_LEN)
        return std::isfinite(vector.x);
    return vector.is_finite() && (type != GRX_BS_ITYPE_DERIV1_DIR || vector.length() > 0.0);
}

vector2 spline_condition::vector_of() const { return node ? node->shape->application_point(false) : target; }

int spline_conditions::import(const spline_data &record, bool periodic, bool has_types) {
    const bool is_sized_anew = mask_has(GRX_BS_INTERP_N, record.data_mask);
    if (is_sized_anew)
        assign(record.interp_n, {});
    // New targets leave the types alone only if the application once gave types. Otherwise
    // import_condition chooses again, so handles sent to a list of plain vectors turn it into one
    // of GRX_BS_ITYPE_G_COI.
    const bool keeps_types =
        !is_sized_anew &&
        (has_types || !(record.data_mask & (GRX_BS_INTERP_G_NODES | GRX_BS_INTERP_VECTORS)));
    for (int i = 0; i < std::ssize(*this); ++i)
        if (const int wrong = import_condition((*this)[i], record, i, keeps_types))
            return wrong;
    if (empty())
        return 0;

    // A periodic record carries one parameter more than it has conditions, and that one closes the
    // period.
    if (periodic && mask_has(GRX_BS_INTERP_PARAMETERS, record.data_mask))
        closing_parameter = record.interp_parameters[size()];
    // Compares each parameter with the one before it and lets a step back within the rounding
    // noise pass. The closing parameter is tested last, when `last` holds that of the final
    // condition.
    double last = front().parameter;
    const auto follows_last = [&last](double t) {
        return std::isfinite(t) && std::exchange(last, t) <= t + parameter_noise(t);
    };
    const bool rise = std::ranges::all_of(*this, follows_last, &spline_condition::parameter) &&
                      (!periodic || follows_last(closing_parameter));
    return rise ? 0 : GRX_BS_INTERP_PARAMETERS;
}

std::vector<double> spline_conditions::knot_sites() const {
    std::vector<double> sites;
    for (auto next = begin(); next != end();) {
        const double t = next->parameter;
        // Conditions at one parameter share their control points, and a control point supplies two
        // numbers. So the rows are summed and halved upwards: 3 rows give (3 + 1) / 2 = 2 equal
        // sites.
        int rows = 0;
        do
            rows += interpolation_condition_rows(next->type);
        while (++next != end() && next->parameter < t + parameter_noise(t));
        sites.insert(sites.end(), (rows + 1) / 2, t);
    }
    return sites;
}

bspline_basis spline_conditions::knots_from_parameters(int degree, bool periodic) const {
    std::vector<double> sites = knot_sites();
    // Degree 3 takes 4 sites for an open curve but 3 for a periodic one, whose wrapped knots add
    // functions. With fewer the basis has no knots, and take_basis refuses it.
    if (std::ssize(sites) < std::max(degree, 2) || (!periodic && std::ssize(sites) == degree))
        return {degree, {}};
    if (!periodic)
        return {degree, open_knots(sites, degree)};
    sites.push_back(closing_parameter);
    return {degree, periodic_knots(std::move(sites), degree)};
}

std::vector<vector2> spline_conditions::initial_control_points(const bspline_basis &basis,
                                                               bool periodic) const {
    std::vector<interpolation_condition> corners;
    std::ranges::copy_if(*this, std::back_inserter(corners), &spline_condition::is_point_condition);
    if (corners.size() < 2)
        return points_on_odd_line(corners.empty() ? vector2{} : corners.front().target,
                                  basis.function_count());
    if (periodic)
        corners.push_back({.parameter = closing_parameter, .target = corners.front().target});

    const double start = corners.front().parameter, stop = corners.back().parameter;
    std::vector<vector2> points;
    for (int i = 0; i < basis.function_count(); ++i) {
        // A control point acts most near the mean of its knots.
        double t = mean_of(basis.knots, i + 1, basis.degree);
        // A mean beyond the corners is moved round to the other end: with start 0 and stop 3, t =
        // -1 becomes 2.
        if (periodic && (t < start || t > stop))
            t += t < start ? stop - start : start - stop;
        // The first and the last corner are left out of the search, so `low` and `high` both exist
        // for any t.
        const auto high = std::ranges::upper_bound(corners.begin() + 1, corners.end() - 1, t, {},
                                                   &interpolation_condition::parameter);
        const auto low = high - 1;
        // Two corners may share a parameter; the fraction is then 0 instead of a division by zero.
        const double gap = high->parameter - low->parameter;
        points.push_back(
            interpolate(low->target, high->target, gap > epsilon ? (t - low->parameter) / gap : 0.0));
    }
    return points;
}

} // namespace sketch_solver
