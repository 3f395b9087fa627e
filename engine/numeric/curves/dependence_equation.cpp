/*
 * Takes by central differences what rows gain from unknowns that reach them through dependent
 * curves. The constructor gathers, for each free column, the components it moves, the curves that
 * follow it and the equations that measure them. For each such column, add_derivatives displaces
 * the geometry both ways, regenerates the curves, puts the geometry back and measures, so that the
 * differences hold the curves' share alone. Curves left displaced are listed in `stale` until they
 * are regenerated.
 */
#include "engine/numeric/curves/dependence_equation.h"

#include "engine/nodes/curves/curve_dependences.h"
#include "engine/nodes/g_node/g_node.h"
#include "engine/numeric/cluster/numeric_cluster.h"
#include "engine/numeric/curves/differentiated_row.h"
#include "engine/numeric/linear/sparse_matrix.h"

#include <algorithm>
#include <cmath>
#include <set>
#include <unordered_map>

namespace sketch_solver {
namespace {

/// Central differences over this share of the cluster's size lose about as much to rounding as to curvature.
constexpr double step_share = 1e-6;

template <class Action>
void for_each_free_column(const member_record &record, Action action) {
    for (int component = 0; component < record.roles.count; ++component)
        if (!var_fixed(record, component) && record.columns[component] >= 0)
            action(record.columns[component], component);
}

// The effects gather equations of three lists, but a row number fits only the system built from
// `list`, so entries of the other lists must be passed over.
bool has_rows_in(const equation &entry, const equation_list &list) {
    return entry.owner() == &list && entry.has_rows();
}

} // namespace

dependence_equation::dependence_equation(numeric_cluster &built_cluster) : cluster(built_cluster) {
    find_columns_of_curves();
    find_entries();
    std::erase_if(effects, [](const auto &effect) {
        return effect.second.entries.empty() && effect.second.entries_without_splines.empty();
    });
    // Runs over all members, not only the defining nodes: where several components share a column,
    // they have to move together.
    for (member_record &record : cluster.members)
        for_each_free_column(record, [&](int column, int component) {
            if (const auto effect = effects.find(column); effect != effects.end())
                effect->second.components.push_back({&record, component});
        });
}

/// A curve also follows all that the curves follow on which it depends; these come before it.
void dependence_equation::find_columns_of_curves() {
    std::unordered_map<const g_node *, std::set<int>> columns_of;
    for (int index = 0; index < std::ssize(cluster.dependent_curves); ++index) {
        const g_node *curve = cluster.dependent_curves[index];
        std::set<int> columns;
        for (g_node *defining : defining_nodes_of(*curve)) {
            if (const member_record *record = cluster.record_of(defining))
                for_each_free_column(*record, [&columns](int column, int) { columns.insert(column); });
            if (const auto inherited = columns_of.find(defining->offset_base());
                inherited != columns_of.end())
                columns.insert(inherited->second.begin(), inherited->second.end());
        }
        // The outer loop makes the indices rise, so a curve is later regenerated after those it
        // depends on. If curve 0 follows column 4 and curve 1 depends on curve 0, column 4 lists
        // {0, 1}.
        for (const int column : columns)
            effects[column].curves.push_back(index);
        columns_of[curve] = std::move(columns);
    }
}

void dependence_equation::find_entries() {
    std::unordered_map<const g_node *, std::vector<equation *>> measuring;
    for (equation_list *list : {&cluster.equations, &cluster.inactive, &cluster.objective})
        for (equation *member : list->members<equation>())
            for (g_node *geometry : member->measured_geometries())
                measuring[geometry->offset_base()].push_back(member);

    for (auto &[column, effect] : effects) {
        // Sets, because an equation that measures two curves of the column would otherwise have
        // its quotient added twice. One that knows control points enters only for curves that do
        // not follow theirs.
        visited_set<equation> entries, entries_without_splines;
        for (const int curve : effect.curves)
            for (equation *entry : measuring[cluster.dependent_curves[curve]])
                if (!entry->knows_control_points())
                    entries.insert(entry);
                else if (!follows_control_points(*cluster.dependent_curves[curve]))
                    entries_without_splines.insert(entry);
        effect.entries.assign(entries.begin(), entries.end());
        effect.entries_without_splines.assign(entries_without_splines.begin(), entries_without_splines.end());
    }
}

void dependence_equation::add_derivatives(const equation_list &list, sparse_matrix &jacobian) {
    const double step = step_share * cluster.scale;
    ahead.resize(jacobian.rows());
    behind.resize(jacobian.rows());
    for (const auto &[column, effect] : effects) {
        const std::array all_entries{&effect.entries, &effect.entries_without_splines};
        const auto has_rows = [&list](const equation *entry) { return has_rows_in(*entry, list); };
        if (std::ranges::none_of(
                all_entries, [&](const auto *entries) { return std::ranges::any_of(*entries, has_rows); }))
            continue;
        // Curves displaced for the previous column would distort this one's rows. If the curves
        // are the same, they are about to be regenerated anyway.
        rebuild_stale(effect.curves);
        // Where the application cannot derive the curve on one side, the other side has to do.
        const bool has_ahead = residuals_after(effect, step, list, ahead);
        const bool has_behind = residuals_after(effect, -step, list, behind);
        // With one side lost, its vector is refilled at step 0 and the span is a single step: if
        // only +h works, the quotient is (r(h) - r(0)) / h. If step 0 fails too, the column gets
        // nothing.
        if (!(has_ahead && has_behind) &&
            !((has_ahead || has_behind) && residuals_after(effect, 0.0, list, has_ahead ? behind : ahead)))
            continue;

        const double span = has_ahead && has_behind ? 2.0 * step : step;
        for (const auto *entries : all_entries)
            for (const equation *entry : *entries)
                for (int row = entry->first_row; has_rows(entry) && row < entry->first_row + entry->row_count;
                     ++row)
                    if (ahead[row] != behind[row])
                        jacobian(row, column) += (ahead[row] - behind[row]) / span;
    }
    rebuild_stale({});
}

void dependence_equation::shift(const column_effect &effect, double step) {
    for (const auto [record, component] : effect.components) {
        std::array<double, max_components> increments{};
        // A reversed component runs against its column, so it takes the opposite sign.
        increments[component] = record->reversed[component] ? -step : step;
        record->node->shift_freedom(std::span(increments).first(record->roles.count));
    }
}

/// The residuals with only the curves displaced: how a row changes with the geometry itself, it knows.
bool dependence_equation::residuals_after(const column_effect &effect, double step, const equation_list &list,
                                          dense_vector &residuals) {
    bool usable = true;
    shift(effect, step);
    for (const int curve : effect.curves)
        usable &= rebuild_dependent(curve);
    shift(effect, -step);
    stale = effect.curves;

    usable = usable && measure(effect.entries, list, residuals);
    if (effect.entries_without_splines.empty())
        return usable;
    // The second group accounts for these splines through their control points, so they return to
    // the undisplaced geometry and only the other curves still differ. The first group has to be
    // measured before this.
    for (const int curve : effect.curves)
        if (follows_control_points(*cluster.dependent_curves[curve]))
            rebuild_dependent(curve);
    return usable && measure(effect.entries_without_splines, list, residuals);
}

/// Answers false when a row is no number.
bool dependence_equation::measure(const std::vector<equation *> &entries, const equation_list &list,
                                  dense_vector &residuals) {
    bool usable = true;
    for (equation *entry : entries) {
        // After a failure the remaining rows are not measured, so the vector is of use only when
        // the answer is true.
        if (!usable || !has_rows_in(*entry, list))
            continue;
        entry->add_residuals(residuals);
        for (int row = 0; row < entry->row_count; ++row)
            usable &= std::isfinite(residuals[entry->first_row + row]);
    }
    return usable;
}

/// Answers false when the application could not derive the curve.
bool dependence_equation::rebuild_dependent(int curve) {
    g_node &dependent = *cluster.dependent_curves[curve];
    dependent.propagate_dependence_change();
    const parameter_range range = dependent.shape->parameter_limits();
    // An empty range, or limits that are no numbers, counts as failure.
    return range.lower < range.upper;
}

void dependence_equation::rebuild_stale(const std::vector<int> &but) {
    // Compares whole lists: with {0, 1} stale and {0, 2} to come, both 0 and 1 are regenerated. A
    // caller that names curves in `but` must regenerate them itself, since the list is cleared
    // either way.
    if (stale != but)
        for (const int curve : stale)
            rebuild_dependent(curve);
    stale.clear();
}

} // namespace sketch_solver
