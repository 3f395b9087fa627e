#pragma once

#include "engine/curves/parameter_domain.h"
#include "engine/nodes/shapes/solve_geometry.h"

#include <array>
#include <optional>

namespace sketch_solver {

/// A curve that the application owns and evaluates. The shape keeps its range, its breaks and a direction by
/// which it can be turned, and moves it rigidly.
///
/// A curve whose range is empty or whose breaks are out of order has an invalid domain. It is not `is_within`
/// any limit, and nothing is solved on it.
class solve_parametric : public solve_geometry {
public:
    /// Holds placeholder values until `read_from_application`.
    explicit solve_parametric(void *application_geometry, geometry_type_code kind = GRX_PARAMETRIC);

    bool is_within(double limit) const override;
    curve_values evaluate(double parameter, bool current = true) const override;
    vector2 curve_direction(bool current = true) const override;
    parameter_range parameter_limits() const override { return limits; }
    bool is_bounded() const override { return limits.bounded; }
    double period() const override { return limits.upper - limits.lower; }
    int discontinuity_count() const override { return break_count; }
    curve_discontinuity discontinuity_data(int index, discontinuity_side side,
                                           bool current = true) const override;
    double parameter_tolerance() const override { return tolerance; }
    const parameter_domain *curve_function() const override;

    /// While the cache is on, the application must not change the curve without `reset_evaluation_cache`.
    void enable_evaluation_cache() const override;
    void disable_evaluation_cache() const override { cache.enabled = false; }
    void reset_evaluation_cache() const override;
    void refresh_parameter_tolerance() const override;

    void read_from_application() override;
    void take_current_values() override;

protected:
    /// To be called whenever the range or the breaks have changed.
    void forget_curve_function() { domain.reset(); }
    /// Gives a place at which the curve stands still the tangent of its surroundings. `arrives` tells whether
    /// the values belong to the stretch that ends there.
    void steady_tangent(curve_values &at, bool arrives) const;

    /// The curve before any transform, at a parameter that has been wrapped into the period.
    virtual curve_values raw_values(double parameter) const { return application_evaluate(parameter, false); }
    /// Whether `raw_values` would be those of a stretch that ends there.
    virtual bool is_from_below(double parameter) const {
        return limits.bounded && parameter > limits.upper - tolerance;
    }

    parameter_range limits{-1.0, 1.0, true};
    vector2 raw_direction{1.0, 0.0}; ///< a unit vector
    int break_count = 0;

private:
    /// Searches come back to the ends, and to the last few parameters, again and again.
    struct evaluation_cache {
        static constexpr int start_slot = 0;
        static constexpr int end_slot = 1;
        static constexpr int first_ring_slot = 2;
        static constexpr int ring_size = 3;

        std::array<std::optional<curve_point>, first_ring_slot + ring_size> samples;
        int next_in_ring = 0;
        bool enabled = false;
    };

    curve_values cached_values(double parameter) const;

    mutable double tolerance = epsilon;
    /// Made when it is first asked for: it looks at both sides of every break, and most of the shapes that a
    /// solve tries are only evaluated.
    mutable std::optional<parameter_domain> domain;
    mutable evaluation_cache cache;
};

} // namespace sketch_solver
