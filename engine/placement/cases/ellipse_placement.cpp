#include "engine/placement/cases/ellipse_placement.h"

#include "engine/base/angles.h"
#include "engine/curves/bracketed_root.h"
#include "engine/curves/ellipse_points.h"
#include "engine/curves/offset_curve_functors.h"
#include "engine/placement/cases/curve_cases.h"
#include "engine/placement/sides/dimension_end_parameters.h"

#include <algorithm>

namespace sketch_solver {

namespace {

/// The bits of a window code less one.
enum window_bit : int {
    WINDOW_BEHIND = 1, ///< on the way back from the farthest foot to the nearest
    WINDOW_INNER = 2,  ///< of four, the second or third
    WINDOW_OF_FOUR = 4,
    WINDOW_UNSTABLE = 8,
};

/// The bits of the four windows in their order.
constexpr std::array<int, 4> bits_of_four{0, WINDOW_INNER, WINDOW_BEHIND | WINDOW_INNER, WINDOW_BEHIND};

struct angle_window {
    double lower;
    double upper;
};

class ellipse_windows {
public:
    ellipse_windows(const pair_move &to_point, const pair_move &to_ellipse)
        : ellipse_(*to_ellipse.second),
          centre_(to_point.position() + to_ellipse.first->position() - to_point.first->position()) {
        for (const double angle : ellipse_normal_angles(centre_, ellipse_))
            edges_.push_back(angle);
        add_cusps(offset_along_normal(to_ellipse));
    }

    /// Where the known point lies for the geometry that touches the ellipse.
    vector2 centre() const { return centre_; }
    int count() const { return edges_.size(); }

    /// On the longer axis, between the centres of curvature of its ends, two feet are equally near.
    bool has_two_nearest_feet() const {
        const double a = ellipse_.ellipse_major_radius();
        const double b = ellipse_.ellipse_minor_radius();
        const vector2 axis =
            a < b ? ellipse_.ellipse_direction().perpendicular() : ellipse_.ellipse_direction();
        const vector2 offset = centre_ - ellipse_.ellipse_centre();
        return std::abs(cross(offset, axis)) < linear_resolution() &&
               offset.length() < std::abs(a * a - b * b) / std::max(a, b) - linear_resolution();
    }
    bool is_stable() const { return !has_cusps_ && !has_two_nearest_feet(); }

    /// Any index counts round the ellipse.
    angle_window window(int index) const {
        index = (index + count()) % count();
        return {edges_[index], index + 1 < count() ? edges_[index + 1] : edges_[0] + full_turn};
    }

    /// An angle on an edge belongs to the window above it.
    int index_of(double angle) const {
        const double within_turn = edges_[0] + reduce_to_full_turn(angle + epsilon - edges_[0]);
        return static_cast<int>(std::ranges::upper_bound(edges_, within_turn) - edges_.begin()) - 1;
    }

    bool is_on_edge(double angle) const {
        return std::ranges::any_of(
            edges_, [=](double edge) { return std::abs(normalise_angle(angle - edge)) < epsilon; });
    }

private:
    /// An inward offset between the least and the greatest radius of curvature turns back at four cusps.
    void add_cusps(double offset) {
        const double a = ellipse_.ellipse_major_radius();
        const double b = ellipse_.ellipse_minor_radius();
        const double cosine_squared = (a * a - std::pow(std::cbrt(a * b * offset), 2.0)) / (a * a - b * b);
        has_cusps_ = offset < -linear_resolution() && cosine_squared >= 0.0 && cosine_squared <= 1.0;
        if (!has_cusps_)
            return;
        const double cusp = std::acos(std::sqrt(cosine_squared));
        for (const double angle : {cusp, half_turn - cusp, half_turn + cusp, -cusp})
            edges_.push_back(edges_[0] + reduce_to_full_turn(angle - edges_[0]));
        std::ranges::sort(edges_);
    }

    const solve_geometry &ellipse_;
    vector2 centre_;
    /// Rising within one turn from the nearest foot.
    small_array<double, 8> edges_;
    bool has_cusps_ = false;
};

/// The windows in which to look, best first.
small_array<int, 2> windows_to_try(const ellipse_windows &windows, int orientation, bool reversed,
                                   double present) {
    const int bits = (orientation - 1) ^ (reversed ? WINDOW_BEHIND : 0);
    const bool fits = orientation > 0 && !(bits & WINDOW_UNSTABLE) && windows.is_stable() &&
                      ((bits & WINDOW_OF_FOUR) != 0) == (windows.count() == 4);
    const int own = windows.index_of(present);
    if (fits && windows.count() == 2)
        return {bits & WINDOW_BEHIND};
    if (fits) {
        // The count starts anew when the known point crosses the longer axis, so the present place goes
        // first.
        const auto recorded = std::ranges::find(bits_of_four, bits & ~WINDOW_OF_FOUR) - bits_of_four.begin();
        return reversed ? small_array<int, 2>{static_cast<int>(recorded)}
                        : small_array<int, 2>{own, static_cast<int>(recorded)};
    }
    const angle_window window = windows.window(own);
    const bool nearer_lower =
        reduce_to_full_turn(present + epsilon - window.lower) < 0.5 * (window.upper - window.lower);
    if (windows.is_on_edge(present))
        return {own, nearer_lower ? own - 1 : own + 1};
    // Across a nearest foot on the same side of the axis, the distance takes the same values again.
    return windows.has_two_nearest_feet() && windows.count() == 4 ? small_array<int, 2>{own, own ^ 3}
                                                                  : small_array<int, 2>{own};
}

struct window_root {
    double angle = 0.0;
    placement_level level = LEVEL_NOT_PLACED;
};

window_root root_in(angle_window window, curve_functor &condition) {
    const std::optional<function_value> lower = condition.evaluate(window.lower);
    const std::optional<function_value> upper = condition.evaluate(window.upper);
    if (!lower || !upper)
        return {};
    // An edge that will do is a double root.
    const auto [edge, miss] = std::abs(lower->value) <= std::abs(upper->value)
                                  ? std::pair(window.lower, lower->value)
                                  : std::pair(window.upper, upper->value);
    if (condition.accepts(miss))
        return {edge, condition.converged(miss) ? LEVEL_EXACT : LEVEL_APPROXIMATE};
    if (lower->value * upper->value > 0.0)
        return {};
    return {lower->value < 0.0 ? root_between(window.lower, window.upper, condition)
                               : root_between(window.upper, window.lower, condition),
            LEVEL_EXACT};
}

} // namespace

int ellipse_window_code(const pair_move &to_point, const pair_move &to_ellipse) {
    const ellipse_windows windows(to_point, to_ellipse);
    const std::optional<double> present = to_ellipse.contact_start();
    if (!present || !windows.is_stable())
        return 1 + WINDOW_UNSTABLE;
    const int of_four = windows.count() == 4 ? WINDOW_OF_FOUR : 0;
    if (windows.is_on_edge(*present))
        return 1 + WINDOW_UNSTABLE + of_four;
    const int index = windows.index_of(*present);
    return 1 + of_four + (of_four ? bits_of_four[index] : index);
}

placement_level place_point_by_point_and_ellipse(const pair_move &to_point, const pair_move &to_ellipse,
                                                 int orientation, transform &motion) {
    const solve_geometry &ellipse = *to_ellipse.second;
    const vector2 point = to_ellipse.first->position();
    const std::optional<double> present = to_ellipse.contact_start();
    const ellipse_windows windows(to_point, to_ellipse);
    if (!present || !std::isfinite(*present + windows.window(0).upper))
        return LEVEL_NOT_PLACED;

    offset_distance_functor condition(ellipse, offset_along_normal(to_ellipse), windows.centre(),
                                      to_point.value, point);
    small_array<int, 4> indices;
    for (const int index : windows_to_try(windows, orientation, to_point.value < 0.0, *present))
        indices.push_back(index);
    // A distance that the present window does not reach is reached past one of its ends, if anywhere.
    const int first = indices.front();
    indices.push_back(first - 1);
    indices.push_back(first + 1);
    for (const int index : indices)
        if (const window_root root = root_in(windows.window(index), condition); root.level) {
            motion.translate(condition.solution_at(root.angle) - point);
            pass_help_parameter(ellipse, to_ellipse.value_object, root.angle);
            return root.level;
        }
    return LEVEL_NOT_PLACED;
}

} // namespace sketch_solver
