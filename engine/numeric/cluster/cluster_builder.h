#pragma once

#include "engine/numeric/equations/equation_factory.h"

namespace sketch_solver {

class numeric_cluster;
struct member_record;

/// Assembles the system of a cluster once: prepares its records, decides which components are unknowns and
/// which move together, makes the equations, and numbers rows and columns.
///
/// A build answers false when the cluster holds something that has no equation yet. Either way the caller
/// ends with `release_records`, and with `clear_equations` unless it wants to keep them.
class cluster_builder {
public:
    explicit cluster_builder(numeric_cluster &built_cluster) : cluster(built_cluster) {}

    /// The system for the analysis. Without `reduced` every component that a constraint acts on is an unknown
    /// and every constraint has its rows, so that the rank shows every redundancy. With it the cluster is
    /// anchored and shares its unknowns as in the iteration.
    bool build_equations(bool reduced);
    /// The system for the iteration. With `hold_lone_curve` the cluster is one curve with its offsets, whose
    /// size and direction are held where its constraints are too few to determine them.
    bool build_stage_equations(bool hold_lone_curve);

    /// Whether the stage build has held anything of the lone curve.
    bool held_lone_curve() const { return lone_curve_held; }

private:
    bool build(equation_walk walk, bool hold_lone_curve);
    bool is_handled() const;
    void number_referred_columns();
    void number_member_columns(bool share);
    void number_own_component(member_record &record, int component);
    void give_fixed_code(member_record &record, int component);
    void resolve_shared_column(member_record &record, int component);
    void copy_line_sense(member_record &record);
    void unify_angular_scales();
    bool assign_offset_columns();
    bool assign_extra_columns();

    numeric_cluster &cluster;
    bool lone_curve_held = false;
};

} // namespace sketch_solver
