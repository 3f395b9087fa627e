#pragma once

#include "engine/base/callback_codes.h"
#include "engine/base/type_codes.h"
#include "engine/base/vector2.h"
#include "engine/curves/curve_handle.h"
#include "engine/graph/values/dimension_value_access.h"

#include <array>
#include <memory>
#include <optional>

namespace sketch_solver {

class g_node;
class solve_geometry;

/// The value record of a dimension that has no application object behind it: a trial, a dimension of the
/// engine's own, or a proposal. The value access object reads from it what it would otherwise ask the
/// application, and owns it once a dimension node has been made with it.
class dimension_item {
public:
    explicit dimension_item(dimension_type_code type = GRX_DISTANCE, double value = 0.0);
    /// A directed distance.
    explicit dimension_item(const measuring_direction &direction, double value = 0.0);
    dimension_item(const dimension_item &) = default;
    dimension_item(dimension_item &&) = default;
    dimension_item &operator=(const dimension_item &) = default;
    dimension_item &operator=(dimension_item &&) = default;
    virtual ~dimension_item();

    dimension_type_code type;
    double value;

    const measuring_direction &direction() const { return direction_; }
    distance_direction direction_kind() const { return direction_.kind; }
    virtual int pattern_multiplier() const { return 0; }

    // Help positions: where the dimension meets a curved end

    void set_first_help(std::unique_ptr<curve_handle> handle, const solve_geometry &shape);
    void set_second_help(std::unique_ptr<curve_handle> handle, const solve_geometry &shape);
    int help_count() const;
    /// Whether the record holds help for `shape`; if so, `handle`, unless null, starts at that position.
    bool give_help(curve_handle *handle, const solve_geometry &shape) const;
    /// Whether the record holds help for `shape`; if so, that help moves to where `handle` is.
    bool take_help(const curve_handle &handle, const solve_geometry &shape);

    // The record as a proposal.

    /// How much the application would like this dimension. `second` is null for a radius.
    double weight(const g_node &first, const g_node *second) const;
    void report_dimension(g_node &first, g_node *second) const;
    void report_constraint(g_node &first, g_node &second) const;
    void report_constraint3(g_node &first, g_node &second, g_node &third) const;
    /// `ends` are two to four geometries, and null behind the last.
    void report_deduced(const std::array<g_node *, 4> &ends) const;

private:
    struct end_help {
        std::optional<curve_handle> handle;
        const solve_geometry *shape = nullptr;
    };
    class reported_help;

    const curve_handle *help_for(const solve_geometry &shape) const;

    measuring_direction direction_;
    end_help first_help_;
    end_help second_help_;
};

/// The handle under which the application knows the geometry; null for null.
g_node *handle_of_geometry(g_node *geometry);

} // namespace sketch_solver
