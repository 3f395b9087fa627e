// Asking the engine for constraints. What it proposes comes back through `QEBQZFrustumConstraint`.

#include "solver/QEBQZConstraintManager.h"

#include "engine/base/current.h"
#include "solver/QEBQZConstraintAnalysis.h"
#include "solver/engine_nodes.h"

using namespace sketch_solver;
using enum QEB2DCstType;

namespace {

g_node *geometry_node(const QEBQZElementH &geometry) {
    return is_live(geometry) && geometry->HasNode() ? node_of<g_node>(*geometry.Get()) : nullptr;
}

/// Stops at the first relation that holds, which is the strongest.
bool deduce_between(dimension_system &engine, double linear, double angular, const QEBQZElementH &first,
                    const QEBQZElementH &second) {
    // The definition check runs first, so the engine is asked only about relations that the model
    // accepts between these two.
    const auto holds = [&](QEB2DCstType constraint, dimension_type_code type) {
        return QEBQZConstraintAnalysis::CheckDefinition(first, second, constraint) &&
               engine.deduce_constraints2(linear, angular, type, geometry_node(first),
                                          geometry_node(second)) != 0;
    };
    // Two elements of the same type are tried as identical, a mixed pair such as a point and a
    // line as coincident. Perpendicularity passes the same definition check as parallelism and
    // differs only in the code given to the engine.
    return holds(Coincidence, first->Type() == second->Type() ? GRX_IDENTICAL : GRX_COINCIDENT) ||
           holds(Concentricity, GRX_CONCENTRIC) || holds(Parallelism, GRX_PARALLEL) ||
           holds(Parallelism, GRX_PERPENDICULAR) || holds(Tangency, GRX_TANGENT);
}

bool deduce_about(dimension_system &engine, double linear, double angular, const QEBQZElementH &first,
                  const QEBQZElementH &second, const QEBQZElementH &third) {
    const auto holds = [&](QEB2DCstType constraint, dimension_type_code type) {
        // The third element, the axis or the middle, is checked last but goes to the engine first.
        return QEBQZConstraintAnalysis::CheckDefinition(first, second, third, constraint) &&
               engine.deduce_constraints3(linear, angular, type, geometry_node(third), geometry_node(first),
                                          geometry_node(second)) != 0;
    };
    return holds(Symmetry, GRX_SYMMETRIC) || holds(EquidistantPoint, GRX_MIDPOINT);
}

} // namespace

/// The two ends of some lines, in arrays that run in parallel.
struct QEBQZConstraintManager::line_ends {
    node_array starts;
    node_array ends;

    line_ends() = default;
    explicit line_ends(const QEBListValQEBQZGeometryH &geometries) {
        constexpr int no_create = 1;
        for (const QEBQZGeometryH &line : geometries) {
            QEBQZCartesianPointH start, end;
            if (is_live(line) && is_bounded_line(line))
                QEBQZConstraintAnalysis::GetLimits(line, start, end, no_create);
            // A line is entered with both ends or not at all, which keeps the two arrays equally
            // long and in step.
            if (geometry_node(start) && geometry_node(end)) {
                starts.push_back(geometry_node(start));
                ends.push_back(geometry_node(end));
            }
        }
    }
};

// `Deduce` points `_deduced` at its list while it runs. The node test has to precede `UpdateNode`,
// after which a new constraint could no longer be told from an old one.
void QEBQZConstraintManager::TakeProposal(const QEBQZElementH &constraint) {
    // One that has a node was there before.
    if (_deduced && is_live(constraint) && !constraint->HasNode())
        _deduced->push_back(constraint);
    if (is_live(constraint) && !constraint->GetNode())
        MarkWanted(*constraint.Get());
    UpdateNode(constraint);
}

// The engine calls answer only whether something was found. The constraints themselves reach
// `made` through `_deduced`, in `TakeProposal`. The list stays empty if one of the first two
// elements is dead.
std::vector<QEBQZConstraintH>
QEBQZConstraintManager::Deduce(double linear_tolerance, double angular_tolerance, const QEBQZElementH &first,
                               const QEBQZElementH &second, const QEBQZElementH &third) {
    std::vector<QEBQZConstraintH> made;
    Run([&] {
        const scoped_value collected(_deduced, &made);
        if (is_live(first) && is_live(second))
            third.IsNull()
                ? deduce_between(*_engine, linear_tolerance, angular_tolerance, first, second)
                : deduce_about(*_engine, linear_tolerance, angular_tolerance, first, second, third);
        return S_OK;
    });
    return made;
}

// The masks have to be set before the last call, which does the work. Angles are limited to pairs
// of lines, and the mask for the ends of lines is left out when there are no pairs.
bool QEBQZConstraintManager::Autodimension(const node_array &nodes, const line_ends &pairs) {
    const int count = static_cast<int>(nodes.size());
    _engine->add_autodimension_mask(GRX_ADG_ALL, GRX_ADG_ALL, GRX_ADD_RADII, GRX_ADM_INTER_G, count,
                                    nodes.data());
    _engine->add_autodimension_mask(GRX_ADG_ALL, GRX_ADG_ALL, GRX_ADD_DISTANCE, GRX_ADM_INTER_G, count,
                                    nodes.data());
    _engine->add_autodimension_mask(GRX_ADG_LINE, GRX_ADG_LINE, GRX_ADD_ANGLE, GRX_ADM_INTER_G, count,
                                    nodes.data());
    if (!pairs.starts.empty())
        _engine->add_autodimension_mask(GRX_ADG_ALL, GRX_ADG_ALL, GRX_ADD_DISTANCE, GRX_ADM_BETWEEN_PAIRS,
                                        static_cast<int>(pairs.starts.size()), pairs.starts.data(),
                                        pairs.ends.data());
    return _engine->autodimension() == GRX_AUTODIM_COMPLETED;
}

HRESULT QEBQZConstraintManager::AutodimensionLists(const QEBListValQEBQZGeometryH &present,
                                                   const QEBListValQEBQZGeometryH &added, bool collect) {
    if (!IsOpen())
        return E_INVALIDARG;
    // The engine proposes only for a sketch that is solved as it stands.
    _model->MarkForRebuild();
    // `FAILED` is true only of error codes, so a solve that ends in S_FALSE still goes on to the
    // proposals.
    if (const HRESULT solved = Evaluate({}, true, QEB2DSolvingMode::Standard); FAILED(solved))
        return solved;

    return Run([&] {
        const node_array old_nodes = NodesOf(present);
        node_array nodes = NodesOf(added);
        line_ends pairs(added);
        bool goes_on = !old_nodes.empty();
        // Without `collect`, the added geometry is dimensioned by itself first and, if that
        // completes, together with the present geometry. With `collect` and present geometry there
        // is only the joint pass; without present geometry, only the first. The exchange empties
        // `pairs`, so the ends of lines are not proposed twice. `Autodimension` stands left of
        // `&&` because it must run even when `goes_on` is false.
        if (!collect || old_nodes.empty())
            goes_on = Autodimension(nodes, std::exchange(pairs, {})) && goes_on;
        if (goes_on) {
            const scoped_value weighed_against(_autodimension_list, collect ? &present : nullptr);
            nodes.insert(nodes.end(), old_nodes.begin(), old_nodes.end());
            Autodimension(nodes, pairs);
        }
        return ReadResults(READ_DIAGNOSTICS);
    });
}
