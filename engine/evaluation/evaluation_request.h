#pragma once

#include "engine/base/operation_codes.h"
#include "engine/base/transform.h"

#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

namespace sketch_solver {

class g_node;
class node_graph;

/// One geometry that an evaluation names, with what the application asks of it.
struct listed_geometry {
    g_node *geometry = nullptr;
    std::optional<transform> asked = {}; ///< the motion, if one is given
    std::optional<double> value;         ///< new radius, major radius, or the radius that `type` names
    std::optional<double> second_value;  ///< new minor radius in a move
    drag_type type = GRX_DT_GENERAL;

    /// What counts of the motion: of a translation only the shift.
    transform motion() const;
    /// False when it asks for a place or a size that is out of range.
    bool is_usable() const;
};

using listed_geometries = std::span<const listed_geometry>;

/// The geometries of one call, cut into one slice per partition. A slice keeps the caller's order; a fixed
/// line stands in the slice of every partition that holds a copy of it. Null nodes and repetitions are left
/// out. Valid until the partitions change.
class evaluation_request {
public:
    evaluation_request(int count, g_node *const *nodes);

    /// Empty for a partition that holds none of the geometries.
    listed_geometries slice(const node_graph &partition) const;
    /// The partitions with a slice, in the order in which they were met.
    const std::vector<node_graph *> &partitions() const { return partitions_; }

protected:
    evaluation_request() = default;
    /// `describe` completes an entry from the index of its node.
    template <class Describe>
    void add_all(int count, g_node *const *nodes, Describe describe);

private:
    void add_to_slice(const listed_geometry &entry);

    std::vector<node_graph *> partitions_;
    std::unordered_map<const node_graph *, std::vector<listed_geometry>> slices_;
};

/// The request of `move_and_evaluate`. Each array runs parallel to `nodes` and may be null.
class move_request : public evaluation_request {
public:
    move_request(int count, g_node *const *nodes, const double *const *matrices, const double *values,
                 const double *second_values);
};

/// The request of a drag. Each array runs parallel to `nodes` and may be null; without types all are general.
/// A circle that is listed once for its place and once for its radius becomes one entry that asks for both.
class dynamic_request : public evaluation_request {
public:
    dynamic_request(int count, g_node *const *nodes, const double *const *matrices, const double *values,
                    const drag_type *types);
};

/// Tells a repeated call from a new one. The operation counts its calls here.
struct evaluation_cache {
    int calls = 0;
};

class re_evaluate_cache : public evaluation_cache {
public:
    re_evaluate_cache(bool incremental, solve_mode mode) : incremental_(incremental), mode_(mode) {}

    bool same_arguments(bool incremental, solve_mode mode) const {
        return incremental == incremental_ && mode == mode_;
    }

private:
    bool incremental_;
    solve_mode mode_;
};

/// Who is dragged, and how. The serial number tells a new geometry from an erased one at the same address.
struct dragged_identity {
    const g_node *geometry;
    int serial;
    drag_type type;

    dragged_identity(const g_node *geometry, drag_type type);
    bool operator==(const dragged_identity &) const = default;
};

class dynamic_evaluate_cache : public evaluation_cache {
public:
    dynamic_evaluate_cache(int count, g_node *const *nodes, const drag_type *types, drag_request request,
                           solve_mode mode);

    bool same_arguments(int count, g_node *const *nodes, const drag_type *types, drag_request request,
                        solve_mode mode) const;

private:
    std::vector<dragged_identity> dragged_;
    drag_request request_;
    solve_mode mode_;
};

} // namespace sketch_solver
